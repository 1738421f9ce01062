/*
 * Runs the window watcher against a fake browser that holds a single window state, which the tests
 * also change directly to play the part of the system. Both tests check that full screen is
 * remembered while the window is minimised.
 */
import { expect, test } from 'vitest';
import type { DevTools } from './devtools.ts';
import { watchWindowState } from './window-state.ts';

let windowState: string;

function watchFullScreenWindow() {
  windowState = 'fullscreen';
  const send = async (command: string, params: { bounds?: { windowState?: string } }) => {
    if (command === 'Browser.setWindowBounds') windowState = params.bounds?.windowState ?? windowState;
    return { windowId: 1, bounds: { windowState } };
  };
  const tools = { send } as unknown as DevTools;
  return watchWindowState({ tools, targetId: 'page', emit() {}, bringToFront() {} });
}

test('a restored window can be minimised again, even if its page did not notice the change', async () => {
  const state = watchFullScreenWindow();
  await state.minimize();
  // The watcher still holds 'minimized' here. Unless `minimize` read the window again, `setState`
  // would find nothing to do.
  windowState = 'normal';
  await state.minimize();
  expect(windowState).toBe('minimized');

  windowState = 'normal';
  await state.refreshState();
  // `refreshState` starts the way back to full screen without awaiting it, so the test polls.
  await expect.poll(() => windowState).toBe('fullscreen');
});

test('a window that the system has minimised comes back in full screen', async () => {
  const state = watchFullScreenWindow();
  await state.refreshState();
  windowState = 'minimized';
  await state.refreshState();
  await state.setState('normal');
  await expect.poll(() => windowState).toBe('fullscreen');
});
