/*
 * Supplies the sample articles of the shop, mostly clothes, with the attributes from which their
 * variants are formed. `colourAttribute` and `sizeAttribute` build the common attributes, and
 * `createModel` joins them with a name and a price. Models with surcharges, excluded combinations
 * or further products are written out as plain objects. Attribute values are matched by their
 * exact text, so a value must be spelled the same in `values`, `surcharges` and `excludedChoices`.
 */
import type { ArticleAttribute } from '../../app/records/product.ts';

/** A model that comes in several variants; each variant is a product with a barcode of its own. */
export interface ArticleModel {
  name: string;
  /**
   * The price before surcharges. For «Ұлы дала», the variant Мужская in XXL costs 4490 + 2500 +
   * 500 = 7490.
   */
  price: number;
  /**
   * The list may be empty, as for «Сумка из льна», which has nothing to choose.
   */
  attributes: ArticleAttribute[];
  /** The amount that a value adds to the price. */
  surcharges?: Record<string, number>;
  /** Combinations of values that do not exist. */
  excludedChoices?: string[][];
  /** Further products of the article that have no attributes, for example a gift edition. */
  others?: { name: string; price: number }[];
}

/**
 * The keys are both the values shown for a colour and the names that `colourAttribute` accepts, so
 * a new colour must be added here first.
 */
const paintColours = {
  чёрный: '#2b2b3a',
  серый: '#8a8d99',
  белый: '#fafafa',
  синий: '#2f5a8f',
  хаки: '#6b7050',
  бордовый: '#8a3540',
  жёлтый: '#e6bd55',
};

/**
 * Paths for a drawing area of 48 by 48, which must match the viewBox in `colourAttribute`. One
 * outline serves several kinds of goods: the phone also stands for the tablet, and the dress for
 * the apron.
 */
const productOutlines = {
  shirt: 'M17 9l-12 8 5 8 4-2v17h20V23l4 2 5-8-12-8q-7 6-14 0z',
  hoodie: 'M17 12q7-12 14 0l9 5 4 19h-6l-3-13v18H13V23l-3 13H4l4-19z',
  trousers: 'M14 7h20l3 34h-10l-3-23-3 23H11z',
  dress: 'M18 6h3q3 5 6 0h3v13l9 22H9l9-22z',
  sock: 'M16 6h12v20l9 7q3 8-6 9L16 31z',
  cap: 'M7 30q0-17 15-17t15 14l8 6z',
  phone: 'M17 6h14q3 0 3 3v30q0 3-3 3H17q-3 0-3-3V9q0-3 3-3z',
};

