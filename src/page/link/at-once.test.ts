/** Two at work on one project at once: what they get is what they would have got one after the other. */
import { expect, test } from 'vitest';
import { type RandomSource, randomSource } from '#core/document/testing.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeEffect } from '#core/effects/effects.ts';
import type { StoredProject } from '#core/files/package.ts';
import { Copy, type Side } from './testing/copy.ts';
import { furnished, savedFilm, shortFilm } from './testing/films.ts';
import type { Form } from './testing/forms.ts';
import { play } from './testing/orders.ts';
import { type Fault, mergeFault, type Sides } from './testing/outcome.ts';
import { undoFault } from './testing/undoing.ts';
import type { Work } from './testing/work-parts.ts';
import { kinds, run } from './testing/works.ts';

/**
 * More of them, and others, with `RUNS=4000 SEED=1000`. `KINDS=cut,effect` leaves out all other edits, and with `EDITS=1` each side makes
 * one instead of up to three. With `BEFORE=2` up to two were made in the film before both opened it. `FORM=live` merges all documents in
 * that form (`testing/forms.ts`).
 */
const { RUNS = 30, SEED = 120, EDITS = 3, BEFORE = 0, KINDS, FORM } = process.env;
const NAMES = KINDS?.split(',') ?? Object.keys(kinds);
for (const name of NAMES) if (!kinds[name]) throw new Error(`There are no edits of the kind ${name}`);

function anyWork(
  copy: Copy,
  side: Side,
  random: RandomSource,
  byAgent: boolean,
  most = Number(EDITS),
): Work[] {
  const works: Work[] = [];
  /** What changes nothing is in no document. */
  const inVain = new Set<Work>();
  const count = 1 + random.integer(most);
  for (let attempt = 0; attempt < 20 && works.length < count; attempt++) {
    const kind = random.pick(NAMES);
    if (!kinds[kind]![byAgent ? 'agent' : 'person']) continue;
    try {
      const work = { kind, byAgent, side, args: kinds[kind]!.plan(copy, random) };
      const before = JSON.stringify(copy.film);
      run(copy, work);
      works.push(work);
      if (JSON.stringify(copy.film) === before) inVain.add(work);
    } catch (error) {
      if (error instanceof TypeError || error instanceof RangeError) throw error;
    }
  }
  return works.filter((work) => !inVain.has(work));
}

/** A film in which somebody has already worked. */
function worked(film: StoredProject, random: RandomSource): StoredProject {
  if (!Number(BEFORE)) return film;
  const works = anyWork(new Copy(film), 'local', random, random.chance(0.5), Number(BEFORE));
  const { document } = play(film, works).copy;
  return document.layers?.length ? document : film;
}

function sidesOf(seed: number, areBothPeople: boolean): Sides {
  const random = randomSource(seed);
  const short = shortFilm(random);
  const base = worked(random.chance(0.5) ? short : savedFilm(short), random);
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
  const form = random.pick(forms);
  const [mine, theirs] = random.chance(0.7) ? [local, remote] : [meeting(local, remote), remote];
  return {
    base: random.chance(0.7) ? base : furnished(base, random),
    local: mine,
    remote: theirs,
    form: (FORM as Form | undefined) ?? form,
  };
}

/** Freezes films where the other side has cut them. */
function meeting(works: readonly Work[], others: readonly Work[]): Work[] {
  return works.map((work) => {
    const { kind, args } = work;
    const other = others.find(
      (one) => /^(cut|freeze)$/.test(one.kind) && one.kind !== kind && one.args.clip === args.clip,
    );
    return /^(cut|freeze)$/.test(kind) && other ? { ...work, args: { ...args, at: other.args.at } } : work;
  });
}

/** The least that still fails in the same way. */
function shortest(sides: Sides, fault: Fault): Sides {
  const { base, local, remote, saved } = sides;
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
      continue;
    }
    if (found?.kind === fault.kind) return shortest(next, found);
  }
  return sides;
}

const told = ({ kind, byAgent, args }: Work) => {
  const short = JSON.stringify(args, (key, value) =>
    key === 'effect' ? value.preset : key === 'copied' ? value.clips[0].layer.id : value,
  );
  return `${byAgent ? 'agent' : 'person'} ${kind} ${short}`;
};

function failureOf(seed: number, sides: Sides): string | undefined {
  const fault = mergeFault(sides);
  if (!fault) return undefined;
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
  const seeds = Array.from({ length: Number(RUNS) }, (_, index) => Number(SEED) + index);
  expect(seeds.flatMap((seed) => failureWith(seed) ?? []).join('\n')).toBe('');
}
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
      const saved = local.slice(0, 1 + random.integer(local.length));
      return failureOf(seed, { base, local, remote, form: 'saved', saved });
    }),
  PATIENCE,
);

test(
  'what an agent builds on an edit that the person undoes is there without that, or is named',
  () =>
    expectRight((seed) => {
      const random = randomSource(seed);
      const base = savedFilm(shortFilm(random));
      const before = new Copy(base);
      const saved = before.fork();
      const undone = anyWork(saved, 'remote', random, false, 1);
      const theirs = saved.fork();
      const built = anyWork(theirs, 'remote', random, true, 1);
      const form = random.pick<Form>(['saved', 'live']);
      const fault = undoFault(base, { copies: [before, saved, theirs], undone, built, form });
      return (
        fault &&
        `${fault.kind}: ${fault.what}\n  seed ${seed}, ${form}: undone ${undone.map(told)}; built ${built.map(told)}`
      );
    }),
  PATIENCE,
);

const person = (kind: string, args: object): Work => ({ kind, byAgent: false, side: 'local', args });
const agent = (kind: string, args: object): Work => ({ kind, byAgent: true, side: 'remote', args });
const otherAgent = (kind: string, args: object): Work => ({ ...agent(kind, args), side: 'local' });
const otherPerson = (kind: string, args: object): Work => ({ ...person(kind, args), side: 'remote' });
const marker = person('marker', { time: 1.2 });

const box = { id: 'box', group: true, timing: { start: 1, end: 5 } };
const inside = { groupId: 'box', src: 'a.png', timing: { start: 1, end: 5 } };
const film = { id: 'film', src: 'a.mp4', trackId: 'main', video: { start: 5, end: 9 } };
const held = [
  { ...box, timing: { start: 1, end: 6 } },
  { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } },
  { id: 'music', src: 'a.wav', groupId: 'box', timing: { start: 2, end: 6 }, video: { end: 4 } },
];
const next = { id: 'next', src: 'a.png', trackId: 'main', timing: { start: 4, end: 7 } };
const title = { id: 'title', src: 'a.png', timing: { start: 1, end: 5 } };
const talk = { id: 'talk', src: 'talk.mp4', timing: { start: 2 }, video: { start: 1, end: 4 } };
const zoom = normalizeEffect(presetEffect('zoom'));
const lines = (id: string, times: readonly number[]) =>
  times.slice(1).map((end, index) => ({ id: `${id}-${index}`, content: id, start: times[index], end }));
const subtitle = { id: 'line', content: 'Line', start: 0.8, end: 1.6 };

interface Case {
  name: string;
  layers: object[];
  local: Work[];
  remote: Work[];
  /** The editor has saved what an agent wrote, unless another form is named. */
  form?: Form;
  /** Whether it hasn't yet when both begin. */
  isUnsaved?: true;
  /** How much of the local work was saved and merged before the rest. */
  saved?: number;
}

