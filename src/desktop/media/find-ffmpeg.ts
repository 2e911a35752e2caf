/** Finds an FFmpeg with everything that local media need, or downloads a pinned build once and verifies it. */
import { randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { chmod, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGunzip } from 'node:zlib';
import { checkedDownload, type ExpectedFile } from '../system/checked-download.ts';
import { fingerprintFile } from '../system/media-tasks.ts';
import { FFMPEG_DOWNLOADS, FFMPEG_RELEASE, type FfmpegDownloads } from './ffmpeg-release.ts';
import { mediaExec } from './run-ffmpeg.ts';

export interface DownloadStatus {
  phase: 'download';
  /** A fraction, or null when the total is unknown. */
  progress: number | null;
  bytes?: number;
  total?: number;
}

export interface FindOptions {
  /** The cache root. */
  cache?: string;
  /** A program that a person chose: nothing else is tried. */
  ffmpeg?: string;
  signal?: AbortSignal;
  onStatus?: (status: DownloadStatus) => void;
  platform?: string;
  arch?: string;
  downloads?: FfmpegDownloads;
}

const ENCODERS = ['libx264', 'libvpx', 'aac', 'libopus'];
const ANY = /(?:)/;
const MAX_DOWNLOAD = 536_870_912;

/** Where the desktop keeps what it can make or fetch again. */
export function mediaCacheRoot(): string {
  const { VIMBREL_CACHE, LOCALAPPDATA, XDG_CACHE_HOME } = process.env;
  if (VIMBREL_CACHE) return VIMBREL_CACHE;
  if (process.platform === 'win32') return join(LOCALAPPDATA || homedir(), 'vimbrel');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Caches', 'vimbrel');
  return join(XDG_CACHE_HOME || join(homedir(), '.cache'), 'vimbrel');
}

/** A media file's content id: the SHA-256 of its bytes. */
export async function mediaFileHash(file: string): Promise<string> {
  return (await fingerprintFile(file)).hash;
}

/** Programs that were found to do, for the life of this process. */
const qualified = new Set<string>();

/**
 * `-fps_mode` is younger than the encoders, and every copy is made with it. HDR films need the filter `zscale`, but where the
 * person's own choice or the build to download lacks it, all others play.
 */
async function qualifies(program: string, filter = /\bzscale\b/): Promise<boolean> {
  if (qualified.has(program)) return true;
  const ask = (...args: string[]) => mediaExec(program, ['-hide_banner', ...args], { maxBytes: 2_097_152 });
  try {
    const [encoders, options, filters] = await Promise.all([
      ask('-encoders'),
      ask('-h', 'long'),
      ask('-filters'),
    ]);
    const list = encoders.data.toString();
    const complete =
      encoders.code === 0 &&
      ENCODERS.every((name) => new RegExp(`\\b${name}\\b`).test(list)) &&
      /^-fps_mode\b/m.test(options.data.toString()) &&
      filter.test(filters.data.toString());
    if (complete) qualified.add(program);
    return complete;
  } catch {
    return false;
  }
}

const expected = (sha256: string): ExpectedFile => ({
  sha256,
  limit: MAX_DOWNLOAD,
  refused: (status) => `Download failed: ${status}`,
  tooLarge: () => 'Download is too large',
  differs: () => 'FFmpeg checksum mismatch',
});

/** The path, or the bare name, of the FFmpeg to use. */
export async function resolveFfmpeg(options: FindOptions = {}): Promise<string> {
  const { ffmpeg = process.env.VIMBREL_FFMPEG, signal } = options;
  if (ffmpeg) {
    if (await qualifies(ffmpeg, ANY)) return ffmpeg;
    throw new Error('The configured ffmpeg is unavailable or lacks libx264, libvpx, Opus or AAC');
  }
  const installed = 'ffmpeg';
  if (await qualifies(installed)) return installed;
  try {
    return await downloadedFfmpeg(options);
  } catch (error) {
    // Without a network, an installed one that fails with HDR films only is better than none.
    if (!signal?.aborted && (await qualifies(installed, ANY))) return installed;
    throw error;
  }
}

async function downloadedFfmpeg(options: FindOptions): Promise<string> {
  const { cache = mediaCacheRoot(), downloads = FFMPEG_DOWNLOADS, signal } = options;
  const { platform = process.platform, arch = process.arch } = options;
  const key = `${platform}-${arch}`;
  if (!Object.hasOwn(downloads.platforms, key)) {
    throw new Error(
      'Automatic FFmpeg download is unavailable here. Set VIMBREL_FFMPEG to a compatible executable.',
    );
  }
  const folder = join(cache, 'tools', FFMPEG_RELEASE, key);
  const program = join(folder, platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg');
  const verified = await isVerified(program);
  signal?.throwIfAborted();
  if (verified) return program;
  return sharedDownload(program, signal, () => download(program, key, downloads, options));
}

async function isVerified(program: string): Promise<boolean> {
  try {
    const marker = JSON.parse(await readFile(join(dirname(program), 'verified.json'), 'utf8'));
    const known = marker.release === FFMPEG_RELEASE && marker.binaryHash === (await mediaFileHash(program));
    return known && (await qualifies(program, ANY));
  } catch {
    return false;
  }
}

const running = new Map<string, Promise<string>>();

/** One download serves everybody who waits for it; whoever stops their own work stops nobody else's. */
async function sharedDownload(
  program: string,
  signal: AbortSignal | undefined,
  start: () => Promise<string>,
): Promise<string> {
  for (;;) {
    const foreign = running.get(program);
    if (!foreign) break;
    try {
      const found = await foreign;
      signal?.throwIfAborted();
      return found;
    } catch (error) {
      if (signal?.aborted || (error as Error)?.name !== 'AbortError') throw error;
    }
  }
  const own = start().finally(() => running.delete(program));
  running.set(program, own);
  return own;
}

async function download(
  program: string,
  key: string,
  { address, platforms }: FfmpegDownloads,
  { signal, onStatus }: FindOptions,
): Promise<string> {
  const folder = dirname(program);
  const source = `${address.replace(/\/$/, '')}/${FFMPEG_RELEASE}`;
  const digests = platforms[key]!;
  const random = randomBytes(6).toString('hex');
  const archive = join(folder, `download-${random}.gz`);
  const candidate = `${program}.${random}.tmp`;
  const license = join(folder, `license-${random}`);
  const readme = join(folder, `readme-${random}`);
  await mkdir(folder, { recursive: true });
  try {
    onStatus?.({ phase: 'download', progress: 0 });
    await checkedDownload(`${source}/ffmpeg-${key}.gz`, archive, expected(digests.sha256), {
      signal,
      onProgress: (bytes, total) =>
        onStatus?.({ phase: 'download', progress: total ? bytes / total : null, bytes, total }),
    });
    await pipeline(createReadStream(archive), createGunzip(), createWriteStream(candidate, { flags: 'wx' }));
    await chmod(candidate, 0o755);
    if (!(await qualifies(candidate, ANY))) {
      throw new Error('Downloaded FFmpeg cannot run or lacks required codecs');
    }
    await checkedDownload(`${source}/${key}.LICENSE`, license, expected(digests.license), { signal });
    await rename(license, join(folder, 'LICENSE.txt'));
    await checkedDownload(`${source}/${key}.README`, readme, expected(digests.readme), { signal });
    await rename(readme, join(folder, 'BUILD-NOTICES.txt'));
    const version = await mediaExec(candidate, ['-version'], { signal, maxBytes: 1_048_576 });
    await rename(candidate, program);
    const marker = {
      release: FFMPEG_RELEASE,
      source,
      sourceCode: 'See BUILD-NOTICES.txt for the platform build and source distribution',
      license: 'See LICENSE.txt and BUILD-NOTICES.txt',
      version: version.data.toString(),
      archiveHash: digests.sha256,
      binaryHash: await mediaFileHash(program),
    };
    await writeFile(join(folder, 'verified.json'), JSON.stringify(marker, null, 2));
    return program;
  } finally {
    await Promise.all([archive, candidate, license, readme].map((file) => rm(file, { force: true })));
  }
}
