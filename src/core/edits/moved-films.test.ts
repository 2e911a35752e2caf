/** A film that is copied, moved, grouped or stored as a scene looks as before, whatever clips it has. */
import { expect, test } from 'vitest';
import { applyMatrix, identity, type Matrix, multiply } from '../base/matrix.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { isCutBy, projectSeconds } from '../clips/time-span.ts';
import { isGroup, playedSpan } from '../document/group-model.ts';
import { foundWith, type RandomSource, savable, testClip, testProject } from '../document/testing.ts';
import { bindEffectTracks } from '../effects/effect-tracks.ts';
import { TRANSITIONS } from '../effects/transition.ts';
import { cornerPoints } from '../effects/warp/corner-pin.ts';
import { sceneFrame } from '../frame/scene.ts';
import { childSceneMatrix } from '../frame/scene-tree.ts';
import { changedFrame, framesFrom } from '../frame/testing-film.ts';
import type { FrameScene } from '../frame/types.ts';
import type { Layer, Project } from '../records/project.ts';
import { splitVideoClip } from './clip-cuts.ts';
import { copyClips, pasteClips } from './clipboard.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { placeEffect } from './effect-placement.ts';
import { followSplit } from './follow-split.ts';
import { fitGroups } from './groups/fit-groups.ts';
import { createGroup, splitGroup } from './groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from './groups/group-levels.ts';
import { moveClipToTrack } from './move-to-track.ts';
import { applyShifts } from './ripple.ts';
import { registerSceneArea } from './scenes/scene-area.ts';
import { addScene } from './scenes/scene-edit.ts';
import { extractScene, importSceneAsset } from './scenes/scene-library.ts';
import { placeSceneAsset } from './scenes/scene-place.ts';
import { anyCanvas, anyContent, KINDS, randomEffect } from './testing-motions.ts';

const isOutside = ({ groupId }: Layer) => !groupId;

/** Clips of any kind in any place and at any time of 4 s. */
function clipsAnywhere(random: RandomSource): Project {
  const canvas = anyCanvas(random);
  const { fps } = canvas;
  // There are at least two clips, as the edits group the first two without asking.
  const layers = Array.from({ length: 2 + random.integer(4) }, (_, index) => {
    const id = `clip-${index}`;
    // The start lies in the first 2 s and the length is 3 frames to 2 s, so a clip ends within the
    // 4 s of the film.
    const start = random.integer(2 * fps) / fps;
    return testClip(id, {
      trackId: id,
      timing: { start, end: start + (3 + random.integer(2 * fps - 3)) / fps },
      placement: {
        x: random.integer(200) - 100,
        y: random.integer(200) - 100,
        scale: 0.3 + random.next(),
        rotation: random.pick([0, 0, 30, -90]),
        ...random.pick([{}, {}, { flipX: true }, { scaleX: 1.5, scaleY: 0.7 }]),
      },
      ...(anyContent(random) as object),
    });
  });
  // Each clip has a track of its own, so clips may overlap in time without sharing a row.
  const tracks = layers.map(({ id }) => ({ id })) as never;
  return testProject(layers, { ...canvas, durationInFrames: 4 * fps, tracks });
}

function placeGroup(group: Layer, random: RandomSource): void {
  const placement = {
    x: random.integer(90),
    y: 0,
    scale: 0.5 + random.next(),
    rotation: random.pick([0, 45]),
  };
  Object.assign(group, { placement });
  if (random.chance(0.4)) group.frame = { x: 20, y: 30, width: 300, height: 200 };
}

/** What they hold isn't seen, wherever it gets. */
function hideRows({ tracks = [] }: Project, random: RandomSource): void {
  // Just tracks inside of a group are hidden, but lanes of effects on any track may be.
  for (const track of tracks) {
    if (track.groupId && random.chance(0.3)) track.visible = false;
    for (const lane of track.effectTracks ?? []) if (random.chance(0.2)) lane.visible = false;
  }
}

