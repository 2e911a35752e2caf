/** For tests: what comes out when one side undoes its work after the other one has built on that. */

import { clipEnd, clipStart, clipTrackId, playsInStep } from '#core/clips/clips.ts';
import { isCutBy, type Span } from '#core/clips/time-span.ts';
import { soundId } from '#core/edits/split-sound.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Project, VideoSettings } from '#core/records/project.ts';
import type { Copy } from './copy.ts';
import { opened } from './documents.ts';
import { alone, filmDifference, unstacked, without } from './film-difference.ts';
import { type Form, mergedIn } from './forms.ts';
import { isMovedForNothing } from './matters.ts';
import { play } from './orders.ts';
import { choiceProblem, type Fault, framesBeside, problemOf } from './outcome.ts';
import { clipOf, type Work } from './work-parts.ts';

export interface Undoing {
  /** Without the work that is undone, with it, and with what the other side has made of that. */
  copies: readonly [before: Copy, saved: Copy, theirs: Copy];
  undone: readonly Work[];
  built: readonly Work[];
  form: Form;
}

/** What is wrong with the merge, unless the other side's work could as well have been done to the film from before. */
export function undoFault(base: StoredProject, undoing: Undoing): Fault | undefined {
  const { copies, undone, built, form } = undoing;
  const [before, saved, theirs] = copies;
  if (isMovedForNothing(built)) return undefined;
  const { project, conflicts } = mergedIn(form, [saved, before, theirs]);
  // Then the editor saves first.
  if (form === 'live' && conflicts.length) return undefined;
  const closed = problemOf(project);
  if (closed) return { kind: 'closed', what: closed };
  const choice = choiceProblem(project, conflicts, theirs.film);
  if (choice) return { kind: 'choice', what: choice };
  if (conflicts.length) return undefined;
  const film = unstacked(opened(project));
  // A film is frozen and drawn out at one of its frames, of which a fast one passes more.
  const isOfFrames = built.some(({ kind }) => /^(freeze|extend)$/.test(kind));
  const speeds = undone.map(({ args }) => (isOfFrames && args.speed) || 1);
  const back = undone.flatMap((work) => inverseOf(work, [before.film, saved.film], built) ?? []);
  const frames = framesBeside([...undone, ...built, ...back]) * Math.max(1, ...speeds);
  const old = new Set([before, saved].flatMap((copy) => copy.film.layers.map(({ id }) => id)));
  const added = film.layers.filter(({ id }) => !old.has(id));
  const ids = new Set(added.map(({ id }) => id));
  /** New clips may stay where the other side sees them, whatever has become of the others. */
  const areLeft = (wanted: Project) =>
    added.length > 0 &&
    !filmDifference(without(wanted, ids), without(film, ids), frames) &&
    added.every((clip) =>
      [wanted, theirs.film].some((one) => !filmDifference(alone(one, clip), alone(film, clip), frames)),
    );
  // The other side has deleted all that it has seen, and new clips have moved nothing in an empty film.
  const seen = new Set(saved.film.layers.map(({ id }) => id));
  if (isEmptied(copies) && areLeft(without(before.film, seen))) return undefined;
  let what = '';
  for (const works of waysTo(film, base, undoing)) {
    const wanted = play(base, works);
    const shown = unstacked(wanted.copy.film);
    const change = !wanted.refused.length && filmDifference(shown, film, frames);
    if (change && !filmDifference(heardInStep(shown, film, built), film, frames)) return undefined;
    if (!change || (!wanted.refused.length && areLeft(shown))) return undefined;
    what = what ? `${what} | ${change}` : change;
  }
  return { kind: 'lost', what };
}

