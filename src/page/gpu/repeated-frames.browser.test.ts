/*
 * Checks that what the compositor reuses from earlier frames never shows in the pixels of these
 * scenes. Some tests render small scenes repeatedly and look at single pixels, at whether the
 * canvas was drawn, or at the number of draw calls. The last group runs whole projects through two
 * renderers: one goes from frame to frame and may reuse what it has, the other is emptied before
 * each frame. Their bytes have to be equal.
 */
import { describe, expect, test, vi } from 'vitest';
import { expandAgentProject } from '#core/agent/agent-project.ts';
import { normalizeProject } from '#core/document/project.ts';
import { PNG, randomSource } from '#core/document/testing.ts';
import { lightStyle, normalizeLight } from '#core/effects/looks/light.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { Rgb } from '#core/records/effects.ts';
import type { Project } from '#core/records/project.ts';
import { type TemplateKey, templateProject, templates } from '#core/templates/templates.ts';
import '../draw/fonts.css';
import { loadTextFonts } from '../draw/fonts.ts';
import { createCompositor } from './compositor.ts';
import type { FrameSource } from './frame-source.ts';
import { clip, readFrame, solid } from './test-frames.ts';
import { decoded, FRAMES, picturesOf, randomProject } from './test-projects.ts';

/**
 * The scale applies to the canvas and the view alike, so a smaller renderer shows the whole stage
 * with fewer pixels to draw and compare.
 */
function createRenderer(scale = 1) {
  const canvas = new OffscreenCanvas(1, 1);
  const compositor = createCompositor(canvas);
  const view = { scale, x: 0, y: 0 };
  return {
    compositor,
    /** The picture of a frame, and whether the canvas had to be drawn for it. */
    show(project: Project, frame: number, pictures: Map<string, FrameSource>) {
      const [width, height] = [project.width * scale, project.height * scale];
      // Setting a size can clear a canvas even if the number is the same, and `onlyChanges` relies
      // on the picture that is still there.
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== height) canvas.height = height;
      const scene = sceneFrame(project, frame);
      const options = { view, background: [1, 1, 1, 1], onlyChanges: true } as const;
      const isDrawn = compositor.render(scene, pictures, options);
      // Texts are kept by source id, shapes and masks by node id, so both ids have to be in the
      // set or a shown clip would lose its raster.
      compositor.forget(new Set(sceneLayers(scene).flatMap(({ id, sourceId }) => [id, sourceId ?? id])));
      return { isDrawn, bytes: readFrame(compositor.gl, width, height).bytes };
    },
    /** Leaves nothing of earlier frames. */
    clear() {
      // With an empty frame on the canvas, the next one can't be left alone as a repeat of what
      // was shown before.
      compositor.render({ width: 1, height: 1, layers: [] }, new Map());
      compositor.forget(new Set());
    },
  };
}

/** Shows frames in their order, and each of them alone. Returns how many were not drawn again. */
function expectSameAlone(
  { inOrder, alone }: Record<'inOrder' | 'alone', ReturnType<typeof createRenderer>>,
  project: Project,
  frames: readonly number[],
): number {
  const pictures = picturesOf(project);
  let repeated = 0;
  for (const frame of frames) {
    alone.clear();
    const one = alone.show(project, frame, pictures(frame));
    const other = inOrder.show(project, frame, pictures(frame));
    // `indexedDB.cmp` compares two byte arrays as binary keys and gives 0 only for the same bytes
    // and length, without a matcher's walk through every element.
    expect(indexedDB.cmp(one.bytes, other.bytes), `frame ${frame}`).toBe(0);
    // Only the renderer that keeps its past counts; the other one starts from nothing each time.
    if (!other.isDrawn) repeated += 1;
  }
  return repeated;
}

test('a late font, an edit and a lost graphics context show at once', async () => {
  const size = { width: 16, height: 16 };
  const { compositor } = createRenderer();
  Object.assign(compositor.canvas, size);
  // Letters and ground have the same green, so the pixel in the middle doesn't depend on where a
  // glyph lies.
  const ground = { background: '#00ff00', backgroundOpacity: 1, outlineWidth: 0, color: '#00ff00' };
  const text = normalizeText({ content: '가', fontFamily: 'jua', ...ground });
  // The saved picture is red, which tells it from the green raster that is drawn once the fonts
  // are ready.
  const pictures = new Map([['title', { element: solid(size, [1, 0, 0, 1]) }]]);
  // Gives whether the canvas was drawn, then red and green of the middle pixel.
  const show = (opacity: number) => {
    const shadow = { rgb: [0, 0, 0] as Rgb, opacity: 1, blur: 4, x: 2, y: 2, size: 1 };
    const title = clip('title', size, { text, textWords: 1, shadow, opacity });
    const isDrawn = compositor.render({ ...size, layers: [title] }, pictures, { onlyChanges: true });
    return [isDrawn, ...readFrame(compositor.gl, 16, 16).at(8, 8).slice(0, 2)];
  };
  expect([show(1), show(1), show(1)]).toEqual([
    [true, 255, 0],
    [false, 255, 0],
    [false, 255, 0],
  ]);
  // The scene stays the same across this line. Only the fonts change, and that alone has to cause
  // a new draw.
  await loadTextFonts(text);
  expect([show(1), show(1)]).toEqual([
    [true, 0, 255],
    [false, 0, 255],
  ]);
  expect(show(0.5)).toEqual([true, 0, 128]);

  compositor.gl.getExtension('WEBGL_lose_context')!.loseContext();
  await compositor.ready();
  // The same scene was shown last, yet it must be drawn again, as the canvas and all textures went
  // with the lost context.
  expect(show(0.5)).toEqual([true, 0, 128]);
});

