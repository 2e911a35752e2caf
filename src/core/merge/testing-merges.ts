/** The films and edits with which merges are tried. */
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { growProject, timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { savable, testClip, testProject } from '../document/testing.ts';
import { changeVideo } from '../edits/change-video.ts';
import { splitVideoClip, trimVideoClip } from '../edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { clipEffects, placeEffect } from '../edits/effect-placement.ts';
import { followSplit } from '../edits/follow-split.ts';
import { createGroup, splitGroup } from '../edits/groups/group-edit.ts';
import { setGroupSpeed } from '../edits/groups/group-timing.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { applyShifts, insertHold, shiftClip } from '../edits/ripple.ts';
import { registerSceneArea } from '../edits/scenes/scene-area.ts';
import { addScene } from '../edits/scenes/scene-edit.ts';
import { setTransition } from '../edits/transition-edit.ts';
import type { PresetId } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';

/**
 * Functions that change a project in place are built here from ids and times, so that a test can
 * list edits first and run them later. `film` makes a project to start from, and `edited` runs a
 * list of edits in turn on a clone, so that several sides can come from one base without changing
 * it. Clips are looked up by id when an edit runs, not when it is built, so it works on what the
 * edits before it have left.
 */
export type Edit = (project: Project) => void;

/**
 * An id that no clip has gives undefined here, although the type says otherwise.
 */
export const clipOf = ({ layers }: Project, id: string): Layer => layers.find((clip) => clip.id === id)!;

export const take = (id: string, start: number, end: number): Layer =>
  testClip(id, { trackId: 'row', timing: timeRange(start, end) });

/** A film, a picture behind it on its track, a title above them, and a group of two. */
export function film(): Project {
  const at = (start: number, end: number) => ({ timing: timeRange(start, end) });
  // `film` shows seconds 1 to 5 of its video at 0 to 4, so one second lies before what it shows.
  // `next` begins exactly where it ends.
  const project = testProject(
    [
      testClip('film', { trackId: 'main', ...at(0, 4), video: { start: 1, end: 5, loop: false } }),
      testClip('next', { trackId: 'main', ...at(4, 7) }),
      testClip('title', { trackId: 'title', ...at(1, 5), text: { content: 'Title' } as never }),
      testClip('one', { trackId: 'one', ...at(2, 6) }),
      testClip('two', { trackId: 'two', ...at(3, 5) }),
    ],
    { tracks: ['main', 'title', 'one', 'two'].map((id) => ({ id, name: id })) },
  );
  createGroup(project, ['one', 'two'], { id: 'group' });
  // Both effects get the same id on different clips, so the id alone doesn't tell them apart.
  for (const [id, time] of [
    ['film', 1],
    ['title', 2],
  ] as const) {
    placeEffect(project, clipOf(project, id), { preset: 'shake' } as never, { at: time, id: 'effect-1' });
  }
  return savable(project);
}

export const cut =
  (id: string, time: number, part: string): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    // A group is split by its own edit, and none of the steps below run for it.
    if (isGroup(clip)) return void splitGroup(project, id, time, { partId: part });
    const parts = splitVideoClip(clip, time, project.fps, part);
    dealEffects(project, clip, partsInPlace(project, ...parts));
    // The parts take the index of the clip they replace, so the order of the other layers stays.
    project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
    followSplit(project, ...parts);
  };

export const move =
  (id: string, by: number): Edit =>
  (project) => {
    shiftClip(project, clipOf(project, id), by);
    // The end is read after the shift, so the project has room for the clip where it lies now.
    growProject(project, clipEnd(clipOf(project, id)));
  };

export const trimEnd =
  (id: string, end: number): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    // Read before the timing is replaced: the effects are dealt out by the times that the clip
    // had.
    const was = { start: clipStart(clip), end: clipEnd(clip) };
    clip.timing = timeRange(was.start, end);
    // The end of the video moves by timeline seconds times speed: ending 1 second earlier at speed
    // 2 takes 2 seconds off it.
    if (clip.video) clip.video.end += (end - was.end) * clip.video.speed;
    dealEffects(project, clip, partsInPlace(project, clip), { was });
  };

export const growTo =
  (id: string, end: number): Edit =>
  (project) => {
    // Unlike `trimEnd`, this leaves the video's range and the effects as they are.
    clipOf(project, id).timing!.end = end;
    growProject(project, end);
  };

