/*
 * Cuts a sound, in some tests with its picture, down to parts given in seconds from its start, and
 * checks what is left of clips, effects and lanes. `project` builds a new document for each test,
 * because `keepParts` changes the one it gets; `timesOf` and `lanesOf` then read the result as
 * plain lists. Several tests share one pair of parts, which lies at 2 to 4 s and 6 to 7 s of the
 * project or, once packed, at 1 to 3 s and 3 to 4 s.
 */
import { expect, test } from 'vitest';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import { moveStateAt } from '../effects/motion/motion.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { keepParts } from './kept-parts.ts';

const range = (id: string, start: number, end: number | null): EffectSegment => ({
  id,
  clipId: 'sound',
  start,
  end,
  effect: presetEffect('duck'),
  enabled: true,
});

/** A sound from 1 s to 9 s, and the picture that it was split off from. */
function project(picture: Partial<VideoSettings> = {}, ranges: EffectSegment[] = []): Project {
  const clip = (id: string, src: string | undefined, video: Partial<VideoSettings> = {}): Layer =>
    testClip(id, {
      trackId: id,
      ...(src && { src }),
      timing: { start: 1, end: 9 },
      video: { duration: 8, start: 0, end: 8, loop: false, ...video },
    });
  return testProject([clip('picture', undefined, { muted: true, ...picture }), clip('sound', WAV)], {
    tracks: [
      { id: 'picture', name: 'picture' },
      {
        id: 'sound',
        name: 'sound',
        kind: 'audio',
        effectTracks: [{ id: 'lane', name: 'lane', effects: ranges }],
      },
    ],
  });
}

/**
 * First the time in the project, then the stretch of the media that plays, each as start and end
 * in seconds.
 */
const timesOf = (document: Project, track: string) =>
  document.layers
    .filter((clip) => clip.trackId === track)
    .map(({ timing, video }) => [timing!.start, timing!.end, video!.start, video!.end]);

const keep: [number, number][] = [
  [1, 3],
  [5, 6],
];

test('a sound and its picture are cut alike, in place or packed', () => {
  const apart = project();
  // One gap lies before the first part, one between the two and one after the last. Of 8 s, 2 + 1
  // are kept, so 5 are removed.
  expect(keepParts(apart, 'sound', keep, { partners: ['picture'] })).toEqual({ gaps: 3, removed: 5 });
  const inPlace = [
    [2, 4, 1, 3],
    [6, 7, 5, 6],
  ];
  expect([timesOf(apart, 'sound'), timesOf(apart, 'picture')]).toEqual([inPlace, inPlace]);
  savable(apart);

  const packed = project();
  keepParts(packed, 'sound', keep, { partners: ['picture'], pack: true });
  // Packing moves the parts 1 s and 3 s to the left, while their media times stay as they were in
  // place.
  const together = [
    [1, 3, 1, 3],
    [3, 4, 5, 6],
  ];
  expect([timesOf(packed, 'sound'), timesOf(packed, 'picture')]).toEqual([together, together]);
  savable(packed);
});

test('a clip that begins and ends between two frames goes on doing so, and is cut on frames', () => {
  const fps = 24;
  // At 24 frames per second these are frames 24.8 and 106.4, and the clip lasts 3.4 s.
  const [start, end] = [31 / 30, 133 / 30];
  const document = project();
  Object.assign(document, { fps });
  for (const clip of document.layers) clip.timing = { start, end };
  const parts: [number, number][] = [
    [0, 1],
    [2, 3.4],
  ];
  keepParts(document, 'sound', parts, { partners: ['picture'] });
  const times = timesOf(document, 'picture').flatMap(([first, last]) => [first! * fps, last! * fps]);
  // The outer edges coincide with the clip's own and keep their fractions. The inner ones are
  // rounded: 1 s into the clip is frame 48.8, which becomes 49, and 2 s is frame 72.8, which
  // becomes 73.
  expect(times.map((time) => time.toFixed(3))).toEqual(['24.800', '49.000', '73.000', '106.400']);
  savable(document);
});

