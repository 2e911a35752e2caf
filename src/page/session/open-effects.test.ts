/*
 * Checks that effect ranges keep up with their clips when these are trimmed, drawn out, slowed,
 * moved, cut, grouped, undone or saved and opened again. The tests put a range on a lane, change
 * the clip's timing or run a command, then settle the result with `commit` or `reconcileEffects`
 * and read the ranges back through `clipEffects`. The rules they hold: a range over its whole clip
 * grows with it, a range over a part keeps its own length, and a range that a trim has cut or
 * hidden returns when there is room for it again.
 */
import { expect, test } from 'vitest';
import { moveVideoClip } from '#core/clips/clips.ts';
import { normalizeVideo } from '#core/clips/playback.ts';
import { savable, WAV } from '#core/document/testing.ts';
import { trimVideoClip } from '#core/edits/clip-cuts.ts';
import { clipEffects, type PlacedEffect } from '#core/edits/effect-placement.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { moveClipToTrack } from '#core/edits/move-to-track.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import type { Effect, EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { addEffectToClip } from './commands/add-effect.ts';
import { resetClip, splitAtPlayhead } from './commands/clip-commands.ts';
import { deleteLane } from './commands/tracks.ts';
import { changeLiveGroupSpeed, changeLiveVideo } from './films-in-step.ts';
import { commit, stepHistory } from './history/history.ts';
import { selectClip } from './selection.ts';
import { session } from './session.ts';
import { clip, layer, openProject, track } from './testing.ts';
import { reconcileEffects } from './track-upkeep.ts';

test.each<PresetId>(['duck', 'blur'])(
  'a %s without an end lasts as long as its clip, until it gets one',
  (preset) => {
    // The null end means "as long as the clip". The live state gets a number for it, and
    // `withOpenEnds` turns that into null again for storing.
    const range = { id: 'fx', clipId: 'a', start: 1, end: null, effect: { preset }, enabled: true } as never;
    openProject([clip('a', 1, 5)], {
      tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects: [range] }] }],
    });
    // Looked up anew on each call, so that no range from before an edit is read.
    const live = () => track('a').effectTracks![0]!.effects[0]!;
    const stored = () => withOpenEnds(session.state).tracks![0]!.effectTracks![0]!.effects[0]!;
    const trim = (end: number) => {
      layer('a').timing!.end = end;
      reconcileEffects();
      commit();
      return [live().end, stored().end];
    };
    expect([live().end, stored().end]).toEqual([5, null]);
    expect(trim(8)).toEqual([8, null]);
    expect(trim(3)).toEqual([3, null]);
    expect(trim(9)).toEqual([9, null]);
    // An end of 6 inside a clip that lasts until 9 is the range's own. It is stored as a number
    // from then on and no longer follows the clip.
    live().end = 6;
    reconcileEffects();
    expect([live().end, stored().end]).toEqual([6, 6]);
    expect(trim(7)).toEqual([6, 6]);
  },
);

test('a sound that is drawn out keeps the effects of all of it, also on another track', () => {
  openProject([clip('song', 0, 5, { src: WAV, video: normalizeVideo({ duration: 20 }) })]);
  addEffectToClip(layer('song'), 'duck', 2);
  const last = () => {
    reconcileEffects();
    return clipEffects(session.state, 'song').map(({ segment }) => segment.end);
  };
  layer('song').timing!.end = 9;
  expect(last()).toEqual([9]);
  // The link to the clip's end has to survive the change of track: drawing the sound out to 12
  // afterwards still takes the effect along.
  moveClipToTrack(session.state, 'song');
  reconcileEffects();
  layer('song').timing!.end = 12;
  expect(last()).toEqual([12]);
});

test('an effect over a part of a sound is there again once the sound is as long as before', () => {
  openProject([clip('song', 0, 5, { src: WAV, video: normalizeVideo({ duration: 20 }) })]);
  const duck = { id: 'fx', clipId: 'song', start: 2, end: 4, effect: { preset: 'duck' }, enabled: true };
  track('song').effectTracks = [{ id: 'lane', name: 'lane', effects: [duck as EffectSegment] }];
  commit();
  // The steps build on each other: at 3 the range is cut to 3, and at 5 it ends at 4 again, not at
  // the clip's end.
  const ends = [3, 5].map((end) => {
    layer('song').timing!.end = end;
    commit();
    return clipEffects(session.state, 'song')[0]!.segment.end;
  });
  expect(ends).toEqual([3, 4]);
});

