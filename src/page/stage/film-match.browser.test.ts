/**
 * What the person sees on the stage is what the film shows: clips of every kind, none selected, changed in many ways. It stays that
 * on a larger canvas.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { randomSource, testProject } from '#core/document/testing.ts';
import { copyClips, pasteClips } from '#core/edits/clipboard.ts';
import { reframeProject } from '#core/edits/reframe.ts';
import { reframeProject as resizeCanvas } from '#core/edits/resize-canvas.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { DEFAULT_LAMP } from '#core/effects/looks/lamp.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { forgetMedia } from '#core/media/media-store.ts';
import type { Effect, EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer, Placement, Project, Size } from '#core/records/project.ts';
import '../draw/fonts.css';
import { loadTextFonts } from '../draw/fonts.ts';
import { CANVAS, exportedPixels, painted } from '../editors/testing.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import type { View } from '../gpu/scene-painter.ts';
import { runWithFiles } from '../media/engine.ts';
import { importMedia } from '../media/import-media.ts';
import { type Panels, panels } from '../session/panels.ts';
import { draw } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { installClipMedia } from './playback/clip-media.ts';
import { differentPixels, putStageIntoPage, shownPixels } from './testing.ts';
import { anyFilm } from './testing-looks.ts';

const SIZE = { width: 200, height: 150 };
const SECONDS = 2;
/** Pixels of 230,400. */
const FEW = 100;
let installed: Panels;
let film: ImportedFile;

// The encoder draws the film itself from a test pattern, 60 frames at 30 a second, so the tests
// need no media file.
beforeAll(async () => {
  putStageIntoPage();
  installClipMedia();
  installed = { ...panels };
  const source = ['-f', 'lavfi', '-i', `testsrc=s=200x150:r=30:d=${SECONDS}`, '-pix_fmt', 'yuv420p'];
  const { outputs } = await runWithFiles({ args: [...source, 'film.mp4'], outputs: ['film.mp4'] });
  film = await importMedia(new File([outputs['film.mp4']!], 'film.mp4', { type: 'video/mp4' }));
});
afterAll(() => forgetMedia([]));

/** A picture with transparent edges. A little blue tells it from others. */
const cutOut = (blue: number) =>
  painted(SIZE, (context) => {
    // The outline of both rectangles runs from 20 to 140 across and from 20 to 130 down, which
    // leaves a clear margin on every side of the 200 × 150 pixels.
    context.fillStyle = `rgb(240 90 ${blue})`;
    context.fillRect(20, 20, 90, 60);
    context.fillStyle = `rgb(40 200 ${blue})`;
    context.fillRect(80, 50, 60, 80);
  });

const hidden = { mode: 'image', threshold: 8, padding: 0 } as const;
/**
 * Functions, because `film` gets its value only in `beforeAll`, after this table is built. The
 * order counts too: `everyKind` derives each clip's place from its index.
 */
const kinds: Record<string, (picture: string) => Partial<Layer>> = {
  picture: (src) => ({ src, alphaSelection: hidden }),
  masked: (src) => ({ src, mask: { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.6, height: 0.7 } }),
  cornered: (src) => ({ src, corners: { tl: [0.1, 0.2], tr: [0, 0.1], br: [0, 0], bl: [0.05, 0] } }),
  film: () => ({ src: film.src, video: { ...film.video!, loop: true } as Layer['video'] }),
  text: () => ({ text: normalizeText({ content: 'Sea 바다', fontSize: 48, color: '#ffcc00' }) }),
  shape: () => ({ shape: normalizeShape({ type: 'star', ...SIZE, fill: '#20a0ff' }) }),
  sprite: (src) => ({ src, sprite: { columns: 2, rows: 1, count: 2, fps: 5, actions: [] } }),
  lamp: (src) => ({ src, lamp: { ...DEFAULT_LAMP, intensity: 0.5 } }),
};

/**
 * Fields laid over what `presetEffect` gives. The last entry turns by keyframes instead of from
 * one value to another: up to 200 in the first second, back to 90 in the next.
 */
