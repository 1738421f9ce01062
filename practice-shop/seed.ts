/*
 * Writes the starting data of a shop into an empty database: settings, registers, people, goods
 * and suppliers. fillShop sets the order, because later steps read what earlier ones wrote:
 * bundles look up their products by name, and the test products are numbered from the count of
 * products already there. Goods, article variants, bundles and test products are inserted through
 * addProduct, which returns the new id for the rows that link to it. Many ids and barcodes are
 * derived from the position in a list, so moving an entry changes them.
 */
import { randomBytes } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { toSearchText } from '../app/store/search-words.ts';
import { articles } from './goods/articles.ts';
import { bundles } from './goods/bundles.ts';
import { ean13 } from './goods/codes.ts';
import { departments, promotions } from './goods/departments.ts';
import { fillSuppliers } from './goods/suppliers.ts';
import { hashPin } from './pins.ts';
import { saveSettings } from './settings.ts';

/** The shop's staff. The shop prints their PINs when it starts, for users who try the till. */
export const people = [
  { id: 1, username: 'aigerim', name: 'Айгерим Сулейменова', role: 'cashier', pin: '1111' },
  { id: 2, username: 'aliya', name: 'Алия Нурпеисова', role: 'cashier', pin: '2222' },
  { id: 3, username: 'daniyar', name: 'Данияр Ахметов', role: 'cashier', pin: '3333' },
  { id: 4, username: 'erlan', name: 'Ерлан Касымов', role: 'cashier', pin: '1234' },
  { id: 5, username: 'irina', name: 'Ирина Ковалёва', role: 'cashier', pin: '2580' },
  { id: 6, username: 'madina', name: 'Мадина Жумабаева', role: 'cashier', pin: '4071' },
  { id: 7, username: 'timur', name: 'Тимур Оспанов', role: 'cashier', pin: '1991' },
  { id: 8, username: 'saule', name: 'Сауле Бекмуратова', role: 'cashier', pin: null },
  { id: 9, username: 'gulnara', name: 'Гульнара Исаева', role: 'admin', pin: '9999' },
] as const;

/**
 * These rows are inserted without an id, so the order decides it. The server test expects customer
 * 1 to owe 4350, so the first row must stay first. The rows include a debt exactly at its limit
 * with sales on credit blocked, and a customer whose limit is null.
 */
const customers: [name: string, phone: string, debt: number, limit: number | null, blocked?: 1][] = [
  ['Бакытжан Сеитов', '+7 701 555 10 01', 4350, 20_000],
  ['Жанар Омарова', '+7 702 555 10 02', 0, 15_000],
  ['Виктор Лебедев', '+7 705 555 10 03', 12_780, 15_000],
  ['Айдос Мукашев', '+7 707 555 10 04', 30_000, 30_000, 1],
  ['Роза Касенова', '+7 747 555 10 05', 690, 10_000],
  ['Кафе «Самал»', '+7 727 555 10 06', 58_400, 150_000],
  ['Нурлан Абенов', '+7 771 555 10 07', 0, 5000],
  ['Светлана Ким', '+7 775 555 10 08', 2150, null],
  ['Ерболат Тулегенов', '+7 776 555 10 09', 0, 20_000],
  ['Школа № 12', '+7 727 555 10 10', 17_300, 100_000],
];

const memberNames =
  `Айнур Байжанова, Алексей Петров, Асхат Жунусов, Ботагоз Алиева, Галина Сергеева, Дамир Хасенов,
  Динара Смагулова, Евгения Цой, Жандос Кенжебаев, Зарина Искакова, Игорь Волков, Камила Рахимова, Қайрат Әбдіров,
  Лаура Тлеубаева, Марат Исмаилов, Наталья Ли, Олжас Сатпаев, Перизат Нұрланқызы, Руслан Гафуров, Салтанат Ермекова,
  Татьяна Орлова, Улан Досов, Фарида Юсупова, Шолпан Мусина, Юлия Шмидт`.split(/,\s+/);

/**
 * Kept for the life of the process and matched to `people` by index, so both must have the same
 * order.
 */
let pinHashes: (string | null)[] | undefined;

/**
 * Fills an empty shop. If `productCount` is larger than the number of the shop's own products, invented
 * products are added, for speed tests.
 */
