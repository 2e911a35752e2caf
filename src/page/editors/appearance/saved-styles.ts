/** The controls of a person's own styles: to save the look of what is edited, and to give it to something else. */

import { onLocaleChange, t } from '#core/language/i18n.ts';
import { askConsent } from '../../kit/ask-choice.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { showIn, view } from '../../kit/view.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import type { PanelError } from '../../session/panel-error.ts';
import { type PaintedStyle, withLibraryPictures, withOwnPictures } from './style-pictures.ts';
import { readStyles, withStyle, writeStyles } from './style-storage.ts';

export interface StyledPanel<S extends PaintedStyle> {
  /** Begins the ids of the controls. */
  readonly prefix: string;
  /** Where the browser keeps the styles. */
  readonly storageKey: string;
  /** What is edited; null while there is nothing. */
  record(): object | null;
  /** Tells one selection from another. */
  target(): string;
  /** Checks a record and gives what belongs to its look. */
  styleOf(value: unknown): S;
  apply(style: S): void | Promise<void>;
  readonly error: PanelError;
}

/** Styles whose pictures are being looked up. */
const applying = new Set<Promise<void>>();

/** Settles when no chosen style is on its way any more. */
export async function flushStyles(): Promise<void> {
  while (applying.size) await Promise.all(applying);
}

export function bindSavedStyles<S extends PaintedStyle>(panel: StyledPanel<S>): void {
  const { prefix, storageKey, styleOf } = panel;
  const list = control<HTMLSelectElement>(`${prefix}Saved`);
  const name = control<HTMLInputElement>(`${prefix}StyleName`);
  const save = control<HTMLButtonElement>(`${prefix}Save`);
  const actions = [control(`${prefix}SavedApply`), control(`${prefix}SavedDelete`)] as const;
  /** Read anew for every change, since other windows save styles too. */
  const stored = () => readStyles(storageKey, styleOf);
  let styles = stored();
  let newest = 0;

  const chosen = () => (list.value === '' ? undefined : styles[Number(list.value)]);
  function showChosen(): void {
    for (const button of actions) showControl(button, { disabled: !chosen() });
  }

  function show(value = ''): void {
    // Names are the person's own, whatever words of the editor they are.
    showIn(list, [
      view('option', { value: '' }, t('저장한 스타일')),
      ...styles.map((style, index) => view('option', { value: index }, style.name)),
    ]);
    list.value = value;
    showChosen();
  }

  function store(next: typeof styles): void {
    writeStyles(storageKey, next);
    styles = next;
    show();
    panel.error.clear();
  }

  async function saveStyle(): Promise<void> {
    const record = panel.record();
    const wanted = name.value.trim();
    if (!record || !wanted) return;
    // A full library says so before any picture is read.
    const patch = styleOf(record);
    withStyle(stored(), { name: wanted, patch });
    save.disabled = true;
    try {
      const text = t('“{0}” 스타일이 이미 있습니다. 현재 스타일로 덮어쓸까요? 되돌릴 수 없습니다.', wanted);
      const isTaken = stored().some((style) => style.name === wanted);
      if (isTaken && !(await askConsent({ text }, t('덮어쓰기'), list.ownerDocument))) return;
      const whole = await withOwnPictures(patch);
      store(withStyle(stored(), { name: wanted, patch: whole }));
      name.value = '';
    } finally {
      save.disabled = false;
    }
  }

  /** Another style, another selection or an edit meanwhile wins over the one that was chosen first. */
  async function applyStyle(): Promise<void> {
    const style = chosen();
    if (!style) return;
    const ticket = ++newest;
    const state = () => JSON.stringify([panel.target(), panel.record()]);
    const before = state();
    const patch = await workOut(() => withLibraryPictures(structuredClone(style.patch)));
    if (ticket === newest && state() === before) await panel.apply(patch);
  }

  async function deleteStyle(): Promise<void> {
    const gone = chosen();
    if (!gone) return;
    const text = t('스타일 “{0}”을 삭제할까요? 되돌릴 수 없습니다.', gone.name);
    if (!(await askConsent({ text }, t('삭제'), list.ownerDocument))) return;
    store(stored().filter(({ name }) => name !== gone.name));
  }

  list.addEventListener('change', showChosen);
  save.addEventListener('click', () => void saveStyle().catch(panel.error.show));
  actions[0].addEventListener('click', () => {
    const run = applyStyle()
      .catch(panel.error.show)
      .finally(() => applying.delete(run));
    applying.add(run);
  });
  actions[1].addEventListener('click', () => void deleteStyle().catch(panel.error.show));
  show();
  onLocaleChange(() => show(list.value));
}
