/** Puts the other side's value in the place of the person's, as an edit would. */

import { clone } from '../base/clone.ts';
import { type ClipTimes, setTimes, TIMES } from '../clips/clip-times.ts';
import { spansOverlap } from '../clips/time-span.ts';
import { ORDER, withValueAt } from '../document/project-merge.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { removeScene } from '../edits/scenes/scene-edit.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project, Scene } from '../records/project.ts';
import { type HeldRange, holdRanges, layRanges } from './clip-ranges.ts';
import { giveTimes, limitSpeed } from './given-times.ts';
import { growToContent, overlapsIn, settleTracks } from './settled-tracks.ts';
import type { KeptClip } from './shared-deletions.ts';
import { isFilm, leaveOut, wholeCopy } from './sides.ts';

/** A document with another value in a conflict's place. What belongs to a clip goes with it. */
export function withChoice<T>(document: T, path: readonly string[], value: unknown): T {
  const change = isFilm(document) && changeFor(document, path, value);
  return change ? (changed(document as Project, change) as T) : withValueAt(document, path, value);
}

type Change = (project: Project) => void;

function changeFor(document: Project, path: readonly string[], value: unknown): Change | null {
  const [list, id, field, lane, , range] = path;
  if (!id || id === ORDER) return null;
  if (list === 'layers') {
    if (path.length === 2) {
      return (project) =>
        value === undefined ? removeClips(project, [id]) : restore(project, value as KeptClip);
    }
    const clip = document.layers.find((layer) => layer.id === id);
    if (field === TIMES && clip) {
      const like = clone(clip);
      setTimes(like as never, clone(value) as ClipTimes);
      return (project) => {
        limitSpeed([project], like);
        giveTimes(project, new Map([[id, like]]));
      };
    }
    if (field === 'trackId' || field === 'groupId') {
      return (project) => {
        const moved = project.layers.find((layer) => layer.id === id);
        if (moved) Object.assign(moved, { [field]: value });
      };
    }
  }
  if (list === 'scenes' && path.length === 2 && value) {
    return (project) => putScene(project, value as Scene);
  }
  if (list === 'tracks' && field === 'effectTracks' && path.length === 6) {
    return (project) => replaceRange(project, lane!, range!, value as EffectSegment | undefined);
  }
  return null;
}

function changed(document: Project, change: Change): Project {
  const project = wholeCopy(document);
  const overlaps = overlapsIn([project]);
  holdRanges([project]);
  change(project);
  settleTracks(project, [document, document], overlaps);
  layRanges(project, [document]);
  growToContent(project);
  leaveOut(project, [document]);
  return project;
}

/** Puts a clip back with all that was deleted with it. */
function restore(project: Project, { layers = [], ...clip }: KeptClip): void {
  for (const back of [clip, ...layers]) {
    const place = project.layers.findIndex(({ id }) => id === back.id);
    if (place < 0) project.layers.push(clone(back) as Layer);
    else project.layers[place] = clone(back) as Layer;
  }
  // Its group may have been dissolved since.
  const known = new Set(project.layers.map(({ id }) => id));
  for (const back of project.layers) if (back.groupId && !known.has(back.groupId)) delete back.groupId;
}

/** There is one scene at a time: those in its place go. */
function putScene(project: Project, scene: Scene): void {
  const others = (project.scenes ?? []).filter(({ id }) => id !== scene.id);
  for (const other of others) if (spansOverlap(other, scene)) removeScene(project, other.id);
  const left = project.scenes?.filter(({ id }) => id !== scene.id) ?? [];
  project.scenes = [...left, clone(scene)];
}

function replaceRange(project: Project, lane: string, id: string, value: EffectSegment | undefined): void {
  for (const clip of project.layers) {
    const ranges = (clip.effects ?? []) as HeldRange[];
    const place = ranges.findIndex(
      (range) =>
        range.lane === lane && (range.own ?? range.id) === id && (!value || value.clipId === clip.id),
    );
    if (value?.clipId === clip.id) {
      const { clipId: _, ...range } = value;
      clip.effects =
        place < 0
          ? [...ranges, { ...range, lane } as HeldRange]
          : ranges.with(place, { ...range, lane } as HeldRange);
    } else if (place >= 0 && !value) clip.effects = ranges.toSpliced(place, 1);
  }
}
