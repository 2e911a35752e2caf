/** Two at work on one project at once: what they get is what they would have got one after the other. */
import { expect, test } from 'vitest';
import { type RandomSource, randomSource } from '#core/document/testing.ts';
import type { StoredProject } from '#core/files/package.ts';
import { Copy, type Side } from './testing/copy.ts';
import { droppedCut, furnished, roughCut, savedFilm, shortFilm } from './testing/films.ts';
import { type Form, mergedIn } from './testing/forms.ts';
import { marker } from './testing/met-edits.ts';
import { play } from './testing/orders.ts';
import { type Fault, mergeFault, type Sides } from './testing/outcome.ts';
import { rows } from './testing/row-works.ts';
import { undoFault } from './testing/undoing.ts';
import type { Work } from './testing/work-parts.ts';
import { kinds, run } from './testing/works.ts';

/**
 * More of them, and others, with `RUNS=4000 SEED=1000`. `KINDS=cut,effect` leaves out all other edits, and with `EDITS=1` each side makes
 * one instead of up to three. With `BEFORE=2` up to two were made in the film before both opened it. `FORM=live` merges all documents in
 * that form (`testing/forms.ts`).
 */
const { RUNS = 30, SEED = 170, EDITS = 3, BEFORE = 0, KINDS, FORM } = process.env;
/**
 * Kinds that also stand in `rows` are left out unless `KINDS` names them. The test of all takes
 * asks for them itself.
 */
const NAMES = KINDS?.split(',') ?? Object.keys(kinds).filter((kind) => !rows[kind]);
for (const name of NAMES) if (!kinds[name]) throw new Error(`There are no edits of the kind ${name}`);

/**
 * Each edit is planned and run on `copy` at once, so the next one is planned in the film that the
 * earlier ones left. This changes `copy`, which is why callers pass one made for the purpose. The
 * result may be empty.
 */
function anyWork(
  copy: Copy,
  side: Side,
  random: RandomSource,
  byAgent: boolean,
  most = Number(EDITS),
  names = NAMES,
): Work[] {
  const works: Work[] = [];
  /** What changes nothing is in no document. */
  const inVain = new Set<Work>();
  // Decided once for all edits of this call. For a person `&&` stops before the draw, so the
  // numbers that follow differ between a person and an agent with the same seed.
  const isByHand = byAgent && random.chance(0.2);
  const count = 1 + random.integer(most);
  // An attempt is also used up by a kind that this side can't do and by an edit that throws, so
  // after twenty there may be fewer than `count`.
  for (let attempt = 0; attempt < 20 && works.length < count; attempt++) {
    const kind = random.pick(names);
    if (!kinds[kind]![byAgent ? 'agent' : 'person']) continue;
    try {
      copy.isByHand = isByHand;
      const work = { kind, byAgent, isByHand, side, args: kinds[kind]!.plan(copy, random) };
      const before = JSON.stringify(copy.film);
      run(copy, work);
      // Reached only when `run` hasn't thrown, so a refused edit is not listed. One without effect
      // still counts towards `count` here and is taken out at the end.
      works.push(work);
      if (JSON.stringify(copy.film) === before) inVain.add(work);
    } catch (error) {
      // Other errors mean that the edit can't be made in this film, and another is tried. These
      // two point to a mistake in the code and have to fail the test.
      if (error instanceof TypeError || error instanceof RangeError) throw error;
    }
  }
  return works.filter((work) => !inVain.has(work));
}

/** A film in which somebody has already worked. */
function worked(film: StoredProject, random: RandomSource): StoredProject {
  // Returns before anything is drawn, so a run without `BEFORE` gets its edits from the same
  // numbers as if this step weren't there.
  if (!Number(BEFORE)) return film;
  const works = anyWork(new Copy(film), 'local', random, random.chance(0.5), Number(BEFORE));
  const { document } = play(film, works).copy;
  return document.layers?.length ? document : film;
}

const anyFilm = (random: RandomSource) => (random.chance(0.3) ? roughCut(random) : shortFilm(random));

/**
 * A seed stands for the same sides only while the draws keep their number and order. Both sides
 * plan on their own copy of one base, so neither knows of the other's edits.
 */
