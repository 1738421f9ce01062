/** A card terminal, as the server stores it. */
export interface TerminalRecord {
  id: number;
  name?: string | null;
  /** "halyk", or any other value for a Kaspi terminal. */
  terminal_type?: string;
  ip_address?: string;
  port?: number;
  /** The bank account that gets the money from this terminal. */
  account_id?: number;
  account_name?: string | null;
  is_enabled?: boolean;
  /** The till can send payments to this terminal. A Kaspi terminal must be registered first. */
  has_token?: boolean;
  access_token?: string;
  refresh_token?: string;
  registered_name?: string;
  /** For example "2026-12-27 11:17:06", in the shop's time zone. */
  token_expires?: string;
  /** The terminal's own number, also for terminals of Halyk. */
  kaspi_device_terminal_id?: string;
}

export const TERMINAL_PORT = 8080;

/**
 * The answer of a Kaspi terminal: the fields of its `data` if it has any, otherwise those of the whole
 * answer, for example of a refusal. `raw` is a text that is not JSON. `error` means that there was no answer.
 */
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
  /** The till's certificate, if the terminal asks for one. */
  pfxBase64?: string | null;
  passphrase?: string | null;
}

export type RawResult =
  { ok: true; status: number; data: object | null; raw?: string } | { error: string; code: string };

/** The result of a payment or refund. It has one of `success`, `cancelled`, `retry` and `skipTerminal`. */
export interface TerminalResult {
  success?: true;
  transactionId?: string;
  processId?: string;
  method?: string;
  chequeInfo?: object;
  /** The payment or refund was given up, so the till does not record it. */
  cancelled?: true;
  /**
   * The cashier wants to try the payment again, and will press "ОПЛАТА" for that. Nothing is recorded yet.
   */
  retry?: true;
  /**
   * The cashier has confirmed that the terminal has moved the money. The till has no answer of the terminal,
   * so it records an ordinary card payment or refund.
   */
  skipTerminal?: true;
}

export interface SaleTerminalFields {
  terminal_transaction_id?: string | null;
  terminal_process_id?: string | null;
  terminal_payment_method?: string | null;
  terminal_cheque_data?: string | null;
  payment_terminal_id?: number | null;
}

/**
 * Returns the fields of the terminal's answer that a sale stores. They are
 * empty if the terminal reported no success, for example if only the cashier has confirmed the payment.
 */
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

/** Returns the four numbers of an IPv4 address. Refuses "050", because the system would read it as 40. */
export function parseIpv4(text: string): number[] | null {
  const groups = text.split('.');
  const isValidGroup = (group: string) => /^(0|[1-9]\d{0,2})$/.test(group) && Number(group) <= 255;
  return groups.length === 4 && groups.every(isValidGroup) ? groups.map(Number) : null;
}
