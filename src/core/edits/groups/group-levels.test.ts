/*
 * Checks that moving clips into or out of groups, and dissolving groups, keeps what is seen and
 * heard. Most tests build a small project, change its group directly, run the edit on the project
 * in place and compare the outcome with what was there before. Still geometry is compared through
 * `seen`, which does its own matrix arithmetic, while effects are compared through `looksAt`,
 * which reads the composed scene at given frames. Results mostly pass through `savable`, so an
 * edit that leaves an invalid document fails as well.
 */
import { describe, expect, test } from 'vitest';
import { clone } from '../../base/clone.ts';
import { applyMatrix, type Matrix, multiply, translate } from '../../base/matrix.ts';
import { clipTrackId } from '../../clips/clips.ts';
import { axisScales, layerBounds, turn } from '../../clips/placement.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { trackById } from '../../clips/project-index.ts';
import { groupAncestors, groupParent } from '../../document/group-model.ts';
import { savable, testClip, testProject, WAV } from '../../document/testing.ts';
import { presetEffect } from '../../effects/effect-defaults.ts';
import { wholeTransition } from '../../effects/transition.ts';
import { cornerPoints } from '../../effects/warp/corner-pin.ts';
import { sceneFrame } from '../../frame/scene.ts';
import { sceneLayerAt } from '../../frame/scene-tree.ts';
import { contourBox } from '../../graphics/contour-frame.ts';
import { normalizeShape } from '../../graphics/shape/shapes.ts';
import { registerMedia } from '../../media/media-store.ts';
import { audibleClips, clipFxBars } from '../../mix/clip-sound.ts';
import type { Effect } from '../../records/effects.ts';
import type { Layer, Placement, Project } from '../../records/project.ts';
import { placeEffect } from '../effect-placement.ts';
import { createGroup, splitGroup } from './group-edit.ts';
import { dissolveGroup, moveGroupMembers } from './group-levels.ts';

const layer = (project: Project, id: string) => project.layers.find((clip) => clip.id === id)!;
const place = (x: number, y: number, more: Partial<Placement> = {}): Placement => ({
  x,
  y,
  scale: 1,
  ...more,
});

/** The corners of a clip on the canvas, computed from its boxes alone. */
function seen(project: Project, id: string): number[] {
  const canvas = { width: project.width, height: project.height };
  const clip = layer(project, id);
  // The box is measured with a neutral placement, because the loop below applies the clip's own
  // placement. Passing that here too would count it twice.
  const box = layerBounds(clip, place(0, 0), canvas);
  let points = cornerPoints(
    { x: -box.width / 2, y: -box.height / 2, width: box.width, height: box.height },
    clip.corners,
  );
  // The clip's own placement comes first and those of its groups follow, as each group places what
  // its members have already become. The order matters, since turning and stretching can't be
  // swapped.
  for (const at of [clip, ...groupAncestors(project, clip)]) {
    const { cos, sin } = turn(at.placement);
    const [ax, ay] = axisScales(at.placement);
    const [sx, sy] = [ax * at.placement.scale, ay * at.placement.scale];
    // Scales first, then turns, then moves. A group at 100, 0 turned by 90 degrees gives [0, 1,
    // -1, 0, 100, 0], which takes the point 50, -100 to 200, 50.
    let matrix: Matrix = [cos * sx, sin * sx, -sin * sy, cos * sy, at.placement.x, at.placement.y];
    // A cropped group is centred on its frame instead of the canvas, so its members shift by the
    // distance between the two centres. The frame used below has its centre at 550, 350. A clip's
    // own frame is left out, as this concerns only groups around it.
    if (at !== clip && at.frame) {
      const { x, y, width, height } = at.frame;
      matrix = multiply(
        matrix,
        translate(canvas.width / 2 - x - width / 2, canvas.height / 2 - y - height / 2),
      );
    }
    points = points.map(([x, y]) => {
      const moved = applyMatrix(matrix, x, y);
      return [moved.x, moved.y];
    }) as typeof points;
  }
  // Rounding to thousandths hides floating point noise. Adding 0 turns -0 into 0, which `toEqual`
  // would otherwise tell apart.
  return points.flat().map((value) => Math.round(value * 1000) / 1000 + 0);
}

