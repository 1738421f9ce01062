/** Windows on one display take the focus from each other. With a display each, test files run side by side. */
import { afterAll } from 'vitest';
import { startDisplay } from '../scripts/display.mjs';

const display = await startDisplay();
process.env.DISPLAY = display.name;
delete process.env.WAYLAND_DISPLAY;
afterAll(display.stop);
