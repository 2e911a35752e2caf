/** The quick actions over the stage. Most press the control that does the work, whose state is their precondition. */
import { isAudioSource } from '#core/document/playback.ts';
import { t } from '#core/language/i18n.ts';
import { byId, control, isDetached, isElement, qs } from '../kit/elements.ts';
import { createFrameBatch } from '../kit/frame-batch.ts';
import { finishEdit, removeClips, selectedClipIds } from '../session/commands/commands.ts';
import { motionSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { active, session } from '../session/session.ts';
import { stageBox } from './geometry.ts';

/** The distance to the stage's edge, and the room that the rotate handle takes above a clip, in screen pixels. */
const MARGIN = 8;
const HANDLE_ROOM = 40;

export function installToolbar(): void {
  control('stageToolbar').addEventListener('click', ({ target }) => {
    const action =
      isElement(target) && target.closest<HTMLElement>('[data-stage-action]')?.dataset.stageAction;
    if (action && active()) actions[action]?.();
  });
  // A press on the bar must not reach the clips behind it.
  control('stageToolbar').addEventListener('pointerdown', (event) => event.stopPropagation());
}

function pressControl(id: string): () => void {
  return () => byId(id)?.click();
}

const actions: Record<string, () => void> = {
  duplicate: () => panels.clipboard?.duplicateSelection(),
  flip: pressControl('flipX'),
  front: pressControl('front'),
  back: pressControl('back'),
  anim() {
    panels.inspector?.showTab(motionSegment() ? 'effect' : 'anim');
    qs('[data-asset-tab="effects"]')?.click();
  },
  delete() {
    removeClips(selectedClipIds());
    finishEdit(t('삭제했습니다.'));
  },
};

/** Shows the bar while there is a clip that it can act on. */
export function syncStageToolbar(): void {
  const bar = control('stageToolbar');
  const clip = active();
  const covered = byId('assetPreview')?.hidden === false && !isDetached('preview');
  // A clip that isn't in the picture now has its menu on the timeline.
  const isSeen = clip && session.views.get(clip.id)?.box.style.display !== 'none';
  bar.hidden = !isSeen || Boolean(clip.focus) || isAudioSource(clip.src) || covered;
  if (!bar.hidden) placing.push(clip!.id);
}

/** Placed right before the page is laid out anyway: asked for earlier, the boxes' places would cost a layout each. */
const placing = createFrameBatch<string>((clipId) => {
  const bar = control('stageToolbar');
  const box = session.views.get(clipId)?.box.getBoundingClientRect();
  if (bar.hidden || !box) return;
  const { left, right, height } = bar.getBoundingClientRect();
  const top = stageBox().top + MARGIN;
  const covers =
    box.left < right && box.right > left && box.top - HANDLE_ROOM < top + height && box.bottom > top;
  bar.classList.toggle('at-bottom', covers);
});
