/** Which elements take typed text, so that no shortcut acts on keys meant for them. */
import { isElement } from './elements.ts';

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
