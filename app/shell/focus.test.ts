import { expect, test } from 'vitest';
import { createFocusHealer } from './focus.ts';

/** A window whose page gets its focus back at the given step. */
function createWindowHealedBy(step: 'focus' | 'focusPage' | 'blur' | 'never', focused = true) {
  const steps: string[] = [];
  let pageFocused = false;
  let windowFocused = focused;
  const recordStep = (name: string) => () => {
    steps.push(name);
    if (name === 'focus') windowFocused = true;
    if (name === 'blur') windowFocused = false;
    if (name === step) pageFocused = true;
  };
  const window = {
    isDestroyed: () => false,
    isFocused: () => windowFocused,
    pageHasFocus: async () => pageFocused,
    focus: recordStep('focus'),
    blur: recordStep('blur'),
    focusPage: recordStep('focusPage'),
  };
  return { window, steps };
}

function createHealerFor(window: ReturnType<typeof createWindowHealedBy>['window'], clock = { now: 10_000 }) {
  const reports: object[] = [];
  const healer = createFocusHealer({
    getWindow: () => window,
    track: (_, details) => reports.push(details),
    sleep: async (ms) => {
      clock.now += ms;
    },
    now: () => clock.now,
  });
  return { healer, reports, clock };
}

test('the repair stops at the first step that helps', async () => {
  const cases = [
    { step: 'focus', focused: false, stage: 'focus' },
    { step: 'focusPage', focused: true, stage: 'webcontents' },
    { step: 'blur', focused: true, stage: 'blurfocus' },
    { step: 'never', focused: true, stage: 'none' },
  ] as const;
  for (const { step, focused, stage } of cases) {
    const { window } = createWindowHealedBy(step, focused);
    const { healer, reports } = createHealerFor(window);
    const result = await healer.heal('keys', { keysProven: true });
    expect(result).toMatchObject({ stage, healed: stage !== 'none', main_focused_after: true });
    expect(reports).toEqual([result]);
  }
});

test('if the cashier works in another program, that program keeps the focus', async () => {
  const { window, steps } = createWindowHealedBy('focus', false);
  const { healer, reports } = createHealerFor(window);
  expect(await healer.heal('print')).toEqual({ skipped: 'window_not_focused' });
  expect([steps, reports]).toEqual([[], []]);
});

test('repairs that do not help are not repeated within five seconds', async () => {
  const { window } = createWindowHealedBy('never');
  const { healer, clock } = createHealerFor(window);
  await healer.heal('keys', { keysProven: true });
  clock.now += 3000;
  expect(await healer.heal('keys', { keysProven: true })).toEqual({ skipped: 'throttled' });
  clock.now += 3000;
  expect(await healer.heal('keys', { keysProven: true })).toMatchObject({ stage: 'none' });
});
