import { isTillKey, type Key } from './till-keys.ts';

export interface WatchPlan {
  binding: string;
  zoom: number;
}

export type PageNews = 'focus' | 'blur' | 'size' | 'full-screen-key';

/**
 * The script that every page gets: it tells the shell what only the page can see, and keeps the browser's
 * own keys away from a till.
 */
export function watchScript(plan: WatchPlan): string {
  return `(${watchPage})(${JSON.stringify(plan)}, ${isTillKey});`;
}

/** Runs in the page, on its own: it can use nothing from outside its body. */
function watchPage(plan: WatchPlan, isAllowed: typeof isTillKey): void {
  // biome-ignore lint/suspicious/noExplicitAny: the page's window, whose types the host half doesn't have
  const page = globalThis as any;
  const call = page[plan.binding];
  const tell = (news: PageNews) => call(JSON.stringify({ news }));

  page.addEventListener('focus', () => tell('focus'));
  page.addEventListener('blur', () => tell('blur'));
  page.addEventListener('resize', () => tell('size'));
  page.document.addEventListener('visibilitychange', () => tell('size'));

  page.addEventListener(
    'keydown',
    (event: { key: string; repeat: boolean; preventDefault(): void; stopImmediatePropagation(): void }) => {
      if (event.key !== 'F11') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!event.repeat) tell('full-screen-key');
    },
    true,
  );

  // Before the page's own listeners: one of them may stop the key on its way.
  page.addEventListener(
    'keydown',
    (event: Key & { preventDefault(): void }) => isAllowed(event) || event.preventDefault(),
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
