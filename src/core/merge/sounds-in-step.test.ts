/*
 * Merges two edited copies of one small film with `mergeFilms` and checks when its clips begin.
 * Each copy is derived from the shared `base` by shifting, dropping or adding clips, so the sides
 * differ only in what a test names. Clips are found by id, whatever their order.
 */
import { expect, test } from 'vitest';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { timeRange } from '../clips/time-span.ts';
import type { Project } from '../records/project.ts';
import { mergeFilms } from './merge-documents.ts';

const NAMES = ['talk', 'sea', 'walk', 'end'];

/** Four films with their sounds, one after the other. */
const base = {
  layers: NAMES.flatMap((name, index) =>
    ['', '#audio'].map((sound) => ({
      id: name + sound,
      src: `${name}.mp4${sound}`,
      trackId: `main${sound}`,
      timing: timeRange(index * 4, index * 4 + 4),
      video: { start: 0, end: 4, speed: 1, duration: 60, loop: false },
    })),
  ),
};

/**
 * Only the place in the film changes, not which seconds of content play. Clips not listed stay the
 * same objects.
 */
const moved = (by: number, ids: readonly string[]) =>
  base.layers.map((clip) =>
    ids.includes(clip.id) ? { ...clip, timing: timeRange(clipStart(clip) + by, clipEnd(clip) + by) } : clip,
  );
/**
 * Two seconds of content at speed 1 fill 12 to 14, just the room made by moving `end` from 12 to
 * 14.
 */
const put = {
  ...base.layers[0]!,
  src: 'new.mp4',
  timing: timeRange(12, 14),
  video: { ...base.layers[0]!.video, end: 2 },
};
const added = [
  { ...put, id: 'new' },
  { ...put, id: 'new#audio', src: 'new.mp4#audio', trackId: 'main#audio' },
];

test('a film that is put in plays with its sound, though a picture before it was deleted alone, with its gap', () => {
  // Only pictures move: `walk` now begins at 4, while its sound stays at 8.
  const mine = moved(-4, ['walk', 'end']).filter(({ id }) => id !== 'sea');
  const theirs = [...moved(2, ['end', 'end#audio']), ...added];
  const { project } = mergeFilms<unknown>(base, { layers: mine }, { layers: theirs });
  const starts = new Map((project as Project).layers.map((clip) => [clip.id, clipStart(clip)]));
  expect(starts.get('new#audio')).toBe(starts.get('new'));
});

test('what follows a film stays in step with its sound where the person has worked on that, and the other side deletes it with its gap', () => {
  const mine = base.layers.map((clip) =>
    clip.id === 'sea' ? { ...clip, placement: { x: 60, y: 0, scale: 1 } } : clip,
  );
  const later = ['walk', 'end'].flatMap((name) => [name, `${name}#audio`]);
  // The prefix matches the sound's source too, so both clips of `sea` go.
  const theirs = moved(-4, later).filter(({ src }) => !src.startsWith('sea'));
  const { project } = mergeFilms<unknown>(base, { layers: mine }, { layers: theirs });
  const starts = (project as Project).layers.map((clip) => [clip.id, clipStart(clip)]);
  // Comparing all ids also demands that `sea` and its sound are still there, with `walk` back at
  // 8.
  expect(Object.fromEntries(starts)).toEqual(
    Object.fromEntries(base.layers.map((clip) => [clip.id, clipStart(clip)])),
  );
});
