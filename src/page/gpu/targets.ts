/**
 * The pictures that a frame is made of, and the canvas. All draws of a frame are collected before the GPU gets any.
 * A picture whose draws equal those of the last frame, bit for bit, has the same pixels: the GPU draws it once and
 * keeps it as long as frames show it. The same holds for the canvas.
 */

import { clamp } from '#core/base/checks.ts';
import type { Rect, Size } from '#core/records/project.ts';
import type { Device, Draw } from './device.ts';
import type { Texture } from './program.ts';

/** The canvas's colour before anything is drawn. It is premultiplied. */
export type Background = readonly [red: number, green: number, blue: number, alpha: number];

/** A picture that a frame draws for itself. It can be drawn into until a draw shows it. */
export interface Target extends Texture, Size {}

export interface TargetOptions {
  /** Draws with the samples that the device has. */
  antialiased?: boolean;
  /** For a picture that may be shown much smaller. */
  mipmapped?: boolean;
}

export interface Targets {
  /** What is there already, for a draw that mixes. */
  readonly backdrop: Texture;
  /** Begins a frame with an empty canvas. */
  begin(size: Size, background: Background): void;
  /** A new, empty picture. */
  create(width: number, height: number, options?: TargetOptions): Target;
  /** Draws onto a picture, or onto the canvas. */
  draw(target: Target | null, draw: Draw): void;
  /** Lets everything that `run` draws onto a picture or the canvas change only the pixels of a box of it. */
  confine(target: Target | null, box: Rect, run: () => void): void;
  /** Whether an earlier frame had the same picture. It can't be drawn into any more, and costs nothing while no draw shows it. */
  isRepeated(target: Target): boolean;
  /** Lets the GPU draw the frame. With `onlyChanges` a canvas that shows it already is left alone, which gives false. */
  finish(onlyChanges: boolean): boolean;
  dispose(): void;
}

/** Bytes of pictures that are kept from frame to frame. */
const KEPT_BYTES = 256 * 2 ** 20;

interface PlannedDraw extends Draw {
  /** Of each texture when the draw was planned. */
  contents: number[];
}

interface Planned extends Target {
  options: TargetOptions;
  draws: PlannedDraw[];
  /** The first picture that was drawn in the same way: the one to show. Null until a draw shows this one. */
  twin: Planned | null;
  /** The last frame that planned it. */
  frame: number;
  /** More than one frame planned it. */
  isRepeated: boolean;
  surface: Surface | null;
  /** The last frame that needs its pixels, and how many of that frame's draws still have to show it. */
  neededIn: number;
  uses: number;
  isKept: boolean;
}

/** A texture with what draws into it. */
interface Surface {
  texture: Texture;
  framebuffer: WebGLFramebuffer;
}

/** Draws with several samples a pixel; a surface gets their mean. */
interface SampleBuffer {
  framebuffer: WebGLFramebuffer;
  renderbuffer: WebGLRenderbuffer;
}

/** Things of the GPU that wait for their next use, by size. */
class Spare<Thing> {
  readonly #shelves = new Map<string, { things: Thing[]; untouched: number }>();

  take(key: string, make: () => Thing): Thing {
    const shelf = this.#shelves.get(key);
    const thing = shelf?.things.pop();
    if (shelf) shelf.untouched = Math.min(shelf.untouched, shelf.things.length);
    return thing ?? make();
  }

  give(key: string, thing: Thing): void {
    const shelf = this.#shelves.get(key);
    if (shelf) shelf.things.push(thing);
    else this.#shelves.set(key, { things: [thing], untouched: 0 });
  }

  /** Ends a frame, and frees what all of it didn't touch. */
  sweep(free: (thing: Thing) => void): void {
    for (const [key, shelf] of this.#shelves) {
      shelf.things.splice(0, shelf.untouched).forEach(free);
      shelf.untouched = shelf.things.length;
      if (!shelf.things.length) this.#shelves.delete(key);
    }
  }
}

