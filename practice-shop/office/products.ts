/** Creates and deletes products. The tills get both like any other change of the catalogue. */
import type { DatabaseSync } from 'node:sqlite';
import { suggestedGoods } from '../goods/suggested-goods.ts';
import { type Call, refuse } from '../http.ts';
import { answerOnce } from '../idempotent.ts';
import { findProductByCode } from '../products.ts';
import { jsonDigest } from '../reports.ts';
import { addProduct } from '../seed.ts';

export const UNITS = ['шт.', 'кг', 'л'];

export function listCategories(db: DatabaseSync): [id: number, name: string][] {
  return db
    .prepare('SELECT id, name FROM categories ORDER BY id')
    .all()
    .map(({ id, name }) => [Number(id), String(name)]);
}

export function suggestProduct({ db, params }: Call): object {
  const known = suggestedGoods.find(({ barcode }) => barcode === params.barcode);
  if (!known) return { found: false };
  const { name, unit, category } = known;
  const global_category_id = listCategories(db).find(([, own]) => own === category)?.[0];
  return { found: true, suggestion: { name, unit, category, global_category_id } };
}

/**
 * The number on the scales for the next new product. Its barcode begins with 276 and ends with this number.
 */
export function nextScalesNumber({ db }: Call): object {
  const last = db
    .prepare("SELECT max(barcode) AS barcode FROM products WHERE barcode GLOB '276[0-9][0-9][0-9][0-9]'")
    .get();
  return { next_code: Number(String(last?.barcode ?? '').slice(3)) + 1 };
}

/** If a field of the form is wrong, the answer has the name of this `field`. */
export function createProduct({ db, body }: Call): object {
  const fieldText = (field: string) => String(body[field] ?? '').trim();
  const refuseField = (field: string, error: string) => refuse(400, error, { field });

  // Only exactly the same form counts as a repeated request. Otherwise a form that was changed after a lost
  // answer would be reported as saved, although the changes are not.
  return answerOnce({ db, body: { client_token: body.client_token && jsonDigest(body) } }, () => {
    const [name, barcode, unit] = [fieldText('name'), fieldText('barcode'), fieldText('unit')];
    const [price, stock_quantity] = [Number(fieldText('sale_price')), Number(fieldText('stock_quantity'))];
    const additionalCodes = new Set(fieldText('additional_code').split(/\s*;\s*/));
    for (const own of ['', barcode]) additionalCodes.delete(own);

    if (!barcode) refuseField('barcode', 'Отсканируйте штрихкод или создайте новый');
    for (const code of [barcode, ...additionalCodes]) {
      const field = code === barcode ? 'barcode' : 'code_entry';
      if (!/^[\w-]{4,32}$/.test(code))
        refuseField(field, `Код «${code}» не подходит: от 4 до 32 цифр и латинских букв`);
      const holder = findProductByCode(db, code);
      if (holder) refuseField(field, `Код ${code} уже есть у товара «${holder.name}»`);
    }
    if (!name || name.length > 200) refuseField('name', 'Введите название, не длиннее 200 знаков');
    if (!UNITS.includes(unit)) refuseField('unit', 'Выберите единицу');
    if (!(Number.isInteger(price) && price > 0 && price < 1e8))
      refuseField('sale_price', 'Введите цену в целых тенге');
    if (!(stock_quantity >= 0 && stock_quantity < 1e8)) refuseField('stock_quantity', 'Неверный остаток');

    // In this shop, the groups of quick products are the categories.
    const wantedCategory = fieldText('quick_category_id') || fieldText('category_id');
    const category_id = listCategories(db).find(([id]) => id === Number(wantedCategory))?.[0] ?? null;
    if (body.is_quick && !category_id) refuseField('quick_category_id', 'Выберите группу быстрого товара');

    const is_quick = body.is_quick ? 1 : 0;
    const id = addProduct(db, { name, barcode, unit, price, stock_quantity, category_id, is_quick });
    for (const code of additionalCodes) db.prepare('INSERT INTO product_codes VALUES (?, ?)').run(code, id);
    return { success: true, id, name };
  });
}

/** Deletes all chosen products, or none of them. */
export function deleteProducts({ db, body }: Call): object {
  const ids = JSON.stringify(Array.isArray(body.ids) ? body.ids.map(Number) : []);
  const chosenProducts = 'products WHERE id IN (SELECT value FROM json_each(?))';
  const neededProduct = db
    .prepare(
      `SELECT name FROM ${chosenProducts} AND (is_universal OR is_bundle OR id IN (
         SELECT product_id FROM bundle_items UNION SELECT product_id FROM article_variants
         UNION SELECT value FROM bundle_choices, json_each(allowed_product_ids)))`,
    )
    .get(ids);
  if (neededProduct)
    refuse(
      409,
      `«${neededProduct.name}» удалить нельзя: наборы, их состав, артикулы и универсальный товар нужны кассе`,
    );
  return { success: true, deleted: db.prepare(`DELETE FROM ${chosenProducts}`).run(ids).changes };
}