const EFFECTS: (Partial<Effect> & { preset: PresetId })[] = [
  { preset: 'rotate', rotateFrom: 20, rotateTo: 110 },
  { preset: 'zoom', zoomFrom: 0.8, zoomTo: 1.3, zoomAnchor: 'right' },
  { preset: 'move', moveAngle: 40, moveDistance: 40 },
  { preset: 'blur', blurFrom: 0, blurTo: 6 },
  { preset: 'color', brightness: 0.2 },
  { preset: 'shapeStyle', shapeFillOpacityFrom: 1, shapeFillOpacityTo: 0.3 },
  { preset: 'wobble-v2', strength: 0.6 },
  { preset: 'float' },
  { preset: 'light' },
  {
    ...{ preset: 'rotate', animationDuration: 2 },
    animation: {
      rotation: [
        { time: 0, value: 0, curve: 'smooth' },
        { time: 1, value: 200, curve: 'linear' },
        { time: 2, value: 90, curve: 'linear' },
      ],
    },
  },
];
const pinned: Effect = {
  ...presetEffect('pin'),
  ...{ pinMode: 'hold', pins: [{ id: 'p', u: 0.2, v: 0.3, dx: 0.2, dy: 0.1, locked: false }] },
};

/** A clip of each kind in a place of its own; some of them in a group that is turned. */
function everyKind(seed: number, picture: string): Layer[] {
  // The seed alone decides places, effects and membership, so two calls with the same seed give
  // clips that differ only in `picture`.
  const random = randomSource(seed);
  const clips = Object.entries(kinds).map(([id, make], at) => {
    // Two rows of four: `shape` has index 5, so it stands at x 1 * 150 - 225 = -75 and y 1 * 160 -
    // 80 = 80.
    const placement: Placement = {
      x: (at % 4) * 150 - 225,
      y: Math.floor(at / 4) * 160 - 80,
      scale: 0.3,
      rotation: random.integer(60),
    };
    const range = (effect: Effect, name: string): EffectSegment => ({
      ...{ id: `${id}-${name}`, start: 0, end: SECONDS, enabled: true, effect },
    });
    const { preset, ...fields } = random.pick(EFFECTS);
    const effects = [range({ ...presetEffect(preset), ...fields }, 'first')];
    const made = make(picture);
    if (id === 'masked') effects.push(range(pinned, 'pins'));
    // The lamp is ruled out first, so no chance is drawn for it and it stays outside the group.
    const isMember = id !== 'lamp' && random.chance(0.3);
    return clip(id, 0, SECONDS, {
      ...{ dimensions: SIZE, placement, effects, ...made },
      ...(isMember && { groupId: 'group' }),
    });
  });
  const focus = clip('focus', 0, SECONDS, { focus: { focusX: 0.5, focusRadius: 200, blurFrom: 4 } as never });
  const group = clip('group', 0, SECONDS, {
    ...{ group: true, placement: { x: 10, y: 5, scale: 0.9, rotation: 12 } },
    frame: { x: 60, y: 40, width: 520, height: 290 },
  });
  // The group comes along only when a clip has joined it.
  return clips.some(({ groupId }) => groupId) ? [...clips, group, focus] : [...clips, focus];
}

test.each([1, 2, 3, 4, 5, 6])('the stage shows the film, before and after an export: %i', async (seed) => {
  const more = { ...CANVAS, durationInFrames: SECONDS * 30 };
  // Seeds 1 to 6 give frames 15 to 55, all within the project's 60.
  const frame = 7 + seed * 8;
  // The film has pictures of its own: what is found out about them tells the stage nothing.
  openProject(everyKind(seed, cutOut(100 + seed)), more, installed);
  const exported = await exportedPixels(frame);
  // The same clips again, with the blue of their picture one step higher: a different picture,
  // though one level of 255 is too little to see.
  openProject(everyKind(seed, cutOut(101 + seed)), more, installed);
  Object.assign(session, { selectedId: null, frame });
  draw();
  // Reads the stage anew at each call, so polling can wait for what arrives late.
  const difference = () => differentPixels(shownPixels(), exported);
  await expect.poll(difference).toBeLessThan(FEW);
  // The pixels of this second export are dropped; the stage is still compared with the first. No
  // polling follows, so the stage must be right straight after `draw`, whatever the export did in
  // between.
  await exportedPixels(frame);
  draw();
  expect(difference()).toBeLessThan(FEW);
});

/** Pixels that differ with all around them. Edges are drawn a little otherwise at another size. */
function differentInside(a: ImageData, b: ImageData): number {
  const { width, height } = a;
  // `at | 3` is the alpha byte of the same pixel: for the green of pixel 5, byte 21, it is 23.
  // Multiplying by alpha makes a clear pixel count as black, whatever colour it holds.
  const onBlack = ({ data }: ImageData, at: number) => (data[at]! * data[at | 3]!) / 255;
  const differs = Array.from({ length: width * height }, (_, at) =>
    [0, 1, 2].some((side) => Math.abs(onBlack(a, at * 4 + side) - onBlack(b, at * 4 + side)) > 12),
  );
  const around = [-width, 0, width].flatMap((row) => [row - 1, row, row + 1]);
  // A pixel counts only when it and its eight neighbours all differ, so a line two pixels wide
  // counts nothing and a block of 10 × 10 counts 64. Neighbours above the first row or below the
  // last are undefined, so those two rows never count.
  return differs.filter((_, at) => around.every((step) => differs[at + step])).length;
}

