export const NO_ANSWER_TEXT = 'Магазин не отвечает. Попробуйте ещё раз.';

const REQUEST_TIMEOUT_MS = 10_000;

/** Loads a part of a page as HTML. Returns null if that fails. */
export async function fetchMarkup(address) {
  try {
    const response = await fetch(address, {
      headers: { 'x-partial': '1' },
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    return response.ok ? await response.text() : null;
  } catch {
    return null;
  }
}

/** Always returns an object with `success`. If that is false, there is also an `error`. */
export async function postJson(address, body) {
  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    return await response.json();
  } catch {
    return { success: false, error: NO_ANSWER_TEXT };
  }
}

/** Puts HTML into `target`. A `<template data-into="id">` in it goes into the element with that id. */
export function insertMarkup(markup, target) {
  const part = Object.assign(document.createElement('div'), { innerHTML: markup });
  for (const template of part.querySelectorAll('template[data-into]')) {
    template.remove();
    replaceMarkup(template.innerHTML, document.getElementById(template.dataset.into));
  }
  replaceMarkup(part.innerHTML, target);
}

/** Unchanged HTML is not replaced, because a user may be selecting a code in it to copy it. */
function replaceMarkup(markup, target) {
  if (target.innerHTML !== markup) target.innerHTML = markup;
}
