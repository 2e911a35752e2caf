/**
 * Space is a hand: while it is held, dragging moves the stage's view or scrolls what lies under the pointer. A tap plays
 * and pauses, presses the button or list entry that the person has gone to by keys, or shows the asset that has the focus.
 */
import { startDrag } from '../../kit/drag.ts';
import { activeElement, control, isElement, keyTarget, listen, qsa, styleOf } from '../../kit/elements.ts';
import { goesByKeys } from '../../kit/keep-focus.ts';
import { isTyping } from '../../kit/typing.ts';
import { setPlaying } from '../../session/clock.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { view } from '../geometry.ts';
import { panTo } from '../view.ts';

const PRIMARY = 0;
const MIDDLE = 1;

/** Their keys are their own, and they give the focus back to what opened them. */
const OVER_THE_EDITOR = 'dialog, #editorContextMenu, #assetPreview';

/** `dx` and `dy`: how far the pointer has gone since the press. */
type Follow = (dx: number, dy: number) => void;

/** Milliseconds. A tap that plays shows no hand. */
const SHOWN_AFTER = 200;

let isHeld = false;
let showing = 0;
/** What the pointer is over. It alone shows the hand: for that of its panel all in there would need new styles. */
let shownOn: Element | null = null;
/** Something was dragged while Space was down, so letting go of it is no tap. */
let hasPanned = false;
let isDragging = false;
/** The release of a drag, and the click as which the browser is about to report it, are on their way. */
let isEnding = false;
/** What the pointer has pressed last. It keeps the focus, though the person is done with it. */
let clicked: Element | null = null;

export function installHandTool(): void {
  listen(document, 'keydown', pressSpace, true);
  listen(document, 'keyup', releaseSpace, true);
  listen(document, 'pointerdown', press, true);
  listen(document, 'pointerdown', noteClicked, true);
  listen(document, 'pointerover', () => shownOn && showHand(), true);
  // Whatever the hand does means nothing to what lies under it.
  for (const type of ['pointermove', 'pointerup', 'pointercancel', 'click'] as const) {
    listen(
      document,
      type,
      (event) => {
        if (isDragging || isEnding) consume(event);
      },
      true,
    );
  }
  listen(window, 'blur', () => {
    isHeld = false;
    showHand();
  });
}

function showHand(): void {
  clearTimeout(showing);
  shownOn?.classList.remove('under-hand', 'in-hand');
  shownOn = isHeld || isDragging ? (qsa(':hover').at(-1) ?? null) : null;
  shownOn?.classList.add(isDragging ? 'in-hand' : 'under-hand');
}

function consume(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function pressSpace(event: KeyboardEvent): void {
  const { key, metaKey, ctrlKey, altKey, repeat } = event;
  if (key !== ' ' || metaKey || ctrlKey || altKey || event.isComposing) return;
  const target = keyTarget(event);
  // A player keeps its own Space.
  if (!target || isTyping(target) || target.closest('video, audio')) return;
  if (target.closest('#assets [data-asset-id]')) {
    consume(event);
    if (!repeat) panels.library?.previewSelected();
    return;
  }
  if (target.closest(OVER_THE_EDITOR)) return;
  consume(event);
  if (repeat) return;
  isHeld = true;
  hasPanned = false;
  showing = window.setTimeout(showHand, SHOWN_AFTER);
}

function releaseSpace(event: KeyboardEvent): void {
  if (event.key !== ' ' || !isHeld) return;
  consume(event);
  isHeld = false;
  showHand();
  if (!isDragging && !hasPanned) tap();
}

function noteClicked({ target }: PointerEvent): void {
  if (!isElement(target) || target.closest(OVER_THE_EDITOR)) return;
  const pressed = target.closest<HTMLElement>('button, summary, input, label, li[tabindex="0"]');
  clicked = pressed && 'control' in pressed ? (pressed as HTMLLabelElement).control : pressed;
}

function tap(): void {
  const focused = activeElement();
  const isPressed =
    isElement(focused) &&
    (focused !== clicked || goesByKeys()) &&
    focused.matches(
      'button:not(.timeline-bar), summary, li[tabindex="0"], input:is([type="checkbox"], [type="radio"], [type="color"])',
    );
  if (isPressed) focused.click();
  else setPlaying(!session.playing);
}

function press(event: PointerEvent): void {
  const { target, button, clientX, clientY } = event;
  if (!isHeld || isDragging || !isElement(target) || (button !== PRIMARY && button !== MIDDLE)) return;
  const stage = control('stage');
  const holder = stage.contains(target) ? stage : scrollableUnder(target);
  if (!holder) return;
  consume(event);
  panels.timeline?.settleZoom();
  panels.library?.cancelItemDrag();
  hasPanned = true;
  isDragging = true;
  showHand();
  const follow = holder === stage ? panStage() : scroll(holder);
  startDrag(event, {
    holder,
    passesKeys: true,
    move: (pointer) => follow(pointer.clientX - clientX, pointer.clientY - clientY),
    end() {
      isDragging = false;
      showHand();
      isEnding = true;
      setTimeout(() => {
        isEnding = false;
      });
    },
  });
}

function panStage(): Follow {
  const start = { ...view };
  return (dx, dy) => panTo(start.x + dx, start.y + dy);
}

function scroll(panel: Element): Follow {
  const { scrollLeft, scrollTop } = panel;
  return (dx, dy) => {
    panel.scrollLeft = scrollLeft - dx;
    panel.scrollTop = scrollTop - dy;
  };
}

/** The nearest element, from the given one up to the page's body, that can scroll. */
export function scrollableUnder(target: HTMLElement): HTMLElement | null {
  const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';
  for (let at: HTMLElement | null = target; at && at.localName !== 'body'; at = at.parentElement) {
    const { overflowX, overflowY } = styleOf(at);
    if (scrolls(overflowY) && at.scrollHeight > at.clientHeight + 1) return at;
    if (scrolls(overflowX) && at.scrollWidth > at.clientWidth + 1) return at;
  }
  return null;
}
