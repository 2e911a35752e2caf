/** How clips name one another: whom they take over from, what they are a part of, whose outline they follow, which lamp lights them. */
import type { Effect } from '../records/effects.ts';
import type { Layer } from '../records/project.ts';

/** Points what a copied clip names at the copies; clips that weren't copied stay named. Changes the clip. */
export function followCopies(clip: Layer, copies: ReadonlyMap<string, string>): void {
  const { transitionIn, followContour, partOf } = clip;
  if (transitionIn) transitionIn.from = copies.get(transitionIn.from) ?? transitionIn.from;
  if (followContour) followContour.sourceId = copies.get(followContour.sourceId) ?? followContour.sourceId;
  const whole = partOf && copies.get(partOf.clip);
  if (whole) partOf.clip = whole;
  // A copy alone is a clip of its own.
  else delete clip.partOf;
  effectFollowsCopies(clip.effect, copies);
  for (const { effect } of clip.effects ?? []) effectFollowsCopies(effect, copies);
}

/** The same for the effect of a copied range on a lane. */
export function effectFollowsCopies(effect: Effect | undefined, copies: ReadonlyMap<string, string>): void {
  if (effect?.lightSource) effect.lightSource = copies.get(effect.lightSource) ?? effect.lightSource;
}
