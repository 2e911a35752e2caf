/** Transitions, frame holds and gaps. */
import { isFiniteNumber, roundTo } from '../base/checks.ts';
import { clipStart } from '../clips/clips.ts';
import { pictureTime } from '../clips/playback.ts';
import { clipSpan, projectSeconds } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import { assertScenes } from '../document/scene-model.ts';
import { applyShifts, gapShifts, insertHold } from '../edits/ripple.ts';
import { soundId } from '../edits/split-sound.ts';
import { clearTransition, type NewTransition, setTransition } from '../edits/transition-edit.ts';
import type { Layer, Project } from '../records/project.ts';
import { completeLasting } from './agent-effects.ts';
import { type Edit, fail, findClip, findTrack, freshId, shown } from './patch-records.ts';
import { giveRoom, isSoundOf } from './patch-sounds.ts';
import { onWholeProject, soundOnly } from './stored-documents.ts';

/**
 * Two uses share this operation: with clear:true the transition on `to` is taken away, and
 * otherwise `to` is made to take over from `from`. Both edit the given project in place and return
 * the line that reports the change.
 */
export const transition: Edit = (project, { from, to, type = 'dissolve', duration, clear }) => {
  if (clear === true) {
    clearTransition(project, to as string);
    return `removed transition of clip ${to}`;
  }
  // An unknown id fails here, before anything is edited. An id that was left out is passed over,
  // so that setTransition judges it.
  for (const id of [from, to]) if (id !== undefined) findClip(project, id);
  // The id for a track in front is reserved beforehand, in case the later clip has to leave its
  // own. With two texts a and b on one track, b goes to b-front.
  const trackId = freshId(project, `${to}-front`);
  const wanted = { from, to, type, duration, trackId } as NewTransition;
  try {
    onWholeProject(project, () => setTransition(project, wanted, assertScenes));
  } catch (error) {
    // A refusal gets a suggestion only where one of the two clips is a group; other errors go on
    // unchanged. The suggestion is a whole add operation that fades the later clip in over half a
    // second.
    const isPlaced = project.layers.some((clip) => isGroup(clip) && [from, to].includes(clip.id));
    if (!isPlaced) throw error;
    const effect = { at: 0, duration: 0.5, effect: { preset: 'enter', transitionMotion: 'fade' } };
    const next = `let the later one come in by an effect: ${JSON.stringify({ op: 'add', to, effect })}`;
    fail((error as Error).message, { next });
  }
  return `transition ${type} from ${from} to ${to}`;
};

export const freeze: Edit = (project, { clip: id, at, duration }) => {
  const clip = findClip(project, id);
  if (!isFiniteNumber(at) || !isFiniteNumber(duration)) fail('freeze needs "at" and "duration" in seconds');
  // The id of the rest comes first, because the id of its sound is built from it: clip a gives
  // a-hold, a-after and a-after-audio.
  const rightId = freshId(project, `${clip.id}-after`);
  const ids = { holdId: freshId(project, `${clip.id}-hold`), rightId };
  const sounds = {
    sameFile: isSoundOf,
    restId: (sound: Layer) =>
      freshId(project, sound.id === soundId(clip.id) ? soundId(rightId) : `${sound.id}-after`),
  };
  const made = onWholeProject(project, () => {
    completeLasting(findClip(project, clip.id));
    try {
      return insertHold(project, clip.id, at, duration, ids, sounds);
    } catch (error) {
      // Three answers are tried in turn: a held picture for a film in a group, the times at which
      // the clip does play, and the plain error.
      const next = pictureOfGroup(project, clip, at, duration);
      if (next) return fail((error as Error).message, { next });
      return fail(timesBeside(project, findClip(project, clip.id), at) ?? (error as Error).message);
    }
  });
  const { hold, right, paused, moved } = made;
  for (const sound of [...paused.map(({ rest }) => rest), ...moved])
    giveRoom(project, findClip(project, sound));
  return [
    `froze clip ${clip.id} at ${shown(at)}s for ${shown(duration)}s: hold ${hold}, rest ${right}`,
    ...paused.map((sound) => `paused clip ${sound.id} with its video: rest ${sound.rest}`),
    ...moved.map((sound) => `moved clip ${sound} by ${shown(duration)}s with its video`),
  ];
};

/** When a clip plays that doesn't do so at a time, and which part of it does. The person may just have cut it. */
function timesBeside(project: Project, clip: Layer, at: number): string | undefined {
  const spanOf = (one: Layer) => clipSpan(one, projectSeconds(project));
  // Both ends are excluded, as a hold needs something to its left and right: a clip from 0 to 3s
  // does not play at 3.
  const plays = (one: Layer) => at > spanOf(one).start && at < spanOf(one).end;
  if (plays(clip)) return undefined;
  const { start, end } = spanOf(clip);
  const part = project.layers.find((one) => one.partOf?.clip === clip.id && plays(one));
  const rest = part ? `; clip ${part.id}, which was cut off it, plays at ${shown(at)}s` : '';
  return `clip ${clip.id} plays from ${shown(start)}s to ${shown(end)}s${rest}`;
}

/** Films in groups can't be cut by a hold, but a clip of its own can show the same picture. */
function pictureOfGroup(project: Project, clip: Layer, at: number, duration: number): string | undefined {
  const film = [clip, ...groupDescendants(project, clip.id)].find((one) => one.video && !soundOnly(one));
  // A film outside of groups can be cut, so its error has another cause and this advice would
  // mislead.
  if (!film || (film === clip && !clip.groupId)) return undefined;
  const { fps } = project;
  // Counted in whole frames from the film's start: at 2.5s, a film that begins at 1s gives frame
  // 45 at 30 fps.
  const second = pictureTime(Math.round((at - clipStart(film)) * fps), fps, film.video);
  const held = {
    src: film.src,
    video: { freeze: roundTo(second, 1000) },
    timing: { start: at, end: at + duration },
  };
  return `what lies in a group is not cut: hold its picture in a clip of its own, at a time where there is room for it: ${JSON.stringify({ op: 'add', clip: held })}`;
}

export const closeGap: Edit = (project, { track: id, at }) => {
  const track = findTrack(project, id);
  if (at !== undefined && !isFiniteNumber(at)) fail('at is seconds');
  const shifts = gapShifts(project, track.id, at);
  applyShifts(project, shifts);
  // The first shift stands for the distance, so the list must not be empty. A clip that goes from
  // 3s to 2s is reported as -1s.
  const distance = shown(shifts[0]!.delta);
  return `closed gap on track ${track.id} (${shifts.length} clips moved by ${distance}s${at === undefined ? ' or more' : ''})`;
};
