/** For tests: what comes out when two have worked on one project at once, and whether one after the other would lead there. */
import { isRecord } from '#core/base/checks.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import { clipSpan, projectSeconds, type Span } from '#core/clips/time-span.ts';
import { groupAncestors, playedSpan } from '#core/document/group-model.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { savable } from '#core/document/testing.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { playedPart } from '#core/edits/groups/cut-away.ts';
import { isForeignSource, type StoredProject, sourcesOf } from '#core/files/package.ts';
import { changedFrame } from '#core/frame/testing-film.ts';
import { withChoice } from '#core/merge/choices.ts';
import { wholeOf } from '#core/merge/cuts-since.ts';
import { audibleClips, clipFxBars, clipPlacement } from '#core/mix/clip-sound.ts';
import type { Conflict, Layer, Project } from '#core/records/project.ts';
import { clipGain } from '#core/sound/audio-dsp.ts';
import { Copy } from './copy.ts';
import { opened } from './documents.ts';
import { type Form, mergedIn, mergedNext } from './forms.ts';
import { likeWorks } from './like-works.ts';
import { interleaved, leadsTo, play, withoutRepeats } from './orders.ts';
import { isNamed, type Work } from './work-parts.ts';

export interface Sides {
  base: StoredProject;
  local: readonly Work[];
  remote: readonly Work[];
  form: Form;
  /** What of the person's work was saved, and merged with the other side's, before they went on. */
  saved?: readonly Work[];
}

export interface Fault {
  kind: 'closed' | 'lost' | 'needless conflict' | 'choice' | 'lost beside a conflict' | 'error';
  what: string;
}

/** Times that agents and the editor round in their own way differ by less. */
const ROUNDING = 2e-3;

/** Its place among the numbers of a sound. */
const SPEED = 4;

interface Heard {
  numbers: number[];
  rest: string;
}

/** A sound that was cut, and plays on without a gap, is heard as one. */
function joined(sounds: readonly Heard[]): Heard[] {
  const whole: Heard[] = [];
  for (const sound of sounds) {
    const [start, end, from, length, ...rest] = sound.numbers as [number, number, number, number];
    const earlier = whole.find(({ numbers: [, stop, first, shown, ...others], rest: fx }) => {
      const goesOn = Math.abs(stop! - start) < ROUNDING && Math.abs(first! + shown! - from) < ROUNDING;
      return goesOn && fx === sound.rest && `${others}` === `${rest}`;
    });
    if (earlier) earlier.numbers.splice(1, 3, end, earlier.numbers[2]!, earlier.numbers[3]! + length);
    else whole.push(sound);
  }
  return whole;
}

/** Nobody hears a shorter fade: it only keeps a cut from clicking. */
const LEAST_FADE = 0.1;

/** How loud the clips with fades and volume curves are. */
function loudness(project: Project, clips: readonly Layer[]): Heard[] {
  const audible = (fade = 0) => (fade < LEAST_FADE ? 0 : fade);
  return clips.flatMap((clip) => {
    const { volumeKeys, ...video } = clip.video!;
    const [fadeIn, fadeOut] = [audible(video.fadeIn), audible(video.fadeOut)];
    if (!fadeIn && !fadeOut && !volumeKeys?.length) return [];
    const gains = { ...clip.video!, fadeIn, fadeOut };
    const { start, end } = clipSpan(clip, projectSeconds(project));
    const moments = Array.from({ length: Math.ceil(end / 0.2) }, (_, step) => step * 0.2 + 0.07);
    return moments
      .filter((time) => time > start && time < end)
      .map((time) => ({ numbers: [time, clipGain(gains, time - start, end - start)], rest: clip.src }));
  });
}

