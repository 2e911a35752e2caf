/** The keys of the selected effect on its bar: they are dragged, deleted and added there, and lead to their moment. */
import { keyframeModeOn } from '#core/effects/motion/keyframe-mode.ts';
import { rangeFrames } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { startDrag } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { finishTyping } from '../../kit/typing.ts';
import { seekTo, setPlaying } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { findSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { percent } from '../../timeline/bars/range-bar.ts';
import { timelineSeconds } from '../../timeline/space.ts';
import { currentChannel } from '../motion/current-channel.ts';
import {
  addPoses,
  frameOf,
  isPosed,
  type Moments,
  momentsOf,
  moveMoment,
  needsPoses,
  removeMoment,
  secondsOf,
  shiftedTime,
} from './moments.ts';

/** In screen pixels. What moves less is a click. */
const THRESHOLD = 3;

export function installKeyframeStrip(): void {
  panels.keyframeStrip = {
    decorate(lane, range) {
      const moments = momentsOf(range);
      if (!moments) return;
      const { durationInFrames, fps } = session.state;
      const { start, end } = rangeFrames(range, durationInFrames, fps);
      // The end frame is exclusive: for a range over frames 30 to 90, a key on frame 90 gets no
      // marker.
      const isShown = (time: number) => frameOf(moments, time) >= start && frameOf(moments, time) < end;
      lane.append(...moments.times.filter(isShown).map((time) => createMarker(moments, time)));
    },
  };
  // One listener on the timeline serves all bars; `addKey` finds out for itself which bar was hit.
  control('effectTimeline').addEventListener('dblclick', addKey);
}

function createMarker(moments: Moments, time: number): HTMLElement {
  const marker = document.createElement('button');
  marker.type = 'button';
  marker.tabIndex = -1;
  marker.className = moments.isPosed ? 'kf-dot pose' : 'kf-dot';
  marker.title = moments.isPosed
    ? t('저장된 모양 · 클릭: 이 시점으로 이동 · 좌우로 끌기: 시간 변경 · 우클릭: 삭제')
    : t('키프레임 · 좌우로 끌면 시간 변경 · 클릭: 그 시점으로 이동 · 우클릭: 삭제');
  placeMarker(marker, moments, time);
  // The listeners keep the id and not the range, and look the range up again whenever they act.
  const { id } = moments.range;
  marker.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    // The bar below stays where it is.
    event.stopPropagation();
    event.preventDefault();
    dragKey(event, marker, id, time);
  });
  marker.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    event.stopPropagation();
    const live = liveMoments(id);
    if (!live) return;
    removeMoment(live, time);
    recordEdit();
  });
  return marker;
}

function placeMarker(marker: HTMLElement, moments: Moments, time: number): void {
  // A share of the whole timeline and not of the bar: 3 s on a timeline of 12 s lies at a quarter
  // of the lane.
  marker.style.left = percent(secondsOf(moments, time) / timelineSeconds());
}

/** The document may have been made anew since the marker was. */
function liveMoments(rangeId: string): Moments | null {
  const range = findSegment(rangeId)?.seg;
  return range ? momentsOf(range) : null;
}

