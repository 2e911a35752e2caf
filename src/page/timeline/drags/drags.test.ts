/*
 * Runs drags of clips, effect ranges and joint picks against a shared session and checks what they
 * leave behind. A test opens a project, takes hold of something, feeds pointers to move, and then
 * ends or reverts the drag. A pointer's delta counts from the press, so a later move replaces an
 * earlier one instead of adding to it. Results are read back from the session as times, tracks,
 * messages and undo steps. Setup that edits the state directly calls finishEdit before the hold,
 * so that the steps counted at the end belong to the drag.
 */
import { beforeEach, expect, test } from 'vitest';
import { nearestFrame } from '#core/clips/time-span.ts';
import { savable, WAV } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { DragEdge } from '#core/effects/time-range.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import type { RangeAddress } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject, track } from '../../session/testing.ts';
import { timeGroup } from '../../session/time-group.ts';
import { dragClip } from './clip-drag.ts';
import { dragTogether } from './joint-drag.ts';
import { dragRange } from './range-drag.ts';
import type { RowsUnder, TimelineDrag, TimelinePointer } from './timeline-drag.ts';

// Messages are compared with literal Korean texts below, so the language has to be fixed before
// any test runs.
setLocale('ko');

/** A pointer that is 0.2 s from snapping, without a grid. */
const at = (delta: number, more: Partial<TimelinePointer> = {}): TimelinePointer => ({
  ...{ time: 0, delta, reach: 0.2, grid: 0, altKey: false, under: {} },
  ...more,
});
/**
 * Alt turns clicking onto edges off, so the clip lies over the row exactly where delta puts it.
 */
const over = (delta: number, under: RowsUnder) => at(delta, { altKey: true, under });

/**
 * Reads the session anew at every call, so it can be used in the middle of a drag as well as after
 * it.
 */
const spanOf = (id: string) => [layer(id).timing!.start, layer(id).timing!.end];
/**
 * One array per lane, with [id, start, end] for its effects, so an empty lane shows as [] and a
 * track with one effect as [[['float', 6, 7]]].
 */
const rangesOf = (trackId: string) =>
  track(trackId).effectTracks!.map((lane) => lane.effects.map(({ id, start, end }) => [id, start, end]));

function addRange(
  trackId: string,
  lane: number,
  id: string,
  start: number,
  end: number,
  preset: PresetId = 'float',
) {
  // Writes straight into the session, without an undo step of its own. Callers finish the edit
  // once their ranges are in.
  const lanes = track(trackId).effectTracks!;
  // Lanes below the wanted one are made too, and a new lane's id follows its index: lane 1 on a
  // track without lanes gives lane0 and lane1. Addresses in the tests rely on these ids.
  while (lanes.length <= lane) lanes.push({ id: `lane${lanes.length}`, name: 'lane', effects: [] });
  // The owner is the clip on the track that covers the start of the range, its own end excluded,
  // so a range that begins on a cut belongs to the later clip. Without such a clip this throws.
  const clipId = session.state.layers.find(
    ({ trackId: own, timing }) => own === trackId && timing!.start <= start && start < timing!.end!,
  )!.id;
  const range: EffectSegment = { id, clipId, start, end, effect: presetEffect(preset), enabled: true };
  lanes[lane]!.effects.push(range);
}

const holdClip = (id: string, edge: DragEdge) => dragClip(id, edge)!;
const holdRange = (address: RangeAddress, edge: DragEdge) => dragRange(address, edge)!;

/** What the drag leaves can be saved, and is so many undo steps. */
function ends(drag: TimelineDrag, steps = 1): void {
  // Taken before the drop, because end is what records the step. Refused drags and those that
  // change nothing are expected to give 0.
  const before = session.historyIndex;
  drag.end();
  savable(session.state);
  expect(session.historyIndex - before).toBe(steps);
}

const open = (...layers: Layer[]) => {
  openProject(layers);
  // Closes the setup as an edit, so that it isn't counted among the steps of the first drag.
  finishEdit();
};

