/**
 * Keeps at most one dropdown menu open by closing the others before one is toggled, and closes
 * them all on a click outside `.dropdown`.
 */
export function closeDropdowns(except?: Element): void {
  for (const menu of document.querySelectorAll('.dropdown-menu.show')) {
    if (menu !== except) menu.classList.remove('show');
  }
}

export function toggleDropdown(menuId: string, event?: Event): void {
  // Otherwise the click could reach the listener on the document, which may close the menu again
  // at once.
  event?.stopPropagation();
  const menu = document.getElementById(menuId);
  if (!menu) return;
  closeDropdowns(menu);
  menu.classList.toggle('show');
}

function closeOnClickOutside({ target }: Event): void {
  if (!(target instanceof Element && target.closest('.dropdown'))) closeDropdowns();
}

export function initDropdownClose(): void {
  document.addEventListener('click', closeOnClickOutside);
}
