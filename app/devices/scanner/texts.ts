/*
 * Holds the scanner's messages for the cashier and turns errors from opening a port into advice.
 */
import { errorText } from '../../records/result.ts';
import { type FailedAnswer, isPortBusyError, isPortMissingError } from '../records.ts';

export const NO_SERIAL_DRIVER =
  'Драйвер serialport не собран под эту сборку кассы — прямой режим недоступен, сканер работает как клавиатура.';

export const SETTINGS_CHANGED: FailedAnswer = {
  ok: false,
  error: 'Остановлено: настройки сканера изменились.',
};

export function describeOpenError(error: unknown, port: string): string {
  // Only the text of the error tells the cases apart. The original message is kept at the end for
  // support.
  const message = errorText(error);
  if (isPortBusyError(message)) {
    return `${port} занят другой программой (дисплей покупателя, весы, утилита сканера). Закройте её или выберите другой порт. Подробно: ${message}`;
  }
  if (isPortMissingError(message)) {
    return `${port} в системе нет. Сканер либо не в режиме COM-порта (USB-VCP), либо ему нужен драйвер производителя. Подробно: ${message}`;
  }
  // An unknown cause is passed on as it is, without the port's name, rather than with wrong
  // advice.
  return message;
}

export function describePortLoss(port: string): string {
  return `${port} отключился. Проверьте кабель сканера; если он теперь в другом разъёме, нажмите «Найти сканер».`;
}
