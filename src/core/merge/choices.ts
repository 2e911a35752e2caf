/** Puts the other side's value in the place of the person's, as an edit would. */

import { clone } from '../base/clone.ts';
import { type ClipTimes, setTimes, TIMES } from '../clips/clip-times.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { clipSpan, projectSeconds, SAME_TIME, type Span, spansOverlap } from '../clips/time-span.ts';
import { groupAncestors, isGroup } from '../document/group-model.ts';
import { ORDER, withValueAt } from '../document/project-merge.ts';
import { reachesOut, sceneOwner } from '../document/scene-model.ts';
import { removeScene } from '../edits/scenes/scene-edit.ts';
import { rewordText } from '../graphics/text/text-edit.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { type HeldRange, holdRanges, layRanges } from './clip-ranges.ts';
import { wholeOf } from './cuts/cuts-since.ts';
import { forgetLengths, holdLengths } from './forms/film-lengths.ts';
import { setFrameRate } from './forms/frame-rates.ts';
import { keepInCanvas, onCanvas } from './forms/shared-canvas.ts';
import { nameByWords, textsCalledByWords } from './forms/word-names.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { beginWithFilm } from './groups/group-lengths.ts';
import { growOverContent } from './groups/group-reaches.ts';
import { deltaOf, isSameDelta, speedOf, timeIn, timesIn } from './joined-times.ts';
import {
  type ClosedGap,
  chosenValue,
  drawAlong,
  dropClip,
  type KeptClip,
  type KeptScene,
  restoreClip,
} from './kept-clips.ts';
import { isMoved, moveMembers, settleScenes } from './settled-scenes.ts';
import { growToContent, leaveGoneGroups, overlapsIn, settleTracks } from './settled-tracks.ts';
import { LISTS } from './shared-lists.ts';
import { isFilm, leaveOut, wholeCopy } from './sides.ts';
import { takeOver } from './takeovers.ts';

/** A document with another value in a conflict's place. What belongs to a clip goes with it. */
export function withChoice<T>(document: T, path: readonly string[], value: unknown): T {
  if (!isFilm(document)) return withValueAt(document, path, value);
  // `changeFor` gives back a function where the value needs more than a plain write, and `changed`
  // runs it on a copy between its own steps. Null means the value is written at its path, and no
  // tracks or scenes are settled after it.
  const change = changeFor(document, path, value);
  if (change) return changed(document, change) as T;
  // A path into a shared list that the document lacks gets an empty list first, so the value has
  // something to go into. A path of one part names the list itself and needs none.
  const list = LISTS.find((key) => key === path[0] && path.length > 1 && !document[key]);
  const chosen = withValueAt(
    list ? { ...document, [list]: [] } : document,
    ...wholeChoice(document, path, value),
  );
  nameByWords(chosen.layers, textsCalledByWords(document));
  return chosen;
}

/** With other words a text changes as a whole. */
function wholeChoice(
  document: Project,
  path: readonly string[],
  value: unknown,
): [readonly string[], unknown] {
  const [list, id, ...field] = path;
  const text = list === 'layers' && document.layers.find((clip) => clip.id === id)?.text;
  // The rest of the path is joined by commas, so it must be exactly `text` and then `content`. The
  // last part is then cut off, and the whole text from `rewordText` goes to `text`.
  const areWords = text && `${field}` === 'text,content' && typeof value === 'string';
  return areWords ? [path.slice(0, -1), rewordText(text, value)] : [path, value];
}

type Change = (project: Project) => void;

/**
 * The returned function runs later, on a copy, so it has to find its clip again by id in the
 * `project` it is given. Changing the `clip` found here would change `document`.
 */
