/** The rows of a track's effect lanes, each with its effect ranges as bars. */

import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { MAX_LANES } from '#core/effects/effect-tracks.ts';
import { presets } from '#core/effects/effects.ts';
import { keyframeModeOn } from '#core/effects/motion/keyframe-mode.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, EffectTrack } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { keyed, type View, type ViewChild, view } from '../../kit/view.ts';
import type { RowHalves } from '../../session/panels.ts';
import { percent, rangeBar, shownSpan } from '../bars/range-bar.ts';
import { shownKind } from '../bars/shown-kind.ts';
import { isInNearTime, type TimelineState } from '../timeline-state.ts';
import { classes, timelineRow, timelineTrack } from './row.ts';
import { renameButton, visibilityButton } from './row-buttons.ts';
import type { TrackNode } from './track-tree.ts';

/** Below this width, in pixels, a bar has room for its icon only. */
const NARROW = 48;

/** One row for each lane, and one to add another. Like the track's own row, lanes have bars only near the view. */
export function laneRows(track: TrackNode, state: TimelineState): RowHalves[] {
  const lanes = track.effectTracks ?? [];
  // A track away from the view still gets a row for each lane, with its label and an empty cell.
  // Only the bars are left out, so the number of rows doesn't change when the track comes near.
  const hasBars = state.isNear(track.id);
  const rows = lanes.map((lane, index) =>
    laneRow(track, lane, state, hasBars ? laneBars(track, lane, index, state) : []),
  );
  const add = view(
    'button',
    {
      type: 'button',
      class: 'timeline-add',
      'data-do': 'add-lane',
      'data-track-id': track.id,
      title: t('{0} 아래에 효과 트랙 추가', track.name),
      disabled: lanes.length >= MAX_LANES,
    },
    t('＋ 효과 트랙 추가'),
  );
  return [...rows, timelineRow('add', 'add-row', view('div', { class: 'timeline-label add-label' }, add))];
}

/**
 * The stretches of coverage go into the cell first, then the effect bars. Ranges outside the near
 * time are dropped, except the selected and the focused one, so those two keep their elements
 * however far the view moves.
 */
function laneBars(track: TrackNode, lane: EffectTrack, index: number, state: TimelineState): ViewChild[] {
  return [
    ...coverage(track, index, state),
    ...lane.effects
      .filter(
        (range) =>
          isInNearTime(state, shownSpan(range, state.seconds)) ||
          range.id === state.selectedRange ||
          range.id === state.focused,
      )
      .map((range) => effectBar(track, lane, range, state)),
  ];
}

/**
 * Both ids have to match, so a lane is current only as part of the selected track.
 */
function isSelected(track: TrackNode, lane: EffectTrack, { selectedLane }: TimelineState): boolean {
  return lane.id === selectedLane.id && track.id === selectedLane.trackId;
}

function laneRow(
  track: TrackNode,
  lane: EffectTrack,
  state: TimelineState,
  bars: readonly ViewChild[],
): RowHalves {
  const { id, name } = lane;
  const isShown = lane.visible !== false;
  // Label and cell both carry these ids. `targetOf` in row-actions.ts climbs from a pressed button
  // to the nearest element that has them, so without them the lane's buttons would find neither
  // lane nor track.
  const ids = { 'data-effect-track-id': id, 'data-track-id': track.id };
  const label = view(
    'div',
    { class: classes('timeline-label effect-lane-label', { 'muted-track': !isShown }), ...ids },
    view(
      'button',
      {
        type: 'button',
        class: 'effect-lane-name',
        'data-do': 'select-lane',
        title: t('각 구간은 바로 위에서 선택한 클립 안에서만 적용 · 더블클릭: 효과 트랙 이름 변경'),
      },
      `↳ ${name}`,
    ),
    renameButton('rename-lane', name + t(' 효과 트랙')),
    visibilityButton('show-lane', name, isShown),
    view(
      'button',
      {
        type: 'button',
        class: 'lane-add',
        'data-do': 'delete-lane',
        'data-once': '',
        'aria-label': t('{0} 삭제', name),
        title: t('{0} 삭제', name),
      },
      '×',
    ),
  );
  const cell = timelineTrack({ class: classes('effect-lane', { 'muted-track': !isShown }), ...ids }, ...bars);
  const isCurrent = isSelected(track, lane, state);
  return timelineRow(`lane/${id}`, classes('effect-row', { current: isCurrent }), label, cell);
}

