/**
 * Whoever works by keys is always somewhere. The browser gives the focus to nobody when the control that has it goes, is
 * hidden or switched off; here the nearest other control takes it.
 */
import { isElement, listen } from './elements.ts';

const CONTROLS =
  'button, input, select, textarea, summary, a[href], [contenteditable="true"], [tabindex="0"], video[controls]';

/** Where the focus was: the controls of its window in their order, and what they were inside of. */
interface Place {
  readonly before: readonly HTMLElement[];
  readonly after: readonly HTMLElement[];
  readonly around: readonly Element[];
}

let byKeys = false;

export function installKeepFocus(): void {
  for (const type of ['keydown', 'pointerdown'] as const) {
    const note = () => {
      byKeys = type === 'keydown';
    };
    listen(document, type, note, true);
  }
  listen(document, 'focusout', ({ target, relatedTarget }) => {
    if (!isElement(target)) return;
    if (isHeld(target)) switchOff(target);
    const page = target.ownerDocument;
    // A window that goes to the back keeps its focus for later.
    if (!byKeys || relatedTarget || page.activeElement === target) return;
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

function placeOf(element: HTMLElement): Place {
  const controls = Array.from(element.ownerDocument.querySelectorAll<HTMLElement>(CONTROLS));
  const follows = (control: HTMLElement) =>
    (element.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const first = controls.findIndex(follows);
  const end = first < 0 ? controls.length : first;
  const around: Element[] = [];
  for (let at = element.parentElement; at; at = at.parentElement) around.push(at);
  return {
    before: controls.slice(0, end).filter((control) => control !== element),
    after: controls.slice(end),
    around,
  };
}

/** The next control in the smallest part of the page that still has one, else the one before. */
function nearestControl({ before, after, around }: Place): HTMLElement | undefined {
  for (const part of around) {
    if (!part.isConnected) continue;
    const isInside = (control: HTMLElement) =>
      part.contains(control) && isUsable(control) && control.tabIndex >= 0;
    const nearest = after.find(isInside) ?? before.findLast(isInside);
    if (nearest) return nearest;
  }
  return undefined;
}