beforeEach(() => {
  // On track t there are 3 s free between a and b. The film shows seconds 2 to 6 of a source of
  // 10, so its start can be drawn out by 2 s and its end by 4 s. The others name no track, and
  // tests address theirs by the clip's id.
  open(
    clip('a', 1, 3, { trackId: 't' }),
    clip('b', 6, 8, { trackId: 't' }),
    clip('c', 4, 5),
    clip('film', 10, 14, { video: { duration: 10, start: 2, end: 6, speed: 1 } as never }),
    clip('s', 0, 4, { src: WAV, video: { duration: 60 } as never }),
  );
});

test('a clip clicks onto edges, else onto the grid, and goes freely with Alt', () => {
  // At 1.9 the clip would end at 4.9, which is 0.1 from the end of c, so it starts at 3 with the
  // line at 5. At 1.25 no edge is within 0.2, and the grid takes 2.25 to 2.5. At 0.51 just the
  // frames are left, and 1.51 becomes 1.5. At -5 the start is held at 0, which is a limit and not
  // a click, hence no line.
  const cases: [delta: number, more: Partial<TimelinePointer>, start: number, line: number | null][] = [
    [1.9, {}, 3, 5],
    [1.9, { altKey: true }, 2.9, null],
    [1.25, { grid: 0.5 }, 2.5, null],
    [0.51, {}, 1 + 15 / 30, null],
    [-0.9, {}, 0, 0],
    [-5, {}, 0, null],
  ];
  for (const [delta, more, start, line] of cases) {
    const drag = holdClip('a', 'move');
    const signs = drag.move(at(delta, more));
    expect([spanOf('a'), signs.line], `${delta}`).toEqual([[start, start + 2], line]);
    drag.revert();
  }
  // The loop takes hold of the same clip again and again, so this also proves that revert puts it
  // back at its own time.
  expect(spanOf('a')).toEqual([1, 3]);
});

test.each([
  ['onto the playhead as it was before the press', 9.1, 8.05, 9.1],
  ['not onto its own place, to which the press has moved the playhead', 1, 0.1, 1.1],
  ['not onto its last frame, where a trim has left the playhead', 3 - 1 / 30, -0.1, 0.9],
])('a clip clicks %s', (_name, playhead, delta, start) => {
  // The playhead is passed in as it was before the press. At 9.1 it draws the start from 9.05. At
  // 1, or on the clip's last frame at about 2.97, it would pull a small move back, so it must not
  // count there.
  dragClip('a', 'move', playhead)!.move(at(delta));
  expect(layer('a').timing!.start).toBeCloseTo(start, 6);
});

test('after a change of the frame rate a clip that begins in the middle of a frame doesn’t stick to its first one', () => {
  // At 60 frames a second 9/24 s is frame 22.5 and 99/24 s is frame 247.5. Moving 3 frames is well
  // within the reach of 0.2 s, so the clip would be drawn back if the playhead on its first frame
  // counted.
  for (const start of [9 / 24, 99 / 24]) {
    openProject([clip('a', start, 9)], { fps: 60 });
    const first = nearestFrame(start, 60);
    // The playhead shows it after a click.
    dragClip('a', 'move', first / 60)!.move(at(3 / 60));
    expect(layer('a').timing!.start).toBeCloseTo((first + 3) / 60, 6);
  }
});

test.each<[string, DragEdge, number, number]>([
  ['its start', 'move', 2 + 7 / 30, 0],
  ['its end', 'move', 2 + 7 / 30 - 1.2, 1],
  ['a trimmed end', 'end', 1 + 1 / 30, 1],
])(
  'after a change of the frame rate a clip lies with %s just on the edge that it clicks onto',
  (_name, edge, delta, end) => {
    // Both were cut at 30 frames a second.
    openProject([clip('a', 31 / 30, 67 / 30, { trackId: 't' }), clip('b', 98 / 30, 4.5)], { fps: 24 });
    finishEdit();
    const drag = holdClip('a', edge);
    // The delta misses the edge of b by 0.01 s, so it takes a click to get there. That edge is
    // frame 78.4 at 24 frames a second. Rounding to a frame after the click would leave the clip
    // beside the edge instead of on it.
    expect(drag.move(at(delta + 0.01, { reach: 0.02 })).line).toBeCloseTo(98 / 30, 6);
    ends(drag);
    expect(spanOf('a')[end]).toBeCloseTo(98 / 30, 6);
  },
);

