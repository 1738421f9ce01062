import type { ToastKind } from '../../globals.ts';
import { find } from '../../lib/dom.ts';
import { showToast } from '../pos-core/index.ts';

/** She counts the money out meanwhile. */
const COUNTING_MS = 8000;

let notices: (Element | null | undefined)[] = [];

/** Tells what to hand out for a refund that is made. */
export function sayRefunded(text: string, kind: ToastKind = 'success'): void {
  showToast(text, kind, COUNTING_MS);
  notices.push(find('toastContainer')?.lastElementChild);
}

/** Above the next refund it would be taken for that one's. */
export function endRefundNotices(): void {
  for (const notice of notices) notice?.remove();
  notices = [];
}