function effectBar(track: TrackNode, lane: EffectTrack, range: EffectSegment, state: TimelineState): View {
  const { id, clipId, effect, enabled } = range;
  // An effect range stores only the id of its clip, so the clip is looked up among the track's own
  // clips. It may be undefined here, and `shownKind` gets it as it is.
  const kind = shownKind(
    track.clips.find((clip) => clip.id === clipId),
    state.project,
  );
  const isKeyed = keyframeModeOn(effect);
  const { start, end } = shownSpan(range, state.seconds);
  // Being the selected range isn't enough: its lane has to be the selected one too.
  const isCurrent = id === state.selectedRange && isSelected(track, lane, state);
  return rangeBar(
    {
      layerId: track.id,
      rangeId: id,
      range,
      name: effect.preset === 'none' ? t('효과 선택') : presets[effect.preset],
      selected: isCurrent,
      className: classes('effect-range', {
        off: !enabled,
        current: isCurrent,
        keyed: isKeyed,
        'narrow-bar': (end - start) * state.pixelsPerSecond < NARROW,
      }),
      preset: effect.preset,
      // It has the colour of the clip that it belongs to.
      style: { '--kind': `var(--clip-${kind})` },
      props: { 'data-track-id': track.id, 'data-effect-track-id': lane.id },
      facts: enabled ? [] : [t('꺼져 있습니다.')],
      notes: [
        t('연결된 클립 안에서만 적용 · 클립 밖으로 이동할 수 없음'),
        ...(isKeyed ? [t('키프레임 모드 · ◆ 점은 저장된 값(모양)입니다')] : []),
      ],
    },
    state.seconds,
  );
}

function coverage({ clips, effectTracks = [] }: TrackNode, index: number, state: TimelineState): ViewChild[] {
  const { seconds, project } = state;
  // Spans and gaps come from the track's clips alone, so they are the same for all its lanes. Only
  // the classes in `ends` differ from lane to lane.
  const { spans, gaps } = laneCoverage(clips, seconds);
  // Places are shares of the whole timeline: with 10 seconds, a stretch from 2 to 5 has a left of
  // 0.2 and a width of 0.3 before `percent` formats them.
  const place = ({ start, end }: { start: number; end: number }) => ({
    left: percent(start / seconds),
    width: percent((end - start) / seconds),
  });
  // A track with a single lane gets both classes, as index 0 is then the last one too.
  const ends = classes('lane-span', {
    'lane-first': index === 0,
    'lane-last': index === effectTracks.length - 1,
  });
  // Stretches outside the near time become `false` but keep their place in the list. The keys
  // therefore count all stretches, and `span3` stays the same stretch while the view scrolls.
  return [
    ...spans.map(
      (span, at) =>
        isInNearTime(state, span) &&
        keyed(
          `span${at}`,
          view('div', { class: ends, 'data-media': shownKind(span.clip, project), style: place(span) }),
        ),
    ),
    ...gaps.map(
      (gap, at) =>
        isInNearTime(state, gap) &&
        keyed(`gap${at}`, view('div', { class: 'lane-hatch', style: place(gap) })),
    ),
  ];
}

/** The stretches of a lane that its track's clips cover, and those where no effect can be. */
export interface Coverage {
  /**
   * Ordered by time, never touching each other. The clip is the first one of the stretch, and it
   * alone decides the kind that the whole stretch shows.
   */
  spans: { start: number; end: number; clip: Layer }[];
  gaps: { start: number; end: number }[];
}

/**
 * Clips that touch or overlap become one span. With clips at 1–3, 3–5 and 7–8 on a timeline of 10
 * seconds, the spans are 1–5 and 7–8, and the gaps are 0–1, 5–7 and 8–10. Without clips, the whole
 * length is one gap.
 */
export function laneCoverage(clips: readonly Layer[], seconds: number): Coverage {
  const spans: Coverage['spans'] = [];
  const gaps: Coverage['gaps'] = [];
  let covered = 0;
  // Merging looks only at the last span, so it needs the clips by start time. `toSorted` works on
  // a copy and leaves the track's own order alone.
  for (const clip of clips.toSorted((a, b) => clipStart(a) - clipStart(b))) {
    const start = clipStart(clip);
    const end = clipEnd(clip, seconds);
    const last = spans.at(-1);
    if (last && start <= last.end) {
      // A clip can end inside the one before: after 0–6, a clip at 2–4 must not shorten the span
      // to 4.
      last.end = Math.max(last.end, end);
    } else {
      if (start > covered) gaps.push({ start: covered, end: start });
      spans.push({ start, end, clip });
    }
    // The furthest end so far, which is where the next gap would begin.
    covered = Math.max(covered, end);
  }
  if (covered < seconds) gaps.push({ start: covered, end: seconds });
  return { spans, gaps };
}
