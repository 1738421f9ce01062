/**
 * Gives each test file its own display, so that the files can run at the same time. Windows on one display
 * would take the focus from each other.
 */
import { afterAll } from 'vitest';
import { startDisplay } from '../scripts/display.mjs';

const display = await startDisplay();
process.env.DISPLAY = display.name;
delete process.env.WAYLAND_DISPLAY;
afterAll(display.stop);
