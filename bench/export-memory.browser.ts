/** Whether an export's memory stays level however long the film is. The film is tiny, so that it is done soon. */
import { exportProject } from '#page/export/exporter.ts';
import { project, sinkInto } from './fixtures/export-project.ts';
import { type Measurement, ratio } from './measure.ts';

declare const browserMemory: () => Promise<number>;

/** The most memory that the browser held while it exported so many minutes. */
async function peakMemory(minutes: number): Promise<Measurement> {
  const long = await project({ width: 128, height: 72, fps: 5, durationInFrames: minutes * 300 });
  let peak = 0;
  const timer = setInterval(async () => {
    peak = Math.max(peak, await browserMemory());
  }, 250);
  await exportProject(long, { format: 'mp4', sink: sinkInto(null) });
  clearInterval(timer);
  console.log(`  ${`peak memory, ${minutes} min`.padEnd(48)} ${peak.toFixed(0).padStart(9)} MiB`);
  return { median: peak };
}

// The first one loads what every export needs.
await peakMemory(1);
const [one, ten] = [await peakMemory(1), await peakMemory(10)];
ratio('ten times the length, in memory', ten, one);