function changeFor(document: Project, path: readonly string[], value: unknown): Change | null {
  const [list, id, field, part, , range] = path;
  if (list === 'output') {
    // The project gets as long as what is put out.
    return (project) => {
      const { output } = withValueAt({ output: project.output }, path, value);
      Object.assign(project, { output });
    };
  }
  if ((list === 'width' || list === 'height') && typeof value === 'number') {
    return (project) => void Object.assign(project, onCanvas(project, { [list]: value }));
  }
  if (list === 'fps' && typeof value === 'number') {
    return (project) => setFrameRate(project, value);
  }
  if (!id || id === ORDER) return null;
  if (list === 'layers') {
    if (path.length === 2) {
      return (project) =>
        chosenValue(path, value)
          ? restoreClip(project, value as KeptClip)
          : dropClip(project, id, value as KeptClip | undefined);
    }
    const clip = document.layers.find((layer) => layer.id === id);
    if (field === TIMES && clip) {
      return (project) => {
        const now = project.layers.find((layer) => layer.id === id)!;
        // `like` gets the new times while `now` keeps the old ones, as `partsAlong` and
        // `laterAlong` compare the two. The ends, too, are taken before `giveTimes` changes the
        // project.
        const like = clone(now);
        setTimes(like as never, clone(value) as ClipTimes);
        const ends = [now, like].map((one) => clipEnd(one, projectSeconds(project))) as [number, number];
        // In a Map the last entry for an id wins, so a cut-off part that also follows on the track
        // gets its place from `laterAlong`.
        giveTimes(project, new Map([[id, like], ...partsAlong(project, like), ...laterAlong(project, like)]));
        drawAlong(project, value as ClosedGap, ends);
      };
    }
    if (field === 'effects' && path.length === 4) {
      return (project) =>
        replaceRange(project, { id: part!, clipId: id }, value as EffectSegment | undefined);
    }
    if (field === 'transitionIn' && clip && value !== undefined) {
      return (project) => {
        const later = project.layers.find((layer) => layer.id === id)!;
        // The path may lead to one field inside the transition, so the value is first put into the
        // present one and `takeOver` gets the whole.
        const { transitionIn } = withValueAt({ transitionIn: later.transitionIn }, path.slice(2), value);
        takeOver(project, later, transitionIn!);
      };
    }
    if (['trackId', 'groupId', 'sceneId', 'sceneOverflow'].includes(field!)) {
      return (project) => {
        const moved = project.layers.find((layer) => layer.id === id);
        if (!moved) return;
        // This comes before the new `groupId` is set, because the group's old home is what it
        // hands on.
        if (field === 'groupId') takeOutOf(project, moved, value as string | undefined);
        Object.assign(moved, { [field!]: value });
        for (const group of groupAncestors(project, moved)) growOverContent(project, group);
      };
    }
  }
  if (list === 'scenes') {
    if (path.length === 2 && value) return (project) => putScene(project, value as KeptScene);
    return (project) => {
      const { scenes } = withValueAt({ scenes: project.scenes }, path, value);
      Object.assign(project, { scenes });
    };
  }
  if (list === 'tracks' && field === 'effectTracks' && path.length === 6) {
    return (project) =>
      replaceRange(project, { id: range!, lane: part! }, value as EffectSegment | undefined);
  }
  return null;
}

/** A group that gets into one that it holds changes places with that. */
function takeOutOf(project: Project, group: Layer, home: string | undefined): void {
  const next = project.layers.find(({ id }) => id === home);
  // If A holds B and B holds C, putting A into C finds B, the one directly in A. B gets A's old
  // home, and A can then go into C without a circle. Without a `home` nothing happens.
  const held = next && [next, ...groupAncestors(project, next)].find(({ groupId }) => groupId === group.id);
  if (held) held.groupId = group.groupId;
}

function changed(document: Project, change: Change): Project {
  const project = wholeCopy(document);
  // Lengths, overlaps and ranges are taken down before the change, since the steps after it need
  // to know how things stood. Changes to effects also count on `holdRanges` having run and
  // `layRanges` not yet, because `replaceRange` looks for the ranges of lanes in the clips' own
  // lists.
  const lengths = holdLengths([project, project, project]);
  const overlaps = overlapsIn([project]);
  holdRanges([project]);
  change(project);
  leaveGoneGroups(project, [document]);
  beginWithFilm(project);
  settleTracks(project, [document, document], overlaps);
  layRanges(project, [document]);
  settleScenes(project);
  growToContent(project);
  keepInCanvas(project);
  forgetLengths(project, lengths, []);
  leaveOut(project, [document]);
  return project;
}

/** What was cut off a clip, and goes on behind it, where it lies if the clip has other times. */
function partsAlong(project: Project, like: Layer): [string, Layer][] {
  const clip = project.layers.find(({ id }) => id === like.id)!;
  const was = timesIn(clip, project);
  const delta = deltaOf(was, timesIn(like, project));
  const parts = delta ? project.layers.filter((part) => wholeOf(part) === clip.id) : [];
  const along: [string, Layer][] = [];
  let last = was;
  for (const part of parts.map((one) => timesIn(one, project)).sort((a, b) => a.span.start - b.span.start)) {
    // A part goes along if it starts where the last one ended, or where the clip's old times would
    // show the part's `from`. With a delta of 2 and an old end of 4, a part from 4 to 6 goes to 6,
    // and the one behind it to 8. `last` keeps unmoved times, so old places are compared with old
    // places.
    const isNext = [last.span.end, timeIn(was, part.from)].some((time) => isSameDelta(time, part.span.start));
    if (!isNext) continue;
    along.push([part.clip.id, movedTo(part.clip, part.span.start + delta)]);
    last = part;
  }
  return along;
}