function dragKey(press: PointerEvent, marker: HTMLElement, rangeId: string, from: number): void {
  // The lane's width turns pixels into seconds. It is read here, so the marker must already stand
  // in its lane.
  const { width } = marker.parentElement!.getBoundingClientRect();
  let now = from;
  let isMoved = false;
  // `now` is the time at which the key currently stands. It has to follow every move, as
  // `moveMoment` is told both the old and the new time. If the range is gone, nothing moves.
  const move = (to: (moments: Moments) => number) => {
    const moments = liveMoments(rangeId);
    if (!moments) return;
    const next = to(moments);
    moveMoment(moments, now, next);
    now = next;
    placeMarker(marker, moments, now);
  };
  // Has to be set before `finishTyping`, whose edit could otherwise rebuild the timeline and take
  // the marker away.
  session.keyframeDrag = true;
  // The edit leaves the marker in place, since a key is being dragged by now.
  finishTyping(marker);
  startDrag(press, {
    holder: marker,
    endings: { cancel: 'restore' },
    move({ clientX }) {
      const distance = clientX - press.clientX;
      // Once past the threshold the press remains a drag, so a key can also be brought back to
      // within 3 px of where it began.
      isMoved ||= Math.abs(distance) >= THRESHOLD;
      if (!isMoved) return;
      // Counted from the press: 50 px on a lane of 600 px that spans 12 s is 1 s, added to `from`
      // and not to the last position.
      const seconds = (distance / width) * timelineSeconds();
      move((moments) => shiftedTime(moments, from, now, seconds));
      draw();
    },
    clear() {
      session.keyframeDrag = false;
    },
    end() {
      const moments = liveMoments(rangeId);
      // A drag ends as one recorded edit. A press that didn't move is a click: it stops playback
      // and leads to the key's frame.
      if (isMoved || !moments) {
        recordEdit();
        return;
      }
      setPlaying(false);
      seekTo(frameOf(moments, from));
      draw();
    },
    restore() {
      // The moves have already changed the document, so cancelling puts the key back at its first
      // time before recording.
      move(() => from);
      recordEdit();
    },
  });
}

/** A double click on the selected bar saves what the moment has. */
function addKey({ clientX, clientY }: MouseEvent): void {
  const range = selectedSegment();
  const root = control('effectTimeline');
  // The bar was drawn anew between the two clicks, and a captured pointer's clicks name another element.
  const hit = root.ownerDocument.elementFromPoint(clientX, clientY);
  const bar = hit?.closest<HTMLElement>('.timeline-bar');
  // Only the selected range's own bar takes a key, and not at its edges.
  if (!range || bar?.dataset.rangeId !== range.id || hit?.closest('[data-edge]')) return;
  const lane = bar.closest('.timeline-track')!.getBoundingClientRect();
  // Seconds from the start of the range: 300 px into a lane of 600 px that spans 12 s is 6 s,
  // which is 2 s into a range starting at 4 s.
  const seconds = ((clientX - lane.left) / lane.width) * timelineSeconds() - range.start;
  const moments = momentsOf(range);
  // The last frame lasts until the bar ends.
  if (!moments || seconds < 0 || seconds > moments.range.span + 1 / moments.range.fps) return;
  if (isPosed(range.effect)) addPosesAt(range, seconds);
  else if (currentChannel(moments.range)) panels.motionEditor?.addKeyAt(range, seconds);
}

function addPosesAt(range: EffectSegment, seconds: number): void {
  const entered = needsPoses(range);
  if (entered) enterKeys(range);
  // Read only after `enterKeys`, which may have changed the range's effect.
  const moments = momentsOf(range);
  // The range may start between two frames. With a start of 1.01 s and first frame 30 at 30 fps,
  // `begun` is 0.01 s, which turns seconds from the range's start into seconds from its first
  // frame.
  const begun = moments ? range.start - moments.range.firstFrame / moments.range.fps : 0;
  // Entering the keys is an edit in itself, so it is recorded even if no pose was added.
  if ((moments && addPoses(moments, begun + seconds)) || entered) recordEdit();
}

/** Lets saved poses drive a range that simple settings drove, and says so. */
function enterKeys(range: EffectSegment): void {
  // Asked before the switch, so that the message comes only when this call turned the keyframe
  // mode on.
  const wasKeyed = keyframeModeOn(range.effect);
  (range.effect.preset === 'pin' ? panels.pinEditor : panels.frameZoomEditor)?.enterKeys(range);
  if (wasKeyed || !keyframeModeOn(range.effect)) return;
  status(
    t(
      '키프레임 모드가 켜졌어요. ◆ 점은 저장된 모양입니다. 재생 위치를 옮겨 조작하면 점이 늘어나고, 패널의 "간단"을 고르면 되돌릴 수 있어요.',
    ),
  );
}
