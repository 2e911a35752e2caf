/**
 * Lets a copy be made of a project whose media are nowhere left. Colour bars and silence take their places, and a common
 * font that of a lost one: every clip keeps its time, its words and its effects.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { mediaKindOf, mediaTypeOf } from '#core/files/media-index.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { extensionOf, isPackable, localSources, type StoredProject } from '#core/files/package.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { ProjectFont } from '#core/records/project.ts';
import { makeStandIn } from '../../media/stand-in.ts';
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
      files.set(source, await makeStandIn(await ffmpeg(), target, { type: mediaTypeOf(source), ...look }));
    }
  } catch (error) {
    await drop();
    throw error;
  }
  return { project, files, lost: [...lost], drop };
}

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
