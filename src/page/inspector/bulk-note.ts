/** With several items picked, an edit in the inspector reaches them all; a note above the panels says so. */
import { t } from '#core/language/i18n.ts';
import { byId, control, isElement, selectedTab } from '../kit/elements.ts';
import { bulkTargets } from '../session/bulk-edit.ts';
import { active, session } from '../session/session.ts';

/** Marks the inspector's events: an undo step that is recorded while one is handled reaches all picked items. */
export function installBulkEditing(): void {
  const inspector = control('inspector');
  for (const type of ['pointerdown', 'keydown', 'input', 'change', 'click']) {
    inspector.addEventListener(type, markEvent, true);
  }
}

function markEvent({ target }: Event): void {
  const inEffects = isElement(target) && target.closest('[data-panel="effect"]');
  session.bulkEdit = inEffects ? 'effect' : 'clip';
  // By then every listener of this event has run.
  setTimeout(() => {
    session.bulkEdit = null;
  });
}

/** How many picked items an edit reaches, or why it reaches only one. */
export function updateBulkInfo(): void {
  const note = byId('bulkInfo');
  if (!note) return;
  const targets = bulkTargets(session.selectedEffectId ? 'effect' : 'clip');
  note.hidden = !targets;
  if (!targets) return;
  const text = noteOf(targets);
  if (note.textContent !== text) note.textContent = text;
}

function noteOf(targets: NonNullable<ReturnType<typeof bulkTargets>>): string {
  if (targets.mixed) return t('종류가 다른 항목이 섞여 있어 설정을 한 번에 바꿀 수 없습니다.');
  const { count } = targets;
  if (selectedTab() === 'timing') {
    return t('{0}개 선택됨 · 시간은 클립마다 따로라서 “{1}”만 바뀝니다.', count, active()!.name);
  }
  return t('{0}개 선택됨 · 설정을 바꾸면 선택한 항목 모두에 적용됩니다.', count);
}