/**
 * `a` and `b` stay outside of the group and share the track `t`. Moving one of them therefore
 * needs a track of its own, while moving both can take the whole track along.
 */
function withGroup(placement: Placement, more: Partial<Layer> = {}): Project {
  const project = testProject([
    testClip('in', { timing: { start: 0, end: 4 } }),
    testClip('in2', { timing: { start: 0, end: 4 } }),
    testClip('a', { trackId: 't', timing: { start: 0, end: 4 }, placement: place(200, 50) }),
    testClip('b', {
      trackId: 't',
      timing: { start: 4, end: 6 },
      placement: place(-50, 10, { scale: 0.3, flipX: true }),
    }),
  ]);
  createGroup(project, ['in', 'in2'], { id: 'g' });
  // `createGroup` gives a neutral placement, so the tested one is set afterwards. That moves `in`
  // and `in2` on screen but not `a` and `b`, which aren't members.
  Object.assign(layer(project, 'g'), { placement, ...more });
  return project;
}

describe('a clip moved into a group', () => {
  test('keeps its placement when the group changes nothing', () => {
    const project = withGroup(place(0, 0));
    // `b` remains on `t`, so `a` can't bring that track into the group and gets a new one, named
    // with the given `uid`.
    expect(moveGroupMembers(project, ['a'], 'g', { uid: () => 'new' })).toEqual(['a']);
    expect(layer(savable(project), 'a')).toMatchObject({
      groupId: 'g',
      trackId: 'track-new',
      placement: place(200, 50),
    });
    expect(project.tracks!.at(-1)).toMatchObject({ id: 'track-new', groupId: 'g' });
    expect(layer(project, 'b').groupId).toBeUndefined();
  });

  test('is placed on the group’s stage and gets back', () => {
    const project = withGroup(place(100, 0, { rotation: 90 }));
    moveGroupMembers(project, ['a'], 'g');
    // Undoes the group's placement: 200, 50 less the group's 100, 0 is 100, 50, and turning that
    // back by 90 degrees gives 50, -100. The clip's own rotation becomes -90 to cancel the
    // group's.
    expect(layer(project, 'a').placement).toMatchObject({
      x: expect.closeTo(50),
      y: expect.closeTo(-100),
      rotation: expect.closeTo(-90),
    });
    moveGroupMembers(project, ['a'], null);
    expect(layer(savable(project), 'a').placement).toMatchObject({
      x: expect.closeTo(200),
      y: expect.closeTo(50),
      rotation: expect.closeTo(0),
    });
  });

  test.each<[string, Placement, Partial<Layer>]>([
    ['turned and mirrored', place(30, -10, { scale: 0.8, rotation: 200, flipX: true }), {}],
    ['stretched and turned, which slants the clip', place(0, 0, { scaleX: 1.4, rotation: 30 }), {}],
    ['cropped', place(20, 0, { scale: 1.2 }), { frame: { x: 100, y: 50, width: 900, height: 600 } }],
  ])('stays where it is seen when the group is %s', (_, placement, more) => {
    const project = withGroup(placement, more);
    const before = ['a', 'b'].map((id) => seen(project, id));
    // The inverse of the stretched group turns a clip back by 30 degrees and then divides its
    // width direction by 1.4. That makes a rectangle slanted, which scale and rotation can't
    // express, so the clip's corners have to take it up.
    moveGroupMembers(project, ['a', 'b'], 'g');
    expect(layer(project, 'a').trackId).toBe('t');
    expect(['a', 'b'].map((id) => seen(savable(project), id))).toEqual(before);
    // The comparison after this still uses the positions from before the move, so errors of going
    // in and coming out can't add up unnoticed. The returned ids cover the first members too.
    expect(dissolveGroup(project, 'g')).toEqual(['in', 'in2', 'a', 'b']);
    expect(['a', 'b'].map((id) => seen(savable(project), id))).toEqual(before);
  });

  test.each<[string, Placement, string]>([
    ['too far out', place(600, 0, { scale: 0.3 }), 'placement limits'],
    ['too much smaller', place(0, 0, { scale: 10, scaleX: 10, scaleY: 10 }), 'placement limits'],
    ['too much slanted', place(0, 0, { scaleX: 10, scaleY: 0.5 }), 'corner limits'],
  ])('is refused when it would be %s', (_, placement, message) => {
    // In the first case `a` would need x = (200 - 600) / 0.3, about -1333. In the second, scale
    // and axis scales multiply to 100, which leaves the clip a hundredth of its size.
    const project = withGroup(placement);
    // Without a turn, uneven stretching could be undone by the clip's axis scales alone. The 5
    // degrees make it a slant, which only corners can hold.
    layer(project, 'a').placement.rotation = 5;
    // A refused move must leave nothing half done, so the whole project is compared as text,
    // before and after the throw.
    const before = JSON.stringify(project);
    expect(() => moveGroupMembers(project, ['a'], 'g')).toThrow(message);
    expect(JSON.stringify(project)).toBe(before);
  });

  test('is sound and has no place to keep', () => {
    // A picture at the centre would need x = -6000 in this group, much farther out than the -1333
    // refused above. For sound that is no reason to refuse.
    const project = withGroup(place(600, 0, { scale: 0.1 }));
    project.layers.push(testClip('sound', { video: {}, src: WAV }));
    moveGroupMembers(savable(project) && project, ['sound'], 'g');
    expect(layer(savable(project), 'sound').groupId).toBe('g');
  });
});

