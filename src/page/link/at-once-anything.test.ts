/**
 * Two do anything at once to a project that has everything in it: what comes of it can be opened, and so can each choice, and no clip is lost,
 * nor anything that one side alone has changed.
 */
import { expect, test } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { inOneForm, type MergedSides } from '#core/agent/saved-form.ts';
import { someOperations } from '#core/agent/testing-operations.ts';
import { isRecord } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { projectSeconds } from '#core/clips/time-span.ts';
import { playedSpan } from '#core/document/group-model.ts';
import { entities, type Merged } from '#core/document/project-merge.ts';
import { assertScenes } from '#core/document/scene-model.ts';
import { type RandomSource, randomSource, savable, testProject } from '#core/document/testing.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { fitGroups } from '#core/edits/groups/fit-groups.ts';
import { retimeGroups } from '#core/edits/groups/group-timing.ts';
import { nameBefore } from '#core/edits/part-names.ts';
import { edits } from '#core/edits/testing-edits.ts';
import type { StoredProject } from '#core/files/package.ts';
import { mergeFilms } from '#core/merge/merge-documents.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { opened, written } from './testing/documents.ts';
import { choiceProblem, problemOf } from './testing/outcome.ts';

/** More of them with `RUNS=4000 SEED=1000`. `KINDS=group,splitGroup` leaves out all other edits of people. */
const { RUNS = 30, SEED = 1, KINDS } = process.env;
const NAMES = KINDS?.split(',') ?? Object.keys(edits);
const FILES = ['a.png', 'a.mp4', 'a.wav'];

interface Worked {
  project: Project;
  /** As it lies on the disk: agents leave out what is usual. */
  document: StoredProject;
  done: string[];
}

interface Amount {
  edits: number;
  /** With more clips than these, one is deleted. */
  clips: number;
}

function workOn(
  start: Project,
  random: RandomSource,
  { edits: count, clips }: Amount,
  byAgent: boolean,
): Worked {
  const done: string[] = [];
  let [project, document] = [start, written(start)];
  for (let attempt = 0; attempt < 10 * count && done.length < count; attempt++) {
    const name = project.layers.length > clips ? 'removeClip' : random.pick(NAMES);
    const operation = random.pick(someOperations(project, random, FILES));
    try {
      const edited = clone(project);
      if (!byAgent) {
        edits[name]!(edited, random);
        // As after every edit in the editor.
        retimeGroups(edited, project);
        fitGroups(edited, project.layers, projectSeconds(edited));
        assertScenes(edited);
      }
      const next = byAgent ? applyPatch(document, operation).project : written(savable(edited));
      if (problemOf(next)) continue;
      [project, document] = [savable(opened(next)), next];
      done.push(byAgent ? JSON.stringify(operation) : name);
    } catch (error) {
      if (error instanceof TypeError || error instanceof RangeError) throw error;
    }
  }
  return { project, document, done };
}

/** A clip that nobody has deleted, which isn't there any more, and can't be chosen. */
function lossIn(
  { project, conflicts }: Merged<StoredProject>,
  sides: readonly Project[],
): string | undefined {
  const all = sides.map(({ layers }) => new Map(layers.map((clip) => [clip.id, clip])));
  const [base, ...others] = all as [Map<string, Layer>, Map<string, Layer>, Map<string, Layer>];
  // Trimmed to what lies behind a cut, a clip is the second part.
  const left = new Set(project.layers!.flatMap(({ id, partOf }) => [id, nameBefore(id), partOf?.clip]));
  /** A group that is dissolved keeps to itself what it didn't show. */
  const isWanted = (id: string) =>
    !base.has(id) || others.every((side) => side.has(id) && side.get(id)!.groupId === base.get(id)!.groupId);
  /** What was cut off a clip is trimmed and deleted with that, and has another name where both have cut there. */
  const isPart = ({ id, partOf }: Layer) => partOf !== undefined || nameBefore(id) !== id;
  /** What a trimmed group doesn't show is gone once that grows. */
  const isHidden = (id: string) =>
    sides.some((side) => {
      const clip = side.layers.find((layer) => layer.id === id);
      return clip && !playedSpan(side, clip, projectSeconds(side));
    });
  const told = JSON.stringify(conflicts);
  const lost = others
    .flatMap((side) => [...side.values()])
    .find(
      (clip) =>
        isWanted(clip.id) &&
        !isPart(clip) &&
        !left.has(clip.id) &&
        !told.includes(clip.id) &&
        !isHidden(clip.id),
    );
  return lost && `${lost.id} is lost`;
}

/** What follows from where clips lie, how long they are, and what lies around them. */
const FOLLOWING =
  /^(timing|trackId|group.*|partOf|transitionIn|motion|scene.*|frame|effects|id|name|autoName|dimensions)$/;