/** What the other side may be said to have done to the film from before. */
function waysTo(film: Project, base: StoredProject, { copies, undone, built }: Undoing): Work[][] {
  const films = [copies[0].film, copies[1].film] as const;
  const works = built.map((work) => movedAlong(work, film, copies[2].film));
  const ways = [
    works,
    [...built],
    works.flatMap(asSeen),
    works.flatMap((work) => movedOnce(work, films[0], undone)),
    works.map((work) => keptWithGroup(work, films)),
    works.map((work) => movedWithGroup(work, films[1])),
    works.map(asPart),
    built.map((work) => movedBack(work, undone)),
    works.map((work) => putBefore(work, films[1])),
    works.flatMap((work, index) =>
      work.kind === 'trimGroup'
        ? trimmedAlone(work, play(base, [...undone, ...built.slice(0, index)]).copy)
        : work,
    ),
    works.filter((work) => !undone.some((other) => takesBack(work, other))),
    works.map((work) => movedWithAll(work, copies)),
    works.map((work) => movedWithFilm(work, copies)),
    // An agent that hasn't seen an effect hasn't left it where it was.
    ...(undone.some(({ kind }) => kind === 'removeEffect')
      ? [works.map((work) => ({ ...work, byAgent: false, isByHand: false }))]
      : []),
    built.map((work) => copiedBehind(work, copies[0].film)),
    isEmptied(copies) ? withLastCanvas(works) : works,
    // What has changed nothing in the end is in no document.
    ...(filmDifference(copies[1].film, copies[2].film, 0) ? [] : [[]]),
    // Nor is the order in which two edits were done that lead to the same film either way.
    ...(isSameReversed(base, copies[2].film, [undone, built]) ? [works.toReversed()] : []),
    works.map((work) => movedThere(work, copies)),
    [...undone.flatMap(cutsOf), ...works],
    works.flatMap((work) => movedAlone(work, copies)),
    works.flatMap((work) => movedWithScene(work, undone)),
  ];
  // Its work may as well have come before the other one was undone.
  const undoing = undone.flatMap((work) => inverseOf(work, films, built) ?? []);
  if (undoing.length < undone.length) return ways;
  // What lay behind another clip may lie there again.
  const back = undone.flatMap((work) => (isBehind(work, films[0]) ? { ...work, kind: 'closeGap' } : []));
  return [
    ...ways,
    ...[undoing, ...(back.length === undone.length ? [back] : [])].flatMap((last) =>
      [works, built].map((some) => [...undone, ...some, ...last]),
    ),
  ];
}

function isSameReversed(
  base: StoredProject,
  theirs: Project,
  [undone, built]: readonly [readonly Work[], readonly Work[]],
): boolean {
  if (built.length < 2) return false;
  const { copy, refused } = play(base, [...undone, ...built.toReversed()]);
  return !refused.length && !filmDifference(copy.film, theirs, 0);
}

/** Who moves a clip wants it where they have put it, whatever had pushed it on before. */
function movedThere(work: Work, [before, , theirs]: Undoing['copies']): Work {
  const [was, is] = [before, theirs].map(({ film }) => film.layers.find(({ id }) => id === work.args.clip));
  if (work.kind !== 'move' || !was || !is) return work;
  return { ...work, args: { ...work.args, by: clipStart(is) - clipStart(was) } };
}

/** Who has moved a film whose sound began elsewhere may have left that where it was. */
function movedAlone(work: Work, [_, saved, theirs]: Undoing['copies']): Work[] {
  const { clip, by } = work.args;
  const sound = work.kind === 'move' ? soundId(clip) : '';
  const [was, is] = [saved, theirs].map(({ film }) => film.layers.find(({ id }) => id === sound));
  const isLeft = was && is && clipStart(was) === clipStart(is);
  return isLeft ? [work, { ...work, args: { clip: sound, by: -by } }] : [work];
}

/** Who has moved a scene has moved what was in it then. */
function movedWithScene(work: Work, undone: readonly Work[]): Work[] {
  const joined = undone.filter(({ kind, args }) => kind === 'toScene' && args.scene === work.args.scene);
  if (work.kind !== 'moveScene' || !joined.length) return [work];
  return [
    work,
    ...joined.map(({ args: { clip } }) => ({ ...work, kind: 'move', args: { clip, by: work.args.by } })),
  ];
}