/** Where a clip's corners and its shadow are on the canvas, and how large its blurs and its light are there, and which way they go. */
function looksAt(project: Project, id: string, frame: number): number[] {
  const { matrix, parentMatrix, content, shadow, blurs, lights } = sceneLayerAt(
    sceneFrame(project, frame),
    id,
  )!;
  const [a, b, c, d] = parentMatrix;
  // Leaves out the translation, because offsets and directions such as a shadow's turn and scale
  // with the group but don't move with it.
  const onCanvas = (x: number, y: number) => Object.values(applyMatrix([a, b, c, d, 0, 0], x, y));
  const corners = cornerPoints(content).flatMap(([x, y]) => Object.values(applyMatrix(matrix, x, y)));
  // The root of the determinant is the factor by which lengths grow: at scale 0.5 the determinant
  // is 0.25 and the factor 0.5. Mirroring makes the determinant negative, hence the absolute
  // value.
  const enlarged = Math.sqrt(Math.abs(a * d - b * c));
  const ways = blurs!.map(
    ({ amount, mode, x: spotX = 0, y: spotY = 0, radius = 0, feather = 0, angle = 0 }) => {
      // A focus blur has a spot instead of a direction. The spot is a position, so it goes through
      // the full matrix, translation included, while its sizes only take the factor.
      if (mode === 'focus') {
        const spot = Object.values(applyMatrix(parentMatrix, spotX, spotY));
        return [...[amount, radius, feather].map((size) => size * enlarged), ...spot];
      }
      // The sine is negated because y points down on the canvas: an angle of 90 degrees goes up,
      // to 0, -1. Dividing by the factor afterwards keeps the direction apart from the size.
      const [x, y] = onCanvas(Math.cos((angle * Math.PI) / 180), -Math.sin((angle * Math.PI) / 180));
      // Half a turn changes no blur.
      return [amount * enlarged, Math.abs(x!) / enlarged, (Math.sign(x!) * y!) / enlarged];
    },
  );
  const light = onCanvas(...lights![0]!.dir).map((value) => value / enlarged);
  const sizes = [shadow!.blur, lights![0]!.rimWidth].map((size) => size * enlarged);
  return [corners, onCanvas(shadow!.x, shadow!.y), light, sizes, ways].flat(2);
}

