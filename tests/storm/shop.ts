/*
 * Lets the parent process steer a practice shop by sending the name of a function and its
 * arguments.
 */
import { createClient } from '../../practice-shop/client.ts';
import { createShop } from '../../practice-shop/server.ts';
import { answerParent } from './child.ts';

/** Runs the practice shop in its own process: `node shop.ts PORT DATA`. */
const [port, dataPath] = process.argv.slice(2);
const shop = await createShop({
  port: Number(port),
  dataPath,
  settings: { pos_block_sale_without_stock: true, sync: { bundle: true } },
});

answerParent(
  (name) =>
    ({
      // An answer is enough, because calls are handled only after `createShop` has resolved.
      ready: () => {},
      address: () => ({ url: shop.url, ...shop.settings() }),
      signIn: () => createClient(shop).signIn(),
      misbehave: shop.misbehave,
      behave: () => shop.behave(),
    })[name]!,
);
