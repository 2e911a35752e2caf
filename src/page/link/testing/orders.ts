/** For tests: the orders in which the work of two can be done one after the other. */
import { microseconds } from '#core/base/checks.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Project } from '#core/records/project.ts';
import { Copy } from './copy.ts';
import type { Work } from './work-parts.ts';
import { run } from './works.ts';

const texts = new WeakMap<Work, string>();

/** The same for all works that do the same. */
function textOf(work: Work): string {
  const text = texts.get(work) ?? JSON.stringify(work);
  texts.set(work, text);
  return text;
}

/** A film and what was tried in it. Edits that have nothing to do with each other lead to the same one in any order. */
class State {
  private readonly next = new Map<string, { state: State; isRefused: boolean }>();

  constructor(
    readonly copy: Copy,
    private readonly known = new Map<string, State>(),
  ) {}

  after(work: Work): { state: State; isRefused: boolean } {
    const tried = this.next.get(textOf(work));
    if (tried) return tried;
    const copy = this.copy.fork();
    let isRefused = false;
    try {
      run(copy, work);
    } catch {
      // A cut changes nothing that would be missing.
      isRefused = work.kind !== 'cut';
    }
    // The editor gives new ids each time.
    const text = JSON.stringify(copy.state()).replaceAll(/[0-9a-f]{8}-[0-9a-f-]{27}/g, '');
    const state = this.known.get(text) ?? new State(copy, this.known);
    this.known.set(text, state);
    const result = { state, isRefused };
    this.next.set(textOf(work), result);
    return result;
  }
}

const beginnings = new WeakMap<StoredProject, State>();

function beginning(base: StoredProject): State {
  const begun = beginnings.get(base) ?? new State(new Copy(base));
  beginnings.set(base, begun);
  return begun;
}

interface Played {
  copy: Copy;
  works: readonly Work[];
  refused: Work[];
}

export function play(base: StoredProject, works: readonly Work[]): Played {
  let state = beginning(base);
  const refused = works.filter((work) => {
    const next = state.after(work);
    state = next.state;
    return next.isRefused;
  });
  return { copy: state.copy, works, refused };
}

type Ways = readonly (readonly Work[])[];

/** Whoever tries more films than these takes minutes, and finds next to nothing in them. */
export const MOST_FILMS = 1000;

/**
 * Whether a film comes of both sides' work that `isWanted`. Each side's can be done in any of several ways, but nothing may be impossible,
 * unless `isNeedless`. `choices` are the ways of both that go together.
 */
export function leadsTo(
  base: StoredProject,
  choices: readonly (readonly [Ways, Ways])[],
  isWanted: (copy: Copy) => boolean,
  isNeedless: (work: Work) => boolean,
): boolean {
  /** What is left to do in the films to which several orders have led. */
  const seen = new Map<State, Set<string>>();
  const isSeen = (state: State, left: readonly Ways[]) => {
    const known = seen.get(state) ?? new Set();
    seen.set(state, known);
    const key = JSON.stringify(left.map((lists) => lists.map((works) => works.map(numberOf))));
    return known.has(key) || !known.add(key);
  };
  const numbers = new Map<string, number>();
  const numberOf = (work: Work) => {
    const text = textOf(work);
    if (!numbers.has(text)) numbers.set(text, numbers.size);
    return numbers.get(text);
  };
  const visit = (state: State, [mine, theirs]: readonly [Ways, Ways]): boolean => {
    if (isSeen(state, [mine, theirs])) return false;
    const isDone = [mine, theirs].every((lists) => lists.some((works) => !works.length));
    if (isDone && isWanted(state.copy)) return true;
    return [mine, theirs].some((lists) => {
      const firsts = new Map(lists.flatMap(([work]) => (work ? [[textOf(work), work] as const] : [])));
      return [...firsts].some(([text, work]) => {
        if (seen.size > MOST_FILMS) return false;
        const next = state.after(work);
        if (next.isRefused && !isNeedless(work)) return false;
        const rest = lists.flatMap(([first, ...others]) => (first && textOf(first) === text ? [others] : []));
        return visit(next.state, lists === mine ? [rest, theirs] : [mine, rest]);
      });
    });
  };
  return choices.some((ways) => visit(beginning(base), ways));
}

/** Every way to do both lists of work in their own order, those first that finish one list before the other. */
export function interleaved(local: readonly Work[], remote: readonly Work[]): Work[][] {
  const all = (a: readonly Work[], b: readonly Work[]): Work[][] =>
    a.length && b.length
      ? [
          ...all(a.slice(1), b).map((rest) => [a[0]!, ...rest]),
          ...all(a, b.slice(1)).map((rest) => [b[0]!, ...rest]),
        ]
      : [[...a, ...b]];
  const switches = (works: Work[]) =>
    works.filter((work, at) => at && work.side !== works[at - 1]!.side).length;
  return all(local, remote).sort((a, b) => switches(a) - switches(b));
}