test.each<[string, Partial<Placement>]>([
  ['turned', { rotation: 70 }],
  ['reduced', { scale: 0.5 }],
  ['turned, enlarged and mirrored', { rotation: -130, scale: 1.4, flipX: true }],
])('moves, shadows, lights and blurs look the same when their %s group is dissolved', (_, more) => {
  const project = withGroup(place(20, -10, more));
  const clip = layer(project, 'in');
  Object.assign(clip.placement, { scale: 0.2, rotation: 15 });
  clip.shadow = { color: '#000000', opacity: 1, blur: 6, distance: 30, angle: 300, size: 1 };
  const controls = [
    { x: 10, y: 90 },
    { x: 60, y: -20 },
  ];
  // The index serves as the key's time, so the angle runs from 0 at time 0 to 60 at time 1.
  // `across` is built the same way.
  const keys = [0, 60].map((angle, time) => ({ time, value: angle, curve: 'linear' as const }));
  const across = [0.2, 0.6].map((value, time) => ({ time, value, curve: 'smooth' as const }));
  const effects: Effect[] = [
    { ...presetEffect('move'), moveAngle: 30, moveDistance: 100 },
    { ...presetEffect('move'), moveAngle: 200, moveDistance: 80, movePath: { type: 'bezier', controls } },
    { ...presetEffect('blur'), blurMode: 'directional', blurAngle: 20 },
    presetEffect('slide'),
    { ...presetEffect('blur'), blurMode: 'focus', focusX: 0.3, focusY: 0.6 },
    { ...presetEffect('blur'), blurMode: 'focus', animation: { focusX: across } },
    { ...presetEffect('light'), light: { angle: 100, rim: 1, rimWidth: 8 } as never, lightAngleMode: 'spin' },
    { ...presetEffect('blur'), blurMode: 'directional', animation: { blurAngle: keys } },
    { ...presetEffect('blur'), blurMode: 'directional' },
    { ...presetEffect('none'), preset: 'move' },
  ];
  effects.forEach((effect, index) => {
    // `looksAt` reads the first light at each sampled frame, so the light starts at 0 and lasts
    // the clip's whole 4 seconds. The other effects last 1 and start alternately at 0 and 1.
    placeEffect(project, clip, effect, { at: index % 2 ? 1 : 0, span: effect.preset === 'light' ? 4 : 1 });
  });
  const frames = [0, 20, 45, 60];
  const before = frames.map((frame) => looksAt(project, 'in', frame));
  dissolveGroup(project, 'g');
  const after = frames.map((frame) => looksAt(savable(project), 'in', frame));
  // A precision of 1 allows differences below 0.05, enough for rounding in the converted angles
  // and distances.
  expect(after).toEqual(before.map((numbers) => numbers.map((value) => expect.closeTo(value, 1))));
});

test('the border and the corners of a shape look the same when its reduced group is dissolved', () => {
  const project = withGroup(place(0, 0, { scale: 0.5 }));
  const band = { color: '#ff0000', opacity: 1 };
  const border = { strokeWidth: 12, outerRadius: 40, outlines: [{ ...band, width: 8, gap: 2 }] };
  const corners = [{ enabled: true, outerRadius: 20 }, null, null, null];
  const { dimensions } = layer(project, 'in');
  layer(project, 'in').shape = normalizeShape({ ...dimensions, ...border, corners });
  // Only this shape lets its border scale with the clip. Once the group's 0.5 has gone into the
  // clip's placement, that shrinks this border by itself, so its numbers must stay; halving them
  // too would shrink it twice.
  layer(project, 'in2').shape = normalizeShape({ ...dimensions, ...border, scaleStroke: true });
  dissolveGroup(project, 'g');
  const [free, scaled] = ['in', 'in2'].map((id) => layer(savable(project), id).shape!);
  // Without `scaleStroke` the border ignores the clip's scale, so the group's 0.5 goes into the
  // numbers: stroke 12 becomes 6, radius 40 becomes 20, the outline's 8 and 2 become 4 and 1.
  expect(free).toMatchObject({ strokeWidth: 6, outerRadius: 20, outlines: [{ width: 4, gap: 1 }] });
  expect(free!.corners![0]!.outerRadius).toBe(10);
  expect(scaled).toMatchObject(border);
});

