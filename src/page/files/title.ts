/** Tells where the work stands: in the window's title, beside the project's name and on the save button. */
import { t } from '#core/language/i18n.ts';
import { control, qs } from '../kit/elements.ts';
import { enable } from '../kit/keep-focus.ts';
import { dirty } from '../session/history/history.ts';
import { panels, type ServiceProject } from '../session/panels.ts';
import { session } from '../session/session.ts';

let pageTitle = '';

/** Remembers the title that the page came with, which it keeps while it shows nothing but its samples. */
export function installTitle(): void {
  pageTitle = document.title;
}

export function updateTitle(): void {
  const { demo, projectName: name } = session;
  // Until the page has looked for the last visit's work, it may still be starting.
  const isChanged = (session.backupReady || session.backupFails) && dirty();
  // The desktop reads the name back out of the title: every language has it up to the last " · VIMBREL".
  document.title = demo && !isChanged ? pageTitle : t('{0}{1} · VIMBREL 편집실', isChanged ? '• ' : '', name);
  const label = control('projectName');
  label.textContent = isChanged ? `${name} •` : name;
  label.title = explanation(isChanged);
  renderSaveState();
}

function explanation(isChanged: boolean): string {
  if (loadedProject()) {
    return isChanged ? t('곧 작업 폴더에 자동 저장됩니다') : t('작업 폴더에 자동 저장됨');
  }
  if (!isChanged) return t('저장됨');
  return session.backupFails
    ? t('저장하지 않은 변경이 있습니다 (⌘/Ctrl+S로 저장 · 브라우저에는 백업하지 못함)')
    : t('저장하지 않은 변경이 있습니다 (⌘/Ctrl+S로 저장 · 브라우저에는 자동 백업됨)');
}

/** The project service's project, once it is on screen. */
function loadedProject(): ServiceProject | null {
  const project = panels.link?.project;
  return project && !project.isOpening ? project : null;
}

/** With a project service the button only reports, and tries again what has failed. */
export function renderSaveState(): void {
  const button = control<HTMLButtonElement>('save');
  const label = qs('#save .label')!;
  const project = loadedProject();
  if (!project) {
    if (!button.dataset.autosave) return;
    delete button.dataset.autosave;
    enable(button, !session.saving);
    label.textContent = t('저장');
    button.title = t('저장 (⌘/Ctrl+S)');
    return;
  }
  const { phase, text, title } = autosaveState(project, { isSaving: session.saving, isDirty: dirty() });
  button.dataset.autosave = phase;
  enable(button, phase === 'error');
  label.textContent = text;
  button.title = title;
}

export function autosaveState(
  { saveError, storage }: Pick<ServiceProject, 'saveError' | 'storage'>,
  { isSaving, isDirty }: { isSaving: boolean; isDirty: boolean },
): { phase: 'error' | 'saving' | 'pending' | 'saved'; text: string; title: string } {
  const isCopy = storage === 'legacy';
  const title = isCopy
    ? t('원본은 변경하지 않습니다. VBRV로 변환하여 저장하세요.')
    : t('편집 내용은 작업 폴더에 자동 저장됩니다 (⌘/Ctrl+S로 바로 저장)');
  if (saveError) {
    const reason = t('작업 폴더에 저장하지 못했습니다: ') + saveError;
    return { phase: 'error', text: t('저장 실패 · 다시 시도'), title: isCopy ? title : reason };
  }
  if (isSaving) return { phase: 'saving', text: t('저장 중…'), title };
  if (isDirty) return { phase: 'pending', text: t('저장 대기'), title };
  return { phase: 'saved', text: isCopy ? t('임시 저장됨') : t('저장됨'), title };
}