/** The edit that undoes another one, whatever was done since. */
function inverseOf(
  work: Work,
  [{ layers, width, height, fps }, saved]: readonly [Project, Project],
  built: readonly Work[],
): Work | undefined {
  const { clip, id, by, edge } = work.args;
  if (by) return { ...work, args: { ...work.args, by: -by } };
  const drawnOut = () => ({
    args: { clip, edge, to: Reflect.get(layers.find((old) => old.id === clip)!.video!, edge) },
  });
  const inverses: Record<string, () => Partial<Work>> = {
    canvas: () => ({ args: { width, height } }),
    frameRate: () => ({ args: { fps } }),
    speed: () => ({ args: { clip, speed: layers.find((old) => old.id === clip)!.video!.speed } }),
    groupSpeed: () => ({ args: { clip, speed: layers.find((old) => old.id === clip)!.groupSpeed ?? 1 } }),
    extend: drawnOut,
    trimAlong: drawnOut,
    insert: () => ({ kind: 'rippleRemoveAll', args: { clip: id } }),
    reorder: () => {
      const old = layers.find((one) => one.id === clip)!;
      const later = layers.filter(
        (one) => clipTrackId(one) === clipTrackId(old) && clipStart(one) > clipStart(old),
      );
      const [next] = later.sort((a, b) => clipStart(a) - clipStart(b));
      return { args: { clip, before: next?.id } };
    },
    closeGap: () => {
      const moved = layers.filter(
        (old) => !old.groupId && clipStart(old) !== clipStart(clipOf(saved, old.id)),
      );
      const [first] = moved;
      const back = first ? clipStart(first) - clipStart(clipOf(saved, first.id)) : 0;
      return { kind: 'moveSome', args: { clips: moved.map((one) => one.id), by: back } };
    },
    join: () => ({ kind: 'leave', args: { clip } }),
    leave: () => ({ kind: 'join', args: { clip, group: layers.find((old) => old.id === clip)!.groupId } }),
    group: () => ({ kind: 'ungroup', args: { clip: id } }),
    ungroup: () => {
      const held = layers.flatMap((one) => (one.groupId === clip ? one.id : []));
      const rests = built.flatMap(({ kind, args }) =>
        kind === 'addRest' && held.includes(args.clip) ? args.id : [],
      );
      return { kind: 'group', args: { clips: [...held, ...rests], id: clip } };
    },
  };
  const inverse = inverses[work.kind]?.();
  return inverse && { ...work, ...inverse };
}

/** Who deletes a film may leave its sound, and that may go along where the film is drawn to the one before it. */
function asSeen(work: Work): Work[] {
  if (work.kind === 'remove') return [{ ...work, byAgent: false }];
  if (work.kind !== 'closeGap') return [work];
  return [work, { ...work, args: { clip: soundId(work.args.clip) } }];
}

/** New clips go along with the film, or stay, and a copy may lie right behind the clip that was copied. */
function movedAlong(work: Work, film: Project, theirs: Project): Work {
  const { kind, args } = work;
  if (kind === 'duplicate' && !film.layers.some(({ id }) => id === args.written.id)) return work;
  // It may have been moved since, or deleted again.
  const { id } = args.captions?.[0] ?? args;
  const isThere = [film, theirs].every(({ layers }) => layers.some((clip) => clip.id === id));
  if (!isThere || !/^(newClip|captions|duplicate)$/.test(kind)) return work;
  const by =
    kind === 'duplicate'
      ? clipEnd(clipOf(film, args.written.id)) - args.start
      : clipStart(clipOf(film, id)) - clipStart(clipOf(theirs, id));
  if (!by) return work;
  const moved = <T extends Span>(one: T): T => ({ ...one, start: one.start + by, end: one.end + by });
  return { ...work, args: args.captions ? { ...args, captions: args.captions.map(moved) } : moved(args) };
}

/** A copy lies right behind the clip that was copied, wherever that was moved. */
function copiedBehind(work: Work, { layers }: Project): Work {
  const { written, start, end } = work.args;
  const clip = work.kind === 'duplicate' && layers.find(({ id }) => id === written.id);
  if (!clip) return work;
  return { ...work, args: { ...work.args, start: clipEnd(clip), end: clipEnd(clip) + end - start } };
}

/** Whether a clip was moved that lay right behind another one on its track. */
function isBehind({ kind, args }: Work, { layers }: Project): boolean {
  const moved = kind === 'move' ? layers.filter(({ id }) => id === args.clip) : [];
  return moved.some((clip) =>
    layers.some((one) => clipTrackId(one) === clipTrackId(clip) && clipEnd(one) === clipStart(clip)),
  );
}

