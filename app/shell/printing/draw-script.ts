/**
 * Runs in the hidden page and turns its document into rows of dots. The browser can't make a screenshot or a
 * PDF of a page without a window. But it can draw an SVG picture that contains a copy of the document.
 */
export const DRAW_SCRIPT = String.raw`async (dots, scale) => {
  const root = document.documentElement;
  // In a picture the browser applies the styles for a screen. So enable the styles for print instead.
  for (const style of root.querySelectorAll('style')) {
    const css = style.textContent.replace(/@media\s+screen\b/g, '@media speech').replace(/@media\s+print\b/g, '@media all');
    if (css !== style.textContent) style.textContent = css;
  }
  // The picture is XML. So remove names that are valid in HTML, but not in XML.
  const isName = (name) => /^[a-z_][\w.-]*$/i.test(name);
  for (const element of root.querySelectorAll('*')) {
    if (element.matches('script, noscript, iframe')) element.remove();
    for (const name of element.getAttributeNames()) {
      if (!isName(name) || name === 'xmlns') element.removeAttribute(name);
    }
    if (!isName(element.localName)) element.replaceWith(...element.childNodes);
  }

  // Measuring starts the loading of the fonts. Wait for them, because they decide where lines break.
  root.getBoundingClientRect();
  await Promise.allSettled([
    ...[...document.fonts].filter((font) => font.status === 'loading').map((font) => font.loaded),
    ...[...document.images].map((image) => image.decode()),
  ]);
  const height = Math.max(1, Math.ceil(Math.max(root.getBoundingClientRect().height, root.scrollHeight) * scale));
  if (height > 200000) throw new Error('Документ слишком длинный для печати');

  const xml = new XMLSerializer().serializeToString(root).toWellFormed()
    .replace(/<!--[^]*?-->|[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '');
  const [wide, high] = [dots / scale, height / scale];
  const picture = new Image();
  picture.src = 'data:image/svg+xml;charset=utf-8,' + encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="' + dots + '" height="' + height + '" viewBox="0 0 ' + wide + ' ' + high + '">' +
    '<foreignObject width="' + wide + '" height="' + high + '">' + xml + '</foreignObject></svg>');
  await picture.decode();

  // Draw in parts: the height of a canvas is limited, and a whole long report would need 100 MB.
  const band = Math.min(height, 4096);
  const canvas = new OffscreenCanvas(dots, band).getContext('2d', { willReadFrequently: true });
  const rows = new Uint8Array((dots / 8) * height);
  canvas.fillStyle = '#fff';
  for (let top = 0; top < height; top += band) {
    canvas.fillRect(0, 0, dots, band);
    canvas.drawImage(picture, 0, -top);
    const pixels = new Uint32Array(canvas.getImageData(0, 0, dots, Math.min(band, height - top)).data.buffer);
    const first = (top * dots) / 8;
    for (let at = 0; at < pixels.length; at++) {
      const pixel = pixels[at];
      const light = (pixel & 255) * 77 + ((pixel >> 8) & 255) * 151 + ((pixel >> 16) & 255) * 28;
      if (light < 128 * 256) rows[first + (at >> 3)] |= 128 >> (at & 7);
    }
  }
  if (rows.toBase64) return { title: document.title, rows: rows.toBase64() };
  let text = '';
  for (let at = 0; at < rows.length; at += 8192) text += String.fromCharCode(...rows.subarray(at, at + 8192));
  return { title: document.title, rows: btoa(text) };
}`;
