/** While somebody types, the view follows a caret that leaves the stage. Afterwards it is again as they had it. */
import { control, isElement, listen, windowOf } from '../../kit/elements.ts';
import { active } from '../../session/session.ts';
import { view } from '../../stage/geometry.ts';
import { applyView } from '../../stage/view.ts';

let before: typeof view | null = null;
/** What a press on the stage is on, until it ends: it means what is seen under it, and the view waits for that. */
let pressed: Element | null = null;
let isDue = false;

export function installCaretView(): void {
  listen(
    window,
    'pointerdown',
    ({ target }) => {
      pressed = isElement(target) && control('stage').contains(target) ? target : null;
    },
    true,
  );
  // Who has selected another clip goes on where it is seen.
  listen(window, 'click', () => endPress(active() !== undefined));
  // Beside all clips a menu leaves the text selected.
  listen(window, 'contextmenu', () => endPress(Boolean(pressed?.closest('[data-layer-id]'))));
  // The middle button moves the view.
  listen(window, 'auxclick', ({ button }) => {
    if (button === 1) endPress(true);
  });
}

function endPress(staysHere: boolean): void {
  pressed = null;
  if (!isDue) return;
  isDue = false;
  if (staysHere) before = null;
  else returnView();
}

export function rememberView(): void {
  before = { ...view };
}

/** As a browser scrolls after words that it edits itself. */
export function followCaret(element: HTMLElement): void {
  const selection = windowOf(element).getSelection();
  const caret = selection?.rangeCount ? selection.getRangeAt(0).getClientRects()[0] : undefined;
  if (!caret) return;
  const stage = control('stage').getBoundingClientRect();
  const x = Math.max(0, stage.left - caret.left) + Math.min(0, stage.right - caret.right);
  const y = Math.max(0, stage.top - caret.top) + Math.min(0, stage.bottom - caret.bottom);
  if (!x && !y) return;
  view.x += x;
  view.y += y;
  applyView();
}

export function returnView(): void {
  isDue = pressed !== null;
  if (isDue) return;
  const wanted = before;
  before = null;
  // Who has zoomed meanwhile has chosen another view.
  if (wanted?.zoom !== view.zoom || (wanted.x === view.x && wanted.y === view.y)) return;
  Object.assign(view, wanted);
  applyView();
}
