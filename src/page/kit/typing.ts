/** Which elements take typed text: no shortcut acts on keys meant for them, and no press elsewhere loses it. */
import { activeElement, isElement } from './elements.ts';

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

export function isTyping(target: EventTarget | null): boolean {
  if (!isElement(target)) return false;
  const field = target.closest<HTMLInputElement>(
    'input, textarea, select, [contenteditable="true"], [contenteditable="plaintext-only"]',
  );
  return field !== null && (field.localName !== 'input' || TEXT_INPUTS.has(field.type));
}

/** Whether a key is for a dialog: nobody sees what it would do to the project behind that. */
export function isInDialog(target: EventTarget | null): boolean {
  return isElement(target) && target.ownerDocument.querySelector('dialog:modal') !== null;
}

/** What is being typed belongs to what is selected now, so its field takes it before a press changes the selection. */
export function finishTyping(pressed: EventTarget | null): void {
  const focused = activeElement();
  if (!isElement(focused) || !focused.matches('input, select, textarea')) return;
  if (!isElement(pressed) || !focused.contains(pressed)) focused.blur();
}
