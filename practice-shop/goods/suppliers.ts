import type { DatabaseSync } from 'node:sqlite';

/**
 * Each supplier with the days since the last delivery and the departments that it supplies. One supplier has
 * not delivered anything yet.
 */
const suppliers: [name: string, daysAgo: number | null, departments: string[]][] = [
  ['Молочная компания «Жайлау»', 1, ['Молочные продукты', 'Мороженое и заморозка']],
  ['ИП Омаров Б. К. — хлебобулочные изделия', 0, ['Хлеб и выпечка']],
  ['ТОО «Береке-Трейд»', 4, ['Бакалея', 'Чай и кофе', 'Сладости', 'Снеки']],
  ['ТОО «Арасан су»', 6, ['Вода', 'Напитки']],
  ['КХ «Талғар бағы»', 2, ['Овощи и фрукты']],
  ['Мясной двор «Қазына»', 3, ['Мясо и колбасы']],
  ['ТОО «Таза үй»', 12, ['Гигиена и дети', 'Для дома']],
  ['ИП Пак С. В., салаты и закуски', null, []],
];

/** The purchase price is 78% of the selling price. */
export function fillSuppliers(db: DatabaseSync): void {
  const insertSupplier = db.prepare('INSERT INTO suppliers (id, name, last_supply_at) VALUES (?, ?, ?)');
  const insertGoods = db.prepare(
    `INSERT INTO supplier_goods (supplier_id, product_id, purchase_price)
     SELECT ?, products.id, round(price * 0.78, 1) FROM products JOIN categories ON categories.id = category_id
     WHERE categories.name = ? AND NOT is_bundle`,
  );
  for (const [at, [name, daysAgo, departments]] of suppliers.entries()) {
    insertSupplier.run(
      at + 1,
      name,
      daysAgo === null ? null : new Date(Date.now() - daysAgo * 86_400_000).toISOString(),
    );
    for (const department of departments) insertGoods.run(at + 1, department);
  }
}