test.each<[string, () => TimelineDrag]>([
  ['a film that is drawn out', () => holdClip('film', 'end')],
  ['a moved clip', () => holdClip('a', 'move')],
  ['a moved group', () => holdClip('g', 'move')],
  [
    'what is moved together',
    () => {
      session.timePick = { clips: new Set(['a', 'film']), effects: new Set() };
      return dragTogether(timeGroup(), layer('a').timing!);
    },
  ],
])('after a change of the frame rate %s goes to the end of its scene, and stays there', (_name, hold) => {
  // The scene ends at frame 209.6 of the new rate, so no whole frame lies on its end.
  const scenes = [{ id: 's', name: 's', start: 0, end: 262 / 30 }];
  const film = { duration: 30, start: 0, end: 2, speed: 1 } as never;
  openProject(
    [
      clip('a', 1, 49 / 30, { sceneId: 's' }),
      clip('film', 1, 3, { sceneId: 's', video: film }),
      clip('b', 32 / 30, 71 / 30),
      clip('c', 1, 61 / 30),
    ],
    { fps: 24, scenes },
  );
  createGroup(session.state, ['b', 'c'], { id: 'g', name: 'g' });
  // The group's own layer gets the scene that a and the film name already.
  layer('g').sceneId = 's';
  finishEdit();
  const drag = hold();
  drag.move(at(9, { altKey: true }));
  ends(drag);
  // Whatever isn't dragged ends by 3 s, so the latest end is that of the dragged item. The
  // tolerance of 0.6 frames admits frame 210, which is 0.4 frames behind the scene's end.
  const last = Math.max(...session.state.layers.map(({ timing }) => timing!.end!));
  expect(Math.abs(last - 262 / 30)).toBeLessThan(0.6 / 24);
  session.timePick = { clips: new Set(), effects: new Set() };
});

test.each<[DragEdge, number]>([
  ['end', -9],
  ['start', 9],
])(
  'after a change of the frame rate a picture whose %s is drawn in all the way keeps a frame',
  (edge, delta) => {
    // Its edges were frames 49 and 193 at 24 frames a second, and lie in the middle of one now.
    openProject([clip('a', 49 / 24, 193 / 24)], { fps: 60 });
    finishEdit();
    const drag = holdClip('a', edge);
    drag.move(at(delta, { altKey: true }));
    ends(drag);
    // Counted in rounded frames and not in seconds, since the edge that wasn't dragged still lies
    // between two frames.
    const [first, end] = spanOf('a').map((time) => nearestFrame(time!, 60));
    expect(end! - first!).toBe(1);
  },
);

test('after a trim, another clip is brought to the same end, and not a frame short of it', () => {
  const trim = holdClip('film', 'end');
  trim.move(at(-1));
  ends(trim);
  // The trim has left the playhead on the film's last frame, at about 12.97 s. The end of b is
  // held at 12.95, nearer to that than to the film's end at 13, and must still go to 13.
  holdClip('b', 'end').move(at(4.95));
  expect(spanOf('b')).toEqual([6, 13]);
});

test('a clip stops before its neighbour, and a trim at the end of its source', () => {
  const drag = holdClip('a', 'move');
  drag.move(at(2.5));
  // Held at 5 to 7 it would cover the start of b at 6, so it stops at 4 to 6, while the landing
  // bar shows the place that was wanted.
  const signs = drag.move(at(4));
  expect([spanOf('a'), signs.landing]).toEqual([[4, 6], { start: 5, end: 7, name: 'a', blocked: true }]);
  ends(drag);

  const trim = holdClip('film', 'start');
  // Five seconds are asked for, but the source has 2 s before the film's start. It therefore stops
  // at 8 s with the source at 0.
  trim.move(at(-5));
  expect([spanOf('film'), layer('film').video!.start]).toEqual([[8, 14], 0]);
  trim.move(at(1));
  expect([spanOf('film'), layer('film').video!.start]).toEqual([[11, 14], 3]);
  ends(trim);
  expect(messages.at(-1)).toBe('film · 11초 ~ 14초');
});

