/** Moving a scene with its clips, and dragging its edges. What lies in the way of a move may be repaired. */
import { roundTo } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { projectSeconds } from '#core/clips/time-span.ts';
import { playedSpan } from '#core/document/group-model.ts';
import { sceneMembers } from '#core/document/scene-model.ts';
import type { SceneMoveError } from '#core/edits/scenes/scene-collisions.ts';
import { editScene } from '#core/edits/scenes/scene-edit.ts';
import { moveSceneWithOverflow, type OverflowRepair } from '#core/edits/scenes/scene-move.ts';
import { type DragEdge, snapTimeDelta } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { Project } from '#core/records/project.ts';
import { askChoice } from '../../kit/ask-choice.ts';
import { control } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { currentEntry } from '../../session/history/history-list.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { clearRefusal, showRefusal, status } from '../../session/status.ts';
import type { TimelineDrag } from '../../timeline/drags/timeline-drag.ts';
import { replaceDocument, sceneById } from './lane-state.ts';

/**
 * Each move edits a fresh copy of the document as it was at the press and makes that copy live;
 * history gets one entry, at the end. Null when the scene is gone.
 */
export function dragScene(id: string, edge: DragEdge): TimelineDrag | null {
  const scene = sceneById(id);
  if (!scene) return null;
  const before = clone(session.state);
  const targets = snapTimes(before, id, edge);
  // Measured at the press, like the snap times, so that the limits don't shift while the drag
  // itself changes the document.
  const seconds = projectSeconds(before);
  const isMove = edge === 'move';
  let blocked: SceneMoveError | null = null;

  function restore(): void {
    // A clone again, because `before` must stay untouched for the moves that may still follow.
    replaceDocument(clone(before));
  }

  return {
    move({ delta: dragged, reach, altKey }) {
      // With Alt held the scene follows the pointer without snapping, and no line is shown.
      const { delta, target } = altKey
        ? { delta: dragged, target: null }
        : snapTimeDelta(scene, edge, dragged, targets, reach, seconds);
      // Rounds to whole frames: at 30 fps a shift of 0.52 s is 15.6 frames and becomes 16, or
      // about 0.533 s. `scene` is still the object from the press, so its times are the old ones.
      const shift = roundTo(delta, before.fps);
      const wanted = isMove ? { start: scene.start + shift } : { [edge]: scene[edge] + shift };
      const copy = clone(before);
      try {
        // May throw with the copy half edited, so the copy goes live only after it returns.
        editScene(copy, id, wanted, { move: isMove, clamp: true });
        clearRefusal();
        blocked = null;
        replaceDocument(copy, isMove);
      } catch (error) {
        showRefusal(error);
        // A blocked move puts the scene back where it began and is remembered for end(). After any
        // other error the last copy that worked stays live.
        if (isBlocked(error)) {
          blocked = error;
          restore();
        }
      }
      syncControls();
      draw();
      return { line: target };
    },
    end() {
      // Only the latest state counts: a move that succeeds after a blocked one has cleared
      // `blocked`, and the drag is recorded as usual.
      if (!blocked) {
        recordEdit();
        return;
      }
      restore();
      syncControls();
      draw();
      // Offered only where nothing but overflowing clips is in the way. It isn't awaited: the drag
      // is over, and the question has its own check for later changes.
      if (blocked.overflowOnly) void offerRepair(id, blocked);
    },
    // Without a release nobody has let go of it there.
    lose() {
      // Cleared so that nothing of the blocked move is left over for a repair to be offered.
      blocked = null;
      restore();
    },
    revert: restore,
  };
}

function isBlocked(error: unknown): error is SceneMoveError {
  // Told by its code, as the error is imported as a type only and can't be tested with instanceof.
  return (error as Partial<SceneMoveError>).code === 'SCENE_MOVE_BLOCKED';
}

/** Where clips begin and end. Those that go along with the scene are nothing to click onto. */
function snapTimes(project: Project, id: string, edge: DragEdge): number[] {
  // When an edge is dragged the set is empty, so the scene's own clips count as places to snap to.
  const moving = new Set(edge === 'move' ? sceneMembers(project, id) : []);
  const seconds = projectSeconds(project);
  return project.layers.flatMap((clip) => {
    if (moving.has(clip)) return [];
    const span = playedSpan(project, clip, seconds);
    return span ? [span.start, span.end] : [];
  });
}

/** By the arrow keys. */
export function stepScene(id: string, direction: 1 | -1): void {
  // Moves by one frame, 1/30 s at 30 fps, without snapping. Each step that succeeds is recorded by
  // itself.
  const scene = sceneById(id);
  if (!scene) return;
  const copy = clone(session.state);
  try {
    editScene(copy, id, { start: scene.start + direction / copy.fps }, { move: true, clamp: true });
  } catch (error) {
    if (isBlocked(error) && error.overflowOnly) void offerRepair(id, error);
    else showRefusal(error);
    // The edit was tried on a copy, so leaving here keeps the live document as it was.
    return;
  }
  // `true` says that the clips have moved along already.
  replaceDocument(copy, true);
  recordEdit();
}

/** Clips that reach out of the scene are in the way: they can be pulled in, or cut off at its edges. */
async function offerRepair(id: string, { start, collisions }: SceneMoveError): Promise<void> {
  // The copy and the history entry are taken together before the question is asked; comparing the
  // entry later tells whether the copy is still current.
  const before = clone(session.state);
  const step = currentEntry();
  const repaired = (mode: OverflowRepair): Project => {
    const copy = clone(before);
    moveSceneWithOverflow(copy, id, start, mode);
    return copy;
  };
  const choice = (value: OverflowRepair, label: string) => {
    // Tries each repair out on a throwaway copy before asking. One that fails is still listed, but
    // disabled with its error as the reason.
    try {
      repaired(value);
      return { value, label };
    } catch (error) {
      return { value, label, disabled: (error as Error).message };
    }
  };
  const pairs = collisions.map(({ name, peerName }) => `${name} → ${peerName}`);
  const mode = await askChoice<OverflowRepair>(
    {
      title: t('씬 밖의 클립이 이동을 막고 있습니다'),
      text: t('돌출된 클립을 씬 안쪽으로 옮기거나, 씬 경계에 맞춰 자른 뒤 이동할까요?'),
      detail: [...new Set(pairs)].join(', '),
      choices: [choice('inside', t('안쪽으로 이동')), choice('trim', t('돌출분 자르기'))],
    },
    control('effectTimeline').ownerDocument,
  );
  if (!mode) return;
  // The page can change while the question is open. Going on would put a repair of the old copy
  // over the newer edits.
  if (currentEntry() !== step) {
    status(t('프로젝트가 변경되었습니다. 씬을 다시 이동해 주세요.'));
    return;
  }
  try {
    replaceDocument(repaired(mode), true);
    recordEdit();
  } catch (error) {
    showRefusal(error);
  }
}
