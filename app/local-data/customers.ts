import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText } from '../records/result.ts';
import { listAnswer, singleAnswer, valueOrDefault, withErrorAnswer } from './answers.ts';
import { syncIfOnline } from './sync-if-online.ts';

const MEMBERS_SHOWN = 30;

/** Handles requests for customers with debts, for members, and for the shop's bank accounts. */
export function customerHandlers(
  host: Pick<Host, 'state' | 'database' | 'sync' | 'uploads'>,
): RequestHandlers {
  async function readOrLogError<Value, Substitute>(
    request: string,
    read: () => Promise<Value>,
    substitute: Substitute,
  ): Promise<Value | Substitute> {
    try {
      return await read();
    } catch (error) {
      console.error(`${request}:`, errorText(error));
      return substitute;
    }
  }

  return {
    'sync-customers'() {
      // A page calls this after it has changed a debt. A list of customers that is already being downloaded
      // may still have the old debt, so it must not be stored.
      host.sync.refMarksDropMoney();
      return syncIfOnline(host, 'клиентов', async () => {
        // First upload the sales and repayments of this till, so that the new list includes them.
        const sales = await host.database.getUnsyncedSales();
        const repayments = await host.database.getUnsyncedDebtPayments();
        if (repayments.length > 0 || sales.some(({ debt_amount }) => debt_amount))
          await host.uploads.syncOfflineSales();
        await host.uploads.syncDebtPaymentsToServer();
        return host.sync.syncCustomersFromServer();
      });
    },

    'search-customers-offline': (query) =>
      listAnswer('customers', () => host.database.searchCustomers(query)),

    'get-customer-by-id-offline': (id) => singleAnswer('customer', () => host.database.getCustomerById(id)),

    'get-customers-offline': () => listAnswer('customers', () => host.database.getCustomers()),

    'get-customers-with-debt-offline': () =>
      listAnswer('customers', () => host.database.getCustomersWithDebt()),

    'get-customers-count': async () => ({ count: await host.database.getCustomersCount() }),

    'sync-loyalty-members'() {
      // A page calls this after a refund. A list of members that is already being downloaded may still have
      // the old bonuses, so it must not be stored.
      host.sync.dropBonusMark();
      return syncIfOnline(host, 'участников лояльности', () => host.sync.syncLoyaltyMembersFromServer());
    },

    'search-loyalty-members-offline': (query, limit) =>
      readOrLogError(
        'search-loyalty-members-offline',
        () => host.database.searchLoyaltyMembers(query, limit || MEMBERS_SHOWN),
        [],
      ),

    'get-loyalty-member-by-code-offline': (code) =>
      readOrLogError(
        'get-loyalty-member-by-code-offline',
        () => host.database.getLoyaltyMemberByCode(code),
        null,
      ),

    'get-loyalty-member-by-id-offline': (id) =>
      readOrLogError('get-loyalty-member-by-id-offline', () => host.database.getLoyaltyMemberById(id), null),

    'set-loyalty-member-balance-offline'(id, balance) {
      // The server has just booked a sale. A list of members that is being downloaded may still have the old
      // balance, so it must not be stored.
      host.sync.dropBonusMark();
      return withErrorAnswer(() => host.database.setLoyaltyMemberBalanceLocal(id, balance));
    },

    'get-loyalty-members-count': () => valueOrDefault(() => host.database.getLoyaltyMembersCount(), 0),

    'sync-bank-accounts': (accounts) => withErrorAnswer(() => host.database.syncBankAccounts(accounts)),

    'get-bank-accounts': () => valueOrDefault(() => host.database.getBankAccounts(), []),
  };
}