export function permutations<T>(items: readonly T[]): T[][] {
  if (!items.length) return [[]];
  return items.flatMap((first, at) => permutations(items.toSpliced(at, 1)).map((rest) => [first, ...rest]));
}

/** Who cuts or stops a film does so where they see it, also where the other side has let another part of the film play there. */
export function whereSeen(
  works: readonly Work[],
  others: readonly Work[],
  { layers }: Pick<Project, 'layers'>,
): Work[][] {
  const filmOf = ({ args: { clip = '' } }: Work) => clip.replace(/-audio$/, '');
  const moved = works.map((work): Work => {
    const slip = others.find((other) => other.kind === 'slip' && filmOf(other) === filmOf(work));
    if (!slip || !/^(cut|freeze|cutOut|addRest)$/.test(work.kind)) return work;
    const { reverse } = layers.find(({ id }) => id === slip.args.clip)?.video ?? {};
    const late = (time?: number) => time && microseconds(time + (reverse ? -1 : 1) * slip.args.by);
    const { at, from, to } = work.args;
    return { ...work, args: { ...work.args, at: late(at), from: late(from), to: late(to) } };
  });
  return moved.some((work, index) => work !== works[index]) ? [[...others, ...moved]] : [];
}

/** What one side has done to a clip in several steps of one kind, as if it had done so at once. */
function atOnce(works: readonly Work[]): Work[] {
  const steps = new Map<string, Work>();
  for (const work of works) {
    const { kind, args } = work;
    const key = args.by ? `${kind} ${args.clip ?? args.clips}` : `${steps.size}`;
    const by = microseconds((steps.get(key)?.args.by ?? 0) + (args.by ?? 0));
    steps.set(key, by ? { ...work, args: { ...args, by } } : work);
  }
  return [...steps.values()];
}

/** What both have done alike is done once it is done by one of them. Returns the ways of both that go together, if anything is. */
export function withoutRepeats(mine: readonly Work[], theirs: readonly Work[]): [Ways, Ways][] {
  return [...onlyOnce(mine, theirs), ...onlyOnce(atOnce(mine), atOnce(theirs))];
}

function onlyOnce(local: readonly Work[], remote: readonly Work[]): [Ways, Ways][] {
  const wholes = new Map(
    [...local, ...remote].flatMap(({ kind, args }) => (kind === 'cut' ? [[args.part, args.clip]] : [])),
  );
  const wholeOf = (id: string): string => (wholes.has(id) ? wholeOf(wholes.get(id)!) : id);
  // Who has cut a clip before meant all of it.
  const textOf = ({ kind, args }: Work) => {
    const named = args.clip && kind !== 'cut' ? { ...args, clip: wholeOf(args.clip) } : args;
    // An effect may look otherwise by then.
    return JSON.stringify([kind, named], (key, value) => (key === 'effect' && value.preset) || value);
  };
  // Whoever moves a film moves its sound.
  const nameOf = (work: Work) =>
    work.byAgent || /^move/.test(work.kind) ? textOf(work).replace('-audio"', '"') : textOf(work);
  const isAlike = (a: Work, b: Work) => textOf(a) === textOf(b) || nameOf(a) === nameOf(b);
  const movedBy = ({ kind, args: { clip, clips = [clip], by } }: Work): [string[], number] =>
    /^move(Some)?$/.test(kind) ? [clips, by] : [[], 0];
  const without = (works: readonly Work[], others: readonly Work[]) =>
    works.flatMap((work) => {
      if (others.some((other) => isAlike(work, other))) return [];
      const [clips, by] = movedBy(work);
      const isMoved = (clip: string) =>
        others
          .map(movedBy)
          .some(
            ([moved, way]) =>
              way === by && [clip, clip.replace(/-audio$/, '')].some((id) => moved.includes(id)),
          );
      const left = clips.filter((clip) => !isMoved(clip));
      if (left.length === clips.length) return work;
      return left.length ? { ...work, args: { ...work.args, clips: left } } : [];
    });
  const [own, others] = [without(local, remote), without(remote, local)];
  const isSame = (left: readonly Work[], works: readonly Work[]) =>
    `${left.map(textOf)}` === `${works.map(textOf)}`;
  if (isSame(own, local) && isSame(others, remote)) return [];
  return [
    [[local], [others]],
    [[own], [remote]],
  ];
}
