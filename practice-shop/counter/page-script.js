/** Runs in the counter's page. It redraws changed devices, and sends the user's clicks to them. */
const REFRESH_INTERVAL_MS = 250;
/** In a narrower window the till's buttons would cover its sums. */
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
      // On a low screen the new paper, or a terminal that waits for a click, may be out of view.
      if (device.querySelector('.tape img')) device.scrollIntoView({ block: 'end' });
      device.querySelector('.asking')?.scrollIntoView({ block: 'nearest' });
      shownViews.set(name, view);
    }
  } catch {
    // The shop does not answer. The devices keep their last view.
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
// After a click on this page, keys that are meant for the till arrive here. F12 would open the browser's
// developer tools, and the Enter of a typed barcode would press the clicked button again.
document.addEventListener('keydown', (event) => event.key === 'F12' && event.preventDefault());
document.addEventListener('pointerup', ({ target }) => target.closest('button')?.blur());

// With `beside=WIDTH` in its address, this page is a window of its own. It moves to the right edge of the
// screen, takes at most WIDTH pixels, and leaves enough width to the till.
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
