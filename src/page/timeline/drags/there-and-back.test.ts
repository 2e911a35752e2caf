/*
 * Checks that an edit which is taken back by hand leaves the picture of a clip as it was. Each run
 * builds a random film around the clip 'a', keeps a savable copy of the state, and then does one
 * entry of `edits` and its reverse through the drags and commands that the session offers. Some
 * runs also hide a part of the clip behind a trimmed edge in the meantime. The copy and the final
 * state are then compared by the frames they give, and the test fails with the list of films that
 * differ.
 */
import { expect, test } from 'vitest';
import { clipSpan } from '#core/clips/time-span.ts';
import { foundWith, type RandomSource, savable } from '#core/document/testing.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '#core/edits/groups/group-levels.ts';
import { setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { KINDS, randomFilm } from '#core/edits/testing-motions.ts';
import { changedFrame } from '#core/frame/testing-film.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { splitAtPlayhead } from '../../session/commands/clip-commands.ts';
import { recordEdit, removeClips } from '../../session/commands/commands.ts';
import { changeLiveVideo } from '../../session/films-in-step.ts';
import { select } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { layer, openProject } from '../../session/testing.ts';
import { dragClip } from './clip-drag.ts';

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 100, SEED = 0 } = process.env;

/**
 * Does a whole drag in one step, from press to drop. Alt turns off snapping and the grid, so the
 * edge is asked to go by exactly `delta` seconds.
 */
function dragBy(edge: 'start' | 'end' | 'move', delta: number, id = 'a'): void {
  const drag = dragClip(id, edge)!;
  drag.move({ time: 0, delta, reach: 0, grid: 0, altKey: true, under: {} });
  drag.end();
}

/**
 * Read anew at each call, because the edits below measure from where the clip lies now.
 */
const span = () => clipSpan(layer('a'), 0);

/** How far an edge may go in. Entrances and exits move along, and need room for all of them. */
function reach(): { start: number; end: number } {
  const ranges = clipEffects(session.state, 'a').map(({ segment }) => segment);
  const isTied = ({ effect: { preset } }: EffectSegment) => preset === 'enter' || preset === 'exit';
  // The sum begins with one frame, so that the clip never shrinks to nothing. For a clip from 0 to
  // 4 at 30 fps with an entrance and an exit of 0.5 each, `tied` is about 1.033: the start may go
  // up to 2.967 and the end down to 1.033.
  const tied = ranges
    .filter(isTied)
    .reduce((sum, range) => sum + range.end! - range.start, 1 / session.state.fps);
  return { start: span().end - tied, end: span().start + tied };
}

/** Edges go to and fro on one side of where they were, and back there in the end. */
function dragEdges(random: RandomSource, to: (edge: 'start' | 'end', by: number) => number): void {
  const { fps } = session.state;
  const was = span();
  const edgesOfEffects = clipEffects(session.state, 'a').flatMap(({ segment }) => [
    segment.start,
    segment.end!,
  ]);
  for (let count = 1 + random.integer(3); count > 0; count--) {
    const edge = random.pick(['start', 'end'] as const);
    const time = to(edge, random.integer(2 * fps) / fps);
    // An effect that begins or ends just there would count as one over the whole clip.
    if (!edgesOfEffects.some((other) => Math.abs(other - time) < 0.5 / fps))
      dragBy(edge, time - span()[edge]);
  }
  // An edge that was not touched gets a distance of 0 here.
  for (const edge of ['start', 'end'] as const) dragBy(edge, was[edge] - span()[edge]);
  // Sums of fractions of a second are not exact, so the edges are compared to five digits. This
  // fails early if the clip itself did not come back, before any frames are compared.
  expect(span()).toEqual({ start: expect.closeTo(was.start, 5), end: expect.closeTo(was.end, 5) });
}

/**
 * Also compared with the test's name below, where this edit gets fewer kinds of effects and no
 * trimming around it.
 */
const PART = 'a part was cut off and drawn out again';

