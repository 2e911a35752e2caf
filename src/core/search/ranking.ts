/** Comparing vectors. All have 256 components and length 1, so that their product tells how near they are in meaning. */
import { DIMENSIONS } from '../formats/vectors.ts';

export type Vector = Float32Array;

/** The leading components of a model's vector, which are an embedding of their own, scaled to length 1. */
export function normalize(vector: ArrayLike<number>): Vector {
  const kept = Float32Array.from({ length: DIMENSIONS }, (_, index) => vector[index]!);
  const length = Math.hypot(...kept);
  return length ? kept.map((component) => component / length) : kept;
}

export function dot(a: Vector, b: Vector): number {
  let sum = 0;
  for (let index = 0; index < a.length; index++) sum += a[index]! * b[index]!;
  return sum;
}

export interface RankedEntry<Moment> {
  id: string;
  vectors: readonly (Moment & { vector: Vector })[];
}

/** Each entry by the best of its vectors, the best entry first. What has no vectors is left out. */
export function rankEntries<Moment extends { time: number | null }>(
  query: Vector,
  entries: readonly RankedEntry<Moment>[],
  { limit = Number.POSITIVE_INFINITY }: { limit?: number | undefined } = {},
): { id: string; score: number; best: Moment }[] {
  const ranked = entries.flatMap(({ id, vectors }) => {
    let score = Number.NEGATIVE_INFINITY;
    let best: Moment | null = null;
    for (const moment of vectors) {
      const near = dot(query, moment.vector);
      if (near > score) [score, best] = [near, moment];
    }
    return best ? [{ id, score, best }] : [];
  });
  return ranked.sort(byScore).slice(0, limit);
}

export const byScore = (a: { id: string; score: number }, b: { id: string; score: number }): number =>
  b.score - a.score || a.id.localeCompare(b.id);
