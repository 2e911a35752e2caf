/** The sample pictures and films of a template, which a new project takes as its own. */
import { execFile } from 'node:child_process';
import { copyFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { promisify } from 'node:util';
import { isFiniteNumber } from '#core/base/checks.ts';
import { ASSETS, type TemplateClip, type TemplateProject } from '#core/templates/clips.ts';

/** The samples by the path that the project gives them. */
export type SampleMedia = Map<string, string>;

const UNKNOWN_SECONDS = 5;

/** Points a template at files of the project's own. */
export function localizeMedia(project: TemplateProject): { project: TemplateProject; media: SampleMedia } {
  const media: SampleMedia = new Map();
  const localize = (value: unknown): unknown => {
    if (typeof value === 'string' && value.startsWith(ASSETS)) {
      const own = `media/${value.split('/').at(-1)}`;
      media.set(own, value.slice(ASSETS.length));
      return own;
    }
    if (Array.isArray(value)) return value.map(localize);
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, localize(entry)]));
  };
  return { project: localize(project) as TemplateProject, media };
}

function samplePath(assetsRoot: string, path: string): string {
  const root = resolve(assetsRoot);
  const file = resolve(root, path);
  if (!file.startsWith(root + sep)) throw new Error(`Bad template media: ${path}`);
  return file;
}

/** The length of a film's file, if a program is there that tells it. */
async function measuredSeconds(file: string): Promise<number | null> {
  const question = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file];
  const answer = await promisify(execFile)('ffprobe', question).catch(() => null);
  const seconds = Number(answer?.stdout.trim());
  return seconds > 0 && Number.isFinite(seconds) ? seconds : null;
}

/** A range that ends after its file's last frame would be refused when the project is first saved. */
export async function fitVideoRanges(
  layers: readonly TemplateClip[],
  media: SampleMedia,
  assetsRoot: string,
): Promise<void> {
  for (const { src, video } of layers) {
    if (!video) continue;
    const sample = src && media.get(src);
    const stated = [video.duration, video.end].find(isFiniteNumber) ?? UNKNOWN_SECONDS;
    const length = (sample && (await measuredSeconds(samplePath(assetsRoot, sample)))) || stated;
    video.duration = length;
    if (!isFiniteNumber(video.end) || video.end > length) video.end = length;
    if (!isFiniteNumber(video.start) || video.start >= video.end) video.start = 0;
  }
}

export async function copySamples(media: SampleMedia, assetsRoot: string, folder: string): Promise<void> {
  for (const [own, sample] of media) await copyFile(samplePath(assetsRoot, sample), join(folder, own));
}
