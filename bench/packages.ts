/** Project files on disk: writing a gigabyte of media, an autosave of 500 clips, and opening what has not changed. */
import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { writePackage } from '#desktop/service/packages/package-writer.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { startProjectService } from '#desktop/service/project-service.ts';
import { sha } from '#desktop/system/digest.ts';
import { measureAsync, ratio } from './measure.ts';

const run = promisify(execFile);
const MIB = 2 ** 20;
const folder = await mkdtemp(join(tmpdir(), 'bench-packages-'));

/** Bytes that no disk can shorten. */
function noise(size: number, seed: number): Buffer {
  // The length is cut to a whole number, so a size that is no multiple of four loses its
  // remainder.
  const words = new Uint32Array(size / 4);
  let state = seed;
  for (let index = 0; index < words.length; index++) {
    // Math.imul keeps the low 32 bits of the product, which a plain multiplication would round
    // away, and the final "| 0" wraps the sum. The same seed therefore gives the same bytes in
    // each run, and a negative state is stored as its unsigned counterpart.
    state = (Math.imul(state, 1664525) + 1013904223) | 0;
    words[index] = state;
  }
  // The buffer shares the memory of the words; nothing is copied.
  return Buffer.from(words.buffer);
}

async function writeMedia(): Promise<void> {
  const media = join(folder, 'media');
  await mkdir(media);
  for (let index = 0; index < 16; index++) {
    // Sixteen files of 64 MiB make the gigabyte. Each has a seed of its own, so no two are equal.
    await writeFile(join(media, `${index}.mp4`), noise(64 * MIB, index + 1));
  }
  const items = (await readdir(media)).map((name) => ({ name: `media/${name}`, file: join(media, name) }));
  const target = join(folder, 'film.vbrv');
  const copy = join(folder, 'copy');
  await writePackage(target, items, { incremental: false });
  // Both end with their bytes on the disk.
  const copied = await measureAsync('cp and sync of 1 GiB', async () => {
    // With the folder still there, cp would put the media inside it as a subfolder, and the sync
    // would not name the copied files.
    await rm(copy, { recursive: true, force: true });
    // After -c and its script, sh takes the next arguments as $0 and $1, so the paths need no
    // escaping.
    await run('sh', ['-c', 'cp -r "$0" "$1" && sync "$1"/*', media, copy]);
  });
  const packed = await measureAsync('package of 1 GiB of media', async () => {
    await rm(target, { force: true });
    await writePackage(target, items);
  });
  ratio("speed against cp's", copied, packed);
  // The last measured runs leave both the copy and the package behind. They go here, before the
  // next benchmark fills the same folder.
  await Promise.all([rm(copy, { recursive: true }), rm(media, { recursive: true }), rm(target)]);
}

async function saveAndOpen(): Promise<void> {
  const root = join(folder, 'project');
  await mkdir(join(root, 'media'), { recursive: true });
  const sources: string[] = [];
  for (let index = 0; index < 40; index++) {
    const bytes = noise(2 * MIB, index + 1);
    // Each file is named after the digest of its bytes, and packFolder is told so below by
    // contentAddressed.
    sources.push(`media/${sha(bytes)}.mp4`);
    await writeFile(join(root, sources[index]!), bytes);
  }
  const effect = { preset: 'shake', strength: 0.5, speed: 1, fade: 0 };
  // Clip i fills second i to i + 1. Forty files serve 500 clips, so each is used 12 or 13 times,
  // and each of the 20 tracks holds 25 clips.
  const layers = Array.from({ length: 500 }, (_, index) => ({
    ...{
      id: `clip-${index}`,
      name: `Clip ${index}`,
      trackId: `track-${index % 20}`,
      src: sources[index % 40],
    },
    placement: { x: 0, y: 0, scale: 1 },
    timing: { start: index, end: index + 1 },
    effects: [{ id: `effect-${index}`, start: index, end: index + 1, effect, enabled: true }],
  }));
  const project = { layers, step: 0 };
  await writeFile(join(root, 'project.vimbrel'), JSON.stringify(project));
  const target = join(folder, 'project.vbrv');
  await packFolder(root, target, { contentAddressed: true });

  const cache = join(folder, 'cache');
  // Each opening gets the same package and the same cache folder, so what one leaves there is
  // there for the next.
  const open = () => startProjectService({ target, cache });
  const first = await open();
  const assets = await fetch(`${first.base}project`)
    .then((response) => response.json())
    .then((document) => document.assets);
  await measureAsync(
    'autosave of 500 clips into a single-file project',
    async () => {
      // The counter makes each save differ from the one before it.
      project.step += 1;
      const response = await fetch(`${first.base}project`, {
        method: 'PUT',
        body: JSON.stringify({ format: 'vimbrel-save', project: { ...project, assets }, history: null }),
        headers: { 'X-Vimbrel-Editor': first.editorAuthorization },
      });
      // A refused save would otherwise count as a quick one.
      if (!response.ok) throw new Error(await response.text());
    },
    { times: 25 },
  );
  await first.close();

  const again = await measureAsync('opening it again, unchanged', async () => (await open()).close());
  const anew = await measureAsync('opening it for the first time', async () => {
    // Emptying the cache is part of the measured time.
    await rm(cache, { recursive: true, force: true });
    await (await open()).close();
  });
  ratio('the first opening', anew, again);
}

try {
  await writeMedia();
  await saveAndOpen();
} finally {
  await rm(folder, { recursive: true, force: true });
}