test.each<[DragEdge, number, number]>([
  ['start', 1, 11 * 30],
  ['end', -1, 13 * 30 - 1],
  // Behind what was the end of the timeline.
  ['end', 3, 17 * 30 - 1],
])('the playhead stands on the %s of a clip that is trimmed there by %d s', (edge, delta, frame) => {
  // With the end at 17 s the drag has to lengthen this project before it seeks frame 509.
  session.state.durationInFrames = 14 * 30;
  holdClip('film', edge).move(at(delta));
  // An end is exclusive: a film cut at 13 s shows frame 389 last, so the playhead goes there and
  // not to 390.
  expect(session.frame).toBe(frame);
});

test.each<[DragEdge, number, (string | number)[][]]>([
  [
    'end',
    -2,
    [
      ['in', 10, 10.5],
      ['early', 10.5, 11],
      ['out', 11.5, 12],
    ],
  ],
  [
    'start',
    2,
    [
      ['in', 12, 12.5],
      ['late', 13, 13.5],
      ['out', 13.5, 14],
    ],
  ],
])('a trim at the %s leaves the effects at their times, and the fades at the edges', (edge, delta, left) => {
  addRange('film', 0, 'in', 10, 10.5, 'enter');
  addRange('film', 0, 'early', 10.5, 11, 'blur');
  addRange('film', 0, 'late', 13, 13.5, 'blur');
  addRange('film', 0, 'out', 13.5, 14, 'exit');
  finishEdit();
  const trim = holdClip('film', edge);
  trim.move(at(delta, { altKey: true }));
  ends(trim);
  // A blur that lies wholly in the part cut off is gone, late in the first case and early in the
  // second. The fades keep their half second and move with the edge, as out does from 13.5 to
  // 11.5.
  expect(rangesOf('film')).toEqual([left]);
});

test('who draws a group out past all that it holds reads when that ends', () => {
  createGroup(session.state, ['a', 'c'], { id: 'g', name: 'Take' });
  finishEdit();
  const trim = holdClip('g', 'end');
  // The group spans 1 to 5 s, from the start of a to the end of c, and is drawn out to 7.
  trim.move(at(2, { altKey: true }));
  ends(trim);
  expect(messages.at(-1)).toBe('Take · 1초 ~ 7초 · 내용은 1초 ~ 5초에만 있습니다.');
});

test('effects follow a clip, and one that a trim had pushed together comes back with it', () => {
  addRange('t', 0, 'in', 1, 2, 'enter');
  addRange('t', 0, 'float', 2, 3);
  finishEdit();
  const trim = holdClip('a', 'end');
  trim.move(at(-1.5, { altKey: true }));
  expect(rangesOf('t').flat()).not.toContainEqual(['float', 2, 3]);
  // Every move is worked out from the state at the press, so an effect that the earlier move
  // removed is there again. Back at its first length the trim leaves no step.
  trim.move(at(0, { altKey: true }));
  expect(rangesOf('t')).toEqual([
    [
      ['in', 1, 2],
      ['float', 2, 3],
    ],
  ]);
  ends(trim, 0);
  // The trim has left the playhead at about 2.97 s, where it would draw the clip's end from 3.1
  // and spoil the check for no line.
  session.frame = 0;
  const move = holdClip('a', 'move');
  // Where its own effects were is nothing to click onto.
  expect(move.move(at(0.1)).line).toBeNull();
  move.move(at(2));
  expect(rangesOf('t')).toEqual([
    [
      ['in', 3, 4],
      ['float', 4, 5],
    ],
  ]);
  ends(move);
});

