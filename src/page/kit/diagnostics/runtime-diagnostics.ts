/**
 * Records what goes wrong in the page for the desktop application's log. Without a sink (in a browser) every
 * record is dropped at once, and nothing here ever throws.
 */
import type { Diagnostic } from '#core/records/project.ts';

export type DiagnosticLevel = 'info' | 'error';

export interface DiagnosticRecord {
  event: string;
  level: DiagnosticLevel;
  /** ISO 8601 in UTC, with milliseconds. */
  at: string;
  details: object;
}

export interface DiagnosticEntry extends DiagnosticRecord {
  context: object;
  /** The records before an error, oldest first. */
  recent?: DiagnosticRecord[];
}

export interface ErrorDetails {
  name: string;
  message: string;
  code: string | number | null;
  stack: string | null;
  diagnostic: Diagnostic | null;
}

const recentLimit = 20;
const keyLimit = 100;
/** The same error within this time, in milliseconds, is recorded once. */
const repeatTime = 10_000;

let write: ((entry: DiagnosticEntry) => unknown) | null = null;
let describe: () => object = () => ({});
let recent: DiagnosticRecord[] = [];
const recordedAt = new Map<string, number>();

export function configureDiagnostics(
  options: { write?: (entry: DiagnosticEntry) => unknown; context?: () => object } = {},
): void {
  write = options.write ?? null;
  describe = options.context ?? (() => ({}));
}

export function recordDiagnostic(event: string, details: object = {}, level: DiagnosticLevel = 'info'): void {
  if (!write) return;
  try {
    const now = Date.now();
    const text = JSON.stringify(details, (_, value) => shortSource(value));
    if (level === 'error' && isRepeated(`${event}:${text}`, now)) return;
    const record: DiagnosticRecord = {
      event,
      level,
      at: new Date(now).toISOString(),
      details: JSON.parse(text),
    };
    const entry: DiagnosticEntry = { ...record, context: contextNow() };
    if (level === 'error') entry.recent = recent;
    recent = [...recent, record].slice(-recentLimit);
    Promise.resolve(write(entry)).catch(() => {});
  } catch {
    // A diagnostic that cannot be recorded must not become a fault of its own.
  }
}

function isRepeated(key: string, now: number): boolean {
  const before = recordedAt.get(key);
  if (before !== undefined && now - before < repeatTime) return true;
  recordedAt.set(key, now);
  const [oldest] = recordedAt.keys();
  if (recordedAt.size > keyLimit && oldest !== undefined) recordedAt.delete(oldest);
  return false;
}

function contextNow(): object {
  try {
    return describe();
  } catch {
    // Early in start-up there is no document to describe yet.
    return {};
  }
}

/**
 * A `data:` address holds a whole file, which the log would refuse: its media type says enough. Messages hold such
 * addresses too.
 */
function shortSource<T>(value: T): T | string {
  return typeof value === 'string' ? value.replace(/\b(data:[^\s;,]*)[;,]\S*/g, '$1') : value;
}

function asText(value: unknown): string {
  try {
    return value ? String(value) : '';
  } catch {
    // Anything can be thrown, also what has no text.
    return '';
  }
}

export function errorDetails(error: unknown): ErrorDetails {
  const source: { [key in keyof ErrorDetails]?: unknown } =
    typeof error === 'object' && error !== null ? error : {};
  return {
    name: asText(source.name) || 'Error',
    message: asText(source.message) || asText(error) || 'Unknown error',
    code: (source.code as ErrorDetails['code'] | undefined) ?? null,
    stack: (source.stack as string | undefined) ?? null,
    diagnostic: (source.diagnostic as Diagnostic | undefined) ?? null,
  };
}

export function mediaState(media: HTMLMediaElement) {
  const { error, duration } = media;
  const { videoWidth = 0, videoHeight = 0 } = media as Partial<HTMLVideoElement>;
  return {
    source: shortSource(media.currentSrc || media.getAttribute('src') || null),
    error: error ? { code: error.code, message: error.message } : null,
    readyState: media.readyState,
    networkState: media.networkState,
    currentTime: media.currentTime,
    duration: Number.isFinite(duration) ? duration : null,
    seeking: media.seeking,
    paused: media.paused,
    preload: media.preload,
    width: videoWidth,
    height: videoHeight,
    buffered: firstRanges(() => media.buffered),
    seekable: firstRanges(() => media.seekable),
  };
}

function firstRanges(read: () => TimeRanges): [start: number, end: number][] {
  try {
    const ranges = read();
    return Array.from({ length: Math.min(4, ranges.length) }, (_, index) => [
      ranges.start(index),
      ranges.end(index),
    ]);
  } catch {
    return [];
  }
}

/** Records the window's uncaught errors, lost GPU contexts and failing media; returns how to stop that. */
export function installRuntimeDiagnostics(win: Window): () => void {
  function onError(event: ErrorEvent): void {
    const target = event.target as Window | HTMLElement;
    if (target === win) {
      recordDiagnostic('renderer.error', errorDetails(event.error ?? event.message), 'error');
    } else if ('tagName' in target && /^(VIDEO|AUDIO)$/.test(target.tagName)) {
      const layerId = target.closest<HTMLElement>('[data-layer-id]')?.dataset.layerId ?? null;
      const media = mediaState(target as HTMLMediaElement);
      recordDiagnostic('media.element-error', { layerId, media }, 'error');
    }
  }
  function onRejection(event: PromiseRejectionEvent): void {
    recordDiagnostic('renderer.unhandled-rejection', errorDetails(event.reason), 'error');
  }
  function onContextLost(event: Event): void {
    const { statusMessage } = event as WebGLContextEvent;
    recordDiagnostic('renderer.webgl-context-lost', { statusMessage: statusMessage || null }, 'error');
  }
  win.addEventListener('error', onError, true);
  win.addEventListener('unhandledrejection', onRejection);
  win.addEventListener('webglcontextlost', onContextLost, true);
  return () => {
    win.removeEventListener('error', onError, true);
    win.removeEventListener('unhandledrejection', onRejection);
    win.removeEventListener('webglcontextlost', onContextLost, true);
  };
}
