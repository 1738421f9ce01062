import { ask } from '../bridge/declare.ts';
import type { Cashier, LocalShift, SelectedCashier } from '../records/people.ts';
import type { IpcResult } from '../records/result.ts';

export const sessionRequests = {
  'test-connection':
    ask<
      (
        serverUrl: string,
        shopCode: string,
        token: string,
      ) => { success: boolean; message: string; shop_name: string; store_id: number }
    >(),
  'save-connection':
    ask<
      (
        serverUrl: string,
        shopCode: string,
        token: string,
        storeId?: number | null,
        /** Another shop's records may stay behind. Without it they are named, and nothing is saved. */
        leavesRecords?: boolean,
      ) => IpcResult & { leaves_records?: boolean }
    >(),
  'get-cash-registers': ask<() => IpcResult & { registers?: { id: number; name: string }[] }>(),
  'save-cash-register': ask<(id: number, name: string) => IpcResult>(),

  'get-cashiers': ask<() => IpcResult & { cashiers?: Cashier[] }>(),
  login: ask<(cashierId: number, pin: string) => IpcResult & { session_id?: string; store_id?: number }>(),
  logout: ask<() => IpcResult>(),
  'get-selected-cashier': ask<() => SelectedCashier | null>(),
  'set-selected-cashier': ask<(cashier: SelectedCashier | null) => IpcResult>(),
  'get-last-online-cashier': ask<() => { cashier_id: number | null; cashier_name: string }>(),
  'clear-last-online-cashier': ask<() => IpcResult>(),
  'get-local-shift': ask<() => IpcResult & { shift: LocalShift | null }>(),
  'open-local-shift':
    ask<
      (payload: {
        cashier_id?: number | null;
        cashier_name?: string;
        cash_register_id?: number | null;
        opened_at?: string | null;
        server_shift_id?: number | null;
      }) => IpcResult & { shift?: LocalShift | null }
    >(),
  'close-local-shift': ask<() => IpcResult>(),
  'auto-online-go': ask<() => IpcResult>(),
};
