/*
 * Runs resolveFfmpeg against a loopback HTTP server that serves a gzipped shell script in place of
 * FFmpeg. Each test starts with a new folder, new served files and an empty request log, may
 * change what the server answers, and then judges by the returned path, the requests and what lies
 * in the tools folder. Programs that qualified stay remembered in the tested module from one test
 * to the next, by path or bare name; the new folder keeps the paths apart.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { FfmpegDownloads } from './ffmpeg-release.ts';
import { type FindOptions, resolveFfmpeg } from './find-ffmpeg.ts';

/**
 * Answers each question that qualifies() asks by looking for a word among the arguments: `long`
 * gets the option, `-filters` the filter, and whatever matches nothing gets the encoders. The
 * option has to begin its line, since the check is anchored there.
 */
const program = (encoders: string, option = '-fps_mode', filter = 'zscale') =>
  `#!/bin/sh\ncase "$*" in *-version*) echo "made for tests" ;; *long*) echo "${option} set" ;; *-filters*) echo "${filter}" ;; *) echo "${encoders}" ;; esac\n`;
const complete = program('libx264 libvpx aac libopus');
const sha = (data: Uint8Array) => createHash('sha256').update(data).digest('hex');

let folder: string;
let server: Server;
let files: Record<string, Buffer>;
let requests: string[];
let beforeAnswer: () => void | Promise<void>;
let downloads: FfmpegDownloads;
let options: FindOptions;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'ffmpeg-'));
  files = {
    '/b6.1.1/ffmpeg-linux-test.gz': gzipSync(complete),
    '/b6.1.1/linux-test.LICENSE': Buffer.from('license'),
    '/b6.1.1/linux-test.README': Buffer.from('notes'),
  };
  requests = [];
  beforeAnswer = () => {};
  server = createServer(async (request, response) => {
    // Noted before the hook runs, so that `beforeAnswer` already counts the request it holds up.
    requests.push(request.url!);
    await beforeAnswer();
    const file = files[request.url!];
    response.writeHead(file ? 200 : 404).end(file);
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  // Relies on the order in which `files` was filled: program, license, notes. The digests are of
  // the bytes as served, so the program's is that of the gzip data.
  const [sha256, license, readme] = Object.values(files).map(sha) as [string, string, string];
  downloads = {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    platforms: { 'linux-test': { sha256, license, readme } },
  };
  // Nothing is installed here.
  vi.stubEnv('PATH', '/bin/nothing');
  vi.stubEnv('VIMBREL_FFMPEG', '');
  options = { cache: folder, platform: 'linux', arch: 'test', downloads };
});
afterEach(() => {
  vi.unstubAllEnvs();
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true });
});

const tools = () => join(folder, 'tools', 'b6.1.1', 'linux-test');

test('a build is downloaded once, verified, and made again when it changed', async () => {
  const statuses: unknown[] = [];
  // Either of them may come first, and then tells how far the download is.
  const asked = { ...options, onStatus: (status: unknown) => statuses.push(status) };
  const [first, second] = await Promise.all([resolveFfmpeg(asked), resolveFfmpeg(asked)]);
  expect(first).toBe(join(tools(), 'ffmpeg'));
  expect(second).toBe(first);
  // Program, license and notes, once each: two separate downloads would have made six requests.
  expect(requests).toHaveLength(3);
  expect(statuses[0]).toEqual({ phase: 'download', progress: 0 });
  expect(readdirSync(tools()).sort()).toEqual([
    'BUILD-NOTICES.txt',
    'LICENSE.txt',
    'ffmpeg',
    'verified.json',
  ]);
  expect(Object.keys(JSON.parse(readFileSync(join(tools(), 'verified.json'), 'utf8')))).toEqual(
    'release source sourceCode license version archiveHash binaryHash'.split(' '),
  );

  await resolveFfmpeg(options);
  expect(requests).toHaveLength(3);
  // The path is remembered as qualified by now, so it is the hash in verified.json that gives the
  // change away. All three files are then fetched again.
  writeFileSync(first, 'something else');
  expect(await resolveFfmpeg(options)).toBe(first);
  expect(requests).toHaveLength(6);
});

test('whoever stops their own work does not stop the download for others', async () => {
  const controller = new AbortController();
  // Stops the first caller at the very first request. If the download is its own, the other finds
  // it ended with an AbortError and starts one itself; if it was merely waiting, it rejects once
  // the shared download is done.
  beforeAnswer = () => {
    if (requests.length === 1) controller.abort();
  };
  const [stopped, other] = await Promise.allSettled([
    resolveFfmpeg({ ...options, signal: controller.signal }),
    resolveFfmpeg(options),
  ]);
  expect(stopped).toMatchObject({ status: 'rejected', reason: { name: 'AbortError' } });
  expect(other).toMatchObject({ status: 'fulfilled', value: join(tools(), 'ffmpeg') });
});

describe('is refused, with nothing left behind', () => {
  test.each([
    ['FFmpeg checksum mismatch', () => Buffer.from('tampered')],
    ['Download failed: 404', () => undefined],
  ])('%s', async (message, answer) => {
    // The digests were taken from the original bytes, so other bytes fail the check. An undefined
    // entry makes the server answer 404.
    Object.assign(files, { '/b6.1.1/ffmpeg-linux-test.gz': answer() });
    await expect(resolveFfmpeg(options)).rejects.toThrow(message);
    expect(readdirSync(tools())).toEqual([]);
  });
});

describe('a configured program', () => {
  const configured = (text: string) => {
    const file = join(folder, 'configured');
    writeFileSync(file, text, { mode: 0o755 });
    return resolveFfmpeg({ ...options, ffmpeg: file });
  };
  test.each([
    ['has everything', complete],
    ['fails with HDR films only', program('libx264 libvpx aac libopus', '-fps_mode', 'scale')],
  ])('is used when it %s', async (_, text) => {
    expect(await configured(text)).toBe(join(folder, 'configured'));
  });
  // Names count as whole words: `libvpx-vp9x` still passes for libvpx, as a hyphen ends a word,
  // but `libopus2` does not pass for libopus.
  test.each([
    ['an encoder', program('libx264 libvpx aac')],
    ['half a name', program('libx264 libvpx-vp9x aac libopus2')],
    ['an option', program('libx264 libvpx aac libopus', '-vsync')],
  ])('is refused when it lacks %s, and nothing is downloaded', async (_, text) => {
    await expect(configured(text)).rejects.toThrow('The configured ffmpeg is unavailable or lacks');
    expect(requests).toEqual([]);
  });
});

test('a platform without a build asks for an installed program', async () => {
  await expect(resolveFfmpeg({ ...options, arch: 'other' })).rejects.toThrow('Set VIMBREL_FFMPEG');
});

// The last one: what does is remembered by its name.
test('an installed program that lacks a filter only is used where no other can be had', async () => {
  const installed = join(folder, 'bin');
  mkdirSync(installed);
  const text = program('libx264 libvpx aac libopus', '-fps_mode', 'scale');
  writeFileSync(join(installed, 'ffmpeg'), text, { mode: 0o755 });
  vi.stubEnv('PATH', installed);
  expect(await resolveFfmpeg(options)).toBe(join(tools(), 'ffmpeg'));
  rmSync(tools(), { recursive: true });
  // With the build deleted and every request answered by 404, the second, laxer look at the
  // installed program decides.
  files = {};
  expect(await resolveFfmpeg(options)).toBe('ffmpeg');
});