/** With effects, transitions and a group. */
function randomFilm(random: RandomSource, kinds = KINDS): Project {
  // The order matters: transitions look at neighbours in the list as it was made, the group comes
  // next so that it can get effects too, and rows are hidden last, when grouped tracks and lanes
  // exist.
  const film = clipsAnywhere(random);
  const { fps, layers } = film;
  for (const [index, clip] of layers.entries()) {
    const from = layers[index - 1];
    // A transition needs a clip that starts while the one before it runs and ends after it. After
    // a clip from 0 to 2 s, one from 1 to 3 s qualifies, but one from 1 to 1.5 s doesn't. The
    // first clip has no predecessor and gets none.
    const isTakenOver = from && clipStart(from) < clipStart(clip) && clipStart(clip) < clipEnd(from);
    if (isTakenOver && clipEnd(from) < clipEnd(clip)) {
      clip.transitionIn = { from: from.id, type: random.pick(TRANSITIONS) };
    }
  }
  if (random.chance(0.5)) {
    createGroup(film, [layers[0]!.id, layers[1]!.id], { id: 'group' });
    placeGroup(film.layers.find(isGroup)!, random);
  }
  for (const clip of film.layers) {
    for (let count = random.integer(3); count > 0; count--) {
      // The span is at least one frame, so no effect is empty.
      const place = { at: random.integer(4 * fps) / fps, span: (1 + random.integer(3 * fps)) / fps };
      placeEffect(film, clip, randomEffect(random.pick(kinds), random), place);
    }
  }
  hideRows(film, random);
  return savable(film);
}

interface Picture {
  /** Where its corners lie on the canvas. */
  points: number[];
  opacity: number;
  /** Which part of what is shown. */
  shown: string;
}

/** All that is seen, in whichever groups it lies. */
function picturesAt(project: Project, frame: number): Picture[] {
  // Corners are read from the project's clips; a node with an `originId` gets those of that clip,
  // not of its own id.
  const corners = new Map(project.layers.map((clip) => [clip.id, clip.corners]));
  const seenIn = ({ layers }: FrameScene, stage: Matrix, strength: number): Picture[] =>
    layers.flatMap((node): Picture[] => {
      const { content, uv, videoTime, textWords, textCount, children } = node;
      const opacity = strength * node.opacity;
      const toCanvas = multiply(stage, node.matrix);
      // A node with children adds no picture of its own. Its opacity is passed on as a factor: 0.5
      // on the group and 0.5 on the clip give 0.25.
      if (children) return seenIn(children, multiply(stage, childSceneMatrix(node)), opacity);
      // What can't be seen is left out on both sides, so an edit may drop or keep it without
      // changing the count of pictures.
      if (opacity < 1e-4) return [];
      const points = cornerPoints(content, corners.get(node.originId ?? node.id)).flatMap(([x, y]) =>
        Object.values(applyMatrix(toCanvas, x, y)),
      );
      // As a string, the content is compared by value and must match exactly, unlike points and
      // opacity.
      return [{ points, opacity, shown: JSON.stringify([uv, videoTime, textWords, textCount]) }];
    });
  return seenIn(sceneFrame(project, frame), identity(), 1);
}

/**
 * The slack grows with the distance from the origin: 0.1 at 0, but 0.2 at 1000.
 */
const isNear = (a: number, b: number) => Math.abs(a - b) < 0.1 + Math.abs(a) / 10_000;
const areAlike = (a: Picture, b: Picture) =>
  a.shown === b.shown &&
  Math.abs(a.opacity - b.opacity) < 0.001 &&
  a.points.every((value, index) => isNear(value, b.points[index]!));

