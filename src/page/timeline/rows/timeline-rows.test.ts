import { beforeEach, describe, expect, test } from 'vitest';
import { MP4, WAV } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import type { Layer } from '#core/records/project.ts';
import type { View, ViewChild } from '../../kit/view.ts';
import { selectFrom } from '../../session/history/apply.ts';
import { commit } from '../../session/history/history.ts';
import { currentEntry } from '../../session/history/history-list.ts';
import { type InspectorHandle, panels, type TimelineHandle } from '../../session/panels.ts';
import { pickEffect, select, toggleMulti } from '../../session/selection.ts';
import { selectionSet } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject, track } from '../../session/testing.ts';
import { ensureTracks } from '../../session/track-upkeep.ts';
import { findClusters } from '../bars/clusters.ts';
import type { TimelineState } from '../timeline-state.ts';
import { toggleGroupOpen } from './group-rows.ts';
import { laneCoverage } from './lane-rows.ts';
import { expandedTracks, rememberExpandedTrack, setTrackOpen } from './open-lanes.ts';
import { timelineRows } from './timeline-rows.ts';

/** A timeline of 20 s at 50 pixels a second, on which everything is in view. */
function state(more: Partial<TimelineState> = {}): TimelineState {
  // Five fields share this one empty set. A test that needs members passes its own set in `more`;
  // adding to this one would pick clips and open tracks and groups at once.
  const none = new Set<string>();
  // Made anew at each call from `session.state` as it stands then, so edits to the project have to
  // come before the call.
  return {
    project: session.state,
    shown: session.state,
    seconds: 20,
    pixelsPerSecond: 50,
    selectedClip: null,
    selectedTrack: null,
    selectedLane: { trackId: null, id: null },
    selectedRange: null,
    pickedClips: none,
    openTracks: none,
    openGroups: none,
    tallGroups: none,
    builtGroups: none,
    compact: true,
    audioOnTop: false,
    collapsed: false,
    rowLimit: Number.POSITIVE_INFINITY,
    // With each row near the view its bars are made at once. The test about far rows replaces
    // this.
    isNear: () => true,
    near: { from: 0, to: 20 },
    focused: undefined,
    curves: null,
    sceneRow: undefined,
    ...more,
  };
}

/**
 * `typeof null` is 'object' too, hence the second check.
 */
const isView = (child: ViewChild): child is View => typeof child === 'object' && child !== null;
/**
 * A child left out by a condition is false, null or undefined and adds no text.
 */
const textOf = (child: ViewChild): string =>
  isView(child) ? child.children.map(textOf).join('') : child || '';
/**
 * Split into whole names, so that looking for `track-eye` doesn't match an element that merely has
 * a longer class containing it.
 */
const classesOf = ({ props }: View) => (props.class ?? '').split(' ');

/** The elements with a class, in the order of the page. */
function find(children: readonly ViewChild[], name: string): View[] {
  // The search goes on inside a match, so tracks within a group are found along with the track
  // that holds the group, and after it.
  return children
    .filter(isView)
    .flatMap((child) => [...(classesOf(child).includes(name) ? [child] : []), ...find(child.children, name)]);
}
const names = (given?: Partial<TimelineState>) => timelineRows(state(given)).map((row) => row.name);
const cells = (given?: Partial<TimelineState>) => timelineRows(state(given)).map((row) => row.track);
/**
 * Bars of clips and of clusters alike, from the tracks pane.
 */
const bars = (given?: Partial<TimelineState>) => find(cells(given), 'layer-range');

/**
 * `never` lets a partial record pass for a full one; the speed of 2 is what the label `2×` comes
 * from.
 */
const film = (id: string, start: number, end: number, more: Partial<Layer> = {}) =>
  clip(id, start, end, { src: MP4, video: { duration: 60, speed: 2 } as never, ...more });
const sound = (id: string, start: number, end: number) =>
  clip(id, start, end, { src: WAV, video: { duration: 60 } as never });