/** The photos are drawings inside `data:` addresses, so the till can show them offline too. */
function colourAttribute(
  thing: keyof typeof productOutlines,
  ...values: (keyof typeof paintColours)[]
): ArticleAttribute {
  // The encoding is necessary because the colours contain "#", which would otherwise begin the
  // fragment of the address and cut the drawing off.
  const photoUrl = (paint: string) =>
    `data:image/svg+xml,${encodeURIComponent(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48"><path d="${productOutlines[thing]}" fill="${paint}" stroke="#55566a" stroke-width=".6"/></svg>`,
    )}`;
  // Photos are keyed by the colour's name: for "синий" the entry holds the outline filled with
  // #2f5a8f.
  return {
    name: 'Цвет',
    values,
    photos: Object.fromEntries(values.map((value) => [value, photoUrl(paintColours[value])])),
  };
}

/**
 * Used for letter sizes, trouser sizes and children's heights alike. The socks have an attribute
 * with another name, so they spell theirs out.
 */
const sizeAttribute = (...values: string[]) => ({ name: 'Размер (одежда)', values });
const createModel = (name: string, price: number, ...attributes: ArticleAttribute[]) => ({
  name,
  price,
  attributes,
});

/**
 * The number of variants is the product of the value counts: the socks have 3 colours × 3 sizes =
 * 9. An exclusion may name only some attributes. For «Ұлы дала», 2 × 3 × 4 gives 24 combinations,
 * but Детская remains only in бордовый with S, M and L, so 12 + 3 = 15 exist.
 */
export const articles: ArticleModel[] = [
  createModel('Носки хлопковые', 450, colourAttribute('sock', 'чёрный', 'серый', 'белый'), {
    name: 'Размер (обувь)',
    values: ['36–38', '39–41', '42–44'],
  }),
  createModel(
    'Футболка «Торғай»',
    3900,
    colourAttribute('shirt', 'белый', 'синий'),
    sizeAttribute('S', 'M', 'L', 'XL'),
  ),
  createModel('Кружка керамическая', 1490, { name: 'Рисунок', values: ['тюльпаны', 'юрта', 'без рисунка'] }),
  {
    name: 'Футболка «Ұлы дала», хлопок',
    price: 4490,
    attributes: [
      { name: 'Модель', values: ['Мужская', 'Детская'] },
      colourAttribute('shirt', 'чёрный', 'хаки', 'бордовый'),
      sizeAttribute('S', 'M', 'L', 'XXL'),
    ],
    surcharges: { Мужская: 2500, XXL: 500 },
    excludedChoices: [
      ['Детская', 'XXL'],
      ['Детская', 'хаки'],
      ['Детская', 'чёрный'],
    ],
    others: [{ name: 'Футболка «Ұлы дала» подарочная, в тубусе', price: 8990 }],
  },
  {
    name: 'Смартфон «Сұңқар» X5',
    price: 149_990,
    attributes: [
      { name: 'Память', values: ['128 ГБ', '256 ГБ'] },
      colourAttribute('phone', 'чёрный', 'синий'),
    ],
    surcharges: { '256 ГБ': 65_000 },
  },
  createModel(
    'Планшет «Сұңқар» T1',
    89_990,
    { name: 'Память', values: ['64 ГБ'] },
    colourAttribute('phone', 'серый', 'белый'),
  ),
  createModel('Сумка из льна', 3490),
  createModel('Панама хлопковая', 2990, colourAttribute('cap', 'белый', 'жёлтый')),
  createModel('Кепка с вышивкой', 3990, colourAttribute('cap', 'хаки', 'синий')),
  createModel(
    'Худи с капюшоном «Алатау»',
    14_990,
    colourAttribute('hoodie', 'бордовый'),
    sizeAttribute('M', 'L'),
  ),
  createModel(
    'Худи детское на молнии',
    9490,
    colourAttribute('hoodie', 'жёлтый'),
    sizeAttribute('110', '122'),
  ),
  createModel('Худи свободное', 16_990, colourAttribute('hoodie', 'серый', 'чёрный')),
  createModel('Ветровка лёгкая', 18_990, colourAttribute('hoodie', 'синий', 'хаки')),
  createModel(
    'Джинсы прямые, арт. 4471',
    12_990,
    colourAttribute('trousers', 'синий'),
    sizeAttribute('30', '32', '34'),
  ),
  createModel(
    'Джинсы женские с высокой посадкой',
    13_990,
    colourAttribute('trousers', 'серый'),
    sizeAttribute('26', '28'),
  ),
  createModel('Брюки спортивные', 8990, colourAttribute('trousers', 'чёрный'), sizeAttribute('M', 'L')),
  createModel('Платье летнее', 9990, colourAttribute('dress', 'жёлтый'), sizeAttribute('S', 'M')),
  createModel('Платье вечернее', 34_990, colourAttribute('dress', 'бордовый', 'чёрный')),
  createModel('Сарафан джинсовый', 12_490, colourAttribute('dress', 'синий'), sizeAttribute('S', 'M')),
  createModel('Поло мужское', 7990, colourAttribute('shirt', 'синий', 'белый')),
  createModel('Гольфы шерстяные', 1990, colourAttribute('sock', 'бордовый', 'серый')),
  createModel('Фартук кухонный', 2490, colourAttribute('dress', 'хаки', 'серый')),
];
