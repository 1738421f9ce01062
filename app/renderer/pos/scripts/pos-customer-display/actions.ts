/** The buttons of the display's settings window. Each action needs the serial port for itself. */
import { errorText } from '../../../../records/result.ts';
import { chosenSettings, portWork, showStatus, updateControlsVisibility } from './controls.ts';
import { type DisplayBridge, displayBridge, errorDetails, friendlyError } from './host.ts';
import { sendDiagnostics, trackDisplay } from './telemetry.ts';

/** The cashier has changed the settings while the port was busy. They must be saved when it is free. */
let needsSaveAgain = false;

/**
 * Returns the error's text, or "" after a success. Undefined when nothing was done, because the port is busy.
 */
async function runExclusively(
  waitingText: string,
  act: (host: DisplayBridge) => Promise<string>,
): Promise<string | undefined> {
  const host = displayBridge();
  if (!host || portWork.isBusy || portWork.isSearching) return undefined;
  portWork.isBusy = true;
  showStatus(waitingText);
  const error = await act(host).catch((thrown) => {
    showStatus(`Ошибка: ${errorText(thrown)}`, 'error');
    return errorText(thrown);
  });
  portWork.isBusy = false;
  if (needsSaveAgain) void saveCustomerDisplayFromModal();
  return error;
}

export function onCustomerDisplayToggle(): Promise<void> {
  updateControlsVisibility();
  return saveCustomerDisplayFromModal();
}

export async function saveCustomerDisplayFromModal(): Promise<void> {
  needsSaveAgain = portWork.isBusy;
  const error = await runExclusively('Сохраняю...', async (host) => {
    const settings = chosenSettings();
    const answer = await host.saveConfig(settings);
    if (answer.ok === false) showStatus(friendlyError(answer), 'error');
    else if (settings.enabled)
      showStatus(`Сохранено — порт ${settings.port}. Проверьте кнопкой «Тест».`, 'success');
    else showStatus('Дисплей выключен');
    return answer.error ?? '';
  });
  if (error !== undefined) void sendDiagnostics('save', { error: errorDetails(error, 120) });
}

export async function testCustomerDisplayFromModal(): Promise<void> {
  const { port } = chosenSettings();
  const error = await runExclusively(`⏳ Отправляю «12345.00» на ${port}...`, async (host) => {
    const answer = await host.test({ port });
    if (!answer.ok) {
      showStatus(friendlyError(answer), 'error');
      return answer.error || friendlyError(answer);
    }
    // The display never answers. Only the cashier can see whether the number is there.
    showStatus(
      `Отправлено на ${port}. Посмотрите на табло: горит «12345.00»? Если нет — нажмите «Найти дисплей».`,
      'prompt',
    );
    return '';
  });
  if (error !== undefined) trackDisplay('test', { port, ok: !error, error: errorDetails(error, 120) });
}

export async function clearCustomerDisplayFromModal(): Promise<void> {
  await runExclusively('⏳ Очищаю...', async (host) => {
    const answer = await host.clear();
    if (answer?.ok !== false) showStatus('Дисплей очищен (прошивка покажет 0.00)', 'success');
    else
      showStatus(
        `Дисплей не очищен: ${answer.error ?? 'порт не открыт'}. Проверьте кабель и нажмите «Тест».`,
        'error',
      );
    return '';
  });
}
