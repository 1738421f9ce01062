/**
 * How far the closing of the shift has come. The checks of the shift need this, because "no shift" may mean
 * that the server has closed it, but that the answer is late or lost. A shift that the cashier has closed
 * never opens again by itself.
 */
export const closeProgress = {
  /** `lost`: no answer has shown whether the shift is closed. A later check finds out. */
  stage: 'none' as 'none' | 'asked' | 'lost' | 'done',
  /**
   * True while the server closes the shift, and while the register is made free for the next cashier. The
   * page must stay open, because nothing else would finish this.
   */
  isUnderWay: false,
};

export const isShiftClosing = () => closeProgress.isUnderWay;
