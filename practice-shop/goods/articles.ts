import type { ArticleAttribute } from '../../app/records/product.ts';

/** A model that comes in several variants; each variant is a product with a barcode of its own. */
export interface Model {
  name: string;
  price: number;
  attributes: ArticleAttribute[];
  /** What a value adds to the price. */
  dearer?: Record<string, number>;
  /** Values that are not made together. */
  lacks?: string[][];
  /** Products of the model that stand outside its attributes. */
  others?: { name: string; price: number }[];
}

const paints = {
  чёрный: '#2b2b3a',
  серый: '#8a8d99',
  белый: '#fafafa',
  синий: '#2f5a8f',
  хаки: '#6b7050',
  бордовый: '#8a3540',
  жёлтый: '#e6bd55',
};

const outlines = {
  shirt: 'M17 9l-12 8 5 8 4-2v17h20V23l4 2 5-8-12-8q-7 6-14 0z',
  hoodie: 'M17 12q7-12 14 0l9 5 4 19h-6l-3-13v18H13V23l-3 13H4l4-19z',
  trousers: 'M14 7h20l3 34h-10l-3-23-3 23H11z',
  dress: 'M18 6h3q3 5 6 0h3v13l9 22H9l9-22z',
  sock: 'M16 6h12v20l9 7q3 8-6 9L16 31z',
  cap: 'M7 30q0-17 15-17t15 14l8 6z',
  phone: 'M17 6h14q3 0 3 3v30q0 3-3 3H17q-3 0-3-3V9q0-3 3-3z',
};

/** The photos are drawn, and lie in their own addresses: a till without the shop shows them, too. */
function colours(thing: keyof typeof outlines, ...values: (keyof typeof paints)[]): ArticleAttribute {
  const photo = (paint: string) =>
    `data:image/svg+xml,${encodeURIComponent(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48"><path d="${outlines[thing]}" fill="${paint}" stroke="#55566a" stroke-width=".6"/></svg>`,
    )}`;
  return {
    name: 'Цвет',
    values,
    photos: Object.fromEntries(values.map((value) => [value, photo(paints[value])])),
  };
}

const sizes = (...values: string[]) => ({ name: 'Размер (одежда)', values });
const model = (name: string, price: number, ...attributes: ArticleAttribute[]) => ({
  name,
  price,
  attributes,
});

export const articles: Model[] = [
  model('Носки хлопковые', 450, colours('sock', 'чёрный', 'серый', 'белый'), {
    name: 'Размер (обувь)',
    values: ['36–38', '39–41', '42–44'],
  }),
  model('Футболка «Торғай»', 3900, colours('shirt', 'белый', 'синий'), sizes('S', 'M', 'L', 'XL')),
  model('Кружка керамическая', 1490, { name: 'Рисунок', values: ['тюльпаны', 'юрта', 'без рисунка'] }),
  {
    name: 'Футболка «Ұлы дала», хлопок',
    price: 4490,
    attributes: [
      { name: 'Модель', values: ['Мужская', 'Детская'] },
      colours('shirt', 'чёрный', 'хаки', 'бордовый'),
      sizes('S', 'M', 'L', 'XXL'),
    ],
    dearer: { Мужская: 2500, XXL: 500 },
    lacks: [
      ['Детская', 'XXL'],
      ['Детская', 'хаки'],
      ['Детская', 'чёрный'],
    ],
    others: [{ name: 'Футболка «Ұлы дала» подарочная, в тубусе', price: 8990 }],
  },
  {
    name: 'Смартфон «Сұңқар» X5',
    price: 149_990,
    attributes: [{ name: 'Память', values: ['128 ГБ', '256 ГБ'] }, colours('phone', 'чёрный', 'синий')],
    dearer: { '256 ГБ': 65_000 },
  },
  model(
    'Планшет «Сұңқар» T1',
    89_990,
    { name: 'Память', values: ['64 ГБ'] },
    colours('phone', 'серый', 'белый'),
  ),
  model('Сумка из льна', 3490),
  model('Панама хлопковая', 2990, colours('cap', 'белый', 'жёлтый')),
  model('Кепка с вышивкой', 3990, colours('cap', 'хаки', 'синий')),
  model('Худи с капюшоном «Алатау»', 14_990, colours('hoodie', 'бордовый'), sizes('M', 'L')),
  model('Худи детское на молнии', 9490, colours('hoodie', 'жёлтый'), sizes('110', '122')),
  model('Худи свободное', 16_990, colours('hoodie', 'серый', 'чёрный')),
  model('Ветровка лёгкая', 18_990, colours('hoodie', 'синий', 'хаки')),
  model('Джинсы прямые, арт. 4471', 12_990, colours('trousers', 'синий'), sizes('30', '32', '34')),
  model('Джинсы женские с высокой посадкой', 13_990, colours('trousers', 'серый'), sizes('26', '28')),
  model('Брюки спортивные', 8990, colours('trousers', 'чёрный'), sizes('M', 'L')),
  model('Платье летнее', 9990, colours('dress', 'жёлтый'), sizes('S', 'M')),
  model('Платье вечернее', 34_990, colours('dress', 'бордовый', 'чёрный')),
  model('Сарафан джинсовый', 12_490, colours('dress', 'синий'), sizes('S', 'M')),
  model('Поло мужское', 7990, colours('shirt', 'синий', 'белый')),
  model('Гольфы шерстяные', 1990, colours('sock', 'бордовый', 'серый')),
  model('Фартук кухонный', 2490, colours('dress', 'хаки', 'серый')),
];
