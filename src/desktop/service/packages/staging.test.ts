/*
 * Runs the opening, saving, moving and closing of projects against real files: archives packed for
 * the occasion, plain project folders, and the work copies that a service makes of either. A
 * typical test serves a target, reads a project with its revision, saves with that revision, and
 * closes. It then harms, moves or replaces something on disk and serves the target again to see
 * what survived. `count`, `folder` and `archive` are set anew before each test, while the workshop
 * and its cache stay for the whole run. Whatever looks at that cache therefore compares with an
 * earlier state or filters by name. The closing step matters, because a copy that is still in use
 * is treated differently from one left by an ended service.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { type CraftedEntry, craftZip, text } from '#core/formats/testing/craft-zip.ts';
import { readVimbrelFile } from '#page/files/read-package.ts';
import { sha } from '../../system/digest.ts';
import type { StartProgress } from '../project-service.ts';
import { resolveTarget } from '../targets.ts';
import { connectEditor } from '../testing/fake-editor.ts';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';
import { packFolder } from './packing.ts';
import { dropSpareCopies } from './spare-copies.ts';
import { unpackPackage } from './unpacking.ts';

/**
 * One workshop serves the whole run, so the copies of earlier tests remain in its cache until
 * `afterAll`. A test that counts what lies in `cache/projects` has to count before it acts and
 * compare afterwards; a fixed number would depend on which tests ran first.
 */
const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * The name equals the id, so a list of damaged media, which goes by clip names, can be compared
 * with plain ids such as 'beach' or 'new'.
 */
const clip = (id: string, src: string) => ({ id, src, name: id });
const document = { name: 'Film', layers: [clip('a', 'photos/A.png'), clip('b', 'photos/same.png')] };
/**
 * Each picture has a part to play. A.png and same.png hold equal bytes and become one medium,
 * gone.png is named only by an undo step, and unused.png by nothing at all. Four pictures in the
 * folder thus come down to two in the work copy: the shared one and the one for undo.
 */
const files = {
  'project.vimbrel': document,
  'history.json': { index: 0, meta: [], entries: [{ layers: [clip('gone', 'photos/gone.png')] }] },
  'photos/A.png': picture('a'),
  'photos/same.png': picture('a'),
  'photos/gone.png': picture('gone'),
  'photos/unused.png': picture('unused'),
};

/**
 * The checksum is wrong on purpose. It survives `withChecksums`, because the entry's own fields
 * are spread over the computed ones there.
 */
const damaged = { data: picture('a'), crc: 1 };

let count = 0;
let folder: string;
let archive: string;
// The number goes up before it is used, so each test gets a folder that no earlier one has
// touched, and a path for which the shared cache has no copy yet. The archive lies beside
// `folder`, not in it; otherwise packing the folder again could meet its own result.
beforeEach(async () => {
  folder = workshop.write(files, `${++count}/project`);
  archive = join(folder, '..', 'Film.vbrv');
  await packFolder(folder, archive, { contentAddressed: true });
});

/**
 * `zipinfo -1` prints one name per line in the order of the archive's directory. Comparing two of
 * these lists with `toEqual` therefore checks the order of the entries as well as their presence.
 */
const entries = () => execFileSync('zipinfo', ['-1', archive]).toString().trim().split('\n');
/**
 * An independent program judges the archive. When `unzip -t` ends with an error code,
 * `execFileSync` throws, so a damaged file fails a test by that exception even before the text is
 * looked at.
 */
const accepted = () => execFileSync('unzip', ['-t', archive]).toString().includes('No errors detected');
/**
 * Takes whichever name the directory lists first, so it suits tests for which any medium will do.
 * With an empty folder `join` gets undefined and throws, which makes the helper an assertion that
 * there is a medium.
 */
const firstMedium = (root: string) => join(root, 'media', readdirSync(join(root, 'media'))[0]!);
/**
 * Lists what was put aside by all tests so far, not only by the current one. Callers compare
 * lengths before and after, or filter by the name of their own work copy.
 */
const recoveries = () =>
  readdirSync(join(workshop.folder, 'cache', 'projects')).filter((name) => name.includes('.recovery-'));

