/**
 * Several products that are sold as one line. A sale lowers the stock of each of them. Products have the same
 * names as in `departments.ts`.
 */
export interface Bundle {
  name: string;
  price: number;
  /** The department whose quick products include this bundle. */
  quickIn?: string;
  components: { product: string; quantity: number }[];
  gifts: { product: string; quantity: number }[];
  /**
   * With `upTo`, the customer may choose fewer products than `choice_count`. With `repeats`, a product may be
   * chosen more than once.
   */
  choices: { name: string; choice_count: number; upTo?: true; repeats?: true; products: string[] }[];
}

export const bundles: Bundle[] = [
  {
    name: 'Обед «Түскі ас»',
    price: 1290,
    components: [{ product: 'Самса с мясом', quantity: 2 }],
    gifts: [{ product: 'Булочка с маком', quantity: 1 }],
    choices: [
      {
        name: 'Напиток',
        choice_count: 1,
        products: [
          'Айран 2,5%, 0,5 л',
          'Чай холодный лимон, 0,5 л',
          'Чай холодный персик, 0,5 л',
          'Кола «Көк бөрі», 0,5 л',
        ],
      },
    ],
  },
  {
    name: 'Набор к чаю «Дастарқан»',
    price: 2690,
    components: [
      { product: 'Чай индийский «Қонақ», 250 г', quantity: 1 },
      { product: 'Баранки «Алтын дән», 400 г', quantity: 1 },
      { product: 'Мармелад «Жеміс», 250 г', quantity: 1 },
    ],
    gifts: [],
    choices: [],
  },
  {
    name: 'Завтрак на двоих: выпечка и кофе',
    price: 2990,
    quickIn: 'Кафетерий',
    components: [],
    gifts: [
      { product: 'Печенье «Сердечко» к кофе', quantity: 2 },
      { product: 'Открытка с предсказанием', quantity: 1 },
    ],
    choices: [
      {
        name: 'Выпечка',
        choice_count: 4,
        repeats: true,
        products: [
          'Круассан с миндалём',
          'Круассан классический',
          'Ватрушка с творогом',
          'Эклер ванильный',
          'Самса с курицей',
          'Слойка с сыром',
          'Шелпек',
        ],
      },
      { name: 'Напитки', choice_count: 2, upTo: true, products: ['Американо', 'Капучино', 'Латте', 'Какао'] },
    ],
  },
  {
    name: 'Кофе и круассан',
    price: 950,
    quickIn: 'Кафетерий',
    components: [
      { product: 'Американо', quantity: 1 },
      { product: 'Круассан классический', quantity: 1 },
    ],
    gifts: [{ product: 'Печенье «Сердечко» к кофе', quantity: 1 }],
    choices: [],
  },
];
