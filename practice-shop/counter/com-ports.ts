/**
 * The COM ports of the practice computer: a folder in which each plugged cable is a file with the name
 * of its port.
 */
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

/**
 * The plug of a practice device. It fits two ports and starts in the first. Without cables (`hasCables`) it
 * is never plugged in.
 */
export function createCablePlug(
  { folder }: ComPorts,
  portNames: [string, string],
  onData?: (bytes: Buffer) => void,
) {
  let cable: Cable | undefined;
  let portName = '';

  /** An empty name pulls the plug out. */
  function plugInto(name: string): void {
    cable?.close();
    portName = hasCables && portNames.includes(name) ? name : '';
    cable = portName ? createCable(onData, join(folder, portName)) : undefined;
  }

  plugInto(portNames[0]);
  return {
    plugInto,
    cable: () => cable,
    /** The HTML of the list in which a user chooses the port. */
    view(label: string): string {
      const options = [...portNames, ''].map(
        (name) =>
          `<option value="${name}"${name === portName ? ' selected' : ''}>${name || 'Выдернут'}</option>`,
      );
      return `<select data-act="plug" aria-label="${label}">${options.join('')}</select>`;
    },
  };
}
