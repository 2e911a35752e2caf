/** For tests: what an edit at random acts on. */
import { projectSeconds } from '../clips/time-span.ts';
import type { RandomSource } from '../document/testing.ts';
import type { Layer, Project } from '../records/project.ts';

/** Changes the project, or throws the reason why it can't. */
export type Edit = (project: Project, random: RandomSource) => void;

/** Nothing to edit: an ordinary refusal. */
export function need<T>(value: T | undefined | null): T {
  if (value === undefined || value === null) throw new Error('Nothing to edit');
  return value;
}

export function anyClip(
  { layers }: Project,
  random: RandomSource,
  fits: (clip: Layer) => unknown = () => true,
): Layer {
  return need(random.pick(layers.filter(fits)));
}

export function someIds({ layers }: Project, random: RandomSource): string[] {
  const share = random.next() * 0.4;
  return layers.filter(() => random.chance(share)).map((clip) => clip.id);
}

/** Mostly on a frame, as the editor gives them; agents may give any. */
export function anyTime(project: Project, random: RandomSource): number {
  const time = random.next() * projectSeconds(project);
  return random.chance(0.9) ? Math.round(time * project.fps) / project.fps : time;
}

export function anyLength(random: RandomSource): number {
  return (1 + random.integer(150)) / 30;
}

export const rectangle = (random: RandomSource) => ({
  x: random.integer(400) - 100,
  y: random.integer(400) - 100,
  width: 20 + random.integer(1200),
  height: 20 + random.integer(700),
});
