/** Decides what a press on the stage starts: a gesture, a change of the selection, or nothing. */

import type { ResizeHandle } from '#core/clips/placement.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { groupAncestors } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { control, isElement } from '../../kit/elements.ts';
import { setPlaying } from '../../session/clock.ts';
import { askEditors, editors, stageHolder } from '../../session/editors.ts';
import { commit } from '../../session/history/history.ts';
import { panels } from '../../session/panels.ts';
import { syncControls } from '../../session/refresh.ts';
import { select, selectClip, toggleMulti } from '../../session/selection.ts';
import { clipById, closedAncestor, selectionSet } from '../../session/selection-sets.ts';
import { active, type StageGesture, session } from '../../session/session.ts';
import { statusWhile } from '../../session/status.ts';
import { toCanvasPoint } from '../geometry.ts';
import type { CanvasEdge } from './clip-drags.ts';
import {
  type Corner,
  moveClips,
  panView,
  resizeCanvas,
  resizeClip,
  rotateClip,
  scalePicked,
  travelled,
} from './gestures.ts';

const PRIMARY = 0;
const MIDDLE = 1;

let pressed: string | null = null;

/** The clip under the latest press on the stage. A double click acts on it. */
export function pressedClip(): string | null {
  return pressed;
}

/** The gesture that a press starts, or null when it starts none. The selection may have changed then all the same. */
export function gestureFor(press: PointerEvent): StageGesture | null {
  const { target, button } = press;
  if (!isElement(target)) return null;
  const box = target.closest<HTMLElement>('[data-layer-id]');
  pressed = box?.dataset.layerId ?? null;
  if (button !== PRIMARY && button !== MIDDLE) return null;

  const edge = target.closest<HTMLElement>('[data-canvas-edge]')?.dataset.canvasEdge;
  if (edge && !stageHolder() && !control<HTMLInputElement>('canvasSizeLock').checked) {
    panels.library?.cancelItemDrag();
    stop();
    return resizeCanvas(press, edge as CanvasEdge);
  }
  if (button === MIDDLE) return panView(press);

  const corner = target.closest<HTMLElement>('[data-gcorner]')?.dataset.gcorner;
  if (corner && !stageHolder()) {
    stop();
    return scalePicked(press, corner as Corner);
  }
  const gesture = askEditors((editor) => editor.grab?.(press, target));
  if (gesture) stop();
  if (gesture || stageHolder()) return gesture;
  const boxClip = clipById(pressed);
  if (target.closest('[data-rotclip]') && box && boxClip) {
    if (boxClip.id !== session.selectedId) select(boxClip.id);
    stop();
    return rotateClip(press, boxClip, box);
  }
  const handle = target.closest<HTMLElement>('[data-corner]')?.dataset.corner as ResizeHandle | undefined;
  const found = handle ? boxClip : clipUnder(press, boxClip);
  pressed = found?.id ?? null;
  const clip = handle ? found : clipToDrag(press, found);
  if (!clip) return panView(press);
  const dragged = pressClip(press, clip, handle);
  const isOther = clip.id !== pressed && !selectionSet().includes(pressed!);
  return dragged && isOther ? explainClick(press, clip, dragged) : dragged;
}

function stop(): void {
  if (session.playing) setPlaying(false);
}

/** The clip as it is drawn at a point; a closed group stands for everything in it. */
export function clipUnder(
  press: Pick<MouseEvent, 'clientX' | 'clientY'>,
  boxClip: Layer | undefined,
): Layer | undefined {
  const drawn = editors().reduce(
    (picked, editor) => editor.pickClip?.(toCanvasPoint(press), picked) ?? picked,
    boxClip?.id ?? '',
  );
  const found = clipById(drawn);
  if (found) return closedAncestor(found) ?? found;
  return boxClip?.group && !session.expandedGroups.has(boxClip.id) ? boxClip : undefined;
}

/**
 * While a clip is selected, a plain press on another one drags the selected one, so that it can be moved from under
 * others. One that can't be seen would move unnoticed: it gives way. So does an open group to the clips in it.
 */
function clipToDrag(press: PointerEvent, found: Layer | undefined): Layer | undefined {
  const selected = active();
  if (!found || !selected || press.metaKey || press.ctrlKey) return found;
  if (groupAncestors(session.state, found).includes(selected)) return found;
  const isSeen = session.views.get(selected.id)?.box.style.display !== 'none';
  return isSeen && !selected.focus && !isAudioSource(selected.src) ? selected : found;
}

/** Whoever only clicks on a clip that isn't selected reads why it doesn't get so. */
function explainClick(press: PointerEvent, { id, name }: Layer, gesture: StageGesture): StageGesture {
  let moved = false;
  return {
    ...gesture,
    move(pointer) {
      moved ||= travelled(press, pointer);
      gesture.move(pointer);
    },
    end() {
      if (gesture.end) gesture.end();
      else commit();
      if (moved) return;
      const text = t(
        '“{0}”이(가) 선택되어 있어 다른 클립은 선택되지 않습니다. Esc로 해제한 뒤 누르세요.',
        name,
      );
      statusWhile(() => session.selectedId === id, text);
    },
  };
}

function pressClip(press: PointerEvent, clip: Layer, handle: ResizeHandle | undefined): StageGesture | null {
  const { metaKey, ctrlKey, shiftKey } = press;
  // Its place comes from the clip whose outline it follows.
  if (clip.followContour) {
    select(clip.id);
    stop();
    return null;
  }
  const plain = !handle && !metaKey && !ctrlKey;
  if (plain && !shiftKey && clip.id === session.selectedId) {
    const gesture = askEditors((editor) => editor.grabClip?.(press, clip));
    if (gesture) {
      stop();
      return gesture;
    }
  }
  if (!plain && !handle) {
    stop();
    toggleMulti(clip.id);
    return null;
  }
  if (handle || !selectionSet().includes(clip.id)) {
    select(clip.id);
  } else {
    selectClip(clip);
    syncControls();
  }
  stop();
  const selected = active();
  if (!selected) return null;
  return handle && !selectionSet().length ? resizeClip(press, selected, handle) : moveClips(press, selected);
}
