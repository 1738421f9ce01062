/*
 * Starts the practice shop, opens its counter and prints how to reach both. The order matters:
 * `openCounter` takes the running shop, and the start info reads addresses and the pairing code
 * from the two results. With `--json` that info goes out as one line, otherwise as text for a
 * person.
 */
import { parseArgs } from 'node:util';
import { openCounter } from './counter/counter.ts';
import { people } from './seed.ts';
import { createShop, OtherVersionError } from './server.ts';

/**
 * For example `npm run shop -- --port 8080 --data shop.db --products 100000`. With `--json` the output is
 * JSON, for programs that start the shop.
 */
const { values } = parseArgs({
  options: {
    port: { type: 'string' },
    data: { type: 'string' },
    products: { type: 'string' },
    json: { type: 'boolean' },
  },
});

const shop = await createShop({
  port: Number(values.port ?? 0),
  dataPath: values.data,
  products: Number(values.products ?? 0),
}).catch((error) => {
  // A data file from another version ends the start with a short message and exit code 1. Any
  // other error is thrown on, so its stack stays visible.
  if (!(error instanceof OtherVersionError)) throw error;
  console.error(`${error.message}: remove it, or name a new file.`);
  process.exit(1);
});
const counter = await openCounter(shop);
// `once` drops the handler after its first call, so a second Ctrl+C ends the process at once, even
// if closing hangs.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void shop.close());

const startInfo = {
  url: shop.url,
  browser_url: `${shop.url}/pos`,
  counter_url: counter.url,
  counter_env: counter.env,
  pairing_code: shop.pairingCode(),
  people: people.map(({ id, name, role, pin }) => ({ id, name, role, pin })),
};
if (values.json) {
  console.log(JSON.stringify(startInfo));
} else {
  const { shop_name } = shop.settings();
  const environment = Object.entries(counter.env).map((entry) => entry.join('='));
  const personLine = ({ name, pin, role }: (typeof startInfo.people)[number]) =>
    `  ${pin ?? 'нет '}  ${name}${role === 'admin' ? ' (администратор)' : ''}`;
  console.log(`${shop_name}: ${startInfo.url}

Код подключения кассы:  ${startInfo.pairing_code}
Касса в браузере:       ${startInfo.browser_url}
Учебный прилавок:       ${startInfo.counter_url}
Окружение его кассы:    ${environment.join(' ')}

PIN-коды:
${startInfo.people.map(personLine).join('\n')}`);
}