test('what stands still over a moving picture goes through its passes once', () => {
  const size = { width: 16, height: 16 };
  const { compositor } = createRenderer();
  Object.assign(compositor.canvas, size);
  // Passes draw through `drawArrays`, so its calls tell how many of them ran in a frame.
  const draws = vi.spyOn(compositor.gl, 'drawArrays');
  const still = clip('still', size, {
    grade: { hue: 40 },
    blurs: [{ amount: 2 }],
    shadow: { rgb: [0, 0, 0], opacity: 1, blur: 4, x: 2, y: 2, size: 1 },
  });
  // One element serves all six frames, so nothing about this clip changes, while the film below
  // gets a new colour each time.
  const element = solid(size, [1, 0, 0, 1]);
  const counts = Array.from({ length: 6 }, (_, frame) => {
    const film = { element: solid(size, [0, 0, frame / 6, 1]), video: true };
    const pictures = new Map<string, FrameSource>([
      ['film', film],
      ['still', { element }],
    ]);
    draws.mockClear();
    compositor.render({ ...size, layers: [clip('film', size), still] }, pictures);
    return draws.mock.calls.length;
  });
  // The film, the shadow and the clip itself.
  expect(counts.slice(2)).toEqual([3, 3, 3, 3]);
  // The first frame has to run the grade, the blur and the shadow's passes. Without this check, a
  // count of 3 could also mean that they never ran.
  expect(counts[0]).toBeGreaterThan(8);
});

test('the outline of an opaque video is blurred once, for its shadow and its lights', () => {
  const size = { width: 16, height: 16 };
  const { compositor } = createRenderer();
  Object.assign(compositor.canvas, size);
  const draws = vi.spyOn(compositor.gl, 'drawArrays');
  const light = lightStyle(normalizeLight({ rim: 1, relief: 0 })!)!;
  const shadow = { rgb: [0, 0, 0] as Rgb, opacity: 1, blur: 4, x: 2, y: 2, size: 1 };
  const film = clip('film', { width: 10, height: 10 }, { shadow, lights: [light] });
  const counts = Array.from({ length: 6 }, (_, frame) => {
    // Each frame brings a new element, but an opaque picture in the same box keeps its outline, so
    // the blurred outline can serve again.
    const pictures = new Map([['film', { element: decoded(size, frame), video: true }]]);
    draws.mockClear();
    compositor.render({ ...size, layers: [film] }, pictures);
    return draws.mock.calls.length;
  });
  // The frame as a picture, its shadow, the picture in its box, and that one lit.
  expect(counts.slice(4)).toEqual([4, 4]);
});

test('a lit video stays as it is while its outline becomes one that is kept', () => {
  const size = { width: 16, height: 16 };
  const { compositor } = createRenderer();
  Object.assign(compositor.canvas, size);
  const light = lightStyle(normalizeLight({ rim: 1 })!)!;
  const layers = [clip('film', size, { lights: [light] })];
  const [first, ...others] = Array.from({ length: 4 }, () => {
    const pictures = new Map([['film', { element: decoded(size, 1), video: true }]]);
    compositor.render({ ...size, layers }, pictures);
    return readFrame(compositor.gl, 16, 16);
  });
  // Four empty frames would be alike too, so the first must have an opaque middle.
  expect(first!.at(8, 8)[3]).toBe(255);
  expect(others.map((frame) => frame.difference(first!))).toEqual([0, 0, 0]);
});

describe('a frame that follows others equals the same frame drawn alone, byte for byte', () => {
  // All seeds share these two, so the one that draws in order also carries over what it kept from
  // the project before.
  const whole = { inOrder: createRenderer(), alone: createRenderer() };

  test.each([1, 2, 3, 4, 5, 6])(
    'in random project %i, with all kinds of clips, looks and effects',
    (seed) => {
      const project = randomProject(randomSource(seed));
      // At least one frame must have been left alone, or the comparison would say nothing about
      // skipped draws.
      expect(expectSameAlone(whole, project, [...Array(FRAMES).keys()])).toBeGreaterThan(0);
    },
  );

  const small = { inOrder: createRenderer(1 / 4), alone: createRenderer(1 / 4) };

  test.each(Object.keys(templates) as TemplateKey[])('in the template %s', async (key) => {
    const short = templateProject(key, 'en');
    const dimensions = { width: 480, height: 270 };
    // One small picture stands for every source; layers with a video also get a length and a frame
    // rate, so that they are laid out as films.
    const media = new Map(
      short.layers.map(({ src = '', video }) => [
        src,
        { src: PNG, dimensions, ...(video && { video: { duration: 7, fps: 30, hasAudio: false } }) },
      ]),
    );
    const texts = new Map(short.layers.map(({ id = '' }) => [id, { src: PNG, dimensions }]));
    const project = normalizeProject(expandAgentProject(short, { media, texts }));
    // Fonts that arrive between the two renders of a frame would make them differ: one with the
    // saved picture, one with the drawn text.
    for (const { text } of project.layers) if (text) await loadTextFonts(text);
    // Neighbouring frames give a chance to reuse pictures, and the jumps between the runs change
    // much at once. How many repeat isn't checked here.
    expectSameAlone(small, project, [12, 13, 14, 60, 61, 62, 63, 100, 101]);
  });
});
