/**
 * All requests that the till sends to a shop's server, with all fields that it sends, and all that it reads
 * from the answers. If you write a server, follow this table. The practice shop follows it exactly
 * (`keep-contract.ts`): it refuses all other fields of a request, and sends no other fields in its answers.
 *
 * - In a path, ":id" stands for a value. After "?" come the fields that the query may have.
 * - `sends` lists the fields of the JSON body. `sends: ''` means that the request has the content type of
 *   JSON, but no body. Without `sends`, it has neither.
 * - `reads` lists the fields of the JSON answer. '*' allows any answer. Without `reads`, only the status
 *   counts.
 * - `items(name price)` means that `items` is a record with these fields, or a list of such records. A field
 *   without brackets can have any value.
 * - "+" marks an extra. The till also works with a server that ignores it. `extras` says what it is good for.
 * - The ids of goods, people, registers, sales and refunds are whole numbers.
 * - If the till gets no answer, it repeats the request with the same `client_token`. Book each token only
 *   once, and answer as for the first time. But don't remember refusals: the repeated request may succeed.
 * - Send the times of sales, refunds, repayments, orders and parked receipts as texts in the shop's own time.
 *   The till shows them as they are. Only the sales in `shift_sales` need times like 2026-12-30T14:47:00Z.
 */
export interface Exchange {
  sends?: string;
  reads?: string;
  /** The body is JSON, but its content type may be text/plain. */
  asText?: true;
}

export const extras: Record<string, string> = {
  client_token: 'A request that the browser or the cashier repeats is then booked only once.',
  cashier_id:
    'The owner of the shift. With it, a till in a browser never closes the shift of another cashier.',
  cashier_name: 'The till names this cashier when it refuses to close the shift.',
  operation_id: 'The key of a refund. If it comes again, here or in an upload, the refund is already booked.',
};

const refusal = 'success error code';

const choices = 'bundle_choices(name choice_count exact_count allow_duplicates allowed_product_ids)';
const part = 'product_id name quantity is_bonus';
// `sale_price` counts if there is no `price`.
const product = `id name barcode ntin price sale_price unit stock_quantity is_universal quick_added promo(percent name)
  service_fee is_bundle ${choices} bonus_components(${part}) components(${part}) is_weight_product
  weight_from_barcode photo error`;
const variants = `attributes(name values photos) variants(values photo product(${product})) others(${product})`;
const member = 'id card_code name phone status blocked_reason discount_percent bonus_percent balance';
const loyaltyRules = `enabled cashier_exact_only allow_offline_redeem max_bonus_payment_percent accrue_with_discount
  accrue_on_bonus_paid`;
const buyer = 'member_id card_code name bonus_spent bonus_accrued discount_percent balance_before';
const soldItem = `product_id quantity price unit total discount discount_percent mark_code
  chosen_components(product_id name quantity bonus) loyalty_discount bonus_discount _loyalty(${buyer})`;
const saleRefusal = `${refusal} items(name available unit requested reason) member(${member})`;
const terminalPayment = `terminal_transaction_id terminal_process_id terminal_payment_method terminal_cheque_data
  payment_terminal_id`;

const saleLoyalty = `loyalty(name card_code discount_percent discount_amount bonus_spent bonus_accrued balance
  bonus_returned bonus_reversed)`;
const paperItem =
  'name product_name quantity price total unit barcode ntin chosen_components(name quantity bonus)';
const refundPaper = `refund_id original_receipt created_at total cash_amount card_amount refund_method from_debt_amount
  refund_to_cash discount_amount service_fee_amount service_fee_name reason cashier_name register_name shift_number
  bank_name bank_name_left items(${paperItem}) fiscal(check_number ticket_url qr_code)`;

const orderRow = `id order_number status payment_status receipt_number recipient_name recipient_phone delivery_address
  courier_name delivery_time items_count total_amount created_at`;
const order = `${orderRow} payment_method notes delivery_cost
  items(product_name name quantity unit price total chosen_components)`;
const supplyRequest = 'supplier_id requested_date items(product_id quantity)';
const correction = 'success error amount payment_method new_method customer_name current_debt';

// The answer of a Kaspi terminal. The last six fields may also be inside `data`.
const kaspiAnswer = `error raw statusCode errorText data message processId status subStatus transactionId chequeInfo`;

