/** What the application records of its own health, and what it tells editors of the machine. */
import { arch, cpus, freemem, platform, release, totalmem } from 'node:os';
import { isRecord } from '#core/base/checks.ts';
import type {
  LoadingReport,
  PageDiagnostic,
  PerformanceDiagnostics,
  ProcessMetrics,
} from '#core/desktop/bridge.ts';
import { type MediaResources, mediaPolicyReports } from '#core/media/adaptive-media.ts';
import type { Host, HostWindow, ProcessUsage } from '../host/host.ts';
import { createDiagnosticLog, LONGEST_LINE } from './diagnostic-log.ts';
import type { Folders } from './folders.ts';
import { createPerformanceTrace, type PerformanceTrace } from './performance-trace.ts';

const MIB = 2 ** 20;
/**
 * The span is fixed, not sliding: it opens with a window's first record, and a new one opens only
 * with a record that comes more than ten seconds after that.
 */
const RATE_MS = 10_000;
const RATE_RECORDS = 100;

export interface Diagnostics {
  readonly trace: PerformanceTrace;
  record(event: string, level: 'info' | 'error', details?: object): void;
  /** Once windows can be shown, so that the graphics card is known. */
  recordReady(): Promise<void>;
  /** False when the record is refused. */
  recordFromPage(window: HostWindow, projectId: string, record: PageDiagnostic): Promise<boolean>;
  metrics(window: HostWindow): Promise<ProcessMetrics>;
  resources(window: HostWindow): Promise<MediaResources>;
  performance(window: HostWindow, loading: LoadingReport | null): Promise<PerformanceDiagnostics>;
  flush(): Promise<void>;
}

export function createDiagnostics(
  host: Host,
  { logs, traces }: Pick<Folders, 'logs' | 'traces'>,
  appVersion: string,
): Diagnostics {
  const log = createDiagnosticLog(logs);
  /** Null before it could be read. */
  let gpu: Awaited<ReturnType<Host['gpu']>> | null = null;
  // Held weakly, so a window's count does not keep the window itself in memory.
  const rates = new WeakMap<HostWindow, { since: number; records: number }>();

  const machine = () => ({
    appVersion,
    platform: platform(),
    arch: arch(),
    hostVersion: host.version,
    browserVersion: host.browserVersion,
    availableMemoryMiB: Math.round(freemem() / MIB),
  });
  // Until recordReady has stored its reading, gpuDevices and gpuFeatures are null here. A reading
  // that failed leaves an empty device list instead, so the two cases can be told apart in the
  // log.
  const runtime = () => ({
    ...machine(),
    osRelease: release(),
    gpuDevices: gpu?.devices ?? null,
    gpuFeatures: gpu?.features ?? null,
  });
  const readGpu = () => host.gpu().catch(() => ({ devices: [], features: null }));

  // Details are spread after event and level and would replace them under the same names, while
  // runtime comes last and can't be replaced. Nobody waits for the write, so callers don't learn
  // how it ended.
  function record(event: string, level: 'info' | 'error', details: object = {}): void {
    void log.write({ event, level, ...details, runtime: runtime() });
  }

  // Counts the record as it checks it, so call it once for each. The 100th in a span passes, the
  // 101st is refused, and refused ones count on without prolonging the span.
  function isTooMany(window: HostWindow): boolean {
    const now = performance.now();
    const rate = rates.get(window);
    if (!rate || now - rate.since > RATE_MS) {
      rates.set(window, { since: now, records: 1 });
      return false;
    }
    return ++rate.records > RATE_RECORDS;
  }

  // Both usages are asked for at once, and one that is null is left out, so the list may be empty.
  // The time is taken after both have answered.
  async function metrics(window: HostWindow): Promise<ProcessMetrics> {
    const used = await Promise.all([window.processUsage(), host.gpuUsage()]);
    return {
      sampledAt: Date.now(),
      processes: used.filter((usage): usage is ProcessUsage => usage !== null),
    };
  }

  const trace = createPerformanceTrace(
    host.tracing,
    traces,
    (path) => void log.write({ event: 'performance.trace-saved', path }),
  );

  // flush is handed over without its log, so it must work without that as its `this`.
  return {
    ...{ trace, record, metrics, flush: log.flush },
    async recordReady() {
      // Has to be stored before the record is made, which reads it at once.
      gpu = await readGpu();
      record('app.runtime-ready', 'info');
    },
    async recordFromPage(window, projectId, given) {
      // The declared type proves nothing about what a page sends, so the shape is checked at run
      // time.
      if (!isRecord(given) || typeof given.event !== 'string') return false;
      if (given.level !== 'info' && given.level !== 'error') return false;
      // The size is that of the whole record in UTF-8 bytes, including fields dropped below. A
      // record that is too long returns before isTooMany, and so uses up none of the window's 100.
      if (Buffer.byteLength(JSON.stringify(given)) > LONGEST_LINE || isTooMany(window)) return false;
      // Only these fields of the page's object are passed on, and the window's id is taken from
      // the window, not from the page.
      const { event, level, at, details, context, recent } = given;
      return log.write({
        ...{ event, level, at, details, context, recent, projectId },
        windowId: window.id,
        ...(level === 'error' && { runtime: runtime() }),
      });
    },
    async resources(window) {
      const usage = await window.processUsage();
      return {
        cpus: cpus().length,
        totalMemoryBytes: totalmem(),
        availableMemoryBytes: freemem(),
        usedMemoryBytes: (usage?.memory.workingSetSize ?? 0) * 1024,
      };
    },
    async performance(window, loading) {
      // Reads the card afresh instead of using what recordReady kept, so this also works before
      // that has run.
      const { devices, features } = await readGpu();
      return {
        ...(await metrics(window)),
        ...machine(),
        mediaParallelism: mediaPolicyReports(),
        tracePath: trace.path,
        cpu: cpus()[0]?.model ?? null,
        logicalCpus: cpus().length,
        totalMemoryMiB: Math.round(totalmem() / MIB),
        gpuFeatures: features,
        gpuDevices: devices,
        loading,
      };
    },
  };
}
