import type { Handlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText } from '../records/result.ts';
import { guarded, list, single, valueOr } from './answers.ts';
import { pull } from './pull.ts';

const MEMBERS_SHOWN = 30;

/** Customers who buy on debt, members of the loyalty programme, and the shop's bank accounts. */
export function customerHandlers(host: Pick<Host, 'state' | 'database' | 'sync' | 'uploads'>): Handlers {
  async function logged<Value, Substitute>(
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
      // A page asks when it has changed a debt: an older list that is still under way must not win.
      host.sync.refMarksDropMoney();
      return pull(host, 'клиентов', async () => {
        // As everywhere: what was sold and paid here goes first, and the list then counts it.
        const sales = await host.database.getUnsyncedSales();
        const repayments = await host.database.getUnsyncedDebtPayments();
        if (repayments.length > 0 || sales.some(({ debt_amount }) => debt_amount))
          await host.uploads.syncOfflineSales();
        await host.uploads.syncDebtPaymentsToServer();
        return host.sync.syncCustomersFromServer();
      });
    },

    'search-customers-offline': (query) => list('customers', () => host.database.searchCustomers(query)),

    'get-customer-by-id-offline': (id) => single('customer', () => host.database.getCustomerById(id)),

    'get-customers-offline': () => list('customers', () => host.database.getCustomers()),

    'get-customers-with-debt-offline': () => list('customers', () => host.database.getCustomersWithDebt()),

    'get-customers-count': async () => ({ count: await host.database.getCustomersCount() }),

    'sync-loyalty-members'() {
      // A page asks after a refund. A list that was requested before the refund must not be stored.
      host.sync.refMarksDropMoney();
      return pull(host, 'участников лояльности', () => host.sync.syncLoyaltyMembersFromServer());
    },

    'search-loyalty-members-offline': (query, limit) =>
      logged(
        'search-loyalty-members-offline',
        () => host.database.searchLoyaltyMembers(query, limit || MEMBERS_SHOWN),
        [],
      ),

    'get-loyalty-member-by-code-offline': (code) =>
      logged('get-loyalty-member-by-code-offline', () => host.database.getLoyaltyMemberByCode(code), null),

    'get-loyalty-member-by-id-offline': (id) =>
      logged('get-loyalty-member-by-id-offline', () => host.database.getLoyaltyMemberById(id), null),

    'set-loyalty-member-balance-offline'(id, balance) {
      // The server has just booked a sale. A list that is under way may have the old balance.
      host.sync.refMarksDropMoney();
      return guarded(() => host.database.setLoyaltyMemberBalanceLocal(id, balance));
    },

    'get-loyalty-members-count': () => valueOr(() => host.database.getLoyaltyMembersCount(), 0),

    'sync-bank-accounts': (accounts) => guarded(() => host.database.syncBankAccounts(accounts)),

    'get-bank-accounts': () => valueOr(() => host.database.getBankAccounts(), []),
  };
}
