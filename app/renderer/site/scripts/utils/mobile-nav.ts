/** The main menu on a narrow screen. It slides in, and only one of its submenus is open at a time. */

const MOBILE_NAV_OVERLAY_RELEASE_MS = 220;
const MAX_MOBILE_WIDTH = 992;

/**
 * Shared by opening and closing, so that each can cancel a hiding of the overlay that is still
 * pending.
 */
let mobileNavOverlayHideTimer: number | undefined;

const findNavElements = () => ({
  burger: document.getElementById('burgerMenuBtn'),
  menu: document.querySelector('.main-nav'),
  overlay: document.getElementById('navOverlay'),
});

function consumeEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

export function initMobileNav(): void {
  const { burger, menu, overlay } = findNavElements();
  if (!burger || !menu) return;
  burger.addEventListener('click', (event) => {
    event.stopPropagation();
    toggleMobileNav();
  });
  overlay?.addEventListener('click', closeMobileNav);
  // The menu closes as soon as the cross is pressed. The click that follows is consumed too, and
  // closing a second time only restarts the overlay's timer.
  for (const kind of ['pointerdown', 'click']) {
    menu.querySelector('.main-nav-close')?.addEventListener(kind, (event) => {
      consumeEvent(event);
      closeMobileNav();
    });
  }
  for (const parent of menu.querySelectorAll('.has-submenu')) {
    parent.querySelector('.menu-link')?.addEventListener('click', (event) => {
      // On wider screens the link keeps its normal action. A width of exactly 992 still counts as
      // mobile.
      if (innerWidth > MAX_MOBILE_WIDTH) return;
      consumeEvent(event);
      // The pressed submenu is left out, so that the toggle below can close it if it was open.
      closeSubmenus(menu, parent);
      parent.classList.toggle('submenu-open');
    });
  }
  for (const link of menu.querySelectorAll('.submenu a')) {
    // The click is not prevented, so the link still works while the menu closes shortly after.
    link.addEventListener('click', () => setTimeout(closeMobileNav, 150));
  }
}

function closeSubmenus(menu: Element, except?: Element): void {
  for (const parent of menu.querySelectorAll('.submenu-open')) {
    if (parent !== except) parent.classList.remove('submenu-open');
  }
}

export function toggleMobileNav(): void {
  const { burger, menu, overlay } = findNavElements();
  if (!burger || !menu) return;
  if (menu.classList.contains('open')) {
    closeMobileNav();
    return;
  }
  // If the menu is reopened 100 ms after closing, the old timer would otherwise hide the overlay
  // of the open menu 120 ms later.
  clearTimeout(mobileNavOverlayHideTimer);
  menu.classList.add('open');
  burger.classList.add('active');
  overlay?.classList.add('show');
  overlay?.style.setProperty('pointer-events', 'auto');
  document.body.classList.add('nav-open');
}

export function closeMobileNav(): void {
  const { burger, menu, overlay } = findNavElements();
  // Works on a closed menu too, because Escape calls it without checking. Unlike opening, it needs
  // no burger button.
  if (!menu) return;
  menu.classList.remove('open');
  burger?.classList.remove('active');
  document.body.classList.remove('nav-open');
  closeSubmenus(menu);
  // The finger that closed the menu is still down. The overlay stays for a moment, so that the click doesn't
  // hit the page under it.
  clearTimeout(mobileNavOverlayHideTimer);
  // The inline `pointer-events` from opening is removed only here, so until then the overlay keeps
  // catching clicks.
  mobileNavOverlayHideTimer = setTimeout(() => {
    overlay?.classList.remove('show');
    overlay?.style.removeProperty('pointer-events');
  }, MOBILE_NAV_OVERLAY_RELEASE_MS);
}
