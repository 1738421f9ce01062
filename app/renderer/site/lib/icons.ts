/** Icons as SVG markup, because the style sheets of the site's pages may not have them. */

const CIRCLE = '<circle cx="12" cy="12" r="10"/>';

const ICON_SHAPES = {
  success: '<path d="M20 6 9 17l-5-5"/>',
  error: `${CIRCLE}<path d="m15 9-6 6M9 9l6 6"/>`,
  warning:
    '<path d="m21.73 18-8-14a2 2 0 0 0-3.48 0l-8 14A2 2 0 0 0 4 21h16a2 2 0 0 0 1.73-3M12 9v4M12 17h.01"/>',
  info: `${CIRCLE}<path d="M12 16v-4M12 8h.01"/>`,
  question: `${CIRCLE}<path d="M9.09 9a3 3 0 0 1 5.83 1c0 2-3 3-3 3M12 17h.01"/>`,
  trash:
    '<path d="M3 6h18M19 6v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V6M8 6V4a2 2 0 0 1 2-2h4a2 2 0 0 1 2 2v2M10 11v6M14 11v6"/>',
};

const svgMarkup = (shapes: string, size: number) =>
  `<svg width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2.5" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shapes}</svg>`;

/** Returns the icon as markup. An unknown kind gets the icon of "info". */
export function iconMarkup(kind: string, size = 24): string {
  return svgMarkup(
    Object.hasOwn(ICON_SHAPES, kind) ? ICON_SHAPES[kind as keyof typeof ICON_SHAPES] : ICON_SHAPES.info,
    size,
  );
}

export function crossMarkup(size: number): string {
  return svgMarkup('<path d="M18 6 6 18"/><path d="m6 6 12 12"/>', size);
}
