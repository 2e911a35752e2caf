/*
 * Checks cuts, trims and holds with films and titles whose speed, source rate and position are
 * drawn from a seed. A test keeps the whole project as the reference, edits a clone through the
 * same steps of splitting, dealing effects and following the split, and compares the frames that
 * should match. Seeds are counted up from 0, so the one named in a failure brings the same case
 * back.
 */
import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipSpan, projectSeconds, timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { type RandomSource, randomSource, savable, testClip, testProject } from '../document/testing.ts';
import { changedFrame, framesFrom } from '../frame/testing-film.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { splitVideoClip, trimVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { followSplit } from './follow-split.ts';
import { createGroup, splitGroup } from './groups/group-edit.ts';
import { reframeProject } from './resize-canvas.ts';
import { insertHold } from './ripple.ts';

const RATES = [24, 25, 30, 60];
const FILM_RATES = [12, 23.98, 24, 25, 29.97, 30, 50, 60, 120];

/** What has no source to reach the end of. */
const FROZEN = { duration: 1, freeze: 0 } as VideoSettings;

/** A film somewhere in its file, as fast as may be, and backwards now and then. */
function film(random: RandomSource, fps: number): Layer {
  // Normal speed is listed twice, so it is drawn twice as often as another.
  const speed = random.pick([0.25, 0.5, 0.7, 1, 1, 1.25, 2, 5]);
  const frames = 12 + random.integer(50);
  // Half of the films begin on a multiple of the project's frame time, the others anywhere, so
  // that cuts also fall between two pictures of the source.
  const start = random.chance(0.5) ? random.integer(90) / fps : random.next() * 3;
  const timing = timeRange(random.integer(30) / fps, 0);
  timing.end = timing.start + frames / fps;
  // The source stretch is exactly what the clip uses up: 30 frames at 30 a second and double speed
  // take 2 s of it.
  const end = start + (frames / fps) * speed;
  const video = { start, end, speed, fps: random.pick(FILM_RATES), loop: false, oneShot: true as const };
  return testClip('film', { timing, video: { ...video, ...(random.chance(0.3) && { reverse: true }) } });
}

function title(random: RandomSource, fps: number): Layer {
  const start = random.integer(20) / fps;
  const timing = timeRange(start, start + (15 + random.integer(60)) / fps);
  const text = {
    content: 'Sold 1,000 of them today',
    reveal: random.pick(['all', 'words', 'chars']),
    revealTiming: random.pick(['clip', 'custom']),
    revealDuration: 0.1 + random.next(),
    count: random.chance(0.7)
      ? {
          from: random.integer(10),
          to: 1000,
          timing: random.pick(['clip', 'custom']),
          duration: 0.1 + random.next(),
        }
      : null,
  };
  return testClip('title', { timing, text: text as never });
}

/** A shape with the outline of the film. */
function contour({ timing }: Layer): Layer {
  const corners = [
    [0, 0],
    [64, 0],
    [64, 36],
  ];
  const shape = { type: 'path', width: 64, height: 36, paths: [corners], fill: '#ff0000' };
  return testClip('contour', {
    shape: shape as never,
    dimensions: { width: 64, height: 36 },
    followContour: { sourceId: 'film', threshold: 8, tolerance: 1 },
    timing: { ...timing! },
  });
}

function cutSomewhere(project: Project, random: RandomSource): void {
  // Members of a group are only cut through their group, and the outline isn't cut by itself, as
  // it follows the film.
  const clip = random.pick(project.layers.filter((layer) => !layer.groupId && !layer.followContour));
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const { fps } = project;
  const frames = Math.round(end * fps) - Math.round(start * fps);
  const time = (Math.round(start * fps) + 1 + random.integer(frames - 1)) / fps;
  // A clip of one frame stays whole, so a call doesn't have to add a part.
  if (frames < 2) return;
  if (isGroup(clip)) {
    splitGroup(project, clip.id, time, { partId: random.id('part') });
    return;
  }
  const parts = splitVideoClip(clip, time, fps, random.id('layer'));
  dealEffects(project, clip, partsInPlace(project, ...parts));
  project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
  followSplit(project, ...parts);
}

