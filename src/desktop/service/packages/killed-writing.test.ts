/**
 * The application is killed after each single change that it makes on the disk while it saves, and while the next start puts edits aside.
 * The start after that shows or offers the newest state that had been written whole.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';
import { editsOfDeleted } from './deleted-projects.ts';
import { packFolder } from './packing.ts';

vi.setConfig({ testTimeout: 300_000 });

/** How many changes the disk still takes. */
const disk = vi.hoisted(() => ({ left: Number.POSITIVE_INFINITY }));

vi.mock('node:fs/promises', async (importOriginal) => {
  const { withDisk } = await import('../testing/disk.ts');
  return withDisk(await importOriginal(), () => {
    // Once the count is used up, each later change fails as well, since a program that was killed
    // writes nothing more.
    if (disk.left === 0) throw new Error('killed');
    disk.left--;
  });
});

const workshop = createWorkshop();
afterAll(workshop.close);

interface Film {
  /** What is opened. */
  file: string;
  /** Another place for it. */
  copy: string;
  /**
   * Each film has its own, so what is found in it can only come from this one.
   */
  cache: string;
  open(): Promise<Served>;
}

let count = 0;
async function makeFilm({ isFolder = false }): Promise<Film> {
  const layers = [{ id: 'a', name: 'a', src: 'a.png' }];
  // The step numbers the states: 0 is what the project starts with, and an edit saves a higher
  // one, so the newest is the highest.
  const content = { 'project.vimbrel': { step: 0, layers }, 'a.png': picture('a') };
  const folder = workshop.write(content, `${++count}/Film`);
  const file = isFolder ? folder : `${folder}.vbrv`;
  if (!isFolder) await packFolder(folder, file, { contentAddressed: true });
  const cache = join(workshop.folder, `${count}`, 'cache');
  const open = () => workshop.serve(file, { cache, stageLegacy: true });
  return { file, copy: join(folder, '..', 'Copy.vbrv'), cache, open };
}

/** Saves as the editor does. A long undo history doesn't come along. */
async function save(service: Served, step: number, { isLong = false, status = 204 } = {}): Promise<void> {
  const { project, revision } = await service.read();
  // For step 2 these are the states 0, 1 and 2 with index 2, so the history alone also has the
  // newest state.
  const entries = Array.from({ length: step + 1 }, (_, index) => ({ ...project, step: index }));
  const meta = entries.map(() => ({ label: 'Edit', time: '10:00' }));
  const history = isLong ? undefined : { index: step, meta, entries };
  const body = { format: 'vimbrel-save', project: entries[step], history };
  expect((await service.save(body, revision)).status).toBe(status);
}
/**
 * The answer is 500 as the package can't be written, but the edit still has to be found at the
 * next start.
 */
const refusedSave = (service: Served, step: number) => save(service, step, { status: 500 });

/** As the application does when the project itself takes no save. */
async function saveAs({ copy, cache }: Film, service: Served): Promise<void> {
  await service.exportFile(copy, { includeHistory: true, unsaved: await service.refusedWork() });
  const successor = await workshop.serve(copy, { cache });
  try {
    await service.giveWayToCopy(successor);
    // Given up last, when the copy is written, open and has taken over. After a kill at an earlier
    // point the work must still be found, here or in the copy.
    await service.giveUpRefused();
  } finally {
    await successor.close();
  }
}

/** Of a folder that has all its media. */
function stepIn(folder: string): number {
  const { step, layers } = JSON.parse(readFileSync(join(folder, 'project.vimbrel'), 'utf8'));
  // statSync throws for a medium that is missing, so a state without its films doesn't count as
  // found.
  for (const { src } of layers) statSync(join(folder, src));
  return step;
}

