/** Counts how long operations take and how smoothly playback and drags run. In memory only. */

const round = (value: number, digits: number) => Number(value.toFixed(digits));
/** The value below which a share of the sorted values lies. */
const quantile = (sorted: readonly number[], share: number) =>
  sorted[Math.min(sorted.length - 1, Math.floor(share * sorted.length))] ?? 0;
/**
 * Sorts a copy: the samples must stay in order of arrival, since the oldest is dropped from the
 * front.
 */
const ascending = (values: readonly number[]) => [...values].sort((a, b) => a - b);
/**
 * An empty list gives NaN (0 / 0), so the playback summary checks for ticks before it asks for a
 * mean.
 */
const mean = (values: readonly number[]) => values.reduce((total, value) => total + value, 0) / values.length;

/**
 * The calls count every accepted time since creation, while the other figures cover only the
 * samples still kept.
 */
export interface OperationReport {
  calls: number;
  samples: number;
  averageMs: number;
  p95Ms: number;
  maxMs: number;
}

export interface OperationPerformance {
  record(name: string, milliseconds: number): void;
  report(): Record<string, OperationReport>;
}

/** Keeps the last `limit` times of each operation. */
export function createOperationPerformance({ limit = 120 } = {}): OperationPerformance {
  const operations = new Map<string, { calls: number; samples: number[] }>();
  return {
    record(name, milliseconds) {
      // A time that is negative or not finite leaves no trace: it isn't counted as a call and
      // creates no entry.
      if (!Number.isFinite(milliseconds) || milliseconds < 0) return;
      let entry = operations.get(name);
      if (!entry) {
        entry = { calls: 0, samples: [] };
        operations.set(name, entry);
      }
      entry.calls++;
      entry.samples.push(milliseconds);
      if (entry.samples.length > limit) entry.samples.shift();
    },
    report() {
      const entries = Array.from(operations, ([name, { calls, samples }]) => {
        const sorted = ascending(samples);
        const report: OperationReport = {
          calls,
          samples: samples.length,
          averageMs: round(mean(samples), 2),
          p95Ms: round(quantile(sorted, 0.95), 2),
          maxMs: round(sorted.at(-1) ?? 0, 2),
        };
        return [name, report] as const;
      });
      return Object.fromEntries(entries);
    },
  };
}

/**
 * The window is the time really measured, shorter than the limit soon after the start. The
 * nullable figures are null when there is nothing to take them from: the percentile needs two
 * ticks, the average one.
 */
export interface PlaybackSummary {
  windowMs: number;
  uiFps: number;
  previewRenderFps: number;
  p95UiFrameMs: number | null;
  averageDrawMs: number | null;
  renderedFrames: number;
}

export interface PreviewPerformance {
  /** One step of the playback clock, with the milliseconds that it took. */
  ui(now: number, cost: number, playing: boolean): void;
  render(now: number, frame: number, playing: boolean): void;
  report(now: number): {
    playing: boolean;
    current?: PlaybackSummary;
    lastPlayback: PlaybackSummary | null;
  };
}

/** Measures playback only, over its last `windowMs` milliseconds. */
export function createPreviewPerformance({ windowMs = 3000 } = {}): PreviewPerformance {
  let active = false;
  let since = 0;
  let ticks: { now: number; cost: number }[] = [];
  let renders: number[] = [];
  let lastFrame: number | null = null;
  let lastPlayback: PlaybackSummary | null = null;

  // Relies on times that arrive in ascending order. An entry exactly windowMs old stays, so 3000
  // ms with a step every 20 ms hold 151 ticks, not 150.
  function dropOld(now: number): void {
    while (ticks.length && now - ticks[0]!.now > windowMs) ticks.shift();
    while (renders.length && now - renders[0]! > windowMs) renders.shift();
  }

  function follow(now: number, playing: boolean): void {
    if (playing === active) return;
    // Must come before the lists are emptied: it freezes the figures of the playback that ends
    // now.
    if (active) lastPlayback = summary(now);
    active = playing;
    since = now;
    ticks = [];
    renders = [];
    lastFrame = null;
  }

  function summary(now: number): PlaybackSummary {
    dropOld(now);
    // At least 1 ms, so that a report at the very moment of the start doesn't divide by zero.
    const span = Math.max(1, Math.min(windowMs, now - since));
    // Counts the intervals between points in time: 151 ticks over 3000 ms are 150 intervals, thus
    // 50 a second. A single tick gives 0.
    const rate = (count: number) => round((Math.max(0, count - 1) * 1000) / span, 1);
    const gaps = ascending(ticks.slice(1).map((tick, index) => tick.now - ticks[index]!.now));
    return {
      windowMs: Math.round(span),
      uiFps: rate(ticks.length),
      previewRenderFps: rate(renders.length),
      p95UiFrameMs: gaps.length ? round(quantile(gaps, 0.95), 1) : null,
      averageDrawMs: ticks.length ? round(mean(ticks.map(({ cost }) => cost)), 2) : null,
      renderedFrames: renders.length,
    };
  }

  return {
    ui(now, cost, playing) {
      follow(now, playing);
      if (!active) return;
      ticks.push({ now, cost });
      dropOld(now);
    },
    render(now, frame, playing) {
      follow(now, playing);
      // Drawing the same picture again is no new frame. The reset to null in follow lets a new
      // playback count its first picture even if that was the last one of the playback before.
      if (!active || frame === lastFrame) return;
      lastFrame = frame;
      renders.push(now);
      dropOld(now);
    },
    report(now) {
      // Whether it plays is what ui or render said last; a report never switches the state itself.
      return active
        ? { playing: true, current: summary(now), lastPlayback }
        : { playing: false, lastPlayback };
    },
  };
}

export interface DragPerformance {
  readonly active: boolean;
  start(): void;
  stop(): void;
}

/**
 * Records the frame intervals and the length of a drag. They come from animation frames, because the platform sets
 * the rate of drag events.
 */
export function createDragPerformance({
  record,
  requestFrame,
  cancelFrame,
  now = () => performance.now(),
}: {
  record: (name: string, milliseconds: number) => void;
  requestFrame: (run: () => void) => number;
  cancelFrame: (id: number) => void;
  now?: () => number;
}): DragPerformance {
  let active = false;
  let started = 0;
  let previous: number | null = null;
  let frame = 0;

  function step(): void {
    // A frame that still arrives after the stop must neither record an interval nor ask for
    // another frame.
    if (!active) return;
    const time = now();
    // The first frame has none before it, so the wait between the start and that frame isn't
    // recorded.
    if (previous !== null) record('dragFrameInterval', time - previous);
    previous = time;
    frame = requestFrame(step);
  }

  return {
    get active() {
      return active;
    },
    start() {
      if (active) return;
      active = true;
      started = now();
      // Otherwise the pause since the previous drag would count as a frame interval.
      previous = null;
      frame = requestFrame(step);
    },
    stop() {
      if (!active) return;
      active = false;
      cancelFrame(frame);
      record('dragSession', now() - started);
    },
  };
}
