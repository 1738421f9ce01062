/*
 * Turns the cashier chosen on this device into the user object that the page works with. Names
 * fall back step by step to a fixed text, and the register is looked up in several places.
 */
import type { AppConfig } from '../../../../config/schema.ts';
import type { SelectedCashier } from '../../../../records/people.ts';
import type { CurrentUser } from '../../globals.ts';

export async function buildCurrentUser(chosen: SelectedCashier, config: AppConfig): Promise<CurrentUser> {
  const text = (field: string) => (chosen[field] as string | undefined) || '';
  return {
    id: chosen.id || 0,
    username: text('username') || 'offline',
    full_name: text('name') || text('full_name'),
    display_name: text('display_name') || text('name') || text('username') || 'Кассир',
    register_id: await findRegisterId(chosen, config),
  };
}

/** Returns 0 if no register is known. 1 would be a real register, and the sales would be booked there. */
async function findRegisterId(chosen: SelectedCashier, config: AppConfig): Promise<number> {
  const allowedRegisters = chosen.allowed_registers as { id: number }[] | undefined;
  // The first non-zero id wins: config 0, cashier 7 gives 7. The offline cashier list is asked
  // only if all three are empty and the cashier has an id.
  const knownId = config.cash_register_id || chosen.register_id || allowedRegisters?.[0]?.id;
  if (knownId || !chosen.id) return knownId || 0;
  try {
    const { cashiers } = await window.DesktopBridge!.getCashiersOffline!();
    return cashiers.find(({ id }) => id === chosen.id)?.register_id || 0;
  } catch (error) {
    // A failed lookup is only logged, so the user is still built, with register 0.
    console.warn('Не удалось получить register_id из локальной БД:', error);
    return 0;
  }
}