/** The newest that any document or undo history in the cache has. */
function newestIn(cache: string): number {
  const names = readdirSync(cache, { recursive: true, encoding: 'utf8' });
  const texts = names
    .filter((name) => /\.(json|vimbrel)$/.test(name))
    .map((name) => readFileSync(join(cache, name), 'utf8'));
  // Searches the text and doesn't parse it, since a document may be half written. Without any
  // match the result is -Infinity, which asks for nothing.
  return Math.max(
    ...texts.flatMap((text) => Array.from(text.matchAll(/"step": ?(\d+)/g), ([, step]) => +step!)),
  );
}

interface Found {
  shown?: number;
  offered?: number;
}

/** What a person finds when they start the application and open the film. */
async function start({ file, copy, cache, open }: Film): Promise<Found> {
  // Edits of a deleted project are offered before anything is opened, and end the start. Otherwise
  // the copy goes before the original, as it is the later place of the work.
  const [edits] = await editsOfDeleted(cache, () => {});
  if (edits) return { offered: stepIn(edits.place) };
  const isCopied = existsSync(copy);
  if (!isCopied && !existsSync(file)) return {};
  const service = await (isCopied ? workshop.serve(copy, { cache }) : open());
  try {
    const { step: shown } = (await service.read()).project;
    return service.putAside ? { shown, offered: stepIn(service.putAside) } : { shown };
  } finally {
    await service.close();
  }
}

interface Case {
  isFolder?: boolean;
  before?(film: Film, service: Served): Promise<unknown>;
  killed(film: Film, service: Served): Promise<unknown>;
}

/** The package is nowhere while the first edit is saved. Then it has another place, or its own again. */
async function refuseOnce({ file }: Film, service: Served, place = file): Promise<void> {
  renameSync(file, `${file}.away`);
  await refusedSave(service, 1);
  renameSync(`${file}.away`, place);
}

/** Another program has begun to write the work copy's document. */
async function saveBesideHalf(_: Film, service: Served): Promise<void> {
  const { project, revision } = await service.read();
  writeFileSync(service.projectPath, '{"layers": [');
  const body = { format: 'vimbrel-save', project: { ...project, step: 1 } };
  // The answer is a conflict, as the document isn't the one that was read. Step 1 still has to be
  // found later if it reached the cache.
  expect((await service.save(body, revision)).status).toBe(409);
}

/** Nothing says that the program that has deleted it writes another one. */
async function saveWithoutDocument(_: Film, service: Served): Promise<void> {
  const { revision } = await service.read();
  rmSync(service.projectPath);
  // Reading still gives the project though its document is gone, and the revision from before is
  // still taken.
  const { project } = await service.read();
  expect((await service.save({ ...project, step: 1 }, revision)).status).toBe(204);
}

/** As programs do that clean up caches. */
async function saveWithoutCopy(_: Film, service: Served): Promise<void> {
  const { project, revision } = await service.read();
  rmSync(service.root, { recursive: true });
  expect((await service.save({ ...project, step: 1 }, revision)).status).toBe(204);
}

/**
 * What before does happens on a disk without limit; only the changes from killed on are counted.
 * Where killed is start, the first start is broken off and the next one is checked.
 */
