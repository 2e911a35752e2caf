/**
 * Whoever works by keys is always somewhere. The browser gives the focus to nobody when the control that has it goes, is
 * hidden or switched off; here the nearest other control takes it.
 */
import { isElement, listen } from './elements.ts';

const CONTROLS =
  'button, input, select, textarea, summary, a[href], [contenteditable="true"], [tabindex="0"], video[controls]';

/** Where the focus was: the controls of its window in their order, and what it was inside of. */
interface Place {
  readonly before: readonly HTMLElement[];
  readonly after: readonly HTMLElement[];
  /** `index` counts the controls that came before it there. */
  readonly around: readonly { readonly part: Element; readonly index: number }[];
}

let byKeys = false;

/** Whether the person goes through the page by keys. Who only types into what they have pressed does not. */
export function goesByKeys(): boolean {
  return byKeys;
}

export function installKeepFocus(): void {
  const turnTo = (keys: boolean) => {
    byKeys = keys;
  };
  listen(document, 'pointerdown', () => turnTo(false), true);
  listen(document, 'keydown', ({ key }) => key === 'Tab' && turnTo(true), true);
  listen(document, 'focusout', ({ target, relatedTarget }) => {
    if (!isElement(target)) return;
    const page = target.ownerDocument;
    // A window that goes to the back keeps its focus for later.
    if (page.activeElement === target) return;
    // A dialog gives it back.
    const isAsked = isElement(relatedTarget) && relatedTarget.closest('dialog') !== null;
    if (isHeld(target) && !isAsked) switchOff(target);
    if (!byKeys || relatedTarget) return;
    const place = placeOf(target);
    // Whoever took the control away may have a better one.
    setTimeout(() => {
      if (page.hasFocus() && isNobody(page) && !isUsable(target)) nearestControl(place)?.focus();
    });
  });
  listen(
    document,
    'click',
    (event) => {
      if (!isElement(event.target) || !event.target.closest('[aria-disabled="true"]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

/** Switches a button on or off. One that has the focus, as it was just pressed, keeps it until the person goes on. */
export function enable(button: HTMLButtonElement, on: boolean): void {
  const holds = !on && !button.disabled && button.ownerDocument.activeElement === button;
  button.disabled = !on && !holds;
  button.ariaDisabled = holds ? 'true' : null;
}

function isHeld(element: HTMLElement): element is HTMLButtonElement {
  return element.ariaDisabled === 'true' && 'disabled' in element;
}

function switchOff(button: HTMLButtonElement): void {
  button.ariaDisabled = null;
  button.disabled = true;
}

/** Whether the person's keys go to no control. */
export function isNobody({ activeElement, body }: Document): boolean {
  return !activeElement || activeElement === body;
}

function isUsable(control: HTMLElement): boolean {
  return control.isConnected && !control.matches(':disabled') && control.checkVisibility();
}

const controlsIn = (part: ParentNode) => Array.from(part.querySelectorAll<HTMLElement>(CONTROLS));

function placeOf(element: HTMLElement): Place {
  const controls = controlsIn(element.ownerDocument);
  const follows = (control: HTMLElement) =>
    (element.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const first = controls.findIndex(follows);
  const end = first < 0 ? controls.length : first;
  const before = controls.slice(0, end).filter((control) => control !== element);
  const around: Place['around'][number][] = [];
  for (let part = element.parentElement; part; part = part.parentElement) {
    const start = before.findIndex((control) => part!.contains(control));
    around.push({ part, index: start < 0 ? 0 : before.length - start });
  }
  return { before, after: controls.slice(end), around };
}

/**
 * The next control in the smallest part of the page that still has one, else the one before. In a list that was made anew it
 * is the one at the same place.
 */
function nearestControl({ before, after, around }: Place): HTMLElement | undefined {
  for (const { part, index } of around) {
    if (!part.isConnected) continue;
    const isInside = (control: HTMLElement) =>
      part.contains(control) && isUsable(control) && control.tabIndex >= 0;
    const controls = controlsIn(part).filter(isInside);
    const nearest = after.find(isInside) ?? before.findLast(isInside) ?? controls[index] ?? controls.at(-1);
    if (nearest) return nearest;
  }
  return undefined;
}
