/** Moving a clip along its track or to another one, and trimming its edges. */

import {
  clipKind,
  clipStart,
  clipTrackId,
  moveVideoClip,
  roomOnTrack,
  trackKind,
} from '#core/clips/clips.ts';
import {
  clipSpan,
  growProject,
  leastOverlap,
  projectSeconds,
  type Span,
  timeRange,
} from '#core/clips/time-span.ts';
import { groupParent, trackParentId } from '#core/document/group-model.ts';
import { trimVideoClip } from '#core/edits/clip-cuts.ts';
import { moveClipToTrack } from '#core/edits/move-to-track.ts';
import { sceneLimits } from '#core/edits/scenes/scene-edit.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import type { DragEdge } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { seekTo } from '../../session/clock.ts';
import { finishEdit, recordEdit } from '../../session/commands/commands.ts';
import { tellTimes } from '../../session/commands/create-clip.ts';
import { copyPress, type PressCopy } from '../../session/press-copy.ts';
import { draw, rebuild, syncControls } from '../../session/refresh.ts';
import { selectOnTrack, showTall } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
import { playheadTime, session } from '../../session/session.ts';
import { freeTargets, movesWith, snapTargets } from '../../session/snap-targets.ts';
import { showRefusal, status } from '../../session/status.ts';
import {
  type DragSigns,
  type SnappedDelta,
  snapDelta,
  snappedRange,
  type TimelineDrag,
  type TimelinePointer,
} from './timeline-drag.ts';

/** The clip of a document at the press, after a drag of one of its edges or of the whole. */
function draggedClip(project: Project, clip: Layer, edge: DragEdge, snapped: SnappedDelta): Layer {
  const dragged = snappedRange(clip.timing!, edge, snapped, project.fps);
  const next = sceneLimits(project, clip, edge, timeRange(dragged.start, dragged.end));
  if (edge === 'move') return moveVideoClip(clip, next.start);
  return trimmedClip(project, clip, edge, edge === 'start' ? next.start : next.end!);
}

/** As far as a dragged clip gets on its own track: it stops at its neighbours. `was` is a place where it could lie. */
function stoppedClip(project: Project, clip: Layer, was: Layer, edge: DragEdge, wanted: Span): Layer {
  const span = clipSpan(was, projectSeconds(project));
  const room = roomOnTrack(project, clip, span);
  if (edge === 'move') {
    const place = Math.max(room.start, Math.min(room.end - (span.end - span.start), wanted.start));
    return moveVideoClip(clip, place);
  }
  const time = edge === 'start' ? Math.max(room.start, wanted.start) : Math.min(room.end, wanted.end);
  return trimmedClip(project, clip, edge, time);
}

function trimmedClip({ fps }: Project, clip: Layer, edge: 'start' | 'end', time: number): Layer {
  if (clip.video) return trimVideoClip(clip, edge, time, fps);
  const { start, end } = clip.timing!;
  return { ...clip, timing: edge === 'start' ? timeRange(time, end) : timeRange(start, time) };
}

/** Why a clip can't go to a track at its time; null when it can, and always for a new track. */
export function trackRefusal(project: Project, clip: Layer, trackId: string | null): Refusal | null {
  if (trackId === null) return null;
  const track = project.tracks?.find(({ id }) => id === trackId);
  if (!track || trackKind(track, project.layers) !== clipKind(clip)) return 'kind';
  if (trackParentId(project, track) !== groupParent(project, clip)?.id) return 'group';
  return trackIsFree(project, trackId, clipSpan(clip, projectSeconds(project)), [clip.id]) ? null : 'time';
}

type Refusal = 'kind' | 'group' | 'time';

/** What the person reads while the clip is over the track, and after it was dropped there. */
function refusalText(refusal: Refusal, isDropped: boolean): string {
  if (refusal === 'group') return t('같은 그룹 안에서만 클립을 옮길 수 있습니다.');
  if (refusal === 'kind') {
    return t('오디오는 오디오 트랙끼리, 이미지·영상은 미디어 트랙끼리만 옮길 수 있습니다.');
  }
  return isDropped
    ? t('같은 시간에 다른 클립이 있어 옮기지 않았습니다.')
    : t('이 트랙의 같은 시간에 다른 클립이 있습니다.');
}

/** A clip that is held over another track. It moves there when it is dropped. */
interface Carried {
  trackId: string | null;
  refusal: Refusal | null;
  at: number;
}

/** `playhead` is where that stood before the press, which has moved it to the clip. */
export function dragClip(id: string, edge: DragEdge, playhead = playheadTime()): TimelineDrag | null {
  const press = copyPress();
  const { project } = press;
  const clip = project.layers.find((other) => other.id === id);
  return clip ? createDrag(press, clip, edge, playhead) : null;
}