test('a clip goes to another track when it is dropped there, with its effects', () => {
  addRange('t', 0, 'float', 1, 2);
  session.selectedId = 'a';
  finishEdit();
  const drag = holdClip('a', 'move');
  // It keeps its row, and may lie on others there meanwhile.
  expect(drag.move(over(5, { trackId: 'c' }))).toMatchObject({
    target: 'track',
    landing: { blocked: false },
  });
  // At 6 to 8 the clip covers b on their common track, which is allowed while it is carried,
  // because the track changes at the drop.
  expect([layer('a').trackId, spanOf('a'), messages.at(-1)]).toEqual([
    't',
    [6, 8],
    '놓으면 이 트랙으로 옮깁니다.',
  ]);
  ends(drag);
  expect([layer('a').trackId, spanOf('a'), rangesOf('c')]).toEqual(['c', [6, 8], [[['float', 6, 7]]]]);
  expect(session.selectedTrackId).toBe('c');

  const anew = holdClip('a', 'move');
  anew.move(over(0, { trackId: null }));
  ends(anew);
  expect(messages.at(-1)).toBe('새 트랙으로 옮겼습니다. 효과도 함께 옮겨졌습니다.');
  // The new track's id isn't known beforehand, so the test rules out the two old ones.
  expect(['t', 'c']).not.toContain(layer('a').trackId);
});

test('a clip that is held a little over one on another track joins it, though another clip ends nearer', () => {
  open(clip('a', 1, 3, { trackId: 't' }), clip('c', 4, 5), clip('d', 0, 2.9));
  const drag = holdClip('c', 'move');
  // The clip is held at 2.9, exactly where d ends, but there it would overlap a by 0.1 s on the
  // target track. Edges that leave no room on that track must not win, so it goes to 3.
  drag.move(at(-1.1, { under: { trackId: 't' } }));
  ends(drag);
  expect([layer('c').trackId, spanOf('c')]).toEqual(['t', [3, 4]]);
});

test('a track that refuses a clip says why, and leaves it where it was', () => {
  const cases = [
    ['s', 0, '오디오는 오디오 트랙끼리', '오디오는 오디오 트랙끼리'],
    ['c', 2.5, '이 트랙의 같은 시간에', '같은 시간에 다른 클립이 있어'],
  ] as const;
  for (const [trackId, delta, held, dropped] of cases) {
    const drag = holdClip('a', 'move');
    expect(drag.move(over(delta, { trackId })).landing?.blocked).toBe(true);
    expect(messages.at(-1)).toContain(held);
    // The drop restores the state of the press before it reports the refusal, hence no undo step.
    ends(drag, 0);
    expect([spanOf('a'), messages.at(-1)?.startsWith(dropped)]).toEqual([[1, 3], true]);
  }
  // Back from another track, over a neighbour, it stops before that.
  const drag = holdClip('a', 'move');
  drag.move(at(1));
  drag.move(over(5, { trackId: 'c' }));
  // The pointer names no track, so the clip's own one counts again. At 6 to 8 it would cover b and
  // stops at 4 to 6.
  drag.move(at(5));
  expect(messages.at(-1)).toContain('이 트랙의 같은 시간에');
  drag.move(at(1));
  expect(messages.at(-1)).toBe('');
  drag.move(at(5));
  ends(drag);
  expect(spanOf('a')).toEqual([4, 6]);
  const anew = holdClip('a', 'move');
  // The clip already touches b, so it can't move at all. The drop then gives the reason instead of
  // the times.
  anew.move(at(1));
  ends(anew, 0);
  expect([spanOf('a'), messages.at(-1)]).toEqual([[4, 6], '같은 시간에 다른 클립이 있어 옮기지 않았습니다.']);
});

test('the members of a group follow it there and back', () => {
  createGroup(session.state, ['a', 'c'], { id: 'group', name: '그룹' });
  finishEdit();
  const drag = holdClip('group', 'move');
  drag.move(at(3, { altKey: true }));
  expect([spanOf('group'), spanOf('a'), spanOf('c')]).toEqual([
    [4, 8],
    [4, 6],
    [7, 8],
  ]);
  drag.move(at(0, { altKey: true }));
  expect([spanOf('a'), spanOf('c')]).toEqual([
    [1, 3],
    [4, 5],
  ]);
  drag.move(at(1, { altKey: true }));
  ends(drag);
  expect([spanOf('a'), spanOf('c')]).toEqual([
    [2, 4],
    [5, 6],
  ]);

  const inner = holdClip('a', 'move');
  // The clip b stayed outside the group, so its track has another parent. At 2 to 4 the clip a
  // wouldn't overlap b, which leaves the group as the reason for the refusal.
  const { trackId } = layer('b');
  inner.move(over(0, { trackId }));
  expect(messages.at(-1)).toBe('같은 그룹 안에서만 클립을 옮길 수 있습니다.');
  ends(inner, 0);
});

