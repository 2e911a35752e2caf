/** The quick actions over the stage. Most press the control that does the work, whose state is their precondition. */
import { isAudioSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import { byId, control, isDetached, isElement, qs } from '../kit/elements.ts';
import { createFrameBatch } from '../kit/frame-batch.ts';
import { finishEdit, removeClips, selectedClipIds } from '../session/commands/commands.ts';
import { stageHolder } from '../session/editors.ts';
import { motionSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { active, session } from '../session/session.ts';
import { type StageBox, stageBox } from './geometry.ts';

export function installToolbar(): void {
  control('stageToolbar').addEventListener('click', ({ target }) => {
    const action =
      isElement(target) && target.closest<HTMLElement>('[data-stage-action]')?.dataset.stageAction;
    if (action && active()) actions[action]?.();
  });
  // A press on the bar must not reach the clips behind it.
  control('stageToolbar').addEventListener('pointerdown', (event) => event.stopPropagation());
  control('stage').addEventListener('pointerdown', ({ clientX, clientY }) => {
    lastPress = new DOMRect(clientX, clientY);
  });
}

/** The bar keeps off it: the second press of a double click would hit a button, such as that which deletes the clip. */
let lastPress = new DOMRect(-1, -1);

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
  const isTaken = covered || stageHolder() !== undefined;
  const wasHidden = bar.hidden;
  bar.hidden = !isSeen || Boolean(clip.focus) || isAudioSource(clip.src) || isTaken;
  if (bar.hidden) return;
  // Else it would flash where the last clip had it.
  if (wasHidden) bar.style.visibility = 'hidden';
  placing.push(clip!.id);
}

/** On a lower stage the ground around the canvas has no room for the bar as it is. In screen pixels. */
const LOW_STAGE = 345;
/** Half of a handle, in screen pixels. */
const HANDLE = 7;

/** Placed right before the page is laid out anyway: asked for earlier, the boxes' places would cost a layout each. */
const placing = createFrameBatch<string>((clipId) => {
  const bar = control('stageToolbar');
  const clip = session.views.get(clipId)?.box.getBoundingClientRect();
  // It is not seen while something is dragged.
  if (bar.hidden || !clip || session.drag) return;
  const stage = stageBox();
  const isTight = stage.height < LOW_STAGE;
  bar.classList.toggle('tight', isTight);
  const { width, height } = session.state;
  // Without its words it fits beside the canvas, where it covers no handle.
  bar.classList.toggle('brief', isTight && height > width);
  const handles = Array.from(control('canvas').querySelectorAll('button'), (handle) => {
    const { x, y, width, height } = handle.getBoundingClientRect();
    return new DOMRect(x + width / 2 - HANDLE, y + height / 2 - HANDLE, 2 * HANDLE, 2 * HANDLE);
  });
  const labels = Array.from(control('canvas').querySelectorAll('.canvas-label, .zoom-ghost-label'), (label) =>
    label.getBoundingClientRect(),
  );
  // A covered handle can't be reached, while a clip shows on all sides of the bar.
  const spots = spotsOf(bar.getBoundingClientRect(), stage, isTight ? 2 : 8).map(({ name, place }) => {
    const covered = (boxes: readonly DOMRect[]) => boxes.filter((box) => meet(box, place)).length;
    return { name, cost: 9 * covered([lastPress]) + 2 * covered(handles) + covered([clip, ...labels]) };
  });
  bar.dataset.spot = spots.sort((a, b) => a.cost - b.cost)[0]!.name;
  bar.style.visibility = '';
});

/** Where the bar may stand, the usual places first. */
function spotsOf({ width, height }: DOMRect, stage: StageBox, margin: number) {
  const columns = { '': (stage.width - width) / 2, '-left': margin, '-right': stage.width - width - margin };
  const rows = { top: margin, bottom: stage.height - height - margin };
  return Object.entries(columns).flatMap(([column, x]) =>
    Object.entries(rows).map(([row, y]) => ({
      name: row + column,
      place: new DOMRect(stage.left + x, stage.top + y, width, height),
    })),
  );
}

function meet(a: DOMRect, b: DOMRect): boolean {
  return a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top;
}