const bitsOf = (numbers: Float32Array) => new Uint32Array(numbers.buffer, numbers.byteOffset, numbers.length);

function mixedHash(hash: number, values: ArrayLike<number>): number {
  let mixed = hash;
  for (let index = 0; index < values.length; index++) {
    mixed = Math.imul(mixed ^ values[index]!, 0x9e3779b1);
    mixed ^= mixed >>> 15;
  }
  return mixed;
}

/** Equal for pictures that are drawn in the same way. */
function hashOf({ draws }: Planned): number {
  let hash = 0;
  for (const { contents, given, vertices, scissor } of draws) {
    hash = mixedHash(mixedHash(hash, contents), bitsOf(given.numbers));
    if (scissor) hash = mixedHash(hash, scissor);
    if (vertices) hash = mixedHash(hash, bitsOf(vertices));
  }
  return hash;
}

function sameValues(a: ArrayLike<number>, b: ArrayLike<number>): boolean {
  if (a.length !== b.length) return false;
  for (let index = 0; index < a.length; index++) if (a[index] !== b[index]) return false;
  return true;
}

function sameNumbers(a: Float32Array | undefined, b: Float32Array | undefined): boolean {
  return a === b || (a !== undefined && b !== undefined && sameValues(bitsOf(a), bitsOf(b)));
}

function sameDraw(a: PlannedDraw, b: PlannedDraw): boolean {
  return (
    a.program === b.program &&
    a.blending === b.blending &&
    sameValues(a.contents, b.contents) &&
    sameValues(a.scissor ?? [], b.scissor ?? []) &&
    sameNumbers(a.given.numbers, b.given.numbers) &&
    sameNumbers(a.vertices, b.vertices)
  );
}

function samePicture(a: Planned, b: Planned): boolean {
  return (
    a.width === b.width &&
    a.height === b.height &&
    a.options.antialiased === b.options.antialiased &&
    a.options.mipmapped === b.options.mipmapped &&
    a.draws.length === b.draws.length &&
    a.draws.every((draw, index) => sameDraw(draw, b.draws[index]!))
  );
}

const isPlanned = (texture: Texture): texture is Planned => 'draws' in texture;

/** The pictures that a draw shows, each as often as it does. */
const plannedIn = ({ given }: PlannedDraw) => given.textures.filter(isPlanned);

const sizeKey = ({ width, height }: Size) => `${width} ${height}`;
const bytesOf = ({ width, height, options }: Planned) => width * height * (options.mipmapped ? 16 / 3 : 4);

