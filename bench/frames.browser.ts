/** What a frame costs at 720p, how much of that is building its scene, and whether the GPU's memory stays level. */
import { normalizeProject } from '#core/document/project.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { Project } from '#core/records/project.ts';
import { createCompositor } from '#page/gpu/compositor.ts';

const STAGE = { width: 1280, height: 720 };
const FRAMES = 1000;

/** Moving pictures; with `looks`, some of them corrected, blurred, shadowed, masked or in a group. */
function movingProject(count: number, looks = false): Project {
  // Every clip moves and zooms, each in a direction of its own. With looks, clips 1, 6, 11 and so
  // on are also coloured, and 2, 9, 16 and so on blurred.
  const effects = (index: number) => [
    {
      id: `move-${index}`,
      start: 0,
      end: null,
      effect: { preset: 'move', moveAngle: index * 47, moveDistance: 200 },
    },
    { id: `zoom-${index}`, start: 0, end: null, effect: { preset: 'zoom', zoomFrom: 0.7, zoomTo: 1.3 } },
    ...(looks && index % 5 === 1
      ? [{ id: `color-${index}`, start: 0, end: null, effect: { preset: 'color', hue: 20 } }]
      : []),
    ...(looks && index % 7 === 2
      ? [{ id: `blur-${index}`, start: 0, end: null, effect: { preset: 'blur', blurFrom: 0, blurTo: 8 } }]
      : []),
  ];
  // The remainders scatter the clips over the stage without chance, so each run draws the same
  // pictures. Clip 7 is at x = 1211 % 900 − 450 = −139 and y = 679 % 500 − 250 = −71.
  const clips = Array.from({ length: count }, (_, index) => ({
    id: `clip-${index}`,
    src: 'data:image/png;base64,AAAA',
    dimensions: { width: 480, height: 270 },
    placement: {
      x: ((index * 173) % 900) - 450,
      y: ((index * 97) % 500) - 250,
      scale: 0.4,
      rotation: (index * 11) % 360,
    },
    effects: effects(index),
    ...(looks && index % 6 === 3 && { shadow: {} }),
    ...(looks && index % 9 === 4 && { mask: { shape: 'ellipse', x: 0, y: 0, width: 1, height: 1 } }),
    ...(looks && index % 10 === 7 && { groupId: 'group' }),
  }));
  // The effects of the group are chosen by the count. With the 10 and 20 used below it neither
  // gets a colour nor a blur, and just moves and zooms with its members.
  const group = {
    id: 'group',
    group: true,
    src: 'data:image/png;base64,AAAA',
    dimensions: STAGE,
    effects: effects(count),
  };
  return normalizeProject({
    ...STAGE,
    fps: 30,
    durationInFrames: FRAMES,
    layers: looks ? [...clips, group] : clips,
  } as never);
}

function pictureOf(index: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(480, 270);
  const context = canvas.getContext('2d')!;
  context.fillStyle = `hsl(${index * 37} 70% 60%)`;
  context.fillRect(0, 0, 480, 270);
  // Leaves a clear hole in the middle, so the picture is not opaque throughout.
  context.clearRect(200, 100, 80, 70);
  return canvas;
}

/** Counts the bytes of all textures and buffers that a context holds. */
function watchMemory(gl: WebGL2RenderingContext): () => number {
  const sizes = new Map<object, number>();
  // The calls that set a size name a target and not the object, so the last one bound has to be
  // remembered.
  const bound: { texture: object | null; buffer: object | null } = { texture: null, buffer: null };
  const wrap = <Name extends keyof WebGL2RenderingContext>(
    name: Name,
    after: (...values: never[]) => void,
  ) => {
    // The wrapper becomes a property of this one context and hides the method it inherits. The
    // real call comes first and keeps its result, and the bookkeeping sees the same arguments.
    const original = gl[name] as (...values: unknown[]) => unknown;
    Object.assign(gl, {
      [name]: (...values: unknown[]) => {
        const result = original.apply(gl, values);
        after(...(values as never[]));
        return result;
      },
    });
  };
  wrap('bindTexture', (_target: number, texture: object | null) => {
    bound.texture = texture;
  });
  wrap('bindRenderbuffer', (_target: number, buffer: object | null) => {
    bound.buffer = buffer;
  });
  wrap('texImage2D', (...values: unknown[]) => {
    // The long form of the call has width and height as its fourth and fifth arguments. The short
    // form, with six, takes them from the picture, and 480 by 270 is the size of those drawn here.
    const [width, height] = values.length > 6 ? (values.slice(3, 5) as number[]) : [480, 270];
    // Counted with four bytes a pixel, so 1280 by 720 makes 3,686,400. A texture that is filled
    // again replaces its entry and is not counted twice.
    if (bound.texture) sizes.set(bound.texture, width! * height! * 4);
  });
  wrap(
    'renderbufferStorageMultisample',
    (_target: number, samples: number, _format: number, w: number, h: number) => {
      // Each sample is stored, so four samples of 160 by 90 count as 230,400 bytes.
      if (bound.buffer) sizes.set(bound.buffer, samples * w * h * 4);
    },
  );
  wrap('deleteTexture', (texture: object) => sizes.delete(texture));
  wrap('deleteRenderbuffer', (buffer: object) => sizes.delete(buffer));
  return () => [...sizes.values()].reduce((sum, size) => sum + size, 0);
}

