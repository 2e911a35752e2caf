/** Films that were put into a group without their sounds, or the sounds without their films: they still play together. */
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { belongsTo, picturesOf } from '../../clips/own-sounds.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import { projectSeconds, SAME_TIME } from '../../clips/time-span.ts';
import { groupAncestors, playedSpan, withDescendants } from '../../document/group-model.ts';
import { isSameFile } from '../../media/media-store.ts';
import type { Layer, Project } from '../../records/project.ts';
import { playedPart } from './cut-away.ts';

/**
 * The clips as `own-sounds.ts` looks for partners among them. A film whose sound lies outside of its group is beside that, for as long as its
 * group shows it.
 */
export function besideSounds(project: Project): Layer[] {
  const { layers } = project;
  const playing = layers.filter(({ video }) => video && video.freeze === undefined);
  if (playing.every(({ groupId }) => !groupId)) return layers;
  const sounds = playing.filter(({ src }) => isAudioSource(src));
  const films = playing.filter(({ src }) => !isAudioSource(src));
  const parted = films.filter((film) => !sounds.some((sound) => belongsTo(sound, film, isSameFile)));
  const places = new Map<Layer, Layer>();
  withProjectIndex(() => {
    for (const film of parted) {
      const isNear = (sound: Layer) => belongsTo(sound, beside(film, sound), isSameFile);
      if (!sounds.some(isNear) || !playedSpan(project, film, projectSeconds(project))) continue;
      const seen = playedPart(project, film);
      const others = films.filter((other) => playsWith(other, seen));
      const sound = sounds.find(
        (one) =>
          belongsTo(one, beside(seen, one), isSameFile) &&
          // It may have been copied from the film that the sound belongs to.
          !others.some((other) => belongsTo(one, other, isSameFile)),
      );
      if (sound) places.set(film, beside(seen, sound));
    }
  });
  return layers.map((clip) => places.get(clip) ?? clip);
}

const beside = (film: Layer, { groupId }: Layer): Layer => {
  const { groupId: _, ...clip } = film;
  return groupId ? { ...clip, groupId } : clip;
};

const playsWith = (a: Layer, b: Layer) =>
  clipStart(a) < clipEnd(b) - SAME_TIME && clipStart(b) < clipEnd(a) - SAME_TIME;

interface Moved {
  clip: Layer;
  /** Seconds. */
  delta: number;
}

/**
 * What is no longer in step once clips have moved, with their groups. Those `behind` go along by so much: sounds of which all films have moved,
 * and films whose sounds have in a group. The sounds `ahead` have moved though none of their films has.
 */
export function partedClips(project: Project, moved: readonly Moved[]): { behind: Moved[]; ahead: Layer[] } {
  const deltas = new Map<string, number>();
  for (const { clip, delta } of moved) {
    for (const id of withDescendants(project, [clip.id])) deltas.set(id, delta);
  }
  const clips = besideSounds(project);
  const isLeft = ({ id }: Layer) => !deltas.has(id);
  const [sounds, films] = [true, false].map((isSound) =>
    clips.filter(({ src, video }) => video && isAudioSource(src) === isSound),
  ) as [Layer[], Layer[]];
  const goingWith = (clip: Layer, partners: readonly Layer[]): Moved[] => {
    const [delta, ...others] = partners.map(({ id }) => deltas.get(id) ?? 0);
    return delta && others.every((other) => Math.abs(other - delta) < SAME_TIME) ? [{ clip, delta }] : [];
  };
  const filmsOf = (sound: Layer) => picturesOf(clips, sound, isSameFile);
  const movedFilms = films.filter((film) => !isLeft(film));
  const first = Math.min(...movedFilms.map(clipStart));
  const heard = sounds.filter(
    (sound) =>
      isLeft(sound) &&
      clipEnd(sound) > first &&
      // Most sounds belong to none of these, which costs less to see than what they do belong to.
      movedFilms.some((film) => belongsTo(sound, film, isSameFile)),
  );
  const ahead = moved.flatMap(({ clip }) => {
    const isAlone = isAudioSource(clip.src) && groupAncestors(project, clip).every(isLeft);
    const own = isAlone ? filmsOf(clip) : [];
    return own.length && own.every(isLeft) ? [clip] : [];
  });
  const parted = films.filter((film) => film.groupId && isLeft(film) && !project.layers.includes(film));
  const behind = [
    ...heard.flatMap((sound) => goingWith(sound, filmsOf(sound))),
    ...parted.flatMap((film) => {
      const own = sounds.filter((sound) => belongsTo(sound, film, isSameFile) && !ahead.includes(sound));
      return goingWith(film, own);
    }),
  ];
  return { behind, ahead };
}
