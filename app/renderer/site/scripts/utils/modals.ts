export function openModal(id: string): void {
  document.getElementById(id)?.classList.add('show');
}

export function closeModal(id: string): void {
  document.getElementById(id)?.classList.remove('show', 'active');
}

/** For the click handler of an overlay. A click inside the window doesn't close it. */
export function closeModalOnOverlay({ target, currentTarget }: Event, id?: string): void {
  if (target !== currentTarget) return;
  if (id) closeModal(id);
  else (target as Element).classList.remove('show', 'active');
}
