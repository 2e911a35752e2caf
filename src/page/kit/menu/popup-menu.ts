/**
 * The editor's one popup menu. It opens in whichever window asked for it, above an open dialog there, and closes as soon
 * as the person turns elsewhere.
 */
import { t } from '#core/language/i18n.ts';
import { isElement, listen, windowOf } from '../elements.ts';
import { holdChoice } from '../gesture-idle.ts';
import { isNobody } from '../keep-focus.ts';
import { afterSeenTime } from '../seen-time.ts';
import { isTyping } from '../typing.ts';
import { showIn } from '../view.ts';
import type { MenuEntry } from './menu-entry.ts';
import { menuActions, menuView } from './menu-view.ts';

/** Between the menu and the edges of its window. */
const MARGIN = 4;
/** How long a menu keeps out what others change, which would close it under the person's hand. */
const CHOOSING_MS = 10_000;

let menu: HTMLElement;
let trigger: HTMLElement | null = null;
/** Had the focus when the menu opened. */
let origin: HTMLElement | null = null;
/** The person's last press was one of the pointer. */
let byPointer = false;
/** Ends the wait of others’ changes. */
let letChangesIn = () => {};

/** The control whose menu is shown. */
export function menuTrigger(): HTMLElement | null {
  return trigger;
}

export function openMenu(
  x: number,
  y: number,
  entries: readonly MenuEntry[],
  page: Document = document,
  opener: HTMLElement | null = null,
): void {
  hide();
  origin = focusedIn(page) ?? origin;
  trigger = opener;
  if (trigger) trigger.ariaExpanded = 'true';
  menu.ariaLabel = menuName(trigger);
  const parent =
    (trigger ?? origin)?.closest('dialog[open]') ?? page.querySelector('dialog[open]') ?? page.body;
  if (menu.parentNode !== parent) parent.append(page.adoptNode(menu));

  showIn(menu, menuView(entries));
  const actions = menuActions(entries);
  for (const [index, button] of menu.querySelectorAll('button').entries()) {
    button.addEventListener('click', () => choose(actions[index]!));
  }
  menu.classList.toggle('has-effects', menu.querySelector('.menu-effects') !== null);
  menu.classList.toggle('by-pointer', byPointer);
  menu.hidden = false;
  menu.scrollTop = 0;
  const { innerWidth, innerHeight } = page.defaultView ?? window;
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = `${Math.max(MARGIN, Math.min(x, innerWidth - width - MARGIN))}px`;
  menu.style.top = `${Math.max(MARGIN, Math.min(y, innerHeight - height - MARGIN))}px`;
  enabledButtons()[0]?.focus({ preventScroll: true });
  const release = holdChoice();
  const callOff = afterSeenTime(CHOOSING_MS, release);
  letChangesIn = () => {
    callOff();
    release();
  };
}

/** `restoreFocus` gives the focus to the control that opened the menu, or to what had it before a context menu. */
export function closeMenu({ restoreFocus = false } = {}): void {
  const back = trigger ?? origin;
  const wasShown = !menu.hidden;
  hide();
  origin = null;
  if (restoreFocus && wasShown) back?.focus({ preventScroll: true });
}

/** For menus that are opened upwards, with the arrow key. */
export function focusLastEntry(): void {
  enabledButtons().at(-1)?.focus({ preventScroll: true });
}

export function installPopupMenu(): void {
  menu = document.createElement('div');
  menu.id = 'editorContextMenu';
  menu.className = 'context-menu';
  menu.role = 'menu';
  menu.dataset.floating = '';
  menu.hidden = true;
  document.body.append(menu);

  menu.addEventListener('keydown', pressKey);
  menu.addEventListener('contextmenu', (event) => event.preventDefault());
  listen(
    document,
    'pointerdown',
    ({ target }) => {
      byPointer = true;
      if (menu.hidden || !isElement(target)) return;
      if (!menu.contains(target) && !trigger?.contains(target)) closeMenu();
    },
    true,
  );
  listen(
    document,
    'keydown',
    (event) => {
      byPointer = false;
      menu.classList.remove('by-pointer');
      if (event.key !== 'Escape' || menu.hidden) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      closeMenu({ restoreFocus: true });
    },
    true,
  );
  for (const type of ['blur', 'pagehide'] as const) listen(window, type, closeForNow);
  listen(window, 'resize', () => closeMenu());
}

/** A window that goes to the back, or for good, keeps no menu open. When it comes again, the focus is where the menu came from. */
function closeForNow({ currentTarget }: Event): void {
  const page = menu.ownerDocument;
  if (currentTarget !== page.defaultView) return;
  const back = menu.contains(page.activeElement) ? (trigger ?? origin) : null;
  closeMenu();
  if (!back) return;
  const restore = () => isNobody(page) && back.focus({ preventScroll: true });
  windowOf(menu).addEventListener('focus', restore, { once: true });
}

function hide(): void {
  letChangesIn();
  menu.hidden = true;
  showIn(menu, []);
  if (trigger) trigger.ariaExpanded = 'false';
  trigger = null;
}

/**
 * Runs an entry's action. The focus is back where it was before the action begins, so that a dialog or another menu that
 * it opens gives it back there too; but a field would not show what the action changes while it has the focus.
 */
function choose(action: () => void): void {
  const back = origin;
  hide();
  const page = menu.ownerDocument;
  if (back && !isTyping(back)) back.focus({ preventScroll: true });
  action();
  if (!menu.hidden) return;
  origin = null;
  if (back?.isConnected && !focusedIn(page)) back.focus({ preventScroll: true });
}

function focusedIn({ activeElement, body }: Document): HTMLElement | null {
  return isElement(activeElement) && activeElement !== body && !menu.contains(activeElement)
    ? activeElement
    : null;
}

function menuName(opener: HTMLElement | null): string {
  if (!opener) return t('편집 메뉴');
  return opener.ariaLabel || opener.textContent?.trim() || opener.title;
}

function enabledButtons(): HTMLButtonElement[] {
  return Array.from(menu.querySelectorAll<HTMLButtonElement>('button:enabled'));
}

/** Keys that act on the document by themselves. Those with Ctrl or Cmd keep their meaning. */
function isPlainKey({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return !ctrlKey && !metaKey && (key.length === 1 || key === 'Delete' || key === 'Backspace');
}

function pressKey(event: KeyboardEvent): void {
  // The entries are about what was there when the menu opened.
  if (isPlainKey(event)) event.stopPropagation();
  if (event.key === 'Tab') closeMenu({ restoreFocus: true });
  const buttons = enabledButtons();
  const place = buttons.findIndex((button) => button.matches(':focus'));
  const next = nextEntry(event.key, buttons, place);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/** A letter goes to the next entry that begins with it. */
function nextEntry(key: string, buttons: HTMLButtonElement[], place: number): HTMLButtonElement | undefined {
  if (key === 'ArrowDown') return buttons[(place + 1) % buttons.length];
  if (key === 'ArrowUp') return buttons.at(Math.max(place, 0) - 1);
  if (key === 'Home') return buttons[0];
  if (key === 'End') return buttons.at(-1);
  if (key.length !== 1 || key === ' ') return undefined;
  const others = [...buttons.slice(place + 1), ...buttons.slice(0, place + 1)];
  return others.find(({ textContent }) => textContent.trim().toLowerCase().startsWith(key.toLowerCase()));
}