const keys = [{ time: 0, value: 1, curve: 'linear' as const }];
const pinned = {
  preset: 'pin',
  pins: [{ id: 'p', u: 0, v: 0, dx: 0, dy: 0, locked: false, keys: [{ t: 1, dx: 1, dy: 0 }] }],
} as unknown as Effect;
/**
 * Seconds 2 to 6 of the film, as long as the clip from 2 to 6 that shows them.
 */
const film = { video: normalizeVideo({ start: 2, end: 6, duration: 20 }) };

// Each case gives the clip's extra fields, a patch for the range and the expected start and end. A
// zoom over the whole clip stretches to 0 and 8. A range over half stays, and so do keys and pins
// that belong to certain pictures, since stretching would shift them against what they follow.
test.each<[string, Partial<Layer>, Partial<EffectSegment>, [number, number]]>([
  ['a zoom over a whole photo', {}, {}, [0, 8]],
  ['a zoom over a whole film', film, {}, [0, 8]],
  ['a zoom that stands still', {}, { motion: { before: 1, after: 1, until: 0.1 } }, [0, 8]],
  ['a zoom over half of a photo', {}, { end: 4 }, [2, 4]],
  [
    'keys for the pictures of a film',
    film,
    { effect: { preset: 'zoom', animation: { zoom: keys } } as Effect },
    [2, 6],
  ],
  ['pins that follow the pictures of a film', film, { effect: pinned }, [2, 6]],
  ['pins that follow what a group shows', { group: true }, { effect: pinned }, [2, 6]],
])('a clip that is drawn out on both sides: %s', (_, more, patch, expected) => {
  const range = {
    id: 'fx',
    clipId: 'a',
    start: 2,
    end: 6,
    effect: { preset: 'zoom' },
    enabled: true,
    ...patch,
  };
  const lane = { id: 'lane', name: 'lane', effects: [range as EffectSegment] };
  openProject([clip('a', 2, 6, more)], { tracks: [{ id: 'a', name: 'a', effectTracks: [lane] }] });
  // First the end moves, then the beginning, so that each reconciling sees one changed edge, and
  // the second has to start from the range that the first has stretched.
  for (const timing of [
    { start: 2, end: 8 },
    { start: 0, end: 8 },
  ]) {
    layer('a').timing = timing;
    reconcileEffects();
  }
  const { start, end } = clipEffects(session.state, 'a')[0]!.segment;
  expect([start, end]).toEqual(expected);
});

// Half speed turns 4 s of film into 8, so the range 2–6 becomes 2–10 and its first half 2–4
// becomes 2–6. A film end of 8 gives 6 s, thus 2–8; a film start of 1 gives 5 s, thus 2–7.
test.each([
  ['at half its speed, all of it', { speed: 0.5 }, [2, 6], [2, 10]],
  ['at half its speed, its first half', { speed: 0.5 }, [2, 4], [2, 6]],
  ['to a later end, all of it', { end: 8 }, [2, 6], [2, 8]],
  ['from an earlier beginning, all of it', { start: 1 }, [2, 6], [2, 7]],
])('a film that plays %s keeps its effect', (_, patch, [start, end], expected) => {
  openProject([clip('a', 2, 6, { video: { ...film.video, loop: false } })], {
    tracks: [{ id: 'a', name: 'a' }],
  });
  const range = { id: 'fx', clipId: 'a', start, end, effect: { preset: 'zoom' }, enabled: true };
  track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [range as EffectSegment] }];
  commit();
  changeLiveVideo('a', patch);
  commit();
  const [placed] = clipEffects(session.state, 'a');
  expect([placed!.segment.start, placed!.segment.end]).toEqual(expected);
});

