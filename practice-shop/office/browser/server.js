export const NO_ANSWER = 'Магазин не отвечает. Попробуйте ещё раз.';

const WAIT_MS = 10_000;

/** A piece of a page as markup, or null. */
export async function fetchPart(address) {
  try {
    const response = await fetch(address, {
      headers: { 'x-partial': '1' },
      signal: AbortSignal.timeout(WAIT_MS),
    });
    return response.ok ? await response.text() : null;
  } catch {
    return null;
  }
}

/** Always answers a record with `success`, and `error` where that is false. */
export async function post(address, body) {
  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(WAIT_MS),
    });
    return await response.json();
  } catch {
    return { success: false, error: NO_ANSWER };
  }
}

/** `<template data-into="id">` in a piece is for another element of the page. */
export function putPart(markup, target) {
  const part = Object.assign(document.createElement('div'), { innerHTML: markup });
  for (const template of part.querySelectorAll('template[data-into]')) {
    template.remove();
    put(template.innerHTML, document.getElementById(template.dataset.into));
  }
  put(part.innerHTML, target);
}

/** What hasn't changed is left alone: somebody may be copying a code from it. */
function put(markup, target) {
  if (target.innerHTML !== markup) target.innerHTML = markup;
}
