/** Cuts between other edits: what is done to a cut clip and to a whole one leads to the same film. */
import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipEnd } from '../clips/clips.ts';
import { clipSpan, growProject, isCutBy, projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { type RandomSource, randomSource, savable, testClip } from '../document/testing.ts';
import { bindEffectTracks } from '../effects/effect-tracks.ts';
import { holds } from '../effects/motion/hold.ts';
import { changedFrame } from '../frame/testing-film.ts';
import { mergeDocuments } from '../merge/merge-documents.ts';
import type { Layer, Project } from '../records/project.ts';
import { isSplittable, splitVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { placeEffect } from './effect-placement.ts';
import { followSplit } from './follow-split.ts';
import { createGroup, splitGroup } from './groups/group-edit.ts';
import { retimeGroups, setGroupSpeed } from './groups/group-timing.ts';
import { reframeProject } from './resize-canvas.ts';
import { applyShifts } from './ripple.ts';
import { KINDS, randomEffect, randomFilm } from './testing-motions.ts';

function cutSomewhere(project: Project, random: RandomSource): boolean {
  const { fps } = project;
  const clip = random.pick(project.layers.filter(isSplittable));
  const span = clipSpan(clip, projectSeconds(project));
  const time = (Math.round(span.start * fps) + 1 + random.integer((span.end - span.start) * fps - 1)) / fps;
  if (!isCutBy(time, span)) return false;
  if (isGroup(clip)) {
    splitGroup(project, clip.id, time, { partId: random.id('part') });
    return true;
  }
  const parts = splitVideoClip(clip, time, fps, random.id('part'));
  dealEffects(project, clip, partsInPlace(project, ...parts));
  project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
  followSplit(project, ...parts);
  bindEffectTracks(project.tracks!, project.layers, projectSeconds(project), fps);
  return true;
}

/** Of the kinds that people cut. */
const anySplittable = (random: RandomSource) => random.pick(['film', 'title']);

type Step = (project: Project, random: RandomSource) => Project;

const isOutside = ({ groupId }: Layer) => !groupId;

/** A group that was cut is no longer one that can be stretched or moved as a whole. */
function onlyGroup({ layers }: Project): Layer {
  const [group, ...others] = layers.filter(isOutside);
  if (!group || others.length || !isGroup(group)) throw new Error('No group around everything');
  return group;
}

/** Edits of a whole clip or of everything, which say nothing of where it was cut. Each gets the same random numbers twice. */
const steps: Record<string, Step> = {
  grouped(project, random) {
    const id = random.id('group');
    createGroup(
      project,
      project.layers.filter(isOutside).map((clip) => clip.id),
      { id },
    );
    return project;
  },
  'with an effect on all of it'(project, random) {
    const group = onlyGroup(project);
    const place = { at: random.integer(100) / project.fps, span: (1 + random.integer(100)) / project.fps };
    placeEffect(project, group, randomEffect(random.pick(KINDS), random), place);
    return project;
  },
  'at another speed'(project, random) {
    const group = onlyGroup(project);
    const before = clone(project);
    setGroupSpeed(project, group.id, random.pick([0.5, 0.75, 1.5, 2]));
    // As the editor does again when it records the edit.
    retimeGroups(project, before);
    return project;
  },
  moved(project, random) {
    const delta = random.integer(40) / project.fps;
    const shifts = project.layers.filter(isOutside).map((clip) => ({ clip, delta }));
    applyShifts(project, shifts);
    for (const clip of project.layers) growProject(project, clipEnd(clip));
    return project;
  },
  'at another frame rate': (project, random) =>
    reframeProject(project, { fps: random.pick([24, 25, 30, 50, 60]) }).project,
};

/** What the film that was cut in between shows otherwise than the one that wasn't. */
function differenceAfter(seed: number): string | undefined {
  const random = randomSource(seed);
  const kinds = Array.from({ length: 1 + random.integer(4) }, () => random.pick(KINDS));
  let whole = randomFilm(random, kinds, anySplittable(random));
  const { text } = whole.layers[0]!;
  if (text && random.chance(0.5)) {
    const timing = random.pick(['clip', 'custom'] as const);
    Object.assign(text, {
      content: 'Sold 1,000',
      count: { to: 1000, timing, duration: 0.5 + random.next() },
    });
    Object.assign(text, { reveal: random.pick(['all', 'words', 'chars']) });
  }
  whole.layers.push(testClip('b', { trackId: 'b', timing: { start: 0, end: 4 } }));
  whole = savable(whole);
  let cut = clone(whole);
  const done: string[] = [];
  for (let count = 2 + random.integer(6); count > 0; count--) {
    if (random.chance(0.5)) {
      if (cutSomewhere(cut, random)) done.push('cut');
      cut = savable(cut);
    } else {
      const name = random.pick(Object.keys(steps));
      const again = random.integer(1e9);
      try {
        const next = [whole, cut].map((project) =>
          savable(steps[name]!(clone(project), randomSource(again))),
        );
        [whole, cut] = next as [Project, Project];
        done.push(name);
      } catch {
        // One of both refuses it.
      }
    }
    // Of a film that is faster than the project, a frame with a cut inside of it may show the next picture.
    const isFast = whole.layers.some(({ video }) => video && video.speed * video.fps > whole.fps);
    const passed = isFast && done.includes('at another frame rate') ? (['videoTime'] as const) : [];
    const change = changedFrame(whole, cut, undefined, passed);
    if (change) return `seed ${seed}: ${done.join(', ')}: ${change}`;
  }
  return undefined;
}

/** What the parts of a clip that one side has cut show otherwise than the whole one that the other has changed meanwhile. */
function differenceAfterMerge(seed: number): string | undefined {
  const random = randomSource(seed);
  const kinds = Array.from({ length: 1 + random.integer(4) }, () => random.pick(KINDS));
  const whole = randomFilm(random, kinds, anySplittable(random));
  const changed = clone(whole);
  const clip = changed.layers[0]!;
  clip.placement.x += 50;
  for (const range of changed
    .tracks!.flatMap((track) => track.effectTracks!)
    .flatMap((lane) => lane.effects)) {
    const effect = randomEffect(range.effect.preset, random);
    // What had left nothing behind has no rest in later parts that could follow.
    const isLeft = range.end !== clipEnd(clip) && [range.effect, effect].some(holds);
    if (!isLeft) range.effect = effect;
  }
  const cut = clone(whole);
  for (let count = 1 + random.integer(3); count > 0; count--) cutSomewhere(cut, random);
  const sides = [savable(cut), savable(changed)] as const;
  for (const [local, remote] of [sides, sides.toReversed()]) {
    const { project, conflicts } = mergeDocuments(whole, local!, remote!);
    const change = conflicts[0]?.key ?? changedFrame(sides[1], savable(project));
    if (change) return `seed ${seed}: ${change}`;
  }
  return undefined;
}

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 40, SEED = 0 } = process.env;

test.each([
  ['between other edits', differenceAfter],
  ['while the other side changes it', differenceAfterMerge],
])(
  'a clip that is cut %s looks as if it never was',
  (_, differenceOf) => {
    const changes = Array.from({ length: Number(RUNS) }, (_, index) => differenceOf(Number(SEED) + index));
    expect(changes.filter(Boolean)).toEqual([]);
  },
  600_000,
);
