/** Saves configurations and prints the number of each finished save, until `kill-check.ts` kills it. */
import { writeSync } from 'node:fs';
import { systemProtection } from './protection.ts';
import { defaultConfig } from './schema.ts';
import { createConfigStore } from './store.ts';

const [folder, last] = process.argv.slice(2);
const store = createConfigStore({ userDataPath: folder!, protection: await systemProtection(folder!) });
const config = { ...defaultConfig, server_url: 'https://shop.example', shop_code: 'K-1', token: 'token' };

for (let number = Number(last) + 1; ; number += 1) {
  if (!store.save({ ...config, cash_register_name: String(number) })) process.exit(1);
  writeSync(1, `${number}\n`);
}
