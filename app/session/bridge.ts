/*
 * Declares the session requests by name, each with the type of its arguments and of its answer. No
 * entry passes a value to `declareRequest`, so the rules about fallbacks and order are in the
 * handlers, such as those of `pairing.ts` and `local-shift.ts`, which use the same request names.
 * A name or a signature changed here must change there too.
 */
import { declareRequest } from '../bridge/declare.ts';
import type { Cashier, LocalShift, SelectedCashier } from '../records/people.ts';
import type { IpcResult } from '../records/result.ts';

export const sessionRequests = {
  'test-connection':
    declareRequest<
      (
        serverUrl: string,
        shopCode: string,
        token: string,
      ) => { success: boolean; message: string; shop_name: string; store_id: number }
    >(),
  'save-connection':
    declareRequest<
      (
        serverUrl: string,
        shopCode: string,
        token: string,
        storeId?: number | null,
        /**
         * Whether unsent records of the old shop may stay behind. If not, the answer names them and nothing
         * is saved.
         */
        leavesRecords?: boolean,
      ) => IpcResult & { leaves_records?: boolean }
    >(),
  'get-cash-registers': declareRequest<() => IpcResult & { registers?: { id: number; name: string }[] }>(),
  'save-cash-register': declareRequest<(id: number, name: string) => IpcResult>(),

  'get-cashiers': declareRequest<() => IpcResult & { cashiers?: Cashier[] }>(),
  login:
    declareRequest<
      (
        cashierId: number,
        pin: string,
        // `is_unanswered`: the server has neither accepted nor refused the PIN.
      ) => IpcResult & { session_id?: string; store_id?: number; is_unanswered?: boolean }
    >(),
  logout: declareRequest<() => IpcResult>(),
  /** The page calls this when the server has accepted an administrator's PIN. */
  'keep-admin-pin': declareRequest<(adminId: number, pin: string) => IpcResult>(),
  'get-selected-cashier': declareRequest<() => SelectedCashier | null>(),
  'set-selected-cashier': declareRequest<(cashier: SelectedCashier | null) => IpcResult>(),
  'get-last-online-cashier': declareRequest<() => { cashier_id: number | null; cashier_name: string }>(),
  'clear-last-online-cashier': declareRequest<() => IpcResult>(),
  'get-local-shift': declareRequest<() => IpcResult & { shift: LocalShift | null }>(),
  'open-local-shift':
    declareRequest<
      (payload: {
        /**
         * Null, 0 or no id falls back to the selected cashier, then to the cashier signed in at
         * the moment.
         */
        cashier_id?: number | null;
        cashier_name?: string;
        /**
         * Used only if the settings of this till name no register: with 5 saved there and 8 sent
         * here, the shift gets 5.
         */
        cash_register_id?: number | null;
        opened_at?: string | null;
        /**
         * With an id, the server's shift is applied to the local database. Without one, or with 0,
         * a local shift is opened.
         */
        server_shift_id?: number | null;
      }) => IpcResult & { shift?: LocalShift | null }
    >(),
  'close-local-shift': declareRequest<() => IpcResult>(),
  'auto-online-go': declareRequest<() => IpcResult>(),
};
