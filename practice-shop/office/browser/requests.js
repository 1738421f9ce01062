export const NO_ANSWER_TEXT = 'Магазин не отвечает. Попробуйте ещё раз.';

const REQUEST_TIMEOUT_MS = 10_000;

/** A piece of a page as markup, or null. */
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

/** Always answers a record with `success`, and `error` where that is false. */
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

/** `<template data-into="id">` in a piece is for another element of the page. */
export function insertMarkup(markup, target) {
  const part = Object.assign(document.createElement('div'), { innerHTML: markup });
  for (const template of part.querySelectorAll('template[data-into]')) {
    template.remove();
    replaceMarkup(template.innerHTML, document.getElementById(template.dataset.into));
  }
  replaceMarkup(part.innerHTML, target);
}

/** What hasn't changed is left alone: somebody may be copying a code from it. */
function replaceMarkup(markup, target) {
  if (target.innerHTML !== markup) target.innerHTML = markup;
}