function createDrag(press: PressCopy, clip: Layer, edge: DragEdge, playhead: number): TimelineDrag {
  const { project } = press;
  const { id } = clip;
  const trackId = clipTrackId(clip);
  const range = clip.timing!;
  const seconds = projectSeconds(project);
  const moves = edge === 'move' ? movesWith(project, [clip]) : (item: object) => item === clip;
  const targets = snapTargets(project, { moves, held: range, playhead });
  /** Where it lies on its own track. */
  let placed = clip;
  /** Another clip keeps it from where it is held. */
  let wasStopped = false;
  let carried: Carried | null = null;

  /** A clip that is gone meanwhile stays gone. */
  function put(changed: Layer): void {
    if (!clipById(id)) return;
    press.edit(() => {
      Object.assign(clipById(id)!, changed);
      // Before it is drawn, or the stage would show a moment at which the clip isn't there.
      if (edge !== 'move') followEdge(clipSpan(changed, seconds));
    });
  }

  /** The playhead stays on the frame at the edge that is trimmed, so the stage shows where the clip is cut. */
  function followEdge({ start, end }: Span): void {
    growProject(session.state, end);
    seekTo(edge === 'start' ? start * project.fps : end * project.fps - 1);
  }

  function signs(shown: Layer, line: number | null, landing?: Span & { blocked: boolean }): DragSigns {
    const { start, end } = clipSpan(shown, seconds);
    // A limit may have kept the edge from what it clicked onto.
    const isOnLine = line !== null && [start, end].some((time) => isSameFrame(time, line));
    return { line: isOnLine ? line : null, ...(landing && { landing: { ...landing, name: clip.name } }) };
  }
  const isSameFrame = (a: number, b: number) => Math.abs(a - b) < leastOverlap(project);

  function carry(target: string | null, dragged: Layer, line: number | null): DragSigns {
    const refusal = trackRefusal(project, dragged, target);
    carried = { trackId: target, refusal, at: clipStart(dragged) };
    put(dragged);
    if (refusal) status(refusalText(refusal, false));
    else status(target === null ? t('놓으면 새 트랙으로 옮깁니다.') : t('놓으면 이 트랙으로 옮깁니다.'));
    const landing = { ...clipSpan(dragged, seconds), blocked: refusal !== null };
    return { ...signs(dragged, line, landing), target: 'track' };
  }

  return {
    newTrack: edge === 'move' && clip.trackId ? clipKind(clip) : undefined,
    move(pointer: TimelinePointer) {
      const over = edge === 'move' && clip.trackId ? pointer.under.trackId : undefined;
      const isElsewhere = over !== undefined && over !== trackId;
      const near = isElsewhere ? freeTargets(project, targets, over) : targets;
      const snapped = snapDelta(range, edge, pointer, near, seconds);
      const { line } = snapped;
      const dragged = draggedClip(project, clip, edge, snapped);
      if (isElsewhere) return carry(over, dragged, line);
      const wanted = clipSpan(dragged, seconds);
      const isFree = trackIsFree(project, trackId, wanted, [id]);
      placed = isFree ? dragged : stoppedClip(project, clip, placed, edge, wanted);
      put(placed);
      // An edge that stops needs no word.
      const isStopped = !isFree && edge === 'move';
      if (isStopped) status(refusalText('time', false));
      // What was said of another place.
      else if (carried || wasStopped) status('');
      carried = null;
      wasStopped = isStopped;
      // Where it can lie, its bar does.
      return signs(placed, line, isStopped ? { ...wanted, blocked: true } : undefined);
    },
    end() {
      if (carried) drop(carried);
      else if (!recordEdit() || placed === clip) return;
      else if (wasStopped && clipStart(placed) === clipStart(clip)) status(refusalText('time', true));
      else tellTimes(placed);
    },
    revert: press.restore,
  };

  function drop({ trackId: target, refusal, at }: Carried): void {
    press.restore();
    if (refusal || !clipById(id)) {
      showUnmoved();
      if (refusal) status(refusalText(refusal, true));
      return;
    }
    try {
      const landed = moveClipToTrack(session.state, id, target, { at });
      // Its effects have moved already.
      session.effectClipTimes.set(id, { ...clipById(id)!.timing! });
      selectOnTrack(landed, id);
      showTall(landed, session.rowSelLayerId);
    } catch (error) {
      showUnmoved();
      showRefusal(error);
      return;
    }
    finishEdit(
      target === null
        ? t('새 트랙으로 옮겼습니다. 효과도 함께 옮겨졌습니다.')
        : t('다른 트랙으로 옮겼습니다. 효과도 함께 옮겨졌습니다.'),
    );
  }
}

function showUnmoved(): void {
  rebuild();
  syncControls();
  draw();
}
