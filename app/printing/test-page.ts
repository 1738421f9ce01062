/** The host makes both values itself, a number and a date, so they need no escaping. */
export function testPageHtml(width: number, dateTime: string): string {
  return `<!doctype html>
<html lang="ru"><head><meta charset="utf-8"><title>Тестовая печать</title><style>
@page { size: ${width}mm auto; margin: 0; }
body { box-sizing: border-box; width: ${width}mm; margin: 0; padding: 2mm;
  font: 14px Arial, Helvetica, sans-serif; text-align: center; }
hr { border: 0; border-top: 1px dashed #000; }
</style></head><body>
<div><b>ТЕСТОВАЯ ПЕЧАТЬ</b></div>
<hr>
<div>Torvel Cashier</div>
<div>${dateTime}</div>
<div>Ширина: ${width}мм</div>
<hr>
<div>Принтер работает!</div>
<br><br><br>
</body></html>`;
}