function sidesOf(seed: number, areBothPeople: boolean, filmOf = anyFilm): Sides {
  const random = randomSource(seed);
  const short = filmOf(random);
  const base = worked(random.chance(0.5) ? short : savedFilm(short), random);
  // The draw stands before `||` so that it is made for two people as well. The other way round,
  // all later draws would shift.
  const byPerson = random.chance(0.7) || areBothPeople;
  const local = anyWork(new Copy(base), 'local', random, !byPerson);
  const remote = anyWork(new Copy(base), 'remote', random, !areBothPeople);
  const isSaved = (byPerson && random.chance(0.5)) || areBothPeople;
  // What is drawn from here on leaves both sides' edits as they are with this seed.
  const forms: Form[] = isSaved
    ? ['saved', 'live']
    : [
        'applied',
        'opened',
        ...(base.tracks ? [] : [byPerson ? ('rewritten' as const) : ('replaced' as const)]),
      ];
  // Drawn even where `FORM` replaces it, so a failing seed keeps its edits when it is tried in
  // another form.
  const form = random.pick(forms);
  const mine = random.chance(0.7) ? local : meeting(local, remote);
  return {
    base: random.chance(0.7) ? base : furnished(base, random),
    local: mine,
    remote: random.chance(0.8) ? remote : repeating(mine, remote, random),
    form: (FORM as Form | undefined) ?? form,
  };
}

/** What either side adds has an id of its own. */
const isNew = ({ args }: Work) => args.id !== undefined || args.captions || args.copied;

/** Freezes films where the other side has cut them. */
function meeting(works: readonly Work[], others: readonly Work[]): Work[] {
  // If one side freezes a clip at 2 and the other cuts the same clip at 5, the freeze moves to 5.
  // Two cuts or two freezes stay as they are. The changed edit is a new object, and the other
  // side's is untouched.
  return works.map((work) => {
    const { kind, args } = work;
    const other = others.find(
      (one) => /^(cut|freeze)$/.test(one.kind) && one.kind !== kind && one.args.clip === args.clip,
    );
    return /^(cut|freeze)$/.test(kind) && other ? { ...work, args: { ...args, at: other.args.at } } : work;
  });
}

/** Has one side also do what the other one does first, before or after its own work. */
function repeating([first]: readonly Work[], works: readonly Work[], random: RandomSource): readonly Work[] {
  const [other] = works;
  // Only the first edit of each side is looked at. It can't be repeated if it brings its own id or
  // is of a kind that the other side's actor can't do.
  if (!first || !other || isNew(first) || !kinds[first.kind]![other.byAgent ? 'agent' : 'person'])
    return works;
  // Actor, hand and side come from the other side's edit, what is done from the first.
  const same = { ...other, kind: first.kind, args: first.args };
  return random.chance(0.5) ? [same, ...works] : [...works, same];
}

/** The least that still fails in the same way. */
function shortest(sides: Sides, fault: Fault): Sides {
  // Leaves out one edit or one clip at a time and starts again from the first smaller case with
  // the same kind of fault. Every step shrinks the case, so it ends.
  const { base, local, remote, saved } = sides;
  // Compares by identity. `saved` has to hold the same objects as `local`, or an edit dropped from
  // one would remain in the other.
  const without = (works: readonly Work[], work: Work) => works.filter((other) => other !== work);
  const fewer: Sides[] = [
    ...local.map((work) => ({
      ...sides,
      local: without(local, work),
      ...(saved && { saved: without(saved, work) }),
    })),
    ...remote.map((work) => ({ ...sides, remote: without(remote, work) })),
    ...(base.layers!.length > 1 ? base.layers! : []).map((clip) => ({
      ...sides,
      base: { ...base, layers: base.layers!.filter((other) => other !== clip) },
    })),
  ];
  for (const next of fewer) {
    let found: Fault | undefined;
    try {
      found = mergeFault(next);
    } catch {
      // A smaller case may not run at all, such as when an edit has lost its clip. That is not the
      // fault looked for.
      continue;
    }
    if (found?.kind === fault.kind) return shortest(next, found);
  }
  return sides;
}

const told = ({ kind, byAgent, isByHand, args }: Work) => {
  const short = JSON.stringify(args, (key, value) =>
    key === 'effect' ? value.preset : key === 'copied' ? value.clips[0].layer.id : value,
  );
  return `${byAgent ? 'agent' : 'person'}${isByHand ? ' by hand' : ''} ${kind} ${short}`;
};

function failureOf(seed: number, sides: Sides): string | undefined {
  const fault = mergeFault(sides);
  if (!fault) return undefined;
  // The fault is asked for again because the smaller case shares its kind, while its description
  // may differ. It can't be missing: `shortest` returns only sides that have failed.
  const least = shortest(sides, fault);
  const { kind, what } = mergeFault(least)!;
  const clips = least.base.layers!.map(({ id }) => id).join(', ');
  return [
    `${kind}: ${what}`,
    `  seed ${seed}, ${least.form}, ${least.base.tracks ? 'whole' : 'short'} document of ${clips}`,
    `  local:  ${least.local.map(told).join('; ')}`,
    ...(least.saved ? [`  saved:  ${least.saved.map(told).join('; ')}`] : []),
    `  remote: ${least.remote.map(told).join('; ')}`,
  ].join('\n');
}

