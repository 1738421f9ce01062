import { defaultConfig } from '../config/schema.ts';
import { createDatabase } from './proxy.ts';
import { product, sale } from './test-records.ts';

/**
 * A till that makes sales and stores catalogue changes until it is killed. It prints the operation id of each
 * sale after the database has confirmed it.
 */
const [, , userDataPath, round] = process.argv;
const database = createDatabase({
  userDataPath: userDataPath!,
  config: { load: () => defaultConfig },
  log: { log() {}, error: console.error },
});

async function syncForever(): Promise<never> {
  const others = Array.from({ length: 2000 }, (_, at) => product(at + 2));
  for (;;) {
    await database.beginSaveBatch();
    await database.syncProductsIncremental(others, null, 'T');
    await database.endSaveBatch();
  }
}

void syncForever();
for (let number = 1; ; number++) {
  const operation_id = `OP-${round}-${number}`;
  const answer = await database.saveSaleWithStock(sale({ operation_id }));
  if (answer.success && !answer.stock_error) console.log(operation_id);
}
