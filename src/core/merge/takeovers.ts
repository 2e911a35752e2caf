/** A clip that takes over from another one begins where that is about to end, also when the other side has made it end elsewhere. */
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart, clipTrackId, isAloneOnTrack } from '../clips/clips.ts';
import { clipContent, contentStart } from '../clips/content.ts';
import { projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { shiftClips } from '../edits/ripple.ts';
import { joinedSpan } from '../effects/transition.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { byId, type Sides, wholeCopy } from './sides.ts';

interface Takeover {
  id: string;
  /** The clip from which it takes over, as it was before it was cut. */
  whole: string;
  /** What that has become, by now also in several parts. */
  isEarlier(part: Layer): boolean;
  /** How long the two clips overlap, in seconds. */
  overlap: number;
  /** How far the clip has moved for this, with what the other side has cut off it since. */
  delta: number;
  /** Whether the clip lies in front of the earlier one. */
  isInFront: boolean;
  parts: ReadonlySet<string>;
}

/**
 * What takes over from a clip on one side goes along where the other one has moved that alone. To be called before places are replayed; what
 * it returns, once they are.
 */
export function holdTakeovers([base, ...sides]: Sides): () => void {
  const before = byId(base.layers);
  const pairs = sides.flatMap((side) => {
    const clips = byId(side.layers);
    return side.layers.flatMap((clip) => {
      const from = clips.get(clip.transitionIn?.from ?? '');
      const isNew = from && before.get(clip.id)?.transitionIn?.from !== from.id;
      // Drawn to where that begins, it takes over from nothing.
      return isNew && clipStart(clip) > clipStart(from) + SAME_TIME
        ? [{ side, clip, start: clipStart(clip), from, earlier: clipStart(from) }]
        : [];
    });
  });
  return () => {
    for (const { side, clip, start, from, earlier } of pairs.sort((a, b) => a.earlier - b.earlier)) {
      const delta = clipStart(from) - earlier;
      if (delta && clipStart(clip) === start) shiftClips(side, [{ clip, delta }]);
    }
  };
}

/**
 * Those that one side has set. Where the `other` one has deleted the earlier clip, the later one lies where it was put, unless that side
 * has moved it too.
 */
export function takeoversSince(base: Project, side: Project, other: Project): Takeover[] {
  const [before, clips] = [byId(base.layers), byId(side.layers)];
  /** How far a new clip has moved what takes over from it: as far as the rest of the film, or by its length if it begins that. */
  const roomFor = (clip: Layer, next: string, deltaIn: (project: Project, id: string) => number) => {
    const length = clipEnd(clip, projectSeconds(side)) - clipStart(clip);
    const others = base.layers.filter(
      (other) => other.id !== next && !other.groupId && clipStart(other) >= clipStart(clip),
    );
    const isRoom = others.length
      ? others.some(({ id }) => isSameDelta(deltaIn(side, id), length))
      : clipStart(clip) < SAME_TIME;
    return isRoom ? length : 0;
  };
  const orphans = new Set<string>();
  const takeovers = side.layers.flatMap((clip): Takeover[] => {
    const { id, transitionIn } = clip;
    const from = clips.get(transitionIn?.from ?? '');
    const old = before.get(id);
    if (!from) return [];
    const whole = familyOf(from);
    const last = before.get(old?.transitionIn?.from ?? '');
    // Whatever was cut off the earlier clip since, it is the same transition.
    if (last && familyOf(last) === whole && old!.transitionIn!.type === transitionIn!.type) return [];
    const shown = clipContent(from, projectSeconds(side));
    const isEarlier = (part: Layer) => {
      const start = contentStart(part);
      const isShown = start > shown.start - SAME_TIME && start < shown.end - SAME_TIME;
      return part.id === from.id || (part.id !== id && familyOf(part) === whole && isShown);
    };
    const deltaIn = (project: Project, moved = id) => {
      const [was, now] = [before.get(moved), project.layers.find((layer) => layer.id === moved)];
      return was && now ? deltaOf(timesIn(was, base), timesIn(now, project)) : 0;
    };
    const isOrphan = before.has(whole) && !partsOf(other, isEarlier).length;
    if (isOrphan && !deltaIn(other)) return [];
    const further = deltaIn(side) - (before.has(whole) ? deltaIn(side, whole) : roomFor(from, id, deltaIn));
    // Without the transition, too, it would not begin before the film.
    const delta = clip.groupId ? further : Math.min(further, clipStart(clip));
    const earlier = joinedSpan(side, from, isEarlier);
    const overlap = earlier.end - clipStart(clip);
    // Where it has been moved away since, it has left that. A save that comes again has met the other side's.
    const isTwin = other.layers.some((twin) => twin.id === id && twin.transitionIn?.from === from.id);
    const hasLeft = overlap < -SAME_TIME || clipStart(clip) < earlier.start - SAME_TIME;
    if (hasLeft && !isTwin) return [];
    const isInFront = placeOf(side, clip) > placeOf(side, from);
    if (isOrphan) orphans.add(id);
    return [{ id, whole, isEarlier, overlap, delta, isInFront, parts: new Set<string>() }];
  });
  const known = byId(takeovers);
  /** How far a clip has moved because those before it take over, too. */
  const drawnBy = (id: string): number => {
    const takeover = known.get(id);
    return takeover ? takeover.delta + drawnBy(takeover.whole) : 0;
  };
  // What the earlier clip has moved for its own transition is gone with that clip.
  return takeovers.map((takeover) =>
    orphans.has(takeover.id) ? { ...takeover, delta: takeover.delta + drawnBy(takeover.whole) } : takeover,
  );
}

/** Takes back that clips have moved for this: they will do so again. `own` are the clips that the side had before cuts were shared. */
export function dropTakeovers(
  side: Project,
  takeovers: readonly Takeover[],
  own: ReadonlyMap<string, string>,
): Takeover[] {
  return takeovers.map((takeover) => {
    const isPart = ({ id, partOf }: Layer) =>
      id === takeover.id || (partOf?.clip === takeover.id && !own.has(id));
    const parts = new Set(side.layers.filter(isPart).map(({ id }) => id));
    move(side, parts, -takeover.delta);
    return { ...takeover, parts };
  });
}

/** Changes the merged project, in which clips hold their effects. Of two for the same clip the later one counts. */
export function keepTakeovers(project: Project, takeovers: readonly Takeover[]): void {
  const [clips, known] = [byId(project.layers), byId(takeovers)];
  const settled = new Set<string>();
  for (const { id, whole, isEarlier, overlap, delta, isInFront, parts } of inTurn(known)) {
    // Each of two may take over from the other one, since one side has let them change places.
    const isRing = known.has(whole) && !settled.has(whole);
    settled.add(id);
    const clip = clips.get(id);
    const last = clip && (clips.get(clip.transitionIn?.from ?? '') ?? partsOf(project, isEarlier).at(-1));
    if (!last) continue;
    const start = clipStart(clip);
    const next = joinedSpan(project, last, isEarlier).end - overlap;
    // At another speed an earlier part may play by then.
    const from = partsOf(project, isEarlier).findLast((part) => clipStart(part) < next - SAME_TIME) ?? last;
    if (clip.transitionIn) {
      clip.transitionIn = { ...clip.transitionIn, from: from.id };
      if (overlap > SAME_TIME && isInFront) raiseTrack(project, clip, from);
    }
    const isPossible = !isRing && from.groupId === clip.groupId && next > clipStart(from) + SAME_TIME;
    // Otherwise it stays where it was put. Only in a group it may begin before everything else.
    const back = clip.groupId ? delta : Math.max(delta, -start);
    move(project, parts, isPossible ? next - start : back);
  }
}

/** A clip of the `side` that can be chosen takes over as it did there. */
export function withTakeover(conflict: Conflict, side: Project, takeovers: readonly Takeover[]): Conflict {
  const { path, remote } = conflict;
  const [list, id] = path;
  const takeover = takeovers.find((one) => one.id === id);
  if (!takeover || !remote || list !== 'layers' || path.length > 2) return conflict;
  const copy = { ...wholeCopy(side), layers: [clone(remote) as Layer], tracks: [] };
  move(copy, takeover.parts, takeover.delta);
  return { ...conflict, remote: copy.layers[0] };
}

/** Each may move the clip from which another one takes over. */
function inTurn(takeovers: ReadonlyMap<string, Takeover>): ReadonlySet<Takeover> {
  const done = new Set<Takeover>();
  const waiting = new Set(takeovers.values());
  const put = (takeover: Takeover | undefined) => {
    if (!takeover || !waiting.delete(takeover)) return;
    put(takeovers.get(takeover.whole));
    done.add(takeover);
  };
  for (const takeover of takeovers.values()) put(takeover);
  return done;
}

/** Puts a clip in front of the one from which it takes over, where the other side has put that further to the front. */
function raiseTrack(project: Project, clip: Layer, from: Layer): void {
  const [place, other] = [placeOf(project, clip), placeOf(project, from)];
  if (place < 0 || place >= other || !isAloneOnTrack(project.layers, clip)) return;
  project.tracks!.splice(other, 0, ...project.tracks!.splice(place, 1));
}

const placeOf = ({ tracks = [] }: Project, clip: Layer) =>
  tracks.findIndex(({ id }) => id === clipTrackId(clip));

/** The parts of a clip in the order of time. */
function partsOf({ layers }: Project, isPart: (clip: Layer) => boolean): Layer[] {
  return layers.filter(isPart).sort((a, b) => clipStart(a) - clipStart(b));
}

function move(project: Project, ids: ReadonlySet<string>, delta: number): void {
  if (Math.abs(delta) <= SAME_TIME) return;
  const moved = project.layers.flatMap((clip): [string, Layer][] => {
    return ids.has(clip.id) && clip.timing ? [[clip.id, movedTo(clip, clipStart(clip) + delta)]] : [];
  });
  giveTimes(project, new Map(moved));
}
