import { expect, test } from 'vitest';
import { clipSpan } from '#core/clips/time-span.ts';
import { foundWith, type RandomSource, savable } from '#core/document/testing.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { KINDS, randomFilm } from '#core/edits/testing-motions.ts';
import { changedFrame } from '#core/frame/testing-film.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { session } from '../../session/session.ts';
import { layer, openProject } from '../../session/testing.ts';
import { dragClip } from './clip-drag.ts';

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 100, SEED = 0 } = process.env;

function dragBy(edge: 'start' | 'end' | 'move', delta: number): void {
  const drag = dragClip('a', edge)!;
  drag.move({ time: 0, delta, reach: 0, grid: 0, altKey: true, under: {} });
  drag.end();
}

const span = () => clipSpan(layer('a'), 0);

/** How far an edge may go in so that each effect keeps a frame. Entrances and exits move along, and need room for all of them. */
function reach(): { start: number; end: number } {
  const { fps } = session.state;
  const ranges = clipEffects(session.state, 'a').map(({ segment }) => segment);
  const isTied = ({ effect: { preset } }: EffectSegment) => preset === 'enter' || preset === 'exit';
  const tied = ranges.filter(isTied).reduce((sum, range) => sum + range.end! - range.start, 1 / fps);
  const others = ranges.filter((range) => !isTied(range));
  return {
    start: Math.min(span().end - tied, ...others.map(({ end }) => end! - 1 / fps)),
    end: Math.max(span().start + tied, ...others.map(({ start }) => start + 1 / fps)),
  };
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
  for (const edge of ['start', 'end'] as const) dragBy(edge, was[edge] - span()[edge]);
  expect(span()).toEqual({ start: expect.closeTo(was.start, 5), end: expect.closeTo(was.end, 5) });
}

/** What people do and then take back by hand, not with Undo. */
const edits: Record<string, (random: RandomSource) => void> = {
  'edges are drawn in'(random) {
    const was = span();
    dragEdges(random, (edge, by) =>
      edge === 'start' ? Math.min(was.start + by, reach().start) : Math.max(was.end - by, reach().end),
    );
  },
  'edges are drawn out'(random) {
    const was = span();
    dragEdges(random, (edge, by) => (edge === 'start' ? Math.max(0, was.start - by) : was.end + by));
  },
};

test.each(Object.keys(edits))('a clip whose %s there and back looks as before', (name) => {
  const found = foundWith(
    (random) => {
      const kinds = Array.from({ length: 1 + random.integer(3) }, () => random.pick(KINDS));
      const { layers, ...more } = randomFilm(random, kinds);
      openProject(layers, more);
      const before = savable(session.state);
      edits[name]!(random);
      const change = changedFrame(before, savable(session.state));
      return change && `${kinds}: ${change}`;
    },
    { runs: Number(RUNS), seed: Number(SEED) },
  );
  expect(found).toEqual([]);
});
