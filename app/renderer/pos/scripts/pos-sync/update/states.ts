/** What the window says on the way from the check to the installer. Its keys find their functions on the page. */
import type { UpdateCheck } from '../../../../../updates/bridge.ts';
import { make } from '../../../../lib/elements.ts';
import { find, setText } from '../../../lib/dom.ts';
import { formatBytes } from '../../../lib/format.ts';
import { _minVerLocked } from './minimum.ts';
import { snoozeUpdate } from './notices.ts';
import { closeUpdateModal, fillUpdateWindow, key, line, mainKey, state, versionLine } from './window.ts';

type UpdateState = 'checking' | 'available' | 'uptodate' | 'downloading' | 'downloaded' | 'error';

const GOES_ON =
  'Касса продолжит работать на текущей версии — отсрочка не тратится. Если ошибка повторяется, позвоните в поддержку.';

/** `data` is the check's answer, or the text of an error. */
export function showUpdateModal(name: UpdateState, data: UpdateCheck | string = {}): void {
  const check = typeof data === 'string' ? { error: data } : data;
  fillUpdateWindow(...states[name](check));
}

const states: Record<UpdateState, (check: UpdateCheck) => [body: (Node | false)[], keys: Node[]]> = {
  checking: () => [[state('spinner', line('Проверка обновлений...'))], []],

  available: ({ currentVersion = '', latestVersion = '', changelog, size = 0 }) => [
    [
      versionLine('Текущая версия: ', currentVersion, 'plain'),
      versionLine('Доступна версия: ', latestVersion),
      !!changelog &&
        make('div', { className: 'update-news' }, make('b', {}, 'Что нового:'), make('pre', {}, changelog)),
      size > 0 && line(`Размер: ${formatBytes(size)}`, 'update-quiet'),
    ],
    [
      mainKey('Скачать и установить', () => window.startDownload?.()),
      ...(_minVerLocked()
        ? []
        : [key('Позже', () => snoozeUpdate(4)), key('Не напоминать сегодня', () => snoozeUpdate(12))]),
    ],
  ],

  uptodate: ({ currentVersion = '' }) => [
    [state('circle-check', line('У вас установлена последняя версия', 'update-lead'), line(currentVersion))],
    [key('OK', closeUpdateModal)],
  ],

  downloading: () => [
    [
      make(
        'div',
        { className: 'update-state' },
        line('Скачивание обновления...'),
        make('div', { className: 'update-bar' }, make('div', { id: 'downloadProgress' })),
        make('b', { id: 'downloadPercent', className: 'sum' }, '0%'),
      ),
    ],
    [key('Свернуть (закачка продолжится)', closeUpdateModal)],
  ],

  downloaded: () => [
    [
      state(
        'circle-check',
        line('Обновление скачано!', 'update-lead'),
        line('Приложение закроется для установки'),
      ),
    ],
    [
      Object.assign(
        mainKey('Установить сейчас', () => window.runInstaller?.()),
        { id: 'installUpdateBtn' },
      ),
      // A till without a keyboard has no Escape.
      key('Продолжить работу', closeUpdateModal),
    ],
  ],

  error: ({ error = '' }) => [
    [
      state(
        'circle-x',
        line('Не удалось обновить кассу', 'update-lead'),
        line(error),
        line(GOES_ON, 'update-small'),
      ),
    ],
    [mainKey('Повторить', () => window.checkForAppUpdates?.()), key('Продолжить работу', closeUpdateModal)],
  ],
};

export function showProgress(percent: number): void {
  find('downloadProgress')?.style.setProperty('width', `${percent}%`);
  setText('downloadPercent', `${percent}%`);
}
