/**
 * Lets a copy be made of a project whose media are nowhere left. Colour bars and silence take their places, and a common
 * font that of a lost one: every clip keeps its time, its words and its effects.
 */
import { appendFile, mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { mediaKindOf, mediaTypeOf } from '#core/files/media-index.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { isMissingMedium } from '#core/files/missing-medium.ts';
import { extensionOf, isPackable, localSources, type StoredProject } from '#core/files/package.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { ProjectFont } from '#core/records/project.ts';
import { makeStandIn } from '../../media/stand-in.ts';
import { mapMedia } from '../../system/media-tasks.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { mediaThere } from './packing.ts';

export interface StandIns {
  project: StoredProject;
  /** The files to pack, by the source that each stands for. */
  files: ReadonlyMap<string, string>;
  /** What people call the media that are lost. */
  lost: string[];
  drop(): Promise<void>;
}

export async function makeStandIns(
  folder: string,
  given: StoredProject,
  { ffmpeg, asFound }: { ffmpeg: () => Promise<string>; asFound: boolean },
): Promise<StandIns> {
  const sources = [...localSources(given)].filter((source) => isPackable(extensionOf(source)));
  const there = await mediaThere(folder, sources, asFound);
  await mapMedia(there, async (source) => {
    if (await isForMissing(await resolveProjectPath(folder, source))) there.delete(source);
  });
  const missing = sources.filter((source) => !there.has(source));
  const lost = new Set<string>();
  const files = new Map<string, string>();
  let project = given;
  const place = missing.length ? await mkdtemp(join(tmpdir(), 'vimbrel-')) : null;
  const drop = async () => {
    if (place) await rm(place, { recursive: true, force: true });
  };
  try {
    for (const source of missing) {
      const users = [...mediaItems(given)].filter((item) =>
        itemSources(item).map(fileSource).includes(source),
      );
      const owner = users.find(({ src }) => src === source) ?? users[0];
      lost.add(owner?.name || basename(source));
      if (mediaKindOf(source) === 'font') {
        project = withoutFont(project, source);
        continue;
      }
      const target = join(place!, `${files.size}`);
      const look = { size: owner?.dimensions, duration: owner?.video?.duration };
      const made = await makeStandIn(await ffmpeg(), target, { type: mediaTypeOf(source), ...look });
      await appendFile(made, markOf(source));
      files.set(source, made);
    }
  } catch (error) {
    await drop();
    throw error;
  }
  return { project, files, lost: [...lost], drop };
}

/** A box that players pass over. Files that look alike would be one medium otherwise, to be replaced only together. */
function markOf(source: string): Buffer {
  const mark = Buffer.from(`\0\0\0\0free${source}`);
  mark.writeUInt32BE(mark.length);
  return mark;
}

/** Whether a file was made when the project was opened without the one that it stands for. */
async function isForMissing(file: string): Promise<boolean> {
  const { size } = await stat(file);
  return size <= LONGEST_NOTE && isMissingMedium(await readFile(file, 'utf8'));
}

/** In bytes, with a path. */
const LONGEST_NOTE = 8192;

/**
 * Texts, their runs and saved styles name a font by its id, which nothing else resembles. The scenes of the library have
 * lists of fonts of their own.
 */
function withoutFont(project: StoredProject, source: string): StoredProject {
  const ids: string[] = [];
  const isLost = ({ src }: ProjectFont) => src === source;
  const text = JSON.stringify(project, (key, value) => {
    if (key !== 'fonts' || !Array.isArray(value)) return value;
    ids.push(...value.filter(isLost).map(({ id }) => id));
    return value.filter((font) => !isLost(font));
  });
  return JSON.parse(
    ids.reduce((left, id) => left.replaceAll(JSON.stringify(id), '"sans-serif"'), text),
  ) as StoredProject;
}