test('no cut changes a frame, at any frame rate', () => {
  let cuts = 0;
  for (let seed = 0; seed < 600; seed++) {
    const random = randomSource(seed);
    const fps = random.pick(RATES);
    const make = random.pick([film, film, title]);
    const clip = make(random, fps);
    const layers = clip.video && random.chance(0.3) ? [clip, contour(clip)] : [clip];
    const project = testProject(layers, { fps, durationInFrames: 130 });
    // The shape stays beside the group.
    if (layers.length > 1 && random.chance(0.5)) createGroup(project, ['film'], { mayHoldOne: true });
    const whole = savable(project);
    let cut = clone(whole);
    for (let count = 1 + random.integer(3); count > 0; count--) {
      cutSomewhere(cut, random);
      cuts++;
      cut = savable(cut);
    }
    expect(changedFrame(whole, cut), `seed ${seed}`).toBeUndefined();
    const rate = random.pick(RATES);
    const [a, b] = [whole, cut].map((project) => savable(reframeProject(project, { fps: rate }).project));
    // A title has no film, and 1 × 1 is below any of the rates, so nothing is passed over for it.
    // A film at double speed with 30 pictures a second needs 60, more than a project at 25 shows.
    const { speed = 1, fps: pictures = 1 } = whole.layers[0]!.video ?? {};
    // Of a film that is faster than the project, a frame at a cut may show the next picture.
    const passed = speed * pictures > rate ? (['videoTime', 'contourVideoTime'] as const) : [];
    expect(changedFrame(a!, b!, undefined, passed), `seed ${seed} from ${fps} to ${rate}`).toBeUndefined();
  }
  // One to three rounds for 600 seeds make about 1,200, so this fails if the loops were to run far
  // less than meant.
  expect(cuts).toBeGreaterThan(1000);
}, 120_000);

test('a part whose edges are drawn in, and out again, shows at each frame what it did', () => {
  for (let seed = 0; seed < 150; seed++) {
    const random = randomSource(seed);
    const fps = random.pick(RATES);
    const whole = testProject([random.pick([film, title])(random, fps)], { fps, durationInFrames: 130 });
    const cut = clone(whole);
    while (cut.layers.length < 2) cutSomewhere(cut, random);
    const place = random.integer(2);
    for (let step = 0; step < 3; step++) {
      const clip = cut.layers[place]!;
      const span = clipSpan(whole.layers[0]!, 0);
      // Anywhere in the whole clip and not rounded to a frame, so an edge can also be drawn out
      // past the cut, over what the other part shows.
      const time = span.start + random.next() * (span.end - span.start);
      const { start, end } = clip.timing as { start: number; end: number };
      const edge = random.pick(['start', 'end'] as const);
      // A title borrows a frozen film for the trim, and only the timing of the result is taken
      // over, so the title itself never gets a video.
      const next = trimVideoClip({ ...clip, video: clip.video ?? FROZEN }, edge, time, fps);
      cut.layers[place] = clip.video ? next : { ...clip, timing: next.timing! };
      dealEffects(cut, cut.layers[place]!, partsInPlace(cut, cut.layers[place]!), { was: { start, end } });
      const shown = cut.layers[place]!.timing!;
      // The other part is left out, since a part that was drawn out may overlap it and hide a
      // wrong frame.
      const alone = savable({ ...cut, layers: [cut.layers[place]!] });
      const left = framesFrom(Math.round(shown.start * fps), Math.round(shown.end! * fps));
      expect(changedFrame(whole, alone, left), `seed ${seed}, step ${step}`).toBeUndefined();
    }
  }
});

test('a frame that is held is the one that was there, and the film goes on behind it', () => {
  for (let seed = 0; seed < 200; seed++) {
    const random = randomSource(seed);
    const fps = random.pick(RATES);
    const whole = testProject([film(random, fps)], { fps, durationInFrames: 130 });
    const { start, end } = clipSpan(whole.layers[0]!, 0);
    const [first, last] = [Math.round(start * fps), Math.round(end * fps)];
    // At least one frame of the film stays on either side: a film from frame 10 to 40 is held
    // somewhere from 11 to 39.
    const at = first + 1 + random.integer(last - first - 1);
    const held = clone(whole);
    insertHold(held, 'film', at / fps, 5 / fps, { holdId: 'hold', rightId: 'rest' });
    const still = Array.from({ length: 5 }, (_, index) => [at, at + index] as const);
    // What comes after the hold shows 5 frames later. It is compared up to frame 125 of the whole,
    // as 125 + 5 reaches the project's 130.
    const shown = [...framesFrom(0, at), ...still, ...framesFrom(at, 125, 5)];
    expect(changedFrame(whole, savable(held), shown), `seed ${seed}`).toBeUndefined();
  }
});
