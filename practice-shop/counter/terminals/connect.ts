import type { Shop } from '../../server.ts';
import type { createHalyk } from './halyk.ts';
import type { createKaspi } from './kaspi.ts';

export interface PracticeTerminals {
  kaspi: Awaited<ReturnType<typeof createKaspi>>;
  halyk: Awaited<ReturnType<typeof createHalyk>>;
}

/**
 * Sets up both terminals, as the shop's owner would: Kaspi takes payments for the first bank account, Halyk
 * for the second. Without this the shop has no terminals, and sells by card without them.
 */
export function connectTerminals(shop: Shop, { kaspi, halyk }: PracticeTerminals): void {
  shop.change({ split_bank_accounts: true });
  // Ports and tokens are new at every start, so update only these. Other settings may have been changed
  // on the till.
  const saveTerminal = shop.db.prepare(
    `INSERT INTO terminals (id, account_id, name, terminal_type, ip_address, port, kaspi_device_terminal_id)
     VALUES (?1, ?1, ?2, ?3, '127.0.0.1', ?4, ?5) ON CONFLICT DO UPDATE SET port = excluded.port`,
  );
  saveTerminal.run(1, 'Kaspi POS', 'kaspi', kaspi.port, kaspi.terminalId);
  saveTerminal.run(2, 'Halyk POS', 'halyk', halyk.port, halyk.terminalId);
  const name = 'Torvel-Касса 1';
  const { accessToken, refreshToken, expirationDate } = kaspi.issue(name);
  shop.db
    .prepare(
      'UPDATE terminals SET registered_name = ?, access_token = ?, refresh_token = ?, token_expires = ? WHERE id = 1',
    )
    .run(name, accessToken, refreshToken, expirationDate);
}
