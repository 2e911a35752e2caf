/** Turns the label of a clip, a track or another named record into a field, until its name is given. */
import { t } from '#core/language/i18n.ts';
import { isElement } from './elements.ts';

const MAX_LENGTH = 150;

/** Gives the name that is being typed, and the focus back. */
let giveName: (() => void) | null = null;

/** Takes a name as it stands while it is still being typed: what is saved now has it. */
export function finishRenaming(): void {
  giveName?.();
}

/**
 * `kind` names what the record is, in the present language. `rename` gets what was typed, and an empty name when the
 * person gave up: it shows the record's name again.
 */
export function renameInline(
  label: HTMLElement,
  { name: value, kind, rename }: { name: string; kind: string; rename(name: string): void },
): void {
  const page = label.ownerDocument;
  const before = page.activeElement;
  const field = page.createElement('input');
  Object.assign(field, {
    type: 'text',
    className: 'rename-field',
    maxLength: MAX_LENGTH,
    value,
  });
  field.autocomplete = 'off';
  field.ariaLabel = t('{0} 이름 변경', kind);

  let isDone = false;
  const finish = (name: string | null, { focusBack = false } = {}) => {
    if (isDone) return;
    isDone = true;
    giveName = null;
    // Somebody else may have renamed it meanwhile, which a name that was left as it was must not take back.
    const isMeant = name !== null && name !== value;
    field.replaceWith(label);
    if (focusBack && isElement(before)) before.focus({ preventScroll: true });
    rename(isMeant ? name : '');
  };
  field.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    finish(event.key === 'Enter' ? field.value : null, { focusBack: true });
  });
  field.addEventListener('blur', () => finish(field.value));
  for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick', 'contextmenu'] as const) {
    field.addEventListener(type, (event) => event.stopPropagation());
  }
  label.replaceWith(field);
  giveName = () => finish(field.value, { focusBack: true });
  field.focus({ preventScroll: true });
  field.select();
}
