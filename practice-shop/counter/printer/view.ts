import { millimetres } from '../../../app/printing/picture.ts';
import { safe } from '../../http.ts';
import type { Queue } from './queue.ts';
import type { Tape } from './tape.ts';
import { troubles } from './troubles.ts';

const SHOWN_PAPERS = 30;

export function printerView({ papers }: Tape, queue: Queue): string {
  const pictures = papers
    .slice(-SHOWN_PAPERS)
    .reverse()
    .map(
      ({ id, title, width, height }) =>
        `<img src="/counter/printer/${id}.png" alt="${safe(title)}" width="${width}" height="${height}">`,
    );
  const choices = Object.entries(troubles).map(
    ([trouble, { name }]) =>
      `<option value="${trouble}"${trouble === queue.trouble() ? ' selected' : ''}>${name}</option>`,
  );
  const last = papers.at(-1);
  const about = [
    'Принтер',
    last && `${millimetres(last.width, last.dpi) > 60 ? 80 : 58} мм`,
    queue.waiting.length && `в очереди ${queue.waiting.length}`,
  ];
  return `<div class="tape">${pictures.join('') || '<p>Здесь выйдет чек</p>'}</div>
<div class="printer">
<b>${about.filter(Boolean).join(', ')}</b>
<button type="button" class="key" data-act="tear-off">Оторвать</button>
<select data-act="trouble" aria-label="Состояние принтера" class="${queue.trouble() === 'none' ? '' : 'troubled'}">${choices.join('')}</select>
</div>`;
}