/**
 * What follows a film on its track, which makes room at another speed as it does when somebody gives the film that. So does what begins right
 * behind a take that gets longer.
 */
function laterAlong(project: Project, like: Layer): [string, Layer][] {
  const clip = project.layers.find(({ id }) => id === like.id)!;
  const [was, is] = [clip, like].map((one) => clipSpan(one, projectSeconds(project))) as [Span, Span];
  // This is the change in length, not in start. A film from 4 to 10 that then takes 12 seconds
  // gives 6, so a clip at 10 goes to 16 and one at 15 to 21, with the gap between them kept.
  const delta = is.end - is.start - (was.end - was.start);
  const later = project.layers.filter(
    (other) => clipTrackId(other) === clipTrackId(clip) && clipStart(other) > was.end - SAME_TIME,
  );
  // A slower speed counts here as well as a faster one. If the film gets shorter, the delta is
  // below zero and what follows moves up.
  const isFaster = clip.video && speedOf(clip) !== speedOf(like);
  const isLonger = isGroup(clip) && delta > SAME_TIME && isSameDelta(is.start, was.start);
  if (!isFaster && !(isLonger && later.some((next) => isSameDelta(clipStart(next), was.end)))) return [];
  return later.map((one) => [one.id, movedTo(one, clipStart(one) + delta)]);
}

/** There is one scene at a time: others end where it begins, or begin where it ends, and go where neither leaves a frame of them. */
function putScene(project: Project, { holds = [], ...scene }: KeptScene): void {
  const others = (project.scenes ?? []).filter(({ id }) => id !== scene.id);
  const frame = 1 / project.fps;
  for (const other of others.filter((one) => spansOverlap(one, scene))) {
    // These are the lengths left of the other scene before and after this one, and the longer is
    // kept. Against a scene from 4 to 8, one from 2 to 9 has 2 and 1 left and ends at 4; one from
    // 2 to 15 starts at 8. If both are equal, the front stays.
    const [early, late] = [scene.start - other.start, other.end - scene.end];
    if (Math.max(early, late) < frame - SAME_TIME) removeScene(project, other.id);
    else if (early < late) other.start = scene.end;
    else other.end = scene.start;
  }
  const now = project.scenes?.find(({ id }) => id === scene.id);
  // Members move while the list still has the scene's old start, which tells how far.
  if (now && isMoved(now, scene)) moveMembers(project, scene, scene.start - now.start);
  const left = project.scenes?.filter(({ id }) => id !== scene.id) ?? [];
  project.scenes = [...left, clone(scene)];
  for (const clip of project.layers) {
    // A clip that the scene held comes back to it unless it has an owner by now.
    if (!holds.includes(clip.id) || sceneOwner(project, clip)) continue;
    clip.sceneId = scene.id;
    if (reachesOut(project, clipSpan(clip, projectSeconds(project)), scene)) clip.sceneOverflow = true;
  }
}

interface RangePlace {
  id: string;
  /** None when the clip's own list has the effect. */
  lane?: string;
  /** Only this one's effect is meant. */
  clipId?: string;
}

function replaceRange(project: Project, place: RangePlace, value: EffectSegment | undefined): void {
  const { id, lane, clipId = value?.clipId } = place;
  for (const clip of project.layers) {
    // Without a clip id from the place or the value, as when a lane's effect is taken away, all
    // clips are searched.
    if (clipId !== undefined && clip.id !== clipId) continue;
    const ranges = (clip.effects ?? []) as HeldRange[];
    // The lane must match too, so an effect in the clip's own list is not mistaken for one of a
    // lane. Where a range has `own`, that is compared instead of its `id`.
    const at = ranges.findIndex((range) => range.lane === lane && (range.own ?? range.id) === id);
    if (value) {
      const { clipId: _, ...range } = value;
      const next = { ...range, ...(lane !== undefined && { lane }) } as HeldRange;
      // An effect that is found keeps its position in the list, and a new one goes to the end. The
      // list is replaced, not edited.
      clip.effects = at < 0 ? [...ranges, next] : ranges.with(at, next);
    } else if (at >= 0) clip.effects = ranges.toSpliced(at, 1);
  }
}