/** What both may have trimmed, or made faster. */
const PLAYED = /^(start|end|speed|duration|fps|former|volumeKeys|loop)$/;

/** All that tells how a clip looks and sounds by itself, with its effects. */
function looksOf(project: Project, { video, ...clip }: Layer): Map<string, string> {
  const looks: [string, unknown][] = [
    ...Object.entries(clip).filter(([key]) => !FOLLOWING.test(key)),
    ...Object.entries(video ?? {}).filter(([key]) => !PLAYED.test(key)),
    ...clipEffects(project, clip.id).map(({ segment }): [string, unknown] => [segment.id, segment.effect]),
  ];
  const rounded = (_: string, value: unknown) => {
    if (typeof value === 'number') return Math.round(value * 100);
    return isRecord(value) ? Object.fromEntries(Object.entries(value).sort()) : value;
  };
  return new Map(looks.map(([key, value]) => [key, JSON.stringify(value, rounded)]));
}

/** What is made anew, or follows from the clips. */
const MADE = /^(layers|version|durationInFrames|selected.*)$/;
const FOLLOWING_CLIPS = /^(start|end|time|groupId|kind|effectTracks|autoName|bounds|scene)$/;

/** All that a document has beside its clips: records by their lists and ids, and then what each of them has. */
function settingsOf(document: StoredProject): Map<string, string> {
  const settings = Object.entries(document).filter(([key]) => !MADE.test(key));
  const all = settings.flatMap(([list, value]): [string, unknown][] => {
    const records = entities(value);
    if (!records) return [[list, value]];
    return [...records].flatMap(([id, record]): [string, unknown][] => [
      [`${list} ${id}`, true],
      ...Object.entries(record)
        .filter(([key]) => !FOLLOWING_CLIPS.test(key))
        .map(([key, one]): [string, unknown] => [`${list} ${id} ${key}`, one]),
    ]);
  });
  return new Map(all.map(([key, value]) => [key, JSON.stringify(value)]));
}

/** What one side alone has changed beside the clips, and is otherwise now. */
function settingIn({ project, conflicts }: Merged<StoredProject>, sides: MergedSides): string | undefined {
  const told = JSON.stringify(conflicts);
  const now = settingsOf(project);
  const all = [sides.base, sides.disk, sides.proposal].map(settingsOf);
  for (const key of new Set(all.flatMap((settings) => [...settings.keys()]))) {
    const [old, own, other] = all.map((settings) => settings.get(key));
    const [list, id, field] = key.split(' ');
    const isLeft = [...all, now].every((settings) => settings.has(`${list} ${id}`));
    // Tracks come and go with their clips.
    const isOfClips = field ? !isLeft : list === 'tracks';
    const isOneSided = own === old || other === old;
    if (isOfClips || !isOneSided || told.includes(id ?? list!)) continue;
    const wanted = own === old ? other : own;
    if (now.get(key) !== wanted) return `${key}: ${wanted} → ${now.get(key)}`;
  }
  return undefined;
}

/** What effects measure on the stage is as large as before once a clip has left a group that had made it larger: the numbers are others. */
const MEASURED = /"(blurFrom|blurTo|blurAngle|motionMax|focus\w+|move\w+|strength)":-?\d+/g;

/** A value that no more than one side has changed, and that is another one now. */
function changeIn(
  { project, conflicts }: Merged<StoredProject>,
  sides: readonly Project[],
): string | undefined {
  // Another canvas changes all places.
  if (new Set(sides.map(({ width, height }) => `${width} ${height}`)).size > 1) return undefined;
  const told = JSON.stringify(conflicts);
  const merged = opened(project);
  for (const clip of merged.layers) {
    const copies = sides.flatMap(({ layers }) => layers.find(({ id }) => id === clip.id) ?? []);
    if (copies.length < 3 || told.includes(clip.id)) continue;
    // A clip stays where it is seen when a group around it comes or goes. Sounds lie nowhere.
    const isSound = project.layers!.some(({ id, src }) => id === clip.id && src === 'a.wav');
    const isPlaced = !isSound && copies.every(({ groupId }) => groupId === clip.groupId);
    const seen = (look: string | undefined) => (isPlaced ? look : look?.replace(MEASURED, ''));
    const now = looksOf(merged, clip);
    const looks = copies.map((copy, index) => looksOf(sides[index]!, copy));
    for (const key of new Set(looks.flatMap((look) => [...look.keys()]))) {
      const [old, own, other] = looks.map((look) => look.get(key));
      const wanted = own === old ? other : own;
      const isOneSided = own === old || other === old;
      // An effect may have been cut off with its part of the clip.
      const isGone = /effect|fx/.test(key) && !now.has(key);
      if (!isOneSided || isGone || (key === 'placement' && !isPlaced)) continue;
      if (seen(now.get(key)) !== seen(wanted)) return `${clip.id}: ${key} ${wanted} → ${now.get(key)}`;
    }
  }
  return undefined;
}

