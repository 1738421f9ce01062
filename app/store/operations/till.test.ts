/*
 * Runs the till's offline operations on a test store: PIN checks, the local shift, parked receipts
 * and notes about money. Each test opens its own store, so no test depends on another. Within a
 * test the order of calls matters, because each step works on what the earlier ones stored.
 */
import { expect, test } from 'vitest';
import { hashPin } from '../../../practice-shop/pins.ts';
import { testStore } from '../test-store.ts';
import { operations } from './index.ts';

test('a PIN works only for its owner, and every check of an administrator’s PIN is logged', async () => {
  const db = testStore();
  const cashier = { id: 1, name: 'Айгүл', pin_hash: hashPin('1111') };
  const admin = {
    id: 2,
    name: 'root',
    display_name: 'Болат',
    role: 'admin' as const,
    pin_hash: hashPin('2222'),
  };
  // Administrators arrive in the same list as cashiers, but `getCashiers` leaves them out, so only
  // ids 1 and 3 come back.
  operations.syncCashiers(db, [cashier, { id: 3, name: 'Без PIN' }, admin]);
  expect(operations.getCashiers(db).map(({ id }) => id)).toEqual([1, 3]);

  expect(await operations.verifyCashierPin(db, 1, '1111')).toEqual({ success: true, cashier });
  expect(await operations.verifyCashierPin(db, 1, '2222')).toMatchObject({ success: false });
  // The PIN is right for id 2, but an administrator cannot log in through the cashier check.
  expect(await operations.verifyCashierPin(db, 2, '2222')).toMatchObject({ success: false });
  // A cashier without a hash must not get in with an empty PIN.
  expect(await operations.verifyCashierPin(db, 3, '')).toMatchObject({ success: false });

  // No administrator id is passed: the PIN alone has to find the administrator. The last argument
  // is the cashier who asked.
  const verifyAdminPin = (pin: string) =>
    operations.verifyAdminPinOffline(db, pin, 'refund', { name: 'Чек 5' }, 1);
  expect(await verifyAdminPin('2222')).toEqual({ success: true, admin_id: 2, admin_name: 'Болат' });
  expect(await verifyAdminPin('1111')).toMatchObject({ success: false });
  // The failed attempt is logged too, with `admin_id` null because the PIN matched no
  // administrator.
  const log = operations.getUnsyncedAdminAuthorizations(db);
  expect(log).toMatchObject([
    { admin_id: 2, cashier_id: 1, action_type: 'refund', details: { name: 'Чек 5' }, success: true },
    { admin_id: null, success: false },
  ]);
  for (const { local_id } of log) operations.markAdminAuthorizationSynced(db, local_id);
  expect(operations.getUnsyncedAdminAuthorizations(db)).toEqual([]);
});

test('a PIN whose hash the till can’t read works after the server has accepted it, until the server’s hash changes', async () => {
  const db = testStore();
  // These hashes lack the form that `isReadableHash` requires. Both people have id 1, so a PIN
  // accepted for one role must not count for the other.
  const people = (hash: string) => [
    { id: 1, name: 'Айгүл', pin_hash: `${hash}-1` },
    { id: 1, name: 'Болат', role: 'admin' as const, pin_hash: `${hash}-2` },
  ];
  const checkPins = async () => [
    Boolean(operations.getCashiers(db)[0]?.pin_hash),
    (await operations.verifyCashierPin(db, 1, '1111')).success,
    (await operations.verifyAdminPinOffline(db, '2222', 'refund', {}, 1)).success,
  ];
  const acceptPins = async () => {
    await operations.keepAcceptedPin(db, 'cashier', 1, '1111');
    await operations.keepAcceptedPin(db, 'admin', 1, '2222');
  };
  operations.syncCashiers(db, people('first'));
  // `has_pin` still tells that a PIN exists, although its hash is withheld as unreadable.
  expect(operations.getCashiers(db)).toMatchObject([{ has_pin: true, pin_hash: null }]);
  expect(await checkPins()).toEqual([false, false, false]);
  expect(await operations.verifyAdminPinOffline(db, '2222', 'refund', {}, 1)).toMatchObject({
    error: 'Неверный PIN, или он ещё не вводился здесь онлайн',
  });
  await acceptPins();
  expect(await checkPins()).toEqual([true, true, true]);
  expect((await operations.verifyCashierPin(db, 1, '2222')).success).toBe(false);

  // Syncing an unchanged hash keeps the accepted PINs. A changed hash makes them invalid, since
  // the PIN may have changed with it.
  operations.syncCashiers(db, people('first'));
  expect(await checkPins()).toEqual([true, true, true]);
  operations.syncCashiers(db, people('second'));
  expect(await checkPins()).toEqual([false, false, false]);

  // Removing a person also drops the accepted PIN, so the same hash does not revive it when the
  // person returns.
  await acceptPins();
  operations.syncCashiers(db, []);
  operations.syncCashiers(db, people('second'));
  expect(await checkPins()).toEqual([false, false, false]);
});