describe('a single-file project', () => {
  test('is served from a copy, written back on every save, and opened again without reading its media', async () => {
    expect(accepted()).toBe(true);
    // The order counts here, not just the presence: the type comes first, and the document and the
    // index of media precede the history. Only the first four names are compared, as those of the
    // media depend on their content.
    expect(entries().slice(0, 4)).toEqual([
      'mimetype',
      'project.vimbrel',
      'media.index.json',
      'history.json',
    ]);
    const first = await workshop.serve(archive);
    const { project, revision } = await first.read();
    // Equal files are one; the library lists what each clip uses, and not what only an undo step needs.
    expect(new Set(project.layers.map((layer: { src: string }) => layer.src)).size).toBe(1);
    expect(project.assets.map(({ name }: { name: string }) => name)).toEqual(['a', 'b']);
    expect((await first.call('GET', `files/${project.layers[0].src}`)).bytes).toEqual(picture('a'));

    await first.save({ ...project, layers: project.layers.slice(0, 1), note: 'saved' }, revision);
    expect(accepted()).toBe(true);
    await first.close();

    // The memory stick was plugged in again, where it and its files get other numbers.
    const marker = join(first.root, '.vimbrel-source.json');
    // Rewrites the first two numbers of the stored signature and leaves the rest: "66:1234:…"
    // becomes "0:0:…". The first one is the device, which is also how `isDeleted` reads it. The
    // next start must still recognise the copy as belonging to this package.
    writeFileSync(marker, readFileSync(marker, 'utf8').replace(/(?<="signature":")\d+:\d+/, '0:0'));
    const phases: string[] = [];
    const second = await workshop.serve(archive, { onProgress: ({ phase }) => phases.push(phase) });
    // The set folds repeated reports of a phase into one and keeps their first order. That
    // 'archive' is absent is the point: the copy was checked and taken again, and not unpacked
    // once more.
    expect([...new Set(phases)]).toEqual(['index', 'cache', 'verify']);
    expect((await second.read()).project).toMatchObject({ note: 'saved', layers: [{ id: 'a' }] });
    expect(second.projectId).toBe(first.projectId);
  });

  test('is read anew where another one of the same size and time has taken its place', async () => {
    const time = new Date(2027, 0, 1);
    // Makes a package whose size and time can't tell it from its sibling. The two notes have the
    // same letters in another order, so the documents are equally long, and both files get the
    // same fixed time. The expectation on the sizes below guards this premise; without it the test
    // could pass for the wrong reason.
    async function packed(note: string) {
      const folder = workshop.write({ 'project.vimbrel': { layers: [], note } }, `${count}/${note}`);
      await packFolder(folder, `${folder}.vbrv`, { contentAddressed: true });
      utimesSync(`${folder}.vbrv`, time, time);
      return `${folder}.vbrv`;
    }
    const [file, other] = [await packed('abcd'), await packed('dcba')];
    expect(statSync(other).size).toBe(statSync(file).size);
    await (await workshop.serve(file)).close();
    renameSync(other, file);
    expect((await (await workshop.serve(file)).read()).project.note).toBe('dcba');
  });

  test('opens again without the media that neither its document nor an undo step names any more', async () => {
    const first = await workshop.serve(archive);
    const media = () => readdirSync(join(first.root, 'media')).sort();
    const named = media();
    expect(named).toHaveLength(2);
    // The planted file is sound, with a name that matches its content, so nothing but the lack of
    // a reference can be the reason for its removal. It is written before the close, and the
    // second start has to clear it away while keeping the same work folder.
    writeFileSync(join(first.root, 'media', `${sha(picture('deleted'))}.png`), picture('deleted'));
    await first.close();
    const second = await workshop.serve(archive);
    expect(second.root).toBe(first.root);
    expect(media()).toEqual(named);
  });

  test('without media opens again when something has removed the empty folder for them', async () => {
    const words = workshop.write({ 'project.vimbrel': { layers: [] } }, `${count}/words`);
    const file = `${words}.vbrv`;
    await packFolder(words, file, { contentAddressed: true });
    const first = await workshop.serve(file);
    await first.close();
    // `rmdirSync` refuses a folder with something in it and one that isn't there. So this line
    // also shows that the copy had a media folder and that it was empty.
    rmdirSync(join(first.root, 'media'));
    expect((await workshop.serve(file)).root).toBe(first.root);
  });

  // Programs clean up caches, and a power cut empties files that were just written.
  test.each([
    ['an emptied medium', (root: string) => writeFileSync(firstMedium(root), '')],
    ['a missing medium', (root: string) => rmSync(firstMedium(root))],
    ['half a document', (root: string) => truncateSync(join(root, 'project.vimbrel'), 99)],
    ['half a history', (root: string) => truncateSync(join(root, 'history.json'), 9)],
    ['no history', (root: string) => rmSync(join(root, 'history.json'))],
  ])('is whole again when its copy has %s', async (_name, harm) => {
    const first = await workshop.serve(archive);
    await first.close();
    const before = entries();
    // The harm has to come between the close and the next start, as a running service may restore
    // its copy by itself. Afterwards the medium, the history and a save must all work, and the
    // archive must list the same entries as before, which shows that the loss in the copy didn't
    // spread to the file.
    harm(first.root);
    const second = await workshop.serve(archive);
    const { project, revision } = await second.read();
    expect((await second.call('GET', `files/${project.layers[0].src}`)).bytes).toEqual(picture('a'));
    expect((await second.call('GET', 'history')).status).toBe(200);
    expect((await second.save({ ...project, note: 'saved' }, revision)).status).toBe(204);
    expect(entries()).toEqual(before);
  });

  test('keeps its undo steps when a program cleans up the cache while it is open', async () => {
    const service = await workshop.serve(archive);
    const before = entries();
    const { project, revision } = await service.read();
    rmSync(service.root, { recursive: true });
    // The whole work folder is gone at this moment, and the save must nevertheless succeed. The
    // unchanged list of entries shows that the history and the media of the undo steps stayed in
    // the package, though the copy could no longer supply them.
    expect((await service.save({ ...project, note: 'saved' }, revision)).status).toBe(204);
    expect(entries()).toEqual(before);
    rmSync(service.root, { recursive: true });
    // The service brings the folder back on its own some time after it vanished, so a single
    // request could come too early. The history is asked for repeatedly, for five seconds at most.
    await expect.poll(async () => (await service.call('GET', 'history')).status, { timeout: 5000 }).toBe(200);
  });

  test('never takes a damaged medium into its file', async () => {
    const service = await workshop.serve(archive);
    const { project, revision } = await service.read();
    const before = readFileSync(archive);
    const src = `media/${'0'.repeat(64)}.png`;
    // The file is there but empty, which is what a write that never finished leaves. A test for
    // mere existence would let it through. The save has to be refused as a whole, and the archive
    // is compared byte by byte to show that no part of it got in.
    writeFileSync(join(service.root, src), '');
    const layers = [...project.layers, clip('new', src)];
    expect((await service.save({ ...project, layers }, revision)).status).toBe(500);
    expect(readFileSync(archive)).toEqual(before);
  });

  test.each([
    ['is touched', () => utimesSync(archive, new Date(), new Date(Date.now() + 5000))],
    [
      'is replaced by an identical copy',
      () => {
        // Copying and then renaming puts the same bytes under the same path as another file, so
        // its identity differs while its content doesn't. Writing over the archive in place would
        // not bring that about.
        copyFileSync(archive, `${archive}.new`);
        renameSync(`${archive}.new`, archive);
      },
    ],
    ['has the beginning of a failed save behind its end', () => appendFileSync(archive, 'PK half a save')],
    ['lost a medium of its copy', (root: string) => rmSync(firstMedium(root))],
    ['has a damaged medium in its copy', (root: string) => writeFileSync(firstMedium(root), 'x')],
  ])('goes on saving when it %s', async (_name, harm) => {
    const service = await workshop.serve(archive);
    const { project, revision } = await service.read();
    // The harm is done before each of two saves, as the first one could succeed merely with what
    // was remembered from the opening. The first round uses the revision read before the harm, and
    // the second has to read a fresh one because the save has changed it.
    for (const note of ['one', 'two']) {
      harm(service.root);
      const { revision: now } = note === 'one' ? { revision } : await service.read();
      expect((await service.save({ ...project, note }, now)).status).toBe(204);
    }
    await service.close();
    expect((await (await workshop.serve(archive)).read()).project).toMatchObject({ note: 'two' });
    expect(accepted()).toBe(true);
  });

  test('opens while another program goes on saving it', async () => {
    const writer = await workshop.serve(archive);
    const { project } = await writer.read();
    let isOver = false;
    const saving = (async () => {
      // The writer saves without a pause until the readers are done. Even steps keep both clips
      // and odd ones drop the first, so the content goes back and forth. The revision is read in
      // each round, since the one before has been used up by the previous save.
      for (let step = 0; !isOver; step++) {
        // Without one of its media a package is written as a whole.
        const layers = project.layers.slice(step % 2);
        const assets = project.assets.slice(step % 2);
        const { revision } = await writer.read();
        expect((await writer.save({ ...project, note: step, layers, assets }, revision)).status).toBe(204);
      }
    })();
    for (let round = 0; round < 12; round++) {
      const copy = join(workshop.folder, `${count}/read ${round}`);
      // Each round unpacks into a folder of its own, so that nothing from an earlier round can
      // hide a gap. A medium that the unpacked document names must exist with some content;
      // `statSync` throws for a missing one.
      await unpackPackage(archive, copy);
      const { layers } = JSON.parse(readFileSync(join(copy, 'project.vimbrel'), 'utf8'));
      for (const { src } of layers) expect(statSync(join(copy, src)).size).toBeGreaterThan(0);
    }
    // The flag has to be set before the wait, because the writer's loop ends by nothing else.
    // Awaiting it also brings a failed save in that loop to light.
    isOver = true;
    await saving;
  });

  test('opens though another program makes it shorter just then', async () => {
    const shorter = join(folder, '..', 'Shorter.vbrv');
    await packFolder(folder, shorter, { project: { layers: [], note: 'theirs' } as never });
    const handle = await open(archive);
    const { stat } = handle;
    await handle.close();
    const looking = vi.spyOn(Object.getPrototypeOf(handle), 'stat');
    onTestFinished(() => looking.mockRestore());
    // Only the first look at the file is tampered with. It returns the details of the long
    // archive, and just before the caller gets them the shorter content is copied over it in
    // place. The size is then out of date while the handle stays open. Later calls reach the real
    // method, so a second attempt sees the file as it is.
    looking.mockImplementationOnce(async function (this: FileHandle) {
      const info = await stat.call(this);
      copyFileSync(shorter, archive);
      return info;
    });
    const copy = join(workshop.folder, `${count}/read`);
    await unpackPackage(archive, copy);
    expect(readFileSync(join(copy, 'project.vimbrel'), 'utf8')).toContain('theirs');
  });

  test('bears the name of its file', async () => {
    await (await workshop.serve(archive)).close();
    const renamed = join(folder, '..', 'Holidays.vbrv');
    renameSync(archive, renamed);
    // The document inside still says 'Film', so the new name can only come from the file.
    expect((await (await workshop.serve(renamed)).read()).project.name).toBe('Holidays');
  });

  test('that changed elsewhere is never overwritten, and its new content is opened next time', async () => {
    const service = await workshop.serve(archive);
    const { project, revision } = await service.read();
    const before = readFileSync(service.projectPath);
    // The archive is replaced while a service has it open. The history sent along with the
    // following save matters as well: document and history must be refused together, or the copy
    // would hold one of each kind.
    await packFolder(folder, archive, { project: { layers: [], note: 'theirs' } as never });
    const bytes = readFileSync(archive);

    const history = { index: 0, meta: [], entries: [{ layers: [] }] };
    const refused = await service.save(
      { format: 'vimbrel-save', project: { ...project, note: 'lost' }, history },
      revision,
    );
    expect(refused).toMatchObject({
      status: 500,
      text: 'Project save failed: The .vimbrel file changed outside the app; reopen it before saving',
    });
    expect(readFileSync(archive).equals(bytes)).toBe(true);
    // A refused save has to leave three places alone: the package, the served document and the
    // work folder, where a half-finished `.tmp` file would betray a write that was begun.
    expect(readFileSync(service.projectPath).equals(before)).toBe(true);
    expect((await service.call('GET', 'history')).json.entries).toHaveLength(1);
    expect(readdirSync(service.root).filter((name) => name.endsWith('.tmp'))).toEqual([]);
    await service.close();

    // What the package didn't take is kept beside the fresh copy, until the person throws it away. The clock was set back since the
    // last time.
    workshop.write(
      { 'project.vimbrel': { layers: [], note: 'older' } },
      relative(workshop.folder, `${service.root}.recovery-2999999999999`),
    );
    // The copy planted above bears a number far ahead of the present. Choosing by the greatest
    // number would return the one with 'older', so the expected 'lost' shows that the order is
    // found in another way.
    const { putAside } = await workshop.serve(archive);
    expect(readFileSync(join(putAside!, 'project.vimbrel'), 'utf8')).toContain('lost');
    expect(JSON.parse(readFileSync(join(putAside!, 'history.json'), 'utf8'))).toEqual(history);
    expect(statSync(firstMedium(putAside!)).isFile()).toBe(true);
  });

  test('that a colleague has saved shows so, unless somebody has edits here that it did not take', async () => {
    // Only `setInterval` is faked, so the regular looks at the file follow the test's clock, while
    // requests and file access go on in real time. Faking all timers could leave the requests
    // waiting for ever.
    vi.useFakeTimers({ toFake: ['setInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const service = await workshop.serve(archive);
    await connectEditor(service);
    const { project, revision } = await service.read();
    const layers = [clip('new', 'photos/unused.png')];
    const saveElsewhere = (note: string) =>
      packFolder(folder, archive, { project: { layers, note } as never });
    // Moves the faked clock on by three seconds and then reads. The look that this sets off goes
    // on in the background, so its result may only show in a later call; this is why the caller
    // repeats it for up to 20 seconds.
    const noteLater = async () => {
      vi.advanceTimersByTime(3000);
      return (await service.read()).project.note;
    };

    await saveElsewhere('theirs');
    await vi.waitUntil(async () => (await noteLater()) === 'theirs', 20_000);
    const [{ src }] = (await service.read()).project.layers;
    expect((await service.call('GET', `files/${src}`)).bytes).toEqual(picture('unused'));
    // What the person has begun on the earlier film is merged with it.
    expect((await service.save({ ...project, width: 500 }, revision)).json).toMatchObject({ merged: true });
    // The save was based on the revision before the colleague's. The result has the note and the
    // clip of theirs and the width of ours, as the two sides changed different fields.
    expect((await service.read()).project).toMatchObject({ note: 'theirs', width: 500, layers: [{ src }] });

    await saveElsewhere('newer');
    expect((await service.save({ ...project, width: 600 }, revision)).status).toBe(500);
    // Twenty looks of three seconds make a minute of faked time in which the newer film must not
    // appear. The refused width exists only here, and showing the other file would take it out of
    // the person's sight.
    for (let look = 0; look < 20; look++) expect(await noteLater()).toBe('theirs');
  });

  test('leaves no copy behind after a save that broke off, unless that has more than its file', async () => {
    const first = await workshop.serve(archive);
    const { project, revision } = await first.read();
    await first.save({ ...project, note: 'saved' }, revision);
    await first.close();
    const kept = recoveries().length;
    // The marker is left with nothing but the sign of an unfinished write. `mayHoldEdits` answers
    // true for it, as a missing document hash never equals that of a real document. At the first
    // call the copy still holds just what was saved, so no recovery may result; the second time
    // another note has been written into it.
    const breakOff = () => writeFileSync(join(first.root, '.vimbrel-source.json'), '{"dirty":true}');
    breakOff();
    const second = await workshop.serve(archive);
    expect([second.putAside, recoveries().length]).toEqual([null, kept]);
    await second.close();
    breakOff();
    writeFileSync(second.projectPath, JSON.stringify({ ...project, note: 'lost' }));
    const third = await workshop.serve(archive);
    const { putAside } = third;
    expect(putAside).toContain('.recovery-');
    // It takes no room for media that the present copy has, and goes once its work is in the project.
    expect(statSync(firstMedium(putAside!)).ino).toBe(statSync(firstMedium(third.root)).ino);
    const found = await third.read();
    // Saving the lost note makes the project equal to what was put aside. The next start finds
    // nothing in the recovery that the package lacks, and removes it.
    await third.save({ ...found.project, note: 'lost' }, found.revision);
    await third.close();
    expect([(await workshop.serve(archive)).putAside, existsSync(putAside!)]).toEqual([null, false]);
  });

  describe('what agents exported stays with it', () => {
    const exported = 'renders/export-1.mp4';
    const film = ({ root }: { root: string }) => readFileSync(join(root, exported), 'utf8');
    // An export is written straight into the work copy and isn't part of the archive. It can reach
    // a later copy only by being carried over, which is what these tests look for.
    // `workshop.write` gets a path relative to its own folder, hence the conversion.
    const serveWithFilm = async () => {
      const service = await workshop.serve(archive);
      workshop.write({ [exported]: 'film' }, relative(workshop.folder, service.root));
      return service;
    };
    // Both writes are needed: the marker tells that a save was under way, and the changed document
    // gives the copy something that the package lacks. With the marker alone there would be
    // nothing worth putting aside.
    const breakOff = (root: string, note: string) => {
      writeFileSync(join(root, '.vimbrel-source.json'), '{"dirty":true}');
      writeFileSync(join(root, 'project.vimbrel'), JSON.stringify({ ...document, note }));
    };

    test('when another program replaces it, and after a save that broke off', async () => {
      const first = await serveWithFilm();
      await first.close();
      await packFolder(folder, archive, { project: { layers: [], note: 'other' } as never });
      const second = await workshop.serve(archive);
      // The first copy had an export but no edits, so the export moves on and nothing is put
      // aside. After the break further down the same export has to move once more, this time
      // together with a recovery.
      expect([film(second), second.putAside]).toEqual(['film', null]);
      await second.close();
      breakOff(second.root, 'lost');
      const third = await workshop.serve(archive);
      expect([film(third), third.putAside]).toEqual(['film', expect.stringContaining('.recovery-')]);
    });

    test('when it gets another name, with earlier copies and what agents did', async () => {
      const first = await serveWithFilm();
      await first.close();
      breakOff(first.root, 'lost');
      const second = await workshop.serve(archive);
      expect(second.putAside).not.toBeNull();

      // While it is open its copy stays with it.
      const renamed = join(folder, '..', 'Holidays.vbrv');
      renameSync(archive, renamed);
      const third = await workshop.serve(renamed);
      // The package has a new name, but the service that opened it under the old one is still
      // running. Its copy must stay, and the second service gets one of its own, without an early
      // claim to what was put aside.
      expect([existsSync(second.projectPath), third.putAside]).toEqual([true, null]);
      await second.close();
      // Handing over comes after the close, when nothing writes into the old copy any more. The
      // old folder is then gone and the export is in the new one.
      await second.giveWay(third);
      expect([existsSync(second.root), film(third)]).toEqual([false, 'film']);
      await third.call('POST', 'agent-log', { body: { text: 'seen' }, editor: true });
      await third.close();

      const again = join(folder, '..', 'Trip.vbrv');
      renameSync(renamed, again);
      const phases: string[] = [];
      const last = await workshop.serve(again, { onProgress: ({ phase }) => phases.push(phase) });
      // Without the 'archive' phase the copy under the former name must have been taken over and
      // not unpacked anew. The export, the agents' log and the recovery from two names ago come
      // along with it.
      expect(phases).not.toContain('archive');
      expect([existsSync(third.root), film(last)]).toEqual([false, 'film']);
      expect(readFileSync(join(last.putAside!, 'project.vimbrel'), 'utf8')).toContain('lost');
      expect((await last.read()).project.name).toBe('Trip');
      expect((await last.call('GET', 'agent-log')).text).toContain('seen');
    });
  });

  test('is followed when it, or a folder around it, gets another name while it is open', async () => {
    const trip = join(folder, '..', 'Trip');
    mkdirSync(trip);
    const [moved, named] = [join(`${trip} 2`, 'Film.vbrv'), join(`${trip} 2`, 'Holidays.vbrv')];
    renameSync(archive, join(trip, 'Film.vbrv'));
    const service = await workshop.serve(join(trip, 'Film.vbrv'));
    const save = async (note: string) => {
      const { project, revision } = await service.read();
      return (await service.save({ ...project, note }, revision)).status;
    };
    expect(await save('first')).toBe(204);
    renameSync(trip, `${trip} 2`);
    expect(await save('second')).toBe(204);
    renameSync(moved, named);
    // The two answers have to change together: the old path must no longer count as this project,
    // and the new one must. Otherwise opening either would lead to the wrong window.
    expect([await service.isAt(archive), await service.isAt(named)]).toEqual([false, true]);
    expect([await save('third'), service.sourceFile]).toEqual([204, named]);
    // The folder around it may be a project of its own.
    writeFileSync(join(dirname(named), 'project.vimbrel'), '{}');
    expect(await service.isAt(dirname(named))).toBe(false);
    await service.close();
    const again = await workshop.serve(named);
    expect([(await again.read()).project.note, again.putAside]).toEqual(['third', null]);
  });

  test('goes on in another folder, while another film in its old place opens with a copy of its own', async () => {
    // No other disk is one that certainly stays.
    vi.stubEnv('HOME', workshop.folder);
    const elsewhere = join(folder, '..', 'Films', 'Summer', 'Film.vbrv');
    mkdirSync(dirname(elsewhere), { recursive: true });
    const first = await workshop.serve(archive);
    const save = async (service: Served, note: string) => {
      const { project, revision } = await service.read();
      return (await service.save({ ...project, note }, revision)).status;
    };
    workshop.write({ 'renders/export-1.mp4': 'film' }, relative(workshop.folder, first.root));
    // From here on two films lay claim to one path: the first was moved away while open, and
    // another one now lies where it was. Going by the path, the first service would save over the
    // stranger's file.
    renameSync(archive, elsewhere);
    await packFolder(folder, archive, { project: { layers: [], note: 'other' } as never });
    const other = await workshop.serve(archive);
    expect((await other.read()).project.note).toBe('other');
    // Both services save, and each must reach its own file. The starts at the end prove it: the
    // old place has 'second', the new one 'first'.
    expect([await save(first, 'first'), await save(other, 'second')]).toEqual([204, 204]);
    expect([first.sourceFile, other.projectId === first.projectId]).toEqual([elsewhere, false]);
    expect([await first.isAt(archive), await other.isAt(archive)]).toEqual([false, true]);
    await Promise.all([first.close(), other.close()]);

    const [again, otherAgain] = [await workshop.serve(archive), await workshop.serve(elsewhere)];
    expect((await again.read()).project.note).toBe('second');
    expect((await otherAgain.read()).project.note).toBe('first');
    // The export follows the film that it was made from to its new folder, and doesn't go to the
    // one that took over the old path.
    expect(readdirSync(join(otherAgain.root, 'renders'))).toEqual(['export-1.mp4']);
    expect([again.putAside, otherAgain.putAside]).toEqual([null, null]);
  });

  test.each([
    ['in the trash', '.local/share/Trash/files/Film.vbrv'],
    ['kept by another program', 'Film.vbrv.bak'],
  ])('is not saved when it is %s', async (_name, place) => {
    const service = await workshop.serve(archive);
    const elsewhere = join(folder, '..', place);
    mkdirSync(dirname(elsewhere), { recursive: true });
    renameSync(archive, elsewhere);
    const { project, revision } = await service.read();
    // The service could follow the file to its new place, as it does after an ordinary renaming,
    // but must not save there. Once the file is back, the same revision is accepted, so the
    // refused save hasn't used it up.
    expect((await service.save({ ...project, note: 'lost' }, revision)).status).toBe(500);
    renameSync(elsewhere, archive);
    expect((await service.save({ ...project, note: 'back' }, revision)).status).toBe(204);
  });

  test('has what its former copy holds when the application ended before that was handed over', async () => {
    const first = await workshop.serve(archive);
    const { project, revision } = await first.read();
    const renamed = join(folder, '..', 'Holidays.vbrv');
    renameSync(archive, renamed);
    const second = await workshop.serve(renamed);
    workshop.write({ 'renders/export-1.mp4': 'film' }, relative(workshop.folder, first.root));
    // Two services never write one file.
    expect((await first.save({ ...project, note: 'late' }, revision)).status).toBe(500);
    await second.close();
    // The refused save left nothing in this copy's document, so the edit is written by hand before
    // the close. The handover with `giveWay` is then left out deliberately, as if the application
    // had ended; the next start has to find the old copy and take over its export and its edit.
    writeFileSync(first.projectPath, JSON.stringify({ ...project, note: 'late' }));
    await first.close();

    const last = await workshop.serve(renamed);
    expect(readFileSync(join(last.root, 'renders/export-1.mp4'), 'utf8')).toBe('film');
    expect(readFileSync(join(last.putAside!, 'project.vimbrel'), 'utf8')).toContain('late');
    expect(existsSync(first.root)).toBe(false);
  });

  test('has the edits of all windows that it did not take, as others had replaced it under each', async () => {
    const windows: Served[] = [];
    for (const mark of ['first', 'second', 'third']) {
      const service = await workshop.serve(archive);
      windows.push(service);
      // Each round opens what the round before left, and then replaces the archive under the open
      // window. All three saves are refused one after another, and none of the edits may push out
      // an earlier one.
      await packFolder(folder, archive, { project: { layers: [], note: 'theirs' } as never });
      const { project, revision } = await service.read();
      expect((await service.save({ ...project, note: mark }, revision)).status).toBe(500);
    }
    // The application was killed: nobody has been asked what becomes of them.
    for (const service of windows) await service.close();
    const { root } = await workshop.serve(archive);
    const aside = recoveries().filter((name) => name.startsWith(basename(root)));
    const notes = aside.map((name) => {
      const copy = join(dirname(root), name);
      const { note, layers } = JSON.parse(readFileSync(join(copy, 'project.vimbrel'), 'utf8'));
      // The bare `statSync` is an assertion, as it throws when a medium is missing. An edit that
      // was put aside is of use only together with the media that it names.
      for (const { src } of layers) statSync(join(copy, src));
      return note;
    });
    expect(notes.sort()).toEqual(['first', 'second', 'third']);
  });

  test('shows what was written into its closed copy, also when the disk was full in between', async () => {
    const { root, close } = await workshop.serve(archive);
    await close();
    const copy = join(root, 'project.vimbrel');
    writeFileSync(copy, JSON.stringify({ ...JSON.parse(readFileSync(copy, 'utf8')), note: 'by hand' }));
    // Two levels up from the work copy lies the cache folder that `dropSpareCopies` expects. The
    // note was written into a closed copy, so the document's hash differs from the one in the
    // marker. `isSpare` then says no, and the copy stays although the disk is being cleared.
    await dropSpareCopies(dirname(dirname(root)));
    expect((await (await workshop.serve(archive)).read()).project.note).toBe('by hand');
  });

  test('is unpacked anew when another program replaced it', async () => {
    const first = await workshop.serve(archive);
    await first.close();
    const kept = recoveries().length;
    await packFolder(folder, archive, { project: { layers: [], note: 'other' } as never });
    const second = await workshop.serve(archive);
    expect((await second.read()).project).toMatchObject({ layers: [], note: 'other' });
    // The copy held nothing that its package lacked, so it may be replaced without a trace. This
    // is the counterpart of the cases with edits, where a recovery has to appear.
    expect(recoveries()).toHaveLength(kept);
  });

  test('exports copies, with or without what nothing uses', async () => {
    const service = await workshop.serve(archive);
    const copy = join(folder, '..', 'Copy.vbrv');
    // An export that was killed has left it.
    const abandoned = `${copy}.${'a'.repeat(16)}.tmp`;
    writeFileSync(abandoned, 'half');
    // Sets the time to one second after the beginning of 1970. Age decides here, as a fresh file
    // of this kind could belong to an export that is still running.
    utimesSync(abandoned, 1, 1);
    await service.exportFile(copy, { usedOnly: true });
    expect(existsSync(abandoned)).toBe(false);
    await expect(service.exportFile(copy)).rejects.toThrow('Export needs a new file name');
    await expect(service.exportFile(`${copy}.zip`)).rejects.toThrow('Choose an .vbrv file');
    const all = execFileSync('zipinfo', ['-1', copy]).toString();
    // The one medium is the picture that both clips share. The picture for undo and the unused one
    // are left out because of `usedOnly`. Without any match the result would be null and the
    // expectation would fail as well.
    expect(all.match(/media\/[0-9a-f]{64}\.png/g)).toHaveLength(1);
    const { revision } = await service.read();
    const made = await service.call('POST', 'archive', {
      body: { name: 'Again.vbrv' },
      headers: { 'If-Match': revision },
    });
    expect(made.json).toMatchObject({ package: 'Again.vbrv', copy: true, revision });
    // A revision that is out of date gets 412, and no file may appear: the check has to come
    // before anything is written under the new name.
    const late = await service.call('POST', 'archive', {
      body: { name: 'Late.vbrv' },
      headers: { 'If-Match': 'old' },
    });
    expect([late.status, existsSync(join(folder, '..', 'Late.vbrv'))]).toEqual([412, false]);
  });

  test('leaves nothing of an unpacking that was killed', async () => {
    const { root, close } = await workshop.serve(archive);
    await close();
    const [old, recent] = ['0123456789ab', 'ba9876543210'].map((mark) => `${root}.${mark}.tmp`);
    for (const unfinished of [old!, recent!]) mkdirSync(join(unfinished, 'media'), { recursive: true });
    const anHourAgo = new Date(Date.now() - 3_600_000);
    // The time is set after the folders are made, since creating `media` inside would bring the
    // outer folder's time up to the present again. Of the two only this one then looks abandoned,
    // by an hour.
    utimesSync(old!, anHourAgo, anHourAgo);
    await workshop.serve(archive);
    // The other one may still be at work.
    expect([existsSync(old!), existsSync(recent!)]).toEqual([false, true]);
    rmSync(recent!, { recursive: true });
  });

  test('waits for its last vectors before it closes', async () => {
    const { encodeEmbeddings } = await import('#core/formats/vectors.ts');
    const service = await workshop.serve(archive);
    const vector = { key: 'f'.repeat(64), scale: 1, codes: new Int8Array(256) };
    const body = encodeEmbeddings('r', [vector]);
    await service.call('POST', 'timeline-vectors?recipe=r', { body });
    // The request has been answered, but the vectors aren't in the package yet. This shows that
    // they are written later, and that it is the close which has to wait for them.
    expect(entries()).not.toContain('ai/timeline-embeddings.vbvec');
    await service.close();
    expect(entries()).toContain('ai/timeline-embeddings.vbvec');
    // The catch turns a failed request into a value. An ordinary answer wouldn't be an `Error`, so
    // true means that nothing listens any more after the close.
    expect((await service.call('GET', 'revision').catch((error) => error)) instanceof Error).toBe(true);
  });

  test('has what another program has written into its work copy, once that opens', async () => {
    const service = await workshop.serve(archive);
    // Reads the note out of the archive with another program. Asking the service would only tell
    // what is in its work copy, and the test is about the change getting through to the file.
    const note = () => JSON.parse(execFileSync('unzip', ['-p', archive, 'project.vimbrel']).toString()).note;
    const { project } = await service.read();
    const write = (document: object) => writeFileSync(service.projectPath, JSON.stringify(document));
    // So the shell of Windows writes files.
    writeFileSync(service.projectPath, `\uFEFF${JSON.stringify({ ...project, note: 'first' })}`, 'utf16le');
    await vi.waitFor(() => expect(note()).toBe('first'), 20_000);
    // Repeating the first clip gives two layers with one id, which makes the document invalid
    // though it is sound JSON. The complaint in the service's output is awaited first; only then
    // does the old note in the archive prove that the change was refused and not merely slow.
    write({ ...project, note: 'broken', layers: [...project.layers, project.layers[0]] });
    await vi.waitFor(() => expect(service.lines.join()).toContain('Duplicate'), 20_000);
    expect(note()).toBe('first');
  });

  test('what another program writes into a work copy counts with a byte order mark, too', async () => {
    // Returns the project and the revision from before the foreign write, on purpose: the caller
    // can then apply a change that is based on the older state.
    const writeAs = async (note: string) => {
      const service = await workshop.serve(archive);
      const { project, revision } = await service.read();
      writeFileSync(service.projectPath, `\uFEFF${JSON.stringify({ ...project, note })}`);
      expect((await service.read()).project.note).toBe(note);
      return { service, project, revision };
    };
    await (await writeAs('theirs')).service.close();
    const { service, project, revision } = await writeAs('other');
    expect(project.note).toBe('theirs');
    // Both sides started from 'theirs'; the file now says 'other' and this change says 'mine'. One
    // field changed in two ways gives one conflict. Had the byte order mark kept the foreign text
    // from being read, there would be none.
    expect((await service.apply({ ...project, note: 'mine' }, revision)).json.conflicts).toHaveLength(1);
    await service.close();
  });
});

test('a film is in the library once, with the copy that it is played from, under an id of its own', async () => {
  const hash = (file: Buffer) => createHash('sha256').update(file).digest('hex').slice(0, 32);
  const [copy, camera, other] = ['copy', 'camera', 'other'].map(picture) as [Buffer, Buffer, Buffer];
  // The asset has an id made from the hash of the copy, while its source is another file. An id
  // derived for the film in the same way, from the same bytes, would collide with it. The library
  // has to list the film separately and give it a different id.
  const replaced = { id: `asset-${hash(copy)}`, name: 'Replaced', src: 'media/other.png' };
  const film = { ...clip('film', 'media/copy.png'), originalSrc: 'media/camera.png' };
  const content = {
    'project.vimbrel': { layers: [film], assets: [replaced] },
    ...{ 'media/copy.png': copy, 'media/camera.png': camera, 'media/other.png': other },
  };
  const service = await workshop.serve(workshop.write(content, `${count}/film`), { stageLegacy: true });
  const { assets } = (await service.read()).project;
  expect(assets).toMatchObject([replaced.name, film.name].map((name) => ({ name })));
  expect(assets[1].id).not.toBe(replaced.id);
});

describe('packages of other tools', () => {
  test('open, also compressed and inside a folder', async () => {
    const zip = join(folder, '..', 'repacked.vimbrel.zip');
    // Zipping runs from the parent folder, so the names in the archive start with `project/`. The
    // reader has to find the document one level down and resolve the media from there.
    execFileSync('zip', ['-q', '-r', zip, 'project'], { cwd: join(folder, '..') });
    const service = await workshop.serve(zip, { stageLegacy: true });
    const { project } = await service.read();
    expect(project).toMatchObject({ name: 'Film', layers: [{ id: 'a' }, { id: 'b' }] });
    expect((await service.call('GET', `files/${project.layers[0].src}`)).bytes).toEqual(picture('a'));
  });

  const project = (src: string): CraftedEntry => ({
    name: 'project.vimbrel',
    data: text(JSON.stringify({ layers: [clip('a', src)] })),
  });
  // The first column is both the title and a part of the expected error. The mode 0o120777 marks
  // an entry as a symbolic link in Unix terms, and `a.png` beside `A.png` is refused because they
  // are one file on disks that ignore case.
  test.each<[string, CraftedEntry[]]>([
    ['unsafe path ../../evil.png', [project('../../evil.png'), { name: '../../evil.png', ...damaged }]],
    ['symbolic link: media/a.png', [project('media/a.png'), { name: 'media/a.png', mode: 0o120777 }]],
    ['duplicate path', [project('a.png'), { name: 'a.png' }, { name: 'A.png' }]],
    ['expected one project root', [{ name: 'readme.txt' }]],
    ['지원하지 않는', [project('media/lost.sh')]],
  ])('%s: refused, with nothing written', async (message, content) => {
    const file = join(folder, '..', 'hostile.vbrv');
    writeFileSync(file, craftZip(withChecksums(content)));
    // Counting before and after shows that a refused archive leaves neither a work copy nor a
    // temporary folder. The cache holds copies of other tests too, so only the difference tells
    // anything.
    const before = readdirSync(join(workshop.folder, 'cache', 'projects')).length;
    await expect(workshop.serve(file)).rejects.toThrow(message);
    expect(readdirSync(join(workshop.folder, 'cache', 'projects'))).toHaveLength(before);
    expect(existsSync(join(workshop.folder, 'evil.png'))).toBe(false);
  });
});

/**
 * The bytes follow from their position, such as 5 at position 16, since 256 leaves 5 when divided
 * by 251. What could be read of the medium can thus be compared with the beginning of the whole.
 */
const photo = Buffer.from(Array.from({ length: 100_000 }, (_, at) => (at * at) % 251));
/**
 * Announces the full 100,000 bytes with method 8, which is deflate, but hands over no more than
 * the first 1000 bytes of the stream.
 */
const halfStored = { data: deflateRawSync(photo).subarray(0, 1000), size: photo.length, method: 8 };
test.each<[string, CraftedEntry[], string | Buffer]>([
  ['is damaged', [{ name: 'media/beach.png', ...damaged }], picture('a')],
  ['broke off', [{ name: 'media/beach.png', ...halfStored }], photo],
  ['is missing', [], 'Missing medium: media/beach.png\n'],
])(
  'a package whose medium %s opens, names it, and is saved with what is left of it',
  async (_name, media, left) => {
    const layers = [clip('beach', 'media/beach.png'), clip('whole', 'media/whole.png')];
    const file = join(folder, '..', 'Old.vbrv');
    const whole = withChecksums([
      { name: 'project.vimbrel', data: text(JSON.stringify({ layers })) },
      { name: 'media/whole.png', data: picture('whole') },
    ]);
    writeFileSync(file, craftZip([...whole, ...media]));
    const first = await workshop.serve(file);
    expect((await first.call('GET', 'info')).json.damagedMedia).toEqual(['beach']);
    const { project, revision } = await first.read();
    expect((await first.save({ ...project, note: 'saved' }, revision)).status).toBe(204);
    await first.close();
    // With the work copy gone, the next start can take its content only from the saved file.
    // Otherwise the test might see the old copy and tell nothing about what was written.
    rmSync(first.root, { recursive: true });

    execFileSync('unzip', ['-t', file]);
    const again = await workshop.serve(file);
    const [beach, other] = (await again.read()).project.layers as { src: string }[];
    const { bytes } = await again.call('GET', `files/${beach!.src}`);
    expect(bytes.length).toBeGreaterThan(0);
    // What is left may be shorter than the original, so the served bytes are compared with its
    // beginning. The line before excludes an empty answer, which would match any beginning.
    expect(Buffer.from(left).subarray(0, bytes.length).equals(bytes)).toBe(true);
    expect((await again.call('GET', `files/${other!.src}`)).bytes).toEqual(picture('whole'));
  },
);

// The number in the last column is how many undo steps remain of two. A bad step goes alone and
// leaves 1, whereas a damaged `history.json` can't be read at all and leaves 0.
test.each<[string, object | string, number]>([
  ['one flipped byte', 'damaged', 0],
  ['a step whose medium is missing', { layers: [clip('gone', 'media/gone.png')] }, 1],
  ['a step whose medium is damaged', { layers: [clip('broken', 'media/broken.png')] }, 1],
  ['a step with no clip where one belongs', { layers: [null] }, 1],
  ['a step with a web address', { layers: [clip('web', 'http://127.0.0.1:9/a.png')] }, 1],
  ['a step with a file that packages take none of', { layers: [clip('text', 'notes.txt')] }, 1],
])('an undo history with %s keeps nobody from opening and saving', async (_name, step, left) => {
  const state = { layers: [clip('a', 'media/a.png')] };
  const history = { index: 1, meta: [{ label: 'one' }, { label: 'two' }], entries: [step, state] };
  const content: CraftedEntry[] = withChecksums([
    { name: 'project.vimbrel', data: text(JSON.stringify(state)) },
    { name: 'history.json', data: text(JSON.stringify(history)), ...(!left && { crc: 1 }) },
    { name: 'media/a.png', data: picture('a') },
    { name: 'media/broken.png', ...damaged },
  ]);
  const file = join(folder, '..', 'Old.vbrv');
  writeFileSync(file, craftZip(content));
  const service = await workshop.serve(file);
  const { project, revision } = await service.read();
  const saved = await service.call('GET', 'history');
  // Without a history the service answers 404, which counts as no steps, so both outcomes fit into
  // one comparison.
  expect(saved.status === 404 ? 0 : saved.json.entries.length).toBe(left);
  // The page may bring such a step too.
  const body = { format: 'vimbrel-save', project: { ...project, note: 'saved' }, history };
  if (left) expect((await service.save(body, revision)).status).toBe(204);
  await service.close();
  const again = await workshop.serve(file);
  if (left) expect((await again.read()).project.note).toBe('saved');
});

test('an undo history whose only step has a damaged medium keeps nobody from saving without one', async () => {
  const src = `media/${sha(damaged.data)}.png`;
  // The only step names a medium that can't be read, so dropping the step leaves no history at
  // all. The project itself has no layers, and a save that sends no history must not stumble over
  // the missing one.
  const history = { index: 0, meta: [], entries: [{ layers: [clip('broken', src)] }] };
  const content: CraftedEntry[] = withChecksums([
    { name: 'project.vimbrel', data: text(JSON.stringify({ layers: [] })) },
    { name: 'history.json', data: text(JSON.stringify(history)) },
    { name: src, ...damaged },
  ]);
  const file = join(folder, '..', 'Old.vbrv');
  writeFileSync(file, craftZip(content));
  const service = await workshop.serve(file);
  const { project, revision } = await service.read();
  expect((await service.save({ ...project, note: 'saved' }, revision)).status).toBe(204);
});

describe('an older project', () => {
  test('keeps calling its clips after their files, and opens without one that is missing until that is back', async () => {
    const layers = [{ src: 'media/beach.png' }, { src: 'media/beach.png', name: 'Mine' }];
    const plain = workshop.write({ 'project.vimbrel': { layers } }, `${count}/plain`);
    const first = await workshop.serve(plain, { stageLegacy: true });
    // Two clips use the missing file, but it is reported once, under the name that was given by
    // hand and not the one made from the file.
    expect((await first.call('GET', 'info')).json.damagedMedia).toEqual(['Mine']);
    const { project, revision } = await first.read();
    expect(project.layers).toMatchObject([{ name: 'beach.png' }, { name: 'Mine' }]);
    await first.save({ ...project, note: 'mine' }, revision);
    await first.close();
    workshop.write({ 'media/beach.png': picture('beach') }, `${count}/plain`);
    const again = await workshop.serve(plain, { stageLegacy: true });
    const edited = (await again.read()).project;
    expect(edited.note).toBe('mine');
    // The note from the copy and the picture from the folder come together here: the returned
    // medium replaces the gap without the edited document being read from the folder again.
    expect((await again.call('GET', `files/${edited.layers[0].src}`)).bytes).toEqual(picture('beach'));
  });

  test('opens also where a symbolic link in its folder leads to a medium', async () => {
    renameSync(join(folder, 'photos/A.png'), join(folder, 'raw.png'));
    // The link's target is resolved from `photos`, so `../raw.png` is the file in the project
    // folder itself. It stays within the project, unlike the link to another folder in the next
    // test.
    symlinkSync('../raw.png', join(folder, 'photos/A.png'));
    const service = await workshop.serve(folder, { stageLegacy: true });
    const [{ src }] = (await service.read()).project.layers;
    expect((await service.call('GET', `files/${src}`)).bytes).toEqual(picture('a'));
  });

  test('opens also where its document names files by whole paths, and without those that lie somewhere else', async () => {
    const place = join(folder, '..', 'whole-paths');
    const elsewhere = join(folder, 'photos/A.png');
    // Five ways to name a file, of which just the first is accepted: a whole path within the
    // project, one outside it, a relative path that leads out, a link that leads out, and a path
    // that treats a picture as a folder.
    const sources = [
      join(place, 'beach.png'),
      elsewhere,
      '../project/photos/gone.png',
      'link.png',
      'beach.png/x.png',
    ];
    const layers = sources.map((src, at) => clip(`clip-${at}`, src));
    workshop.write({ 'project.vimbrel': { layers }, 'beach.png': picture('beach') }, `${count}/whole-paths`);
    symlinkSync(elsewhere, join(place, 'link.png'));
    const open = () => workshop.serve(place, { stageLegacy: true });
    const first = await open();
    const media = async (service: Served) => {
      const { project } = await service.read();
      const answers = (project.layers as { src: string }[]).map(({ src }) =>
        service.call('GET', `files/${src}`),
      );
      return (await Promise.all(answers)).map(({ bytes }) => bytes);
    };
    const missing = Buffer.from('Missing medium: ');
    const lacked = ['clip-1', 'clip-2', 'clip-3', 'clip-4'];
    // The list is sorted before comparing, as its order isn't part of the promise.
    expect((await first.call('GET', 'info')).json.damagedMedia.toSorted()).toEqual(lacked);
    const [beach, ...others] = await media(first);
    expect(beach).toEqual(picture('beach'));
    for (const other of others) expect(other.subarray(0, missing.length)).toEqual(missing);
    await first.close();

    // People put them where the project is.
    rmSync(join(place, 'link.png'));
    // The link is removed first because `copyFileSync` would follow it and write to the file
    // outside. The copy called `A.png` serves the second clip: its whole path still leads
    // elsewhere, but a file with the same last name now lies in the project.
    for (const name of ['link.png', 'A.png']) copyFileSync(elsewhere, join(place, name));
    const [, whole, , linked] = await media(await open());
    for (const bytes of [whole, linked]) expect(bytes).toEqual(picture('a'));
  });

  test('stays as it is, though its document names itself as a medium, and while a program writes one anew', async () => {
    // Two of the sources end in the names that a project uses for its own document and history.
    // Taking them for media could overwrite or move just these files, which is why all of them are
    // compared before and after each start.
    const layers = ['project.vimbrel', '../gone/history.json', 'beach.png'].map((src) => clip(src, src));
    const files = {
      'project.vimbrel': { layers },
      'history.json': { index: 0, meta: [], entries: [{ layers: layers.slice(2) }] },
      'beach.png': picture('beach'),
    };
    const place = workshop.write(files, `${count}/untouched`);
    const read = () => Object.keys(files).map((name) => readFileSync(join(place, name), 'utf8'));
    const open = async () => {
      const before = read();
      const service = await workshop.serve(place, { stageLegacy: true });
      expect(read()).toEqual(before);
      return service;
    };
    await (await open()).close();
    // That program has just begun.
    writeFileSync(join(place, 'beach.png'), '');
    // The picture is empty now, as at the beginning of a write by another program. `open` compares
    // the folder again, so a start that put its earlier copy back into the folder would fail here.
    await open();
  });

  test('opens also when its document has a name of its own, beside another film', async () => {
    const layers = [{ id: 'a', src: 'beach.png' }];
    const history = (note: string) => ({ index: 0, meta: [], entries: [{ layers, note }] });
    const place = workshop.write(
      {
        ...{ 'project.vimbrel': { layers: [] }, 'history.json': history('other') },
        ...{ 'movie.vimbrel': { layers }, 'movie.history.json': history('own') },
        'beach.png': picture('beach'),
      },
      `${count}/films`,
    );
    // The folder holds two films, and the one that was asked for doesn't have the usual name.
    // Document and history have to belong together: the layers come from `movie.vimbrel`, and the
    // note 'own' can only come from `movie.history.json`.
    const service = await workshop.serve(join(place, 'movie.vimbrel'), { stageLegacy: true });
    expect((await service.read()).project.layers).toMatchObject([{ id: 'a' }]);
    expect((await service.call('GET', 'history')).json.entries).toMatchObject([{ note: 'own' }]);
  });

  test('goes into a copy with the media as they are now, also when somebody has written one anew in place', async () => {
    const layers = [{ id: 'a', src: 'beach.png' }];
    const files = { 'project.vimbrel': { layers }, 'beach.png': picture('beach') };
    const plain = workshop.write(files, `${count}/rewritten`);
    const service = await workshop.serve(plain, { stageLegacy: true });
    const { project, revision } = await service.read();
    const history = { index: 0, meta: [], entries: [project] };
    await service.save({ format: 'vimbrel-save', project: { ...project, note: 'mine' }, history }, revision);
    // The picture is rewritten after the service has made its copy. The export must take the
    // content of now, although the work copy was made from the earlier one.
    writeFileSync(join(plain, 'beach.png'), picture('sunset'));

    const copy = join(plain, 'copy.vbrv');
    const exported = await service.exportFile(copy, { includeHistory: true });
    expect(exported.lostMedia).toBeUndefined();
    const opened = await workshop.serve(copy);
    workshop.write({ 'renders/export-1.mp4': 'film' }, relative(workshop.folder, service.root));
    await service.giveWayToCopy(opened);
    // The export is expected in both folders. A service that gives way to a copy keeps what it
    // has, since its project goes on existing, unlike the old place of a renamed package.
    for (const { root } of [service, opened])
      expect(readFileSync(join(root, 'renders/export-1.mp4'), 'utf8')).toBe('film');
    const { src } = (await opened.read()).project.layers[0];
    expect(readFileSync(join(opened.root, src)).equals(picture('sunset'))).toBe(true);
    expect((await opened.call('GET', 'history')).json.entries).toHaveLength(1);
  });

  test('keeps its edits in view when only its times and permissions change, and tells of a copy put aside', async () => {
    const original = join(folder, 'project.vimbrel');
    const open = () => workshop.serve(folder, { stageLegacy: true });
    const first = await open();
    await first.close();
    const copies = () => readdirSync(join(first.root, '..')).filter((name) => name.includes('.recovery-'));
    const before = copies().length;
    writeFileSync(original, JSON.stringify({ ...document, note: 'newer' }));
    const unedited = await open();
    // The source changed while the copy had no edits, so the copy may follow without leaving a
    // recovery. Only the later change, which meets a copy with the note 'mine', has a reason to
    // put something aside.
    expect([unedited.putAside, copies().length]).toEqual([null, before]);
    const { project, revision } = await unedited.read();
    await unedited.save({ ...project, note: 'mine' }, revision);
    await unedited.close();

    chmodSync(original, 0o600);
    // Neither the permissions nor the time say anything about the content. The copy with its edits
    // has to stay in use, because the hash of the document is still the same.
    utimesSync(original, new Date(), new Date(Date.now() + 5000));
    const edited = await open();
    expect([edited.putAside, (await edited.read()).project.note]).toEqual([null, 'mine']);
    await edited.close();

    writeFileSync(original, JSON.stringify({ ...document, note: 'theirs' }));
    const replaced = await open();
    expect(readFileSync(join(replaced.putAside!, 'project.vimbrel'), 'utf8')).toContain('mine');
  });

  test('keeps its edits when its folder or its document gets another name', async () => {
    const first = await workshop.serve(folder, { stageLegacy: true });
    const { project, revision } = await first.read();
    await first.save({ ...project, note: 'mine' }, revision);
    await first.call('POST', 'agent-log', { body: { text: 'seen' }, editor: true });
    await first.close();
    // Another project had that name.
    const moved = workshop.write({ 'project.vimbrel': { layers: [] } }, `${count}/moved`);
    // This leaves a work copy in the cache that belongs to the path, although its project is
    // deleted next. When the renamed folder arrives there, its own edits must win over that
    // stranger's copy.
    await (await workshop.serve(moved, { stageLegacy: true })).close();
    rmSync(moved, { recursive: true });
    renameSync(folder, moved);
    const second = await workshop.serve(moved, { stageLegacy: true });
    expect((await second.read()).project.note).toBe('mine');
    expect((await second.call('GET', 'agent-log')).text).toContain('seen');
    await second.close();
    // The second change touches the document's name and not the folder's. The copy has to be found
    // again by what it was made from, as neither path is the former one now.
    renameSync(join(moved, 'project.vimbrel'), join(moved, 'project.json'));
    const third = await workshop.serve(moved, { stageLegacy: true });
    expect((await third.read()).project.note).toBe('mine');
  });

  test('keeps its edits, and shows its media, when a program cleans up the cache while it is open', async () => {
    const content = { 'project.vimbrel': { layers: [clip('a', 'a.png')] }, 'a.png': picture('a') };
    const root = workshop.write(content, 'cleaned-while-open');
    const open = () => workshop.serve(root, { stageLegacy: true });
    const service = await open();
    const { project, revision } = await service.read();
    await service.save({ ...project, note: 'edited' }, revision);
    rmSync(service.root, { recursive: true });
    const medium = () => service.call('GET', `files/${project.layers[0].src}`);
    // The copy comes back in the background, so the medium is asked for until it is there. The
    // edit isn't in the project folder, which saves never touch; it can return only because the
    // running service still had it.
    await expect.poll(async () => (await medium()).status, { timeout: 5000 }).toBe(200);
    await service.close();
    expect((await (await open()).read()).project.note).toBe('edited');
  });

  test('has its edits at hand when it was moved to another disk', async () => {
    // The note makes this document unlike that of the other tests. Copies are related by the
    // document they began with, and those in the shared cache could otherwise be taken for this
    // film's.
    writeFileSync(join(folder, 'project.vimbrel'), JSON.stringify({ ...document, note: 'original' }));
    const first = await workshop.serve(folder, { stageLegacy: true });
    const { project, revision } = await first.read();
    await first.save({ ...project, note: 'mine' }, revision);
    await first.close();
    const moved = join(folder, '../stick/project');
    cpSync(folder, moved, { recursive: true });
    const copied = await workshop.serve(moved, { stageLegacy: true });
    expect(copied.putAside).toBeNull();
    await copied.close();
    // While the original was there, the copy on the other disk had no claim to its edits. Now the
    // fresh work copy and the original folder both go, and the edited copy in the cache is left
    // without its source.
    rmSync(copied.root, { recursive: true });
    rmSync(folder, { recursive: true });
    // Other films that began with the same document.
    for (const other of ['../stick/second', '../blank/project'].map((path) => join(folder, path))) {
      cpSync(moved, other, { recursive: true });
      // Both decoys start with the same document. The first has another folder name; the second
      // has the same name but other pictures. Neither may be offered the edits, so neither the
      // document nor the folder's name is enough by itself.
      const photos = other.endsWith('project') ? readdirSync(join(other, 'photos')) : [];
      for (const name of photos) writeFileSync(join(other, 'photos', name), picture('other'));
      expect((await workshop.serve(other, { stageLegacy: true })).putAside).toBeNull();
    }
    // This folder agrees in its document, its name and its pictures. The edits are offered beside
    // the project and not put into it, so the person decides.
    const { putAside } = await workshop.serve(moved, { stageLegacy: true });
    expect(JSON.parse(readFileSync(join(putAside!, 'project.vimbrel'), 'utf8')).note).toBe('mine');
    expect(statSync(firstMedium(putAside!)).isFile()).toBe(true);
  });

  // Programs clean up caches.
  test.each<[string, (root: string) => void, { note?: string; damagedMedia?: string[] }]>([
    ['its document', (root) => rmSync(join(root, 'project.vimbrel')), { note: 'mine' }],
    ['half of its document', (root) => truncateSync(join(root, 'project.vimbrel'), 99), { note: 'mine' }],
    [
      'its document and its undo history',
      (root) => ['project.vimbrel', 'history.json'].map((name) => rmSync(join(root, name))),
      {},
    ],
    [
      'its media',
      (root) => rmSync(join(root, 'media'), { recursive: true }),
      // One that was brought in later is nowhere else.
      { note: 'mine', damagedMedia: ['new'] },
    ],
  ])('opens when its copy has lost %s', async (_name, harm, { note, damagedMedia }) => {
    const first = await workshop.serve(folder, { stageLegacy: true });
    const { project, revision } = await first.read();
    const { src } = (await first.call('POST', 'media/import?name=new.png', { body: picture('new') })).json;
    const edited = { ...project, note: 'mine', layers: [...project.layers, clip('new', src)] };
    // The undo step repeats the edited project, which is what a lost or cut document can be
    // restored from. When the history is gone as well, the project folder remains as the source
    // and the note is undefined.
    const history = { index: 0, meta: [], entries: [edited] };
    await first.save({ format: 'vimbrel-save', project: edited, history }, revision);
    await first.close();
    harm(first.root);
    const again = await workshop.serve(folder, { stageLegacy: true });
    const found = (await again.read()).project;
    expect(found.note).toBe(note);
    // In each case the first clip has its picture, if need be from the project folder. The
    // imported one existed only in the copy, so it alone is reported when the media are lost.
    expect((await again.call('GET', `files/${found.layers[0].src}`)).bytes).toEqual(picture('a'));
    expect((await again.call('GET', 'info')).json.damagedMedia).toEqual(damagedMedia);
  });

  test.each([
    ['UTF-16', Buffer.from('\uFEFF{"layers":[],"name":"자막"}', 'utf16le')],
    ['the old encoding of Korean', Buffer.from('{"layers":[],"name":"\xC0\xDA\xB8\xB7"}', 'latin1')],
  ])('has its words when they are written in %s', async (_encoding, bytes) => {
    writeFileSync(join(folder, 'project.vimbrel'), bytes);
    const zipped = `${folder}.zip`;
    // The checksum is computed from the encoded bytes, so the entry itself is sound and only the
    // reading of its text is put to the test.
    writeFileSync(zipped, craftZip([{ name: 'project.vimbrel', data: bytes, crc: crc32(bytes) }]));
    for (const target of [folder, zipped]) {
      const service = await workshop.serve(target, { stageLegacy: true });
      expect((await service.read()).project.name).toBe('자막');
    }
    // The page reads packages with code of its own. It has to arrive at the same words as the
    // service for the same bytes.
    const { name } = (await readVimbrelFile(new Blob([readFileSync(zipped)]))) as { name?: string };
    expect(name).toBe('자막');
  });

  test('is served from a copy of its own, which follows it when it changes', async () => {
    const original = readFileSync(join(folder, 'project.vimbrel'));
    const first = await workshop.serve(folder, { stageLegacy: true });
    const { project, revision } = await first.read();
    expect(first).toMatchObject({ storage: 'legacy', sourceFile: join(folder, 'project.vimbrel') });
    await first.save({ ...project, note: 'mine' }, revision);
    await first.close();
    // The save went into the copy only; the person's folder is the same to the byte.
    expect(readFileSync(join(folder, 'project.vimbrel')).equals(original)).toBe(true);

    const second = await workshop.serve(folder, { stageLegacy: true });
    expect((await second.read()).project.note).toBe('mine');
    await second.close();

    writeFileSync(join(folder, 'project.vimbrel'), JSON.stringify({ ...document, note: 'theirs' }));
    const third = await workshop.serve(folder, { stageLegacy: true });
    expect((await third.read()).project.note).toBe('theirs');
    expect(third.putAside).toContain('.recovery-');
  });
});

describe('media of a project folder that are written anew', () => {
  const hash = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');
  // A medium is named after the hash of its content, so the expected path can be computed from the
  // picture. Rewritten content always means a new name, and equal content shares one.
  const name = (mark: string) => `media/${hash(picture(mark))}.png`;
  const shown = async (service: Served) => {
    const { project } = await service.read();
    return Object.fromEntries(project.layers.map(({ id, src }: { id: string; src: string }) => [id, src]));
  };

  // The two ways differ in what a watcher can notice. Writing in place changes the content of the
  // same file, and renaming puts another file under the old name.
  test.each(['in place', 'as another file'])('%s take the place of the old ones', async (way) => {
    const write = (mark: string) => {
      const file = join(folder, 'photos/A.png');
      const written = way === 'in place' ? file : `${file}.tmp`;
      writeFileSync(written, picture(mark));
      if (written !== file) renameSync(written, file);
    };
    const service = await workshop.serve(folder, { stageLegacy: true });
    // Both pictures are the same at first.
    expect(await shown(service)).toEqual({ a: name('a'), b: name('a') });
    await connectEditor(service, () => ({}));
    const refresh = () => service.call('POST', 'agent', { body: { op: 'refresh-media' } });
    write('second');
    const renewed = [{ path: 'photos/A.png', was: name('a'), src: name('second') }];
    expect((await refresh()).json).toMatchObject({ renewed });
    // Both clips used one medium in the copy, but they came from two files of the folder. Only the
    // clip from `photos/A.png` may change, so the replacement has to go by the original path and
    // not by the shared name.
    expect(await shown(service)).toEqual({ a: name('second'), b: name('a') });
    expect((await service.read()).project.assets).toMatchObject([
      { name: 'b', src: name('a') },
      { name: 'a', src: name('second') },
    ]);
    // Nothing was written since the last refresh, so nothing may be reported. The old medium must
    // nevertheless remain available, as the other clip still uses it.
    expect((await refresh()).json.renewed).toBeUndefined();
    const haveTheirContent = async (...marks: string[]) => {
      for (const mark of marks) {
        expect((await service.call('GET', `files/${name(mark)}`)).bytes).toEqual(picture(mark));
      }
    };
    await haveTheirContent('a', 'second');

    // An earlier version comes back as a picture of its own.
    write('third');
    const headers = { 'If-Match': '*' };
    const body = picture('second');
    const back = await service.call('POST', 'assets/import?name=second.png', { body, headers });
    expect(back.json.asset.src).toBe(name('second'));
    // No refresh was asked for after the third picture was written, yet the clip shows it after
    // the import. The imported picture equals the second version and keeps that name without
    // pulling the clip back to it.
    expect(await shown(service)).toEqual({ a: name('third'), b: name('a') });
    await haveTheirContent('a', 'second', 'third');

    // Half a film, or something else altogether: the editor isn't asked to load it.
    const file = join(folder, 'photos/A.png');
    // The old file is moved out of the way first, so the unreadable one is a new file in both
    // variants. The clip has to keep the last content that could be shown, although the change is
    // reported.
    renameSync(file, `${file}.old`);
    writeFileSync(file, 'RIFF0000WAVE');
    expect((await refresh()).json).toMatchObject({
      code: 'MEDIA_UNREADABLE',
      renewed: [{ was: name('third') }],
    });
    expect(await shown(service)).toEqual({ a: name('third'), b: name('a') });

    await service.close();
    write('fourth');
    const next = await workshop.serve(folder, { stageLegacy: true });
    // The picture was rewritten while no service was running. The start itself has to compare the
    // folder with the copy, and such a renewal isn't an edit that would put a copy aside.
    expect(await shown(next)).toEqual({ a: name('fourth'), b: name('a') });
    expect(next.putAside).toBeNull();
  });
});

describe('a folder that somebody asked to work in', () => {
  test('is never emptied unless the service made it', async () => {
    const work = workshop.write({ 'precious.txt': 'mine' }, `${count}/work`);
    await expect(workshop.serve(archive, { work })).rejects.toThrow('The work folder already contains files');
    // A marker that can't be parsed makes `readMarker` return null, unlike undefined for a folder
    // without one. The folder counts as the service's own from then on, but its content is still
    // moved aside and not deleted.
    writeFileSync(join(work, '.vimbrel-source.json'), '{ half a mark');
    await workshop.serve(archive, { work });
    const [moved] = readdirSync(join(work, '..')).filter((name) => name.startsWith('work.recovery-'));
    expect(readFileSync(join(work, '..', moved!, 'precious.txt'), 'utf8')).toBe('mine');
  });

  test('is what a package is unpacked to, once', async () => {
    const service = await workshop.serve(archive, { singleFile: false });
    expect(service).toMatchObject({ storage: 'folder', root: join(folder, '..', 'Film') });
    await service.close();
    // The second start finds the folder from the first and goes on with it. Unpacking again would
    // overwrite what has been worked on there.
    await (await workshop.serve(archive, { singleFile: false })).close();
    // The archive is replaced by a picture, which isn't even a package. The expected message shows
    // that the change is noticed as such; the folder isn't silently used as if it still matched.
    copyFileSync(join(folder, 'photos/A.png'), archive);
    await expect(workshop.serve(archive, { singleFile: false })).rejects.toThrow('Archive changed');
  });
});

test.each(['folder', 'package', 'older project'])('a %s with a broken document says so', async (kind) => {
  const broken = workshop.write({ 'project.vimbrel': { layers: {} } }, `${count}/broken`);
  const file = join(broken, '..', 'Broken.vimbrel');
  writeFileSync(file, craftZip(withChecksums([{ name: 'project.vimbrel', data: text('{"layers":{}}') }])));
  // The layers are an object where a list belongs, so the JSON is readable and only the check of
  // its form can object. All three kinds of target must name the document and the field in their
  // message.
  const started = workshop.serve(kind === 'package' ? file : broken, {
    stageLegacy: kind === 'older project',
  });
  await expect(started).rejects.toThrow('project.vimbrel (layers)');
});

test('a start can be called off, and leaves nothing behind', async () => {
  const controller = new AbortController();
  const onProgress = ({ phase }: StartProgress) => {
    // Calls the start off from within its own report, at the moment when unpacking begins. There
    // is something to clean up at that point, which the unchanged count in the cache then
    // confirms.
    if (phase === 'archive') controller.abort();
  };
  const before = readdirSync(join(workshop.folder, 'cache', 'projects')).length;
  await expect(workshop.serve(archive, { onProgress, signal: controller.signal })).rejects.toMatchObject({
    name: 'AbortError',
  });
  expect(readdirSync(join(workshop.folder, 'cache', 'projects'))).toHaveLength(before);
});

describe('what a path stands for', () => {
  // Rows can share the folder name because the number before it goes up with each test; otherwise
  // files of earlier rows would turn a single package into several.
  const place = (names: Record<string, string | Uint8Array>) => workshop.write(names, `${count}/target`);
  const zip = craftZip([{ name: 'project.vimbrel' }]);
  test.each<[string, Record<string, string | Uint8Array>, string, string]>([
    ['a folder with a document', { 'project.vimbrel': '{}' }, '', 'folder:'],
    ['its document', { 'project.json': '{}' }, 'project.json', 'folder:'],
    [
      'an older document beside a newer one',
      { 'project.json': '{}', 'project.vimbrel': '{}' },
      'project.json',
      'Open the project folder',
    ],
    ['a package', { 'a.vbrv': zip }, 'a.vbrv', 'package:a.vbrv'],
    ['a package named like a document', { 'project.vimbrel': zip }, '', 'package:project.vimbrel'],
    ['a folder with one package', { 'a.vbrv': zip, 'b.zip': zip }, '', 'package:a.vbrv'],
    ['a folder with several', { 'a.vbrv': zip, 'b.vimbrel': zip }, '', 'Several .vimbrel files here'],
    ['an empty folder', { 'note.txt': '' }, '', 'folder:'],
    ['nothing', { 'note.txt': '' }, 'missing', 'Folder not found'],
    ['no file', { 'note.txt': '' }, 'missing.vbrv', 'Project file not found'],
  ])('%s', async (_, names, opened, expected) => {
    const root = place(names);
    // Successes and failures both become text, so a single comparison serves all rows. A package
    // in the folder gives `package:` with its whole path, from which the root and the slash are
    // cut, leaving `package:a.vbrv`. The folder itself has no slash after the root, so the second
    // replacement below removes that and leaves `folder:`.
    const found = await resolveTarget(join(root, opened)).then(
      (target) =>
        (target.folder ? `folder:${target.folder}` : `package:${target.package}`).replace(`${root}/`, ''),
      (error: Error) => error.message,
    );
    expect(found.replace(root, '')).toContain(expected);
  });
});

function withChecksums(content: CraftedEntry[]): CraftedEntry[] {
  // The computed checksum comes first and the entry is spread over it, so an entry with its own
  // `crc` keeps it. This order is what lets a test put a damaged entry among sound ones.
  return content.map((entry) => ({ crc: crc32(entry.data ?? ''), ...entry }));
}
