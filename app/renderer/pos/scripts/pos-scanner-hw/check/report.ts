/** One examined scan, and what it says about the scanner. */
export interface ScanReport {
  code: string;
  at: number;
  /** It came over the cable; the keys' figures below are then 0. */
  cable?: { port: string; baud: number | '' };
  ms: number;
  perChar: number;
  maxGap: number;
  repeats: number;
  enter: boolean;
  focus: boolean;
}

export interface Verdict {
  good: boolean;
  text: string;
}

const SCANNER_MS_PER_CHAR = 25;
/** Half of the pause at which the page takes a code for finished. */
const LONG_GAP_MS = 150;

export const sourceOf = ({ cable }: ScanReport) => (cable ? 'COM-порт' : 'Клавиатура (ловушка)');

const good = (text: string): Verdict => ({ good: true, text });
const warning = (text: string): Verdict => ({ good: false, text });

export function verdicts(report: ScanReport): Verdict[] {
  const { code, cable } = report;
  return [
    ...(cable
      ? [good('Код пришёл прямо в кассу через COM-порт — фокус окна на это уже не влияет.')]
      : ofKeys(report)),
    /[а-яё]/i.test(code) &&
      warning(
        'В коде русские буквы — сканер печатает в русской раскладке Windows. Переключите раскладку на английскую (или включите в сканере передачу ALT-кодами), иначе штрихкод уедет битым и в чек ОФД тоже.',
      ),
    /^\d{6,}$/.test(code) && good(`Код читается как штрихкод (${code.length} цифр).`),
  ].filter((verdict) => verdict !== false);
}

function ofKeys({ perChar, enter, maxGap, repeats, focus }: ScanReport): (Verdict | false)[] {
  return [
    perChar > 0 &&
      perChar <= SCANNER_MS_PER_CHAR &&
      good(`Скорость ${perChar} мс/символ — это сканер, не руки.`),
    perChar > SCANNER_MS_PER_CHAR &&
      warning(
        `Скорость ${perChar} мс/символ — так печатает человек или очень медленный сканер. Если это был скан, у сканера включена задержка между символами (inter-character delay).`,
      ),
    !enter &&
      warning(
        'Суффикса Enter нет — касса ждёт паузу 300 мс, прежде чем искать товар. Включите в сканере суффикс Enter (CR): товар будет пробиваться сразу.',
      ),
    maxGap > LONG_GAP_MS &&
      warning(
        `Максимальная пауза между символами ${maxGap} мс — близко к порогу 300 мс, при котором код режется пополам.`,
      ),
    repeats > 0 &&
      good(
        `Пришло ${repeats} повторных нажатий (repeat) — типичный драйвер Win7. Ловушка их принимает, цифры не теряются.`,
      ),
    !focus && warning('Окно кассы было не в фокусе — при обычной работе такой скан бы потерялся.'),
  ];
}
