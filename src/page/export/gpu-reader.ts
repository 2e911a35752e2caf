/** Reads what the GPU draws without holding up the page, which has decoders and a person to serve meanwhile. */

export interface PendingRead {
  /** Settles when `into` won't block the page. */
  drawn(): Promise<void>;
  /** Hands over what was read. To be called once. A GPU that was lost leaves the target as it is. */
  into(target: Uint8Array): void;
  /** In place of `into`. */
  discard(): void;
}

export interface GpuReader {
  /** The GPU forgot everything; another reader has to take its place. */
  readonly isLost: boolean;
  /** `read` calls `readPixels` with offsets. The GPU works on while the page prepares the next picture. */
  begin(read: () => void): PendingRead;
  dispose(): void;
}

/** For pictures of so many bytes. */
export function createGpuReader(gl: WebGL2RenderingContext, bytes: number): GpuReader {
  let isLost = false;
  const onLost = () => {
    isLost = true;
  };
  const isGone = () => isLost || gl.isContextLost();
  gl.canvas.addEventListener('webglcontextlost', onLost);
  const free: WebGLBuffer[] = [];

  function buffer(): WebGLBuffer {
    const known = free.pop();
    if (known) return known;
    const made = gl.createBuffer();
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, made);
    // Of a STREAM_READ buffer the browser makes a copy at each fence, which it never reads.
    gl.bufferData(gl.PIXEL_PACK_BUFFER, bytes, gl.STREAM_COPY);
    return made;
  }

  return {
    get isLost() {
      return isGone();
    },
    begin(read) {
      const target = buffer();
      gl.bindBuffer(gl.PIXEL_PACK_BUFFER, target);
      read();
      gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
      const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
      gl.flush();
      const isUnderway = () => !isGone() && gl.getSyncParameter(fence!, gl.SYNC_STATUS) === gl.UNSIGNALED;
      function release(): void {
        if (!isGone()) gl.deleteSync(fence);
        free.push(target);
      }
      return {
        async drawn() {
          // The timers of a hidden page run once a second: it is better off blocked.
          while (!document.hidden && isUnderway()) await new Promise((resolve) => setTimeout(resolve, 1));
        },
        into(bytes) {
          gl.bindBuffer(gl.PIXEL_PACK_BUFFER, target);
          gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, bytes);
          gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
          release();
        },
        discard: release,
      };
    },
    dispose() {
      gl.canvas.removeEventListener('webglcontextlost', onLost);
      for (const kept of free) gl.deleteBuffer(kept);
    },
  };
}
