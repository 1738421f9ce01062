export {
  _isZeroPrice,
  getCartTotal,
  getItemDiscountAmount,
  getItemDiscountPercent,
  getServiceFeeAmount,
  getServiceFeeName,
  getServiceFeePercent,
  isOfdEnabled,
} from './sums.ts';