/** The first picture that isn't seen where it was. In front of which others it lies may change. */
function missingPicture(film: Project, after: Project, later = 0): string | undefined {
  // Frame n of the film is held against frame n + `later` of the result, for the length of the
  // film; what follows isn't looked at.
  for (let frame = 0; frame < film.durationInFrames; frame++) {
    const [wanted, found] = [picturesAt(film, frame), picturesAt(after, frame + later)];
    const missing = wanted.find((picture) => !found.some((other) => areAlike(picture, other)));
    // The counts are compared as well, since two like pictures could both match a single one, and
    // an additional one would go unnoticed. If just the counts differ, the message begins with
    // `undefined`.
    if (missing || wanted.length !== found.length) {
      return `frame ${frame}: ${JSON.stringify(missing)} → ${JSON.stringify(found)}`;
    }
  }
  return undefined;
}

/** Times are rounded to a millionth of a second, which transitions show. */
const changeLater = (film: Project, after: Project, later: number) =>
  changedFrame(film, after, framesFrom(0, film.durationInFrames, later), ['window'], 0.001);

/** At a random frame inside of what is seen of a clip, if there is one. */
function cutAnywhere(project: Project, clip: Layer, random: RandomSource): void {
  const { fps } = project;
  const seen = playedSpan(project, clip, projectSeconds(project));
  if (!seen) return;
  // Rounding to a frame can put the time on an edge of the span: with 3 frames from 0 on, a draw
  // of 0.1 is frame 0.3 and becomes 0. Such a time is checked next, and nothing is cut if it
  // fails.
  const time = Math.round((seen.start + random.next() * (seen.end - seen.start)) * fps) / fps;
  if (!isCutBy(time, seen)) return;
  if (isGroup(clip)) {
    splitGroup(project, clip.id, time);
  } else {
    const [left, right] = splitVideoClip(clip, time, fps, random.id('part'));
    // The effects are dealt while the project still holds the uncut clip. Then both parts take its
    // place in the list, and `followSplit` finds them there.
    dealEffects(project, clip, partsInPlace(project, left, right));
    project.layers.splice(project.layers.indexOf(clip), 1, left, right);
    followSplit(project, left, right);
  }
  bindEffectTracks(project.tracks!, project.layers, projectSeconds(project), fps);
}

/**
 * Each edit builds its own film from the random source and returns a description of the first
 * difference, or undefined if there is none.
 */
