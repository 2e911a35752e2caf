/** What is typed into fields: no shortcut acts on keys meant for them, and no press elsewhere loses it. */
import { letterKey } from '#core/base/letter-key.ts';
import { activeElement, isElement, listen } from './elements.ts';

const TEXT_INPUTS = new Set([
  'text',
  'search',
  'number',
  'email',
  'url',
  'tel',
  'password',
  'date',
  'time',
  'datetime-local',
  'month',
  'week',
]);

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/**
 * Fields that keep the focus although their value has been given, with Enter or by a choice. They may show the document's
 * again, and leave the keys to the editor until the person goes on in them.
 */
const settled = new WeakSet<EventTarget>();
/** What fields held before the person typed in them, and sliders before they were pressed. */
const untouched = new WeakMap<EventTarget, string>();

/**
 * Fields whose value was given up, and in which nothing was typed since. What the document has by then stands there, and browsers take
 * another number than the first one for a change by the person.
 */
const givenUp = new WeakSet<EventTarget>();

/** Fields in which the person has typed since they entered them. */
const touched = new WeakSet<EventTarget>();

/**
 * Where the person typed last, and when, until they turn elsewhere. The field may go with the record that it names, as when an agent
 * deletes a clip that is being renamed, and words on the stage when their clip is moved: who goes on typing means none of the
 * editor's keys.
 */
let typed: { field: Element; at: number } | null = null;
/** Between two keys of who goes on typing, in milliseconds. */
const TYPING_PAUSE = 1000;
/** Buttons that people press while they type, such as that which plays. They take the focus, and nobody has turned elsewhere. */
const BESIDE_TYPING = '[data-beside-typing]';

const hasLostField = () =>
  typed !== null && !hasFocus(typed.field) && performance.now() - typed.at < TYPING_PAUSE;

function settle(field: Field): void {
  untouched.delete(field);
  if (hasFocus(field)) settled.add(field);
}

/** Keeps watch over what is being typed. The page's entry calls it once. */
export function watchTyping(): void {
  selectNumbers();
  const goOn = (field: Field) => void settled.delete(field);
  const watch = <Type extends keyof DocumentEventMap>(
    type: Type,
    react: (field: Field, event: DocumentEventMap[Type]) => void,
  ) => listen(document, type, (event) => isField(event.target) && react(event.target, event), true);

  for (const type of ['pointerdown', 'input'] as const) watch(type, goOn);
  watch('pointerdown', (field) => {
    if (field.type === 'range') untouched.set(field, field.value);
  });
  for (const type of ['beforeinput', 'input'] as const) {
    watch(type, (field) => {
      touched.add(field);
      givenUp.delete(field);
    });
  }
  const noteTyped = ({ target, inputType }: InputEvent) => {
    // In a field of one line Enter gives the value.
    const isGiven = inputType === 'insertLineBreak' && isElement(target) && target.localName === 'input';
    if (isElement(target) && !isGiven) typed = { field: target, at: performance.now() };
  };
  listen(document, 'beforeinput', noteTyped, true);
  const turnElsewhere = () => {
    typed = null;
  };
  listen(
    document,
    'pointerdown',
    ({ target }) => {
      if (typed && isElement(target) && target.closest(BESIDE_TYPING)) typed.at = performance.now();
      else turnElsewhere();
    },
    true,
  );
  listen(
    document,
    'keydown',
    ({ key }) => {
      if (/^(Enter|Escape|Tab)$/.test(key)) turnElsewhere();
      else if (hasLostField()) typed!.at = performance.now();
    },
    true,
  );
  // Who has paused can't have seen yet that their field goes.
  const noteLoss = ({ target, relatedTarget }: FocusEvent) => {
    if (typed?.field === target && !relatedTarget) typed!.at = performance.now();
  };
  listen(document, 'focusout', noteLoss, true);
  watch('change', (field, event) => {
    if (givenUp.delete(field)) event.stopImmediatePropagation();
    settle(field);
  });
  // Nothing changes when the value that stands there is typed again. A list takes Enter for itself, a text a new line.
  watch('keypress', (field, { key }) => {
    if (key === 'Enter' && field.localName === 'input') settle(field);
  });
  watch('focusout', (field, { relatedTarget }) => {
    untouched.delete(field);
    touched.delete(field);
    // A menu gives the focus back, and the keys still mean what they meant before.
    if (!isElement(relatedTarget) || !relatedTarget.closest('[role="menu"]')) goOn(field);
  });
  watch('keydown', (field, event) => {
    const isUndo = (event.ctrlKey || event.metaKey) && /^[zy]$/.test(letterKey(event));
    if (goesOn(field, event)) goOn(field);
    else if (isUndo && !holdsTyped(field)) settle(field);
  });
  watch('beforeinput', (field, event) => {
    // The browser's undo takes back what was typed here, and then goes on through all other fields.
    if (event.inputType.startsWith('history') && !holdsTyped(field)) event.preventDefault();
    else if (!untouched.has(field)) untouched.set(field, field.value);
  });
  watch('beforeinput', writePoint);
}