// The lists that the till downloads, one by one or all together.
// `pin_hash` must change whenever the PIN changes, and only then. The project's README explains its form.
const cashier = 'id username name display_name role pin_hash has_pin register_id';
const lists = {
  cashiers: `success error cashiers(${cashier}) admin_authorizers(${cashier})`,
  // The ids are those of the products in the catalogue.
  quick: 'success error categories(id name color icon) products(id category_id)',
  articles: `success error articles(id name photo ${variants})`,
  customers: 'success error count customers(id name phone current_debt debt_limit debt_blocked)',
  loyalty: `success error enabled settings(${loyaltyRules}) members(${member})`,
  shift_sales: `success error count shift(id cashier_id cashier_name cash_register_id opened_at)
    sales(server_sale_id operation_id receipt_number created_at total discount_amount service_fee_amount
      service_fee_percent service_fee_name payment_method cash_received change_amount cashier_id cashier_name register_id
      customer_id debt_amount bank_account_id bank_account_id_left ${terminalPayment}
      items(barcode ntin name is_bundle service_fee ${soldItem}))`,
};

// `server_time` and `sync_timestamp` are the time before you read the data: the till sends it back as
// `since`. `all_product_ids` has the ids of all current products, because the till deletes the others. If
// an answer contains a bundle, it also contains all `bundle_items` and `bundle_choices` of this bundle.
const catalogue = `success error products(id name barcode ntin price unit stock_quantity is_universal quick_added promo
  service_fee is_bundle is_weight_product cost_price name_lower quick_name stock_updated_at updated_at)
  bundle_items(bundle_id product_id quantity is_bonus)
  bundle_choices(bundle_id name choice_count exact_count allow_duplicates allowed_product_ids)
  category_restrictions(id name time_start time_end product_ids) promotions_enabled
  promotions(name percent product_ids) service_fee_enabled
  service_fee_percent service_fee_name loyalty(${loyaltyRules}) pos_vorlan_legacy_scan pos_block_sale_without_stock
  server_time`;
const uploaded =
  'success error detail synced_count errors_count synced(local_id server_id) errors(local_id error retry)';
const loggedItems = 'success error synced_ids synced_count errors_count';

/**
 * The server writes these constants into the POS page, before the till's scripts. `POS_FLAGS`,
 * `currentShiftNumber` and `cashiersList` may be missing. With `cashiersList`, the page must draw the list of
 * sellers itself.
 *
 * After the scripts, the page calls `initBankAccounts(accounts, isSplit)`, `initTerminals(terminals)` and
 * `applyXReportAllowed(isAllowed)`. The till charges a card terminal only if `isSplit` is true and the
 * terminal's `account_id` is the bank account that the cashier has chosen.
 *
 * `smallest-page.html` has all elements that the page needs. All others may be missing. The windows that the
 * till adds also take the styles of your page. So don't use the till's class names for other things.
 */
export const pageConstants = `POS_FLAGS currentShiftNumber cashiersList(id name)
  POS_STATIC_VERSION POS_SETTINGS_VERSION POS_MIN_CASHIER_VERSION POS_REGISTER_ID
  POS_REGISTER_NAME POS_STORE_ID POS_STORE_NAME POS_RESTRICTIONS(id name time_start time_end product_ids)
  currentUser(id username full_name display_name register_id)
  storeSettings(ofd_provider webkassa_enabled rekassa_enabled ofd_fiscal_mode pos_rounding_mode debt_sales_enabled
    multi_cashier_enabled split_bank_accounts quick_add_product_enabled pos_allow_price_edit pos_allow_discount
    pos_max_discount_percent pos_allow_cash_operations pos_auto_closing_cash pos_skip_salary_step
    pos_print_webkassa_receipt pos_block_sale_without_stock pos_require_admin_for_actions
    pos_quick_weighted_separate_lines pos_ask_weight_on_add pos_liter_quick_qty service_fee_enabled service_fee_percent
    service_fee_name loyalty(${loyaltyRules}) universal_product_enabled universal_product_id)`;

/** The constants of the page on which cashiers sign in with an ordinary browser. */
export const signInConstants = 'CASHIERS(id display_name has_pin is_locked) REGISTERS(id name)';

