/** Offscreen pictures that passes draw into, kept between frames so that nothing is allocated while playing. */
import type { Device } from './device.ts';

export interface Target {
  texture: WebGLTexture;
  framebuffer: WebGLFramebuffer;
  width: number;
  height: number;
  /** An antialiased target is drawn here; `resolve` brings the picture into `texture`. */
  multisampled?: {
    framebuffer: WebGLFramebuffer;
    buffer: WebGLRenderbuffer;
    width: number;
    height: number;
  };
}

/** Passes that may run at the same time have pools of their own, so that none overwrites what another reads. */
export type TargetPool = 'picture' | 'blur' | 'grade' | 'backdrop' | 'contour' | 'shafts';

export interface Targets {
  /** A slot's one target, reallocated when it is asked for at another size. */
  pooled(pool: TargetPool, slot: number, width: number, height: number): Target;
  /** A target of its own for every size of a slot, freed once a frame doesn't use it. */
  sized(slot: string, width: number, height: number): Target;
  /** The same with antialiasing. */
  multisampled(slot: string, width: number, height: number): Target;
  /** Makes a target current and empty, for passes that replace what is there. */
  begin(target: Target): void;
  /** Makes a target, or the canvas, current as it is. */
  bind(target: Target | null, width: number, height: number): void;
  resolve(target: Target): void;
  /** Ends a frame: frees the sized targets that it didn't use. */
  sweep(): void;
  dispose(): void;
}

export function createTargets(device: Device): Targets {
  const { gl, samples } = device;
  const pools = new Map<string, Target>();
  const sized = new Map<string, Target>();
  const used = new Set<string>();
  let completenessChecked = false;

  function find(among: Map<string, Target>, key: string, filter: 'linear' | 'trilinear' = 'linear'): Target {
    const known = among.get(key);
    if (known) return known;
    const texture = device.createTexture(filter);
    const target = { texture, framebuffer: gl.createFramebuffer(), width: 0, height: 0 };
    among.set(key, target);
    return target;
  }

  function allocate(target: Target, width: number, height: number): Target {
    if (target.width === width && target.height === height) return target;
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, target.texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.framebuffer);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, target.texture, 0);
    target.width = width;
    target.height = height;
    return target;
  }

  function multisample(target: Target): void {
    const { width, height } = target;
    if (samples <= 1 || (target.multisampled?.width === width && target.multisampled.height === height))
      return;
    target.multisampled ??= {
      framebuffer: gl.createFramebuffer(),
      buffer: gl.createRenderbuffer(),
      width,
      height,
    };
    const { framebuffer, buffer } = Object.assign(target.multisampled, { width, height });
    gl.bindRenderbuffer(gl.RENDERBUFFER, buffer);
    gl.renderbufferStorageMultisample(gl.RENDERBUFFER, samples, gl.RGBA8, width, height);
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.RENDERBUFFER, buffer);
    if (completenessChecked) return;
    // The answer waits for the GPU, and every such buffer has the same format: the first one speaks for all.
    completenessChecked = true;
    if (gl.checkFramebufferStatus(gl.FRAMEBUFFER) !== gl.FRAMEBUFFER_COMPLETE && !gl.isContextLost())
      throw new Error('Multisampled framebuffer is incomplete');
  }

  function free(target: Target): void {
    gl.deleteTexture(target.texture);
    gl.deleteFramebuffer(target.framebuffer);
    if (!target.multisampled) return;
    gl.deleteFramebuffer(target.multisampled.framebuffer);
    gl.deleteRenderbuffer(target.multisampled.buffer);
  }

  const targets: Targets = {
    pooled(pool, slot, width, height) {
      const target = find(pools, `${pool} ${slot}`, pool === 'grade' ? 'trilinear' : 'linear');
      return allocate(target, width, height);
    },
    sized(slot, width, height) {
      const key = `${slot} ${width} ${height}`;
      used.add(key);
      return allocate(find(sized, key), width, height);
    },
    multisampled(slot, width, height) {
      const target = targets.sized(slot, width, height);
      multisample(target);
      return target;
    },
    begin(target) {
      targets.bind(target, target.width, target.height);
      device.blending('replace');
      gl.clearColor(0, 0, 0, 0);
      gl.clear(gl.COLOR_BUFFER_BIT);
    },
    bind(target, width, height) {
      const framebuffer = target && (target.multisampled?.framebuffer ?? target.framebuffer);
      gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
      gl.viewport(0, 0, width, height);
    },
    resolve(target) {
      if (!target.multisampled) return;
      const { width, height } = target;
      gl.bindFramebuffer(gl.READ_FRAMEBUFFER, target.multisampled.framebuffer);
      gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, target.framebuffer);
      gl.blitFramebuffer(0, 0, width, height, 0, 0, width, height, gl.COLOR_BUFFER_BIT, gl.NEAREST);
    },
    sweep() {
      for (const [key, target] of sized) {
        if (used.has(key)) continue;
        free(target);
        sized.delete(key);
      }
      used.clear();
    },
    dispose() {
      for (const target of [...pools.values(), ...sized.values()]) free(target);
      pools.clear();
      sized.clear();
    },
  };
  return targets;
}