test('an open shift keeps its owner until the server names another one', () => {
  const db = testStore();
  const opening = { cashier_id: 1, cashier_name: 'Айгүл', cash_register_id: 4, opened_at: null };
  const { shift } = operations.openLocalShift(db, opening);
  // A second opening returns the existing shift, still owned by cashier 1.
  expect(operations.openLocalShift(db, { ...opening, cashier_id: 2 }).shift).toEqual(shift);

  const ofServer = {
    id: 30,
    cashier_id: 2,
    cashier_name: 'Болат',
    cash_register_id: 9,
    opened_at: '2026-12-01T04:00:00Z',
  };
  // The server's owner replaces the local one, but the register stays 4, the last argument, not
  // the server's 9.
  const applied = operations.applyServerShift(db, ofServer, 4).shift!;
  expect(applied).toMatchObject({ server_shift_id: 30, owner_cashier_id: 2, cash_register_id: 4 });
  // The same shift again must not change the record. Otherwise the sync would take it for a new shift.
  expect(operations.applyServerShift(db, ofServer, 4).shift).toEqual(applied);
  // A time without a zone counts as UTC, so this is still the same shift.
  const withoutZone = { ...ofServer, opened_at: '2026-12-01T04:00:00' };
  expect(operations.applyServerShift(db, withoutZone, 4).shift).toEqual(applied);
  // Null from the server removes the local shift.
  operations.applyServerShift(db, null, 4);
  expect(operations.getLocalShift(db)).toBeNull();
});

test('a receipt that is parked twice is stored once, and its row stays after the receipt was used', () => {
  const db = testStore();
  const receipt = { receipt_number: 'OFF-1', items: [], client_token: 'T1', synced: 0 as const };
  operations.savePendingReceipt(db, receipt);
  const { id } = operations.savePendingReceipt(db, receipt);
  operations.savePendingReceipt(db, { receipt_number: '17', items: [], synced: 1, server_id: 5 });
  // Three saves leave two rows, because OFF-1 was saved twice.
  expect(operations.getPendingReceipts(db)).toHaveLength(2);

  // Using a receipt marks its row with `synced` 2 and a reason instead of deleting it.
  operations.markPendingReceiptConsumed(db, id!, 'restore@17');
  expect(operations.getPendingReceiptById(db, id!)).toMatchObject({
    ...receipt,
    synced: 2,
    tomb_reason: 'restore@17',
  });
  operations.savePendingReceipt(db, { receipt_number: '18', items: [] });
  operations.deletePendingReceiptByNumber(db, '17');
  operations.deletePendingReceipt(db, id!);
  expect(operations.getPendingReceipts(db)).toMatchObject([{ receipt_number: '18' }]);
});

test('notes about money without a record are stored separately under each name', () => {
  const db = testStore();
  operations.keepTerminalNotes(db, 'charges', [{ amount: 5 }]);
  operations.keepTerminalNotes(db, 'refunds', [{ amount: 7 }]);
  // An empty list replaces only the notes under its own name, so the charge stays. A name that was
  // never stored, like debts, also gives an empty list.
  operations.keepTerminalNotes(db, 'refunds', []);
  const notes = ['charges', 'refunds', 'debts'].map((name) => operations.getTerminalNotes(db, name));
  expect(notes).toEqual([[{ amount: 5 }], [], []]);
});