/** How large the picture is, what is heard, in the order of time, and the marks that lie on the film. */
function besides(project: Project): Heard[] {
  // Of a group that was cut, one half shows nothing of some clips.
  const played = audibleClips(project).filter((clip) => playedSpan(project, clip, projectSeconds(project)));
  const parts = played.map((clip) => playedPart(project, clip));
  const heard = parts.map((clip): Heard => {
    const rate = 1000;
    const { start, end, source, speed, volume } = clipPlacement(clip, project, rate);
    const numbers = [start / rate, end / rate, source.start, source.length, speed, volume];
    return { numbers, rest: JSON.stringify(clipFxBars(project, clip).map(({ type }) => type)) };
  });
  const marks = [...new Set(project.markers?.map(({ time }) => time))];
  return [
    { numbers: [project.width, project.height, project.fps], rest: 'canvas' },
    ...joined(
      heard.sort((a, b) => a.numbers.reduce((order, value, at) => order || value - b.numbers[at]!, 0)),
    ),
    ...loudness(project, parts).sort((a, b) => a.numbers[0]! - b.numbers[0]! || (a.rest < b.rest ? -1 : 1)),
    ...marks.map((time) => ({ numbers: [time], rest: 'marker' })),
    ...project.scenes
      .map(({ name, start, end }) => ({ numbers: [start, end], rest: `scene ${name}` }))
      .sort((a, b) => (a.rest < b.rest ? -1 : 1)),
  ];
}

/** In a moment a fast clip plays more of its source. */
const isAlike = (a: Heard | undefined, b: Heard | undefined, slack: number) =>
  a?.rest === b?.rest &&
  a?.numbers.every(
    (value, at) => Math.abs(value - b!.numbers[at]!) <= slack * Math.max(1, a.numbers[SPEED] ?? 1),
  );

/** What one film shows or sounds otherwise than the other. Where clips get faster, they may end on the frame beside. */
export function filmDifference(before: Project, after: Project, frames = 0): string | undefined {
  const [wanted, found] = [before, after].map(withFreeLines) as [Project, Project];
  const change = exactDifference(wanted, found, frames);
  const isRounded =
    change &&
    frames &&
    areRounded(wanted, found, frames) &&
    !exactDifference(withoutEffects(wanted), withoutEffects(found), frames);
  return isRounded ? undefined : change;
}

/** A text that was laid out for a canvas as wide as this one breaks its lines as any that has no width. */
const withFreeLines = (project: Project): Project => ({
  ...project,
  layers: project.layers.map((clip) =>
    clip.text?.layoutWidth === project.width ? { ...clip, text: { ...clip.text, layoutWidth: null } } : clip,
  ),
});

function exactDifference(wanted: Project, found: Project, frames: number): string | undefined {
  const [a, b] = [besides(wanted), besides(found)];
  const slack = ROUNDING + frames / wanted.fps;
  const length = Math.max(a.length, b.length);
  for (let at = 0; at < length; at++) {
    if (!isAlike(a[at], b[at], slack)) return `${JSON.stringify(a[at])} → ${JSON.stringify(b[at])}`;
  }
  const last = Math.max(wanted.durationInFrames, found.durationInFrames);
  const fastest = Math.max(1, ...wanted.layers.map(({ video }) => video?.speed ?? 1));
  const late = (frames * fastest) / wanted.fps;
  const stills = frames ? wanted.layers.filter(({ video }) => video?.freeze !== undefined) : [];
  for (let frame = 0; frame < last; frame++) {
    // An effect stands in a still as in one of the frames beside that.
    const edges = stills
      .map((clip) => clipSpan(clip, projectSeconds(wanted)))
      .filter(({ start, end }) => start * wanted.fps < frame + 1 && end * wanted.fps > frame - 1)
      .flatMap(({ start, end }) => [
        Math.floor(start * wanted.fps) - frames,
        Math.ceil(end * wanted.fps) + frames,
      ]);
    const beside = Array.from({ length: 2 * frames + 1 }, (_, step) => frame + step - frames);
    const near = [...beside, ...edges].map((other) => Math.max(0, other));
    const change = changedFrame(wanted, found, [[near, frame]], [], ROUNDING, late);
    if (change) return change;
  }
  return undefined;
}

/** The film with its clips in an order that says nothing. What two have cut in another order has other names. */
export const unstacked = (project: Project): Project => {
  const nameOf = ({ id, partOf, video }: Layer) =>
    partOf ? `${partOf.clip} ${partOf.from.toFixed(3)} ${video?.freeze === undefined}` : id;
  return { ...project, layers: project.layers.toSorted((a, b) => (nameOf(a) < nameOf(b) ? -1 : 1)) };
};

const without = (project: Project, ids: ReadonlySet<string>): Project => ({
  ...project,
  layers: project.layers.filter(({ id }) => !ids.has(id)),
});