test.each<[string, Partial<Placement>]>([
  ['turned', { rotation: 70 }],
  ['mirrored', { flipX: true }],
  ['turned, reduced and mirrored', { rotation: -130, scale: 0.5, flipY: true }],
])(
  'clips that turn into the direction of their moves look the same when their %s group is dissolved',
  (_, more) => {
    const project = withGroup(place(20, -10, more));
    const clip = layer(project, 'in');
    Object.assign(clip.placement, { scale: 0.2, rotation: 15 });
    // `entries` supplies the start: the move at 30 degrees runs from 0 to 1 and the one at 200
    // degrees from 1 to 2, so the clip has to change its direction between them.
    for (const [at, moveAngle] of [30, 200].entries()) {
      const effect = { ...presetEffect('move'), moveAngle, moveDistance: 100, moveOrient: true };
      placeEffect(project, clip, effect, { at, span: 1 });
    }
    const corners = () =>
      [0, 20, 45, 90].flatMap((frame) => {
        const { matrix, content } = sceneLayerAt(sceneFrame(savable(project), frame), 'in')!;
        return cornerPoints(content).flatMap(([x, y]) => Object.values(applyMatrix(matrix, x, y)));
      });
    const before = corners();
    dissolveGroup(project, 'g');
    expect(corners()).toEqual(before.map((value) => expect.closeTo(value, 1)));
  },
);

test('a group cannot hold itself', () => {
  const project = withGroup(place(0, 0));
  // The members already lie in `g`, so `h` is created inside of it. Moving `g` into `h` would
  // close a circle in which neither has an outermost group.
  createGroup(project, ['in', 'in2'], { id: 'h' });
  expect(() => moveGroupMembers(project, ['g'], 'h')).toThrow('A group cannot contain itself');
  expect(() => moveGroupMembers(project, ['a'], 'none')).toThrow('Unknown group');
});

describe('clips that leave their group', () => {
  const early = (video?: Layer['video']) => {
    const project = withGroup(place(0, 0));
    const clip = layer(project, 'in');
    clip.timing = { start: -2, end: 4, preRoll: true };
    // `testClip` brings a timing of its own, so the early one is put back last. Its value is read
    // before anything is assigned, since arguments are evaluated first.
    if (video) Object.assign(clip, testClip('in', { video }), { timing: clip.timing });
    const own = {
      id: 'r',
      clipId: 'in',
      start: -1,
      end: 1,
      preRoll: true as const,
      effect: { preset: 'blur' },
      enabled: true,
    };
    project.tracks!.find(({ id }) => id === 'in')!.effectTracks = [
      { id: 'fx', name: 'x', effects: [own as never] },
    ];
    return savable(project);
  };

  test('lose what lies before the timeline', () => {
    const project = early({ speed: 1.5, loop: false, start: 1 } as Layer['video']);
    moveGroupMembers(project, ['in'], null);
    const saved = savable(project);
    // Two seconds before the timeline are lost, which at speed 1.5 are 3 seconds of the film: it
    // starts at 1 + 3 = 4. The effect from -1 to 1 keeps only its second half.
    expect(layer(saved, 'in')).toMatchObject({ timing: { start: 0, end: 4 }, video: { start: 4 } });
    expect(
      saved.tracks!.flatMap(({ effectTracks = [] }) => effectTracks.flatMap(({ effects }) => effects)),
    ).toMatchObject([{ start: 0, end: 1 }]);
  });

  test('show no more of what repeats than they did there', () => {
    const video = { start: 20, end: 22, loop: true };
    const project = testProject([
      testClip('film', { trackId: 'film', timing: { start: 0, end: 10 }, video }),
      testClip('title', { trackId: 'title', timing: { start: 0, end: 10 } }),
    ]);
    createGroup(project, ['film', 'title'], { id: 'g' });
    splitGroup(project, 'g', 3, { partId: 'half' });
    // Each half of a cut group holds the whole film, so the copy is found by its group and still
    // spans 0 to 10 with its loop from 20 to 22.
    const film = project.layers.find(({ groupId, video }) => groupId === 'half' && video)!;
    moveGroupMembers(project, [film.id], null);
    const played = savable(project).layers.filter(({ groupId, video }) => !groupId && video);
    // Three seconds into a loop of two, the film is at 21. One clip plays the rest of that round
    // once, from 3 to 4, and a second one repeats the full round from 4 on. A single looping clip
    // couldn't start in the middle of its round.
    expect(played).toMatchObject([
      { timing: { start: 3, end: 4 }, video: { start: 21, end: 22, loop: false } },
      { timing: { start: 4, end: 10 }, video: { start: 20, end: 22, loop: true } },
    ]);
  });

  test('must have something left', () => {
    const project = early({ loop: true } as Layer['video']);
    expect(() => moveGroupMembers(project, ['in'], null)).toThrow('Turn off looping');
    // The clip now ends exactly at 0, so nothing of it would remain on the main timeline. The
    // refusal before this has left it in its group, which lets the same project be used again.
    layer(project, 'in').timing = { start: -2, end: 0, preRoll: true };
    expect(() => moveGroupMembers(project, ['in'], null)).toThrow('entirely before the main timeline');
  });

  test('stay in their scene', () => {
    const project = withGroup(place(0, 0));
    project.scenes = [
      { id: 's', name: 'S', start: 0, end: 4 },
      { id: 'r', name: 'R', start: 4, end: 6 },
    ];
    // Only the group carries the scene; its members belong to it through the group. Dissolving
    // therefore has to hand the scene id down to each of them.
    layer(project, 'g').sceneId = 's';
    Object.assign(layer(project, 'b'), { sceneId: 'r' });
    expect(() => moveGroupMembers(project, ['b'], 'g')).toThrow(
      'Cannot move members between different scenes',
    );
    layer(project, 'in').sceneOverflow = true;
    // The clip now lies wholly outside of its scene, which ends at 4. Its own permission to reach
    // out must survive, while `in2`, which fits, gets `false`.
    layer(project, 'in').timing = { start: 5, end: 9 };
    dissolveGroup(project, 'g');
    const saved = savable(project);
    expect([layer(saved, 'in'), layer(saved, 'in2')]).toMatchObject([
      { sceneId: 's', sceneOverflow: true },
      { sceneId: 's', sceneOverflow: false },
    ]);
  });
});

