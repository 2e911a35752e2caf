/**
 * Space is a hand: while it is held, dragging moves the stage's view or scrolls what lies under the pointer. A tap plays
 * and pauses, presses the focused button, or shows the asset that has the focus.
 */
import { activeElement, control, forEachDocument, isElement, listen, styleOf } from '../../kit/elements.ts';
import { isTyping } from '../../kit/typing.ts';
import { setPlaying } from '../../session/clock.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { view } from '../geometry.ts';
import { applyView } from '../view.ts';

const PRIMARY = 0;
const MIDDLE = 1;

interface HandDrag {
  pointerId: number;
  /** `dx` and `dy`: how far the pointer has gone since the press. */
  move(dx: number, dy: number): void;
  x: number;
  y: number;
}

let isHeld = false;
/** Something was dragged while Space was down, so letting go of it is no tap. */
let hasPanned = false;
let drag: HandDrag | null = null;
/** The browser is about to report the end of a drag as a click. */
let endsInClick = false;

export function installHandTool(): void {
  listen(document, 'keydown', pressSpace, true);
  listen(document, 'keyup', releaseSpace, true);
  listen(document, 'pointerdown', startDrag, true);
  listen(document, 'pointermove', moveDrag, true);
  listen(document, 'pointerup', endDrag, true);
  listen(document, 'pointercancel', endDrag, true);
  listen(
    document,
    'click',
    (event) => {
      if (endsInClick) consume(event);
    },
    true,
  );
  listen(window, 'blur', () => {
    isHeld = false;
    drag = null;
    showHand();
  });
}

function showHand(): void {
  forEachDocument(({ body }) => {
    body.classList.toggle('hand-tool', isHeld || drag !== null);
    body.classList.toggle('hand-dragging', drag !== null);
  });
}

function consume(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function pressSpace(event: KeyboardEvent): void {
  const { key, target, metaKey, ctrlKey, altKey, repeat } = event;
  if (key !== ' ' || metaKey || ctrlKey || altKey || event.isComposing) return;
  if (!isElement(target) || isTyping(target)) return;
  if (target.closest('#assets [data-asset-id]')) {
    // A player keeps its own Space.
    if (target.closest('video, audio')) return;
    consume(event);
    if (!repeat) panels.library?.previewSelected();
    return;
  }
  if (target.closest('dialog, #editorContextMenu, #assetPreview')) return;
  consume(event);
  if (repeat) return;
  isHeld = true;
  hasPanned = false;
  showHand();
}

function releaseSpace(event: KeyboardEvent): void {
  if (event.key !== ' ' || !isHeld) return;
  consume(event);
  isHeld = false;
  showHand();
  if (!drag && !hasPanned) tap();
}

function tap(): void {
  const focused = activeElement();
  const isPressed =
    isElement(focused) &&
    focused.matches('button:not(.timeline-bar), summary, input:is([type="checkbox"], [type="radio"])');
  if (isPressed) focused.click();
  else setPlaying(!session.playing);
}

function startDrag(event: PointerEvent): void {
  const { target, button, pointerId, clientX: x, clientY: y } = event;
  if (!isHeld || drag || !isElement(target) || (button !== PRIMARY && button !== MIDDLE)) return;
  const stage = control('stage');
  const holder = stage.contains(target) ? stage : scrollableUnder(target);
  if (!holder) return;
  consume(event);
  panels.timeline?.settleZoom();
  panels.library?.cancelItemDrag();
  hasPanned = true;
  drag = { pointerId, x, y, move: holder === stage ? panStage() : scroll(holder) };
  showHand();
  try {
    holder.setPointerCapture(pointerId);
  } catch {
    // The drag lasts as long as the pointer stays over the editor.
  }
}

function panStage(): HandDrag['move'] {
  const start = { ...view };
  return (dx, dy) => {
    view.x = start.x + dx;
    view.y = start.y + dy;
    applyView();
  };
}

function scroll(panel: Element): HandDrag['move'] {
  const { scrollLeft, scrollTop } = panel;
  return (dx, dy) => {
    panel.scrollLeft = scrollLeft - dx;
    panel.scrollTop = scrollTop - dy;
  };
}

function moveDrag(event: PointerEvent): void {
  if (event.pointerId !== drag?.pointerId) return;
  consume(event);
  drag.move(event.clientX - drag.x, event.clientY - drag.y);
}

function endDrag(event: PointerEvent): void {
  if (event.pointerId !== drag?.pointerId) return;
  consume(event);
  drag = null;
  showHand();
  endsInClick = true;
  setTimeout(() => {
    endsInClick = false;
  });
}

/** The nearest element, from the given one up to the page's body, that can scroll. */
export function scrollableUnder(target: Element): Element | null {
  const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';
  for (let at: Element | null = target; at && at.localName !== 'body'; at = at.parentElement) {
    const { overflowX, overflowY } = styleOf(at);
    if (scrolls(overflowY) && at.scrollHeight > at.clientHeight + 1) return at;
    if (scrolls(overflowX) && at.scrollWidth > at.clientWidth + 1) return at;
  }
  return null;
}
