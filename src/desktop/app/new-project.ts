/** Makes a new project: a single file with an empty canvas of a chosen size. */
import { mkdir, mkdtemp, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { NewProject } from '#core/desktop/bridge.ts';
import { PROJECT_FILE } from '#core/formats/package.ts';
import { packFolder } from '../service/packages/packing.ts';
import { ifThere } from '../system/stored-file.ts';

export const PRESETS = {
  '1080p': { width: 1920, height: 1080, fps: 30 },
  '720p': { width: 1280, height: 720, fps: 30 },
  vertical: { width: 1080, height: 1920, fps: 30 },
  square: { width: 1080, height: 1080, fps: 30 },
  '4k': { width: 3840, height: 2160, fps: 30 },
} as const;

const SECONDS = 5;
const LONGEST_NAME = 120;
/** Disks take names of 255 bytes, and saving writes a file whose name is longer than the project's. */
const MOST_BYTES = 220;

/** A name as file systems take it. Nothing may be left of it. */
export function projectFolderName(name: unknown): string {
  const cleaned = String(name ?? '')
    .replace(/[\\/:*?"<>|\0-\x1f]+/g, '_')
    .replace(/^\.+/, '')
    .trim();
  const letters = [...cleaned].slice(0, LONGEST_NAME);
  while (Buffer.byteLength(letters.join('')) > MOST_BYTES) letters.pop();
  return letters.join('');
}

/** Gives the path of the new file. */
export async function createVideoProject({
  parent,
  name,
  preset = '1080p',
}: NewProject & { parent: string }): Promise<string> {
  await mkdir(parent, { recursive: true });
  const fileName = projectFolderName(name);
  if (!fileName) throw new Error('Enter a project name');
  const target = join(parent, `${fileName}.vbrv`);
  if (await ifThere(stat(target))) throw new Error('A project with that name already exists');
  if (!Object.hasOwn(PRESETS, preset)) throw new Error(`Unknown preset: ${preset}`);
  const folder = await mkdtemp(join(tmpdir(), 'vbrv-new-'));
  try {
    const size = PRESETS[preset as keyof typeof PRESETS];
    const project = { name: name.trim(), ...size, duration: SECONDS, layers: [] };
    await mkdir(join(folder, 'media'));
    await writeFile(join(folder, PROJECT_FILE), `${JSON.stringify(project, null, 1)}\n`, { flag: 'wx' });
    await packFolder(await realpath(folder), target, { contentAddressed: true });
    return target;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