export const contract: Record<string, Exchange> = {
  // Pairing, sign-in and the probe. These requests and the next two groups come from the till's host. Only
  // the pairing code comes from a page of the till, so its answer must allow requests from any origin (CORS).
  'POST /api/cashier-app/pair': {
    asText: true,
    sends: 'code app_version',
    reads: 'success error server_url shop_code token store_id shop_name cash_register(id name)',
  },
  // `app/link/conn-params.ts` explains `conn`, and `app/sync/sync-params.ts` explains `sync`. The till calls
  // `sync-bundle` only if `sync.bundle` is true.
  'POST /api/cashier-app/connect': {
    sends: 'shop_code token app_version cash_register_id',
    reads: `success error message shop_name conn(fail_step_ms base_step_ms online_hold_ms flap_window_ms flap_count
      flap_holds_ms upload_on_first_ok doubt_probe) sync(bundle full_every_ms) pos_sig server_url store_id
      ofd_provider webkassa_enabled rekassa_enabled ofd_fiscal_mode pos_rounding_mode debt_sales_enabled
      pos_quick_weighted_separate_lines pos_ask_weight_on_add pos_liter_quick_qty multi_cashier_enabled
      pos_require_admin_for_actions universal_product_enabled universal_product_id pos_block_sale_without_stock
      loyalty(${loyaltyRules})`,
  },
  'GET /api/cashier-app/cash-registers': { reads: 'success error registers(id name)' },
  'GET /api/cashier-app/cashiers': {
    reads: `success error cashiers(id name display_name has_pin has_open_shift shift_opened_at register_id
      allowed_registers(id))`,
  },
  'POST /api/cashier-app/login': {
    sends: 'cashier_id pin cash_register_id silent',
    reads: 'success error session_id store_id',
  },
  'GET /api/cashier-app/verify-session?session_id': { reads: 'valid error' },
  // The main window opens this address. The answer sets the cookie of the session and leads to the POS page.
  // Without a session, the POS page leads to `/login`. A session should last longer than a shift.
  'GET /api/cashier-app/auth-redirect?session_id': {},

  // Lists for work without the server. All requests of this group and the next one have the headers
  // X-Shop-Code and X-Cashier-Token. Except for the hash and the stock, they also have X-Store-Id.
  // `cash-registers`, `cashiers`, `login` and `verify-session` have all three headers, too.
  'GET /api/cashier-app/products': { reads: `${catalogue} timezone` },
  'GET /api/cashier-app/products/incremental?since': {
    reads: `${catalogue} is_incremental all_product_ids sync_timestamp`,
  },
  'GET /api/cashier-app/products/hash': { reads: 'success error hash' },
  'GET /api/cashier-app/stock?since meta_only': {
    reads: `success error pos_block_sale_without_stock stock(id stock_quantity) server_time incremental
      meta_only`,
  },
  'GET /api/cashier-app/cashiers-offline': { reads: lists.cashiers },
  'GET /api/cashier-app/quick-products': { reads: lists.quick },
  'GET /api/cashier-app/articles': { reads: lists.articles },
  'GET /api/cashier-app/customers': { reads: lists.customers },
  'GET /api/cashier-app/loyalty-members': { reads: lists.loyalty },
  'GET /api/cashier-app/shift-sales?cashier_id register_id': { reads: lists.shift_sales },
  'GET /api/cashier-app/bank-accounts': { reads: 'split_enabled accounts(id name cash_register_ids)' },
  'POST /api/cashier-app/sync-bundle': {
    sends: 'known cashier_id register_id',
    reads: `success error refs(products(mark)
      ${Object.entries(lists)
        .map(([name, fields]) => `${name}(mark same error data(${fields}))`)
        .join(' ')})`,
  },

  // Records that were made without the server. Their money is already taken or paid out. So book their sums
  // as they are, also if the stock, the debt or a limit is too small.
  // The till repeats a record until the server reports it as booked. So book each `operation_id` of a sale
  // only once, and each `local_id` of a refund or repayment. If it comes again, answer as for the first
  // time. `retry: 'rare'` means that a record can never be booked.
  // "#ofd" at the end of an `operation_id` asks for a fiscal receipt. It is not a part of the id, so ignore
  // it when you compare ids. Also book a new sale that has it.
  // In a mixed sale, `cash_received` minus `change_amount` is the part that was paid in cash, or to
  // `bank_account_id_left`. The rest of `total` was paid by card.
  'POST /api/cashier-app/sync-sales': {
    sends: `sales(id local_id synced created_at operation_id receipt_number discount_amount
      service_fee_amount service_fee_percent service_fee_name total payment_method cash_received change_amount cashier_id
      cashier_name register_id customer_id debt_amount source_pending_receipt source_chain_id seller_id seller_name
      bank_account_id bank_account_id_left loyalty ${terminalPayment} items(name is_bundle service_fee ${soldItem}))`,
    reads: uploaded,
  },
  // If the sale has a `bank_account_id_left`, `cash_amount` went back to that account.
  'POST /api/cashier-app/sync-refunds': {
    sends: `refunds(local_id created_at operation_id original_sale_id original_receipt total service_fee_amount
      refund_method cash_amount card_amount reason cashier_id
      items(product_id name quantity price total is_bundle chosen_components original_quantity))`,
    reads: 'success error detail synced_count errors_count synced(local_id server_id) errors(local_id error)',
  },
  // `local_id` is a text that no other till uses. If it comes again, the repayment is booked already.
  'POST /api/cashier-app/sync-debt-payment': {
    sends: 'local_id customer_id amount payment_method cashier_id created_at',
    reads: 'success error',
  },
  'POST /api/cashier-app/sync-admin-authorizations': {
    sends: 'authorizations(local_id admin_id cashier_id action_type details success created_at)',
    reads: 'success error synced count',
  },
  'POST /api/cashier-app/sync-cancelled-items': {
    sends: `items(id local_id product_id product_name quantity price reason cashier_id register_id admin_id
      pending_receipt_number pending_chain_id created_at)`,
    reads: loggedItems,
  },
  'POST /api/cashier-app/sync-price-checks': {
    sends: 'items(id local_id product_id product_name price cashier_id register_id created_at)',
    reads: loggedItems,
  },

  // The POS page itself. All requests from here on come from it, with the cookie of the cashier's session.
  'POST /pos/cashier-login': { sends: 'cashier_id pin cash_register_id', reads: 'success error' },
  'POST /pos/cashier-logout': { reads: 'redirect' },
  'POST /api/session/logout': {},
  'GET /api/health': {},
  'GET /api/pos/static-version': { reads: 'version settings_version sig flags' },
  'GET /api/pos/cashiers': { reads: 'multi_cashier_enabled cashiers(id name)' },
  'POST /api/pos/verify-admin-pin': {
    sends: 'pin action_type details',
    reads: 'success error message admin_id admin_name authorization_id',
  },
  'POST /api/pos-connectivity': {
    sends: `episodes(id started_at ended_at end_kind unknown_tail_ms os_offline_seen os_offline_ms first_error last_error
      errors_n started_on_load) client_now source desktop_version register_label app_version`,
    reads: 'ok accepted rejected',
  },
  'POST /api/pos-debug-event': { sends: 'event_type details app_version user_agent' },

  // Shifts. Send times like 2026-12-30T14:47:00Z. Without a time zone, they are read as UTC or as the shop's
  // own time, whichever fits `opened_hours_ago`. The till shows the times of `recent_close` and `pending` as
  // they are.
  // If the cashier has no open shift, send `shift: null`: then the till opens one. Without the field `shift`
  // it opens none. Status 409 means that the cashier's shift is open on another register.
  // A sale may be uploaded after its shift was closed, or before the first shift of the day was opened. It
  // should count in the shift that was open on its register at `created_at`, or else open that shift.
  // Refunds and repayments have no register, so find their shift by the cashier. The `cashier_id` of a refund
  // may be a seller without a shift. Then it counts in the shift on the register of the sale.
  'GET /api/shift/current': {
    reads: `error shift(+cashier_id +cashier_name id register_id register_name opened_at opened_hours_ago expected_cash
      is_empty) recent_close(closed_at minutes_ago)`,
  },
  // If the cashier already has an open shift, refuse with the code SHIFT_ALREADY_OPEN.
  'POST /api/shift/open': {
    sends: 'opening_cash',
    reads: `${refusal} shift(id register_id register_name opened_at opened_hours_ago expected_cash is_empty)`,
  },
  // `closing_cash` is 0 if the cashier has found the drawer empty. It is also 0 if nobody has counted the
  // cash: with `expect_empty`, or with the rule `pos_auto_closing_cash`. Enter the expected sum only if
  // nobody has counted.
  // `bill_counts` is like {"5000": 3}, and `sales_by_bank` like {"Алатау": {"count": 2, "total": 900}}.
  // With `expect_empty`, refuse to close a shift that has operations. The code is SHIFT_NOT_EMPTY. The code
  // SHIFT_EMPTY means that the shift has no operations, so that nobody needs to count the cash. If the shift
  // still has parked receipts, the code is PENDING_RECEIPTS, and `pending` lists them.
  'POST /api/shift/close': {
    sends: 'closing_cash comment bill_counts expect_empty +client_token',
    reads: `${refusal} ofd_zreport_error ofd_zreport_info pending(id receipt_number items_count total_amount created_at)
      shift_summary(register_name opened_at closed_at sales_count total_sales total_refunds sales_cash sales_card
        sales_debt sales_by_bank opening_cash cash_in transfers_in_cash debt_payments_cash cash_out refunds_cash
        supply_payments_cash transfers_out_cash other_expenses expected_cash closing_cash cash_difference)`,
  },
  'GET /api/shift/ofd-timer': { reads: 'timer(expired seconds_left warn_seconds)' },
  'GET /api/shift/x-report': {
    reads: `success error report(generated_at shift(register_name opened_at) cashier(name)
      sales(count total cash card debt discounts split_bank_accounts by_bank(name total)) refunds(count total cash card)
      cash(opening_cash sales_cash cash_in transfers_in_cash debt_payments_cash income_payments_cash cash_out
        refunds_cash supply_payments_cash transfers_out_cash other_expenses_cash expected_cash))`,
  },
  'GET /api/shift/:id?only': { reads: 'error operations(type comment amount created_at)' },
  'GET /api/payment-purposes': { reads: 'success purposes(id name)' },
  // An operation with the same amount and comment within two minutes is a repeat: answer `success: true` and
  // `duplicate: true`, and book nothing. With `salary_step`, refuse a second salary in the same shift.
  'POST /api/shift/cash-in': {
    sends: 'amount comment purpose_id',
    reads: 'success error duplicate payment_number',
  },
  'POST /api/shift/cash-out': {
    sends: 'amount comment purpose_id salary_step',
    reads: 'success error duplicate payment_number salary_already_taken existing_amount',
  },

  // Goods.
  'GET /api/pos/product/:barcode': { reads: product },
  'GET /api/pos/search?q': { reads: `products(${product})` },
  'POST /api/pos/quick-add/:barcode': { reads: product },
  'POST /api/pos/update-price/:id': { sends: 'sale_price', reads: 'success' },
  'POST /api/pos/products-by-ids': { sends: 'ids', reads: `products(${product})` },
  'GET /api/pos/quick-products?category_id page': { reads: `type page pages items(color icon ${product})` },
  'GET /api/pos/articles?q page': {
    reads: 'page pages total items(id name price_min price_max stock photo)',
  },
  'GET /api/pos/articles/:id': {
    reads: `success error article(name photo) ${variants}`,
  },
  'POST /api/pos/price-check': { sends: 'product_id price' },
  'POST /api/pos/cancel-item': {
    sends: 'product_id quantity price reason admin_id pending_receipt_number pending_chain_id',
  },

  // Sales. The sum of a sale is the sum of the items' `total` plus `service_fee_amount`. Each `total` already
  // contains all discounts and bonuses, so don't subtract `discount_amount` again. `payment_method` is cash,
  // card, mixed or debt. In a mixed sale, `cash_amount` is the part that was paid in cash, or to
  // `bank_account_id_left`. `change` is `received` minus `cash_amount`.
  // If a sale comes again with the same `operation_id`, here or in an upload, answer with success and book
  // nothing. The till knows these refusals: status 409 with the code INSUFFICIENT_STOCK, status 403 with
  // the code TIME_RESTRICTED, and codes that begin with LOYALTY. The precheck comes before a card payment.
  // Only its refusals with status 400, 403 and 409 stop the payment. It has the member and the spent bonuses
  // only in `_loyalty` of the first item.
  'POST /api/pos/sale/precheck': { sends: `items(${soldItem})`, reads: saleRefusal },
  'POST /api/pos/sale': {
    sends: `operation_id items(${soldItem}) discount_amount service_fee_amount service_fee_percent service_fee_name
      payment_method received cash_amount card_amount force_ofd loyalty(${buyer}) source_pending_receipt source_chain_id
      seller_id bank_account_id bank_account_id_left customer_id ${terminalPayment}`,
    reads: `${saleRefusal} sale_id receipt_number change next_receipt_number fiscal_number fiscal_error
      fiscal(check_number ticket_url qr_code unique_number registration_number check_order_number address offline_mode
        datetime) debt(customer_name) loyalty(member_id balance bonus_spent bonus_accrued discount_amount)`,
  },
  // Status 409 means that the loyalty programme is off, and 404 that no member has this card. If another
  // member has the phone number of a new one, the code is PHONE_DUPLICATE.
  'GET /api/pos/loyalty/by-code?code': { reads: `success error member(${member})` },
  'GET /api/pos/loyalty/search?q page page_size': { reads: `success error pages members(${member})` },
  'POST /api/pos/loyalty/members': {
    sends: 'name phone +client_token',
    reads: `${refusal} member(${member}) existing`,
  },

  // Parked receipts. Store their `items` with all fields, and return them unchanged. If a receipt comes
  // again with the same `client_token` or `origin_offline_number`, return the first one. If its goods were
  // probably sold, refuse to restore it with status 409 and the code PENDING_LIKELY_SOLD, unless `force` is
  // 1. With `tombstone`, the till has already removed the receipt from its own list. Then status 404 means
  // that your list does not have it either.
  'GET /api/pos/pending-receipts': {
    reads: `max pending_receipts(id receipt_number items items_count total_amount created_at origin_offline_number
      probably_sold(receipt_number time))`,
  },
  'POST /api/pos/hold-receipt': {
    sends: 'items note client_token origin_offline_number source_chain_id source_pending_number',
    reads: 'success error duplicate pending(id receipt_number chain_id)',
  },
  'POST /api/pos/restore-receipt/:id?force': {
    reads: `${refusal} items receipt_number chain_id sale(receipt_number time total_amount)`,
  },
  'DELETE /api/pos/pending-receipt/:id?admin_id tombstone reason at': { reads: 'success error' },
  'DELETE /api/pos/pending-receipt/by-token/:token?tombstone reason at': { reads: 'success error' },

  // Past sales and refunds. The `register_name` of a refund is the `POS_REGISTER_NAME` of the register that
  // made it. By this name, the till recognises its own refund if it got no answer.
  // Without `date`, the history is that of the current shift. With `offset`, `total_count` counts all rows,
  // also the repayments.
  'GET /api/pos/history?offset page page_size date q _t': {
    reads: `error page total_pages total_count total total_amount sales(id receipt_number created_at created_at_ts cashier_name
      total discount_amount service_fee_amount payment_method fiscal_number has_refund operation_id type customer_name
      is_cancel cancelled is_fix)`,
  },
  // The till calculates a refund from this sale. So a mixed sale needs its `cash_amount` and `card_amount`.
  'GET /api/pos/sale/:id': {
    reads: `success error sale(sale_id receipt_number created_at payment_method bank_name bank_name_left total cash_amount
      card_amount received change discount_amount service_fee_amount service_fee_percent service_fee_name customer_name
      debt_amount debt_paid fiscal_number fiscal_qr_url fiscal_ticket_url fiscal_unique_number fiscal_registration_number
      fiscal_check_order_number fiscal_address fiscal_offline_mode fiscal_datetime fiscal has_refund refund_id refund_date
      refund_amount refund_from_debt refund_cash_amount refund_card_amount refund_method cashier_name register_name
      shift_number delivery_cost terminal_transaction_id terminal_payment_method terminal_cheque_data payment_terminal_id
      ${saleLoyalty} items(id product_id discount is_bundle service_fee ${paperItem}))`,
  },
  'POST /api/pos/sale/:id/fiscalize': { sends: '', reads: 'success error fiscal_number fiscal_qr_url' },
  'GET /api/pos/sale/:id/webkassa-receipt?paper_kind': {
    reads: `success error receipt_number ${saleLoyalty} lines(Order Type Value Style type value style)`,
  },
  'GET /api/pos/refunds?_t': {
    reads: `error refunds(id created_at total from_debt refund_method cash_amount card_amount bank_name receipt_number
      reason refund_reason)`,
  },
  'GET /api/pos/refund/:id': { reads: `success error refund_data(${refundPaper})` },
  // Calculate the refund as follows, because the till has already returned the card part:
  // - `price` is the price without discounts, so use the `total` of the sold items. For a part of the
  //   quantity, take the same part of `total`, rounded to whole tenge (0.5 up).
  // - Add `service_fee_percent` of the returned items that have a service fee, rounded down.
  // - Divide the refund of a mixed sale like its payment, with the card part rounded in the same way.
  // - If the sale was on debt, lower its open debt first, and pay out only the rest.
  // - Give back the same part of the bonuses that the member has spent, and take back the same part of those
  //   that the sale has earned.
  // A sale can have only one refund.
  'POST /api/pos/refund': {
    sends: `+operation_id sale_id refund_method reason seller_id terminal_transaction_id terminal_process_id terminal_cheque_data
      payment_terminal_id items(product_id sale_item_id quantity price)`,
    reads: `success error refund_id total refund_data(${refundPaper})`,
  },

  // Customers and their debts.
  'GET /api/pos/customers/search?q page page_size': {
    reads: 'page total_pages customers(id name phone total_debt debt_limit debt_blocked available)',
  },
  'GET /api/customers/with-debt?q page page_size': {
    reads: 'success error page total_pages customers(id name phone current_debt)',
  },
  'GET /api/customers/check-duplicate?name': {
    reads: 'exact(id name total_debt) similar(id name total_debt)',
  },
  // Unless `force` is true, refuse a name that another customer has, or a similar one, with the code
  // duplicate_name. Then the cashier can choose the other customer.
  'POST /api/customers/create': {
    sends: 'name force +client_token',
    reads: `${refusal} match_type existing(id name total_debt) similar(id name total_debt)`,
  },
  'POST /api/customers/:id/debt-payment': {
    sends: 'amount payment_method account_id client_token',
    reads: 'success error customer_name payments_detail(receipt_number amount)',
  },
  'GET /api/pos/debt-payment/:id': {
    reads: `success error debt_payment(id created_at payment_method total_amount customer_name cashier_name can_cancel
      cancelled is_cancel is_fix customer_current_debt payments(receipt_number comment amount)
      cancel_info(kind new_method comment) original_info(created_at payment_method)
      shift(id closed is_mine opened_at cashier_name register_name))`,
  },
  'POST /api/customers/debt-payments/:id/cancel': {
    sends: 'reason client_token admin_authorization_id',
    reads: correction,
  },
  'POST /api/customers/debt-payments/:id/change-method': {
    sends: 'reason new_method account_id client_token admin_authorization_id',
    reads: correction,
  },

  // Deliveries. `status` is the `data-filter` of an element `.delivery-chip` in the server's own page. If
  // the page has no such elements, the till asks for "active", "delivered", "cancelled" and "all". The
  // `status` of an order is new, preparing, shipped, delivered or cancelled.
  'GET /api/pos/delivery/list?status': { reads: `success error orders(${orderRow})` },
  'GET /api/pos/delivery/:id': { reads: `success error order(${order})` },
  'POST /api/pos/delivery/:id/start-cooking': { reads: 'success error' },
  'POST /api/pos/delivery/:id/ship': { reads: `success error print_data(${order})` },
  'POST /api/pos/delivery/:id/cancel': { sends: 'reason', reads: 'success error' },
  // A payment makes the `payment_status` of the order paid. If the order is shipped, it becomes delivered,
  // too. The body {} completes an order that is already paid. Refuse another payment for such an order.
  // Without `client_token`, a payment can come twice, because browsers repeat a request by themselves when a
  // connection breaks.
  'POST /api/pos/delivery/:id/deliver': {
    sends: 'payment_method cash_amount card_amount received bank_account_id +client_token',
    reads: 'success error receipt_number fiscal_number sale_data',
  },
  'POST /api/pos/delivery/create': {
    sends: `recipient_name recipient_phone delivery_address courier_name delivery_time notes delivery_customer_id
      save_customer delivery_cost client_token items(product_id quantity price unit total chosen_components)`,
    reads: `${refusal} order_id order_number total items(name available unit requested)`,
  },
  'GET /api/pos/delivery/customers/search?q': {
    reads: 'customers(id name phone address total_orders last_order_at)',
  },
  'GET /api/pos/delivery/categories': { reads: 'success categories(id name count)' },
  'GET /api/pos/delivery/products?category_id limit': { reads: `items(${product})` },

  // Requests for new goods.
  'GET /api/pos/cashier-supply-request/list': {
    reads: 'drafts(id number date supplier_name total_amount items_count has_payments)',
  },
  'GET /api/pos/cashier-supply-request/:id': {
    reads: `error id date supplier(id name)
      items(product_id product_name barcode unit purchase_price sale_price quantity)`,
  },
  'POST /api/pos/cashier-supply-request': {
    sends: `${supplyRequest} +client_token`,
    reads: 'success error number',
  },
  'PUT /api/pos/cashier-supply-request/:id': {
    sends: `${supplyRequest} +client_token`,
    reads: 'success error number',
  },
  'DELETE /api/pos/cashier-supply-request/:id': { reads: 'success error' },
  'GET /api/pos/supplier-suggestions': { reads: 'error suppliers(id name last_supply_at)' },
  'GET /api/pos/supplier-products/:id': {
    reads: 'error products(id name barcode unit purchase_price sale_price)',
  },

  // Papers.
  'GET /api/settings/receipt': {
    reads: `success settings(receipt_paper_width receipt_left_padding receipt_right_padding receipt_shop_name
      receipt_shop_address receipt_shop_bin receipt_footer_text webkassa_tax_percent vat_rate_by_register)`,
  },
  'GET /api/pos/printer-settings': {
    reads: `printer_name paper_width auto_print left_padding right_padding shop_name shop_address shop_bin footer_text
      vat_rate vat_rate_by_register`,
  },
  'PUT /api/pos/printer-settings': {
    sends: 'printer_name paper_width left_padding right_padding',
    reads: 'success',
  },
  'POST /api/pos/toggle-auto-print': { reads: 'success auto_print' },

  // Card terminals. In a browser, the server passes on the requests to Kaspi terminals.
  'GET /api/terminals': {
    reads: `error terminals(id name terminal_type ip_address port account_id account_name is_enabled has_token
      access_token refresh_token registered_name token_expires kaspi_device_terminal_id)`,
  },
  'POST /api/terminals': {
    sends: 'name ip_address port account_id terminal_type is_enabled +client_token',
    reads: 'success error',
  },
  'PUT /api/terminals/:id': { sends: 'name ip_address port account_id is_enabled', reads: 'success error' },
  'DELETE /api/terminals/:id': { reads: 'success error in_use' },
  'POST /api/terminals/:id/save-registration': {
    sends: 'name accessToken refreshToken expirationDate terminalId',
    reads: 'success error',
  },
  'POST /api/terminals/:id/test': { sends: '', reads: 'success error deviceInfo(terminalId serialNum)' },
  'POST /api/terminals/:id/register': { sends: 'name', reads: 'success error' },
  'POST /api/terminals/:id/payment': { sends: 'amount +client_token', reads: kaspiAnswer },
  'POST /api/terminals/:id/refund': {
    sends: 'amount method transactionId +client_token',
    reads: kaspiAnswer,
  },
  'GET /api/terminals/:id/status/:processId': { sends: '', reads: kaspiAnswer },
  'POST /api/terminals/:id/actualize/:processId': { sends: '', reads: kaspiAnswer },

  // The header and the window for a new product on the shop's web site.
  'GET /api/bootstrap': {
    reads: `success stores summary_access notifications
      settings(production_enabled sales_rep_enabled delivery_enabled pos_allow_x_report show_tooltips)`,
  },
  'GET /api/notifications/unfiscalized': { reads: '*' },
  'GET /api/products/global-suggest/:barcode': {
    reads: 'found suggestion(name category unit global_category_id)',
  },
  'GET /api/products/next-scales-number': { reads: 'next_code' },
  'GET /api/quick-categories': { reads: 'categories(id name icon)' },
};