/** How far, in pixels, a press may travel to be a click. */
const CLICK_REACH = 3;

/** Who clicks a number means another one: the click that enters its field selects it. The next one sets the cursor. */
function selectNumbers(): void {
  let press: { entered: Element | null; x: number; y: number } | null = null;
  const note = ({ clientX: x, clientY: y }: PointerEvent) => {
    const focused = activeElement();
    press = { entered: focused && !settled.has(focused) ? focused : null, x, y };
  };
  listen(document, 'pointerdown', note, true);
  listen(document, 'click', ({ target, clientX, clientY }) => {
    if (!press || !isField(target) || target.type !== 'number' || press.entered === target) return;
    // Else it has selected some digits.
    if (Math.hypot(clientX - press.x, clientY - press.y) <= CLICK_REACH)
      (target as HTMLInputElement).select();
  });
}

/** In numbers a comma means the same as a point. Browsers leave one of them out, depending on the page's language. */
function writePoint(field: Field, event: InputEvent): void {
  if (field.type !== 'number' || !/^[^.,]*,[^.,]*$/.test(event.data ?? '')) return;
  event.preventDefault();
  // Only a command reaches the cursor of such a field. What it writes can be undone as typing can.
  field.ownerDocument.execCommand('insertText', false, event.data!.replace(',', '.'));
}

function isField(target: EventTarget | null): target is Field {
  return isElement(target) && target.matches('input, textarea, select');
}

/** Whether a key changes what a field holds, or moves in it. Behind a given value Delete has nothing to delete there. */
function goesOn({ localName, type }: Field, event: KeyboardEvent): boolean {
  const { key } = event;
  if (/^(Arrow|Home|End|Page|Backspace|Process)/.test(key)) return true;
  if (event.ctrlKey || event.metaKey) return key === 'Delete' || letterKey(event) === 'a';
  if (localName === 'select') return key.length === 1 || key === 'Enter';
  if (localName === 'textarea' || type === 'search') return key !== 'Shift';
  return type === 'number' ? /^[\d.,+-]$/.test(key) : key.length === 1 && key !== ' ';
}

const hasFocus = (field: Element) => field.ownerDocument.activeElement === field;

function holdsTyped(field: Field): boolean {
  const before = untouched.get(field);
  return before !== undefined && (before !== field.value || field.validity.badInput);
}

/**
 * Escape gives up what is being typed in a field or a list of fields, or what a slider that `isHeld` shows on its way. So does who types
 * what stood there before, or slides back to it. `restore` brings back what was there, and may show it.
 */
