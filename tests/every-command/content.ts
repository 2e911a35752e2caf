/** What has to be the same after a project was closed and opened again. */
import { execFileSync } from 'node:child_process';
import { readFileSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Page } from 'playwright';
import { vi } from 'vitest';
import { PROJECT_FILE, type StoredProject } from '#core/files/package.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import type { ToolAnswer } from '../support/built-tool.ts';
import {
  demandShown,
  type FilmPicture,
  filmFrame,
  goToFrame,
  greatestChange,
  MOST_PART_CHANGE,
  type Picture,
  pixelsOf,
} from './pictures.ts';

export type Tool = (...args: string[]) => Promise<ToolAnswer>;

/** Whoever is refused reads why, and never of an accident inside the program. */
export const isAccident = (words: string): boolean =>
  /is not a function|is not iterable|is undefined|undefined \(|of undefined|of null|Maximum call/.test(words);

/** Listens to a page. What it gives is to be called after each command, and throws what has gone wrong inside the editor. */
export function followErrors(page: Page): () => Promise<void> {
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
  page.on('console', (message) => {
    // The page reads the service's refusals, which the browser tells too.
    const isAnswer = message.text().includes('the server responded with a status');
    if (message.type() === 'error' && !isAnswer) errors.push(message.text());
  });
  return async () => {
    if (errors[0]) throw new Error(`the page has an error: ${errors[0]}`);
    const words = await page.textContent('#status');
    if (isAccident(words!)) throw new Error(`the editor says: ${words}`);
  };
}

export interface Content {
  document: StoredProject;
  /** Clips, tracks, scenes and output range as the editor tells them. */
  editor: object;
  /** What the film shows at some moments. */
  pictures: FilmPicture[];
  /** Controls whose state the editor remembers, such as the theme. */
  settings: Record<string, string>;
}

const MOMENTS = ['0.2', '0.9', '1.7'];

/**
 * Saves, and reads the document out of the package on the disk, or out of the work copy of a folder, which itself stays as it is.
 * Shapes are completed as the editor does it with its next edit.
 */
export async function savedDocument(tool: Tool, file: string): Promise<StoredProject> {
  const workdir = await vi.waitFor(
    async () => {
      const answer = await tool('save');
      if (!answer.saved) throw new Error(`vimbrel save says: ${JSON.stringify(answer)}`);
      return answer.workdir;
    },
    { timeout: 120_000, interval: 200 },
  );
  const text = statSync(file).isDirectory()
    ? readFileSync(join(workdir, PROJECT_FILE), 'utf8')
    : execFileSync('unzip', ['-p', file, PROJECT_FILE], { maxBuffer: 2 ** 28, encoding: 'utf8' });
  const document: StoredProject = JSON.parse(text);
  for (const clip of document.layers ?? []) if (clip.shape) clip.shape = normalizeShape(clip.shape);
  return document;
}

/** Whether what is exported lasts some seconds. A command can make it an hour. */
export function isSoonExported({ output, durationInFrames = 0, fps = 30 }: StoredProject): boolean {
  const { start, end } = output ?? { start: 0, end: durationInFrames / fps };
  return end - start <= 20;
}

/** The checksum of the film's exported sound, or why there is none. */
export async function exportedSound(tool: Tool): Promise<string> {
  // Nothing is exported that wasn't looked at before.
  await tool('audio');
  const { output, error } = await tool('export', '--format', 'wav');
  return output?.sha256 ?? error;
}

async function pictureAt(tool: Tool, ...moment: string[]): Promise<FilmPicture> {
  const { path, workdir, frame, error } = await tool('frame', ...moment, '--width', '320', '--transparent');
  if (error) throw new Error(`vimbrel frame ${moment}: ${error}`);
  return { ...pixelsOf(readFileSync(resolve(workdir, path))), frame };
}

/**
 * Throws when the stage shows something else than the film does where the playhead is. `known` is a picture of the film, perhaps
 * that one.
 */
export async function demandFilmShown(tool: Tool, page: Page, known?: FilmPicture): Promise<void> {
  const { fps, output, playhead, playing } = await tool('state');
  if (playing) return;
  const [first, end] = [output.start, output.end].map((seconds) => Math.round(seconds * fps)) as [
    number,
    number,
  ];
  // Outside of what is exported the stage shows its first or last frame.
  const frame = Math.max(first, Math.min(playhead.frame, end - 1));
  await demandShown(page, known?.frame === frame ? known : await pictureAt(tool, '--frame', String(frame)));
}

/** As the editor tells it at once, saved or not. */
export async function shownContent(tool: Tool): Promise<object> {
  const { clips, tracks, scenes, output } = await tool('state');
  return { clips, tracks, scenes, output };
}

export async function contentOf(tool: Tool, file: string, page: Page): Promise<Content> {
  const document = await savedDocument(tool, file);
  const editor = await shownContent(tool);
  const pictures: FilmPicture[] = [];
  for (const moment of MOMENTS) {
    const picture = await pictureAt(tool, moment);
    await goToFrame(page, picture.frame);
    await demandFilmShown(tool, page, picture);
    pictures.push(picture);
  }
  const settings = await page.evaluate(() => window.commands.settings());
  return { document, editor, pictures, settings };
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** A medium that is named by its content may lie in the folder of a saved scene that uses it, too. */
const withoutFolder = (value: unknown) =>
  typeof value === 'string' ? value.replace(/^(media|scene\/.+\/assets)\/(?=[\da-f]{24})/, '') : value;

const isOfScene = (asset: unknown) => isRecord(asset) && /^scene\//.test(String(asset.src));

const bySource = (assets: readonly Asset[]) => {
  const source = ({ src }: Asset) => String(withoutFolder(src));
  return assets.toSorted((a, b) => source(a).localeCompare(source(b)));
};

function differences(one: unknown, other: unknown, path: string[] = []): string[] {
  if (path[0] === 'assets' && path.length === 1 && Array.isArray(one) && Array.isArray(other)) {
    // What was taken out of the library, and is still used, comes back in another place.
    [one, other] = [bySource(one), bySource(other)];
  }
  if (path[0] === 'assets' && path.length === 2 && isRecord(one) && isRecord(other)) {
    // With another id, it is as the clips that use it are by then.
    if (one.id !== other.id) return differences(one.src, other.src, [...path, 'src']);
  }
  if (isRecord(one) && isRecord(other)) {
    return Object.keys({ ...one, ...other })
      .filter((key) => !/^(savedAt|selected)/.test(key))
      .flatMap((key) => differences(one[key], other[key], [...path, key]));
  }
  const field = path.at(-1);
  // The editor measures what an agent has replaced, also by the same file.
  const isFree =
    (field === 'dimensions' && (one === undefined || other === undefined)) ||
    // Whoever places an asset decides how it plays.
    (field === 'oneShot' && path[0] === 'assets') ||
    (one === undefined && isOfScene(other));
  if (withoutFolder(one) === withoutFolder(other) || isFree) return [];
  const [before, after] = [one, other].map((value) => String(JSON.stringify(value)).slice(0, 50));
  return [`${path.join('.')}: ${before} → ${after}`];
}

/** What was taken out of the library, and is still used, is listed again in a project that was opened again. */
export function withoutReturned(before: StoredProject | undefined, after: StoredProject): StoredProject {
  const listed = new Set(before?.assets?.map(({ src }) => src));
  const used = new Set(after.layers?.map(({ src }) => fileSource(src)));
  const assets = after.assets?.filter(({ src }) => listed.has(src) || !used.has(fileSource(src)));
  return { ...after, ...(assets && { assets }) };
}

/** Leaves out pictures that everybody draws anew. The application doesn't save them, and names a project after its file. */
export const withoutDrawn = ({ name: _, ...content }: { name?: string }): object =>
  JSON.parse(
    JSON.stringify(content, function (this: { text?: object }, key, value) {
      return key === 'poster' || (key === 'src' && this.text) ? undefined : value;
    }),
  );

export function demandSame(what: string, one: unknown, other: unknown): void {
  const found = differences(one, other);
  if (!found.length) return;
  throw new Error(`${what}, in ${found.length} places: ${found.slice(0, 3).join(', ')}`);
}

/** Of 255, on average: films may be decoded a little differently. */
const MOST_CHANGE = 0.5;

/** Throws when a film that is played shows something else than its single pictures. */
export async function demandSameFilm(tool: Tool, { document, pictures }: Content): Promise<void> {
  await tool('audio');
  const { output, workdir, error } = await tool('export', '--format', 'mp4', '--background', '#000000');
  if (error) throw new Error(`no film can be exported: ${error}`);
  const { fps = 30 } = document;
  const first = Math.round((document.output?.start ?? 0) * fps);
  for (const picture of pictures) {
    const film = filmFrame(resolve(workdir, output.path), picture.frame - first);
    const change = film && greatestChange(picture, film);
    if (change && change > MOST_PART_CHANGE) {
      throw new Error(
        `the exported film shows frame ${picture.frame} otherwise, by ${change.toFixed()} of 255`,
      );
    }
  }
}

export function demandSamePictures(before: readonly Picture[], after: readonly Picture[]): void {
  for (const [index, { data: picture }] of after.entries()) {
    const earlier = before[index]!.data;
    const sum = picture.reduce((total, value, at) => total + Math.abs(value - earlier[at]!), 0);
    const change = picture.length === earlier.length ? sum / picture.length : 255;
    if (change > MOST_CHANGE) {
      throw new Error(
        `opened again, the picture at ${MOMENTS[index]} s differs by ${change.toFixed(1)} of 255`,
      );
    }
  }
}
