/** The menu bar: by pointer, by arrow keys and, on the desktop, by F10. */

import { desktop } from '../kit/desktop.ts';
import { control, listen, qsa } from '../kit/elements.ts';
import { closeMenu, focusLastEntry, menuTrigger, openMenu } from '../kit/menu/popup-menu.ts';
import { finishRenaming } from '../kit/rename-inline.ts';
import { giveTyped, isOutOfSight } from '../kit/typing.ts';
import { showMainWindow } from '../kit/windows/panel-windows.ts';
import { type MenuName, menubarItems } from './menubar-menus.ts';

/** In pixels. */
const GAP = 2;

const buttons = () => qsa('.menubar > [data-menu]');

/** The menu bar's button whose menu is shown. */
function openButton(): HTMLElement | null {
  return menuTrigger()?.closest<HTMLElement>('.menubar > [data-menu]') ?? null;
}

/** Opens the button's menu, or closes it. */
export function openMenubar(button: HTMLElement): void {
  if (menuTrigger() === button) {
    closeMenu({ restoreFocus: true });
    return;
  }
  // The menu takes the focus, and with that the field its value: what can be undone is worked out after that.
  finishRenaming();
  giveTyped();
  const { left, bottom } = button.getBoundingClientRect();
  openMenu(left, bottom + GAP, menubarItems(button.dataset.menu as MenuName), document, button);
}

function neighbour(button: HTMLElement, direction: 1 | -1): HTMLElement {
  const all = buttons();
  return all.at((all.indexOf(button) + direction) % all.length)!;
}

const SIDES: Readonly<Record<string, 1 | -1>> = { ArrowLeft: -1, ArrowRight: 1 };

export function installMenubar(): void {
  for (const button of buttons()) {
    // What had the focus keeps it, so that a command finds it and gives it back.
    button.addEventListener('mousedown', (event) => event.preventDefault());
    button.addEventListener('click', () => openMenubar(button));
    button.addEventListener('pointerenter', () => {
      const open = openButton();
      if (open && open !== button) openMenubar(button);
    });
    button.addEventListener('keydown', (event) => pressKey(event, button));
  }
  control('editorContextMenu').addEventListener('keydown', (event) => {
    const side = SIDES[event.key];
    const open = openButton();
    if (!side || !open) return;
    event.preventDefault();
    openMenubar(neighbour(open, side));
  });
  // Ahead of the field in which a name is typed.
  if (desktop) listen(document, 'keydown', pressF10, true);
}

function pressKey(event: KeyboardEvent, button: HTMLElement): void {
  const side = SIDES[event.key];
  if (side) neighbour(button, side).focus();
  else if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
  else {
    if (menuTrigger() !== button) openMenubar(button);
    if (event.key === 'ArrowUp') focusLastEntry();
  }
  event.preventDefault();
}

function pressF10(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, shiftKey, view } = event;
  if (key !== 'F10' || ctrlKey || metaKey || shiftKey || isOutOfSight(document.body)) return;
  event.preventDefault();
  const [first] = buttons();
  if (!first) return;
  openMenubar(first);
  // The menu needs the keys, also when they were pressed in a panel's own window.
  if (view !== window) showMainWindow();
}
