/*
 * Calls the page's print functions directly with made-up HTML and measures what comes out of the
 * practice printer. No sale is made, so size, content and returned result can be set exactly. The
 * papers have 8 dots per millimetre, and most sizes below are converted with that number. One till
 * and one printer serve the whole file, so the queue, the faults and the papers are reset before
 * each test.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import qrcode from 'qrcode-generator';
import { beforeEach, expect, test } from 'vitest';
import type { PrintRequest, PrintResult, QueueProblem } from '../../app/printing/records.ts';
import { isBlack, qrCodeOn } from '../paper.ts';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace({ counter: true, till: 'signed in' });
beforeEach(() => {
  workplace.counter.printer.waiting.length = 0;
  workplace.counter.printer.behave();
  workplace.counter.printer.tearOff();
});

/**
 * The call is built as source text, so a dotted name such as `printer.census` works as well.
 * `JSON.stringify` gives undefined for a missing argument, and the empty text then leaves the
 * brackets empty.
 */
const callBridge = <Answer>(method: string, argument?: unknown) =>
  workplace.page.evaluate<Answer>(`DesktopBridge.${method}(${JSON.stringify(argument) ?? ''})`);
const printDocument = (request: PrintRequest) => callBridge<PrintResult>('printReceipt', request);
/**
 * The title should arrive as the title of the paper. Without a body margin, positions in
 * millimetres can be converted to exact dots.
 */
const documentHtml = (body: string) =>
  `<html><title>Чек №7</title><body style="margin:0">${body}</body></html>`;
const blackBar = (mm: number, more = '') => `<div style="height:${mm}mm;background:#000;${more}"></div>`;

// Width 0 must give the same 640 dots as 80 mm. The last case, 1200 mm or 9600 dots, shows that a
// long paper is neither cut nor divided.
test.each([
  { paperWidth: 58, dots: 464, long: 20 },
  { paperWidth: 0, dots: 640, long: 20 },
  { paperWidth: 80, dots: 640, long: 1200 },
])(
  'a paper of width $paperWidth is as wide as the tape, and $long mm long like its content',
  async (paper) => {
    const html = documentHtml(blackBar(paper.long, 'margin-left:10mm;width:10mm'));
    expect(await printDocument({ html, paperWidth: paper.paperWidth })).toEqual({ success: true });
    const printed = await workplace.counter.printer.paper(1);
    expect(printed).toMatchObject({ width: paper.dots, title: 'Чек №7' });
    expect(Math.abs(printed.height - paper.long * 8)).toBeLessThanOrEqual(2);
    // The bar reaches from 10 to 20 mm, which is dots 80 to 159. Columns 78 and 162 lie just
    // outside it, 82 and 158 just inside. Looking near the last row also shows that the bar keeps
    // its width and position down to the end.
    const lastRow = [78, 82, 158, 162].map((x) => isBlack(printed, x, paper.long * 8 - 2));
    expect(lastRow).toEqual([false, true, true, false]);
  },
);

test('a printed QR code can be read, even after broken HTML', async () => {
  const link = 'https://check.example/?i=10001&f=010102274600&s=1672.00';
  // Type 0 lets the library choose the smallest code that holds the link.
  const code = qrcode(0, 'M');
  code.addData(link);
  code.make();
  // Contains a control character, half of a surrogate pair, odd attribute names and tags that are
  // not closed. `JSON.stringify` escapes the two characters, so they reach the page unchanged.
  const broken = '<p a"b=1 x:y=2>Сүт \u0001 & <o:p>хлеб</o:p><!-- a -- b --> \ud800';
  await printDocument({
    html: documentHtml(`${broken}<img style="width:35mm" src="${code.createDataURL(4)}">`),
    copies: 2,
  });
  // The second copy is read, so this also checks `copies`.
  expect(qrCodeOn(await workplace.counter.printer.paper(2))).toBe(link);
});