const compositor = createCompositor(new OffscreenCanvas(STAGE.width, STAGE.height));
/**
 * Wrapped before the first drawing, since only calls made from here on are counted.
 */
const memory = watchMemory(compositor.gl);
/**
 * Fifty pictures, enough for the largest project below. They are shared by all projects, because
 * clips of the same index have the same id.
 */
const sources = new Map(
  Array.from({ length: 50 }, (_, index) => [`clip-${index}`, { element: pictureOf(index) }]),
);

function draw(project: Project, frame: number, scale = 1): void {
  const scene = sceneFrame(project, frame);
  compositor.render(scene, sources, { view: { scale, x: 0, y: 0 } });
  compositor.forget(new Set(sceneLayers(scene).map(({ id }) => id)));
}

/** Reading one pixel waits for the GPU. */
const pixel = new Uint8Array(4);
const finish = () =>
  compositor.gl.readPixels(0, 0, 1, 1, compositor.gl.RGBA, compositor.gl.UNSIGNED_BYTE, pixel);

/** Milliseconds a frame, spread over the whole project. A browser's clock is too coarse for one scene alone. */
function perFrame(frames: number, work: (frame: number) => void): number {
  const start = performance.now();
  // Spreads the calls evenly over the project: 20 of them show the frames 0, 50, 100 and so on up
  // to 950.
  for (let index = 0; index < frames; index++) work(Math.floor((index / frames) * FRAMES));
  // Before the clock is read, or drawing that is still queued on the GPU would be missing from the
  // time.
  finish();
  return (performance.now() - start) / frames;
}

function report(name: string, project: Project): number {
  // Three frames go first and their time is dropped, so that work done just once is not counted in
  // the average.
  perFrame(3, (frame) => draw(project, frame));
  // Builds the scenes without drawing them. One takes so little time that many more calls are
  // needed than for drawing.
  const building = perFrame(500, (frame) => sceneFrame(project, frame));
  const drawing = perFrame(20, (frame) => draw(project, frame));
  const share = ((building / drawing) * 100).toFixed(1);
  console.log(`  ${name}: ${drawing.toFixed(1)} ms a frame, ${share} % of it for building the scene`);
  return drawing;
}

/**
 * The project of ten clips is reported as well, but the comparison leaves it out.
 */
const [one = 1, , fifty = 1] = [1, 10, 50].map((count) => report(`${count} clips`, movingProject(count)));
console.log(`  50 clips take ${(fifty / one).toFixed(1)} times as long as 1`);
report('10 clips with looks', movingProject(10, true));

// Small frames take the same road and are over sooner where no GPU helps.
const SMALL = 1 / 8;
// A canvas of 160 by 90, and the view in the loop below is scaled by the same eighth, so the whole
// stage still fits.
compositor.canvas.width = STAGE.width * SMALL;
compositor.canvas.height = STAGE.height * SMALL;
const project = movingProject(20, true);
const megabytes = () => `${(memory() / 2 ** 20).toFixed(1)} MiB`;
const levels: string[] = [];
// Goes through every frame of the project once and notes the memory after frames 199, 399, 599,
// 799 and 999. Five equal values mean that it stays level.
for (let frame = 0; frame < FRAMES; frame++) {
  draw(project, frame, SMALL);
  if (frame % 200 === 199) levels.push(megabytes());
}
console.log(`  GPU memory every 200 frames: ${levels.join(', ')}`);
// Comes before the last reading, which shows what has not been given back.
compositor.dispose();
console.log(`  after disposal: ${megabytes()}`);
