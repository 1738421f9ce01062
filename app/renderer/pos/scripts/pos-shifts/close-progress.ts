/**
 * How far the shift is handed in. The checks must know it: "no shift" may mean that a close got through whose
 * answer is late or lost, and a shift that was handed in never opens again by itself.
 */
export const closeProgress = {
  stage: 'none' as 'none' | 'asked' | 'lost' | 'done',
  /** The close is out, or the register is being freed for the next cashier: nobody else would do it. */
  isUnderWay: false,
};

export const isShiftClosing = () => closeProgress.isUnderWay;