const cases: Record<string, Case> = {
  'a save': { killed: (_, service) => save(service, 1) },
  'a save without the undo history': {
    before: (_, service) => save(service, 1),
    // The document gets to step 2, while the last history that was sent ends at step 1.
    killed: (_, service) => save(service, 2, { isLong: true }),
  },
  'the first save after the package was deleted': {
    before: async ({ file }) => rmSync(file),
    killed: (_, service) => refusedSave(service, 1),
  },
  'a later save after the package was deleted': {
    async before({ file }, service) {
      rmSync(file);
      await refusedSave(service, 1);
    },
    killed: (_, service) => refusedSave(service, 2),
  },
  'an agent’s save after the package didn’t take the person’s': {
    before: refuseOnce,
    async killed(_, service) {
      const { project, revision } = await service.read();
      // The markers leave the step as it was read, so the case asks whether the person's step
      // survives the agent's save.
      const markers = [{ id: 'agent', time: 1 }];
      expect((await service.apply({ ...project, markers }, revision)).status).toBe(204);
    },
  },
  'a save beside a half written document': { killed: saveBesideHalf },
  'a save beside a half written document, without a file of its own': {
    isFolder: true,
    killed: saveBesideHalf,
  },
  'a save after the document was deleted': { killed: saveWithoutDocument },
  'a save after the document was deleted, without a file of its own': {
    isFolder: true,
    killed: saveWithoutDocument,
  },
  'a save after the work copy was deleted': { killed: saveWithoutCopy },
  'a save after the work copy was deleted, without a file of its own': {
    isFolder: true,
    killed: saveWithoutCopy,
  },
  'a save of a project without a file of its own': {
    isFolder: true,
    before: (_, service) => save(service, 1),
    killed: (_, service) => save(service, 2),
  },
  'saving a project without a file of its own as a package': {
    isFolder: true,
    before: (_, service) => save(service, 1),
    killed: saveAs,
  },
  'saving a deleted package as another one': {
    async before({ file }, service) {
      rmSync(file);
      await refusedSave(service, 1);
    },
    killed: saveAs,
  },
  'a start after the package was deleted': {
    async before({ file }, service) {
      rmSync(file);
      await refusedSave(service, 1);
      await service.close();
    },
    killed: start,
  },
  'a start after the package didn’t take a save, and got another name': {
    async before(film, service) {
      await refuseOnce(film, service, film.copy);
      await service.close();
    },
    killed: start,
  },
  'a start after the package didn’t take a save, and another program wrote its copy': {
    async before(film, service) {
      await refuseOnce(film, service);
      await service.close();
      // This has step 0, so a start that shows it must offer the person's step 1 beside it.
      writeFileSync(service.projectPath, JSON.stringify({ step: 0, name: 'theirs', layers: [] }));
    },
    killed: start,
  },
  'a start after another program wrote the project folder': {
    isFolder: true,
    async before({ file }, service) {
      await save(service, 1);
      await service.close();
      writeFileSync(join(file, 'project.vimbrel'), JSON.stringify({ step: 0, name: 'theirs', layers: [] }));
    },
    killed: start,
  },
};

test.each(Object.entries(cases))('%s', async (_name, { isFolder, before, killed }) => {
  const lost: object[] = [];
  // Round by round the disk takes one change more. If saving and closing make 5 changes, rounds 0
  // to 5 use up the count, and round 6 has one left over, which ends the loop.
  for (let changes = 0, isOver = false; !isOver; changes++) {
    const film = await makeFilm({ isFolder });
    const service = await film.open();
    await before?.(film, service);
    const known = newestIn(film.cache);
    disk.left = changes;
    // A failure is kept and not thrown, also one of an expectation, since it is normal when the
    // program is killed. Only the last round must pass.
    const failure = await killed(film, service).then(
      () => null,
      (error) => error,
    );
    // Closing can be killed as well, so it comes before the limit is lifted, and its changes count
    // too.
    await service.close().catch(() => {});
    isOver = disk.left > 0;
    disk.left = Number.POSITIVE_INFINITY;
    if (isOver) expect(failure).toBeNull();

    // What was known before the kill stays owed even if the cache has lost it since. What killed
    // wrote counts as soon as it can be read there.
    const newest = Math.max(known, newestIn(film.cache));
    const { shown = 0, offered } = await start(film);
    // An offer must be newer than what is shown: shown 0 with offered 1 is right, while shown 1
    // with offered 1 goes on the list.
    const isOlder = offered !== undefined && offered <= shown;
    // Collected rather than expected at once, so a failure lists every number of changes after
    // which a state gets lost.
    if (isOlder || Math.max(shown, offered ?? 0) < newest) lost.push({ changes, newest, shown, offered });
  }
  expect(lost).toEqual([]);
});
