/*
 * Runs the popup menu in a real browser, with the real stylesheets because some tests measure its
 * box or ask what lies on top. One fixture and one installation serve all tests; after each, the
 * menu is closed, detached panels are docked and the record of chosen entries is emptied. Keys and
 * presses are mostly synthetic events, so what follows from them is the work of the page's
 * listeners.
 */
import { afterEach, beforeAll, expect, test } from 'vitest';
import { byId, popups } from '../elements.ts';
import { gestureRuns } from '../gesture-idle.ts';
import { detach, dock } from '../windows/panel-windows.ts';
import { openWorkPanel } from '../work-panel.ts';
import type { MenuEntry } from './menu-entry.ts';
import { closeMenu, installPopupMenu, openMenu } from './popup-menu.ts';
import '../base.css';
import '../work-panel.css';
import '../../menus/menus.css';

const done: string[] = [];
/**
 * By default choosing an entry records its label in done; `more` is spread last and can replace
 * any of it.
 */
const entry = (label: string, more = {}): MenuEntry => ({ label, run: () => done.push(label), ...more });
/**
 * Looked up on each call, since the menu can move to another window's document.
 */
const menu = () => byId('editorContextMenu')!;
const focused = () => menu().ownerDocument.activeElement?.textContent;
/**
 * Sends the key to whatever has the focus in the menu's own window, and returns the event so that
 * a test can see whether its default was prevented.
 */
const press = (key: string, target: Element = menu().ownerDocument.activeElement!) => {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
  target.dispatchEvent(event);
  return event;
};

beforeAll(() => {
  document.body.innerHTML =
    '<button id="before">Before</button><input id="field"><dialog id="ask"><button id="more">More</button></dialog>' +
    '<section id="panel"><button id="bar">Bar</button></section>';
  installPopupMenu();
});
afterEach(() => {
  closeMenu();
  // The keys are copied first, so the loop doesn't depend on what docking does to the map.
  for (const key of [...popups.keys()]) dock(key);
  done.length = 0;
});

test('keys walk over the entries that can be chosen, and around the ends, and mean nothing to the page', () => {
  // Only b and d can be chosen here, so one step up from b already goes around the end to d.
  openMenu(0, 0, [
    entry('a', { disabled: true }),
    '-',
    entry('b'),
    entry('c', { disabled: 'why' }),
    entry('d'),
  ]);
  expect(focused()).toBe('b');
  press('ArrowUp');
  expect(focused()).toBe('d');
  press('ArrowDown');
  expect(focused()).toBe('b');
  // Each key starts from where the last one led. Letters find an entry by its label in either
  // case, and x, which fits none, leaves the focus on b.
  for (const [key, entry] of [
    ['End', 'd'],
    ['B', 'b'],
    ['d', 'd'],
    ['Home', 'b'],
    ['x', 'b'],
  ] as const) {
    press(key);
    expect(focused()).toBe(entry);
  }
  const heard: string[] = [];
  const listening = new AbortController();
  // Listens in the bubbling phase, so it hears only what the menu lets through. The controller
  // serves as the options because it has a signal.
  document.addEventListener('keydown', ({ key }) => heard.push(key), listening);
  for (const key of ['Delete', 'm', 'F10']) press(key);
  listening.abort();
  expect(heard).toEqual(['F10']);
  closeMenu();
  // With nothing to choose no entry can take the focus, so the key goes to the menu itself, and
  // Escape must work even from the body.
  openMenu(0, 0, [entry('a', { disabled: true })]);
  press('ArrowDown', menu());
  expect(press('Escape', document.body).defaultPrevented).toBe(true);
  expect(menu().hidden).toBe(true);
});

test('a window that comes back from behind has the focus where its open menu came from', () => {
  const field = byId('field')!;
  field.focus();
  openMenu(0, 0, [entry('a')]);
  window.dispatchEvent(new Event('blur'));
  expect(menu().hidden).toBe(true);
  window.dispatchEvent(new Event('focus'));
  expect(document.activeElement).toBe(field);
});

test('others’ changes wait no longer for a menu whose window is closed with it', () => {
  openMenu(0, 0, [entry('a')]);
  expect(gestureRuns()).toBe(true);
  // A hold that outlived its window would keep everybody who waits for gestureIdle waiting.
  window.dispatchEvent(new Event('pagehide'));
  expect(gestureRuns()).toBe(false);
});