type Values = readonly (string | number | null | undefined)[];

/** When all clips play, and how fast, in which groups and scenes, and in which order, on tracks that aren't always empty. */
const placesIn = ({ layers, tracks = [], scenes, fps }: Project, filled: ReadonlySet<unknown>): Values => [
  // One frame may be all that is left of a clip.
  fps,
  // An empty track goes with the group that it was moved into.
  ...tracks.map(({ id }) => id).filter((id) => filled.has(id)),
  ...layers.flatMap(({ id, timing, video, groupSpeed, groupId, trackId, sceneId, transitionIn }) => [
    ...[id, trackId, timing?.start, timing?.end, video?.speed, groupSpeed, groupId, sceneId],
    ...[transitionIn?.from, transitionIn?.type],
  ]),
  ...scenes.flatMap(({ id, start, end }) => [id, start, end]),
];

const motionsIn = (project: Project): Values =>
  project.layers.flatMap(({ id }) => [
    id,
    ...clipEffects(project, id)
      .map(({ segment }) => segment)
      .sort((a, b) => (a.id < b.id ? -1 : 1))
      .flatMap((segment) => [segment.id, segment.start, segment.end]),
  ]);

/** Speeds end on whole frames, of which others make two. Seconds. */
const SLACK = 0.09;

const areAlike = (values: Values, others: Values): boolean =>
  values.length === others.length &&
  values.every((value, index) => {
    const other = others[index];
    const areTimes = typeof value === 'number' && typeof other === 'number';
    return areTimes ? Math.abs(value - other) < SLACK : value === other;
  });

/** Where one side has put no clip elsewhere, all lie as the other one has them, and so do effects. */
function moveIn(
  { project, conflicts }: Merged<StoredProject>,
  sides: readonly Project[],
): string | undefined {
  const copies = [...sides, opened(project)];
  const filled = new Set(copies.flatMap(({ layers }) => layers.map(({ trackId }) => trackId)));
  const [base, mine, theirs, merged] = copies.map((copy) => ({
    places: placesIn(copy, filled),
    motions: motionsIn(copy),
  }));
  const [quiet, busy] = areAlike(base!.places, mine!.places) ? [mine!, theirs!] : [theirs!, mine!];
  if (conflicts.length || !areAlike(base!.places, quiet.places)) return undefined;
  const told = (key: 'places' | 'motions') => `${key}: ${busy[key].join(' ')} → ${merged![key].join(' ')}`;
  if (!areAlike(busy.places, merged!.places)) return told('places');
  const isQuiet = areAlike(base!.motions, quiet.motions);
  return isQuiet && !areAlike(busy.motions, merged!.motions) ? told('motions') : undefined;
}

/** As often one after the other as two may save, each time in what has come out before. */
const MOST_MERGES = 3;

function problemWith(seed: number): string | undefined {
  const random = randomSource(seed);
  // Where there are few, both work on the same ones.
  const clips = seed % 2 ? 3 : 12;
  const few = () => ({ edits: 1 + random.integer(3), clips });
  const empty = opened(written(testProject([], { tracks: [] })));
  let { project: base } = workOn(empty, random, { edits: 4 + random.integer(25), clips }, false);
  for (let merges = 1; merges <= MOST_MERGES; merges++) {
    const mine = workOn(base, random, few(), false);
    const theirs = workOn(base, random, few(), random.chance(0.5));
    const told = (problem: string) =>
      `seed ${seed}, merge ${merges}: ${problem}\n  mine: ${mine.done}\n  theirs: ${theirs.done}`;
    try {
      const sides = inOneForm({ base: written(base), disk: mine.document, proposal: theirs.document });
      const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
      const problem =
        problemOf(project) ??
        choiceProblem(project, conflicts, theirs.project) ??
        lossIn({ project, conflicts }, [base, mine.project, theirs.project]) ??
        changeIn({ project, conflicts }, [base, mine.project, theirs.project]) ??
        settingIn({ project, conflicts }, sides) ??
        moveIn({ project, conflicts }, [base, mine.project, theirs.project]);
      if (problem) return told(problem);
      base = savable(opened(project));
    } catch (error) {
      return told((error as Error).stack!);
    }
  }
  return undefined;
}

test('whatever two do at once, a project comes out that can be opened, with each choice, too', () => {
  const seeds = Array.from({ length: Number(RUNS) }, (_, index) => Number(SEED) + index);
  expect(seeds.flatMap((seed) => problemWith(seed) ?? []).join('\n')).toBe('');
}, 600_000);
