/**
 * The contents of the update window, from the check to the installer. Some buttons call their function
 * through `window`, because the file with that function imports this one.
 */
import type { UpdateCheck } from '../../../../../updates/bridge.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { findById, setText } from '../../../lib/dom.ts';
import { formatBytes } from '../../../lib/format.ts';
import { _minVerLocked } from './min-version-storage.ts';
import { snoozeUpdate } from './update-notices.ts';
import {
  closeUpdateModal,
  fillUpdateWindow,
  makeMainUpdateButton,
  makeUpdateButton,
  paragraph,
  statusBlock,
  versionLine,
} from './window.ts';

/**
 * Each name is a key of `contentByState`, so a new state doesn't compile until it has its own
 * content there.
 */
type UpdateState = 'checking' | 'available' | 'uptodate' | 'downloading' | 'downloaded' | 'error';

const TILL_STILL_WORKS_TEXT =
  'Касса продолжит работать на текущей версии — отсрочка не тратится. Если ошибка повторяется, позвоните в поддержку.';

/** `data` is the result of the check, or the text of an error. */
export function showUpdateModal(name: UpdateState, data: UpdateCheck | string = {}): void {
  // A bare string becomes `{ error: data }`, so the `error` state reads one field in both cases.
  // Without `data` the check is `{}`, which is why the functions below give the fields they print
  // a default.
  const check = typeof data === 'string' ? { error: data } : data;
  fillUpdateWindow(...contentByState[name](check));
}

/**
 * These are functions, not ready elements, so each call builds new nodes and reads
 * `_minVerLocked()` at the moment of showing. A `false` in the body stands for a part left out,
 * and `fillUpdateWindow` removes it.
 */
const contentByState: Record<UpdateState, (check: UpdateCheck) => [body: (Node | false)[], keys: Node[]]> = {
  checking: () => [[statusBlock('spinner', paragraph('Проверка обновлений...'))], []],

  // `!!changelog` matters: only an exact `false` is filtered out, so an undefined changelog would
  // appear in the window as the word "undefined". While `_minVerLocked()` is true, both buttons
  // that snooze the update are missing and only the download is offered.
  available: ({ currentVersion = '', latestVersion = '', changelog, size = 0 }) => [
    [
      versionLine('Текущая версия: ', currentVersion, 'plain'),
      versionLine('Доступна версия: ', latestVersion),
      !!changelog &&
        makeElement(
          'div',
          { className: 'update-news' },
          makeElement('b', {}, 'Что нового:'),
          makeElement('pre', {}, changelog),
        ),
      size > 0 && paragraph(`Размер: ${formatBytes(size)}`, 'update-quiet'),
    ],
    [
      makeMainUpdateButton('Скачать и установить', () => window.startDownload?.()),
      ...(_minVerLocked()
        ? []
        : [
            makeUpdateButton('Позже', () => snoozeUpdate(4)),
            makeUpdateButton('Не напоминать сегодня', () => snoozeUpdate(12)),
          ]),
    ],
  ],

  uptodate: ({ currentVersion = '' }) => [
    [
      statusBlock(
        'circle-check',
        paragraph('У вас установлена последняя версия', 'update-lead'),
        paragraph(currentVersion),
      ),
    ],
    [makeUpdateButton('OK', closeUpdateModal)],
  ],

  // `showDownloadPercent` finds the bar and the number by these two ids. The button only hides the
  // window and leaves the elements on the page, so the percentage is up to date when the window is
  // seen again.
  downloading: () => [
    [
      makeElement(
        'div',
        { className: 'update-state' },
        paragraph('Скачивание обновления...'),
        makeElement('div', { className: 'update-bar' }, makeElement('div', { id: 'downloadProgress' })),
        makeElement('b', { id: 'downloadPercent', className: 'sum' }, '0%'),
      ),
    ],
    [makeUpdateButton('Свернуть (закачка продолжится)', closeUpdateModal)],
  ],

  downloaded: () => [
    [
      statusBlock(
        'circle-check',
        paragraph('Обновление скачано!', 'update-lead'),
        paragraph('Приложение закроется для установки'),
      ),
    ],
    [
      Object.assign(
        makeMainUpdateButton('Установить сейчас', () => window.runInstaller?.()),
        { id: 'installUpdateBtn' },
      ),
      // Some tills have no keyboard, so the window can't be closed with Escape.
      makeUpdateButton('Продолжить работу', closeUpdateModal),
    ],
  ],

  // "Повторить" starts again from the check, not from the download that may have failed.
  error: ({ error = '' }) => [
    [
      statusBlock(
        'circle-x',
        paragraph('Не удалось обновить кассу', 'update-lead'),
        paragraph(error),
        paragraph(TILL_STILL_WORKS_TEXT, 'update-small'),
      ),
    ],
    [
      makeMainUpdateButton('Повторить', () => window.checkForAppUpdates?.()),
      makeUpdateButton('Продолжить работу', closeUpdateModal),
    ],
  ],
};

/**
 * The value isn't rounded here: 42.5 gives "42.5%" for both the width and the text. When another
 * state has replaced the bar, its width is simply skipped.
 */
export function showDownloadPercent(percent: number): void {
  findById('downloadProgress')?.style.setProperty('width', `${percent}%`);
  setText('downloadPercent', `${percent}%`);
}
