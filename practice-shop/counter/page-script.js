/** Runs in the counter's page: keeps each device's view fresh, and hands it the touches on its keys. */
const REFRESH_INTERVAL_MS = 250;
/** The till's window needs it, or sums lie under its keys. */
const MIN_TILL_WIDTH = 1024;
const MIN_COUNTER_WIDTH = 256;
const shownViews = new Map();

async function updateViews(path, request) {
  try {
    const answer = await fetch(`/counter/${path}`, request);
    if (!answer.ok) return;
    for (const [name, view] of Object.entries(await answer.json())) {
      if (shownViews.get(name) === view) continue;
      const device = document.querySelector(`[data-device="${name}"]`);
      device.innerHTML = view;
      // On a low screen a new paper, or a device that waits for a touch, may stand out of sight.
      if (device.querySelector('.tape img')) device.scrollIntoView({ block: 'end' });
      device.querySelector('.asking')?.scrollIntoView({ block: 'nearest' });
      shownViews.set(name, view);
    }
  } catch {
    // The shop is unplugged; the devices stay as they were last seen.
  }
}

function sendAction(control) {
  if (!control) return;
  updateViews(`${control.closest('[data-device]').dataset.device}/${control.dataset.act}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ value: control.value }),
  });
}

document.addEventListener('click', ({ target }) => sendAction(target.closest('button[data-act]')));
document.addEventListener('change', ({ target }) => sendAction(target.closest('select[data-act]')));
// After a touch here the keys meant for the till come here: F12 would open the browser's tools, and a typed
// barcode's Enter would press the touched key again.
document.addEventListener('keydown', (event) => event.key === 'F12' && event.preventDefault());
document.addEventListener('pointerup', ({ target }) => target.closest('button')?.blur());

// Opened as a window of its own, it takes at most this much of the screen's right edge and leaves the rest to the till.
const requestedWidth = Number(new URLSearchParams(location.search).get('beside'));
if (requestedWidth) {
  const width = Math.min(requestedWidth, Math.max(MIN_COUNTER_WIDTH, screen.availWidth - MIN_TILL_WIDTH));
  resizeTo(width, screen.availHeight);
  moveTo(screen.availLeft + screen.availWidth - width, screen.availTop);
}

for (;;) {
  await updateViews('views');
  await new Promise((resolve) => setTimeout(resolve, REFRESH_INTERVAL_MS));
}