/** Whether two clips are the same one: what two have cut in another order has other names. */
function isSameClip(a: Layer, b: Layer): boolean {
  if (!wholeOf(a) || !wholeOf(b)) return a.id === b.id && !wholeOf(a) === !wholeOf(b);
  const areHeld = [a, b].map(({ video }) => video?.freeze !== undefined);
  return (
    (a.id === b.id || wholeOf(a) === wholeOf(b)) &&
    Math.abs(a.partOf!.from - b.partOf!.from) < 0.1 &&
    areHeld[0] === areHeld[1]
  );
}

/** Whether the effects of two films only lie up to some frames beside: one that trembles looks quite different then. */
function areRounded(wanted: Project, found: Project, frames: number): boolean {
  const fastest = Math.max(1, ...wanted.layers.map(({ video }) => video?.speed ?? 1));
  const beside = ROUNDING + frames / wanted.fps;
  const rangesOf = (project: Project, clip: Layer) =>
    clipEffects(project, clip.id).map(({ segment: { start, end, motion, effect } }) => {
      const { before, after, until = 0 } = motion ?? { before: 0, after: 0 };
      // Of its motion a fast film passes more in a frame.
      const moments = [before, after, until].map((seconds) => seconds / fastest);
      return { numbers: [start, end ?? 0, ...moments], look: JSON.stringify(effect) };
    });
  return wanted.layers.every((clip) => {
    const other = found.layers.find((layer) => isSameClip(layer, clip));
    const [ranges, others] = [rangesOf(wanted, clip), other ? rangesOf(found, other) : []];
    const isNear = (a: readonly number[], b: readonly number[]) =>
      a.every((value, at) => Math.abs(value - b[at]!) <= beside);
    return (
      ranges.length === others.length &&
      ranges.every(({ numbers, look }) =>
        others.some((range) => range.look === look && isNear(range.numbers, numbers)),
      )
    );
  });
}

const withoutEffects = (project: Project): Project => ({
  ...project,
  layers: project.layers.map((clip) => ({ ...clip, effects: [] })),
  tracks: (project.tracks ?? []).map((track) => ({ ...track, effectTracks: [] })),
});

/** The film with a single clip in it, and the groups around that. */
function alone(project: Project, wanted: Layer): Project {
  const clip = project.layers.find((layer) => isSameClip(layer, wanted));
  const around = clip ? [clip, ...groupAncestors(project, clip)] : [];
  return { ...project, layers: around, markers: [], scenes: [] };
}

const namedClips = ({ layers }: Project) => layers.filter(({ id, group }) => !group && isNamed(id));

/** The clips that play at one time. */
function meetings(project: Project): string[] {
  const spans = namedClips(project).map((clip) => ({
    id: clip.id,
    ...clipSpan(clip, projectSeconds(project)),
  }));
  const least = 2 / project.fps;
  const doMeet = (a: Span, b: Span) => Math.min(a.end, b.end) - Math.max(a.start, b.start) > least;
  return spans.flatMap((a) => spans.flatMap((b) => (a.id < b.id && doMeet(a, b) ? [`${a.id} ${b.id}`] : [])));
}

/**
 * Edits of one clip may have met in another order than those of the next one. So every clip may be as it is in any order, or as both sides
 * have it, as long as none is missing and none meets a clip that it never meets.
 */
function isMixed(
  film: Project,
  { orders, sides }: { orders: readonly ReturnType<typeof play>[]; sides: readonly Project[] },
  frames: number,
): boolean {
  const clips = namedClips(film);
  const films = orders.map(({ copy }) => copy.film);
  const fewest = Math.min(...orders.map(({ refused }) => refused.length));
  const whole = films.filter((_, index) => orders[index]!.refused.length === fewest);
  const met = new Set([...films, ...sides].flatMap(meetings));
  const isSame = (wanted: Project, part: (project: Project) => Project) =>
    !filmDifference(part(wanted), part(film), frames);
  const isLike = (part: (project: Project) => Project) =>
    films.some((order) => isSame(order, part)) || sides.every((side) => isSame(side, part));
  return (
    whole.some((order) => namedClips(order).length === clips.length) &&
    meetings(film).every((pair) => met.has(pair)) &&
    isLike((project) => ({ ...project, layers: [] })) &&
    clips.every((clip) => isLike((project) => alone(project, clip)))
  );
}

