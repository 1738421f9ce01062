import { isAllowedKey, type PressedKey } from './allowed-keys.ts';

export interface PageWatchOptions {
  binding: string;
  zoom: number;
}

export type PageEvent = 'focus' | 'blur' | 'size' | 'full-screen-key';

/**
 * The script that every page gets. It reports to the shell what only the page can see, and
 * blocks the browser's own keys.
 */
export function pageWatchScript(plan: PageWatchOptions): string {
  return `(${watchPage})(${JSON.stringify(plan)}, ${isAllowedKey});`;
}

/** This function is copied into the page as text, so it can't use anything from outside its body. */
function watchPage(plan: PageWatchOptions, isAllowed: typeof isAllowedKey): void {
  // biome-ignore lint/suspicious/noExplicitAny: the page's window, whose types the host half doesn't have
  const page = globalThis as any;
  const call = page[plan.binding];
  const sendEvent = (event: PageEvent) => call(JSON.stringify({ event }));

  page.addEventListener('focus', () => sendEvent('focus'));
  page.addEventListener('blur', () => sendEvent('blur'));
  page.addEventListener('resize', () => sendEvent('size'));
  page.document.addEventListener('visibilitychange', () => sendEvent('size'));

  page.addEventListener(
    'keydown',
    (event: { key: string; repeat: boolean; preventDefault(): void; stopImmediatePropagation(): void }) => {
      if (event.key !== 'F11') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!event.repeat) sendEvent('full-screen-key');
    },
    true,
  );

  // This listener comes before the page's own listeners, because one of them may stop the event.
  page.addEventListener(
    'keydown',
    (event: PressedKey & { preventDefault(): void }) => isAllowed(event) || event.preventDefault(),
    true,
  );
  page.addEventListener(
    'wheel',
    (event: { ctrlKey: boolean; preventDefault(): void }) => event.ctrlKey && event.preventDefault(),
    { passive: false },
  );
  page.addEventListener('contextmenu', (event: { preventDefault(): void }) => event.preventDefault());

  if (plan.zoom !== 1) {
    const sheet = new page.CSSStyleSheet();
    sheet.replaceSync(`:root { --zoom: ${plan.zoom} }`);
    page.document.adoptedStyleSheets = [sheet];
  }
}