test('a partner that can’t be cut leaves everything as it was', () => {
  const looped = project({ loop: true });
  // `keepParts` edits its argument, so only a deep copy taken beforehand can show that nothing
  // changed.
  const before = structuredClone(looped);
  expect(() => keepParts(looped, 'sound', keep, { partners: ['picture'] })).toThrow('반복을 끈 뒤');
  expect(looped).toEqual(before);
});

test('effects go with the parts they reach into', () => {
  const ranges = [range('across', 3, 6.5), range('silent', 4.2, 5.5), range('open', 6.2, null)];
  const document = project({}, [ranges[0]!]);
  const lanes = document.tracks![1]!.effectTracks!;
  // Both overlap `across` in time, so they need a lane of their own.
  lanes.push({ id: 'second', name: 'second', effects: ranges.slice(1) });
  keepParts(document, 'sound', keep, { pack: true });
  const second = document.layers.at(-1)!.id;
  const dealt = lanesOf(document).map((lane) =>
    lane.effects.map(({ id, clipId, start, end }) => [id.slice(0, 7), clipId, start, end]),
  );
  // `across` is split: 3 to 4 s moves by 1 s with the first part, 6 to 6.5 s by 3 s with the
  // second. `silent` lies wholly in the gap and vanishes. `open` gets an end, that of its part.
  expect(dealt).toEqual([
    [
      ['across', 'sound', 2, 3],
      ['across-', second, 3, 3.5],
    ],
    [['open--p', second, expect.closeTo(3.2), 4]],
  ]);
  savable(document);
});

test('the effects of a film that is a group with its sound follow its pictures', () => {
  const document = project();
  const group = testClip('film', { group: true, trackId: 'film', timing: { start: 1, end: 9 } } as never);
  const effects = [
    ['in', 1, 2, 'enter'],
    ['across', 2.5, 6.5, 'float'],
    ['silent', 4.5, 5.5, 'blur'],
    ['moved-in-silence', 4.5, 5.5, 'move'],
    ['out', 8, 9, 'exit'],
  ].map(([id, start, end, preset]) => ({ id, clipId: 'film', start, end, effect: { preset } }));
  document.tracks = [
    {
      id: 'film',
      name: 'film',
      effectTracks: effects.map((range) => ({ id: `${range.id}`, effects: [range] })),
    },
    ...document.tracks!.map((track) => ({ ...track, groupId: 'film' })),
  ] as never;
  // These two are all the members of the group, and both get cut: that is the condition for its
  // effects to follow the pictures.
  document.layers = [...document.layers.map((clip) => ({ ...clip, groupId: 'film' })), group];
  const film = savable(document);
  keepParts(film, 'sound', keep, { partners: ['picture'], pack: true });
  // Both ranges in the gap shrink to nothing at 3 s, where the second part begins. The blur is
  // dropped, but the move is kept for one frame, because its result outlasts it.
  expect(
    savable(film).tracks![0]!.effectTracks!.flatMap((lane) =>
      lane.effects.map(({ id, start, end }) => [id, start, end]),
    ),
  ).toEqual([
    ['in', 1, 2],
    ['across', 1.5, 3.5],
    ['moved-in-silence', 3, expect.closeTo(3 + 1 / 30)],
    ['out', 3, 4],
  ]);
  // At 2 s the film has not moved yet. From 3 s on it stands where the whole move would have taken
  // it, also after the one frame that is left of the range.
  const moves = [2, 3, 3.5].map((time) => {
    const lanes = film.tracks![0]!.effectTracks!.flatMap((lane) => lane.effects);
    return Math.round(moveStateAt(lanes, time * 30, film.durationInFrames, 30).x);
  });
  expect(moves).toEqual([0, 200, 200]);
});

/**
 * The sound's track is the second one. Tests further up can use this constant because their bodies
 * run after the module has been evaluated.
 */
const lanesOf = (document: Project) => document.tracks![1]!.effectTracks!;

test('pieces that are too many for their lane get more lanes', () => {
  const document = project({}, [range('all', 1, 9)]);
  // A part of 0.1 s is kept every 0.2 s, so the range over the whole clip falls into 40 pieces.
  const parts = Array.from({ length: 40 }, (_, at): [number, number] => [at / 5, at / 5 + 0.1]);
  keepParts(document, 'sound', parts);
  expect(lanesOf(document).map((lane) => lane.effects.length)).toEqual([16, 16, 8]);
  savable(document);
});