export function fillShop(db: DatabaseSync, productCount: number): void {
  saveSettings(db, { token: randomBytes(24).toString('base64url') });
  const insertRegister = db.prepare('INSERT INTO registers (id, name) VALUES (?, ?)');
  for (const id of [1, 2, 3]) insertRegister.run(id, `Касса ${id}`);
  fillPeople(db);
  fillGoods(db);
  fillSuppliers(db);
  // Must come last, because it counts the products that the steps above have inserted.
  addTestProducts(db, productCount);
}

function fillPeople(db: DatabaseSync): void {
  // Hashing is slow on purpose, so the PINs are hashed only once for all shops of a process.
  pinHashes ??= people.map(({ pin }) => (pin ? hashPin(pin) : null));
  const insertPerson = db.prepare(
    'INSERT INTO people (id, username, name, role, pin_hash) VALUES (?, ?, ?, ?, ?)',
  );
  for (const [at, { id, username, name, role }] of people.entries()) {
    // The `!` only changes the type. For the cashier without a PIN, null is still written to
    // `pin_hash`.
    insertPerson.run(id, username, name, role, pinHashes[at]!);
  }

  const insertCustomer = db.prepare(
    'INSERT INTO customers (name, phone, current_debt, debt_limit, debt_blocked) VALUES (?, ?, ?, ?, ?)',
  );
  for (const [name, phone, debt, limit, blocked] of customers)
    insertCustomer.run(name, phone, debt, limit, blocked ?? 0);

  const insertMember = db.prepare(
    `INSERT INTO loyalty_members (card_code, name, phone, discount_percent, bonus_percent, balance)
     VALUES (?, ?, ?, ?, ?, ?)`,
  );
  for (const [at, name] of memberNames.entries()) {
    // Twelve digits go into `ean13`, which appends the check digit. The first member gets
    // 990000000001 plus that digit.
    const card = ean13(`990${String(at + 1).padStart(9, '0')}`);
    const phone = `+7 701 444 ${String(20 + at)} ${String(10 + at)}`;
    // Varies the terms by position: every third member from the first on has a 5 percent discount,
    // and bonus rates alternate between 1.5 and 3. For index 8 the balance is 2536 % 2400 = 136.
    insertMember.run(card, name, phone, at % 3 ? 0 : 5, at % 2 ? 3 : 1.5, (at * 317) % 2400);
  }
  // Relies on the members having ids 1, 2, 3 and so on in the order of `memberNames`. They give
  // the tills unusual cases to show: a blocked card, a balance with a fraction and a negative
  // balance.
  db.exec(`UPDATE loyalty_members SET status = 'blocked', blocked_reason = 'карта утеряна' WHERE id = 4;
    UPDATE loyalty_members SET balance = 512.5 WHERE id = 2;
    UPDATE loyalty_members SET balance = -20 WHERE id = 5;
    INSERT INTO delivery_customers (name, phone, address) VALUES
      ('Гульнара Сатпаева', '+7 (701) 348-12-05', 'ул. Жандосова 58, кв. 14, подъезд 2'),
      ('Ерлан Абдрахманов', '+7 (777) 905-44-18', 'мкр. Самал-2, д. 77, офис 305'),
      ('Наталья Кузнецова', '+7 (705) 220-61-73', 'пр. Абая 150, вход со двора');
    INSERT INTO bank_accounts (id, name) VALUES (1, 'Алатау Банк'), (2, 'Банк «Дала»');
    INSERT INTO payment_purposes (id, name) VALUES
      (1, 'Размен'), (2, 'Инкассация'), (3, 'Закуп товара'), (4, 'Заработная плата'), (5, 'Прочее');`);
}

