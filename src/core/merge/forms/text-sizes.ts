/**
 * A text's scale counts from the size of its picture, which follows from its words and its look. So the scale changes with these, though
 * nobody wants the letters larger or smaller.
 */
import { canvasConfig } from '../../clips/canvas.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { redrawnPlacement } from '../../graphics/text/text-placement.ts';
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { byId, type Sides } from '../sides.ts';

/** A text of one side as it was drawn there, and with the scale that it has for the picture from before. */
interface Drawn {
  own: Layer;
  held: Layer;
}

/** What both sides have drawn anew, by the texts' ids. */
export type DrawnTexts = ReadonlyMap<string, readonly Drawn[]>;

const SAME_SCALE = 1e-6;

/** Gives the texts of all copies the scales that belong to the pictures of the base. */
export function holdTextSizes([base, ...others]: Sides): DrawnTexts {
  const before = byId(base.layers.filter(({ text, dimensions }) => text && dimensions));
  const drawn = new Map<string, Drawn[]>();
  for (const side of others) {
    const isRedrawn = ({ id, text, dimensions }: Layer) =>
      text && dimensions && before.has(id) && !projectEqual(before.get(id)!.dimensions, dimensions);
    if (!side.layers.some(isRedrawn)) continue;
    side.layers = side.layers.map((clip) => {
      if (!isRedrawn(clip)) return clip;
      const old = before.get(clip.id)!;
      const { dimensions } = old;
      const placement = redrawnPlacement(clip, dimensions, canvasConfig(side))!;
      const isAsLarge = Math.abs((placement?.scale ?? 1) - (old.placement?.scale ?? 1)) < SAME_SCALE;
      const held = {
        ...clip,
        dimensions,
        placement: isAsLarge && placement ? { ...placement, scale: old.placement.scale } : placement,
      };
      drawn.set(clip.id, [...(drawn.get(clip.id) ?? []), { own: clip, held }]);
      return held;
    });
  }
  return drawn;
}

/** Gives each text the size of its picture where one side has drawn the same. Any other is drawn when the project opens. */
export function giveTextSizes(project: Project, drawn: DrawnTexts, conflicts: readonly Conflict[]): void {
  if (!drawn.size) return;
  const canvas = canvasConfig(project);
  project.layers = project.layers.map((clip) => {
    const same = drawn.get(clip.id)?.find(({ own }) => projectEqual(own.text, clip.text));
    if (!same) return clip;
    const { dimensions, placement } = same.own;
    const sized = (scale: number) =>
      scale === same.held.placement?.scale
        ? placement.scale
        : redrawnPlacement({ ...clip, placement: { scale } }, dimensions, canvas)!.scale;
    for (const conflict of conflicts) {
      if (`${conflict.path}` !== `layers,${clip.id},placement,scale`) continue;
      for (const side of ['base', 'local', 'remote'] as const) {
        const scale = conflict[side];
        if (typeof scale === 'number') conflict[side] = sized(scale);
      }
    }
    const scale = clip.placement?.scale;
    return {
      ...clip,
      dimensions,
      ...(scale && { placement: { ...clip.placement, scale: sized(scale) } }),
    };
  });
}