/** What people do and then take back by hand, not with Undo. */
const edits: Record<string, (random: RandomSource) => void> = {
  'its edges went in and out again'(random) {
    const was = span();
    // `reach` is asked at each step, since it depends on where the opposite edge is by then.
    dragEdges(random, (edge, by) =>
      edge === 'start' ? Math.min(was.start + by, reach().start) : Math.max(was.end - by, reach().end),
    );
  },
  'its edges went out and in again'(random) {
    const was = span();
    dragEdges(random, (edge, by) => (edge === 'start' ? Math.max(0, was.start - by) : was.end + by));
  },
  'it was moved and put back'(random) {
    const { start } = span();
    dragBy('move', random.integer(5));
    dragBy('move', start - span().start);
  },
  'it was slowed down and sped up again'() {
    const { video } = layer('a');
    if (!video) return;
    // Both speeds are worked out before the first change, so the second is the original one: 1
    // goes to 0.5 and back to 1.
    for (const speed of [video.speed / 2, video.speed]) {
      changeLiveVideo('a', { speed });
      recordEdit();
    }
  },
  'its group was slowed down and sped up again'() {
    createGroup(session.state, ['a'], { id: 'g', mayHoldOne: true });
    recordEdit();
    for (const speed of [0.5, 1]) {
      setGroupSpeed(session.state, 'g', speed);
      recordEdit();
    }
    dissolveGroup(session.state, 'g');
    recordEdit();
  },
  'it was slowed down and sped up again in a group that hid its edges'(random) {
    if (!layer('a').video) return;
    createGroup(session.state, ['a'], { id: 'g', mayHoldOne: true });
    recordEdit();
    const { speed } = layer('a').video!;
    // Two separate draws, in whole frames turned into seconds: how much the group hides at its
    // start and at its end.
    const [first, last] = [0, 0].map(() => random.integer(9) / session.state.fps);
    // These drags go to the group, not to the clip, which keeps its own edges while its speed
    // changes.
    dragBy('start', first!, 'g');
    dragBy('end', -last!, 'g');
    for (const next of [speed / 2, speed]) {
      changeLiveVideo('a', { speed: next });
      recordEdit();
    }
    dragBy('start', -first!, 'g');
    dragBy('end', last!, 'g');
    dissolveGroup(session.state, 'g');
    recordEdit();
  },
  'it left a turned group and came back'(random) {
    createGroup(session.state, ['a'], { id: 'g', mayHoldOne: true });
    recordEdit();
    // Kept for the way back. The group gets a new object below instead of changes to this one, so
    // the old values survive.
    const { placement } = layer('g');
    const effects = [
      ...clipEffects(session.state, 'a').map(({ segment }) => segment),
      ...(layer('a').trimmedEffects ?? []),
    ];
    // A larger group would bring a strong blur to its limit.
    const isBlurred = effects.some(({ effect }) => effect.preset === 'blur');
    const turned = {
      x: 20,
      y: -10,
      scale: random.pick(isBlurred ? [0.5, 0.8] : [0.5, 0.8, 1.2]),
      rotation: random.integer(360) - 180,
    };
    layer('g').placement = turned;
    recordEdit();
    // The clip leaves and comes back while the group is still turned, so the two moves have to
    // cancel each other out. Only then does the group get its old placement again.
    moveGroupMembers(session.state, ['a'], null);
    recordEdit();
    moveGroupMembers(session.state, ['a'], 'g');
    recordEdit();
    layer('g').placement = placement;
    recordEdit();
    dissolveGroup(session.state, 'g');
    recordEdit();
  },
  [PART](random) {
    const was = span();
    const { fps } = session.state;
    const ranges = clipEffects(session.state, 'a').map(({ segment }) => segment);
    // A cut from here to `last` passes through every effect, at least one frame from its ends.
    // Effects from 0 to 3 and from 1 to 4 at 30 fps allow cuts from about 1.033 to 2.967.
    const first = Math.max(...ranges.map(({ start }) => start + 1 / fps));
    const last = Math.min(...ranges.map(({ end }) => end! - 1 / fps));
    // No cut goes through all effects.
    if (first > last) return;
    const at = Math.max(first, Math.min(last, was.end - random.integer(2 * fps) / fps));
    session.frame = Math.round(at * fps);
    select('a');
    splitAtPlayhead();
    const [left, right] = ['a', session.selectedId!];
    // The selection is still on 'a', so there is no second part to remove.
    if (left === right) return;
    // Either part may stay. The left one has lost its end and the right one its start, and that
    // edge is drawn out again.
    const [kept, other, edge] = random.pick([
      [left, right, 'end'],
      [right, left, 'start'],
    ] as const);
    removeClips([other]);
    dragBy(edge, was[edge] - clipSpan(layer(kept), 0)[edge], kept);
  },
};

/** Meanwhile one edge hides a part of the clip, with the effects there. */
function whileTrimmed(random: RandomSource, edit: (random: RandomSource) => void): void {
  const edge = random.pick(['start', 'end'] as const);
  const was = span()[edge];
  const by = random.integer(2 * session.state.fps) / session.state.fps;
  const time = edge === 'start' ? Math.min(was + by, reach().start) : Math.max(was - by, reach().end);
  dragBy(edge, time - was);
  edit(random);
  // Measured from the present edge, as the edit in between may have shifted it slightly.
  dragBy(edge, was - span()[edge]);
}

test.each(Object.keys(edits))('a clip looks as before once %s', (name) => {
  // An entrance goes with the beginning that is cut off, and an exit with the end.
  const possible = name === PART ? KINDS.filter((kind) => kind !== 'enter' && kind !== 'exit') : KINDS;
  const found = foundWith(
    (random) => {
      const kinds = Array.from({ length: 1 + random.integer(3) }, () => random.pick(possible));
      const { layers, ...more } = randomFilm(random, kinds);
      openProject(layers, more);
      // Must come before the edit, which changes the live state.
      const before = savable(session.state);
      if (name === PART || random.chance(0.5)) edits[name]!(random);
      else whileTrimmed(random, edits[name]!);
      const change = changedFrame(before, savable(session.state), undefined, [], 1e-3);
      // Without a change the falsy value is passed on; otherwise the kinds of effects are put in
      // front, to tell which film failed.
      return change && `${kinds}: ${change}`;
    },
    { runs: Number(RUNS), seed: Number(SEED) },
  );
  expect(found).toEqual([]);
});
