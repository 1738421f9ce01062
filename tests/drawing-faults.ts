/** Looks for faults in a drawn page: texts that nobody can read, or that a user would misread. */
import type { Page } from 'playwright-core';

/**
 * Width and height in pixels. `as const` keeps each entry a fixed pair, which the loop can take
 * apart.
 */
const SCREEN_SIZES = [
  [1024, 768],
  [1920, 1080],
] as const;

/** Checks the page on a small and on a large screen. */
export async function findDrawingFaults(page: Page): Promise<string[]> {
  // An empty list means that no fault was found on either screen. A fault that appears on both is
  // listed twice, once as "1024: …" and once as "1920: …".
  const found: string[] = [];
  for (const [width, height] of SCREEN_SIZES) {
    // The size is not set back afterwards. A test that goes on with the page has a screen of 1920
    // × 1080, and its page clock has moved on by 2 × 400 ms.
    await page.setViewportSize({ width, height });
    // Give the page time to adapt to the new size.
    await page.clock.runFor(400);
    // The script is an expression that calls itself, so `evaluate` returns its list of faults.
    // Within one size its Set drops repeated faults, and the width in front tells on which screen
    // to look.
    found.push(...(await page.evaluate<string[]>(FIND_FAULTS_SCRIPT)).map((fault) => `${width}: ${fault}`));
  }
  return found;
}

/**
 * Runs as text inside the page, so it can't use anything from this module, and its regular
 * expressions need doubled backslashes. It examines the last open overlay, or the body if none is
 * open. The text walk collects the visible part of each line in `pieces`. Then texts at the same
 * height are compared in pairs: if the first ends at 200, a second starting at 201 is a fault
 * unless they count as one sentence, and one starting at 195 is a fault only if neither is
 * covered. Last, rows of the same class are compared: 90 pixels beside 40 is a fault, being more
 * than double.
 */
const FIND_FAULTS_SCRIPT = `(() => {
  const found = new Set();
  const addFault = (fault, ...texts) =>
    found.add([fault, ...texts.map((text) => '«' + text.replace(/\\s+/g, ' ').trim().slice(0, 60) + '»')].join(' '));
  const root = [...document.querySelectorAll('.modal-overlay.show')].at(-1) ?? document.body;
  const withParents = (element) => (element && element !== document.documentElement ? [element, ...withParents(element.parentElement)] : []);
  const isSeen = (element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true });

  const pieces = [];
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const element = node.parentElement;
    if (!node.data.trim() || !isSeen(element) || element.closest('script, style, option')) continue;
    const range = document.createRange();
    for (const sum of node.data.matchAll(/\\d{1,3}(\\s\\d{3})+(\\s₸)?|\\d\\s₸/g)) {
      range.setStart(node, sum.index);
      range.setEnd(node, sum.index + sum[0].length);
      if (new Set([...range.getClientRects()].filter(({ width }) => width > 0).map(({ top }) => Math.round(top))).size > 1) {
        addFault('a sum on two lines', node.data);
      }
    }

    const parents = withParents(element).map((own) => ({ own, style: getComputedStyle(own), box: own.getBoundingClientRect() }));
    const clips = parents.filter(({ style }) => style.overflow !== 'visible');
    const mayEnd = parents.some(({ style }) => style.textOverflow === 'ellipsis' || style.webkitLineClamp !== 'none');
    const isScrolled = clips.some(({ own, style }) => /auto|scroll/.test(style.overflowX) && own.scrollWidth > own.clientWidth);
    range.selectNodeContents(node);
    for (const whole of range.getClientRects()) {
      const left = Math.max(whole.left, ...clips.map(({ box }) => box.left));
      const right = Math.min(whole.right, innerWidth, ...clips.map(({ box }) => box.right));
      // A line is higher than its letters, so lines may overlap a little.
      const spare = whole.height * 0.2;
      const top = Math.max(whole.top + spare, ...clips.map(({ box }) => box.top));
      const bottom = Math.min(whole.bottom - spare, ...clips.map(({ box }) => box.bottom));
      if (right - left < 2 || bottom - top < 4) continue;
      const isCut = whole.right - right > 2 || left - whole.left > 2;
      // A name may end in "…", a number may not.
      if (isCut && !isScrolled && (!mayEnd || /\\d{6}|^[\\d\\s.,:₸%]+$/.test(node.data))) addFault('a text is cut', node.data);
      if (node.data.trim() !== '₸') pieces.push({ element, text: node.data, left, right, top, bottom });
    }
    if (/\\d/.test(node.data) && getComputedStyle(element).fontWeight > 700) addFault('too heavy', node.data);
  }

  const isOnTop = ({ element, left, top, bottom }) => {
    const hit = document.elementFromPoint(left + 1, (top + bottom) / 2);
    return hit !== null && (element.contains(hit) || hit.contains(element));
  };
  for (const [at, one] of pieces.entries()) {
    for (const other of pieces.slice(at + 1)) {
      if (one.element === other.element || Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top) < 6) continue;
      const [first, second] = one.left < other.left ? [one, other] : [other, one];
      const gap = second.left - first.right;
      // Parts of the same sentence may stand close together.
      const isOneText = [first, second].some(({ element }) => getComputedStyle(element).display === 'inline')
        || (first.element.closest('h2') && first.element.closest('h2') === second.element.closest('h2'));
      if (gap < -2 ? isOnTop(one) && isOnTop(other) : gap < 2 && !isOneText) addFault('two texts touch', first.text, second.text);
    }
  }

  for (const list of root.querySelectorAll('*')) {
    const rows = [...list.children].filter((row) => row.className && row.className === list.firstElementChild.className && isSeen(row));
    const heights = rows.map((row) => row.getBoundingClientRect().height);
    if (Math.max(...heights) > 2 * Math.min(...heights)) addFault('a row is too high', rows[heights.indexOf(Math.max(...heights))].textContent);
  }
  return [...found];
})()`;
