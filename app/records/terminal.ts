/** A card terminal as the shop server keeps it. */
export interface TerminalRecord {
  id: number;
  name?: string | null;
  /** Anything but "halyk" is driven as a Kaspi terminal. */
  terminal_type?: string;
  ip_address?: string;
  port?: number;
  /** The bank account whose card money it takes. */
  account_id?: number;
  account_name?: string | null;
  is_enabled?: boolean;
  /** It may take payments. */
  has_token?: boolean;
  access_token?: string;
  refresh_token?: string;
  registered_name?: string;
  /** 2026-12-27 11:17:06, by the shop's clock. */
  token_expires?: string;
  /** The terminal's own number, of either bank. */
  kaspi_device_terminal_id?: string;
}

export const TERMINAL_PORT = 8080;

/** What comes back from a Kaspi terminal: its `data`, its refusal, a body that is no JSON (`raw`), or `error`. */
export interface KaspiAnswer {
  error?: string;
  raw?: string;
  statusCode?: number | string;
  errorText?: string;
  message?: string;
  data?: KaspiAnswer | null;
  processId?: string;
  status?: string;
  subStatus?: string;
  transactionId?: string;
  chequeInfo?: { method?: string; rrn?: string; orderNumber?: string };
  terminalId?: string | number;
  serialNum?: string;
  accessToken?: string;
  refreshToken?: string;
  expirationDate?: string;
}

/** One HTTP request to a terminal in the shop's own network. The host checks every field before it sends. */
export interface RawRequest {
  ip?: string;
  port?: number | string | null;
  protocol?: string;
  method?: string;
  path?: string;
  body?: object | string | null;
  timeoutMs?: number;
  /** The till's certificate, where the terminal asks for one. */
  pfxBase64?: string | null;
  passphrase?: string | null;
}

export type RawResult =
  { ok: true; status: number; data: object | null; raw?: string } | { error: string; code: string };

/** The outcome of a payment or refund: exactly one of the four flags is there. */
export interface TerminalResult {
  success?: true;
  transactionId?: string;
  processId?: string;
  method?: string;
  chequeInfo?: object;
  /** Nothing is to be recorded. */
  cancelled?: true;
  /** The same, and the cashier will press "ОПЛАТА" again. */
  retry?: true;
  /** The money moved on the terminal's own menu: recorded as plain card. */
  skipTerminal?: true;
}

export interface SaleTerminalFields {
  terminal_transaction_id?: string | null;
  terminal_process_id?: string | null;
  terminal_payment_method?: string | null;
  terminal_cheque_data?: string | null;
  payment_terminal_id?: number | null;
}

/** What a sale carries of its terminal's answer; nothing when it was paid by hand. */
export function saleTerminalFields(result: TerminalResult, terminalId: number): SaleTerminalFields {
  if (!result.success) return {};
  return {
    terminal_transaction_id: result.transactionId,
    terminal_process_id: result.processId,
    terminal_payment_method: result.method,
    terminal_cheque_data: JSON.stringify(result.chequeInfo ?? {}),
    payment_terminal_id: terminalId,
  };
}

/** The four numbers of an IPv4 address. A leading zero is refused: the system would read "050" as 40. */
export function parseIpv4(text: string): number[] | null {
  const groups = text.split('.');
  const isValidGroup = (group: string) => /^(0|[1-9]\d{0,2})$/.test(group) && Number(group) <= 255;
  return groups.length === 4 && groups.every(isValidGroup) ? groups.map(Number) : null;
}