test('an effect is where it was once its film begins half a frame later, and again as before', () => {
  openProject([clip('a', 2, 6, film)], { tracks: [{ id: 'a', name: 'a' }] });
  const range = { id: 'fx', clipId: 'a', start: 3, end: 5, effect: { preset: 'zoom' }, enabled: true };
  track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [range as EffectSegment] }];
  commit();
  // At 30 frames a second the remaining 3.95 s are 118.5 frames, which no whole number of frames
  // matches. Going there and back twice would add up any rounding error in the range.
  for (const start of [2.05, 2, 2.05, 2]) {
    changeLiveVideo('a', { start, loop: false });
    commit();
  }
  const { start, end } = clipEffects(session.state, 'a')[0]!.segment;
  expect([start, end]).toEqual([3, 5]);
});

// Each case gives the range's end, the clip's lengths in turn and the range's end after each. In
// the last case the first cut falls exactly on the range's end at 3; the range must not pass for
// one over the whole clip then, so a length of 5 still gives 3.
test.each([
  ['all of a photo', 5, [2, 5, 7, 5], [2, 5, 7, 5]],
  ['its first seconds', 3, [2, 5, 7, 5], [2, 3, 3, 3]],
  ['its first seconds, where it is cut just behind them,', 3, [3, 5, 2, 3, 7], [3, 3, 2, 3, 3]],
])(
  'an effect over %s does so again, with its whole way, once that is as long as before, or longer, and opened anew each time',
  (_, until, lengths, expected) => {
    openProject([clip('a', 0, 5)], { tracks: [{ id: 'a', name: 'a' }] });
    const range = { id: 'fx', clipId: 'a', start: 0, end: until, effect: { preset: 'zoom' }, enabled: true };
    track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [range as EffectSegment] }];
    commit();
    const segment = () => clipEffects(session.state, 'a')[0]!.segment;
    // Every length is followed by a change of track and by saving and opening, so what a shorter
    // clip has cut off must outlast both before the next length asks for it.
    const ends = lengths.map((end) => {
      layer('a').timing!.end = end;
      commit();
      moveClipToTrack(session.state, 'a');
      commit();
      const { layers, tracks } = savable(session.state);
      openProject(layers, { tracks: withOpenEnds({ layers, tracks }).tracks! });
      return segment().end;
    });
    expect(ends).toEqual(expected);
    // No leftover of the cut may remain, or the zoom would run through a part of its way instead
    // of all of it.
    expect(segment().motion).toBeUndefined();
  },
);

// Each case gives an edit made while the effect is hidden, the clip to draw out, its new end and
// the expected range. At twice the speed the range's 3 to 4 s into the clip become 1.5 to 2, thus
// 3.5–4. The case that opens the project anew passes on the saved layers alone, so the hidden
// effect has to travel with the clip.
test.each<[string, () => void, string, number, [number, number]]>([
  ['in the next drag', () => undefined, 'a', 6, [5, 6]],
  ['at twice its speed', () => changeLiveVideo('a', { speed: 2 }), 'a', 4, [3.5, 4]],
  ['at its new place', () => Object.assign(layer('a'), moveVideoClip(layer('a'), 7)), 'a', 11, [10, 11]],
  ['on another track', () => void moveClipToTrack(session.state, 'a'), 'a', 6, [5, 6]],
  ['once it was opened anew', () => void openProject(savable(session.state).layers), 'a', 6, [5, 6]],
  [
    'from where it was cut',
    () => {
      selectClip(layer('a'));
      // Frame 90 is second 3, inside the clip, which lasts from 2 to 4 after the trim.
      session.frame = 90;
      splitAtPlayhead();
    },
    '',
    6,
    [5, 6],
  ],
])('an effect behind a trimmed film is there when that is drawn out %s', (_, edit, part, end, expected) => {
  openProject([clip('a', 2, 6, { video: { ...film.video, loop: false } })], {
    tracks: [{ id: 'a', name: 'a' }],
  });
  const range = { id: 'fx', clipId: 'a', start: 5, end: 6, effect: { preset: 'blur' }, enabled: true };
  track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [range as EffectSegment] }];
  commit();
  const trim = (id: string, time: number) => {
    Object.assign(layer(id), trimVideoClip(layer(id), 'end', time, 30));
    commit();
    return clipEffects(session.state, id).map(({ segment }) => [segment.start, segment.end]);
  };
  // The blur from 5 to 6 lies wholly behind the new end, so the clip has no effect left to list.
  expect(trim('a', 4)).toEqual([]);
  edit();
  commit();
  // The piece that a cut makes gets its id during the edit, so it is found as the last layer.
  expect(trim(part || session.state.layers.at(-1)!.id, end)).toEqual([expected]);
});