export function problemOf(document: StoredProject): string | undefined {
  const { ok, errors } = validateProjectStructure(document);
  if (!ok) return `${errors[0]!.path}: ${errors[0]!.message}`;
  // The service takes only files of the project.
  const foreign = sourcesOf(document).find(isForeignSource);
  if (foreign) return `It names ${foreign.slice(0, 30)}`;
  try {
    savable(opened(document));
  } catch (error) {
    return (error as Error).message;
  }
  return undefined;
}

/** How many effects a clip has, with those on its parts. */
const effectsOf = (project: Project, id: string) =>
  project.layers
    .filter((clip) => clip.id === id || wholeOf(clip) === id)
    .reduce((sum, clip) => sum + clipEffects(project, clip.id).length, 0);

/** `theirs` is what the other side has: nothing else can be chosen. */
export function choiceProblem(
  project: StoredProject,
  conflicts: readonly Conflict[],
  theirs: Project,
): string | undefined {
  for (const { path, remote } of conflicts) {
    const [list, id, field] = path;
    const isClip = list === 'layers' && !field;
    const other = isClip && theirs.layers.find((clip) => clip.id === id);
    if (other && !remote) return `${id} was not deleted`;
    let chosen: StoredProject;
    try {
      chosen = withChoice(project, path, remote);
    } catch (error) {
      return `${path.join('/')}: ${(error as Error).message}`;
    }
    const problem = problemOf(chosen);
    if (problem) return `${path.join('/')}: ${problem}`;
    if (other && clipEffects(theirs, other.id).length && !effectsOf(opened(chosen), other.id)) {
      return `${id} comes without its effects`;
    }
  }
  return undefined;
}

/**
 * Whether both want something of the same value. What comes of it may be the same in each order: moves add up, though who moves
 * a clip wants it to be at a place, and another colour of a hidden clip is not seen.
 */
function isSameMatter({ film: { layers } }: Copy, parts: readonly Layer[], a: Work, b: Work): boolean {
  /** A group moves with the only clip in it, and its sound. */
  const homeOf = (id: string): string => {
    const groupId = [...layers, ...parts].find((clip) => clip.id === id && clip.groupId)?.groupId;
    const members = [...layers, ...parts].filter((clip) => clip.groupId === groupId);
    const films = new Set(members.map((clip) => clip.id.replace(/-audio$/, '')));
    return groupId && films.size === 1 ? homeOf(groupId) : id;
  };
  const wholeOf = (id: string) => parts.find((clip) => clip.id === id)?.partOf?.clip ?? id;
  // What a clip is called in the second half of a cut group, and its sound, name it too.
  const clipsOf = ({ args: { clip, clips = clip ? [clip] : [] } }: Work): string[] =>
    clips.map((id: string) => homeOf(wholeOf(id).replace(/--p[0-9a-z]+$|-audio$/, '')));
  return matterOf(a) === matterOf(b) && clipsOf(a).some((id) => clipsOf(b).includes(id));
}

/** What loops can't be cut, and no effect changed that is gone. */
const MATTERS: Readonly<Record<string, string>> = {
  loop: 'cut',
  removeEffect: 'changeEffect',
  moveSome: 'move',
  closeGap: 'move',
  lengthen: 'trim',
  join: 'group',
  leave: 'group',
};
const matterOf = ({ kind }: Work) => MATTERS[kind] ?? kind;

/** Whether a film was moved for an intro or a still that is gone again: nothing tells any more why it lies where it does. */
const isMovedForNothing = (works: readonly Work[]) =>
  works.some(({ kind, byAgent, args }) => {
    const made = kind === 'freeze' && byAgent ? `${args.clip}-hold` : args.id;
    const removal = works.find((work) => /remove/i.test(work.kind) && work.args.clip === made);
    const hasMoved =
      kind === 'newClip' ? /^ripple/.test(removal?.kind ?? '') : /intro|insert|freeze/.test(kind);
    return removal && hasMoved;
  });

/** Whether one side has deleted a clip on which the other one has worked. */
function isDeletedWork(id: string | undefined, base: Copy, sides: readonly Copy[]): boolean {
  const stateIn = ({ film }: Copy) => {
    const clip = film.layers.find((other) => other.id === id);
    return clip && JSON.stringify([clip, clipEffects(film, clip.id).map(({ segment }) => segment)]);
  };
  const [before, ...after] = [base, ...sides].map(stateIn);
  return before !== undefined && after.includes(undefined) && after.some((now) => now && now !== before);
}