const CASES: Case[] = [
  {
    name: 'a group that the person makes faster begins, behind their new clip, with what is left in it where the agent has moved the first film',
    layers: held,
    local: [
      person('groupSpeed', { clip: 'box', speed: 2 }),
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('move', { clip: 'inner', by: 5.2 })],
    isUnsaved: true,
  },
  {
    name: 'a talk that one agent puts into a group, and makes faster with that, begins where the other one has drawn it',
    layers: [talk, box, { ...inside, id: 'one' }],
    local: [
      otherAgent('join', { clip: 'talk', group: 'box' }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('closeGap', { clip: 'talk' })],
  },
  {
    name: 'an agent’s pause is as short as the film around it in a group that the person makes faster',
    layers: held,
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [
      agent('speed', { clip: 'inner', speed: 2 }),
      agent('addRest', { clip: 'inner', from: 6.2, to: 7.4, pack: true, id: 'rest' }),
    ],
    form: 'opened',
  },
  {
    name: 'the rest of a film that the person has turned, and then held, stands still where the agent holds it, too',
    layers: [film],
    local: [
      person('cut', { clip: 'film', at: 5.333333, part: 'rest' }),
      person('reverse', { clip: 'rest' }),
      person('freeze', { clip: 'rest', at: 6.933333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'other' })],
  },
  {
    name: 'a talk that both hold goes on without a gap where one side has made its rest faster',
    layers: [{ id: 'talk', src: 'talk.mp4', timing: { start: 2 }, video: { start: 1, end: 4 } }],
    local: [
      otherAgent('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' }),
      otherAgent('speed', { clip: 'talk-after', speed: 2 }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'other' })],
  },
  {
    name: 'the rest of a film that the person turns plays another file from its end, which the agent puts there',
    layers: [film],
    local: [person('cut', { clip: 'film', at: 8, part: 'rest' }), person('reverse', { clip: 'rest' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'each part of a film stands still that the person holds, though the agent holds it, replaces its beginning and turns that',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'other' }),
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('reverse', { clip: 'film' }),
    ],
  },
  {
    name: 'the rest of a talk moves with its sound where the person has cut something out of both, and has moved only the beginning as far',
    layers: [film, title, talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 2.4, to: 2.8, pack: false, part: 'rest' }),
      person('move', { clip: 'talk', by: 2.4 }),
    ],
    remote: [agent('moveSome', { clips: ['film', 'title', 'talk-audio', 'talk'], by: 2.4 })],
    form: 'live',
  },
  {
    name: 'the next clip is drawn to where a deleted film began though the agent has put that into a group, and made it faster there',
    layers: [film, next, title],
    local: [person('rippleRemove', { clip: 'film' })],
    remote: [
      agent('group', { clips: ['film', 'title'], id: 'group' }),
      agent('speed', { clip: 'film', speed: 2 }),
    ],
  },
  {
    name: 'what the person leaves of a group gets slower though all tracks are drawn to where that began, and the agent moves it',
    layers: [next, box, { ...inside, id: 'one' }],
    local: [
      person('cut', { clip: 'box', at: 2.8, part: 'rest' }),
      person('rippleRemoveAll', { clip: 'box' }),
    ],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 0.5 }),
      agent('moveSome', { clips: ['next', 'box'], by: 2.4 }),
    ],
    form: 'opened',
  },
  {
    name: 'a clip lies behind what one agent puts before it though it takes over from a clip of another one, which stays',
    layers: [next, talk],
    local: [
      otherAgent('moveSome', { clips: ['next', 'talk-audio', 'talk'], by: 1.2 }),
      otherAgent('insert', { before: 'talk', id: 'mine', length: 1.2 }),
      otherAgent('transition', { from: 'mine', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('insert', { before: 'next', id: 'theirs', length: 2 })],
    form: 'opened',
  },
  {
    name: 'music of a group that the agent draws to the beginning begins before what the person puts into the film there, with subtitles or without',
    layers: [film, title, talk, ...held],
    local: [
      person('ungroup', { clip: 'box' }),
      person('captions', { captions: lines('own', [0.8, 1.6, 2.4, 3.2]), track: 'lines' }),
      person('insert', { before: 'talk', id: 'insert', length: 2 }),
    ],
    remote: [agent('closeGap', { clip: 'box' })],
  },
  {
    name: 'a film that the person has taken out of a group, and moved, makes room for what the agent has put before both',
    layers: [title, ...held],
    local: [person('leave', { clip: 'inner' }), person('moveSome', { clips: ['box', 'inner'], by: 0.4 })],
    remote: [
      agent('insert', { before: 'title', id: 'insert', length: 1.2 }),
      agent('newClip', { id: 'other', track: 'other', start: 0, end: 1 }),
    ],
    form: 'saved',
  },
  {
    name: 'what one agent has taken out of a group moves on by the length of the other one’s intro, though that one has moved other clips further',
    layers: [next, title, ...held],
    local: [otherAgent('leave', { clip: 'inner' })],
    remote: [
      agent('moveSome', { clips: ['next', 'title'], by: 0.8 }),
      agent('intro', { id: 'intro', length: 3 }),
    ],
    form: 'opened',
  },
  {
    name: 'a film stays where the person cuts its group, and dissolves the first half, though the agent makes the film faster',
    layers: held,
    local: [person('cut', { clip: 'box', at: 1.6, part: 'half' }), person('ungroup', { clip: 'box' })],
    remote: [agent('speed', { clip: 'inner', speed: 4 })],
  },
  {
    name: 'a film that the agent has turned before it held it ends where the person wants it to',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'end', to: 8.666667 })],
    remote: [
      agent('reverse', { clip: 'film' }),
      agent('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'what the agent leaves of a film on both sides of a pause, and turns part by part, stands still where the person holds it',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 8.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('addRest', { clip: 'film', from: 6.8, to: 7.6, pack: true, id: 'rest' }),
      agent('reverse', { clip: 'rest' }),
      agent('reverse', { clip: 'film' }),
    ],
  },
  {
    name: 'a film that the person puts into a group stays at the beginning though the agent puts a clip before the next one, and a copy behind it',
    layers: [film, title, box],
    local: [person('join', { clip: 'film', group: 'box' })],
    remote: [
      agent('newClip', { id: 'copy', track: 'box', start: 3.2, end: 4.2 }),
      agent('insert', { before: 'title', id: 'insert', length: 2 }),
    ],
    form: 'live',
  },
  {
    name: 'the rest of a film that the agent has put into a group goes along where the person moves that film',
    layers: [film, title, box],
    local: [person('move', { clip: 'film', by: 2.4 })],
    remote: [
      agent('join', { clip: 'film', group: 'box' }),
      agent('addRest', { clip: 'film', from: 5.2, to: 6, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'the next clip takes over from the end of a film that lies first since the person has moved its first part away',
    layers: [film, next, title],
    local: [
      person('cutOut', { clip: 'film', from: 6.4, to: 7.6, pack: true, part: 'part' }),
      person('move', { clip: 'film', by: 5.2 }),
    ],
    remote: [agent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'the rest of a film that one side cuts a pause out of in a group plays as fast as the other side wants it to',
    layers: held,
    local: [otherAgent('addRest', { clip: 'inner', from: 5.8, to: 6.2, pack: true, id: 'rest' })],
    remote: [agent('speed', { clip: 'inner', speed: 0.5 })],
  },
  {
    name: 'a group shows all of the music that one side moves in it while the other side cuts a pause out of that',
    layers: held,
    local: [person('cutOut', { clip: 'music', from: 3.2, to: 3.6, pack: true, part: 'part' })],
    remote: [agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'an intro before a group that one side makes faster is no reason to ask where the other side has moved all',
    layers: [title, ...held],
    local: [
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
      otherAgent('intro', { id: 'intro', length: 2 }),
    ],
    remote: [agent('moveSome', { clips: ['title', 'box'], by: 4.8 })],
  },
  {
    name: 'what the person takes out of a group that the agent makes faster lies behind the agent’s intro',
    layers: held,
    local: [person('leave', { clip: 'inner' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 }), agent('intro', { id: 'intro', length: 3 })],
  },
  {
    name: 'a clip that one side draws to the beginning stays there where the other side groups it with one that has made room',
    layers: [
      next,
      { id: 'talk', src: 'a.wav', timing: { start: 2, end: 5 }, video: { start: 1, end: 4 } },
      ...held,
    ],
    local: [
      otherAgent('insert', { before: 'box', id: 'insert', length: 1.2 }),
      otherAgent('group', { clips: ['talk', 'next'], id: 'group' }),
    ],
    remote: [agent('closeGap', { clip: 'talk' })],
    form: 'opened',
  },
  {
    name: 'the person’s subtitles stay where they are while the agent moves the only clip and puts another one at the beginning',
    layers: [next],
    local: [
      person('removeTrack', { track: 'main', clips: ['next'] }),
      person('captions', { captions: lines('line', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' }),
    ],
    remote: [
      agent('move', { clip: 'next', by: -1.2 }),
      agent('newClip', { id: 'new', track: 'new', start: 0, end: 1 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'the rest of a film lies where the agent has drawn it over the deleted beginning, of which the person has changed the sound',
    layers: [film, next],
    local: [person('look', { clip: 'film', value: { video: { volume: 0.4 } } })],
    remote: [
      agent('addRest', { clip: 'film', from: 5.6, to: 6, pack: false, id: 'rest' }),
      agent('rippleRemove', { clip: 'film' }),
    ],
  },
  {
    name: 'the film opens where each of two clips is to take over from the other one, which one side has put before it',
    layers: [film, next],
    local: [person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('swap', { clips: ['film', 'next'] }),
      agent('transition', { from: 'next', to: 'film', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'saved',
  },
  {
    name: 'the rest of a film that the agent cuts a pause out of lies right behind the first part, which the person has take over from a title',
    layers: [film, title],
    local: [
      person('closeGap', { clip: 'title' }),
      person('transition', { from: 'title', to: 'film', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'rest' })],
    form: 'saved',
  },
  {
    name: 'the agent’s move of a clip isn’t lost without a word where the person moves that back to the beginning',
    layers: [{ ...film, timing: { start: 0.4 } }],
    local: [person('move', { clip: 'film', by: -0.4 })],
    remote: [agent('move', { clip: 'film', by: 2.4 })],
  },
  {
    name: 'a talk that the person holds, and draws to the beginning, is all there where the agent puts a clip before it',
    layers: [talk],
    local: [
      person('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'hold' }),
      person('closeGap', { clip: 'talk' }),
    ],
    remote: [agent('insert', { before: 'talk', id: 'insert', length: 1.2 })],
    form: 'live',
  },
  {
    name: 'what the person puts between the parts of a film that they cut stays there where the agent moves that film',
    layers: [film, title],
    local: [
      person('cut', { clip: 'film', at: 5.6, part: 'rest' }),
      person('insert', { before: 'rest', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('closeGap', { clip: 'title' }), agent('move', { clip: 'film', by: 1.2 })],
  },
  {
    name: 'a film that the person has trimmed lies right behind the one for which the agent changes its place, and which it makes faster',
    layers: [film, next, title, box],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 6.266667 }),
      person('insert', { before: 'next', id: 'insert', length: 2 }),
    ],
    remote: [
      agent('swap', { clips: ['film', 'next'] }),
      agent('intro', { id: 'intro', length: 3 }),
      agent('speed', { clip: 'film', speed: 4 }),
    ],
  },
  {
    name: 'a film that the person holds, and out of which they take a pause with all that follows, gets faster with the agent’s speed',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' }),
      person('cutOut', { clip: 'film', from: 5.2, to: 6.4, pack: true, part: 'rest' }),
      person('rippleRemove', { clip: 'rest' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
    form: 'saved',
  },
  {
    name: 'the film stays as long with either frame rate where each side has set another one',
    layers: [title],
    local: [otherAgent('frameRate', { fps: 24 })],
    remote: [agent('frameRate', { fps: 60 })],
    form: 'opened',
  },
  {
    name: 'a clip in a group is as large as on one agent’s canvas though another one has chosen another canvas',
    layers: [box, { ...inside, id: 'one' }],
    local: [otherAgent('canvas', { width: 720, height: 1280 })],
    remote: [agent('canvas', { width: 1080, height: 1080 })],
    form: 'replaced',
  },
  {
    name: 'a sound in a group plays to its end where the person takes a pause out of it while the agent moves it',
    layers: [
      { ...box, timing: { start: 1, end: 6 } },
      { ...inside, id: 'one' },
      { ...inside, id: 'music', src: 'a.wav', timing: { start: 2 }, video: { end: 4 } },
    ],
    local: [person('cutOut', { clip: 'music', from: 0.8, to: 1.2, pack: true, part: 'rest' })],
    remote: [agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'a sound in a group plays to its end where the person takes a pause out of it, and makes the rest faster, while the agent moves it',
    layers: held,
    local: [
      person('cutOut', { clip: 'music', from: 2.4, to: 2.8, pack: true, part: 'rest' }),
      person('speed', { clip: 'rest', speed: 4 }),
    ],
    remote: [agent('move', { clip: 'music', by: 5.2 })],
  },
  {
    name: 'a talk stays in order where the person takes a pause out of it, and moves it, while the agent makes it faster',
    layers: [talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 1.2, to: 2, pack: true, part: 'rest' }),
      person('moveSome', { clips: ['talk-audio', 'rest', 'talk'], by: 1.2 }),
    ],
    remote: [agent('speed', { clip: 'talk', speed: 4 })],
    form: 'live',
  },
  {
    name: 'a pause that the person takes out of a film stays closed though they shorten what comes before it, and the agent makes it faster',
    layers: [film],
    local: [
      person('cutOut', { clip: 'film', from: 7.2, to: 7.6, pack: true, part: 'last' }),
      person('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'hold' }),
      person('trim', { clip: 'film', edge: 'end', to: 5.066667 }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
  },
  {
    name: 'a sound that the agent has made slower up to a still pauses there though the person has moved its film away',
    layers: [talk],
    local: [person('move', { clip: 'talk', by: 5.2 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'hold' }),
      agent('speed', { clip: 'talk-audio', speed: 0.5 }),
    ],
  },
  {
    name: 'a pause that the person takes out gets no longer by the agent’s still in it',
    layers: [talk],
    local: [person('cutOut', { clip: 'talk-audio', from: 2.8, to: 3.6, pack: false, part: 'rest' })],
    remote: [agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'two intros don’t lie on each other where the agent has moved clips behind its own',
    layers: [film, title],
    local: [
      person('intro', { id: 'mine', length: 3 }),
      person('cut', { clip: 'title', at: 3.2, part: 'rest' }),
    ],
    remote: [
      agent('intro', { id: 'theirs', length: 3 }),
      agent('move', { clip: 'film', by: -1.2 }),
      agent('move', { clip: 'title', by: 0.4 }),
    ],
  },
  {
    name: 'a new clip in a group that the person has cut is there once though they go on before they see it',
    layers: [{ ...box, timing: { start: 1, end: 6 } }],
    local: [
      person('cut', { clip: 'box', at: 2.8, part: 'rest' }),
      person('newMember', { id: 'last', group: 'rest', from: 3.2, length: 2 }),
    ],
    remote: [agent('newMember', { id: 'new', group: 'box', from: 1.2, length: 3 })],
    saved: 1,
  },
  {
    name: 'nobody has to choose for a pause that the person cuts out of a group while the agent puts clips into that',
    layers: [box, { ...inside, id: 'one' }, next],
    local: [
      person('cut', { clip: 'box', at: 1.2, part: 'pause' }),
      person('cut', { clip: 'pause', at: 2, part: 'rest' }),
      person('rippleRemove', { clip: 'pause' }),
    ],
    remote: [
      agent('newMember', { id: 'first', group: 'box', from: 0, length: 1 }),
      agent('newMember', { id: 'last', group: 'box', from: 2.4, length: 1 }),
    ],
    saved: 1,
  },
  {
    name: 'a group that the person has dissolved can be chosen where the agent has moved a clip in it, and put an effect there',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('ungroup', { clip: 'box' })],
    remote: [
      agent('move', { clip: 'one', by: 5.2 }),
      agent('effect', { clip: 'box', from: 6, to: 7.2, effect: { preset: 'shake' }, id: 'e' }),
    ],
  },
  {
    name: 'what one person puts into a group that another one dissolves lies where it would have in that',
    layers: [
      { ...box, placement: { x: 40, scale: 0.5 } },
      { ...inside, id: 'one' },
    ],
    local: [person('ungroup', { clip: 'box' }), person('intro', { id: 'intro', length: 2 })],
    remote: [otherPerson('newMember', { id: 'new', group: 'box', from: 0.8, length: 2 })],
  },
  {
    name: 'a clip keeps the size that an agent’s zoom gives it when the person trims it behind that',
    layers: [next],
    local: [person('trim', { clip: 'next', edge: 'start', to: 2.2 })],
    remote: [
      agent('effect', {
        clip: 'next',
        from: 0.4,
        to: 1.2,
        effect: { preset: 'zoom', strength: 1.1 },
        id: 'e',
      }),
    ],
  },
  {
    name: 'a group that the person has dissolved can be chosen with the one that they made in it',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('group', { clips: ['one', 'two'], id: 'pair' }), person('ungroup', { clip: 'box' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'a sound stays deleted that pauses with the other side’s still',
    layers: [talk],
    local: [otherAgent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
    remote: [agent('remove', { clip: 'talk-audio' })],
  },
  {
    name: 'nobody has to choose for a deleted sound where the other side has only trimmed its film',
    layers: [talk],
    local: [person('remove', { clip: 'talk-audio' })],
    remote: [
      agent('freeze', { clip: 'talk', at: 1.733333, duration: 1, id: 'hold' }),
      agent('trim', { clip: 'talk-after', edge: 'start', to: 2.266667 }),
    ],
  },
  {
    name: 'what a slower film has pushed goes along with the group that the person puts around it',
    layers: [film, next, title],
    local: [
      person('group', { clips: ['title', 'next'], id: 'pair' }),
      person('groupSpeed', { clip: 'pair', speed: 0.5 }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'what a slower film has pushed moves also when that film is in a group by then',
    layers: [film, next, title],
    local: [
      person('speed', { clip: 'film', speed: 0.5 }),
      person('group', { clips: ['film', 'title'], id: 'pair' }),
    ],
    remote: [agent('move', { clip: 'next', by: 1.2 })],
  },
  {
    name: 'a clip that takes over from one before the film’s other clips keeps its effects',
    layers: [
      { ...next, trackId: 'next' },
      { ...title, effects: [{ id: 'shake', at: 2, duration: 1, effect: { preset: 'shake' } }] },
      box,
    ],
    local: [
      person('closeGap', { clip: 'next' }),
      person('transition', { from: 'next', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 })],
  },
  {
    name: 'what was cut off a film before can be trimmed while the person puts in a clip',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      {
        ...film,
        id: 'rest',
        partOf: { clip: 'film', from: 7 },
        timing: { start: 2 },
        video: { start: 7, end: 9 },
      },
    ],
    local: [person('newClip', { id: 'new', track: 'new', start: 1.2, end: 3.7 })],
    remote: [agent('trim', { clip: 'rest', edge: 'end', to: 8.266667 })],
  },
  {
    name: 'a group gets as fast as the person wants it though a film in it can’t',
    layers: [
      box,
      { ...inside, id: 'one' },
      { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } },
    ],
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 }), agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'a group grows over the first clip that comes into it though the other side changes that clip',
    layers: [box, next],
    local: [person('join', { clip: 'next', group: 'box' })],
    remote: [agent('place', { clip: 'next', field: 'x', value: 20 })],
  },
  {
    name: 'an effect on a group that moves with the agent’s clip lasts as long where the person makes the group longer',
    layers: [{ ...box, timing: { start: 1, end: 6 } }, { ...inside, id: 'one' }, next],
    local: [
      person('effect', { clip: 'box', from: 3.2, to: 4.8, effect: { preset: 'blur' }, id: 'blur' }),
      person('join', { clip: 'next', group: 'box' }),
    ],
    remote: [agent('move', { clip: 'one', by: 0.4 })],
  },
  {
    name: 'a picture that gets longer with a slower group does so with what the other side leaves of it',
    layers: [box, next],
    local: [
      person('join', { clip: 'next', group: 'box' }),
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
    remote: [agent('trim', { clip: 'next', edge: 'end', to: 1.866667 })],
  },
  {
    name: 'a group that was trimmed keeps its start when the person’s speed counts in place of the agent’s',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 })],
    remote: [
      agent('trim', { clip: 'one', edge: 'start', to: 2.2 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
  },
  {
    name: 'a group that was trimmed, and then got faster, moves with the other side',
    layers: [box, { ...inside, id: 'one' }],
    local: [
      otherAgent('trim', { clip: 'one', edge: 'start', to: 2.2 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('move', { clip: 'box', by: 2.4 })],
  },
  {
    name: 'a gap that the person closes stays closed where the agent puts a clip into the film',
    layers: [title, box],
    local: [person('closeGap', { clip: 'title' })],
    remote: [agent('insert', { before: 'title', id: 'intro', length: 2 })],
  },
  {
    name: 'what follows a film is drawn as far as the agent has cut off that though the person has made it faster',
    layers: [film, next],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('freeze', { clip: 'film', at: 8.533333, duration: 1, id: 'hold' }),
      agent('rippleRemove', { clip: 'film-after' }),
    ],
  },
  {
    name: 'what follows a deleted part of a film closes the gap though another clip takes over from that film',
    layers: [film, title],
    local: [otherAgent('transition', { from: 'film', to: 'title', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      agent('rippleRemove', { clip: 'film' }),
    ],
  },
  {
    name: 'a clip stays behind the person’s faster film though their intro has moved it back to where it was',
    layers: [film, next],
    local: [person('intro', { id: 'intro', length: 2 }), person('speed', { clip: 'film', speed: 2 })],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'a still in a deleted film moves nothing though the clip behind that was drawn past what the person has put in',
    layers: [film, next, title],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 1.2 }),
      person('group', { clips: ['title', 'insert'], id: 'pair' }),
      person('rippleRemove', { clip: 'film' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
  },
  {
    name: 'what the agent puts before a clip lies there though both have deleted the film before that, and the person has closed the gap',
    layers: [film, next],
    local: [person('rippleRemove', { clip: 'film' })],
    remote: [
      agent('remove', { clip: 'film' }),
      agent('insert', { before: 'next', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'both halves of a group hold the still that the agent has put into a film in it, and play the rest as fast as the person wants',
    layers: [film, next],
    local: [
      person('group', { clips: ['next', 'film'], id: 'pair' }),
      person('speed', { clip: 'film', speed: 2 }),
      person('cut', { clip: 'pair', at: 1.6, part: 'rest' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a still that the agent puts where the person cuts a film lies before the rest though they delete the first part with its gap',
    layers: [film, title],
    local: [
      person('cut', { clip: 'film', at: 5.733333, part: 'rest' }),
      person('rippleRemove', { clip: 'film' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a clip before which the person has put another one moves for that alone once the film with their still is deleted',
    layers: [film, next, box],
    local: [
      person('insert', { before: 'next', id: 'insert', length: 1.2 }),
      person('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('rippleRemove', { clip: 'film' })],
  },
  {
    name: 'a new clip right behind a film makes room for both stills that the person puts into that',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 7.733333, duration: 1, id: 'hold' }),
      person('freeze', { clip: 'hold-after', at: 8.933333, duration: 1, id: 'last' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 4, end: 5.5 })],
  },
  {
    name: 'a still gets as fast as the group that the person has put around the film meanwhile',
    layers: [film, title],
    local: [
      person('group', { clips: ['film', 'title'], id: 'pair' }),
      person('groupSpeed', { clip: 'pair', speed: 2 }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a transition from the rest of a film stays there when another one is made from the whole',
    layers: [film, next, title],
    local: [person('transition', { from: 'film', to: 'title', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('freeze', { clip: 'film', at: 7.733333, duration: 1, id: 'hold' }),
      agent('transition', { from: 'film-after', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'a new clip goes along when the agent puts two others into the film',
    layers: [box],
    local: [person('newClip', { id: 'new', track: 'new', start: 0, end: 1.5 })],
    remote: [
      agent('insert', { before: 'box', id: 'ad', length: 2 }),
      agent('intro', { id: 'intro', length: 2 }),
    ],
  },
  {
    name: 'a new clip goes along with the whole film or stays, though the agent has moved one clip further',
    layers: [next],
    local: [otherAgent('newClip', { id: 'new', track: 'new', start: 5.6, end: 6.6 })],
    remote: [
      agent('insert', { before: 'next', id: 'ad', length: 1.2 }),
      agent('move', { clip: 'next', by: -0.4 }),
    ],
  },
  {
    name: 'a clip is put into the film before the same one though the person has moved all others since',
    layers: [box, next, { id: 'talk', src: 'a.mp4', timing: { start: 2 }, video: { start: 1, end: 4 } }],
    local: [
      person('freeze', { clip: 'talk', at: 2.933333, duration: 1, id: 'hold' }),
      person('moveSome', { clips: ['next', 'talk', 'hold-after', 'box'], by: 2.8 }),
    ],
    remote: [agent('insert', { before: 'next', id: 'ad', length: 2 })],
  },
  {
    name: 'what is kept of a film that the agent deletes with its gap lies where that began',
    layers: [film, next],
    local: [
      person('freeze', { clip: 'film', at: 6.933333, duration: 1, id: 'hold' }),
      person('speed', { clip: 'hold-after', speed: 4 }),
    ],
    remote: [agent('rippleRemove', { clip: 'film' })],
  },
  {
    name: 'a clip that takes over from a film moves with the person though the agent freezes that film',
    layers: [
      film,
      { ...title, timing: { start: 3.5, end: 7.5 }, transitionIn: { from: 'film', type: 'dissolve' } },
    ],
    local: [person('move', { clip: 'title', by: 1.2 })],
    remote: [agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a clip stays behind the one from which it takes over when the agent makes that longer',
    layers: [
      next,
      { id: 'title', text: { content: 'Hello' }, timing: title.timing },
      { id: 'talk', src: 'talk.mp4', timing: { start: 2, end: 5 }, video: { start: 1, end: 4 } },
    ],
    local: [
      person('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('orderTracks', { from: 'title', to: 'talk', after: true }),
    ],
    remote: [agent('lengthen', { clip: 'title', by: 2.4 })],
  },
  {
    name: 'a trimmed clip still begins its group when that gets faster and the clip slower',
    layers: [box, { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } }],
    local: [
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
      otherAgent('speed', { clip: 'inner', speed: 0.5 }),
    ],
    remote: [agent('trim', { clip: 'inner', edge: 'start', to: 6.066667 })],
  },
  {
    name: 'a clip that was trimmed in a group which then gets slower stays in the film though the agent makes it faster',
    layers: [box, { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } }],
    local: [
      otherAgent('trim', { clip: 'inner', edge: 'start', to: 6.866667 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
    remote: [agent('speed', { clip: 'inner', speed: 4 })],
  },
  {
    name: 'all clips of a group can be trimmed and move while the person moves one of them',
    layers: held,
    local: [person('move', { clip: 'inner', by: 5.2 })],
    remote: [
      agent('speed', { clip: 'music', speed: 4 }),
      agent('trim', { clip: 'inner', edge: 'start', to: 8.466667 }),
      agent('move', { clip: 'box', by: 2.4 }),
    ],
  },
  {
    name: 'nobody has to name the track that a clip gets in a new group',
    layers: [film, next, title],
    local: [
      person('group', { clips: ['next', 'title'], id: 'pair' }),
      person('join', { clip: 'film', group: 'pair' }),
    ],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a clip in a group moves as far as the agent wants though the person makes that slower, and has put another one there',
    layers: held,
    local: [
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
      person('newMember', { id: 'new', group: 'box', from: 0.8, length: 1 }),
    ],
    remote: [agent('move', { clip: 'inner', by: 5.2 })],
  },
  {
    name: 'both halves of a group that the person makes slower and cuts begin where the agent’s move of a clip leaves them',
    layers: held,
    local: [
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
      person('cut', { clip: 'box', at: 0.8, part: 'rest' }),
    ],
    remote: [agent('move', { clip: 'inner', by: 2.4 })],
  },
  {
    name: 'a still that the agent puts where the person cuts a film moves with that',
    layers: [film],
    local: [
      person('move', { clip: 'film', by: 1.2 }),
      person('cut', { clip: 'film', at: 7.2, part: 'rest' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 7.2, duration: 1, id: 'hold' })],
  },
  {
    name: 'a sound that the agent moves after it has paused for a still does so though the person moves the film away',
    layers: [talk, title],
    local: [person('moveSome', { clips: ['title', 'talk'], by: 1.2 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 3.733333, duration: 1, id: 'hold' }),
      agent('move', { clip: 'talk-after-audio', by: 5.2 }),
    ],
  },
  {
    name: 'a clip lies where the agent puts it before another one though that now takes over from the person’s intro',
    layers: [title],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('transition', { from: 'intro', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('insert', { before: 'title', id: 'insert', length: 1.2 })],
  },
  {
    name: 'what the person puts before a clip lies there though they have put the one from which that takes over into a group',
    layers: [...held, next, title],
    local: [
      person('insert', { before: 'next', id: 'insert', length: 2 }),
      person('join', { clip: 'title', group: 'box' }),
    ],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a clip that the person draws to the beginning and puts into a new group moves on with what the agent puts into the film',
    layers: [next, title],
    local: [person('closeGap', { clip: 'next' }), person('group', { clips: ['title', 'next'], id: 'pair' })],
    remote: [agent('insert', { before: 'title', id: 'insert', length: 2 })],
  },
  {
    name: 'the gap before a group closes up to the clip that the person has put there though the agent trims another one',
    layers: [title, box, { ...inside, id: 'one' }],
    local: [person('join', { clip: 'title', group: 'box' }), person('closeGap', { clip: 'box' })],
    remote: [agent('trim', { clip: 'one', edge: 'start', to: 2.2 })],
  },
  {
    name: 'a clip that the person draws to the beginning, and puts into a group, lies there though the agent makes that faster',
    layers: [title, box, { ...inside, id: 'one' }],
    local: [person('closeGap', { clip: 'title' }), person('join', { clip: 'title', group: 'box' })],
    remote: [
      agent('insert', { before: 'box', id: 'insert', length: 1.2 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
  },
  {
    name: 'what the person cuts off a clip that they have made longer moves with the rest of it',
    layers: [title],
    local: [
      person('lengthen', { clip: 'title', by: 1.2 }),
      person('cut', { clip: 'title', at: 4.8, part: 'rest' }),
    ],
    remote: [agent('move', { clip: 'title', by: 2.4 })],
  },
  {
    name: 'a group moves on for the agent’s clip though the person has made another one in it, and it faster',
    layers: held,
    local: [
      person('group', { clips: ['inner', 'music'], id: 'pair' }),
      person('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [
      agent('insert', { before: 'box', id: 'ad', length: 2 }),
      agent('lengthen', { clip: 'ad', by: 0.4 }),
    ],
  },
  {
    name: 'both halves of a cut group hold the one that the other person makes in it',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two', placement: { scale: 0.5 } }],
    local: [person('group', { clips: ['two', 'one'], id: 'pair' })],
    remote: [otherPerson('cut', { clip: 'box', at: 2.4, part: 'rest' })],
  },
  {
    name: 'a clip in a group gets as fast as the agent wants though both have given that another speed',
    layers: held,
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('speed', { clip: 'music', speed: 2 }), agent('groupSpeed', { clip: 'box', speed: 0.5 })],
  },
  {
    name: 'a clip in a group moves as far as the agent wants though both have given that another speed',
    layers: held,
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 }), agent('move', { clip: 'inner', by: -0.4 })],
  },
  {
    name: 'a new clip goes along with an intro though another person has put a group around most of the film',
    layers: [film, box, talk],
    local: [person('intro', { id: 'intro', length: 2 }), person('speed', { clip: 'talk', speed: 2 })],
    remote: [
      otherPerson('group', { clips: ['film', 'talk'], id: 'pair' }),
      otherPerson('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'a new clip lies behind the last one also when a faster film has drawn that past what the agent put before it',
    layers: [film, next],
    local: [
      otherAgent('insert', { before: 'next', id: 'insert', length: 1.2 }),
      otherAgent('speed', { clip: 'film', speed: 4 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 7, end: 9 })],
  },
  {
    name: 'a new clip behind others stays there when the person takes an earlier film off their track, and freezes it',
    layers: [film, next],
    local: [
      person('moveSome', { clips: ['film'], by: 4.8 }),
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 7, end: 9 })],
  },
  {
    name: 'a clip that the person trims and draws back follows the film that the agent makes faster',
    layers: [film, next],
    local: [
      person('trim', { clip: 'next', edge: 'start', to: 1.466667 }),
      person('closeGap', { clip: 'next' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'a film that the person trims and draws back begins where it did, also when the agent makes it slower',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 5.466667 }),
      person('closeGap', { clip: 'film' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'a new clip goes along with an intro though the person has put a group around what the agent moves',
    layers: [title, box],
    local: [
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
      person('group', { clips: ['box', 'title'], id: 'pair' }),
    ],
    remote: [agent('move', { clip: 'title', by: 2.4 }), agent('intro', { id: 'intro', length: 3 })],
  },
  {
    name: 'a new clip stays where it is when the person moves a film onto it, and freezes that',
    layers: [film],
    local: [
      person('move', { clip: 'film', by: 0.4 }),
      person('freeze', { clip: 'film', at: 7.2, duration: 1, id: 'hold' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 4, end: 6 })],
  },
  {
    name: 'what the agent puts into a group that the person dissolves moves on with that for the person’s intro',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('ungroup', { clip: 'box' }), person('intro', { id: 'intro', length: 2 })],
    remote: [
      agent('intro', { id: 'logo', length: 3 }),
      agent('newMember', { id: 'new', group: 'box', from: 1.2, length: 3 }),
    ],
  },
  {
    name: 'a film that the person has made faster stays though the agent deletes it, and makes room for the agent’s intros',
    layers: [film, next, title],
    local: [person('speed', { clip: 'film', speed: 4 })],
    remote: [
      agent('remove', { clip: 'film' }),
      agent('intro', { id: 'intro', length: 2 }),
      agent('intro', { id: 'logo', length: 3 }),
    ],
  },
  {
    name: 'two agents’ intros follow each other though the film takes over from one of them',
    layers: [next],
    local: [
      otherAgent('intro', { id: 'intro', length: 2 }),
      otherAgent('transition', { from: 'intro', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('intro', { id: 'logo', length: 3 }), agent('move', { clip: 'next', by: 5.2 })],
  },
  {
    name: 'nobody has to choose for a track whose name says what lies first on it',
    layers: [film, next, title],
    local: [otherAgent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [agent('remove', { clip: 'film' })],
    form: 'opened',
  },
  {
    name: 'a film in a group that the agent deletes is as fast as the person wants it, and the group, too',
    layers: [box, { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } }],
    local: [person('groupSpeed', { clip: 'box', speed: 2 }), person('speed', { clip: 'film', speed: 0.5 })],
    remote: [agent('remove', { clip: 'box' })],
  },
  {
    name: 'nobody has to choose when a clip begins that takes over from another one',
    layers: [next, title],
    local: [
      person('closeGap', { clip: 'next' }),
      person('hideTrack', { track: 'title', clips: ['title'] }),
      person('transition', { from: 'next', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('move', { clip: 'title', by: -0.4 })],
  },
  {
    name: 'an effect goes on in the still that the person has put into a film since that got faster',
    layers: [film],
    local: [
      person('speed', { clip: 'film', speed: 2 }),
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('effect', { clip: 'film', from: 5.2, to: 7.2, effect: { preset: 'shake' }, id: 'shake' })],
  },
  {
    name: 'a group that one person lets begin with their intro still does so where another one makes it faster',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('intro', { id: 'intro', length: 3 }), person('join', { clip: 'intro', group: 'box' })],
    remote: [otherPerson('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'a clip that the person puts into a group, and cuts with that, is as long in both halves as the agent makes it',
    layers: [box, { ...inside, id: 'one' }, next],
    local: [
      person('join', { clip: 'next', group: 'box' }),
      person('cut', { clip: 'box', at: 5.2, part: 'rest' }),
    ],
    remote: [agent('lengthen', { clip: 'next', by: 0.4 })],
  },
  {
    name: 'what comes into a group stays with it where the person puts a clip into the film and dissolves the group',
    layers: [box, { ...inside, id: 'one' }, { ...film, timing: { start: 2 } }],
    local: [
      person('insert', { before: 'film', id: 'insert', length: 2 }),
      person('ungroup', { clip: 'box' }),
    ],
    remote: [agent('newMember', { id: 'new', group: 'box', from: 2.4, length: 1.5 })],
  },
  {
    name: 'what follows a film stays behind it where one person makes it slower and another one deletes it with its gap',
    layers: [film, next],
    local: [person('speed', { clip: 'film', speed: 0.5 })],
    remote: [otherPerson('rippleRemove', { clip: 'film' })],
  },
  {
    name: 'a clip lies behind what the agent puts before it where both make the film before that faster',
    layers: [film, next],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('speed', { clip: 'film', speed: 2 }),
      agent('insert', { before: 'next', id: 'insert', length: 2 }),
    ],
  },
  {
    name: 'a clip that one person puts into a group is still there, and as the other one wants it, when they delete the group',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [person('remove', { clip: 'box' }), person('place', { clip: 'film', field: 'x', value: 40 })],
    remote: [otherPerson('join', { clip: 'film', group: 'box' })],
  },
  {
    name: 'a clip that the person moves up to a film still takes over from the one from which it does so for the agent',
    layers: [
      film,
      { ...next, timing: { start: 7.2, end: 10.2 } },
      { ...title, timing: { start: 4.2, end: 8.2 } },
    ],
    local: [person('moveSome', { clips: ['next', 'title'], by: -3.2 })],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'nobody has to choose when a clip plays that one agent moves while another one trims the film before it, and deletes that with its gap',
    layers: [film, next],
    local: [otherAgent('move', { clip: 'next', by: 2.4 })],
    remote: [
      agent('trim', { clip: 'film', edge: 'end', to: 8.266667 }),
      agent('rippleRemove', { clip: 'film' }),
    ],
  },
  {
    name: 'no gap is left where one person cuts a pause out of a group while another one makes that faster',
    layers: [
      { ...box, timing: { start: 0, end: 20 } },
      { ...inside, id: 'one', timing: { start: 0, end: 20 } },
    ],
    local: [
      person('cut', { clip: 'box', at: 4, part: 'pause' }),
      person('cut', { clip: 'pause', at: 5, part: 'rest' }),
      person('rippleRemove', { clip: 'pause' }),
    ],
    remote: [otherPerson('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'the first part of a group stays as long where one person makes it slower, and another one cuts the rest',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('cut', { clip: 'box', at: 3, part: 'end' })],
    remote: [
      otherPerson('cut', { clip: 'box', at: 1.8, part: 'rest' }),
      otherPerson('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
  },
  {
    name: 'what else an older document’s group holds stays where it is when the agent trims its first clip, and gets faster with the person’s group',
    layers: held.slice(1),
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('trim', { clip: 'inner', edge: 'start', to: 8.466667 })],
    form: 'live',
  },
  {
    name: 'a film gets faster with all that is left of it where the agent ends it before a pause, and adds its file again behind that',
    layers: [film],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [agent('addRest', { clip: 'film', from: 6, to: 7.2, pack: true, id: 'rest' })],
  },
  {
    name: 'a clip that one agent has put before a film begins there though another one makes that slower',
    layers: [film, next],
    local: [otherAgent('swap', { clips: ['film', 'next'] })],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'a clip moves back with the film whose intro the person deletes though the agent lets it take over from a title',
    layers: [
      { id: 'intro', src: 'a.png', timing: { start: 0, end: 2 } },
      { ...film, timing: { start: 2 } },
      { ...next, timing: { start: 6, end: 9 } },
      { ...title, timing: { start: 3, end: 7 } },
    ],
    local: [person('rippleRemoveAll', { clip: 'intro' })],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a pause that the person takes out of a film leaves no gap though the agent makes that slower, and the person its group faster',
    layers: held,
    local: [
      person('cutOut', { clip: 'inner', from: 8.2, to: 8.6, pack: true, part: 'rest' }),
      person('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('speed', { clip: 'inner', speed: 0.5 })],
  },
  {
    name: 'nobody has to choose for the effect tracks of a clip that an agent puts into a group without its neighbours',
    layers: [film, next, talk],
    local: [person('effect', { clip: 'next', from: 1.2, to: 2.4, effect: { preset: 'float' }, id: 'float' })],
    remote: [agent('group', { clips: ['next', 'talk-audio'], id: 'pair' })],
  },
  {
    name: 'nobody has to choose for a sound that the person deletes while an agent gives the film another canvas',
    layers: [talk, { id: 'music', src: 'a.wav', timing: { start: 2 }, video: { end: 4 } }],
    local: [person('remove', { clip: 'talk-audio' })],
    remote: [agent('canvas', { width: 1080, height: 1080 })],
    form: 'opened',
  },
  {
    name: 'nobody has to choose for an effect that the person changes while the agent takes a later pause out of its film',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('changeEffect', { clip: 'film', effect: zoom, value: { strength: 4 } })],
    remote: [agent('addRest', { clip: 'film', from: 7.6, to: 8, pack: true, id: 'rest' })],
  },
  {
    name: 'what an agent’s document has left of a film in a group is in both parts of that when the person cuts it',
    layers: [box, { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } }],
    local: [person('cut', { clip: 'box', at: 0.4, part: 'rest' })],
    remote: [agent('addRest', { clip: 'inner', from: 6.2, to: 6.6, pack: true, id: 'new' })],
    form: 'opened',
  },
  {
    name: 'nobody has to choose for an effect that the agent deletes before it makes the film faster that the person has trimmed',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('trim', { clip: 'film', edge: 'end', to: 6.266667 })],
    remote: [
      agent('removeEffect', { clip: 'film', effect: zoom }),
      agent('speed', { clip: 'film', speed: 4 }),
    ],
  },
  {
    name: 'a film pauses once where both freeze it at one moment though the agent has taken a pause out of it first',
    layers: [film, next],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('addRest', { clip: 'film', from: 5.2, to: 6, pack: false, id: 'rest' }),
      agent('freeze', { clip: 'rest', at: 6.533333, duration: 1, id: 'still' }),
    ],
  },
  {
    name: 'what the person puts into a group moves on once for the agent’s intro though the agent has deleted the group',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [person('join', { clip: 'film', group: 'box' })],
    remote: [agent('remove', { clip: 'box' }), agent('intro', { id: 'intro', length: 2 })],
  },
  {
    name: 'subtitles that an agent adds stand at the foot of the picture though the person gives that another size',
    layers: [film],
    local: [person('canvas', { width: 720, height: 1280 })],
    remote: [agent('captions', { captions: [subtitle], track: 'captions' })],
  },
  {
    name: 'subtitles that an agent adds to its own document stand as high as others once the person has saved that',
    layers: [film],
    local: [person('marker', { time: 2 })],
    remote: [agent('captions', { captions: [subtitle], track: 'captions' })],
    form: 'opened',
  },
  {
    name: 'a film that the person lets play backwards lies where the agent moves it',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [agent('move', { clip: 'film', by: 1.2 })],
  },
  {
    name: 'a film that the person lets play backwards stands still where the agent stops it',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
  },
  {
    name: 'the rest of a film follows the agent’s still where the person deletes the clip behind it, and puts an intro before all',
    layers: [film, next, title],
    local: [person('remove', { clip: 'next' }), person('intro', { id: 'intro', length: 3 })],
    remote: [agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'two clips that one agent has let change places do so, too, where another one has put a clip between them',
    layers: [film, next, title],
    local: [
      otherAgent('insert', { before: 'next', id: 'insert', length: 2 }),
      otherAgent('move', { clip: 'title', by: 5.2 }),
    ],
    remote: [agent('swap', { clips: ['film', 'next'] })],
  },
  {
    name: 'a new clip stays where it is when the person puts one before a later title, and moves that to the beginning',
    layers: [film, title],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 1.2 }),
      person('closeGap', { clip: 'insert' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'new', start: 0.4, end: 2.9 })],
  },
  {
    name: 'a group that the person moves can be put to the beginning as the agent does, who has trimmed the clip in it',
    layers: [box, { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } }],
    local: [person('moveSome', { clips: ['box'], by: 0.4 })],
    remote: [
      agent('trim', { clip: 'film', edge: 'start', to: 7.666667 }),
      agent('closeGap', { clip: 'box' }),
    ],
  },
  {
    name: 'an agent’s picture in the place of another one keeps its own proportions though the person moves the clip',
    layers: [next],
    local: [person('move', { clip: 'next', by: -0.4 })],
    remote: [agent('replace', { clip: 'next', src: 'b.png' })],
  },
  {
    name: 'an effect lies where the person moves it though the agent puts another film in the place of its own',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('moveEffect', { clip: 'film', effect: zoom, by: -0.4 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'a film stands still where the person stops it though the agent puts another file in its place, of which nobody knows how long it is',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'nobody has to choose how long a film lasts where the person trims it, and the agent puts a longer one in its place',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'end', to: 5.866667 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'a film that one agent loops ends where it did though another one puts another file in its place',
    layers: [film],
    local: [otherAgent('loop', { clip: 'film' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'the effect of a film that one agent lets play backwards moves along with it, where no document says how long that is',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [otherAgent('reverse', { clip: 'film' })],
    remote: [
      agent('move', { clip: 'film', by: 0.4 }),
      agent('newClip', { id: 'new', track: 'new', start: 0, end: 2 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'a film that the person turns, and then stops, is faster behind the still, too, where the agent makes it faster',
    layers: [film],
    local: [
      person('reverse', { clip: 'film' }),
      person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
  },
  {
    name: 'a film that the person turns begins with the last picture of the file that the agent puts there, and stops',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'a film stops where the agent wants that though another one has cut it, and put another file in the place of its first part',
    layers: [film],
    local: [
      otherAgent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'own' }),
      otherAgent('replace', { clip: 'film', src: 'b.mp4' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' })],
  },
  {
    name: 'the document opens where one agent trims a film that another one replaces and turns, though nobody knows how long the new file is',
    layers: [film],
    local: [otherAgent('trim', { clip: 'film', edge: 'end', to: 7.066667 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' }), agent('reverse', { clip: 'film' })],
    isUnsaved: true,
  },
  {
    name: 'a group that one agent puts around a film gets no longer by a file that another one puts there, of which nobody knows how long it is',
    layers: [film, title, next],
    local: [otherAgent('group', { clips: ['film', 'title'], id: 'both' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'an effect is as strong as the person wants it though the agent names another film in its own document',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('changeEffect', { clip: 'film', effect: zoom, value: { strength: 4 } })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'opened',
  },
  {
    name: 'what one person groups within a group, and moves, has moved in both halves of that where another one cuts it',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('cut', { clip: 'box', at: 3, part: 'rest' })],
    remote: [
      otherPerson('group', { clips: ['one', 'two'], id: 'both' }),
      otherPerson('move', { clip: 'both', by: 0.6 }),
    ],
  },
  {
    name: 'subtitles that one agent has moved up stay as large on the canvas that another one gives the film',
    layers: [title],
    local: [otherAgent('canvas', { width: 720, height: 1280 })],
    remote: [
      agent('captions', { captions: [subtitle], track: 'lines' }),
      agent('place', { clip: 'line', field: 'y', value: 88 }),
    ],
    form: 'opened',
  },
  {
    name: 'subtitles that one agent has put into a group are not cut off on the canvas that another one gives the film',
    layers: [box, { ...inside, id: 'one' }],
    local: [otherAgent('canvas', { width: 1080, height: 1080 })],
    remote: [
      agent('captions', { captions: [subtitle], track: 'lines' }),
      agent('group', { clips: ['line'], id: 'both' }),
    ],
    form: 'opened',
  },
  {
    name: 'nobody has to choose how large a picture is that one agent puts in the place of another while the canvas changes',
    layers: [next],
    local: [otherAgent('replace', { clip: 'next', src: 'b.png' })],
    remote: [agent('canvas', { width: 1920, height: 1080 })],
    form: 'opened',
  },
  {
    name: 'nobody has to choose for what the person cuts off a group while an agent sets a frame rate at which it would be cut elsewhere',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('cut', { clip: 'box', at: 1.6, part: 'rest' }), person('rippleRemove', { clip: 'box' })],
    remote: [agent('frameRate', { fps: 24 })],
    form: 'opened',
  },
  {
    name: 'subtitles are no reason why the film has made room for a clip that comes with them',
    layers: [film, next, title, { id: 'late', src: 'a.png', timing: { start: 2, end: 5 } }],
    local: [
      otherAgent('captions', { captions: lines('own', [0, 0.8, 1.6, 2.4, 3.2]), track: 'lines' }),
      otherAgent('insert', { before: 'late', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('captions', { captions: lines('other', [0.8, 1.6, 2.4]), track: 'others' })],
    form: 'opened',
  },
  {
    name: 'subtitles that an agent puts onto its intro stay there where the person puts a clip into the film behind that',
    layers: [title, box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 2 }),
      person('group', { clips: ['one', 'two'], id: 'both' }),
    ],
    remote: [
      agent('captions', { captions: lines('own', [0.4, 1.2, 2]), track: 'lines' }),
      agent('intro', { id: 'intro', length: 2 }),
    ],
  },
  {
    name: 'a clip that one agent puts onto a track is hidden with that, also where another one has put the track into a group',
    layers: [title],
    local: [otherAgent('newClip', { id: 'new', track: 'title', start: 5, end: 6 })],
    remote: [
      agent('hideTrack', { track: 'title', clips: ['title'] }),
      agent('group', { clips: ['title'], id: 'both' }),
    ],
  },
  {
    name: 'nobody’s subtitles move because the film has moved just as far as the first of the agent’s ones lasts',
    layers: [film, title],
    local: [person('captions', { captions: lines('own', [0.4, 1.6, 2.8, 4]), track: 'lines' })],
    remote: [
      agent('moveSome', { clips: ['film'], by: 0.8 }),
      agent('captions', { captions: lines('other', [0, 0.8, 1.6, 2.4]), track: 'others' }),
    ],
    form: 'live',
  },
  {
    name: 'a gap that the agent closes stays closed though it also moves what a group holds, and the person puts clips into the film',
    layers: [
      next,
      title,
      { id: 'late', src: 'a.png', timing: { start: 2, end: 5 } },
      { ...box, timing: { start: 1, end: 6 } },
      { ...inside, id: 'one' },
    ],
    local: [
      person('newClip', { id: 'new', track: 'late', start: 5, end: 6 }),
      person('insert', { before: 'late', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('move', { clip: 'one', by: 5.2 }), agent('closeGap', { clip: 'next' })],
  },
  {
    name: 'a sound that the person has moved and cut plays on in its second part though the agent moves its film',
    layers: [talk],
    local: [
      person('closeGap', { clip: 'talk-audio' }),
      person('cut', { clip: 'talk-audio', at: 2.8, part: 'rest' }),
    ],
    remote: [agent('move', { clip: 'talk', by: 1.2 })],
    form: 'saved',
  },
  {
    name: 'a copy of what the agent leaves behind its still is a clip of its own though the person has cut the film there',
    layers: [film],
    local: [person('cut', { clip: 'film', at: 7.333333, part: 'rest' })],
    remote: [
      agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' }),
      agent('duplicate', {
        copied: 'film-after',
        written: { src: 'a.mp4', video: { start: 7.333333, end: 9, speed: 1 } },
        track: 'main',
        id: 'copy',
        start: 5,
        end: 6.666667,
      }),
    ],
  },
  {
    name: 'nobody has to choose for a group that the agent deletes while the person takes a clip out of it',
    layers: [box, { ...inside, id: 'one' }, title],
    local: [person('removeTrack', { track: 'one', clips: ['one'] })],
    remote: [agent('remove', { clip: 'box' })],
  },
  {
    name: 'a film stays at the beginning where the agent groups it with another one, which the person draws there, and makes both faster',
    layers: [film, { ...film, id: 'later', trackId: 'later', timing: { start: 2 } }],
    local: [person('closeGap', { clip: 'later' })],
    remote: [
      agent('group', { clips: ['later', 'film'], id: 'both' }),
      agent('groupSpeed', { clip: 'both', speed: 2 }),
    ],
  },
  {
    name: 'a clip that the agent draws to the beginning lies there though the person has put another one before it',
    layers: [next, title],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 1.2 }),
      person('remove', { clip: 'title' }),
    ],
    remote: [
      agent('closeGap', { clip: 'next' }),
      agent('newClip', { id: 'new', track: 'main', start: 3, end: 6 }),
    ],
  },
  {
    name: 'a film lies behind what the person puts before it though the agent has moved it forward, and grouped it',
    layers: [{ ...film, timing: { start: 2 } }],
    local: [person('insert', { before: 'film', id: 'insert', length: 1.2 })],
    remote: [agent('move', { clip: 'film', by: -0.4 }), agent('group', { clips: ['film'], id: 'both' })],
  },
  {
    name: 'what the person cuts behind their intro stays where it is though the agent puts it into a group',
    layers: [next, title],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('cut', { clip: 'title', at: 2, part: 'rest' }),
    ],
    remote: [agent('group', { clips: ['next', 'title'], id: 'both' })],
  },
  {
    name: 'no picture covers another one where the person deletes the one between them with its gap, and the agent lets each take over from the one before',
    layers: [
      { ...next, id: 'first', timing: { start: 0, end: 3 } },
      { ...next, id: 'second', timing: { start: 3, end: 6 } },
      { ...next, id: 'third', timing: { start: 6, end: 9 } },
    ],
    local: [person('rippleRemove', { clip: 'second' })],
    remote: [
      agent('transition', { from: 'first', to: 'second', type: 'dissolve', duration: 0.5 }),
      agent('transition', { from: 'second', to: 'third', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'a film that the agent trims, and lets play backwards, stays trimmed though the person sets a marker',
    layers: [film],
    local: [person('marker', { time: 1.2 })],
    remote: [agent('trim', { clip: 'film', edge: 'end', to: 6.666667 }), agent('reverse', { clip: 'film' })],
  },
  {
    name: 'the rest of a talk stays in the film where the agent’s place is chosen for the part that the person has moved away from it',
    layers: [talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 2.4, to: 3.2, pack: true, part: 'rest' }),
      person('move', { clip: 'talk', by: 5.2 }),
    ],
    remote: [agent('move', { clip: 'talk', by: -1.2 })],
  },
  {
    name: 'nobody’s subtitles move with a talk that one agent has moved just as far as one of them lasts',
    layers: [talk],
    local: [
      otherAgent('captions', { captions: lines('own', [0.8, 2, 3.2]), track: 'lines' }),
      otherAgent('move', { clip: 'talk', by: 1.2 }),
    ],
    remote: [agent('moveSome', { clips: ['talk-audio', 'talk'], by: 0.8 })],
    form: 'replaced',
  },
  {
    name: 'a clip that the agent lets take over from another one, and then draws to the beginning, stays there though the person holds the film',
    layers: [film, next, title],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('closeGap', { clip: 'next' }),
    ],
    form: 'live',
  },
  {
    name: 'no pause comes back into a film out of which the agent takes it while another one moves the film onto the next clip',
    layers: [film, next],
    local: [otherAgent('move', { clip: 'film', by: 2.4 })],
    remote: [agent('addRest', { clip: 'film', from: 7.6, to: 8.8, pack: true, id: 'rest' })],
  },
  {
    name: 'the copy of a talk that the agent puts behind it keeps its sound where the person holds the talk',
    layers: [talk],
    local: [person('freeze', { clip: 'talk', at: 3.733333, duration: 1, id: 'hold' })],
    remote: [
      agent('duplicate', {
        copied: 'talk',
        written: { src: 'talk.mp4', video: { start: 1, end: 4 } },
        track: 'talk',
        id: 'copy',
        start: 5,
        end: 8,
      }),
      agent('closeGap', { clip: 'talk' }),
    ],
    form: 'saved',
  },
  {
    name: 'the next picture takes over from the end of a film though the agent has cut that, and turned its first part',
    layers: [film, next],
    local: [otherAgent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('addRest', { clip: 'film', from: 6.4, to: 7.2, pack: false, id: 'rest' }),
      agent('reverse', { clip: 'film' }),
    ],
  },
  {
    name: 'nobody has to choose how long a film lasts that one agent replaces, and another one moves under its subtitles',
    layers: [film],
    local: [otherAgent('replace', { clip: 'film', src: 'b.mp4' })],
    remote: [
      agent('captions', { captions: lines('own', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' }),
      agent('move', { clip: 'film', by: 1.2 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'nobody has to choose what the track of a text is called',
    layers: [next, { id: 'title', text: { content: 'Hello' }, timing: { start: 1, end: 5 } }],
    local: [otherAgent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [agent('retype', { clip: 'title', content: 'The end' })],
    form: 'replaced',
  },
  {
    name: 'a film goes on behind two intros where the agent has drawn it onto its own, and the person has moved the next clip',
    layers: [film, next, title, box],
    local: [person('move', { clip: 'next', by: 2.4 }), person('intro', { id: 'mine', length: 2 })],
    remote: [agent('intro', { id: 'theirs', length: 2 }), agent('move', { clip: 'film', by: -1.2 })],
  },
  {
    name: 'the project opens where one agent shows a longer file in a film that another one has swapped with the next clip',
    layers: [film, next],
    local: [otherAgent('replace', { clip: 'film', src: 'b.mp4' })],
    remote: [agent('swap', { clips: ['film', 'next'] })],
    form: 'opened',
  },
  {
    name: 'a film that one agent moves onto the next clip stays in one piece where another one takes a pause out of it',
    layers: [film, next],
    local: [otherAgent('addRest', { clip: 'film', from: 6.4, to: 6.8, pack: true, id: 'rest' })],
    remote: [agent('move', { clip: 'film', by: 2.8 })],
  },
  {
    name: 'a copy behind a clip stays where it is though that is drawn to the beginning, and lasts longer',
    layers: [next],
    local: [otherAgent('newClip', { id: 'copy', track: 'main', start: 7, end: 10 })],
    remote: [agent('closeGap', { clip: 'next' }), agent('lengthen', { clip: 'next', by: 0.4 })],
    form: 'opened',
  },
  {
    name: 'the rest of a film that one agent has cut, and lets play backwards, is in the group into which another one puts that film',
    layers: [film, title],
    local: [
      otherAgent('addRest', { clip: 'film', from: 6.4, to: 6.8, pack: true, id: 'rest' }),
      otherAgent('reverse', { clip: 'rest' }),
    ],
    remote: [agent('group', { clips: ['film', 'title'], id: 'both' })],
  },
  {
    name: 'what the agent puts into two groups, one in the other, is seen to its end though the person holds it',
    layers: [film, { ...film, id: 'later', trackId: 'later', timing: { start: 2 } }],
    local: [person('freeze', { clip: 'later', at: 5.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('group', { clips: ['film', 'later'], id: 'outer' }),
      agent('group', { clips: ['later', 'film'], id: 'inner' }),
    ],
  },
  {
    name: 'the agent’s still stays in the group into which it has put that though the person holds the film before it',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 8.533333, duration: 1, id: 'other' }),
      agent('join', { clip: 'film-hold', group: 'box' }),
    ],
  },
  {
    name: 'the next clip follows the film that both hold though the agent puts its parts into a group',
    layers: [film, next],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'other' }),
      agent('group', { clips: ['film-hold', 'film-after'], id: 'both' }),
    ],
  },
  {
    name: 'a film that the person takes out of a group, and holds, gets no faster with that',
    layers: [box, { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } }],
    local: [
      person('leave', { clip: 'film' }),
      person('freeze', { clip: 'film', at: 7.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'a sound that the person puts into a group gets as fast as that in both parts where the agent holds its film',
    layers: [talk, box, { ...inside, id: 'one' }],
    local: [person('join', { clip: 'talk-audio', group: 'box' })],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 2 }),
      agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'a film is as fast as one agent wants it in all parts though another one holds it, and puts the first part into a group',
    layers: [film, next, title],
    local: [
      otherAgent('speed', { clip: 'film', speed: 0.5 }),
      otherAgent('group', { clips: ['next', 'title'], id: 'others' }),
    ],
    remote: [
      agent('freeze', { clip: 'film', at: 6.933333, duration: 1, id: 'hold' }),
      agent('group', { clips: ['film', 'title'], id: 'both' }),
    ],
  },
  {
    name: 'a film goes on behind its still where the person puts only its first part into a group, and the agent makes it faster',
    layers: [film, next, title],
    local: [
      person('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
      person('speed', { clip: 'film', speed: 4 }),
      person('group', { clips: ['film', 'title'], id: 'both' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
    form: 'rewritten',
  },
  {
    name: 'the rest of a sound goes along where the agent moves its film though the person has frozen that, and slowed down the sound',
    layers: [talk],
    local: [
      person('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' }),
      person('speed', { clip: 'talk-audio', speed: 0.5 }),
    ],
    remote: [agent('move', { clip: 'talk', by: 5.2 })],
    form: 'opened',
  },
  {
    name: 'what the person cuts off music, and takes out of its group, goes on where the agent has moved the music',
    layers: held,
    local: [person('cut', { clip: 'music', at: 2.8, part: 'part' }), person('leave', { clip: 'part' })],
    remote: [agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'an effect that the agent deletes is gone from a film that the person cuts at another frame rate',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: zoom }] }],
    local: [
      person('frameRate', { fps: 24 }),
      person('cutOut', { clip: 'film', from: 8, to: 8.8, pack: false, part: 'part' }),
    ],
    remote: [agent('removeEffect', { clip: 'film', effect: zoom })],
  },
  {
    name: 'nobody has to choose how long a new group is where one side has trimmed what it holds',
    layers: [film, { ...box, timing: { start: 1, end: 6 } }, held[2]!],
    local: [
      otherAgent('move', { clip: 'film', by: 4.8 }),
      otherAgent('group', { clips: ['film', 'box'], id: 'both' }),
      otherAgent('replace', { clip: 'film', src: 'b.mp4' }),
    ],
    remote: [agent('trim', { clip: 'music', edge: 'end', to: 2.666667 })],
    form: 'replaced',
  },
  {
    name: 'the agent’s move of a clip counts from where the person draws it over a deleted one, and another gap stays open',
    layers: [
      film,
      next,
      { ...title, trackId: 'titles', timing: { start: 1.6, end: 2.8 } },
      { ...title, id: 'last', trackId: 'titles', timing: { start: 2.8, end: 4 } },
    ],
    local: [person('remove', { clip: 'film' }), person('rippleRemove', { clip: 'title' })],
    remote: [agent('move', { clip: 'last', by: 5.2 })],
  },
  {
    name: 'what was cut off a film long ago shows the same though the agent puts another file into the place of the film',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      {
        ...{ ...film, id: 'rest', partOf: { clip: 'film', from: 7 } },
        ...{ timing: { start: 2, end: 4 }, video: { start: 7, end: 9 } },
      },
      title,
    ],
    local: [person('look', { clip: 'title', value: { blend: 'multiply' } })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'what one side draws over a deleted group lies there though the other side has that last longer',
    layers: [
      { ...box, trackId: 'main', timing: { start: 1, end: 6 } },
      { ...next, timing: { start: 6, end: 8 } },
    ],
    local: [
      otherAgent('rippleRemoveAll', { clip: 'box' }),
      otherAgent('insert', { before: 'next', id: 'insert', length: 2 }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 })],
  },
  {
    name: 'a clip that takes over from a still does so though its film goes on behind that',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      {
        ...{ ...film, id: 'still', partOf: { clip: 'film', from: 7 }, timing: { start: 2, end: 3 } },
        video: { start: 7, end: 7.033333, freeze: 7, loop: true },
      },
      {
        ...{ ...film, id: 'rest', partOf: { clip: 'film', from: 7 }, timing: { start: 3, end: 5 } },
        video: { start: 7, end: 9 },
      },
      { ...next, timing: { start: 5, end: 8 } },
      title,
    ],
    local: [person('look', { clip: 'title', value: { blend: 'multiply' } })],
    remote: [agent('transition', { from: 'still', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'the person moves a talk with its sound while the agent has it take over from the film before it',
    layers: [
      film,
      { id: 'talk', src: 'talk.mp4', trackId: 'main', timing: { start: 4 }, video: { start: 1, end: 4 } },
    ],
    local: [person('moveSome', { clips: ['film', 'talk', 'talk-audio'], by: 4.8 })],
    remote: [agent('transition', { from: 'film', to: 'talk', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'what the person groups in a group that the agent makes faster gets faster with that',
    layers: [
      talk,
      { ...box, timing: { start: 1, end: 6 } },
      { id: 'music', src: 'a.wav', groupId: 'box', timing: { start: 2, end: 6 }, video: { end: 4 } },
    ],
    local: [
      person('join', { clip: 'talk', group: 'box' }),
      person('group', { clips: ['music', 'talk'], id: 'both' }),
      person('groupSpeed', { clip: 'both', speed: 0.5 }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
    form: 'saved',
  },
  {
    name: 'a film that both let play backwards begins where one of them has trimmed it before',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 6.666667 }),
      person('reverse', { clip: 'film' }),
    ],
    remote: [agent('reverse', { clip: 'film' })],
    form: 'live',
  },
  {
    name: 'another file that the agent lets play backwards begins with its end where another one has trimmed the film',
    layers: [film],
    local: [otherAgent('trim', { clip: 'film', edge: 'end', to: 5.866667 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' }), agent('reverse', { clip: 'film' })],
  },
  {
    name: 'the part of a film that the person lets play backwards shows what comes there in the file with which the agent replaces that',
    layers: [film],
    local: [
      person('cutOut', { clip: 'film', from: 6.4, to: 7.2, pack: true, part: 'rest' }),
      person('reverse', { clip: 'rest' }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'live',
  },
  {
    name: 'the first part of a film that one agent has turned begins with the end of another file that plays backwards',
    layers: [film],
    local: [person('cut', { clip: 'film', at: 7.4, part: 'rest' }), person('reverse', { clip: 'film' })],
    remote: [agent('reverse', { clip: 'film' }), agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'what an agent has left of a film before a pause, and lets play backwards, ends there with another file, too',
    layers: [film],
    local: [
      otherAgent('addRest', { clip: 'film', from: 6.2, to: 6.6, pack: false, id: 'rest' }),
      otherAgent('reverse', { clip: 'film' }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'a title that the person has cut behind their intro begins in time to take over from the film as the agent wants it',
    layers: [film, title],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('cut', { clip: 'title', at: 2.4, part: 'rest' }),
    ],
    remote: [agent('transition', { from: 'film', to: 'title', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'the person’s subtitles move no further than the film has for a clip that the agent has made longer since',
    layers: [title, { ...next, timing: { start: 2, end: 5 } }, { ...box, timing: { start: 1, end: 6 } }],
    local: [person('captions', { captions: lines('own', [0, 0.8, 1.6, 2.4, 3.2]), track: 'lines' })],
    remote: [
      agent('insert', { before: 'next', id: 'insert', length: 2 }),
      agent('lengthen', { clip: 'insert', by: 2.4 }),
    ],
    form: 'opened',
  },
  {
    name: 'a clip that the person takes out of a group isn’t lost where the agent takes out another one, and deletes the group',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('leave', { clip: 'one' })],
    remote: [agent('leave', { clip: 'two' }), agent('remove', { clip: 'box' })],
    form: 'saved',
  },
  {
    name: 'a film that the agent replaces, and trims, begins earlier in a group that the person makes faster',
    layers: [
      box,
      { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } },
      { ...inside, id: 'one' },
    ],
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('trim', { clip: 'film', edge: 'start', to: 8.466667 }),
    ],
    form: 'opened',
  },
  {
    name: 'the agent puts nothing between two clips of which the person lets one take over from the other',
    layers: [film, next],
    local: [
      person('insert', { before: 'next', id: 'mine', length: 2 }),
      person('transition', { from: 'mine', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [
      agent('captions', { captions: lines('own', [0.4, 1.6, 2.8, 4, 5.2]), track: 'lines' }),
      agent('insert', { before: 'own-3', id: 'theirs', length: 2 }),
    ],
    form: 'saved',
  },
  {
    name: 'the agent’s still is in the part of a film that the person has cut off, and lets play backwards',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
      person('reverse', { clip: 'film' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'other' })],
  },
  {
    name: 'a clip that one agent puts before another one stays there though that is drawn to the beginning over a deleted one',
    layers: [next, title],
    local: [otherAgent('insert', { before: 'next', id: 'insert', length: 1.2 })],
    remote: [agent('closeGap', { clip: 'title' }), agent('rippleRemoveAll', { clip: 'title' })],
    form: 'opened',
  },
  {
    name: 'an effect gets as slow as its film, and no slower, where the agent takes a pause out of that',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('speed', { clip: 'film', speed: 0.5 })],
    remote: [agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'rest' })],
  },
  {
    name: 'the next clip moves as far as the agent wants though the person holds the film before it, and groups its parts',
    layers: [film, next, title],
    local: [
      person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      person('group', { clips: ['hold', 'hold-after'], id: 'group' }),
    ],
    remote: [agent('moveSome', { clips: ['next', 'title'], by: 2.4 })],
  },
  {
    name: 'a clip stays behind another one that the agent draws onto a new one, which has room before that',
    layers: [next],
    local: [person('newClip', { id: 'mine', track: 'main', start: 7, end: 8 })],
    remote: [
      agent('newClip', { id: 'theirs', track: 'theirs', start: 0, end: 1 }),
      agent('transition', { from: 'theirs', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'saved',
  },
  {
    name: 'a title takes over from the end of a film though that lies before the still by now, and the person’s clip before both',
    layers: [film, title],
    local: [person('insert', { before: 'film', id: 'insert', length: 2 })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' }),
      agent('swap', { clips: ['film', 'film-after'] }),
      agent('transition', { from: 'film-after', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'what the person puts before a clip moves nothing else on where the agent has put that far behind it',
    layers: [title, talk],
    local: [person('insert', { before: 'title', id: 'insert', length: 2 })],
    remote: [agent('move', { clip: 'title', by: 5.2 })],
  },
  {
    name: 'music that the agent takes out of a group, and leaves behind as it moves that, has only moved as far as the person wants',
    layers: held,
    local: [person('move', { clip: 'music', by: 0.4 })],
    remote: [agent('leave', { clip: 'music' }), agent('closeGap', { clip: 'box' })],
  },
  {
    name: 'music that the agent takes out of a group, which it has drawn to the front, is as much later as the person wants',
    layers: held,
    local: [person('move', { clip: 'music', by: 1.2 })],
    remote: [agent('closeGap', { clip: 'box' }), agent('leave', { clip: 'music' })],
  },
  {
    name: 'a sound that the person has in both halves of a group moves in both with its film',
    layers: [talk, ...held],
    local: [
      person('join', { clip: 'talk-audio', group: 'box' }),
      person('cut', { clip: 'box', at: 3.6, part: 'half' }),
    ],
    remote: [agent('move', { clip: 'talk', by: 0.4 })],
    isUnsaved: true,
  },
  {
    name: 'a group that the agent puts into another one begins, as that does, with what the other agent moves to the front in it',
    layers: [...held, next],
    local: [
      otherAgent('speed', { clip: 'music', speed: 4 }),
      otherAgent('group', { clips: ['next', 'box'], id: 'group' }),
    ],
    remote: [agent('move', { clip: 'inner', by: -0.4 })],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film that the agent puts into a group moves with the film',
    layers: [film],
    local: [person('move', { clip: 'film', by: 1.6 })],
    remote: [
      agent('addRest', { clip: 'film', from: 5.6, to: 6, pack: false, id: 'rest' }),
      agent('group', { clips: ['rest'], id: 'group' }),
    ],
    form: 'saved',
  },
  {
    name: 'what the agent has left of a film goes into the group into which the person puts that once their trim is saved',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 7.466667 }),
      person('join', { clip: 'film', group: 'box' }),
    ],
    remote: [agent('addRest', { clip: 'film', from: 6, to: 7.2, pack: true, id: 'rest' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'the next clip follows what one agent puts before it, and the slower film, though another one has moved it for a clip of its own',
    layers: [film, next, title],
    local: [
      otherAgent('moveSome', { clips: ['next', 'title'], by: 1.2 }),
      otherAgent('insert', { before: 'title', id: 'mine', length: 1.2 }),
    ],
    remote: [
      agent('insert', { before: 'next', id: 'theirs', length: 2 }),
      agent('speed', { clip: 'film', speed: 0.5 }),
    ],
  },
  {
    name: 'a clip moves as far as the person wants though the agent has put subtitles over the film, and another clip before those',
    layers: [next, title],
    local: [person('move', { clip: 'next', by: 2.4 })],
    remote: [
      agent('captions', { captions: lines('line', [0.4, 1.6, 2.8, 4, 5.2]), track: 'lines' }),
      agent('insert', { before: 'line-0', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'an agent’s subtitles make room for its clip where that lies once the person has put an intro before the film',
    layers: [film, { ...title, timing: { start: 2, end: 5 } }],
    local: [person('intro', { id: 'intro', length: 2 })],
    remote: [
      agent('captions', { captions: lines('line', [0.8, 2, 3.2, 4.4]), track: 'lines' }),
      agent('insert', { before: 'title', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'what the agent puts behind a clip stays there though the person puts an intro before that, and moves both',
    layers: [next],
    local: [
      person('intro', { id: 'intro', length: 3 }),
      person('moveSome', { clips: ['next', 'intro'], by: 2.4 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 7, end: 8 })],
  },
  {
    name: 'a clip makes room in the person’s new group, too, though the agent has moved it on since',
    layers: [next, talk, box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [
      person('insert', { before: 'talk', id: 'mine', length: 1.2 }),
      person('group', { clips: ['one', 'two'], id: 'inner' }),
      person('group', { clips: ['box', 'next'], id: 'outer' }),
    ],
    remote: [
      agent('insert', { before: 'next', id: 'theirs', length: 2 }),
      agent('move', { clip: 'theirs', by: 0.4 }),
    ],
    form: 'saved',
  },
  {
    name: 'a film that the agent lets play backwards is still there where the person dissolves one half of its group, which they have cut before',
    layers: held,
    local: [person('cut', { clip: 'box', at: 4, part: 'half' }), person('ungroup', { clip: 'box' })],
    remote: [agent('reverse', { clip: 'inner' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a sound that the person has trimmed to what comes after the agent’s still stays with its film',
    layers: [talk],
    local: [person('trim', { clip: 'talk-audio', edge: 'start', to: 3.466667 })],
    remote: [agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a film that loops lasts as long as one agent wants though both have put the same file into its place',
    layers: [film],
    local: [otherAgent('replace', { clip: 'film', src: 'b.mp4' })],
    remote: [agent('loop', { clip: 'film' }), agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'a film that the agent puts into the place of a still plays there as long though the person trims what comes after it',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'end', to: 8.666667 })],
    remote: [
      agent('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
      agent('replace', { clip: 'film-hold', src: 'b.mp4' }),
    ],
  },
  {
    name: 'a film that the agent puts into the place of a still plays forwards though the person turns the film around it',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [
      agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' }),
      agent('replace', { clip: 'film-hold', src: 'b.mp4' }),
    ],
  },
  {
    name: 'half of a group gets as slow as the person wants it beside a new clip of the agent',
    layers: [film, ...held],
    local: [
      person('captions', { captions: lines('caption', [0.4, 1.2, 2]), track: 'captions' }),
      person('cut', { clip: 'box', at: 2.8, part: 'half' }),
      person('groupSpeed', { clip: 'half', speed: 0.5 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'talk', start: 5, end: 7.5 })],
    form: 'saved',
  },
  {
    name: 'the end that the person leaves of a film lies where it does in the agent’s slower one, out of which a pause is taken',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'start', to: 7.866667 })],
    remote: [
      agent('speed', { clip: 'film', speed: 0.5 }),
      agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'another file that the agent puts into the place of a faster film plays from its first picture where the person lets that begin',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'start', to: 8.266667 })],
    remote: [agent('speed', { clip: 'film', speed: 4 }), agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'saved',
  },
  {
    name: 'the rest of a film lies right behind the faster beginning though the agent has taken a pause out, and moved both',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [otherAgent('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('addRest', { clip: 'film', from: 6, to: 6.4, pack: true, id: 'rest' }),
      agent('moveSome', { clips: ['film', 'rest'], by: 0.8 }),
    ],
  },
  {
    name: 'the rest of a film that the agent has turned, and then taken a pause out of, is as fast as the person wants it',
    layers: [film],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('reverse', { clip: 'film' }),
      agent('addRest', { clip: 'film', from: 6.8, to: 7.6, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'what the person has turned of a film that they hold still begins with the picture that stands there, also of another file',
    layers: [film, next],
    local: [
      person('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
      person('reverse', { clip: 'hold-after' }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'live',
  },
  {
    name: 'a film that the agent takes out of a group makes room for the person’s intro though they put that group into another one',
    layers: [film, ...held],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('group', { clips: ['box', 'film'], id: 'pair' }),
    ],
    remote: [agent('leave', { clip: 'inner' })],
  },
  {
    name: 'a clip still takes over from the agent’s intro though they have put it into a group, and the person makes the film faster',
    layers: [film, next, title],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('intro', { id: 'intro', length: 3 }),
      agent('transition', { from: 'intro', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('group', { clips: ['title', 'next'], id: 'pair' }),
    ],
  },
  {
    name: 'a title stays where it is though the agent swaps the film with the clip that the person has put into a group with it',
    layers: [film, next, title],
    local: [
      person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('group', { clips: ['title', 'next'], id: 'pair' }),
    ],
    remote: [agent('swap', { clips: ['film', 'next'] })],
  },
  {
    name: 'two new clips lie behind each other before one that takes over from the film for the agent',
    layers: [film, next],
    local: [person('insert', { before: 'next', id: 'mine', length: 2 })],
    remote: [
      agent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('insert', { before: 'next', id: 'new', length: 2 }),
    ],
  },
  {
    name: 'a film stays at the beginning though the person moves both clips away from each other that the agent’s new one comes before',
    layers: [film, next, ...held],
    local: [person('move', { clip: 'next', by: 2 }), person('closeGap', { clip: 'box' })],
    remote: [
      agent('speed', { clip: 'film', speed: 4 }),
      agent('insert', { before: 'next', id: 'new', length: 1.2 }),
    ],
  },
  {
    name: 'a group lies where the person wants it though the agent has moved it further with a film that lay before it',
    layers: [film, ...held],
    local: [person('move', { clip: 'box', by: 1 })],
    remote: [agent('join', { clip: 'film', group: 'box' }), agent('move', { clip: 'box', by: 2 })],
  },
  {
    name: 'what the agent puts into a group goes along to where the person has moved that',
    layers: [talk, ...held],
    local: [person('move', { clip: 'box', by: 3.6 })],
    remote: [
      agent('join', { clip: 'talk', group: 'box' }),
      agent('effect', { clip: 'box', from: 2.4, to: 3.2, effect: zoom, id: 'zoom' }),
      agent('move', { clip: 'box', by: 4 }),
    ],
  },
  {
    name: 'a sound pauses with the still of the agent, who has faded in its rest, though the person has moved its film away',
    layers: [talk],
    local: [person('move', { clip: 'talk', by: -1.2 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'hold' }),
      agent('fade', { clip: 'talk-after-audio', value: { fadeIn: 0.4 } }),
    ],
  },
  {
    name: 'a faster sound that the person fades in goes on doing so behind the still of the agent',
    layers: [talk],
    local: [
      person('speed', { clip: 'talk-audio', speed: 2 }),
      person('fade', { clip: 'talk-audio', value: { fadeIn: 0.8 } }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a film that both have frozen stays together where the person has first put a clip before another one',
    layers: [next, talk],
    local: [
      person('insert', { before: 'next', id: 'new', length: 2 }),
      person('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'mine' }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'theirs' })],
  },
  {
    name: 'the rest of a sound stays hidden in the person’s new group where the agent has written its track behind others',
    layers: [talk],
    local: [
      person('hideTrack', { track: 'talk-audio', clips: ['talk-audio'] }),
      person('cutOut', { clip: 'talk-audio', from: 2.4, to: 3.2, pack: true, part: 'rest' }),
      person('group', { clips: ['rest-talk', 'rest'], id: 'group' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'talk', start: 5, end: 6 })],
    form: 'live',
  },
  {
    name: 'a film that one agent has frozen twice makes room for their next clip where another one has trimmed it to behind the first still',
    layers: [film],
    local: [
      otherAgent('freeze', { clip: 'film', at: 7.733333, duration: 1, id: 'one' }),
      otherAgent('freeze', { clip: 'film-after', at: 8.133333, duration: 1, id: 'two' }),
      otherAgent('insert', { before: 'film-after-after', id: 'new', length: 1.2 }),
    ],
    remote: [agent('trim', { clip: 'film', edge: 'start', to: 7.866667 })],
  },
  {
    name: 'the rest of a film that one agent lets loop stands where another one has put the film',
    layers: held,
    local: [
      otherAgent('addRest', { clip: 'inner', from: 5.8, to: 7, pack: true, id: 'rest' }),
      otherAgent('loop', { clip: 'rest' }),
    ],
    remote: [agent('place', { clip: 'inner', field: 'x', value: 2 })],
  },
  {
    name: 'a film that the person moves does so on the canvas that the agent has made wide again, where all is smaller',
    layers: [film, ...held],
    local: [person('place', { clip: 'film', field: 'y', value: 89 })],
    remote: [agent('canvas', { width: 720, height: 1280 }), agent('canvas', { width: 1920, height: 1080 })],
  },
  {
    name: 'the person can choose when a film plays backwards of which the document doesn’t say how long it is',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [
      otherAgent('loop', { clip: 'film' }),
      otherAgent('trim', { clip: 'film', edge: 'start', to: 6.666667 }),
    ],
    remote: [
      agent('reverse', { clip: 'film' }),
      agent('loop', { clip: 'film' }),
      agent('trim', { clip: 'film', edge: 'end', to: 6.266667 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film that the person has turned still begins where they have trimmed it though the agent turns the film',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      person('reverse', { clip: 'hold-after' }),
      person('trim', { clip: 'hold-after', edge: 'start', to: 6.266667 }),
    ],
    remote: [agent('reverse', { clip: 'film' })],
    form: 'saved',
  },
  {
    name: 'the rest of a film plays as before where the person cuts off a fast beginning, and the agent holds the film there',
    layers: [film],
    local: [
      person('cut', { clip: 'film', at: 6.4, part: 'rest' }),
      person('speed', { clip: 'film', speed: 4 }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.4, duration: 1, id: 'hold' })],
  },
  {
    name: 'a clip stays though the agent moves a group into which the person has put the one from which it takes over',
    layers: [film, next, title, ...held],
    local: [
      person('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('join', { clip: 'title', group: 'box' }),
    ],
    remote: [agent('move', { clip: 'box', by: 1.6 })],
  },
  {
    name: 'a clip lies right behind the film that the person makes faster though it would take over from one that they put into a group',
    layers: [film, next, title, ...held],
    local: [person('join', { clip: 'title', group: 'box' }), person('speed', { clip: 'film', speed: 2 })],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a film that the person puts into a group begins where the agent’s intro ends though the group gets slower',
    layers: [film, ...held],
    local: [person('join', { clip: 'film', group: 'box' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 }), agent('intro', { id: 'intro-1', length: 2 })],
  },
  {
    name: 'the agent’s subtitles make as much room for the person’s new clip as it took before they trimmed its start',
    layers: [film, title],
    local: [
      person('captions', { captions: lines('own', [0.8, 1.6, 2.4, 3.2, 4]), track: 'own' }),
      person('insert', { before: 'title', id: 'new', length: 2 }),
      person('trim', { clip: 'new', edge: 'start', to: 0.266667 }),
    ],
    remote: [agent('captions', { captions: lines('line', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' })],
    form: 'opened',
  },
  {
    name: 'subtitles don’t move with a clip that takes over from another one where the agent has put a new one before it',
    layers: [next, title],
    local: [person('captions', { captions: lines('line', [0.8, 2, 3.2, 4.4, 5.6]), track: 'lines' })],
    remote: [
      agent('move', { clip: 'title', by: 0.4 }),
      agent('insert', { before: 'next', id: 'new', length: 1.2 }),
      agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'a subtitle that the agent makes smaller stays at the foot of the picture though the person gives that another size',
    layers: held,
    local: [person('canvas', { width: 720, height: 1280 })],
    remote: [
      agent('captions', { captions: [subtitle], track: 'lines' }),
      agent('place', { clip: 'line', field: 'scale', value: 0.7 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'nobody has to choose how large an agent’s new group is where another one writes out the canvas',
    layers: [film],
    local: [otherAgent('group', { clips: ['film'], id: 'group' })],
    remote: [agent('canvas', { width: 1280, height: 720 })],
    isUnsaved: true,
  },
];

for (const { name, layers, local, remote, form = 'applied', isUnsaved, saved = 0 } of CASES) {
  test(name, () => {
    const short = { layers } as never;
    const base = form === 'applied' && !isUnsaved ? savedFilm(short) : short;
    const before = saved ? { saved: local.slice(0, saved) } : {};
    for (const works of [local, remote]) expect(play(base, works).refused).toEqual([]);
    expect(mergeFault({ base, local, remote, form, ...before })).toBeUndefined();
  });
}
