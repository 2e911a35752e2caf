/**
 * The paths of effects that somebody still has to choose. They lead through tracks and lanes, which may be others by then: the clip
 * has moved, or the editor has put onto a lane what an agent had written into the clip.
 */
import { isRecord } from '../base/checks.ts';
import { ORDER, valueAt } from '../document/project-merge.ts';
import type { StoredProject } from '../files/package.ts';

/** How many steps lead to an effect. None when the path leads elsewhere. */
export function stepsToEffect(path: readonly string[]): number {
  const [list, , field, , inner] = path;
  const steps =
    list === 'layers' && field === 'effects' ? 4 : list === 'tracks' && inner === 'effects' ? 6 : 0;
  return path.length < steps || path[steps - 1] === ORDER ? 0 : steps;
}

/** The clip whose effect, or part of an effect, a path leads to. `values` are those that may stand there. */
export function effectOwner(
  document: StoredProject,
  path: readonly string[],
  values: readonly unknown[],
): string | undefined {
  const steps = stepsToEffect(path);
  if (!steps) return undefined;
  if (path[0] === 'layers') return path[1];
  const effects = [valueAt(document, path.slice(0, steps)), ...(path.length === steps ? values : [])];
  return effects.flatMap((effect) => (isRecord(effect) && effect.clipId ? `${effect.clipId}` : []))[0];
}

/** Where the effect of a clip lies now, or a part of it. Undefined when the effect is gone. */
export function effectPathNow(
  { layers = [], tracks = [] }: StoredProject,
  path: readonly string[],
  clipId: string,
): string[] | undefined {
  const steps = stepsToEffect(path);
  const id = path[steps - 1]!;
  // The editor names an effect after its clip where another clip's effect has its id.
  const ids = [id, `${clipId}-${id}`];
  for (const track of tracks) {
    for (const lane of track.effectTracks ?? []) {
      const effect = lane.effects?.find((range) => range.clipId === clipId && ids.includes(range.id));
      if (!effect) continue;
      return ['tracks', track.id, 'effectTracks', lane.id, 'effects', effect.id, ...path.slice(steps)];
    }
  }
  const clip = layers.find((layer) => layer.id === clipId);
  const isInClip = clip?.effects?.some((range) => range.id === id);
  return isInClip ? ['layers', clipId, 'effects', id, ...path.slice(steps)] : undefined;
}

/** Whether a path leads to a whole effect, which can come back. */
export const isWholeEffect = (path: readonly string[]): boolean => path.length === stepsToEffect(path);

/** Where a value that somebody has to choose stands in a document. `clipId` is the clip whose effect it belongs to. */
export function disputedPath(
  document: StoredProject,
  { path, clipId }: { path: readonly string[]; clipId?: string | undefined },
): readonly string[] {
  return (clipId !== undefined && effectPathNow(document, path, clipId)) || path;
}