/** A clip from 2 to 6 s with a blur in its last second, which a trim has hidden. */
function trimmed(more: Partial<Layer> = {}) {
  const range = { id: 'fx', clipId: 'a', start: 5, end: 6, effect: { preset: 'blur' }, enabled: true };
  // The blur sits in the second lane and the first one stays empty, so that tests can delete or
  // switch off either and see which one the hidden effect belongs to.
  const lanes = ['lane', 'other'].map((id) => ({ id, name: id, effects: [] as EffectSegment[] }));
  lanes[1]!.effects.push(range as EffectSegment);
  openProject([clip('a', 2, 6, more)], { tracks: [{ id: 'a', name: 'a', effectTracks: lanes }] });
  commit();
  return drawn(4);
}
function drawn(end: number): readonly PlacedEffect[] {
  layer('a').timing!.end = end;
  commit();
  return clipEffects(session.state, 'a');
}

test.each<[string, Partial<Layer>]>([
  ['photo', {}],
  ['still of a film', { video: normalizeVideo({ duration: 20, freeze: 3 }) }],
])('an effect behind a trimmed %s comes back as late and long as its slower group makes it', (_, more) => {
  expect(trimmed(more)).toEqual([]);
  createGroup(session.state, ['a'], { id: 'g', mayHoldOne: true });
  commit();
  // The trimmed clip's 2 s last 4 at half speed, thus 2–6. The hidden blur began 3 s into the clip
  // and lasted 1 s; now it begins 6 s in and lasts 2, thus 8–10.
  changeLiveGroupSpeed('g', 0.5);
  commit();
  expect(layer('a').timing).toEqual({ start: 2, end: 6 });
  expect(drawn(10).map(({ segment }) => [segment.start, segment.end])).toEqual([[8, 10]]);
});

test('an effect that is drawn out and changed has its old settings again after Undo', async () => {
  trimmed();
  drawn(6)[0]!.segment.effect.blurTo = 30;
  commit();
  // Two steps back undo the new blur and the drawing out, which leaves the trimmed clip with its
  // effect hidden.
  stepHistory(-1);
  stepHistory(-1);
  // The steps aren't awaited, so the test waits for the index before it draws the clip out again.
  await expect.poll(() => session.historyIndex).toBe(1);
  // What is kept for a hidden effect must not share its settings with the range on the lane, or
  // the 30 would come back here.
  expect(drawn(6)[0]!.segment.effect.blurTo).not.toBe(30);
});

test('an effect behind a trimmed clip goes with its lane, and with all others when the clip is reset', () => {
  trimmed();
  // Deleting the empty lane leaves the hidden effect alone. The second deletion meets the lane
  // that it came from, now the first in the list, and takes it along.
  deleteLane(track('a'), track('a').effectTracks![0]!);
  expect(drawn(6)).toHaveLength(1);
  drawn(4);
  deleteLane(track('a'), track('a').effectTracks![0]!);
  expect(drawn(6)).toEqual([]);
  trimmed();
  selectClip(layer('a'));
  resetClip();
  expect(drawn(8)).toEqual([]);
});

test('an effect of a switched-off lane stays off when its clip is drawn out on another track', () => {
  trimmed();
  // Switched off while the effect is hidden, so the state that the lane had at the trim isn't
  // enough: the new lane has to take over the later one.
  track('a').effectTracks![1]!.visible = false;
  moveClipToTrack(session.state, 'a');
  commit();
  expect(drawn(6).map(({ lane }) => lane.visible)).toEqual([false]);
});
