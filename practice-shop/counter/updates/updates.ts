/**
 * Releases updates for the till. Here a new user takes the role of the till's maker: releases new pages or a
 * new program, and watches how the till updates itself.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { version } from '../../../app/version.ts';
import { releaseMark } from '../../page-versions.ts';
import type { Shop } from '../../server.ts';
import type { Device } from '../device.ts';
import { openChannel } from './channel.ts';
import { zip } from './zip.ts';

const INSTALLER_BYTES = 12 * 1024 * 1024;
/** Slow enough to watch the progress bar, and to minimize the window meanwhile. */
const BYTES_PER_SECOND = 2 * 1024 * 1024;
const [major, minor] = version.split('.');
const NEXT_VERSION = `${major}.${Number(minor) + 1}.0`;
const CHANGELOG = '• Это учебный выпуск: его можно скачать и проверить\n• Установщик при этом не открывается';

export async function createUpdates(shop: Shop) {
  const channel = await openChannel();
  const folder = mkdtempSync(join(tmpdir(), 'torvel-channel-'));
  const certificateFile = join(folder, 'certificate.pem');
  writeFileSync(certificateFile, channel.certificate);
  channel.line = { bytesPerSecond: BYTES_PER_SECOND };
  channel.files.set('latest.json', JSON.stringify({ version }));
  channel.files.set('renderer-latest.json', createPagesManifest);
  let hint = '';

  /**
   * The number of the latest release is in the shop's settings. So after a restart the shop still offers the
   * pages that the till may have installed.
   */
  function createPagesManifest(): string | null {
    const release = shop.settings().page_release;
    if (!release) return null;
    const bundle = channel.offer('pages.zip', zip(pagesWithReleaseMark(shop.pages, release)));
    // The version contains the digest. Otherwise pages that were built anew would have the old version, and
    // the till would not take them.
    return JSON.stringify({ version: `${version}-r${release}.${bundle.sha256.slice(0, 8)}`, ...bundle });
  }

  function releaseProgram(minimum: string): void {
    const name = `Torvel-Cashier-${NEXT_VERSION}-x64.exe`;
    if (!channel.files.has(name)) {
      const build = channel.offer(name, randomBytes(INSTALLER_BYTES));
      channel.files.set(
        'latest.json',
        JSON.stringify({ version: NEXT_VERSION, changelog: CHANGELOG, ...build }),
      );
    }
    shop.change({ min_cashier_version: minimum });
    hint = `Версия ${NEXT_VERSION} вышла. Касса смотрит раз в час; нажмите на ней F5, чтобы не ждать.`;
  }

  const releaseActions = {
    pages() {
      shop.change({ page_release: shop.settings().page_release + 1 });
      hint = 'Через полминуты в шапке кассы появится «Обновить». Свои страницы она скачает при запуске.';
    },
    program: () => releaseProgram(''),
    required: () => releaseProgram(NEXT_VERSION),
  };
  let releaseCount = 0;

  const updates = {
    channel,
    /** The program that starts the till sets this. */
    restartTill: null as (() => void) | null,
    release(what: keyof typeof releaseActions): void {
      releaseCount++;
      releaseActions[what]();
    },

    place: 'hands' as const,
    styles: new URL('updates.css', import.meta.url),
    // `releaseCount` changes the HTML at each release. So the page redraws the select box, and its first
    // entry is chosen again.
    view: (): string => `<select data-act="release" data-released="${releaseCount}" aria-label="Обновления">
<option value="">Выпустить обновление…</option>
<option value="pages">Новые страницы</option>
<option value="program">Версию ${NEXT_VERSION}</option>
<option value="required">Обязательную версию ${NEXT_VERSION}</option>
</select>
${hint && updates.restartTill ? '<button type="button" class="key" data-act="restart">Перезапустить кассу</button>' : ''}
${hint && `<p>${hint}</p>`}`,
    actions: {
      release(what: string): void {
        if (Object.hasOwn(releaseActions, what)) updates.release(what as keyof typeof releaseActions);
      },
      restart: (): void => updates.restartTill?.(),
    },
    env: {
      TORVEL_UPDATE_BASES: channel.base,
      NODE_EXTRA_CA_CERTS: certificateFile,
      TORVEL_OPENER: JSON.stringify([process.execPath, join(import.meta.dirname, 'opener.ts')]),
    },
    async close(): Promise<void> {
      rmSync(folder, { recursive: true, force: true });
      await channel.close();
    },
  };
  return updates satisfies Device;
}

function pagesWithReleaseMark(pages: string, release: number): Record<string, Buffer | string> {
  const files = readdirSync(pages, { recursive: true, withFileTypes: true }).filter((found) =>
    found.isFile(),
  );
  return Object.fromEntries(
    files.map(({ parentPath, name }) => {
      const path = join(parentPath, name);
      const content = readFileSync(path);
      const marked = name.endsWith('.html') ? String(content) + releaseMark(release) : content;
      return [relative(pages, path).replaceAll('\\', '/'), marked];
    }),
  );
}