test('a printed document can’t run scripts, send requests or open another page', async () => {
  const requestedUrls: unknown[] = [];
  const server = createServer((request, response) => {
    requestedUrls.push(request.url);
    response.end();
  });
  // Port 0 lets the system choose a free port.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Each attempt has its own path, so a failure shows which one got through. A script or error
  // handler that ran would stretch the paper from 10 to 99 mm.
  const hostile = `<meta http-equiv="refresh" content="0;url=${url}/away"><link rel="stylesheet" href="${url}/css">
    <img hidden src="${url}/img" onerror="document.body.style.height='99mm'"><iframe hidden src="${url}/frame"></iframe>
    <script>document.body.style.height = '99mm'</script>`;
  await printDocument({ html: documentHtml(blackBar(10) + hostile) });
  // An ordinary document follows, to show that the redirect has not spoiled later prints.
  await printDocument({ html: documentHtml(blackBar(10)) });
  await workplace.counter.printer.paper(2);
  server.close();
  expect(workplace.counter.printer.papers.map(({ height }) => Math.round(height / 8))).toEqual([10, 10]);
  expect(requestedUrls).toEqual([]);
});

test('papers that are printed at the same time all come out, and a scan meanwhile loses no digit', async () => {
  const { barcode } = workplace.shop.db
    .prepare("SELECT barcode FROM products WHERE name LIKE 'Айран%'")
    .get()!;
  const lengths = [10, 20, 30, 40];
  // The prints are started without waiting, so that the scan falls into the middle of them.
  const prints = lengths.map((mm) => printDocument({ html: documentHtml(blackBar(mm)) }));
  await workplace.cashier.scan(String(barcode));
  await Promise.all(prints);
  await workplace.page.locator('#cartItems').getByText('Айран').waitFor();
  await workplace.counter.printer.paper(4);
  // The papers may come out in a different order, so the lengths are sorted. `sort()` compares
  // them as text, which works here because they all have two digits.
  expect(workplace.counter.printer.papers.map(({ height }) => Math.round(height / 8)).sort()).toEqual(
    lengths,
  );
  // Printing must not take the focus from the till, or typed digits would go elsewhere.
  expect(await workplace.page.evaluate('document.hasFocus()')).toBe(true);
});

test('if a printer is unknown, the default printer is used, and a refused print returns the reason', async () => {
  const { name } = workplace.counter.printer;
  expect(await callBridge('getPrinters')).toMatchObject({ printers: [{ name, isDefault: true }] });
  expect(await callBridge('testPrint', 'XP-58')).toEqual({
    success: true,
    fallback_from: 'XP-58',
    printed_on: name,
  });
  expect(await workplace.counter.printer.paper(1)).toMatchObject({ title: 'Тестовая печать', width: 640 });

  workplace.counter.printer.misbehave('refusing');
  // A refusal comes back as a result and does not reject the call.
  expect(await callBridge('testPrint')).toEqual({ success: false, error: 'Принтер не принимает задания' });
});

test('the page is told about a receipt that stays in the queue, and new paper lets it come out', async () => {
  // The listener is set before the print, so that the message can't be missed.
  await workplace.page.evaluate(
    'window.problems = []; DesktopBridge.printer.onQueueProblem((p) => problems.push(p))',
  );
  workplace.counter.printer.misbehave('paper-out');
  // While the queue is watched for an earlier print, this print gets no watch of its own. So wait until that
  // watch has ended.
  const printerStatus = () => callBridge<{ helper: { running: number } }>('printer.census');
  await expect.poll(async () => (await printerStatus()).helper.running, { timeout: 15_000 }).toBe(0);
  // The print counts as successful once the queue has taken it. The lack of paper is reported
  // later, through the listener.
  expect(
    await printDocument({ html: documentHtml(blackBar(5)), printerName: workplace.counter.printer.name }),
  ).toEqual({
    success: true,
  });
  await workplace.page.waitForFunction('problems.length');
  expect(await workplace.page.evaluate<QueueProblem[]>('problems')).toMatchObject([
    { kind: 'receipt', cause: 'paper_out', printer: workplace.counter.printer.name, jobs_in_queue: 1 },
  ]);
  // The job is still waiting, so it comes out without being sent again.
  workplace.counter.printer.behave();
  await workplace.counter.printer.paper(1);
});
