/**
 * For tests of everything that edits documents. Pass each result of an operation through `savable`: it must
 * be a document that can be saved, read again and saved with the same bytes. `testProject` and `testClip`
 * make small documents, `randomSource` repeatable random ones.
 */

import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { normalizeProject } from './project.ts';

export const PNG = 'data:image/png;base64,AAAA';
export const MP4 = 'data:video/mp4;base64,AAAA';
export const WAV = 'data:audio/wav;base64,AAAA';

/** The document as it is saved. Throws when it can't be saved, or changes when it is read and saved again. */
export function savable(project: Project): Project {
  const saved = normalizeProject(project);
  const bytes = JSON.stringify(saved);
  expectBytes('Normalising twice', () => normalizeProject(saved), bytes);
  expectBytes('Reading the saved document', () => normalizeProject(JSON.parse(bytes)), bytes);
  return saved;
}

function expectBytes(step: string, make: () => unknown, expected: string): void {
  let bytes: string;
  try {
    bytes = JSON.stringify(make());
  } catch (error) {
    throw new Error(`${step} failed: ${(error as Error).message}`);
  }
  if (bytes === expected) return;
  let at = 0;
  while (bytes[at] === expected[at]) at++;
  const around = (text: string) => text.slice(Math.max(0, at - 120), at + 80);
  throw new Error(`${step} changed the document:\n${around(expected)}\n${around(bytes)}`);
}

/** A picture clip; `video` makes it a video clip, whose source lasts 60 s. */
export function testClip(
  id: string,
  fields: Partial<Omit<Layer, 'video'>> & { video?: Partial<VideoSettings> } = {},
): Layer {
  const { video, ...rest } = fields;
  const src = video ? MP4 : PNG;
  return { id, src, ...rest, ...(video && { video: { duration: 60, ...video } }) } as Layer;
}

/** A complete document of 10 s at 30 fps. */
export function testProject(layers: Layer[], fields: Partial<Project> = {}): Project {
  return savable({ durationInFrames: 300, layers, ...fields } as Project);
}

export interface RandomSource {
  /** From 0 to 1, without 1. */
  next(): number;
  /** A whole number from 0 to `count`, without `count`; 0 when there is none. */
  integer(count: number): number;
  chance(probability: number): boolean;
  pick<T>(list: readonly T[]): T;
  /** A new id with every call. */
  id(kind: string): string;
}

/** Random numbers that are the same in every run, so that a failure can be repeated. */
export function randomSource(seed: number): RandomSource {
  let state = seed;
  let ids = 0;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const integer = (count: number) => Math.floor(next() * count);
  return {
    next,
    integer,
    chance: (probability) => next() < probability,
    pick: (list) => list[integer(list.length)]!,
    id: (kind) => `${kind}-${++ids}`,
  };
}

/** What `find` says of random choices, each with the seed that repeats them. */
export const foundWith = (
  find: (random: RandomSource) => string | undefined,
  { runs, seed: first }: { runs: number; seed: number },
): string[] =>
  Array.from({ length: runs }, (_, index) => first + index).flatMap((seed) => {
    const found = find(randomSource(seed));
    return found ? `seed ${seed}: ${found}` : [];
  });