test('an effect stays on its clip and between its neighbours', () => {
  addRange('film', 0, 'one', 10, 11);
  addRange('film', 0, 'two', 12, 13);
  addRange('film', 1, 'in', 10, 11, 'enter');
  finishEdit();
  const address = (id: string, lane = 0) => ({ trackId: 'film', laneId: `lane${lane}`, id });
  const drag = holdRange(address('one'), 'move');
  // The effect one stops where two begins, at 12. Further down, two is drawn out as far as the
  // film's end at 14.
  drag.move(at(5));
  expect(rangesOf('film')[0]).toEqual([
    ['one', 11, 12],
    ['two', 12, 13],
  ]);
  ends(drag);
  const trim = holdRange(address('two'), 'end');
  trim.move(at(5));
  ends(trim);
  expect(messages.at(-1)).toBe('플로트 · 12초 ~ 14초');
  expect(rangesOf('film')[0]).toEqual([
    ['one', 11, 12],
    ['two', 12, 14],
  ]);
  // An entrance stays at the start of its clip, so this move changes nothing and leaves no step.
  const entrance = holdRange(address('in', 1), 'move');
  entrance.move(at(1, { altKey: true }));
  ends(entrance, 0);
  expect(rangesOf('film')[1]).toEqual([['in', 10, 11]]);
});

test.each([
  ['after a change of the frame rate', 42.4 / 24, 0],
  ['where a gap was closed to microseconds', 1.666667, 0],
  ['that it clicks onto', 42.4 / 24, 0.2],
])('an effect that is dropped on the first frame of a clip goes to that one, %s', (_, edge, reach) => {
  // Frame 42.4 rounds to 42, which is 1.75 s and still in a. The frame nearest to 1.666667 lies a
  // fraction of a microsecond before that cut. In both cases plain rounding would give the effect
  // to the wrong clip.
  openProject(
    [
      clip('a', 0, edge, { trackId: 't' }),
      clip('b', edge, 4, { trackId: 't' }),
      clip('c', 0, 4, { trackId: 'u' }),
    ],
    { fps: 24 },
  );
  addRange('u', 0, 'float', 1, 2);
  track('t').effectTracks = [{ id: 'lane0', name: 'lane', effects: [] }];
  finishEdit();
  const drag = holdRange({ trackId: 'u', laneId: 'lane0', id: 'float' }, 'move');
  // The effect starts at 1, so this delta puts it on the cut. Alt is held where the reach is 0, so
  // the third case alone gets there by a click.
  drag.move(at(edge - 1, { reach, altKey: !reach, under: { lane: { trackId: 't', laneId: 'lane0' } } }));
  ends(drag);
  expect(track('t').effectTracks![0]!.effects).toMatchObject([{ clipId: 'b', start: edge }]);
});

