/** Cutting a sound, or a film, down to some of its parts. The picture that belongs to a sound is cut with it. */
import { pictureFor, playsInStep } from '#core/clips/clips.ts';
import { picturesOf } from '#core/clips/own-sounds.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import { clipSpan, covers } from '#core/clips/time-span.ts';
import { besideSounds, partedClips } from '#core/edits/groups/parted-films.ts';
import { keepParts, type RemovedParts } from '#core/edits/kept-parts.ts';
import { giveRoom } from '#core/edits/move-to-track.ts';
import { applyShifts, insertHold, type Shift } from '#core/edits/ripple.ts';
import type { KeptPart } from '#core/edits/silence.ts';
import { transact } from '#core/edits/transaction.ts';
import { isSameFile } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { deselectRange } from '../selection.ts';
import { clipById } from '../selection-sets.ts';
import { sceneSeconds, session } from '../session.ts';
import { rememberClipTimes, stayingClips } from '../track-upkeep.ts';
import { finishEdit } from './commands.ts';

export interface SoundPartners {
  /** The picture clip that the sound was split off from, or the parts into which that was cut. */
  pictures: readonly Layer[];
  /** There are several such clips, so that none of them can be cut with the sound. */
  ambiguous: boolean;
  /** The clip shows a picture itself and has no partners. */
  video: boolean;
  /** How many members of its group stay as they are. */
  others: number;
}

/**
 * The clip to listen to for what is said in one: itself, or the sound that was split off from a film. None where nothing can be
 * understood, since it plays backwards or stands still.
 */
export function spokenClip(clip: Layer | undefined): Layer | undefined {
  if (!clip?.video) return undefined;
  const spoken = clip.video.hasAudio ? clip : soundOf(clip);
  const { hasAudio, reverse, freeze } = spoken?.video ?? {};
  return hasAudio && !reverse && freeze === undefined ? spoken : undefined;
}

/** The sound that was split off from a film, as long as it plays with it. */
export function soundOf(film: Layer): Layer | undefined {
  const { layers } = session.state;
  const isSound = ({ src, groupId }: Layer) =>
    groupId === film.groupId && isAudioSource(src) && isSameFile(src, film.src);
  return layers.find((other) => isSound(other) && pictureFor(layers, other, isSameFile).includes(film));
}

/** The sounds that play with a film, and with no other one. */
export function soundsOnlyOf(film: Layer): Layer[] {
  const { layers } = session.state;
  return layers.filter((sound) => {
    const films = isAudioSource(sound.src)
      ? layers.filter((other) => playsInStep(sound, other, isSameFile))
      : [];
    return films.length === 1 && films[0] === film;
  });
}

const newId = () => `layer-${crypto.randomUUID()}`;

/**
 * Shows the frame of a film at a time as a still for so many seconds. What comes later on its track moves on, unless it lies behind
 * the one scene that the timeline shows and has room, and every sound stays with its picture. Throws, with nothing changed, where no
 * still fits. The caller ends the edit.
 */
export function holdFrame(film: Layer, time: number, seconds: number): void {
  const staying = stayingClips(film.id, seconds);
  transact(session.state, (copy) => {
    const sounds = { sameFile: isSameFile, restId: newId };
    const { paused, moved } = insertHold(
      copy,
      film.id,
      time,
      seconds,
      { holdId: newId(), rightId: newId(), staying },
      sounds,
    );
    giveRoom(copy, [...paused.map(({ rest }) => rest), ...moved]);
  });
  rememberClipTimes();
}

/**
 * Slides clips along their tracks, where those of the ids in `leaving` are about to be deleted. Sounds stay with their films, unless a
 * deleted film leaves its own behind: whoever deletes that too slides them by that.
 */
export function slideClips(shifts: readonly Shift[], leaving: readonly string[]): void {
  const layers = besideSounds(session.state);
  const isStaying = ({ id }: Layer) => !leaving.includes(id);
  const isLeft =
    leaving.length > 0 &&
    layers.some(
      (sound) =>
        isAudioSource(sound.src) &&
        isStaying(sound) &&
        !picturesOf(layers, sound, isSameFile).every(isStaying),
    );
  const sounds = isLeft
    ? []
    : partedClips(session.state, shifts).behind.filter(({ clip }) => isStaying(clip));
  transact(session.state, (copy) => {
    applyShifts(copy, [...shifts, ...sounds]);
    giveRoom(
      copy,
      sounds.map(({ clip }) => clip.id),
    );
  });
  // Their effects have moved with them.
  rememberClipTimes();
}

export function soundPartners({ id }: Layer): SoundPartners {
  const { layers } = session.state;
  const clip = clipById(id)!;
  const video = !isAudioSource(clip.src);
  const copies = video ? [] : pictureFor(layers, clip, isSameFile);
  const parts = video || copies.length ? copies : picturesOf(layers, clip, isSameFile);
  const isPart = (picture: Layer) => covers(clip.timing!, clipSpan(picture, sceneSeconds()));
  const pictures = copies.length < 2 && parts.every(isPart) ? parts : [];
  return {
    pictures,
    ambiguous: copies.length > 1,
    video,
    others: Math.max(
      0,
      groupMembers(layers, clip.groupId).length - 1 - Math.max(copies.length, pictures.length),
    ),
  };
}

/**
 * Keeps these parts of a clip, in seconds from its start, at least one and in whole frames. `pack` closes the gaps.
 * Partners, which play in step with it, are cut alike. With `selects` the clip gets selected. One undo
 * step. Throws, with nothing changed, when a clip can't be cut; null when the document refused the result, which the status
 * line then explains.
 */
export function keepClipParts(
  clip: Layer,
  keep: readonly Readonly<KeptPart>[],
  pack: boolean,
  { with: partners = [], selects = true }: { with?: readonly Layer[]; selects?: boolean } = {},
): RemovedParts | null {
  const ids = partners.map(({ id }) => id);
  const removed = keepParts(session.state, clip.id, keep, { pack, partners: ids });
  // The effects lie where they belong already.
  rememberClipTimes();
  if (selects) {
    session.selectedId = clip.id;
    deselectRange();
  }
  return finishEdit() ? removed : null;
}
