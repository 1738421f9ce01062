/** The COM ports of the practice computer: a folder in which each plugged cable has its name. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Cable, createCable, hasCables } from './cable.ts';

export type Sockets = ReturnType<typeof createSockets>;

export function createSockets() {
  const folder = mkdtempSync(join(tmpdir(), 'ports-'));
  return {
    folder,
    env: { ...(hasCables && { TORVEL_PORTS: folder }) },
    close: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/** A device's plug. It fits two sockets, and begins in the first; on a system without cables it hangs loose. */
export function createPlug({ folder }: Sockets, names: [string, string], hear?: (bytes: Buffer) => void) {
  let cable: Cable | undefined;
  let socket = '';

  /** "" pulls it out. */
  function plugInto(name: string): void {
    cable?.close();
    socket = hasCables && names.includes(name) ? name : '';
    cable = socket ? createCable(hear, join(folder, socket)) : undefined;
  }

  plugInto(names[0]);
  return {
    plugInto,
    cable: () => cable,
    /** The list by which the page moves it. */
    view(label: string): string {
      const options = [...names, ''].map(
        (name) =>
          `<option value="${name}"${name === socket ? ' selected' : ''}>${name || 'Выдернут'}</option>`,
      );
      return `<select data-act="plug" aria-label="${label}">${options.join('')}</select>`;
    },
  };
}