function fillGoods(db: DatabaseSync): void {
  const insertPromotion = db.prepare('INSERT INTO promotions (id, name, percent) VALUES (?, ?, ?)');
  for (const { id, name, percent } of promotions) insertPromotion.run(id, name, percent);

  const insertCategory = db.prepare('INSERT INTO categories (id, name, icon, color) VALUES (?, ?, ?, ?)');
  for (const [at, department] of departments.entries()) {
    // The position gives the category id and also goes into the product codes, so a department
    // inserted in the middle changes the codes of those after it.
    const number = at + 1;
    insertCategory.run(number, department.name, department.icon, department.color);
    for (const [row, line] of department.goods.trim().split('\n').entries()) {
      // Unit and notes may be missing, but each line needs a price, since `Number(undefined)` is
      // NaN.
      const [name = '', price, unit = '', notes = ''] = line.split('|').map((part) => part.trim());
      // Department 3, fifth line: 3 * 100 + 4 + 1 = 305, so "0305". A department has room for 100
      // lines; a 101st in department 3 would get 0401, the first code of department 4.
      const code = String(number * 100 + row + 1).padStart(4, '0');
      const weighed = unit === 'кг';
      // Goods sold by the kilogram get a 7-digit code without a check digit, and no `ntin` key at
      // all, because an undefined value could not be bound in addProduct. For other goods, a run
      // of 8 to 13 digits in the notes takes precedence over the computed barcode. Stock of the
      // fourth line of piece goods is 12 + 111 % 90 = 33. Without a promotion in the notes, the
      // NaN becomes null.
      addProduct(db, {
        name,
        price: Number(price),
        unit: unit || 'шт.',
        barcode: weighed ? `271${code}` : (/\d{8,13}/.exec(notes)?.[0] ?? ean13(`48700020${code}`)),
        ...(!weighed && { ntin: ean13(`02000000${code}`) }),
        stock_quantity: notes.includes('нет') ? 0 : weighed ? 18.5 + row : 12 + ((row * 37) % 90),
        category_id: number,
        promotion_id: Number(/акция (\d+)/.exec(notes)?.[1]) || null,
        is_quick: notes.includes('быстрый') ? 1 : 0,
        service_fee: notes.includes('сервис') ? 1 : 0,
      });
    }
  }
  // The ban runs past midnight, from 23:00 to 08:00. The SELECT finds the category by name, so
  // without a category of that name no ban is inserted.
  db.exec(`INSERT INTO sale_bans (name, category_id, time_start, time_end)
    SELECT 'Пиво ночью', id, '23:00', '08:00' FROM categories WHERE name = 'Пиво'`);

  const universal = addProduct(db, {
    name: 'Универсальный товар',
    price: 0,
    barcode: ean13('487099990001'),
    stock_quantity: null,
    is_universal: 1,
  });
  // The id is known only after the insertion, so the setting is saved here and not with the token.
  saveSettings(db, { universal_product_id: universal });
  fillArticles(db);
  fillBundles(db);
}

function fillArticles(db: DatabaseSync): void {
  const insertArticle = db.prepare(
    'INSERT INTO articles (id, name, name_lower, attributes) VALUES (?, ?, ?, ?)',
  );
  const insertVariant = db.prepare(
    'INSERT INTO article_variants (article_id, product_id, choice) VALUES (?, ?, ?)',
  );
  for (const [
    at,
    { name, price, attributes, surcharges = {}, excludedChoices = [], others = [] },
  ] of articles.entries()) {
    insertArticle.run(at + 1, name, toSearchText(name), JSON.stringify(attributes));
    // Builds every combination, one attribute at a time. From [[]], the values S, M and then red,
    // blue give [S, red], [S, blue], [M, red], [M, blue]. An article without attributes keeps the
    // one empty choice and so gets one variant.
    const choices = attributes.reduce<string[][]>(
      (all, { values }) => all.flatMap((chosen) => values.map((value) => [...chosen, value])),
      [[]],
    );
    // A combination is dropped if it contains all values of an excluded entry: [S, red] removes
    // one pair, while [S] alone removes everything in S.
    const possibleChoices = choices.filter(
      (choice) => !excludedChoices.some((gap) => gap.every((value) => choice.includes(value))),
    );
    // Surcharges are looked up by value alone, so the same value in two attributes would cost the
    // same extra in both. A base price of 5000 with surcharges of 500 and 200 gives 5700.
    const goods = [
      ...possibleChoices.map((choice) => ({
        choice,
        name: [name, ...choice].join(' '),
        price: choice.reduce((sum, value) => sum + (surcharges[value] ?? 0), price),
      })),
      ...others.map((other) => ({ ...other, choice: null })),
    ];
    // `choice` is split off because addProduct turns each remaining key into a column.
    for (const [row, { choice, ...own }] of goods.entries()) {
      // Article 2, first variant, has the digits 487090020001 before the check digit. Bundle codes
      // start with 487099, so article numbers must stay below 900 to keep the two apart.
      const product = addProduct(db, {
        ...own,
        barcode: ean13(`48709${String(at + 1).padStart(3, '0')}${String(row + 1).padStart(4, '0')}`),
        stock_quantity: (row * 5 + at * 3) % 14,
      });
      // For the goods in `others` this stores the JSON text "null", not an SQL NULL.
      insertVariant.run(at + 1, product, JSON.stringify(choice));
    }
  }
}

