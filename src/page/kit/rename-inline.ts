/** Turns the label of a clip, a track or another named record into a field, until its name is given. */
import { t } from '#core/language/i18n.ts';
import { type NamedRecord, setLayerName } from '../session/commands/clip-commands.ts';
import { isElement } from './elements.ts';

const MAX_LENGTH = 150;

/** `kind` names what the record is, in the present language. */
export function renameInline(
  label: HTMLElement,
  record: NamedRecord | undefined,
  kind: string = t('레이어'),
): void {
  if (!record) return;
  const page = label.ownerDocument;
  const before = page.activeElement;
  const field = page.createElement('input');
  Object.assign(field, {
    type: 'text',
    className: 'rename-field',
    maxLength: MAX_LENGTH,
    value: record.name,
  });
  field.autocomplete = 'off';
  field.ariaLabel = t('{0} 이름 변경', kind);

  let isDone = false;
  const finish = (name: string | null, { focusBack = false } = {}) => {
    if (isDone) return;
    isDone = true;
    field.replaceWith(label);
    if (focusBack && isElement(before)) before.focus({ preventScroll: true });
    // An empty name changes nothing, and so does cancelling; both show the old one again.
    setLayerName(record, name ?? '', kind);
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
  field.focus({ preventScroll: true });
  field.select();
}
