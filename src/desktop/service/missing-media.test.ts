/** A project folder is opened while its media are away, as on a drive that isn't there yet. */
import { execFileSync } from 'node:child_process';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createWorkshop, picture, type Served } from './testing/served-project.ts';

/**
 * All tests share one workshop; each writes to a folder of its own.
 */
const workshop = createWorkshop();
afterAll(workshop.close);

const clip = (id: string) => ({ id, name: id, src: `photos/${id}.png` });
const layers = [clip('a'), clip('b')];
/**
 * The picture "deleted" is named by the first undo step alone, and the second step equals the
 * document.
 */
const steps = [{ layers: [clip('a'), clip('deleted')] }, { layers }];
const names = ['a', 'b', 'deleted'];

/**
 * Writes a complete project and then moves its pictures out of reach before any service opens it.
 * `bringBack` undoes the move.
 */
async function away(place: string) {
  const root = workshop.write(
    {
      ...{ 'project.vimbrel': { layers }, 'history.json': { index: 1, meta: [], entries: steps } },
      ...Object.fromEntries(names.map((name) => [`photos/${name}.png`, picture(name)])),
    },
    place,
  );
  const [photos, elsewhere] = [join(root, 'photos'), join(root, 'elsewhere')];
  renameSync(photos, elsewhere);
  const open = () => workshop.serve(root, { stageLegacy: true });
  return { root, open, bringBack: () => renameSync(elsewhere, photos) };
}

/** By clip, what a document shows: a picture's own mark, or another text. */
async function shown(service: Served, document: { layers: { id: string; src: string }[] }) {
  const read = async ({ id, src }: { id: string; src: string }) => {
    const { bytes } = await service.call('GET', `files/${src}`);
    // A picture begins with the bytes of `picture('')` and ends with its mark, so what follows
    // that length in `picture('a')` reads "a".
    return [id, bytes.subarray(picture('').length).toString()];
  };
  return Object.fromEntries(await Promise.all(document.layers.map(read)));
}

test('every undo step outlives it, and shows the media again once they are back', async () => {
  const { root, open, bringBack } = await away('steps');
  const first = await open();
  // "deleted" isn't among them, as no clip of the present document plays it.
  expect((await first.call('GET', 'info')).json.damagedMedia).toEqual(['a', 'b']);
  const { project, revision } = await first.read();
  const history = (await first.call('GET', 'history')).json;
  expect(history.entries).toHaveLength(2);
  // Document and history are both saved while the pictures are away, so whatever leads back to the
  // files has to survive this.
  await first.save({ format: 'vimbrel-save', project: { ...project, note: 'mine' }, history }, revision);
  await first.close();

  bringBack();
  const second = await open();
  const saved = (await second.call('GET', 'history')).json;
  // Both undo steps come first and the present document last, which is the order of the three
  // expected results.
  const states = [...saved.entries, (await second.read()).project];
  const whole = { a: 'a', b: 'b' };
  expect(await Promise.all(states.map((state) => shown(second, state)))).toEqual([
    { a: 'a', deleted: 'deleted' },
    whole,
    whole,
  ]);
  // An editor that was open all the while undoes to what it showed then.
  await second.save(project, (await second.read()).revision);
  await second.close();
  const third = await open();
  // The document saved last is the one that the first service handed out while the pictures were
  // missing.
  expect(await shown(third, (await third.read()).project)).toEqual(whole);
  for (const name of names) {
    // The files themselves must be unchanged to the byte, including the one that only an undo step
    // names.
    expect(readFileSync(join(root, `photos/${name}.png`)).equals(picture(name))).toBe(true);
  }
});

test('a copy tells what it lacks, and has what came back meanwhile', async () => {
  const { root, open, bringBack } = await away('copy');
  const service = await open();
  const lacking = join(root, 'lacking.vbrv');
  expect((await service.exportFile(lacking)).lostMedia).toEqual(['a', 'b']);
  const { project } = await (await workshop.serve(lacking)).read();
  // They look alike, and remain two that can be replaced.
  expect(new Set(project.layers.map(({ src }: { src: string }) => src)).size).toBe(2);

  bringBack();
  // The picture comes back with other content while the same service is still open, and the copy
  // must have what is on the disk at the time of the export.
  writeFileSync(join(root, 'photos/b.png'), picture('new'));
  const copy = join(root, 'whole.vbrv');
  expect((await service.exportFile(copy)).lostMedia).toBeUndefined();
  const whole = await workshop.serve(copy);
  expect(await shown(whole, (await whole.read()).project)).toEqual({ a: 'a', b: 'new' });
});

test('files that a sync program fetches one after the other each come back to their own clips', async () => {
  // The files exist from the start, but with no bytes in them.
  const empty = { 'photos/a.png': '', 'photos/b.png': '' };
  const root = workshop.write({ 'project.vimbrel': { layers }, ...empty }, 'fetched');
  const open = () => workshop.serve(root, { stageLegacy: true });
  const first = await open();
  const { project, revision } = await first.read();
  // The person has cut one of them, and the folder's document knows nothing of its second half.
  const half = { ...project.layers[0], id: 'half' };
  // "half" has the source of "a", so one file has to come back to two clips.
  await first.save({ ...project, layers: [...project.layers, half] }, revision);
  await first.close();
  for (const name of ['a', 'b']) {
    workshop.write({ [`photos/${name}.png`]: picture(name) }, 'fetched');
    // Opening and closing after each file gives a state in which "a" is back and "b" is still
    // empty.
    await (await open()).close();
  }
  const last = await open();
  expect(await shown(last, (await last.read()).project)).toEqual({ a: 'a', b: 'b', half: 'a' });
});

test('nothing goes on asking for the sound of a film that turns out to be silent', async () => {
  const document = { layers: [{ id: 'film', src: 'film.mp4' }] };
  const root = workshop.write({ 'project.vimbrel': document }, 'silent');
  const open = () => workshop.serve(root, { stageLegacy: true });
  const first = await open();
  const { project, revision } = await first.read();
  // Nobody knew that yet, so the editor has given it a clip of its sound.
  const [film] = project.layers;
  // The length of 10 seconds is a guess made without the file; the film made below lasts 2.
  const video = { duration: 10, start: 0, end: 10 };
  const sound = { ...film, id: 'film-audio', src: `${film.src}#audio`, video };
  const listed = { id: 'sound', name: 'Sound', src: sound.src, video };
  // The sound is referred to in three places: its clip, its own entry and the film's
  // `audioAssetId`.
  const assets = [listed, { ...project.assets[0], audioAssetId: 'sound' }];
  await first.save({ ...project, assets, layers: [sound, { ...film, video }] }, revision);
  await first.close();
  // `testsrc` yields a picture only, so the film has no sound stream.
  const making = ['-f', 'lavfi', '-i', 'testsrc=duration=2:size=64x36', '-pix_fmt', 'yuv420p'];
  execFileSync('ffmpeg', ['-v', 'error', ...making, join(root, 'film.mp4')]);
  const second = await open();
  const { layers: clips } = (await second.read()).project;
  // The clip of the sound is gone once the film is there, and the export finds nothing missing, so
  // no reference to the sound is left to ask for.
  expect(clips.map(({ id }: { id: string }) => id)).toEqual(['film']);
  expect((await second.exportFile(join(root, 'copy.vbrv'))).lostMedia).toBeUndefined();
});