test('an effect goes to another lane when it is dropped there, and not when the pointer is lost', () => {
  addRange('film', 0, 'float', 10, 11);
  addRange('film', 1, 'in', 10, 11, 'enter');
  addRange('t', 0, 'other', 6, 7);
  addRange('s', 0, 'duck', 0, 1, 'duck');
  finishEdit();
  const float = { trackId: 'film', laneId: 'lane0', id: 'float' };
  const lane = { trackId: 't', laneId: 'lane0' };

  const lost = holdRange(float, 'move');
  // Held at 6.5 to 7.5 it would overlap other, so the landing moves on to the free second from 7
  // to 8.
  expect(lost.move(over(-3.5, { lane }))).toEqual({
    landing: { start: 7, end: 8, name: '플로트', blocked: false },
    target: 'effect',
  });
  expect(messages.at(-1)).toBe('놓으면 이 효과 트랙으로 이동합니다.');
  lost.move(at(0));
  expect(messages.at(-1)).toBe('');
  lost.move(over(-3.5, { lane }));
  // Losing the pointer drops the carried target, so the end that follows leaves no step.
  lost.lose!();
  ends(lost, 0);

  const drag = holdRange(float, 'move');
  drag.move(over(-3.5, { lane }));
  ends(drag);
  expect([rangesOf('film')[0], rangesOf('t')]).toEqual([
    [],
    [
      [
        ['other', 6, 7],
        ['float', 7, 8],
      ],
    ],
  ]);
  // The landing place belongs to b, so the selection goes to that clip along with the effect.
  expect([session.selectedId, session.selectedEffectId]).toEqual(['b', 'float']);

  // The entrance is held at 0.1 to 1.1 s on t, where a begins at 1, and then at 1 to 2 s on the
  // audio track.
  for (const [delta, to] of [
    [-9.9, lane],
    [-9, { trackId: 's', laneId: 'lane0' }],
  ] as const) {
    const refused = holdRange({ trackId: 'film', laneId: 'lane1', id: 'in' }, 'move');
    expect(refused.move(over(delta, { lane: to })).landing?.blocked).toBe(true);
    expect(messages.at(-1)).toBe('이 트랙에는 효과를 넣을 빈 구간이나 클립이 없습니다.');
    ends(refused, 0);
  }
});

test('several go as far as all of them can', () => {
  addRange('film', 0, 'float', 11, 12);
  // Ids are unique only within a lane.
  addRange('film', 1, 'float', 11, 12);
  finishEdit();
  session.timePick = { clips: new Set(['a', 'c']), effects: new Set(['film/lane0/float']) };
  const drag = dragTogether(timeGroup(), layer('a').timing!);
  drag.move(at(1.4, { altKey: true }));
  expect(messages.at(-1)).toBe('3개를 함께 옮기는 중 · +1.40초');
  // The effect has the least room, 2 s up to the film's end at 14, while a could go 3 s before it
  // meets b. All three therefore move by 2, and the effect with the same id in the other lane
  // stays.
  drag.move(at(9, { altKey: true }));
  expect([spanOf('a'), spanOf('c'), rangesOf('film')]).toEqual([
    [3, 5],
    [6, 7],
    [[['float', 13, 14]], [['float', 11, 12]]],
  ]);
  ends(drag);
  expect(messages.at(-1)).toBe('3개를 함께 옮겼습니다.');
  const stuck = dragTogether(timeGroup(), layer('a').timing!);
  stuck.move(at(1, { altKey: true }));
  ends(stuck, 0);
  expect(messages.at(-1)).toBe('');

  // Also by a little, from where the playhead is.
  session.frame = 3 * 30;
  // Copied before the drag changes the layer. The playhead is on its start at 3 s, within reach of
  // 2.9, and must not hold it back.
  const held = { ...layer('a').timing! };
  dragTogether(timeGroup(held), held).move(at(-0.1));
  expect(spanOf('a')[0]).toBeCloseTo(2.9, 6);
  session.timePick = { clips: new Set(), effects: new Set() };
});

test.each([
  [3.18, 3 + 1 / 6],
  [1.52, 1.5],
])(
  'clips that overlap by up to half a frame, as after a change of the frame rate, still stop each other',
  (end, start) => {
    // A frame lasts 0.04 s here, and the clips overlap by about 0.013 and by 0.02 s. So small an
    // overlap must not let them slide through each other.
    openProject([clip('a', 0, end, { trackId: 't' }), clip('b', start, 5, { trackId: 't' })], { fps: 25 });
    finishEdit();
    const right = holdClip('a', 'move');
    right.move(at(1));
    ends(right, 0);
    expect(spanOf('a')).toEqual([0, end]);
    const left = holdClip('b', 'move');
    left.move(at(-2));
    ends(left);
    // Drawn left, b ends up at the end of a, so the overlap is gone and the drag counts as one
    // step.
    expect(spanOf('b')[0]).toBeCloseTo(end, 6);
  },
);
