/*
 * Looks for edits that change a picture they should have left alone. An entry of `edits` makes a
 * random film as the reference, cuts, trims, groups or holds a copy of it, and lets `changedFrame`
 * compare the two, with a list of frame pairs where only some frames stay or where they move. It
 * returns a sentence about the difference, or undefined if there is none or the random numbers
 * make no usable case. `foundWith` repeats an entry for the given runs and seed, and the test at
 * the end expects an empty list.
 */
import { expect, test } from 'vitest';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { clipSpan, leavesFrames, projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { foundWith, type RandomSource, savable, testClip, testProject } from '../document/testing.ts';
import { bindEffectTracks } from '../effects/effect-tracks.ts';
import { TRANSITIONS } from '../effects/transition.ts';
import { changedFrame, framesFrom } from '../frame/testing-film.ts';
import type { PresetId } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { splitVideoClip, trimVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { placeEffect } from './effect-placement.ts';
import { followSplit } from './follow-split.ts';
import { createGroup, splitGroup } from './groups/group-edit.ts';
import { dissolveGroup } from './groups/group-levels.ts';
import { keepParts } from './kept-parts.ts';
import { moveClipToTrack } from './move-to-track.ts';
import { reframeProject } from './resize-canvas.ts';
import { insertHold } from './ripple.ts';
import { anyCanvas, KINDS, randomEffect, randomFilm } from './testing-motions.ts';

/** Cuts the clip that shows at a frame, or one of them. */
function cut(project: Project, frame: number, id: string, random: RandomSource): Project {
  const time = frame / project.fps;
  // Where clips overlap, several qualify. Only the picked one is cut, and the others stay whole.
  const clip = random.pick(
    project.layers.filter((layer) => leavesFrames(time, clipSpan(layer, 0), project.fps)),
  );
  const [left, right] = splitVideoClip(clip, time, project.fps, id);
  // Effects are dealt to the parts while the whole clip is still in the list. `followSplit` and
  // `bindEffectTracks` come after the splice, when the project holds the parts. All of this alters
  // the given project, so a caller that still needs the uncut film passes a copy.
  dealEffects(project, clip, partsInPlace(project, left, right));
  project.layers.splice(project.layers.indexOf(clip), 1, left, right);
  followSplit(project, left, right);
  bindEffectTracks(project.tracks!, project.layers, projectSeconds(project), project.fps);
  return savable(project);
}

/**
 * Draws one to four kinds independently, so the same kind can come twice, which puts two effects
 * of a kind on one film.
 */
function randomKinds(random: RandomSource, except: readonly PresetId[] = []): PresetId[] {
  const kinds = KINDS.filter((kind) => !except.includes(kind));
  return Array.from({ length: 1 + random.integer(4) }, () => random.pick(kinds));
}

/** A frame inside of the first clip. */
function inside({ layers: [clip], fps }: Project, random: RandomSource): number {
  const [first, end] = [clipStart(clip!), clipEnd(clip!)].map((time) => Math.round(time * fps));
  // Stays clear of both edges, so neither part is empty: a clip from frame 0 to 60 gives 1 to 58.
  // The clip has to be at least three frames long.
  return first! + 1 + random.integer(end! - first! - 2);
}

/** One film that takes over from another between 1 s and 2 s. */
function takingOver(random: RandomSource, loops = false): Project {
  const canvas = anyCanvas(random);
  const { fps } = canvas;
  // Called once for each clip, so that they draw their own loop and end. With `loops` at 30 frames
  // a second, the end lies between frame 15 and 59, so the stretch of the file is shorter than the
  // 2 s that the clip lasts.
  const film = () => ({
    loop: loops && random.chance(0.5),
    start: 0,
    end: loops ? (fps / 2 + random.integer(1.5 * fps)) / fps : 2,
  });
  return testProject(
    [
      testClip('a', { trackId: 'a', timing: { start: 0, end: 2 }, video: film() }),
      testClip('b', {
        ...{ trackId: 'b', timing: { start: 1, end: 3 }, video: film() },
        transitionIn: { from: 'a', type: random.pick(TRANSITIONS) },
      }),
    ],
    { ...canvas, durationInFrames: 10 * fps, tracks: [{ id: 'a' }, { id: 'b' }] as never },
  );
}

/**
 * The reference for edits of a group: the uncut film, grouped as well, so that grouping by itself
 * doesn't count as a change. It works on a copy and leaves the given film ungrouped.
 */
function grouped(film: Project): Project {
  const project = structuredClone(film);
  const ids = project.layers.map(({ id }) => id);
  createGroup(project, ids, { id: 'group' });
  return savable(project);
}

/** A clip of 3 s that looks otherwise the longer it is shown, without any effect. */
function changingByItself(random: RandomSource): Layer {
  // These depend on the time since the clip began, so a second half that started over would be
  // noticed. The sprite, for one, has 15 pictures at 8 a second, which is 1.875 s of the 3 s.
  const kind = random.pick([
    { text: { content: '10', count: { from: 0, to: 10 } } },
    { lamp: { kind: 'rays', spin: 90 } },
    { sprite: { columns: 4, rows: 4, count: 15, fps: 8 }, dimensions: { width: 50, height: 50 } },
    { focus: { blurFrom: 0, blurTo: 50 } },
    { focus: { animation: { focusX: [0, 1].map((time) => ({ time, value: time })) } } },
  ]);
  return testClip('c', { trackId: 'c', timing: { start: 0, end: 3 }, ...(kind as object) });
}

/** Each makes an edit, or some, and tells what it has changed though it shouldn't have. */
const edits: Record<string, (random: RandomSource) => string | undefined> = {
  'cut anywhere'(random) {
    const whole = randomFilm(random, randomKinds(random));
    let parts = whole;
    for (let count = 1 + random.integer(3); count > 0; count--) {
      const at = inside(whole, random);
      // An earlier round has already cut here, and another cut would leave a part without frames.
      if (parts.layers.some((clip) => Math.round(clipStart(clip) * whole.fps) === at)) continue;
      // The copy keeps `whole` as it was, since in the first round `parts` is that same object.
      // The count makes the ids of the new parts differ.
      parts = cut(structuredClone(parts), at, `part${count}`, random);
      const change = changedFrame(whole, parts);
      if (change) return `cut at ${at}, ${change}`;
    }
    return undefined;
  },
  'cut, and one of its parts gets a track of its own'(random) {
    const whole = randomFilm(random, randomKinds(random));
    const at = inside(whole, random);
    const parts = cut(structuredClone(whole), at, 'part', random);
    // Either half may move: after the cut, the two layers are called `a` and `part`.
    moveClipToTrack(parts, random.pick(['a', 'part']), null);
    const change = changedFrame(whole, savable(parts));
    return change && `cut at ${at}, ${change}`;
  },
  'cut, and plays at another frame rate'(random) {
    const whole = randomFilm(
      random,
      randomKinds(random),
      random.pick(['title', 'shape', 'sprite', 'lamp', 'picture']),
    );
    const atRate = (film: Project, fps: number) => savable(reframeProject(film, { ...film, fps }).project);
    const fps = random.pick([24, 25, 50, 60]);
    // The uncut film goes through the same change of rate, so rounding its times to the new frames
    // affects both sides and only the cut can make a difference.
    const before = atRate(whole, fps);
    let parts = atRate(cut(structuredClone(whole), inside(whole, random), 'part1', random), fps);
    // Cut there too, and back at the first rate.
    const at = Math.round((inside(whole, random) / whole.fps) * fps);
    // The new frame may coincide with an edge or with the first cut once that is rounded to the
    // new rate, and then there is nothing to cut. Frame 46 at 30 frames a second, for example,
    // becomes 37 at 24.
    if (parts.layers.some((clip) => leavesFrames(at / fps, clipSpan(clip, 0), fps))) {
      parts = cut(parts, at, 'part2', random);
    }
    // The way back to the first rate is only compared if nothing differs at the new one.
    const change =
      changedFrame(before, parts) ?? changedFrame(atRate(before, whole.fps), atRate(parts, whole.fps));
    return change && `at ${fps} frames a second, ${change}`;
  },
  'cut while another takes over'(random) {
    const whole = takingOver(random);
    const { fps } = whole;
    let parts = whole;
    for (let count = 1 + random.integer(4); count > 0; count--) {
      const at = 1 + random.integer(3 * fps - 2);
      const isEdge = (time: number) => Math.round(time * fps) === at;
      // Skips a frame where either clip or a part of one begins or ends, even if the other clip
      // could be cut there.
      if (parts.layers.some((clip) => isEdge(clipStart(clip)) || isEdge(clipEnd(clip)))) continue;
      parts = cut(structuredClone(parts), at, `part${count}`, random);
      const change = changedFrame(whole, parts, framesFrom(0, 3 * fps));
      if (change) return `cut at ${at}, ${change}`;
    }
    return undefined;
  },
  'cut while another takes over, and then cut or trimmed as a group'(random) {
    const whole = takingOver(random);
    const { fps } = whole;
    const cuts = [0, 1, 2].map(() => 1 + random.integer(3 * fps - 2));
    // Gives up on this draw if a cut falls on a whole second, where the two clips begin or end, or
    // if two cuts are the same. `indexOf` finds the first equal one, so a repeated frame has a
    // lower index than its own.
    if (cuts.some((at, index) => at % fps === 0 || cuts.indexOf(at) < index)) return undefined;
    // Sorted from late to early: the latest cut is kept for the group, and the other two are made
    // in the clips before they are grouped. Cuts at 20, 70 and 45 give 70 for the group, then 45
    // and 20 for the clips.
    const [last, ...first] = cuts.sort((a, b) => b - a) as [number, ...number[]];
    let parts = structuredClone(whole);
    for (const at of first) parts = cut(parts, at, `part${at}`, random);
    const ids = parts.layers.map(({ id }) => id);
    createGroup(parts, ids, { id: 'group' });
    const isTrimmed = random.chance(0.5);
    if (isTrimmed) {
      Object.assign(parts.layers.find(isGroup)!, {
        timing: { start: last / fps, end: 3 },
        groupTrimmed: true,
      });
    } else splitGroup(parts, 'group', last / fps);
    // A trimmed group begins at the last cut, so the frames before it are left out. After a split,
    // both halves together still have to show everything.
    const frames = framesFrom(isTrimmed ? last : 0, 3 * fps);
    const change = changedFrame(grouped(whole), savable(parts), frames);
    return change && `cut at ${cuts}, ${change}`;
  },
  trimmed(random) {
    // Entrances and exits stay at the edges, and what a clip does by itself begins anew.
    const content = random.pick(['film', 'shape', 'picture']);
    const whole = randomFilm(random, randomKinds(random, ['enter', 'exit', 'trail']), content);
    const project = structuredClone(whole);
    const { fps } = project;
    const clip = project.layers[0]!;
    for (let count = 2; count > 0; count--) {
      // Taken before the trim, because `dealEffects` has to know the span the effects were placed
      // on when the clip already has its new one.
      const was = clipSpan(clip, 0);
      const edge = random.pick(['start', 'end'] as const);
      const length = Math.round((was.end - was.start) * fps);
      // A clip of one frame has no frame inside it to trim to. With two frames, the only choice
      // left is the second.
      if (length < 2) break;
      const time = was.start + (1 + random.integer(length - 1)) / fps;
      // The trimmed fields are copied onto the same object, so `clip` is still the one in the
      // project's layers in the second round. A clip without a film has no source times to adjust,
      // only its edge.
      if (clip.video) Object.assign(clip, trimVideoClip(clip, edge, time, fps));
      else clip.timing = { ...was, [edge]: time };
      dealEffects(project, clip, partsInPlace(project, clip), { was });
      bindEffectTracks(project.tracks!, project.layers, projectSeconds(project), fps);
      const { start, end } = clipSpan(clip, 0);
      const frames = framesFrom(Math.round(start * fps), Math.round(end * fps));
      const change = changedFrame(whole, savable(project), frames);
      if (change) return `trimmed to ${start}–${end}, ${change}`;
    }
    return undefined;
  },
  'stopped for a while'(random) {
    const whole = randomFilm(random, randomKinds(random, ['trail']), 'film');
    const project = structuredClone(whole);
    const { fps, durationInFrames } = whole;
    const at = inside(whole, random);
    const length = 1 + random.integer(fps);
    insertHold(project, 'a', at / fps, length / fps, { holdId: 'hold', rightId: 'right' });
    bindEffectTracks(project.tracks!, project.layers, projectSeconds(project), fps);
    // Pairs name a frame of the whole film and the one that should match it. Held at 40 for 5
    // frames, 40 is paired with 40 to 44, and the rest follows with 40 at 45, 41 at 46 and so on.
    const held = framesFrom(0, length).map(([, index]) => [at, at + index] as const);
    const frames = [...framesFrom(0, at), ...held, ...framesFrom(at, durationInFrames, length)];
    const change = changedFrame(whole, savable(project), frames);
    return change && `held at ${at}, ${change}`;
  },
  'stopped while another takes over'(random) {
    const whole = takingOver(random);
    const project = structuredClone(whole);
    const { fps } = whole;
    // Strictly between 1 s and 2 s, while both films show: 31 to 58 at 30 frames a second.
    const at = fps + 1 + random.integer(fps - 2);
    const length = 1 + random.integer(20);
    const id = random.pick(['a', 'b']);
    insertHold(project, id, at / fps, length / fps, { holdId: 'hold', rightId: 'right' });
    const after = savable(project);
    const change =
      changedFrame(whole, after, framesFrom(0, at)) ??
      // The film that wasn't stopped goes on, and so does the taking over.
      changedFrame(whole, after, framesFrom(at, 2 * fps), ['videoTime']);
    return change && `${id} held at ${at} for ${length}, ${change}`;
  },
  'cut as a group and taken out of it'(random) {
    const { layers, tracks, ...canvas } = takingOver(random, true);
    const { fps } = canvas;
    const whole = testProject([...layers, changingByItself(random)], {
      ...canvas,
      tracks: [...tracks!, { id: 'c' } as never],
    });
    const parts = structuredClone(whole);
    createGroup(parts, ['a', 'b', 'c'], { id: 'group' });
    const at = 1 + random.integer(3 * fps - 2);
    const second = splitGroup(parts, 'group', at / fps);
    const halves = [
      { id: 'group', frames: framesFrom(0, at) },
      { id: second, frames: framesFrom(at, 3 * fps) },
    ];
    // Either half may be dissolved first. After the first one, only its own frames are compared
    // while the other is still a group, and at the end all 3 s are.
    if (random.chance(0.5)) halves.reverse();
    for (const { id, frames } of halves) {
      dissolveGroup(parts, id);
      const change = changedFrame(whole, savable(parts), frames);
      if (change) return `cut at ${at}, without ${id}, ${change}`;
    }
    const change = changedFrame(whole, savable(parts), framesFrom(0, 3 * fps));
    if (change) return `cut at ${at}, ${change}`;
    return undefined;
  },
  'cut as a group, and both halves are dissolved'(random) {
    const whole = randomFilm(random, randomKinds(random));
    // The group gets a second member that is not visible, so that it adds nothing to the picture.
    whole.layers.push(testClip('b', { trackId: 'b', timing: { start: 0, end: 4 }, visible: false }));
    const parts = savable(whole);
    createGroup(parts, ['a', 'b'], { id: 'group' });
    const at = inside(whole, random);
    const second = splitGroup(parts, 'group', at / parts.fps);
    for (const id of random.chance(0.5) ? ['group', second] : [second, 'group']) dissolveGroup(parts, id);
    const change = changedFrame(whole, savable(parts));
    return change && `cut at ${at}, ${change}`;
  },
  'cut down to two of its parts'(random) {
    // What plays from an edge begins anew there.
    const whole = randomFilm(random, randomKinds(random, ['enter', 'exit', 'trail']), 'film');
    const { fps } = whole;
    const { start, end } = clipSpan(whole.layers[0]!, 0);
    const [first, last] = [Math.round(start * fps), Math.round(end * fps)];
    const edges = Array.from({ length: 4 }, () => first + random.integer(last - first + 1));
    const [a, b, c, d] = edges.sort((one, other) => one - other) as [number, number, number, number];
    // Two equal edges would make a part or the gap between the parts empty.
    if (new Set(edges).size < edges.length) return undefined;
    const pack = random.chance(0.5);
    const parts = structuredClone(whole);
    // The parts to keep are given in seconds from the start of the clip, not of the timeline.
    const seconds = (frame: number) => (frame - first) / fps;
    keepParts(
      parts,
      'a',
      [
        [seconds(a), seconds(b)],
        [seconds(c), seconds(d)],
      ],
      { pack },
    );
    // Packed, the first part moves to the start of the clip and the second follows without a gap.
    // For a clip from frame 0 that keeps 10–20 and 40–50, the shifts are −10 and −30, so 40 shows
    // at 10.
    const frames = pack
      ? [...framesFrom(a, b, first - a), ...framesFrom(c, d, first + b - a - c)]
      : [...framesFrom(a, b), ...framesFrom(c, d)];
    const change = changedFrame(whole, savable(parts), frames);
    return change && `kept ${a}–${b} and ${c}–${d}${pack ? ' together' : ''}, ${change}`;
  },
  'cut as a group'(random) {
    const project = randomFilm(random, randomKinds(random));
    project.layers.push(testClip('b', { trackId: 'b', timing: { start: 0, end: 4 } }));
    createGroup(project, ['a', 'b'], { id: 'group' });
    const group = project.layers.find(isGroup)!;
    const { fps, durationInFrames } = project;
    for (const preset of randomKinds(random)) {
      const [at, span] = [random.integer(durationInFrames), 1 + random.integer(durationInFrames)];
      placeEffect(project, group, randomEffect(preset, random), { at: at / fps, span: span / fps });
    }
    // The reference is taken once the group has its effects and before it is split, so that it
    // differs from the parts by the split alone.
    const whole = savable(project);
    const parts = structuredClone(whole);
    const at = 1 + random.integer(durationInFrames - 2);
    splitGroup(parts, 'group', at / fps);
    bindEffectTracks(parts.tracks!, parts.layers, projectSeconds(parts), fps);
    const change = changedFrame(whole, savable(parts));
    return change && `cut at ${at}, ${change}`;
  },
};

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 100, SEED = 0 } = process.env;

// Settings from the environment are text, hence `Number`. Without them, an edit runs 100 times
// from seed 0.
test.each(Object.entries(edits))(
  'a clip looks the same in every frame that stays when it is %s',
  (_, edit) => expect(foundWith(edit, { runs: Number(RUNS), seed: Number(SEED) })).toEqual([]),
  600_000,
);