/** More of them, and others, with `VITE_RUNS=100 VITE_SEED=1000`. */
const { VITE_RUNS = 4, VITE_SEED = 0 } = import.meta.env;

test('the stage shows the film, whatever looks and effects its clips have', async () => {
  const found: string[] = [];
  for (let run = 0; run < Number(VITE_RUNS); run++) {
    const seed = Number(VITE_SEED) + run;
    // Starts the random source afresh, so both calls for a seed give the same layers and the same
    // frame, and only the blue differs. That is why the second call's frame can be ignored.
    const open = async (blue: number): Promise<number> => {
      const random = randomSource(seed);
      const { layers, more } = anyFilm(random, { picture: cutOut(blue), film });
      openProject(layers, more, installed);
      for (const { text } of session.state.layers) if (text) await loadTextFonts(text);
      return random.integer(more.durationInFrames);
    };
    // Even blues for the export, odd ones for the stage: seed 0 takes 100 and 101, seed 49 takes
    // 198 and 199. Fifty seeds in a row thus never share a picture.
    const frame = await open(100 + (seed % 50) * 2);
    const exported = await exportedPixels(frame);
    await open(101 + (seed % 50) * 2);
    Object.assign(session, { selectedId: null, frame });
    draw();
    // A failure is noted rather than thrown, so the remaining runs go on and the last check lists
    // each failed seed with its frame, enough to repeat it.
    const wait = expect.poll(() => differentInside(shownPixels(), exported), { timeout: 10_000 });
    await wait
      .toBeLessThan(FEW)
      .catch(({ message }: Error) => found.push(`seed ${seed}, frame ${frame}: ${message}`));
  }
  expect(found).toEqual([]);
}, 600_000);

/** Pixels of some 300,000. Wide blurs have slightly other edges at another size. */
const SOFT = 1500;

/** What gives a film twice as many pixels, and changes nothing else. */
const enlarge: Record<string, (film: Project, canvas: Size) => Project> = {
  'its canvas gets larger': (film, canvas) => resizeCanvas(film, { ...canvas, fps: film.fps }).project,
  'an agent gives it another frame': (film, canvas) => reframeProject(film, canvas).project,
  'it is pasted into a larger project': (film, canvas) => {
    // `pasteClips` fills this empty project in place, so the project itself is what gets returned.
    const project = testProject([], { ...canvas, fps: film.fps });
    const copied = copyClips(
      film,
      film.layers.map(({ id }) => id),
    )!;
    pasteClips(project, copied, copied.origin);
    return project;
  },
};

test.each(Object.keys(enlarge))(
  'a film looks the same, only larger, when %s',
  async (name) => {
    const found: string[] = [];
    for (let run = 0; run < Number(VITE_RUNS); run++) {
      const seed = Number(VITE_SEED) + run;
      const random = randomSource(seed);
      const { layers, more } = anyFilm(random, { picture: cutOut(100), film });
      // These also turn a picture, which must not turn further.
      const isKept = ({ effect }: EffectSegment) => effect.preset !== 'float' && effect.preset !== 'shake';
      for (const layer of layers) layer.effects = layer.effects!.filter(isKept);
      const before = openProject(layers, more, installed);
      for (const { text } of before.layers) if (text) await loadTextFonts(text);
      const [width, height] = [2 * more.width, 2 * more.height];
      const frame = random.integer(more.durationInFrames);
      const pixels = async (project: Project, view?: View) => {
        const canvas = new OffscreenCanvas(width, height);
        const [png] = await renderFrames(project, [frame], { view, canvas });
        const context = new OffscreenCanvas(width, height).getContext('2d')!;
        context.drawImage(await createImageBitmap(png!), 0, 0);
        return context.getImageData(0, 0, width, height);
      };
      // The small film is drawn first, magnified twice by the view, so even a step of `enlarge`
      // that changed the project in place could not alter what is wanted. The larger project is
      // then drawn without a view, onto a canvas of the same size.
      const wanted = await pixels(before, { scale: 2, x: 0, y: 0 });
      const difference = differentInside(wanted, await pixels(enlarge[name]!(before, { width, height })));
      if (difference > SOFT) found.push(`seed ${seed}, frame ${frame}: ${difference}`);
    }
    expect(found).toEqual([]);
  },
  600_000,
);