export function onGivenUp(fields: HTMLElement, restore: () => void, isHeld = () => false): void {
  const giveUp = (field: Field) => {
    givenUp.add(field);
    restore();
  };
  // Else the document would have no more than the field shows.
  fields.addEventListener('input', ({ target: field }) => {
    if (isField(field) && untouched.has(field) && !holdsTyped(field)) giveUp(field);
  });
  fields.addEventListener('keydown', (event) => {
    const { key, isComposing, target: field } = event;
    if (key !== 'Escape' || isComposing || !isField(field) || !(isHeld() || holdsTyped(field))) return;
    event.preventDefault();
    event.stopPropagation();
    if (field.type === 'range') letGo(field as HTMLInputElement);
    settle(field);
    giveUp(field);
  });
}

/** A slider that becomes another control for a moment no longer follows the pointer. */
function letGo(slider: HTMLInputElement): void {
  slider.type = 'text';
  slider.type = 'range';
}

/**
 * Whether the person is at this field and has not given its value yet. One that was only entered follows the document: what
 * another program writes meanwhile would else be taken back by its old value.
 */
export function isBeingTyped(field: Element): boolean {
  if (!hasFocus(field) || settled.has(field)) return false;
  return touched.has(field) || !TEXT_INPUTS.has((field as HTMLInputElement).type);
}

/** What is typed next takes the place of the number that a field was entered with, also where another one shows by then. */
export function keepNumberSelected(field: Element): void {
  const { type } = field as HTMLInputElement;
  if (type === 'number' && hasFocus(field) && !settled.has(field)) (field as HTMLInputElement).select();
}

/** Whether keys are for a field. */
export function isTyping(target: EventTarget | null): boolean {
  if (!isElement(target)) return false;
  if ((target === target.ownerDocument.body || target.closest(BESIDE_TYPING)) && hasLostField()) return true;
  const field = target.closest<HTMLInputElement>(
    'input, textarea, select, [contenteditable="true"], [contenteditable="plaintext-only"]',
  );
  if (!field || settled.has(field)) return false;
  return field.localName !== 'input' || TEXT_INPUTS.has(field.type);
}

/** Whether the person is at a field or an open menu: both go on with what is selected, though a file may come in meanwhile. */
export function isTakenUp(): boolean {
  const focused = activeElement();
  return isTyping(focused) || (focused !== null && focused.closest('[role="menu"]') !== null);
}

/** Whether a key is for a dialog or a film in full screen: nobody sees what it would do to the project behind that. */
export function isCovered(target: EventTarget | null): boolean {
  if (!isElement(target)) return false;
  const { ownerDocument: page } = target;
  return page.querySelector('dialog:modal') !== null || page.fullscreenElement?.localName === 'video';
}

/** Whether a key would change what is selected where nobody sees that: behind a dialog or the full-screen player. */
export function isOutOfSight(target: EventTarget | null): boolean {
  return isCovered(target) || (isElement(target) && Boolean(target.ownerDocument.fullscreenElement));
}

/** Whether a value is being typed that Escape may yet take back. */
export function isValueTyped(): boolean {
  const field = typed?.field ?? null;
  return isField(field) && field.localName === 'input' && hasFocus(field) && holdsTyped(field);
}

/** Takes what is being typed as it stands, as Enter would: who presses the keys that save means it too. */
export function giveTyped(): void {
  const field = activeElement();
  if (!isField(field) || field.localName !== 'input' || !holdsTyped(field)) return;
  field.dispatchEvent(new Event('change', { bubbles: true }));
  // Words go on with a blank, which would play.
  if (field.type !== 'number') settled.delete(field);
}

/** What is being typed belongs to what is selected now, so its field takes it before a press changes the selection. */
export function finishTyping(pressed: EventTarget | null): void {
  const focused = activeElement();
  if (!isElement(focused) || !focused.matches('input, select, textarea')) return;
  if (!isElement(pressed) || !focused.contains(pressed)) focused.blur();
}

/** Files that are dropped on the stage or the timeline end what is typed anywhere, as a press there would. */
export function leaveTyping(): void {
  const focused = activeElement() as HTMLElement | null;
  if (isTyping(focused)) focused?.blur();
  typed = null;
}
