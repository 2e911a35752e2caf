/**
 * An eye on the stage and an ear before the speakers, put into the editor's page before it starts. They know nothing of
 * how the editor keeps time: the film's pictures and sounds tell where they belong.
 */

/** Times are milliseconds of the page's clock. */
export interface Recording {
  /** Each picture of the stage as it reaches the screen: its playhead, and the number that the film shows. */
  pictures: { at: number; drawnAt: number; playhead: number; shown: number }[];
  /** Each beep as it leaves the speakers, with its pitch. */
  beeps: { at: number; side: number; hertz: number }[];
  /** Each break in the steady tone, of which every beep makes some. */
  breaks: { at: number; side: number }[];
  /** Each gap in the sound of a side that was heard before. */
  gaps: { at: number; side: number; seconds: number }[];
  seeks: number;
}

export interface Probe {
  begin(): void;
  end(): Recording;
}

export interface ProbeSettings {
  /** How many black or white bars the film has; the left one counts 1. */
  bars: number;
  toneHertz: number;
  /** Seconds by which the speakers are later than this machine's own, and say so. */
  later: number;
}

/** Runs in the page, and so can use nothing outside itself. */
export function installProbe({ bars, toneHertz, later }: ProbeSettings): void {
  const MOST_PICTURES = 8000;
  const recording: Recording = { pictures: [], beeps: [], breaks: [], gaps: [], seeks: 0 };
  let stage:
    | { gl: WebGL2RenderingContext; rows: WebGLBuffer; x: number; y: number; width: number }
    | undefined;
  let isDrawn = false;

  const { drawArrays } = WebGL2RenderingContext.prototype;
  WebGL2RenderingContext.prototype.drawArrays = function (...args) {
    drawArrays.apply(this, args);
    if (this !== stage?.gl || isDrawn) return;
    isDrawn = true;
    queueMicrotask(look);
  };

  /** One row of each picture stays on the GPU until the end: reading it now would make the page wait. */
  function look(): void {
    isDrawn = false;
    const { pictures } = recording;
    if (!stage || pictures.length === MOST_PICTURES) return;
    const { gl, rows, x, y, width } = stage;
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, rows);
    gl.readPixels(x, y, width, 1, gl.RGBA, gl.UNSIGNED_BYTE, pictures.length * width * 4);
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
    const playhead = Number(document.querySelector<HTMLInputElement>('#frameNumber')!.value);
    const drawnAt = performance.now();
    const picture = { at: drawnAt, drawnAt, playhead, shown: 0 };
    pictures.push(picture);
    // What was drawn is seen no sooner than the display's next frame.
    requestAnimationFrame((at) => {
      picture.at = Math.max(picture.at, at);
    });
  }

  const EAR = `registerProcessor('ear', class extends AudioWorkletProcessor {
    sides = [0, 1].map(() => ({ last: 0, before: 0, beepAt: -1, crossings: 0, brokenAt: -1, heardAt: -1 }));
    process([input]) {
      const turn = 2 * Math.cos((2 * Math.PI * ${toneHertz}) / sampleRate);
      input.forEach((samples, side) => samples.forEach((sample, index) => {
        const heard = this.sides[side];
        const time = currentTime + index / sampleRate;
        if (Math.abs(sample) > 0.25 && time - heard.beepAt > 0.1) Object.assign(heard, { beepAt: time, crossings: 0 });
        if (heard.crossings >= 0 && time - heard.beepAt >= 0.01) {
          if (heard.beepAt >= 0) this.port.postMessage({ time: heard.beepAt, side, hertz: heard.crossings * 50 });
          heard.crossings = -1;
        } else if (heard.crossings >= 0 && sample > 0 !== heard.last > 0) heard.crossings++;
        if (Math.abs(sample - turn * heard.last + heard.before) > 0.01 && time - heard.brokenAt > 0.03) {
          heard.brokenAt = time;
          this.port.postMessage({ time, side });
        }
        if (Math.abs(sample) > 0.01) {
          const seconds = time - heard.heardAt;
          if (heard.heardAt >= 0 && seconds > 0.003) this.port.postMessage({ time, side, seconds });
          heard.heardAt = time;
        }
        heard.before = heard.last;
        heard.last = sample;
      }));
      return true;
    }
  })`;

  window.AudioContext = class extends AudioContext {
    constructor(options?: AudioContextOptions) {
      super(options);
      const outlet = this.createGain();
      outlet.connect(this.destination);
      Object.defineProperty(this, 'destination', { value: outlet });
      const address = URL.createObjectURL(new Blob([EAR], { type: 'text/javascript' }));
      void this.audioWorklet.addModule(address).then(() => {
        const ear = new AudioWorkletNode(this, 'ear', { numberOfOutputs: 0 });
        outlet.connect(ear);
        ear.port.onmessage = ({ data: { time, side, hertz, seconds } }) => {
          const { contextTime = 0, performanceTime = 0 } = this.getOutputTimestamp();
          // A context that has only just begun doesn't know its delay yet.
          if (contextTime < 0.3) return;
          const at = performanceTime + (time - contextTime + later) * 1000;
          if (seconds !== undefined) recording.gaps.push({ at, side, seconds });
          else if (hertz === undefined) recording.breaks.push({ at, side });
          else recording.beeps.push({ at, side, hertz });
        };
      });
    }

    override get outputLatency() {
      return super.outputLatency + later;
    }
  };

  const probe: Probe = {
    begin() {
      const canvas = document.querySelector<HTMLCanvasElement>('.gl-preview')!;
      const whole = canvas.getBoundingClientRect();
      const film = document.querySelector('.canvas-frame')!.getBoundingClientRect();
      const gl = canvas.getContext('webgl2')!;
      const [x, y, width] = [film.x - whole.x, whole.bottom - film.y - film.height / 2, film.width];
      stage = { gl, rows: gl.createBuffer(), x: Math.round(x), y: Math.round(y), width: Math.round(width) };
      gl.bindBuffer(gl.PIXEL_PACK_BUFFER, stage.rows);
      gl.bufferData(gl.PIXEL_PACK_BUFFER, MOST_PICTURES * stage.width * 4, gl.STATIC_COPY);
      gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
      document.addEventListener('seeking', () => recording.seeks++, true);
    },
    end() {
      const { gl, rows, width } = stage!;
      const film = document.querySelector('.canvas-frame')!.getBoundingClientRect();
      if (Math.round(film.width) !== width) throw new Error('The stage changed its size meanwhile.');
      stage = undefined;
      const pixels = new Uint8Array(recording.pictures.length * width * 4);
      gl.bindBuffer(gl.PIXEL_PACK_BUFFER, rows);
      gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, pixels);
      recording.pictures.forEach((picture, row) => {
        for (let bar = 0; bar < bars; bar++) {
          const x = Math.floor(((bar + 0.5) * width) / bars);
          if (pixels[(row * width + x) * 4]! > 128) picture.shown += 2 ** bar;
        }
      });
      return recording;
    },
  };
  Object.assign(window, { probe });
}
