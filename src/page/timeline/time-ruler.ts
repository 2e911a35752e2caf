/** The marks of a time ruler: about ten labelled ones in view, with finer ones between them. */
import type { Layer } from '#core/records/project.ts';

export interface Tick {
  /** Seconds on the ruler's own clock. */
  t: number;
  /** It has a label. */
  major: boolean;
  /** Labels between whole seconds are frame numbers. */
  byFrame: boolean;
}

export interface GroupTick extends Tick {
  /** The place inside the group, from 0 to 1. */
  position: number;
  /** Seconds on the main timeline. */
  time: number;
  /** The mark at the group's end. */
  end?: true;
}

export interface TickWindow {
  from: number;
  to: number;
}

/** Steps below a second that read well as seconds, where they are whole frames. */
const ROUND_STEPS = [0.1, 0.25, 0.5];
const LONG_STEPS = [1, 2, 5, 10, 15, 30];
const FRAME_STEPS = [1, 2, 5, 10];
const MOST_LABELS = 10;
/** With so few frames in view each gets a mark of its own. */
const FRAMES_IN_VIEW = 150;
/** Without a window the marks of a whole clock are made: not one for each frame of a long one. */
const FRAMES_IN_ALL = 20_000;
/** A group's end gets a label when the group takes this part of the view. */
const LABELLED_END = 0.08;

const isWhole = (value: number, precision: number) => Math.abs(value - Math.round(value)) < precision;

/** The steps between labels that a frame rate offers, in rising order. */
function stepsOf(fps: number): number[] {
  const frames = FRAME_STEPS.map((count) => count / fps).filter((step) => step < 1);
  const round = ROUND_STEPS.filter((step) => isWhole(step * fps, 1e-6));
  const steps = [...frames, ...round, ...LONG_STEPS].sort((a, b) => a - b);
  return steps.filter((step, index) => !index || step - steps[index - 1]! > 1e-9);
}

function majorStep(visible: number, fps: number): number {
  return (
    stepsOf(fps).find((step) => visible / step <= MOST_LABELS) ??
    10 ** Math.ceil(Math.log10(visible / MOST_LABELS))
  );
}

/** How many parts the finer marks cut a labelled step into. */
function partsOf(step: number): number {
  if (step === 2) return 4;
  if (step === 15) return 3;
  return step === 30 ? 6 : 5;
}

/** The marks of a clock of `seconds`, of which `seconds / zoom` fill the view. */
export function timeTicks(
  seconds: number,
  zoom = 1,
  fps = 30,
  window: Partial<TickWindow> | null = null,
): Tick[] {
  const visible = seconds / zoom;
  const step = majorStep(visible, fps);
  const byFrame = step < 1 && !ROUND_STEPS.some((round) => Math.abs(step - round) < 1e-9);
  const everyFrame = visible * fps <= FRAMES_IN_VIEW && (window !== null || seconds * fps <= FRAMES_IN_ALL);
  const minor = everyFrame ? 1 / fps : step / partsOf(step);
  const from = Math.max(0, window?.from ?? 0);
  const last = Math.min(seconds, Math.min(seconds, window?.to ?? seconds) + minor) + 1e-9;
  const ticks: Tick[] = [];
  for (let index = Math.max(0, Math.floor(from / minor) - 1); index * minor <= last; index++) {
    const t = everyFrame ? index / fps : index * minor;
    ticks.push({ t, major: isWhole(t / step, 1e-6), byFrame });
  }
  return ticks;
}

/**
 * The marks of a group's own clock, each where the main ruler has that moment. `seconds`, `zoom` and `window` are the
 * main timeline's.
 */
export function groupTimeTicks(
  { timing, groupSpeed: speed = 1 }: Pick<Layer, 'timing' | 'groupSpeed'>,
  seconds: number,
  zoom = 1,
  fps = 30,
  window: TickWindow | null = null,
): GroupTick[] {
  const start = timing?.start ?? 0;
  const end = timing?.end ?? seconds;
  const duration = end - start;
  if (!(duration > 0 && seconds > 0 && speed > 0)) return [];
  const local = duration * speed;
  const own = window && {
    from: Math.max(0, (window.from - start) * speed),
    to: Math.min(local, (window.to - start) * speed),
  };
  const share = (duration * zoom) / seconds;
  const ticks = timeTicks(local, share, fps, own).map((tick): GroupTick => {
    const position = tick.t / local;
    const time = start + tick.t / speed;
    return Math.abs(position - 1) < 1e-8
      ? { ...tick, position, time, end: true }
      : { ...tick, position, time };
  });
  const showsEnd = !window || (end >= window.from && end <= window.to);
  if (showsEnd && !ticks.some((tick) => tick.end)) {
    ticks.push({
      t: local,
      major: share >= LABELLED_END,
      byFrame: isWhole(local * fps, 1e-6),
      position: 1,
      time: end,
      end: true,
    });
  }
  return ticks;
}