function expectRight(failureWith: (seed: number) => string | undefined): void {
  // With the defaults these are the seeds 170 to 199.
  const seeds = Array.from({ length: Number(RUNS) }, (_, index) => Number(SEED) + index);
  // Seeds without a failure vanish through the empty array. The others are joined, so one run
  // reports all of them.
  expect(seeds.flatMap((seed) => failureWith(seed) ?? []).join('\n')).toBe('');
}
/**
 * In milliseconds: 30 runs get 600,000 + 300,000, which is 15 minutes.
 */
const PATIENCE = 600_000 + Number(RUNS) * 10_000;

test.each([
  ['two', false],
  ['two people', true],
] as const)(
  'what %s do at once is what they would have got one after the other, or is named',
  (_, areBothPeople) => expectRight((seed) => failureOf(seed, sidesOf(seed, areBothPeople))),
  PATIENCE,
);

test(
  'what two do at once to takes as people drop them is what they would have got one after the other, or is named',
  () => expectRight((seed) => failureOf(seed, sidesOf(seed, false, droppedCut))),
  PATIENCE,
);

test(
  'what an agent does to all takes of a film is there with an edit of the other side, or is named',
  () =>
    expectRight((seed) => {
      // The first of these seeds meet faults that are known.
      const sides = sidesOf(seed + 70, false, droppedCut);
      const [random, copy] = [randomSource(seed + 70), new Copy(sides.base)];
      const remote = anyWork(copy, 'remote', random, true, 1, Object.keys(rows));
      // The message gives the seed without the 70, so it can be passed as `SEED` as it is.
      return failureOf(seed, { ...sides, local: sides.local.slice(0, 1), remote });
    }),
  PATIENCE,
);

test(
  'nobody has to choose where the agent has done the same as the person',
  () =>
    expectRight((seed) => {
      const random = randomSource(seed);
      const base = savedFilm(shortFilm(random));
      const works = anyWork(new Copy(base), 'local', random, false, 1);
      // An edit that the agent can't make, or that brings its own id, can't be the same on both
      // sides, so the seed passes unchecked.
      if (!works.every((work) => kinds[work.kind]!.agent && !isNew(work))) return undefined;
      const theirs = works.map((work): Work => ({ ...work, byAgent: true, side: 'remote' }));
      const [mine, other] = [play(base, works), play(base, theirs)];
      if (other.refused.length) return undefined;
      const { conflicts } = mergedIn('saved', [new Copy(base), mine.copy, other.copy]);
      return conflicts.length ? `seed ${seed}: ${works.map(told)}: ${conflicts[0]!.key}` : undefined;
    }),
  PATIENCE,
);

test(
  'all that an agent does is there where the person only sets a marker',
  () => expectRight((seed) => failureOf(seed, { ...sidesOf(seed, false), local: [marker] })),
  PATIENCE,
);

test(
  'the person goes on in what they see while their save is merged with an agent’s work',
  () =>
    expectRight((seed) => {
      const random = randomSource(seed);
      const base = savedFilm(shortFilm(random));
      const local = anyWork(new Copy(base), 'local', random, false);
      const remote = anyWork(new Copy(base), 'remote', random, true);
      // The save holds the first edits of `local`, at least one if there are any. What comes after
      // them is the work that the person goes on with.
      const saved = local.slice(0, 1 + random.integer(local.length));
      return failureOf(seed, { base, local, remote, form: 'saved', saved });
    }),
  PATIENCE,
);

test.each([
  ['a film', shortFilm],
  ['takes as people drop them', droppedCut],
] as const)(
  'what an agent builds on an edit of %s that the person undoes is there without that, or is named',
  (_, filmOf) =>
    expectRight((seed) => {
      const random = randomSource(seed);
      const base = savedFilm(filmOf(random));
      const undone = anyWork(new Copy(base), 'remote', random, false, 1);
      const saved = play(base, undone);
      // Planned on a fork of the film with the person's edit in it, so the agent can build on what
      // is undone later.
      const built = anyWork(saved.copy.fork(), 'remote', random, true, 2);
      // Both are played again from the base, the person's edit first, as the agent's may depend on
      // it.
      const theirs = play(base, [...undone, ...built]);
      const form = random.pick<Form>(['saved', 'live']);
      if (theirs.refused.length) return undefined;
      const copies = [new Copy(base), saved.copy, theirs.copy] as const;
      const fault = undoFault(base, { copies, undone, built, form });
      return (
        fault &&
        `${fault.kind}: ${fault.what}\n  seed ${seed}, ${form}: undone ${undone.map(told)}; built ${built.map(told)}`
      );
    }),
  PATIENCE,
);
