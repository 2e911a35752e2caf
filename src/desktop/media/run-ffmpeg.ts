/** Runs one FFmpeg to its end, with bounded memory for what it prints. */
import { spawn } from 'node:child_process';
import { diskFull } from '../system/disk-space.ts';

export interface FfmpegRun {
  code: number | null;
  /** What it wrote to standard output. */
  data: Buffer;
  /** The end of what it wrote to standard error. */
  log: string;
}

export interface FfmpegOptions {
  signal?: AbortSignal;
  /** Receives the output's position in seconds. */
  onProgress?: (seconds: number) => void;
  maxBytes?: number;
  /** Takes the standard output piece by piece instead of keeping it. */
  onData?: (bytes: Buffer) => void;
}

const KEPT_BYTES = 268_435_456;
const KEPT_LOG = 262_144;
/** FFmpeg ends with code 0 all the same when a full disk doesn't take the end of a file, or a whole small one. */
const UNFINISHED = /^Error (?:writing trailer of|closing file) /m;

/** Only FFmpeg's own messages begin without a blank: those below a file are the file's words. */
const NO_ROOM = /^\S.*: (?:No space left on device|Disk quota exceeded)$/m;

/** A non-zero exit code is no failure here: each caller judges it. Only a full disk is one, as it is where Node writes. */
export function mediaExec(
  program: string,
  args: readonly string[],
  { signal, onProgress, maxBytes = KEPT_BYTES, onData }: FfmpegOptions = {},
): Promise<FfmpegRun> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { signal, windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'] });
    const kept: Buffer[] = [];
    let bytes = 0;
    let log = '';
    child.stdout.on('data', (piece: Buffer) => {
      if (onData) return onData(piece);
      bytes += piece.length;
      if (bytes <= maxBytes) return kept.push(piece);
      child.kill('SIGKILL');
      reject(new Error('Local media result exceeds memory limit'));
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      log = (log + text).slice(-KEPT_LOG);
      // When it is stopped it tells how far it came, which would look as if it ran on.
      if (!onProgress || signal?.aborted) return;
      const seconds = outputPosition(log);
      if (seconds !== undefined) onProgress(seconds);
    });
    child.on('error', reject);
    child.on('close', (ended) => {
      const code = ended === 0 && UNFINISHED.test(log) ? 1 : ended;
      if (code !== 0 && NO_ROOM.test(log)) return reject(diskFull());
      resolve({ code, data: Buffer.concat(kept), log });
    });
  });
}

/** The last complete progress line that names a time. */
function outputPosition(log: string): number | undefined {
  for (let at = log.length; at >= 0; ) {
    at = log.lastIndexOf('out_time_us=', at - 1);
    if (at < 0) return undefined;
    const digits = /^out_time_us=(\d+)\s/.exec(log.slice(at, at + 40))?.[1];
    if (digits) return Number(digits) / 1_000_000;
    if (at === 0) return undefined;
  }
  return undefined;
}
