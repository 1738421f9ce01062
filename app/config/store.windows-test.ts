/*
 * Takes the configuration store through its life in a temporary folder with `systemProtection`:
 * two saves, a damaged file, a token that can't be decrypted, and clearing. The steps build on the
 * files that earlier steps left, so their order matters. A second test hands the check against
 * killed saves to `checkSavesSurviveKills`.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { checkSavesSurviveKills } from './kill-check.ts';
import { systemProtection } from './protection.ts';
import { defaultConfig } from './schema.ts';
import { createConfigStore } from './store.ts';

const pairedConfig = {
  ...defaultConfig,
  server_url: 'https://shop.example',
  shop_code: 'K-1',
  token: 'shop-token-Қазына',
};

test('Windows protects the token, and the store keeps, restores and clears the configuration', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'till-config-'));
  const store = createConfigStore({ userDataPath: folder, protection: await systemProtection(folder) });
  assert.equal(store.save(pairedConfig), true);
  // The first save finds no file to copy, so it takes this second one to create `config.json.bak`,
  // which then holds the first configuration.
  assert.equal(store.save({ ...pairedConfig, fullscreen: false }), true);
  assert.deepEqual(readdirSync(folder).sort(), ['config.json', 'config.json.bak']);
  for (const name of readdirSync(folder)) {
    assert.ok(!readFileSync(join(folder, name), 'utf8').includes('shop-token'), `${name} shows the token`);
  }
  assert.deepEqual(store.load(), { ...pairedConfig, fullscreen: false });

  // An empty file is not valid JSON, so the load falls back to the backup and repairs
  // `config.json` from it.
  writeFileSync(join(folder, 'config.json'), '');
  assert.deepEqual(store.load(), pairedConfig);
  writeFileSync(
    join(folder, 'config.json'),
    JSON.stringify({ ...pairedConfig, token: 'protected:AQAAANCM' }),
  );
  // While the backup exists, a load would take its usable token instead of reaching the empty one.
  rmSync(join(folder, 'config.json.bak'));
  assert.equal(store.load().token, '');

  assert.equal(store.clear(), true);
  assert.deepEqual(readdirSync(folder), []);
  rmSync(folder, { recursive: true });
});

test('the configuration survives when the program is killed', async () => {
  await checkSavesSurviveKills(10);
});