test('a menu stays inside its window', () => {
  openMenu(window.innerWidth, window.innerHeight, [entry('a')]);
  const { right, bottom } = menu().getBoundingClientRect();
  // Opened right in the corner, the menu is pushed back until 4 pixels are left at both edges.
  expect([Math.round(right), Math.round(bottom)]).toEqual([window.innerWidth - 4, window.innerHeight - 4]);
  openMenu(
    50,
    50,
    Array.from({ length: 100 }, (_, index) => entry(String(index))),
  );
  const box = menu().getBoundingClientRect();
  // A hundred entries don't fit below 50, so the top moves up to 4 while the left side stays where
  // it was asked for.
  expect([box.left, box.top]).toEqual([50, 4]);
  expect(box.bottom).toBeLessThanOrEqual(window.innerHeight - 4);
});

test('a menu is as wide as its entries, wherever the last one was', () => {
  const widthAt = (x: number, label: string) => {
    openMenu(x, 0, [entry(label)]);
    return menu().getBoundingClientRect().width;
  };
  const label = 'A command with a rather long name';
  const wide = widthAt(0, label);
  // A narrow menu at the right edge comes in between, as a position left over from it could
  // squeeze the next one.
  widthAt(window.innerWidth, 'a');
  expect(widthAt(0, label)).toBe(wide);
});

test('the focus returns to where it was, whatever the menu did', () => {
  const before = byId('before')!;
  before.focus();
  openMenu(0, 0, [entry('a')]);
  press('Escape');
  expect(document.activeElement).toBe(before);

  // The second menu opens from within the first one's action. The focus must still go back to the
  // button from before both, not to an entry that is gone.
  openMenu(0, 0, [{ label: 'more', run: () => openMenu(0, 0, [entry('inner')]) }]);
  menu().querySelector('button')!.click();
  expect(focused()).toBe('inner');
  menu().querySelector('button')!.click();
  expect(done).toEqual(['inner']);
  expect(document.activeElement).toBe(before);

  // While a field has the focus it keeps what was typed, so it comes after the action.
  const field = byId('field')!;
  field.focus();
  const during: (Element | null)[] = [];
  openMenu(0, 0, [{ label: 'look', run: () => during.push(document.activeElement) }]);
  menu().querySelector('button')!.click();
  // The action sees the body as active element, so the field has lost the focus by then and gets
  // it back only afterwards.
  expect([...during, document.activeElement]).toEqual([document.body, field]);

  const trigger = byId('before')!;
  openMenu(0, 0, [entry('a')], document, trigger);
  expect(trigger.ariaExpanded).toBe('true');
  byId('field')!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect([menu().hidden, trigger.ariaExpanded]).toEqual([true, 'false']);
});

test('a menu opens in the window that asks, above its dialog, and comes home with the panel', () => {
  const dialog = byId<HTMLDialogElement>('ask')!;
  // A modal dialog lies in the top layer and makes the rest of the page inert, so a menu outside
  // it could be neither seen nor used.
  dialog.showModal();
  openMenu(0, 0, [entry('a')]);
  expect(dialog.contains(menu())).toBe(true);
  // Only the menu closes.
  press('Escape');
  expect([menu().hidden, dialog.open]).toEqual([true, true]);
  dialog.close();

  detach('panel', byId('panel')!, { title: () => 'Panel' });
  const page = popups.get('panel')!.win.document;
  openMenu(0, 0, [entry('there')], page);
  expect(menu().ownerDocument).toBe(page);
  expect(focused()).toBe('there');
  // The press happens in the main window while the menu is open in the panel's, and has to close
  // it all the same.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(menu().hidden).toBe(true);
  openMenu(0, 0, [entry('there')], page);
  dock('panel');
  expect([menu().ownerDocument, menu().hidden]).toEqual([document, true]);
});

test('a menu in the corner where running work is shown lies over it', () => {
  const { element } = openWorkPanel(() => {});
  const { x, y } = element.getBoundingClientRect();
  openMenu(x, y, [entry('a')]);
  const { left, top } = menu().querySelector('button')!.getBoundingClientRect();
  // Asks for the topmost element 5 pixels inside the button, which would be the work panel if that
  // lay over the menu.
  expect(document.elementFromPoint(left + 5, top + 5)?.closest('button')?.textContent).toBe('a');
  element.remove();
});