/** Who has put an intro into the film has put it before the first clip that was there. */
function putBefore(work: Work, { layers }: Project): Work {
  const [first] = layers.filter(({ groupId }) => !groupId).sort((a, b) => clipStart(a) - clipStart(b));
  if (work.kind !== 'intro' || !first) return work;
  return { ...work, kind: 'insert', args: { ...work.args, before: first.id } };
}

/** New clips go back with all that something had pushed on. */
function movedBack(work: Work, undone: readonly Work[]): Work {
  const { start, end, from } = work.args;
  const by = undone.reduce((sum, { kind, args }) => sum + (/^(intro|insert)$/.test(kind) && args.length), 0);
  if (by && work.kind === 'newMember') return { ...work, args: { ...work.args, from: from - by } };
  const isBehind = /^(newClip|duplicate)$/.test(work.kind) && start >= by;
  return by && isBehind ? { ...work, args: { ...work.args, start: start - by, end: end - by } } : work;
}

/**
 * Several clips were moved together. What lies in a group again has moved with that, and each clip of one that is gone has moved. One that
 * was moved to where it lay before is there.
 */
function movedOnce(work: Work, { layers }: Project, undone: readonly Work[]): Work[] {
  if (!/^move(Some)?$/.test(work.kind)) return [work];
  const { clip, clips = [clip], by }: { clip: string; clips?: string[]; by: number } = work.args;
  const partsOf = (id: string): string[] =>
    undone.find(({ kind, args }) => kind === 'group' && args.id === id)?.args.clips ?? [id];
  const isBack = (id: string) =>
    undone.some(({ args }) => args.by === -by && [args.clip, ...(args.clips ?? [])].includes(id));
  const all = clips.flatMap(partsOf);
  const isMoved = (id: string | undefined) => id !== undefined && all.includes(id);
  const left = all.filter((id) => !isMoved(layers.find((clip) => clip.id === id)?.groupId) && !isBack(id));
  return left.length ? [{ ...work, kind: 'moveSome', args: { clips: left, by } }] : [];
}

/** The curve of a sound stays with what it was drawn for. A fade gets longer with the group around it, and so does a new clip in that. */
function keptWithGroup(work: Work, films: readonly [Project, Project]): Work {
  const { clip, value, group, length } = work.args;
  if (work.kind === 'newMember') {
    const [then, now] = films.map(({ layers }) => layers.find(({ id }) => id === group)?.groupSpeed ?? 1);
    return { ...work, args: { ...work.args, length: (length * now!) / then! } };
  }
  const [was, is] = films.map(({ layers }) => layers.find(({ id }) => id === clip)?.video);
  if (!/^(fade|volumeCurve)$/.test(work.kind) || !was || !is) return work;
  const [rate, cut] = [is.speed / was.speed, (is.start - was.start) / was.speed];
  const { volumeKeys, ...fades } = value as Partial<VideoSettings>;
  const keys = volumeKeys?.map((key) => ({ ...key, time: key.time * rate + cut }));
  const longer = Object.entries(fades).map(([edge, seconds]) => [edge, Number(seconds) * rate]);
  return {
    ...work,
    args: { clip, value: { ...Object.fromEntries(longer), ...(keys && { volumeKeys: keys }) } },
  };
}

/** Whether the other side has left nothing of the film, if that had anything in it. */
const isEmptied = ([, { film }, theirs]: Undoing['copies']) =>
  film.layers.every(({ id }) => !theirs.film.layers.some((clip) => clip.id === id));

/** In an empty film nobody sees more than its last canvas. */
const withLastCanvas = (works: readonly Work[]): Work[] =>
  works.filter((work) => work.kind !== 'canvas' || work === works.findLast(({ kind }) => kind === 'canvas'));

/** Whoever has moved all that was there has moved the film, with what comes back to it. */
function movedWithAll(work: Work, [before, , theirs]: Undoing['copies']): Work {
  const idsIn = ({ film }: Copy) => film.layers.flatMap(({ id, groupId }) => (groupId ? [] : id));
  const isAll = work.kind === 'moveSome' && idsIn(theirs).every((id) => work.args.clips.includes(id));
  return isAll
    ? { ...work, args: { ...work.args, clips: [...new Set([...work.args.clips, ...idsIn(before)])] } }
    : work;
}