describe('dissolving', () => {
  test('lifts nested groups whole', () => {
    const project = withGroup(place(0, 0));
    // Since `in` and `in2` are members of `g`, the new group lies between them and `g`. Dissolving
    // `g` frees `h` alone and leaves its two clips inside.
    createGroup(project, ['in', 'in2'], { id: 'h' });
    dissolveGroup(project, 'g');
    const saved = savable(project);
    expect([groupParent(saved, layer(saved, 'h')), groupParent(saved, layer(saved, 'in'))?.id]).toEqual([
      undefined,
      'h',
    ]);
    expect(saved.tracks!.some(({ id }) => id === 'g')).toBe(false);
    expect(dissolveGroup(project, 'g')).toEqual([]);
  });

  test('asks for no room where an outline was made, since it lies around its clip', () => {
    const project = withGroup(place(0, 0, { scale: 2 }));
    const shape = normalizeShape(contourBox(layer(project, 'in').dimensions));
    const outline = { shape, followContour: { sourceId: 'in' }, placement: place(600, 0) };
    // Doubling the group's scale into this placement would put the outline at x = 1200. Its own
    // placement doesn't count, as it follows the contour of `in`, so it mustn't cause a refusal.
    Object.assign(layer(project, 'in2'), outline);
    const before = seen(project, 'in');
    dissolveGroup(project, 'g');
    savable(project);
    expect(seen(project, 'in')).toEqual(before);
  });

  test.each([
    [{ audioMuted: true }, { heard: [], seen: ['film', 'inner', 'photo'], effects: [] }],
    [
      { visible: false },
      { heard: [['deep'], ['sound'], ['film-audio', 0.5]], seen: [], effects: ['reverb'] },
    ],
  ])('a group that is %o changes nothing that is seen or heard', (off, expected) => {
    const video = { start: 0, end: 4, muted: false };
    const src = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
    const project = testProject([
      testClip('deep', { src: WAV, video }),
      testClip('deep2', { src: WAV, video: { ...video, muted: true } }),
      testClip('sound', { src: WAV, video }),
      testClip('photo'),
      testClip('film', { src, video: { ...video, duration: 4, hasAudio: true } }),
    ]);
    createGroup(project, ['deep', 'deep2'], { id: 'inner' });
    createGroup(project, ['inner', 'sound', 'photo', 'film'], { id: 'g' });
    // One effect acts on sound and one on the picture. When the group is hidden, the film's sound
    // goes on in a clip of its own, which must take the reverb along but not the blur.
    for (const preset of ['reverb', 'blur'] as const) {
      placeEffect(project, layer(project, 'film'), presetEffect(preset));
    }
    Object.assign(layer(project, 'g'), off);
    // The gain belongs to the film's track, not to the clip, so separated sound has to bring it to
    // its new track. It shows up as the 0.5 next to `film-audio`.
    trackById(project.tracks, clipTrackId(layer(project, 'film')))!.gain = 0.5;
    dissolveGroup(project, 'g');
    const saved = savable(project);
    const sounds = audibleClips(saved);
    // A track without a gain yields an empty list, which `flat` removes, so those entries hold the
    // id alone.
    const heard = sounds.map((clip) =>
      [clip.id, trackById(saved.tracks, clipTrackId(clip))?.gain ?? []].flat(),
    );
    const effects = sounds.flatMap((clip) => clipFxBars(saved, clip)).map(({ type }) => type);
    const isShown = (clip: Layer) => trackById(saved.tracks, clipTrackId(clip))?.visible !== false;
    const pictures = saved.layers.filter((clip) => isShown(clip) && !isAudioSource(clip.src));
    // A switch of its own, which no control has, would keep a clip silent or unseen for good.
    expect(saved.layers.every(({ visible }) => visible !== false)).toBe(true);
    expect({ heard, seen: pictures.map(({ id }) => id).sort(), effects }).toEqual(expected);
  });

  test('shows nothing again that the group had cut off', () => {
    const fade = { preset: 'exit' };
    const effects = [
      { id: 'early', clipId: 'film', start: 1, end: 3, effect: { preset: 'float' } },
      { id: 'late', clipId: 'film', start: 5, end: 8, effect: { preset: 'zoom', zoomTo: 2 } },
      { id: 'out', clipId: 'film', start: 9, end: 10, effect: fade },
    ];
    const video = { start: 20, end: 30, loop: false };
    const project = testProject(
      [
        testClip('film', { trackId: 'film', timing: { start: 0, end: 10 }, video }),
        testClip('title', { trackId: 'title', timing: { start: 0, end: 2 } }),
      ],
      {
        tracks: [
          { id: 'film', name: 'film', effectTracks: [{ id: 'lane', name: 'lane', effects }] },
          { id: 'title', name: 'title' },
        ] as never,
      },
    );
    createGroup(project, ['film', 'title'], { id: 'g' });
    // The cut at 4 leaves the whole film in both halves. What the first hides from 4 on, and the
    // second before 4, must be trimmed for good once the clips are free, in the film as well as in
    // its effects.
    const second = splitGroup(project, 'g', 4);
    moveGroupMembers(project, ['film'], null);
    expect(layer(project, 'film')).toMatchObject({
      timing: { start: 0, end: 4 },
      video: { start: 20, end: 24 },
    });
    const [film] = dissolveGroup(project, second);
    const saved = savable(project);
    expect(layer(saved, film!)).toMatchObject({
      timing: { start: 4, end: 10 },
      video: { start: 24, end: 30 },
    });
    const rangesOf = (id: string) =>
      saved.tracks!.flatMap(({ effectTracks }) =>
        (effectTracks ?? []).flatMap((lane) =>
          lane.effects.filter(({ clipId }) => clipId === id).map(({ start, end }) => [start, end]),
        ),
      );
    // The three effects are shared out by the cut: 1 to 3 lies in the first half, the other two in
    // the second. None may stay with both clips.
    expect([rangesOf('film'), rangesOf(film!)]).toEqual([
      [[1, 3]],
      [
        [5, 8],
        [9, 10],
      ],
    ]);
  });

  test('leaves no frame empty where a change of the frame rate has left less than a whole one of a clip', () => {
    // At 30 frames a second this is a whole 31 frames, but at 24 it is 24.8. `take1` starts at
    // frame 24 and has only 0.8 of a frame left; rounding that down would remove it and leave
    // frame 24 empty.
    const cut = 31 / 30;
    const group = testClip('g', {
      group: true,
      groupSpeed: 1,
      groupTrimmed: true,
      timing: { start: 0, end: cut },
    });
    const members = [0, 1].map((start) =>
      testClip(`take${start}`, { groupId: 'g', timing: { start, end: start + 1 } }),
    );
    const project = testProject([group, ...members], { fps: 24 });
    dissolveGroup(project, 'g');
    expect(sceneFrame(savable(project), 24).layers.map(({ id }) => id)).toEqual(['take1']);
  });

  test('opens once a group was cut whose clips have effects in their own lists', () => {
    const film = testClip('film', { trackId: 'both', timing: { start: 0, end: 4 } });
    const group = testClip('inner', { group: true, trackId: 'both', timing: { start: 4, end: 8 } } as never);
    const effect = { id: 'fade', start: 5, end: 6, effect: { preset: 'fade' } };
    const project = testProject([film, { ...group, effects: [effect] } as never], {
      tracks: [{ id: 'both', name: 'both' }] as never,
    });
    createGroup(project, ['film', 'inner'], { id: 'g' });
    splitGroup(project, 'g', 2);
    expect(() => savable(project)).not.toThrow();
    const ids = project.layers.flatMap(({ effects = [] }) => effects.map(({ id }) => id));
    // The cut copies the effect along with its clip. A set drops duplicates, so 2 means that the
    // copy was given another id.
    expect(new Set(ids).size).toBe(2);
  });

  test('leaves the second half of a cut group behind what covers it', () => {
    const clips = ['film', 'other', 'title'].map((id) =>
      testClip(id, { trackId: id, timing: { start: 0, end: 4 } }),
    );
    const project = testProject(clips, { tracks: clips.map(({ id }) => ({ id, name: id })) });
    createGroup(project, ['film', 'other'], { id: 'g' });
    // `splitGroup` adds the copied tracks of the second half after all others, thus behind the
    // title's in the list. Dissolving has to bring them back to the group's place, or the film
    // would cover the title.
    dissolveGroup(project, splitGroup(project, 'g', 2));
    expect(savable(project).layers.at(-1)!.id).toBe('title');
  });

  test('is still taken over from once both halves of a cut group are dissolved', () => {
    const clips = ['film', 'other', 'next'].map((id, index) =>
      testClip(id, {
        ...{ trackId: id, timing: { start: index, end: index + 3 } },
        ...(id === 'next' && { transitionIn: { from: 'film', type: 'dissolve' } }),
      }),
    );
    const project = testProject(clips, { tracks: clips.map(({ id }) => ({ id, name: id })) });
    createGroup(project, ['film', 'other'], { id: 'g' });
    const whole = savable(project);
    const second = splitGroup(project, 'g', 1.5);
    // The cut at 1.5 comes before `next` starts at 2, so the film that it takes over from is by
    // then the second part, a clip with another id. The transition has to follow to that one.
    for (const half of ['g', second]) dissolveGroup(project, half);
    const next = layer(savable(project), 'next');
    expect(wholeTransition(project, next)).toEqual(wholeTransition(whole, layer(whole, 'next')));
  });

  test('leaves tracks that its group gets again when it is cut again', () => {
    const project = withGroup(place(0, 0));
    const again = clone(project);
    splitGroup(project, 'g', 2, { partId: 'part' });
    dissolveGroup(project, 'part');
    // Combines a group that isn't cut yet with the tracks its dissolved half left behind. The same
    // `partId` leads to the same track ids, so the cut must replace those tracks instead of adding
    // them twice.
    again.tracks = project.tracks!;
    splitGroup(again, 'g', 2, { partId: 'part' });
    expect(() => savable(again)).not.toThrow();
  });

  test('keeps a track that the other half of a cut group lies on', () => {
    const project = withGroup(place(0, 0));
    const second = splitGroup(project, 'g', 2);
    // Both halves lie on the track `g`, as a cut copies only the tracks inside of the group.
    // Removing that track with the first half would leave the second without one.
    dissolveGroup(project, 'g');
    expect(layer(savable(project), second).trackId).toBe('g');
  });
});
