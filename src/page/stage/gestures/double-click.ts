/** A double click on the stage goes into what was hit: it opens a group, and types into a text. */
import { isGroup } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import { control, isElement } from '../../kit/elements.ts';
import { stageHolder } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { draw, rebuild, syncControls } from '../../session/refresh.ts';
import { select } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { statusWhile } from '../../session/status.ts';
import { pressedClip } from './press.ts';

/**
 * Listens in the capture phase, so openClip runs before listeners on elements inside the stage and
 * can keep the event from them.
 */
export function installDoubleClick(): void {
  control('stage').addEventListener('dblclick', openClip, true);
}

/**
 * The box under the pointer names the clip; without one, the clip that gestureFor noted at the
 * latest press counts. A group that is already expanded isn't opened again, and an event that fits
 * neither branch travels on untouched.
 */
function openClip(event: MouseEvent): void {
  const { target } = event;
  if (!isElement(target) || stageHolder()) return;
  const box = target.closest<HTMLElement>('[data-layer-id]');
  const clip = clipById(box?.dataset.layerId ?? pressedClip());
  if (!clip) return;
  if (isGroup(clip) && !session.expandedGroups.has(clip.id)) {
    event.stopPropagation();
    session.expandedGroups.add(clip.id);
    select(clip.id);
    rebuild();
    syncControls();
    draw();
    statusWhile(
      () => session.expandedGroups.has(clip.id),
      t(
        '그룹 “{0}”을 열었습니다. 이제 안의 클립을 화면에서 고를 수 있습니다. 그룹 클립을 더블클릭하거나 ▾를 누르면 다시 닫힙니다.',
        clip.name,
      ),
    );
  } else if (clip.text && panels.textEditor && !target.closest('.inline-text')) {
    // Selects first because the presses before may have left another clip selected: clipToDrag
    // prefers the selected clip to the one under the pointer.
    event.stopPropagation();
    select(clip.id);
    panels.textEditor.open(clip);
  }
}