describe('sections', () => {
  beforeEach(() => {
    // Later in this list means further in front, so the media rows come out in reverse: `front`,
    // then `back`.
    openProject([clip('back', 0, 2), sound('music', 0, 4), clip('front', 1, 3)]);
  });
  // The first class is `timeline-section` itself; dropping it leaves the kind and the conditions
  // that hold, such as `audio dock`.
  const sections = (given?: Partial<TimelineState>) =>
    find(names(given), 'timeline-section').map((section) => [
      classesOf(section).slice(1).join(' '),
      find([section], 'timeline-group').map(({ props }) => props['data-track-id']),
    ]);

  test('sounds are docked below, and what is in front comes first', () => {
    expect(sections()).toEqual([
      ['media', ['front', 'back']],
      ['audio dock', ['music']],
    ]);
  });

  test('swapped, the media tracks are the ones that stay in view', () => {
    // Only the docked section takes the collapsed state, and with the sounds on top that is the
    // media section.
    expect(sections({ audioOnTop: true, collapsed: true })).toEqual([
      ['audio', ['music']],
      ['media dock collapsed', ['front', 'back']],
    ]);
    // A title is made for the docked section alone, so the first one found is the one that tells
    // which is docked.
    expect(textOf(find(names({ audioOnTop: true }), 'section-title')[0])).toBe('미디어');
  });

  test('a sound track that another one silences by its solo looks muted, its own switch on', () => {
    openProject([sound('a', 0, 2), sound('b', 0, 2)]);
    track('a').solo = true;
    // `b` was opened later and therefore stands first.
    const [b, a] = find(names(), 'timeline-group');
    expect([a, b].map((group) => classesOf(group!).includes('muted-track'))).toEqual([false, true]);
    // The button follows the track's own switch, not the solo: pressed means switched off, and `b`
    // was never switched off.
    expect(find([b!], 'track-eye')[0]!.props['aria-pressed']).toBe('false');
  });
});

describe('bars', () => {
  test('say when a clip shows, and how fast a film plays', () => {
    openProject([clip('a', 1, 2.5), film('b', 3, 6)]);
    expect(bars().map(textOf)).toEqual(['b · 2×', 'a · 1초 – 2.5초']);
    // On 20 s, a start at 1 is 5% and a length of 1.5 s is 7.5%.
    expect(bars()[1]!.props).toMatchObject({
      'data-layer-id': 'a',
      'data-range-id': 'display',
      style: { left: '5%', width: 'max(10px, 7.5%)' },
    });
  });

  test('reach no further than the timeline, and can always be hit', () => {
    openProject([clip('a', 19, 40), clip('b', 30, 40)]);
    // `b` starts after the end, so it is moved to 100% with no length, and the 10 pixels keep it
    // clickable. `a` is cut from 19–40 to 19–20, which is 5%.
    expect(bars().map(({ props }) => props.style)).toMatchObject([
      { left: '100%', width: 'max(10px, 0%)' },
      { left: '95%', width: 'max(10px, 5%)' },
    ]);
  });

  test('an entrance and an exit are tied to their clip by one edge', () => {
    openProject([clip('a', 0, 5)]);
    // Index 0 is the entrance and the one that is switched off, so the expected `off` list starts
    // with true.
    track('a').effectTracks = [
      {
        id: 'lane',
        name: 'lane',
        effects: (['enter', 'exit', 'float'] as const).map((preset, index) => ({
          id: preset,
          clipId: 'a',
          start: index,
          end: index + 1,
          effect: { preset } as never,
          enabled: index > 0,
        })),
      },
    ];
    const ranges = find(cells({ openTracks: new Set(['a']) }), 'effect-range');
    const edges = ranges.map((bar) => find([bar], 'time-handle').map(({ props }) => props['data-edge']));
    // An entrance can be dragged at its end, an exit at its start, and an effect in between at
    // both.
    expect(edges).toEqual([['end'], ['start'], ['start', 'end']]);
    expect(ranges.map((bar) => classesOf(bar).includes('off'))).toEqual([true, false, false]);
    expect(ranges[0]!.props).toMatchObject({ 'data-layer-id': 'a', 'data-effect-track-id': 'lane' });
  });

  test('are not made for a row that is far from the view', () => {
    openProject([clip('a', 0, 2), clip('b', 0, 2)]);
    const near = { isNear: (id: string) => id === 'a' };
    expect(bars(near).map(({ props }) => props['data-layer-id'])).toEqual(['a']);
    // The first row is `b`, the far one: it has a clip but no bar yet, so it is marked as waiting.
    expect(find(cells(near), 'timeline-group')[0]!.props['data-waiting']).toBe(true);

    const { effect } = layer('a');
    for (const id of ['a', 'b']) {
      const effects = [{ id: `${id}-fx`, clipId: id, start: 0, end: 1, effect, enabled: true }];
      track(id).effectTracks = [{ id: 'lane', name: 'lane', effects }];
    }
    const ranges = find(cells({ ...near, openTracks: new Set(['a', 'b']) }), 'effect-range');
    // Lanes of a far track leave out their bars as well, though both tracks are open.
    expect(ranges.map(({ props }) => props['data-range-id'])).toEqual(['a-fx']);
    // Ids of lanes are unique only within their track.
    const rows = names({ openTracks: new Set(['a', 'b']), selectedLane: { trackId: 'b', id: 'lane' } });
    // Both lanes are called `lane`; the track's id makes the one of `b`, which comes first, the
    // current one.
    expect(find(rows, 'effect-row').map((row) => classesOf(row).includes('current'))).toEqual([true, false]);
  });
});