const edits: Record<string, (random: RandomSource) => string | undefined> = {
  'copied behind its end'(random) {
    const film = randomFilm(random);
    const project = structuredClone(film);
    // The copy begins at the film's end or up to some frames after it, so it doesn't mix with the
    // pictures of the original.
    const later = film.durationInFrames + random.integer(20);
    const copied = copyClips(
      project,
      project.layers.map(({ id }) => id),
    )!;
    // The paste time counts from the copy's origin: with an origin of 0.5 s and `later` at 120
    // frames of 30 fps it is 4.5 s, so frame n is found again at n + 120.
    pasteClips(project, copied, copied.origin + later / film.fps, { sameTrack: random.chance(0.5) });
    const after = savable(project);
    // Looks at the original first, which the paste must leave alone, and then at the copy.
    return changeLater(film, after, 0) ?? changeLater(film, after, later);
  },
  moved(random) {
    const film = randomFilm(random);
    const project = structuredClone(film);
    const later = random.integer(60);
    // Members of groups aren't listed; the comparison holds only if they come along with their
    // group.
    const shifts = project.layers.filter(isOutside).map((clip) => ({ clip, delta: later / film.fps }));
    applyShifts(project, shifts);
    // Makes room for the last frames, which now lie `later` frames further on.
    project.durationInFrames += later;
    return changeLater(film, savable(project), later);
  },
  'stored as a scene and placed again'(random) {
    const film = randomFilm(random);
    const { width, height, fps, durationInFrames } = film;
    const project = structuredClone(film);
    // The scene spans the whole film, so nothing of it may be missing when it is placed again.
    addScene(project, { id: 'scene', name: 'scene', start: 0, end: durationInFrames / fps });
    registerSceneArea(project, 'scene', { includeCrossing: true });
    const asset = importSceneAsset(project, extractScene(project, 'scene'), 'scene');
    // As large as it was, not as large as fits.
    asset.bounds = { x: 0, y: 0, width, height };
    const later = durationInFrames + random.integer(20);
    placeSceneAsset(project, asset.id, later / fps);
    const after = savable(project);
    return missingPicture(film, after) ?? missingPicture(film, after, later);
  },
  'put into groups and taken out of them'(random) {
    // These films have no effects or transitions, so a difference comes from the placement of
    // clips and groups.
    const film = clipsAnywhere(random);
    createGroup(film, [film.layers[0]!.id, film.layers[1]!.id], { id: 'group' });
    placeGroup(film.layers.find(isGroup)!, random);
    const project = structuredClone(film);
    const regroup = () => {
      // The layers as they were before this step, which `fitGroups` gets beside the changed
      // project.
      const { layers } = structuredClone(project);
      const free = project.layers.filter(isOutside);
      const group = random.pick(project.layers.filter(isGroup))!;
      const member = project.layers.find(({ groupId }) => groupId === group.id);
      // The group itself is left out, as it can be among the free clips and can't become its own
      // member.
      const others = free.filter((clip) => clip !== group && random.chance(0.5)).map(({ id }) => id);
      if (free.length > 1 && random.chance(0.4)) {
        const ids = free.slice(random.integer(free.length - 1)).map(({ id }) => id);
        createGroup(project, ids, { id: random.id('group') });
      } else if (member && random.chance(0.5)) {
        moveGroupMembers(project, [member.id], null);
      } else {
        moveGroupMembers(project, others, group.id);
      }
      fitGroups(project, layers, projectSeconds(project));
    };
    try {
      for (let count = 1 + random.integer(3); count > 0; count--) regroup();
      // The ids are collected before the first group is dissolved, since that changes the list of
      // layers.
      for (const { id } of project.layers.filter(isGroup).toReversed()) dissolveGroup(project, id);
    } catch {
      // Beyond the canvas, for example.
      return undefined;
    }
    return missingPicture(film, savable(project));
  },
  'cut, grouped and spread over other tracks'(random) {
    // The echoes of a part that gets into a group begin anew there.
    const film = randomFilm(
      random,
      KINDS.filter((kind) => kind !== 'trail'),
    );
    const project = structuredClone(film);
    // Ids of the groups made during this run; only these may be dissolved.
    const fresh = new Set<string>();
    for (let count = 2 + random.integer(4); count > 0; count--) {
      const known = new Set(project.layers.map(({ id }) => id));
      const clip = random.pick(project.layers);
      const work = random.pick(['cut', 'cut', 'group', 'ungroup', 'track']);
      if (work === 'cut') cutAnywhere(project, clip, random);
      // Without a target or a time the clip gets a new track and keeps its span.
      if (work === 'track') moveClipToTrack(project, clip.id, null);
      if (work === 'ungroup' && fresh.has(clip.id)) dissolveGroup(project, clip.id);
      // A group is made of clips on the same level: they share the `groupId` of the drawn clip,
      // and the last two are taken.
      const peers = project.layers.filter(({ groupId }) => groupId === clip.groupId).map(({ id }) => id);
      if (work === 'group' && peers.length > 1) createGroup(project, peers.slice(-2));
      // Others have a look of their own, which the film loses with them.
      const isFresh = work === 'group' || fresh.has(clip.id);
      // New groups are found by comparing ids with those before the step. The second half of a cut
      // group is fresh only if the group was.
      for (const { id, group } of project.layers) if (isFresh && group && !known.has(id)) fresh.add(id);
    }
    return missingPicture(film, savable(project));
  },
};

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 8, SEED = 0 } = process.env;

// The last argument is the time limit in milliseconds, ten minutes for each edit, which leaves
// room for many runs.
test.each(Object.entries(edits))(
  'a film looks as before when it is %s',
  (_, edit) => expect(foundWith(edit, { runs: Number(RUNS), seed: Number(SEED) })).toEqual([]),
  600_000,
);
