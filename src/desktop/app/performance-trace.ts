/** Recordings of what the windows' processes do, of half a minute at most. */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createSerialQueue } from '#core/base/serial-queue.ts';
import type { TraceState } from '#core/desktop/bridge.ts';
import type { Tracing } from '../host/host.ts';
import { streamWithoutTokens } from '../system/secrets.ts';

const LONGEST_MS = 30_000;
const CATEGORIES = ['devtools.timeline', 'disabled-by-default-devtools.timeline', 'blink', 'cc', 'gpu', 'v8'];

export interface PerformanceTrace {
  /** The last saved recording. */
  readonly path: string | null;
  toggle(): Promise<TraceState>;
}

export function createPerformanceTrace(
  tracing: Tracing,
  folder: string,
  onSaved: (path: string) => void,
): PerformanceTrace {
  let path: string | null = null;
  /** Set while a recording runs. */
  let limit: NodeJS.Timeout | null = null;
  /** A double click would start two recordings. */
  const queue = createSerialQueue();

  async function start(): Promise<TraceState> {
    await mkdir(folder, { recursive: true });
    await tracing.start(CATEGORIES);
    // A recording that can't be saved is over all the same.
    limit = setTimeout(() => queue.run(stop).catch(() => {}), LONGEST_MS);
    return { recording: true };
  }

  async function stop(): Promise<TraceState> {
    if (limit) {
      clearTimeout(limit);
      limit = null;
      const file = join(folder, `drag-${Date.now()}.json`);
      // It names every address that a page has asked for.
      await writeFile(file, streamWithoutTokens(await tracing.stop()));
      path = file;
      onSaved(file);
    }
    return { recording: false, path };
  }

  return {
    get path() {
      return path;
    },
    toggle: () => queue.run(() => (limit ? stop() : start())),
  };
}