describe('groups', () => {
  beforeEach(() => {
    openProject([clip('a', 4, 6), sound('s', 5, 7), clip('other', 0, 2)]);
    createGroup(session.state, ['a', 's'], { id: 'group', name: '그룹' });
    ensureTracks();
  });
  const memberRows = (given?: Partial<TimelineState>) =>
    find(names(given), 'group-child').map(({ props }) => props['data-track-id']);

  test('say what they hold, and give their members only once they have been open', () => {
    const bar = bars().find(({ props }) => props['data-layer-id'] === 'group')!;
    expect(textOf(bar)).toBe('그룹 · 트랙 2개 · 효과 0개');
    expect(textOf(find(cells(), 'group-clip-toggle')[0])).toBe('2·0');
    expect(memberRows()).toEqual([]);
    expect(memberRows({ openGroups: new Set(['group']) })).toEqual(['a', 's']);
    // Built but not open is the state of a group that was opened and closed again: its rows exist
    // and are hidden.
    const closed = { builtGroups: new Set(['group']) };
    expect(memberRows(closed)).toEqual(['a', 's']);
    expect(find(names(closed), 'group-members')[0]!.props.hidden).toBe(true);
  });

  test('members read their time on the clock of their group', () => {
    session.state.layers.find(({ id }) => id === 'group')!.groupSpeed = 2;
    const open = { openGroups: new Set(['group']) };
    const bar = bars(open).find(({ props }) => props['data-layer-id'] === 'a')!;
    // The group begins with `a` at 4. At speed 2 the two seconds up to 6 are four on the inner
    // clock, counted from 0.
    expect(textOf(bar)).toBe('a · 0초 – 4초');
  });

  test('the rows of all groups around the selected one stay tall', () => {
    const marked = find(names({ selectedTrack: 'a' }), 'member-selected');
    // The way up starts at the selected track but doesn't include it, so `a` is missing here.
    expect(marked.map(({ props }) => props['data-track-id'])).toEqual(['group']);
  });
});

describe('clips too narrow to hit', () => {
  /** Clips of 0.5 s, which are 25 pixels wide, with the given gaps in pixels before them. */
  const row = (gaps: readonly number[], make: typeof clip = clip) => {
    // Each start is the previous start plus 0.5 s and the gap. Gaps of 0, 3 and 5 pixels give
    // starts at 0, 0.56 and 1.16 s, so the last clip ends at 1.66.
    let at = 0;
    return gaps.map((gap, index) => {
      at += gap / 50 + (index ? 0.5 : 0);
      return make(`c${index}`, at, at + 0.5);
    });
  };
  const clusters = (clips: readonly Layer[], given?: Partial<TimelineState>) =>
    findClusters(clips, state(given)).map((cluster) => cluster.clips.map(({ id }) => id).join(' '));

  test('become one bar while they stand close together', () => {
    expect(clusters(row([0, 3, 5]))).toEqual(['c0 c1 c2']);
    // A gap of 5 pixels still joins and one of 6 splits, which leaves two pairs here.
    expect(clusters(row([0, 3, 6, 1]))).toEqual(['c0 c1', 'c2 c3']);
    // A clip left alone makes no cluster.
    expect(clusters(row([0, 6]))).toEqual([]);
    // At 100 pixels a second the clips are 50 pixels wide and can be hit one by one, although the
    // gap is only 2.
    expect(clusters(row([0, 1]), { pixelsPerSecond: 100 })).toEqual([]);
  });

  test('never a selected or picked one, and only one kind', () => {
    expect(clusters(row([0, 1, 1]), { selectedClip: 'c2' })).toEqual(['c0 c1']);
    // With two of three picked, one is left, which is too few.
    expect(clusters(row([0, 1, 1]), { pickedClips: new Set(['c0', 'c1']) })).toEqual([]);
    const [a, b, c] = row([0, 1, 1]);
    // The film in the middle separates the two images, so neither has a neighbour of its kind.
    expect(clusters([a!, film('b', b!.timing!.start, b!.timing!.end!), c!])).toEqual([]);
  });

  test('show what they are and when', () => {
    // Clusters form within a track, so the three clips are put on a common one.
    openProject(row([0, 3, 5]).map((part) => ({ ...part, trackId: 'row' })));
    const [bar] = bars();
    expect(textOf(bar)).toBe('이미지 3개 · 0초 – 1.66초');
    expect(bar!.props).toMatchObject({ disabled: true, 'data-members': 'c0 c1 c2' });
    expect(bar!.props['data-range-id']).toBeUndefined();
  });
});

