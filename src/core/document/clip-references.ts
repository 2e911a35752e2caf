/** How clips name one another: whom they take over from, what they are a part of, whose outline they follow, which lamp lights them. */
import { heldEffects } from '../effects/held-effects.ts';
import type { Effect } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';

type Names = ReadonlyMap<string, string>;

/** Points what a copied clip names at the copies; clips that weren't copied stay named. Changes the clip. */
export function followCopies(clip: Layer, copies: Names): void {
  const { partOf } = clip;
  pointAt(clip, copies);
  const whole = partOf && copies.get(partOf.clip);
  if (whole) partOf.clip = whole;
  // A copy alone is a clip of its own.
  else delete clip.partOf;
}

function pointAt(clip: Layer, copies: Names): void {
  const { transitionIn, followContour } = clip;
  if (transitionIn) transitionIn.from = copies.get(transitionIn.from) ?? transitionIn.from;
  if (followContour) followContour.sourceId = copies.get(followContour.sourceId) ?? followContour.sourceId;
  effectFollowsCopies(clip.effect, copies);
  for (const { effect } of heldEffects(clip)) effectFollowsCopies(effect, copies);
}

/** The same for the effect of a copied range on a lane. */
export function effectFollowsCopies(effect: Effect | undefined, copies: Names): void {
  if (effect?.lightSource) effect.lightSource = copies.get(effect.lightSource) ?? effect.lightSource;
}

/** Clips that were cut out are there again as their copies: what went on naming them, as a light does its lamp, gets them back. */
export function followReturned({ layers, tracks = [] }: Project, copies: Names): void {
  const present = new Set(layers.map(({ id }) => id));
  const returned = new Map([...copies].filter(([id]) => !present.has(id)));
  if (!returned.size) return;
  for (const clip of layers) pointAt(clip, returned);
  for (const { effect } of tracks
    .flatMap((track) => track.effectTracks ?? [])
    .flatMap((lane) => lane.effects))
    effectFollowsCopies(effect, returned);
}