function fillBundles(db: DatabaseSync): void {
  const selectId = db.prepare('SELECT id FROM products WHERE name = ?');
  // A name that matches no product throws here, which makes the whole filling fail. A bundle can
  // therefore name only products inserted before it.
  const productId = (name: string) => Number(selectId.get(name)!.id);
  const insertItem = db.prepare(
    'INSERT INTO bundle_items (bundle_id, product_id, quantity, is_bonus) VALUES (?, ?, ?, ?)',
  );
  const insertChoice = db.prepare(
    `INSERT INTO bundle_choices (bundle_id, name, choice_count, exact_count, allow_duplicates, allowed_product_ids)
     VALUES (?, ?, ?, ?, ?, ?)`,
  );
  for (const [at, bundle] of bundles.entries()) {
    // `findIndex` gives -1 for an unknown or missing department, so the sum is 0 and becomes null.
    // Otherwise index + 1 is the id that fillGoods assigned.
    const id = addProduct(db, {
      name: bundle.name,
      price: bundle.price,
      barcode: ean13(`487099${String(at + 1).padStart(6, '0')}`),
      stock_quantity: null,
      is_bundle: 1,
      is_quick: bundle.quickIn ? 1 : 0,
      category_id: departments.findIndex(({ name }) => name === bundle.quickIn) + 1 || null,
    });
    for (const { product, quantity } of bundle.components)
      insertItem.run(id, productId(product), quantity, 0);
    for (const { product, quantity } of bundle.gifts) insertItem.run(id, productId(product), quantity, 1);
    for (const { name, choice_count, upTo, repeats, products } of bundle.choices) {
      insertChoice.run(
        id,
        name,
        choice_count,
        upTo ? 0 : 1,
        repeats ? 1 : 0,
        JSON.stringify(products.map(productId)),
      );
    }
  }
}

function addTestProducts(db: DatabaseSync, productCount: number): void {
  const { count } = db.prepare('SELECT count(*) AS count FROM products').get() as { count: number };
  // With 300 products present and a `productCount` of 1000, the numbers 300 to 999 are added. With
  // a count of 300 or less, nothing is.
  for (let at = count; at < productCount; at++) {
    addProduct(db, {
      name: `Товар складской № ${at}`,
      price: 100 + ((at * 7) % 9900),
      barcode: ean13(`4879${String(at).padStart(8, '0')}`),
      stock_quantity: at % 200,
    });
  }
}

/**
 * The keys are the column names of `products`. Flags are 0 or 1 because node:sqlite does not bind
 * booleans.
 */
export interface NewProduct {
  name: string;
  price: number;
  barcode: string;
  ntin?: string;
  unit?: string;
  stock_quantity?: number | null;
  category_id?: number | null;
  promotion_id?: number | null;
  is_universal?: 0 | 1;
  is_bundle?: 0 | 1;
  is_quick?: 0 | 1;
  quick_added?: 0 | 1;
  service_fee?: 0 | 1;
}

/**
 * The keys are put into the SQL text as they are, so they must be column names fixed in the code;
 * only the values are bound. A key that is left out gets the column's default. The statement is
 * prepared on each call because the set of columns differs.
 */
export function addProduct(db: DatabaseSync, product: NewProduct): number {
  const row = { ...product, name_lower: toSearchText(product.name) };
  const columns = Object.keys(row);
  const added = db
    .prepare(`INSERT INTO products (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`)
    .run(...Object.values(row));
  return Number(added.lastInsertRowid);
}
