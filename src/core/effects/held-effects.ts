import type { EffectSegment } from '../records/effects.ts';
import type { Layer } from '../records/project.ts';

/** The effects that a clip itself holds, also those that a trim has hidden. */
export const heldEffects = ({
  effects,
  trimmedEffects,
}: Pick<Layer, 'effects' | 'trimmedEffects'>): EffectSegment[] => [
  ...(effects ?? []),
  ...(trimmedEffects ?? []),
];
