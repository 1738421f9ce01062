/** First values of the shared variables that this script owns. */
Object.assign(globalThis, {
  cart: [],
  selectedIndex: -1,
  paymentMethod: 'cash',
  posSearchTimeout: undefined,
  isOnline: true,
  currentShift: null,
  currentSellerId: null,
  currentSellerName: null,
  cartDiscountPercent: 0,
  itemDiscounts: {},
  pendingUpdate: null,
} satisfies Partial<typeof globalThis>);