export function createTargets(device: Device): Targets {
  const { gl, samples } = device;
  const surfaces = new Spare<Surface>();
  const mipmappedSurfaces = new Spare<Surface>();
  const buffers = new Spare<SampleBuffer>();
  const spareSurfaces = ({ mipmapped }: TargetOptions) => (mipmapped ? mipmappedSurfaces : surfaces);
  /** The pictures of this frame and the last, by their hash. */
  let pictures = new Map<number, Planned[]>();
  const kept = new Set<Planned>();
  let keptBytes = 0;
  let frame = 0;
  let canvas = plan(0, 0, {});
  let background: Background = [0, 0, 0, 0];
  /** What the canvas shows. */
  let shown: { canvas: Planned; background: Background } | null = null;
  const backdrop: Texture = { handle: null, content: 0 };
  let confined: { target: Planned; scissor: NonNullable<Draw['scissor']> } | null = null;
  let completenessChecked = false;

  function plan(width: number, height: number, options: TargetOptions): Planned {
    return {
      ...{ width, height, options, handle: null, content: 0, draws: [], twin: null },
      ...{ frame, isRepeated: false, surface: null, neededIn: 0, uses: 0, isKept: false },
    };
  }

  /** The picture that stands for all that are drawn like this one. */
  function settled(target: Planned): Planned {
    if (target.twin) return target.twin;
    const hash = hashOf(target);
    const similar = pictures.get(hash) ?? [];
    const known = similar.find((other) => samePicture(other, target));
    if (known) {
      known.isRepeated ||= known.frame !== frame;
      known.frame = frame;
    } else {
      target.content = device.newContent();
      pictures.set(hash, [...similar, target]);
    }
    target.twin = known ?? target;
    return target.twin;
  }

  function createSurface({ width, height }: Size, filter: 'linear' | 'trilinear'): Surface {
    const texture = device.createTexture(filter);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
    const framebuffer = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture.handle, 0);
    return { texture, framebuffer };
  }

  function createBuffer({ width, height }: Size): SampleBuffer {
    const buffer = { framebuffer: gl.createFramebuffer(), renderbuffer: gl.createRenderbuffer() };
    gl.bindRenderbuffer(gl.RENDERBUFFER, buffer.renderbuffer);
    gl.renderbufferStorageMultisample(gl.RENDERBUFFER, samples, gl.RGBA8, width, height);
    gl.bindFramebuffer(gl.FRAMEBUFFER, buffer.framebuffer);
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.RENDERBUFFER, buffer.renderbuffer);
    if (completenessChecked) return buffer;
    // The answer waits for the GPU, and every such buffer has the same format: the first one speaks for all.
    completenessChecked = true;
    if (gl.checkFramebufferStatus(gl.FRAMEBUFFER) !== gl.FRAMEBUFFER_COMPLETE && !gl.isContextLost())
      throw new Error('Multisampled framebuffer is incomplete');
    return buffer;
  }

  function freeSurface({ texture, framebuffer }: Surface): void {
    gl.deleteTexture(texture.handle);
    gl.deleteFramebuffer(framebuffer);
  }

  function freeBuffer({ framebuffer, renderbuffer }: SampleBuffer): void {
    gl.deleteFramebuffer(framebuffer);
    gl.deleteRenderbuffer(renderbuffer);
  }

  function release(target: Planned): void {
    if (target.surface) spareSurfaces(target.options).give(sizeKey(target), target.surface);
    target.surface = null;
    target.handle = null;
  }

  /**
   * Counts who needs which pictures, from the canvas down to what is there already. What repeats is kept; what went
   * into a kept picture needn't be.
   */
  function need({ draws }: Planned, isKeeping: boolean): void {
    for (const target of draws.flatMap(plannedIn)) {
      const isFirst = target.neededIn !== frame;
      target.uses = isFirst ? 1 : target.uses + 1;
      target.neededIn = frame;
      if (target.surface) continue;
      const bytes = bytesOf(target);
      if (!target.isKept && isKeeping && target.isRepeated && keptBytes + bytes <= KEPT_BYTES) {
        target.isKept = true;
        kept.add(target);
        keptBytes += bytes;
      }
      if (isFirst) need(target, isKeeping && !target.isKept);
    }
  }

  /** Copies what a framebuffer shows. */
  function copy(from: WebGLFramebuffer | null, to: WebGLFramebuffer, { width, height }: Size): void {
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, from);
    gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, to);
    gl.blitFramebuffer(0, 0, width, height, 0, 0, width, height, gl.COLOR_BUFFER_BIT, gl.NEAREST);
  }

  /** Runs the draws of a picture; `resolved` takes what several samples a pixel show so far. */
  function run(target: Planned, framebuffer: WebGLFramebuffer | null, resolved: Surface | null): void {
    const bind = () => {
      gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
      gl.viewport(0, 0, target.width, target.height);
    };
    bind();
    gl.clearColor(...(target === canvas ? background : ([0, 0, 0, 0] as const)));
    gl.clear(gl.COLOR_BUFFER_BIT);
    for (const draw of target.draws) {
      const sources = plannedIn(draw);
      for (const source of sources) if (!source.surface) paint(source);
      let behind: Surface | null = null;
      if (draw.blending === 'mix') {
        behind = resolved ?? surfaces.take(sizeKey(target), () => createSurface(target, 'linear'));
        copy(framebuffer, behind.framebuffer, target);
        backdrop.handle = behind.texture.handle;
      }
      bind();
      if (draw.given.textures.some(({ content }, index) => content !== draw.contents[index])) {
        throw new Error('A picture changed between the plan and its draw');
      }
      device.draw(draw);
      if (behind && behind !== resolved) surfaces.give(sizeKey(target), behind);
      for (const source of sources) {
        source.uses -= 1;
        if (!source.uses && !source.isKept) release(source);
      }
    }
  }

  function paint(target: Planned): void {
    const filter = target.options.mipmapped ? 'trilinear' : 'linear';
    const surface = spareSurfaces(target.options).take(sizeKey(target), () => createSurface(target, filter));
    if (target.options.antialiased && samples > 1) {
      const buffer = buffers.take(sizeKey(target), () => createBuffer(target));
      run(target, buffer.framebuffer, surface);
      copy(buffer.framebuffer, surface.framebuffer, target);
      // Without this some drivers empty the copy too when the next picture clears the buffer.
      gl.invalidateFramebuffer(gl.READ_FRAMEBUFFER, [gl.COLOR_ATTACHMENT0]);
      buffers.give(sizeKey(target), buffer);
    } else {
      run(target, surface.framebuffer, null);
    }
    if (target.options.mipmapped) {
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, surface.texture.handle);
      gl.generateMipmap(gl.TEXTURE_2D);
    }
    target.surface = surface;
    target.handle = surface.texture.handle;
  }

  /** Forgets what neither this frame nor its pictures need. */
  function sweep(): void {
    for (const target of kept) {
      if (target.neededIn === frame) continue;
      release(target);
      target.isKept = false;
      kept.delete(target);
      keptBytes -= bytesOf(target);
    }
    const current = new Map<number, Planned[]>();
    for (const [hash, similar] of pictures) {
      const planned = similar.filter((target) => target.frame === frame);
      if (planned.length) current.set(hash, planned);
    }
    pictures = current;
    sweepSpare();
  }

  function sweepSpare(): void {
    surfaces.sweep(freeSurface);
    mipmappedSurfaces.sweep(freeSurface);
    buffers.sweep(freeBuffer);
  }

  return {
    backdrop,
    begin({ width, height }, color) {
      frame += 1;
      canvas = plan(width, height, {});
      background = color;
    },
    create: (width, height, options = {}) => plan(width, height, options),
    draw(target, draw) {
      const onto = (target as Planned | null) ?? canvas;
      if (onto.twin) throw new Error('A picture that is shown already cannot change');
      const textures = draw.given.textures.map((texture) =>
        isPlanned(texture) ? settled(texture) : texture,
      );
      const contents = textures.map(({ content }) => content);
      const limits = confined?.target === onto && { scissor: confined.scissor };
      onto.draws.push({ ...draw, ...limits, given: { ...draw.given, textures }, contents });
    },
    confine(target, box, run) {
      const onto = (target as Planned | null) ?? canvas;
      const within = (at: number, length: number) => Math.round(clamp(at, 0, length));
      const [left, right] = [within(box.x, onto.width), within(box.x + box.width, onto.width)];
      const [top, bottom] = [within(box.y, onto.height), within(box.y + box.height, onto.height)];
      // Only the canvas is upside down.
      const low = target ? top : onto.height - bottom;
      const outer = confined;
      confined = { target: onto, scissor: [left, low, right - left, bottom - top] };
      try {
        run();
      } finally {
        confined = outer;
      }
    },
    isRepeated: (target) => settled(target as Planned).isRepeated,
    finish(onlyChanges) {
      if (onlyChanges && shown && sameValues(shown.background, background)) {
        if (samePicture(shown.canvas, canvas)) return false;
      }
      shown = null;
      need(canvas, true);
      run(canvas, null, null);
      sweep();
      shown = { canvas, background };
      return true;
    },
    dispose() {
      for (const target of kept) release(target);
      kept.clear();
      // After the first of these all that is left counts as untouched.
      sweepSpare();
      sweepSpare();
    },
  };
}
