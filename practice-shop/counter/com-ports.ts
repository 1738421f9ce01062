/** The COM ports of the practice computer: a folder in which each plugged cable has its name. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Cable, createCable, hasCables } from './cable.ts';

export type ComPorts = ReturnType<typeof createComPorts>;

export function createComPorts() {
  const folder = mkdtempSync(join(tmpdir(), 'ports-'));
  return {
    folder,
    env: { ...(hasCables && { TORVEL_PORTS: folder }) },
    close: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/** A device's plug. It fits two sockets, and begins in the first; on a system without cables it hangs loose. */
export function createCablePlug(
  { folder }: ComPorts,
  portNames: [string, string],
  onData?: (bytes: Buffer) => void,
) {
  let cable: Cable | undefined;
  let portName = '';

  /** "" pulls it out. */
  function plugInto(name: string): void {
    cable?.close();
    portName = hasCables && portNames.includes(name) ? name : '';
    cable = portName ? createCable(onData, join(folder, portName)) : undefined;
  }

  plugInto(portNames[0]);
  return {
    plugInto,
    cable: () => cable,
    /** The list by which the page moves it. */
    view(label: string): string {
      const options = [...portNames, ''].map(
        (name) =>
          `<option value="${name}"${name === portName ? ' selected' : ''}>${name || 'Выдернут'}</option>`,
      );
      return `<select data-act="plug" aria-label="${label}">${options.join('')}</select>`;
    },
  };
}
