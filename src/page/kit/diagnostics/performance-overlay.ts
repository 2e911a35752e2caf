/** The page's performance counters, and their live display for `?profile`. */
import { t } from '#core/language/i18n.ts';
import { qs, windowOf } from '../elements.ts';
import {
  createDragPerformance,
  createOperationPerformance,
  createPreviewPerformance,
} from './preview-performance.ts';

/**
 * Looked up at each call, because the timeline may stand in another window than this module's.
 * Without a timeline card the module's own window serves.
 */
const timelineWindow = () => {
  const timeline = qs('.timeline-card');
  return timeline ? windowOf(timeline) : window;
};

export const operationPerformance = createOperationPerformance();
export const previewPerformance = createPreviewPerformance();
export const dragPerformance = createDragPerformance({
  record: operationPerformance.record,
  requestFrame: (run) => timelineWindow().requestAnimationFrame(run),
  cancelFrame: (id) => timelineWindow().cancelAnimationFrame(id),
});

/** Called on every animation frame with its time, the cost of the clock's step, and whether playback runs. */
export type PerformanceOverlay = (now: number, cost: number, playing: boolean) => void;

/** The live overlay, or null when the address doesn't ask for it. */
export function createPerformanceOverlay(address: string = location.search): PerformanceOverlay | null {
  // The bare parameter is enough; its value isn't read.
  if (!new URLSearchParams(address).has('profile')) return null;
  const output = document.createElement('output');
  output.id = 'performanceStats';
  document.body.append(output);
  let previous = 0;
  let reported = 0;
  let samples: { interval: number; cost: number }[] = [];

  const show = (text: string) => {
    if (output.textContent !== text) output.textContent = text;
  };

  return (now, cost, playing) => {
    // Forgetting the previous time keeps the pause itself from counting as one long frame when
    // playback resumes.
    if (!playing) {
      previous = 0;
      samples = [];
      show(t('일시정지'));
      return;
    }
    // Gaps of a second or more are dropped, as they would swamp the averages. The newest 180
    // samples stay, about 3 seconds at 60 frames per second.
    if (previous && now - previous < 1000)
      samples = [...samples, { interval: now - previous, cost }].slice(-180);
    previous = now;
    // Reports come more than a second apart and need at least 11 samples.
    if (now - reported <= 1000 || samples.length <= 10) return;
    reported = now;
    // `map` makes a new array, so sorting leaves the samples in order of time.
    const intervals = samples.map(({ interval }) => interval).sort((a, b) => a - b);
    const total = intervals.reduce((sum, interval) => sum + interval, 0);
    const costs = samples.reduce((sum, sample) => sum + sample.cost, 0);
    // With 180 samples that total 3000 ms, `uiFps` is 60 and `p95ms` is the sorted interval at
    // index 171.
    show(
      JSON.stringify({
        previewRenderFps: previewPerformance.report(now).current?.previewRenderFps ?? 0,
        uiFps: Number(((samples.length * 1000) / total).toFixed(1)),
        p95ms: Number((intervals[Math.floor(0.95 * intervals.length)] ?? 0).toFixed(1)),
        drawMs: Number((costs / samples.length).toFixed(2)),
        samples: samples.length,
      }),
    );
  };
}
