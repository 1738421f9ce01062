/** The report of one scan, and what it says about the scanner. */
export interface ScanReport {
  code: string;
  at: number;
  /** Only for a scan that came through a serial port. Then the figures about keys below are 0. */
  cable?: { port: string; baud: number | '' };
  /**
   * From the first key to the last one, in whole milliseconds.
   */
  ms: number;
  /**
   * Average milliseconds for each character, or 0 when the code has only one.
   */
  perChar: number;
  maxGap: number;
  repeats: number;
  enter: boolean;
  /**
   * Whether the page had the focus when the first key of the scan came.
   */
  focus: boolean;
}

/**
 * `good` chooses the mark in the copied text and the tone of the line in the window.
 */
export interface Verdict {
  good: boolean;
  text: string;
}

/**
 * Inclusive: 25 still counts as a scanner, 25.1 as typing by hand.
 */
const SCANNER_MS_PER_CHAR = 25;
/** Half of the pause after which the page treats a code as complete. */
const LONG_GAP_MS = 150;

export const scanSource = ({ cable }: ScanReport) => (cable ? 'COM-порт' : 'Клавиатура (ловушка)');

const goodVerdict = (text: string): Verdict => ({ good: true, text });
const warningVerdict = (text: string): Verdict => ({ good: false, text });

/**
 * Puts the verdicts about the way of transfer first, then those about the code. Checks that don't
 * apply give false and are filtered out at the end. For example, the code 4601234567890 with 12 ms
 * per character, Enter, focus, no repeats and a longest pause of 20 ms gets two good verdicts: the
 * speed and a barcode of 13 digits. A single Russian letter is enough for the layout warning, and
 * it also rules out the barcode verdict, which needs six or more digits and nothing else.
 */
export function scanVerdicts(report: ScanReport): Verdict[] {
  const { code, cable } = report;
  return [
    ...(cable
      ? [goodVerdict('Код пришёл прямо в кассу через COM-порт — фокус окна на это уже не влияет.')]
      : keyboardVerdicts(report)),
    /[а-яё]/i.test(code) &&
      warningVerdict(
        'В коде русские буквы — сканер печатает в русской раскладке Windows. Переключите раскладку на английскую (или включите в сканере передачу ALT-кодами), иначе штрихкод уедет битым и в чек ОФД тоже.',
      ),
    /^\d{6,}$/.test(code) && goodVerdict(`Код читается как штрихкод (${code.length} цифр).`),
  ].filter((verdict) => verdict !== false);
}

/**
 * The checks are independent, so one scan can get several verdicts; only the two about speed
 * exclude each other. The 300 ms in the texts is written out by hand and must be kept in step with
 * the real pause, as must `LONG_GAP_MS`.
 */
function keyboardVerdicts({ perChar, enter, maxGap, repeats, focus }: ScanReport): (Verdict | false)[] {
  return [
    perChar > 0 &&
      perChar <= SCANNER_MS_PER_CHAR &&
      goodVerdict(`Скорость ${perChar} мс/символ — это сканер, не руки.`),
    perChar > SCANNER_MS_PER_CHAR &&
      warningVerdict(
        `Скорость ${perChar} мс/символ — так печатает человек или очень медленный сканер. Если это был скан, у сканера включена задержка между символами (inter-character delay).`,
      ),
    !enter &&
      warningVerdict(
        'Суффикса Enter нет — касса ждёт паузу 300 мс, прежде чем искать товар. Включите в сканере суффикс Enter (CR): товар будет пробиваться сразу.',
      ),
    maxGap > LONG_GAP_MS &&
      warningVerdict(
        `Максимальная пауза между символами ${maxGap} мс — близко к порогу 300 мс, при котором код режется пополам.`,
      ),
    repeats > 0 &&
      goodVerdict(
        `Пришло ${repeats} повторных нажатий (repeat) — типичный драйвер Win7. Ловушка их принимает, цифры не теряются.`,
      ),
    !focus && warningVerdict('Окно кассы было не в фокусе — при обычной работе такой скан бы потерялся.'),
  ];
}