/** Whoever has moved the sound of a film that was deleted has moved that, too: it comes back to its sound. */
function movedWithFilm(work: Work, [before, saved]: Undoing['copies']): Work {
  if (!/^move(Some)?$/.test(work.kind)) return work;
  const { clip, clips = [clip], by }: { clip: string; clips?: string[]; by: number } = work.args;
  const isIn = ({ film }: Copy, id: string) => film.layers.some((one) => one.id === id);
  const films = before.film.layers.flatMap(({ id }) =>
    clips.includes(soundId(id)) && !clips.includes(id) && !isIn(saved, id) ? id : [],
  );
  return films.length ? { ...work, kind: 'moveSome', args: { clips: [...clips, ...films], by } } : work;
}

/** A sound that the other side hasn't moved itself may as well play with its film, wherever that has been drawn. */
function heardInStep(wanted: Project, film: Project, built: readonly Work[]): Project {
  const isMoved = (id: string) =>
    built.some(({ kind, args }) => /^move/.test(kind) && [args.clip, ...(args.clips ?? [])].includes(id));
  const layers = wanted.layers.map((clip) => {
    const now = film.layers.find(({ id }) => id === clip.id);
    const isInStep =
      now && film.layers.some((one) => playsInStep(now, one, () => soundId(one.id) === now.id));
    return isInStep && !isMoved(clip.id) ? { ...clip, timing: now.timing! } : clip;
  });
  return { ...wanted, layers };
}

/** Whoever has moved the only clip in a group has moved that. */
function movedWithGroup(work: Work, { layers }: Project): Work {
  const group = layers.find(({ id }) => id === work.args.clip)?.groupId;
  const isAlone = group && layers.filter(({ groupId }) => groupId === group).length === 1;
  return work.kind === 'move' && isAlone ? { ...work, args: { ...work.args, clip: group } } : work;
}

/** Whether the other side has taken back itself what is undone. */
function takesBack({ kind, args }: Work, undone: Work): boolean {
  // An effect may look otherwise by then.
  const named = ({ effect, ...rest }: Work['args']) => JSON.stringify({ ...rest, effect: effect?.preset });
  return kind === undone.kind && named({ ...args, by: -args.by }) === named(undone.args);
}

/** What comes back into a trimmed group is there as a whole, beside what was trimmed. */
function trimmedAlone(work: Work, saved: Copy): Work[] {
  const { clip, edge, to } = work.args;
  const time = saved.toTimeline(clipOf(saved.film, clip), to);
  return saved.members(clip).flatMap((member): Work | [] => {
    const span = saved.span(member);
    const args = { clip: member.id, edge, to: saved.toContent(member, time) };
    if (isCutBy(time, span)) return { ...work, kind: 'trim', args };
    const isOut = edge === 'start' ? span.end <= time : span.start >= time;
    return isOut ? { ...work, kind: 'remove', args: { clip: member.id } } : [];
  });
}

/** An effect on a film goes on in the rest of that as in a part of it. */
function asPart(work: Work): Work {
  const { id, ...stretch } = work.args;
  return work.kind === 'addRest'
    ? { ...work, kind: 'cutOut', byAgent: false, args: { ...stretch, part: id } }
    : work;
}

/** What was done to one part of a clip, or of its sound, needs the cut. */
function cutsOf(work: Work): Work[] {
  const { clip, at, id, to, part } = work.args;
  if (work.kind === 'cut') return [work];
  if (!/^(cutOut|freeze)$/.test(work.kind)) return [];
  // A film and its sound are cut together.
  const other = clip.endsWith('-audio') ? clip.replace(/-audio$/, '') : soundId(clip);
  const [time, name, own] = work.kind === 'freeze' ? [at, id, `${id}-after`] : [to, part, part];
  const parts = [
    { clip, part: own },
    { clip: other, part: `${name}-${other}` },
  ];
  return parts.map((one) => ({ ...work, kind: 'cut', args: { at: time, ...one } }));
}
