/** Whether a project with a 1 GiB film is saved and opened as fast as the disk takes its bytes. */

import { normalizeProject } from '#core/document/project.ts';
import { registerMedia, releaseMedia } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { snapshotProjectFile } from '#page/export/file-sink.ts';
import { saveProjectDocument } from '#page/files/project-save.ts';
import { readVimbrelFile } from '#page/files/read-package.ts';
import { fingerprintBlob } from '#page/media/media-tasks.ts';
import { type Measurement, measureByTurns, ratio } from './measure.ts';

declare const browserMemory: () => Promise<number>;

const MIB = 2 ** 20;
const GIB = 2 ** 30;
const disk = await navigator.storage.getDirectory();

/**
 * Writes the parts one after the other and hands back the file on disk. The stream has to be
 * closed first, since what is written reaches the file only then.
 */
async function fileOf(name: string, parts: readonly (Blob | Uint8Array<ArrayBuffer>)[]): Promise<File> {
  const handle = await disk.getFileHandle(name, { create: true });
  const stream = await handle.createWritable();
  for (const part of parts) await stream.write(part);
  await stream.close();
  return handle.getFile();
}

const noise = new Uint8Array(64 * MIB);
// One call of getRandomValues fills at most 65,536 bytes, so the block is filled in 1,024 steps.
// Sixteen uses of the same block then make up the gigabyte.
for (let at = 0; at < noise.length; at += 65536) crypto.getRandomValues(noise.subarray(at, at + 65536));
const film = await fileOf('film.mp4', Array(GIB / noise.length).fill(noise));

const projectFile = await disk.getFileHandle('project.vbrv', { create: true });

/**
 * The film is registered for one save and released after it, because the document refers to it by
 * the address that registering gives.
 */
async function save(file: Blob): Promise<void> {
  const src = registerMedia(file);
  const project: Project = normalizeProject({
    durationInFrames: 60,
    layers: [{ src, video: { duration: 60 } }],
  } as never);
  await saveProjectDocument({
    name: 'project',
    getContent: async () => ({ project, history: null, entry: null }),
    pickFile: async () => projectFile,
  });
  releaseMedia(src);
}

async function open(): Promise<void> {
  const { layers } = await readVimbrelFile(await projectFile.getFile(), { copyWith: snapshotProjectFile });
  // Its copy on the private disk goes with it.
  for (const { src } of layers!) releaseMedia(src);
}

/**
 * A slice is a new blob over the same bytes, here with a video type. This one gets its checksum
 * before the clock starts, while the case below that saves without it cuts a fresh slice in every
 * run.
 */
const imported = film.slice(0, film.size, 'video/mp4');
await fingerprintBlob(imported);

/** Beside them memory is looked at: a film that is held in it would show. */
const before = await browserMemory();
/**
 * Starts at the idle value, so the difference printed at the end cannot be negative.
 */
let peak = before;
const timer = setInterval(async () => {
  peak = Math.max(peak, await browserMemory());
}, 250);
const works = {
  'write 1 GiB as one blob': async () => void (await fileOf('copy.mp4', [film])),
  // An import has the film's checksum made at once.
  'save a project with it': () => save(imported),
  'save it before that is made': () => save(film.slice(0, film.size, 'video/mp4')),
  'open the project': open,
};
const taken: Record<string, Measurement> = await measureByTurns(works, 3);
clearInterval(timer);
/**
 * The names come in the order in which the works are written above, so the four variables have to
 * keep that order.
 */
const [blob, saved, savedAtOnce, opened] = Object.keys(works).map((name) => taken[name]!);
ratio('saving, beside one blob', saved!, blob!);
ratio('saving right after the import, beside one blob', savedAtOnce!, blob!);
ratio('opening, beside one blob', opened!, blob!);
console.log(
  `  ${'most memory above that of an idle page'.padEnd(48)} ${(peak - before).toFixed(0).padStart(9)} MiB`,
);
for (const name of ['film.mp4', 'copy.mp4', 'project.vbrv']) await disk.removeEntry(name);
