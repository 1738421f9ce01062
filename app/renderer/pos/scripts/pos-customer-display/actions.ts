/** Save, test, clear: each is one piece of work on the port. */
import { errorText } from '../../../../records/result.ts';
import { chosen, say, showControls, work } from './controls.ts';
import { type Display, display, errTail, friendlyError } from './host.ts';
import { sendDiag, trackDisplay } from './telemetry.ts';

/** The switch or the list has changed while the port was busy: what they show must still become true. */
let isSaveOwed = false;

/** Answers the error, "" for none, and nothing when the press was dropped. */
async function exclusive(
  waiting: string,
  act: (host: Display) => Promise<string>,
): Promise<string | undefined> {
  const host = display();
  if (!host || work.isBusy || work.isSearching) return undefined;
  work.isBusy = true;
  say(waiting);
  const error = await act(host).catch((thrown) => {
    say(`Ошибка: ${errorText(thrown)}`, 'error');
    return errorText(thrown);
  });
  work.isBusy = false;
  if (isSaveOwed) void saveCustomerDisplayFromModal();
  return error;
}

export function onCustomerDisplayToggle(): Promise<void> {
  showControls();
  return saveCustomerDisplayFromModal();
}

export async function saveCustomerDisplayFromModal(): Promise<void> {
  isSaveOwed = work.isBusy;
  const error = await exclusive('Сохраняю...', async (host) => {
    const settings = chosen();
    const answer = await host.saveConfig(settings);
    if (answer.ok === false) say(friendlyError(answer), 'error');
    else if (settings.enabled) say(`Сохранено — порт ${settings.port}. Проверьте кнопкой «Тест».`, 'success');
    else say('Дисплей выключен');
    return answer.error ?? '';
  });
  if (error !== undefined) void sendDiag('save', { error: errTail(error, 120) });
}

export async function testCustomerDisplayFromModal(): Promise<void> {
  const { port } = chosen();
  const error = await exclusive(`⏳ Отправляю «12345.00» на ${port}...`, async (host) => {
    const answer = await host.test({ port });
    if (!answer.ok) {
      say(friendlyError(answer), 'error');
      return answer.error || friendlyError(answer);
    }
    // The display never answers: only who stands before it knows more.
    say(
      `Отправлено на ${port}. Посмотрите на табло: горит «12345.00»? Если нет — нажмите «Найти дисплей».`,
      'prompt',
    );
    return '';
  });
  if (error !== undefined) trackDisplay('test', { port, ok: !error, error: errTail(error, 120) });
}

export async function clearCustomerDisplayFromModal(): Promise<void> {
  await exclusive('⏳ Очищаю...', async (host) => {
    const unsent = await host.clear();
    if (unsent?.ok !== false) say('Дисплей очищен (прошивка покажет 0.00)', 'success');
    else
      say(
        `Дисплей не очищен: ${unsent.error ?? 'порт не открыт'}. Проверьте кабель и нажмите «Тест».`,
        'error',
      );
    return '';
  });
}
