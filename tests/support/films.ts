/** Small films for tests, made and judged by FFmpeg. */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';

export interface ProbedStream {
  codec_name: string;
  codec_tag_string: string;
  nb_read_frames: string;
  r_frame_rate: string;
  duration: string;
  width?: number;
  height?: number;
  sample_rate?: string;
  channels?: number;
  pix_fmt?: string;
}

/** A folder of files that goes with `dispose`. */
export function filmFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'films-'));
  const path = (name: string) => join(folder, name);
  const run = (program: string, args: string[]) =>
    execFileSync(program, args, { cwd: folder, encoding: 'utf8', stdio: 'pipe', maxBuffer: 2 ** 26 });
  const ffmpeg = (...args: string[]) => run('ffmpeg', ['-v', 'error', '-y', ...args]);

  return {
    path,
    ffmpeg,
    read: (name: string) => new Uint8Array(readFileSync(path(name))),
    write: (name: string, parts: readonly Uint8Array[]) => writeFileSync(path(name), Buffer.concat(parts)),
    /** What a film says of itself, after a whole decode that must not complain. */
    probe(name: string): { streams: ProbedStream[]; format: { duration: string } } {
      // It complains on its error output, and ends well all the same.
      const { status, stderr } = spawnSync('ffmpeg', ['-v', 'error', '-i', path(name), '-f', 'null', '-']);
      expect([status, String(stderr)], `FFmpeg on ${name}`).toEqual([0, '']);
      const wanted = ['-count_frames', '-show_streams', '-show_format', '-of', 'json'];
      return JSON.parse(run('ffprobe', ['-v', 'error', ...wanted, name]));
    },
    /** A sum of every decoded picture. */
    pictures: (name: string) =>
      [...ffmpeg('-i', name, '-map', '0:v', '-f', 'framemd5', '-').matchAll(/[\da-f]{32}/g)].map(
        ([sum]) => sum,
      ),
    dispose: () => rmSync(folder, { recursive: true }),
  };
}

export const testPicture = (rate: string, seconds: number, size = '160x90') => [
  ...['-f', 'lavfi', '-i', `testsrc=s=${size}:r=${rate}:d=${seconds}`],
];
export const testTone = (seconds: number) => [
  ...['-f', 'lavfi', '-i', `sine=440:r=48000:d=${seconds}`, '-ac', '2'],
];