/**
 * Whether one side has given a group other times, or another look, and dissolved it, while the other one has put something into it: what
 * became of the group is in no document any more.
 */
function isUntold(works: readonly Work[], others: readonly Work[]): boolean {
  return works.some(
    ({ kind, args: { clip } }, index) =>
      kind === 'ungroup' &&
      works
        .slice(0, index)
        .some(
          ({ kind, args }) =>
            [args.clip, args.track, ...(args.clips ?? [])].includes(clip) &&
            /move|closeGap|groupSpeed|hideTrack|place|look/.test(kind),
        ) &&
      others.some(({ args }) => args.group === clip),
  );
}

/** Whether a clip that the other side moves was trimmed at a speed that it no longer has: how far that has moved it is in no document. */
const isSpeedUntold = (works: readonly Work[], others: readonly Work[]) =>
  others.some(({ kind, args: { clip } }) => {
    const kinds = works.filter(({ args }) => args.clip === clip).map((work) => work.kind);
    return kind === 'move' && /speed.*trim.*speed/.test(`${kinds}`);
  });

/**
 * By how many frames clips and effects may lie beside: each new speed or frame rate rounds to frames, and a slower speed then makes more of
 * them.
 */
export function framesBeside(works: readonly Work[]): number {
  const beside = new Map<string, { speed: number; frames: number }>();
  for (const { args } of works) {
    const { clip, fps, speed = fps && 1 } = args;
    if (!speed) continue;
    const last = beside.get(clip) ?? { speed: 1, frames: 0 };
    beside.set(clip, { speed, frames: 0.5 + (last.frames * last.speed) / speed });
  }
  return Math.ceil(Math.max(0, ...[...beside.values()].map(({ frames }) => frames)));
}