export const trimStart =
  (id: string, start: number): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    const was = { start: clipStart(clip), end: clipEnd(clip) };
    // The trimmed values go into the same object, so the clip keeps its place among the layers.
    Object.assign(clip, trimVideoClip(clip, 'start', start, project.fps));
    dealEffects(project, clip, partsInPlace(project, clip), { was });
  };

export const speed =
  (id: string, rate: number): Edit =>
  (project) =>
    changeVideo(project, id, { speed: rate });

export const groupSpeed =
  (id: string, rate: number): Edit =>
  (project) =>
    void setGroupSpeed(project, id, rate);

/**
 * Both new ids come from `hold`, so a second freeze in one project needs another name.
 */
export const freeze =
  (id: string, time: number, hold = 'hold'): Edit =>
  (project) =>
    void insertHold(project, id, time, 1, { holdId: hold, rightId: `${hold}-rest` });

export const group =
  (...ids: string[]): Edit =>
  (project) =>
    void createGroup(project, ids, { id: 'both' });

export const both =
  (...edits: Edit[]): Edit =>
  (project) => {
    for (const edit of edits) edit(project);
  };

/**
 * The preset also serves as the id, so two sides that add the same preset to a clip give their
 * effects one id.
 */
export const effect =
  (id: string, at: number, preset: PresetId = 'rotate'): Edit =>
  (project) =>
    void placeEffect(project, clipOf(project, id), { preset, rotateTo: 90 } as never, { at, id: preset });

export const shiftEffects =
  (id: string, by: number): Edit =>
  (project) => {
    // Start and end move together, which keeps the length. The clip stays where it is, and a
    // segment needs an end, or the sum is NaN.
    for (const { segment } of clipEffects(project, id))
      Object.assign(segment, { start: segment.start + by, end: segment.end! + by });
  };

export const place =
  (id: string, x: number): Edit =>
  (project) => {
    clipOf(project, id).placement.x = x;
  };

/** Another film in the place of what a clip shows. */
export const show =
  (id: string, name: string, width: number): Edit =>
  (project) => {
    // The name becomes the content of the file, so another name gives another `src`. Only a width
    // above 2 gives it sound.
    const clip = clipOf(project, id);
    Object.assign(clip, {
      src: `data:video/mp4;base64,${btoa(name)}`,
      dimensions: { width, height: 2 },
      video: { ...clip.video, hasAudio: width > 2 },
    });
  };

export const add =
  (id: string, start: number, end: number, more: Partial<Layer> = {}): Edit =>
  (project) => {
    project.layers.push(testClip(id, { trackId: id, timing: timeRange(start, end), ...more } as never));
    // Without a `trackId` in `more`, the clip lies on a new track with its own id, which joins the
    // same group if there is one.
    if (!more.trackId) project.tracks!.push({ id, name: id, ...(more.groupId && { groupId: more.groupId }) });
    growProject(project, end);
    // Copied back into the same object, since whoever runs the edit holds on to that one.
    Object.assign(project, savable(project));
  };

/** Everything from there on makes room for it. */
export const before =
  (id: string, at = 0): Edit =>
  (project) => {
    growProject(project, 20);
    // Grouped clips are left out, and so is what begins earlier but reaches past `at`. With `at` 4
    // in `film`, `next` goes from 4–7 to 6–9, `film` stays, and the new clip takes 4–6.
    const later = project.layers.filter((clip) => !clip.groupId && clipStart(clip) >= at);
    applyShifts(
      project,
      later.map((clip) => ({ clip, delta: 2 })),
    );
    add(id, at, at + 2)(project);
  };

export const intro = before('intro');

export const transition =
  (from: string, to: string, duration = 0.5, type = 'dissolve'): Edit =>
  (project) =>
    setTransition(project, { from, to, type, duration });

export const remove =
  (id: string): Edit =>
  (project) =>
    removeClips(project, [id]);

export function edited(project: Project, ...edits: readonly Edit[]): Project {
  const copy = clone(project);
  for (const edit of edits) edit(copy);
  return savable(copy);
}

/** A scene that takes in all that lies in its time. */
export const scene: Edit = (project) => {
  // Nine seconds still cover the seven of `film` after `intro` has moved it by two.
  addScene(project, { id: 'scene', name: 'scene', start: 0, end: 9 });
  registerSceneArea(project, 'scene');
};
