/**
 * Documents needn't say how long a film is, and can't of a file that an agent has just put in the place of another one. But what plays
 * backwards, and what gets cut, has to have an end. So films without one are taken to be as long as the file before, or longer than any.
 */
import { clipStart } from '../../clips/clips.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { isEndless } from '../groups/group-reaches.ts';
import { forEachClip } from '../kept-clips.ts';
import { byId, type Sides } from '../sides.ts';

/** Seconds: of a power of two, sums have the least rounding errors. */
const ENDLESS = 2 ** 20;

const FACTS = ['duration', 'fps', 'hasAudio', 'muted'] as const;

/** What was made up of files, by the films that play them. */
type MadeUp = ReadonlyMap<string, Partial<VideoSettings>>;

const nameOf = (clip: Layer) => `${familyOf(clip)} ${clip.src}`;

/**
 * A film without an end lasts as long as its project, of which other clips may tell more on the other side. It is to do so wherever it lies.
 * Returns what makes those projects as long as the longest: whatever lies behind that makes room for itself.
 */
export function holdEnds(sides: Sides): () => void {
  const longest = Math.max(...sides.map(({ durationInFrames }) => durationInFrames));
  const endless = sides.filter(({ layers }) => layers.some(isEndless));
  for (const side of endless) {
    const start = Math.min(...side.layers.filter(isEndless).map(clipStart));
    side.durationInFrames = longest + Math.round(start * side.fps);
  }
  return () => {
    for (const side of endless) side.durationInFrames = longest;
  };
}

/** Changes the sides. */
export function holdLengths(sides: Sides): MadeUp {
  const before = byId(sides[0].layers);
  const madeUp = new Map<string, Partial<VideoSettings>>();
  const films = sides.flatMap(({ layers }) => layers.filter(({ video }) => video));
  const isMeasured = ({ video }: Layer) => video!.duration !== undefined;
  if (films.every(isMeasured)) return madeUp;
  // The editor may have opened the file on one side.
  const measured = new Map(films.filter(isMeasured).map((clip) => [nameOf(clip), clip.video!]));
  for (const clip of films) {
    if (isMeasured(clip)) continue;
    const told = measured.get(nameOf(clip));
    const known = { duration: ENDLESS, ...before.get(familyOf(clip))?.video, ...told };
    const missing = FACTS.filter((fact) => clip.video![fact] === undefined && known[fact] !== undefined);
    const facts = Object.fromEntries(missing.map((fact) => [fact, known[fact]]));
    Object.assign(clip.video!, facts);
    if (!told) madeUp.set(nameOf(clip), { ...madeUp.get(nameOf(clip)), ...facts });
  }
  return madeUp;
}

/** To be called when all is merged. Changes the project, and what somebody chooses. */
export function forgetLengths(project: Project, madeUp: MadeUp, conflicts: readonly Conflict[]): void {
  if (!madeUp.size) return;
  const forget = (clip: Layer | undefined, video = clip?.video) => {
    const facts = clip && madeUp.get(nameOf(clip));
    if (!facts || !video) return;
    // What plays backwards from an end that nobody knows can't be told by seconds.
    for (const edge of ['start', 'end'] as const)
      if (video[edge] > ENDLESS / 2) Reflect.deleteProperty(video, edge);
    if (video.end === facts.duration) Reflect.deleteProperty(video, 'end');
    for (const fact of FACTS) if (video[fact] === facts[fact]) Reflect.deleteProperty(video, fact);
  };
  forEachClip(project, conflicts, forget);
}