/** What is wrong with the merge of both sides' work, if anything is. */
export function mergeFault({ base, local, remote, form, saved }: Sides): Fault | undefined {
  if (problemOf(base)) return undefined;
  const start = new Copy(base);
  const [mine, theirs] = [play(base, local), play(base, remote)];
  if (mine.refused.length || theirs.refused.length) return undefined;
  let merged: ReturnType<typeof mergedIn>;
  let hasOutput = base.output !== undefined;
  try {
    const { copy } = saved ? play(base, saved) : mine;
    merged = mergedIn(form, [start, copy, theirs.copy]);
    // Somebody chooses first.
    if (saved && merged.conflicts.length) return undefined;
    if (saved) merged = mergedNext(merged.project, [copy, mine.copy]);
    const { base: before, disk, proposal } = merged.sides;
    // The editor gives one to a document that has none, as long as that is then. Who asks for the same has changed nothing.
    const isAsked = (works: readonly Work[], { output }: StoredProject) =>
      works.some(({ kind }) => kind === 'output') && JSON.stringify(output) !== JSON.stringify(before.output);
    hasOutput ||= isAsked(local, disk) || isAsked(remote, proposal);
  } catch (error) {
    return { kind: 'error', what: (error as Error).stack! };
  }
  const { project, conflicts } = merged;
  // Then the editor saves first.
  if (form === 'live' && conflicts.length) return undefined;
  const closed = problemOf(project);
  if (closed) return { kind: 'closed', what: closed };
  const choice = choiceProblem(project, conflicts, saved ? opened(merged.sides.proposal) : theirs.copy.film);
  if (choice) return { kind: 'choice', what: choice };
  const bothWays = [[local, remote] as const, [remote, local] as const];
  const isLost = ([works, others]: (typeof bothWays)[number]) =>
    isUntold(works, others) || isSpeedUntold(works, others) || isMovedForNothing(works);
  if (bothWays.some(isLost)) return undefined;
  const film = opened(project);
  const frames = Math.max(...[local, remote].map(framesBeside));
  const hasMadeRoom = mine.copy.madeRoom || theirs.copy.madeRoom;
  const oldTracks = new Set(start.film.tracks!.map(({ id }) => id));
  const isBrought = (clip: Layer) => !oldTracks.has(clipTrackId(clip));
  /** What each side has put onto tracks of its own. */
  const brought = [mine, theirs].map(
    ({ copy }) => new Set(copy.film.layers.filter(isBrought).map(({ id }) => id)),
  );
  const difference = ({ film: wanted, madeRoom }: Copy, found: Project) => {
    const [a, b] = [wanted, found].map(({ output }) => JSON.stringify(output));
    if (hasOutput && a !== b) return `output ${a} → ${b}`;
    const change = (part: (project: Project) => Project) => filmDifference(part(wanted), part(found), frames);
    if (madeRoom || hasMadeRoom) return change(unstacked);
    const seen = change((project) => project);
    // Whose new track lies in front of the other side's is nobody's wish.
    const isRestacked =
      seen &&
      brought.every(({ size }) => size) &&
      !change(unstacked) &&
      brought.every((ids) => !change((project) => without(project, ids)));
    return isRestacked ? undefined : seen;
  };

  if (!conflicts.length) {
    // Nearly every merge is found here, before all other orders are tried.
    const isAfter = (works: readonly Work[], others: readonly Work[]) => {
      const { copy, refused } = play(base, [...works, ...others]);
      return !refused.length && !difference(copy, film);
    };
    if (isAfter(local, remote) || isAfter(remote, local)) return undefined;
    // Both have moved a clip to the same place, or the like.
    if ([mine, theirs].every(({ copy }) => !difference(copy, film))) return undefined;
  }

  /** Whether the gap of a deleted clip was closed is in no document where nothing lay behind it. */
  const withGaps = (works: readonly Work[], { copy }: { copy: Copy }): readonly Work[] => {
    const open = works.map((work) => (/^rippleRemove/.test(work.kind) ? { ...work, kind: 'remove' } : work));
    const isOther = open.some(({ kind }, index) => kind !== works[index]!.kind);
    return isOther && !difference(copy, play(base, open).copy.film) ? open : works;
  };
  const [myGaps, theirGaps] = [withGaps(local, mine), withGaps(remote, theirs)];
  const orders = [
    ...interleaved(local, remote),
    ...(myGaps === local && theirGaps === remote ? [] : interleaved(myGaps, theirGaps)),
  ].map((works) => play(base, works));
  const fewest = orders.reduce((best, order) => (order.refused.length < best.refused.length ? order : best));
  // One has cut, or stopped, what the other one takes out: no order tells what is left of it.
  const isStretch = ({ kind }: Work) => /^(cutOut|addRest)$/.test(kind);
  if (fewest.refused.length && orders.some(({ refused }) => refused.some(isStretch))) return undefined;
  /** Whether the other side has deleted the clip from which another one was to take over. */
  const isFromDeleted = ({ kind, side, args }: Work) => {
    const { film } = (side === 'local' ? theirs : mine).copy;
    return kind === 'transition' && film.layers.every(({ id }) => id !== args.from);
  };
  /** Whether the other side has taken away what the refused work did, wherever that could be done before. */
  const isInVain = (refused: readonly Work[]) => {
    if (refused.every(isFromDeleted)) return true;
    const rest = fewest.works.filter((work) => !refused.includes(work));
    return !difference(fewest.copy, play(base, rest).copy.film);
  };
  const possible = orders.filter(
    ({ refused }) => refused.length === fewest.refused.length || isInVain(refused),
  );
  /** All that one side may have done: no document tells in which order, nor what was done in vain. */
  const waysTo = (works: readonly Work[], { copy: { film: own } }: typeof mine) =>
    likeWorks(works, start.film, own).filter((some) => {
      const { copy, refused } = play(base, some);
      return !refused.length && !difference(copy, own);
    });
  if (conflicts.length) {
    const rests = [...local, ...remote].flatMap(({ kind, args: { clip, id: rest } }) =>
      kind === 'addRest' ? [{ id: rest, partOf: { clip } } as Layer] : [],
    );
    const parts = [...rests, ...[mine, theirs].flatMap((side) => side.copy.film.layers)];
    const areApart = (works: readonly Work[], others: readonly Work[]) =>
      !works.some((work) => others.some((other) => isSameMatter(start, parts, work, other)));
    const [first, ...rest] = orders;
    const isFree =
      orders.every(({ refused }) => !refused.length) &&
      rest.every(({ copy }) => !difference(first!.copy, copy.film)) &&
      !conflicts.some(({ path: [, id] }) => isDeletedWork(id, start, [mine.copy, theirs.copy])) &&
      [local, ...waysTo(local, mine)].every((some) =>
        [remote, ...waysTo(remote, theirs)].every((others) => areApart(some, others)),
      );
    if (isFree) return { kind: 'needless conflict', what: conflicts.map(({ key }) => key).join(' ') };
  }
  let what: string | undefined;
  for (const { copy } of possible) {
    const found = difference(copy, film);
    if (!found) return undefined;
    what = what ? `${what} | ${found}` : found;
  }
  /** What both have done alike can only be done once. */
  const isRepeated = ({ kind, args, side }: Work) =>
    (side === 'local' ? remote : local).some(
      (other) => other.kind === kind && JSON.stringify(other.args) === JSON.stringify(args),
    );
  // What can't be done to a film that was cut could have been done before.
  const ways = [waysTo(local, mine), waysTo(remote, theirs)] as const;
  const isWanted = (copy: Copy) => !difference(copy, film);
  if (leadsTo(base, ways, isWanted, (work) => isFromDeleted(work) || isRepeated(work))) return undefined;
  const [myWays, theirWays] = [
    [local, ...ways[0]],
    [remote, ...ways[1]],
  ];
  const onlyOnce = myWays.flatMap((mine) => theirWays.flatMap((theirs) => withoutRepeats(mine, theirs)));
  if (onlyOnce.some((works) => isWanted(play(base, works).copy))) return undefined;
  if (!conflicts.length) {
    const sides = [mine, theirs].map(({ copy }) => copy.film);
    return isMixed(film, { orders, sides }, frames) ? undefined : { kind: 'lost', what: what! };
  }
  /** Of what the person has cut, only some parts may be kept from being deleted. */
  const inParts = (work: Work): Work[][] => {
    const { clip, clips = [clip] } = work.args;
    const parts = /remove/i.test(work.kind)
      ? mine.copy.film.layers.filter(({ id, partOf }) => clips.includes(partOf?.clip) || clips.includes(id))
      : [];
    if (parts.length < 2) return [[work]];
    const kind = work.args.clips ? 'remove' : work.kind;
    const works = parts.map(({ id }) => ({
      ...work,
      kind,
      side: 'local' as const,
      args: { ...work.args, clip: id },
    }));
    return [[work], ...subsets(works.map((one) => [[one]])).slice(1)];
  };
  // What the other side has put onto its own canvas stands alike on the person's, though no edit has put it there.
  const isCanvas = conflicts.some(({ path }) => /^(width|height)$/.test(path[0]!));
  const placed = new Set(
    remote.filter(({ kind }) => isCanvas && kind === 'place').map(({ args }) => args.clip),
  );
  const isPlaced = (clip: Layer) => [clip, ...groupAncestors(film, clip)].some(({ id }) => placed.has(id));
  const disputed = new Set(
    conflicts.flatMap(({ path, local: mine, remote: theirs }) => [
      path[1],
      ...[mine, theirs].map((value) => isRecord(value) && value.clipId),
    ]),
  );
  // Of what conflicts, the other side's may be missing; whatever else there is, somebody has made so.
  const unexplained = new Map<Layer, string>();
  for (const clip of namedClips(film)) {
    if (!disputed.has(clip.id) && !isPlaced(clip)) unexplained.set(clip, '');
  }
  for (const some of subsets(remote.map(inParts))) {
    for (const works of interleaved(local, some)) {
      const wanted = play(base, works).copy.film;
      for (const [clip, other] of unexplained) {
        const change = filmDifference(alone(wanted, clip), alone(film, clip), frames);
        if (!change) unexplained.delete(clip);
        else if (!other) unexplained.set(clip, change);
      }
      if (!unexplained.size) return undefined;
    }
  }
  const [[{ id }, change]] = [...unexplained] as [[Layer, string]];
  return {
    kind: 'lost beside a conflict',
    what: `${conflicts.map(({ key }) => key).join(' ')}: ${id} ${change}`,
  };
}

/** Every choice of some of the items, each in any of its forms. */
function subsets<T>([forms, ...others]: readonly T[][][]): T[][] {
  if (!forms) return [[]];
  return subsets(others).flatMap((some) => [some, ...forms.map((form) => [...form, ...some])]);
}