test('a group that closes over the selected clip is selected in its place, so that Delete takes what is seen', () => {
  openProject(['a', 'b', 'c', 'd'].map((id) => clip(id, 0, 2)));
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  ensureTracks();
  toggleGroupOpen('g');
  select('a');
  toggleGroupOpen('g');
  expect([session.selectedId, session.selectedTrackId]).toEqual(['g', 'g']);
  select('c');
  toggleGroupOpen('g');
  for (const id of ['a', 'b', 'd']) toggleMulti(id);
  // The set keeps the order of picking, and the last one picked is the main selection.
  expect(selectionSet()).toEqual(['c', 'a', 'b', 'd']);
  const told: string[][] = [];
  // Records the selection at each sync, to show that closing the group tells the inspector once,
  // with the finished set.
  panels.inspector = { sync: () => void told.push(selectionSet()) } as InspectorHandle;
  toggleGroupOpen('g');
  // `a` and `b` went out of sight with the group, while `c` and `d` stay selected and `d` remains
  // the main one.
  expect([session.selectedId, told]).toEqual(['d', [['c', 'd']]]);
});

test('an effect whose lane closes is no longer selected, and opens it again when an undo selects it', () => {
  openProject([clip('a', 0, 2)]);
  const range = { id: 'float', clipId: 'a', start: 0, end: 1, effect: layer('a').effect, enabled: true };
  track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [range] }];
  // Only what this test needs of the timeline. `rememberExpanded` is the real function, since the
  // lane has to open through it again.
  panels.timeline = {
    rememberExpanded: rememberExpandedTrack,
    hidesSound: () => false,
    render() {},
  } as Partial<TimelineHandle> as TimelineHandle;
  pickEffect('float');
  // Puts the picked effect into the history entry that `selectFrom` reads below.
  commit();
  setTrackOpen('a', false);
  // Closing the lane drops the effect but keeps its clip selected.
  expect([session.selectedId, session.selectedEffectId]).toEqual(['a', null]);
  selectFrom(currentEntry()!);
  expect([session.selectedEffectId, expandedTracks().has('a')]).toEqual(['float', true]);
});

test('a lane shows where its track has no clip for an effect', () => {
  const at = (...spans: [number, number][]) => spans.map(([start, end], i) => clip(`c${i}`, start, end));
  const drawn = (clips: Layer[]) => {
    const { spans, gaps } = laneCoverage(clips, 10);
    return [spans.map(({ start, end }) => [start, end]), gaps.map(({ start, end }) => [start, end])];
  };
  // The clips are given out of order. 1–4 and 4–6 touch and merge into 1–6; what is left of the 10
  // s are the gaps.
  expect(drawn(at([4, 6], [1, 4], [8, 9]))).toEqual([
    [
      [1, 6],
      [8, 9],
    ],
    [
      [0, 1],
      [6, 8],
      [9, 10],
    ],
  ]);
  expect(drawn(at([0, 10]))).toEqual([[[0, 10]], []]);
  // Without clips the whole length is one gap.
  expect(drawn([])).toEqual([[], [[0, 10]]]);
});
