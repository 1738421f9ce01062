/*
 * Builds the counter page and answers the requests that its script sends. The page arrives
 * complete, with styles, script and first device views inlined. After that the script polls for
 * views as an object keyed by device name, and posts clicks that run a device's action. Device
 * state stays in the devices, so each answer calls `view()` afresh.
 */
import { readFileSync } from 'node:fs';
import { findOrCreatePairingCode } from '../endpoints/pairing.ts';
import { type Call, escapeHtml, htmlAnswer, type Routes, refuse } from '../http.ts';
import { people } from '../seed.ts';
import type { Device } from './device.ts';

/**
 * A relative name resolves against this module's folder, while a full `file:` href ignores that
 * base.
 */
const readCounterFile = (file: string | URL) => readFileSync(new URL(file, import.meta.url), 'utf8');

/**
 * Instructions for the first sale. They fill the place where a till would stand on the counter: the till has
 * its own window.
 */
function firstSaleGuide({ db }: Call): string {
  const pins = people
    .slice(0, 2)
    .map(({ name, pin }) => `<p>${escapeHtml(name)} <b class="code">${escapeHtml(pin)}</b></p>`);
  return `<h1>Первый чек</h1>
<ol>
<li>На кассе нажмите «Подключить по коду» и введите <b class="code">${findOrCreatePairingCode(db, 1)}</b></li>
<li>Выберите кассира и введите его PIN${pins.join('')}</li>
<li>Найдите «айран», нажмите «ОПЛАТА» и примите деньги. Чек выйдет из принтера.</li>
<li>Или выберите «Безналичная» и нажмите «ОПЛАТА»: сумма появится на терминале, нажмите там «Картой».</li>
</ol>`;
}

function counterPage(devices: Record<string, Device>, call: Call): string {
  // Every `place` needs its own call in the page below. The script looks up a section for each
  // name in the views, and a missing one throws there, so devices later in the answer are not
  // redrawn.
  const devicesMarkup = (place: Device['place']) =>
    Object.entries(devices)
      .filter(([, device]) => device.place === place)
      .map(([name, device]) => `<section data-device="${name}">${device.view()}</section>`)
      .join('');
  // Holds href strings because a Set compares URL objects by identity and would keep duplicates of
  // a shared stylesheet.
  const styles = new Set(['counter.css', ...Object.values(devices).map(({ styles }) => styles.href)]);
  return `<!doctype html>
<html lang="ru" translate="no">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="google" content="notranslate">
<title>Учебный прилавок</title>
<link rel="stylesheet" href="/static/css/torvel.css">
<style>${[...styles].map(readCounterFile).join('\n')}</style>
</head>
<body>
<main>
<div class="guide">${firstSaleGuide(call)}</div>
<div class="at-hands">${devicesMarkup('hands')}</div>
<div class="at-display">${devicesMarkup('display')}</div>
<div class="at-tape">${devicesMarkup('tape')}</div>
</main>
<script type="module">${readCounterFile('page-script.js')}</script>
</body>
</html>`;
}

export function counterRoutes(devices: Record<string, Device>): Routes {
  // `Object.hasOwn` keeps inherited names such as `constructor` from passing as a device or
  // action.
  const getOrRefuse = <Thing>(entries: Record<string, Thing>, name = '') =>
    Object.hasOwn(entries, name) ? entries[name]! : refuse(404, 'Не найдено');
  const deviceViews = () =>
    Object.fromEntries(Object.entries(devices).map(([name, device]) => [name, device.view()]));
  return {
    'GET /counter': (call: Call) =>
      htmlAnswer(counterPage(devices, call), 200, { 'cache-control': 'no-store' }),
    'GET /counter/views': deviceViews,
    'GET /counter/:device/:file': ({ params }: Call) =>
      getOrRefuse(devices, params.device).file?.(params.file!) ?? refuse(404, 'Не найдено'),
    'POST /counter/:device/:action': ({ params, body, headers }: Call) => {
      // Accept only JSON. A browser does not let web pages of other sites send it here, so they can't press
      // these buttons.
      if (!headers['content-type']?.startsWith('application/json'))
        refuse(415, 'Content-Type: application/json');
      // For `display/plug` with the value `COM5`, this calls the display's `plug` action with
      // `COM5`. A missing value becomes an empty string, which pulls that plug out.
      getOrRefuse(getOrRefuse(devices, params.device).actions, params.action)(String(body.value ?? ''));
      return deviceViews();
    },
  };
}
