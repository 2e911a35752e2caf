import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { salvageProject } from '#core/document/salvage.ts';
import { testClip, testProject } from '#core/document/testing.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { setLocale } from '#core/language/i18n.ts';
import { forgetMedia, isUndrawn, mediaBlob, registerMedia, replaceMedia } from '#core/media/media-store.ts';
import { damagedMedia } from '../media/decode.ts';
import { change } from '../media/editor-database.ts';
import { giveFile, keepFiles } from '../media/kept-files.ts';
import { goneFile } from '../media/known-file.ts';
import { fingerprintBlob } from '../media/media-tasks.ts';
import { rememberPlace, removeWithMedia } from '../media/private-disk.ts';
import { layOutAgentText, textPicture } from '../media/text-pictures.ts';
import { commit, dirty, markSaved } from '../session/history/history.ts';
import { panels, type TimelineHandle } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { openProject } from '../session/testing.ts';
import { backupRecord, fromBackup } from './backup-record.ts';
import { bringBack } from './bring-back.ts';
import {
  lookForLostFiles,
  lostFiles,
  nameUndrawnTexts,
  replaceDamagedFiles,
  replaceLostFiles,
  savedWithoutLostFiles,
} from './lost-media.ts';

// With `spy` the real functions go on working, so `damagedMedia` truly checks pictures except
// where a test sets its next result.
vi.mock('../media/decode.ts', { spy: true });

beforeEach(() => {
  setLocale('ko');
  openProject([]);
});

// Registered media and the database outlive a test, so a copy kept by one could otherwise be found
// by the next. The deletion is awaited, since it finishes only after open connections to the
// database have closed.
afterEach(async () => {
  vi.restoreAllMocks();
  forgetMedia([]);
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });
});

/** A photo of the person's that can be moved away. */
async function photo(text: string): Promise<{ file: Blob; move(): Promise<void> }> {
  const disk = await navigator.storage.getDirectory();
  const handle = await disk.getFileHandle(crypto.randomUUID(), { create: true });
  const stream = await handle.createWritable();
  await stream.write(text);
  await stream.close();
  const whole = await handle.getFile();
  // The random name has no extension to tell a type by, so the slice sets one. It copies no bytes:
  // the blob still depends on the disk entry, and can't be read once `move` has removed that.
  return { file: whole.slice(0, whole.size, 'image/png'), move: () => disk.removeEntry(handle.name) };
}

const documentOf = (src: string) => testProject([testClip('sea', { src, name: 'sea' })]);
const textOf = (source: string) => mediaBlob(source)!.text();

test('a photo that was copied as the person was about to leave is found in its copy', async () => {
  const { file, move } = await photo('sea');
  const src = registerMedia(file);
  // The page hears nothing of that copy. A private window, as tests have it, would keep only the photo's place.
  await change('media', (store) => store.put(new Blob(['sea'], { type: 'image/png' }), src));
  // Only after the copy is stored does the original go. The source's file then fails to read, and
  // the search that follows has just the copy to find.
  await move();
  expect(await replaceLostFiles([documentOf(src)])).toEqual([]);
  expect(await textOf(src)).toBe('sea');
});

test('captions that nobody had drawn before a crash come back, and are drawn once they are needed', async () => {
  const text = normalizeText({ content: 'Sea and sky' });
  const picture = await layOutAgentText({ text }, 1280);
  openProject([testClip('caption', { text, ...picture })]);
  commit();
  const record = backupRecord(true);
  // Forgets every source, as a reload would. The caption's old source is then unknown, which is
  // what makes `nameUndrawnTexts` give it a new one.
  forgetMedia([]);
  const { project, history } = fromBackup(record);
  // The project and its undo steps go in together, because they share one map from old to new
  // sources. Named separately, the same caption would get a different source in each.
  await nameUndrawnTexts([project, ...history!.entries]);
  const restored = salvageProject(project);
  expect(restored.damaged).toEqual([]);
  const { src } = restored.project.layers[0]!;
  expect(history!.entries.map(({ layers }) => layers[0]!.src)).toEqual(history!.entries.map(() => src));
  expect(isUndrawn(src)).toBe(true);
  expect(await textOf(src)).toBe(await textOf(textPicture(text, 1280).src));
});

test('a photo whose copy is gone is read where it came from', async () => {
  const [{ file, move }, gone] = await Promise.all([photo('sea'), photo('copy')]);
  const src = registerMedia(file);
  await keepFiles(new Map([[src, file]]));
  // As after the browser's data were cleared.
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });
  // The file reading "copy" plays the browser's copy and is then removed, while the photo stays
  // where it was. Getting "sea" back shows which of the two was read.
  replaceMedia(src, gone.file);
  await gone.move();
  expect(await replaceLostFiles([documentOf(src)])).toEqual([]);
  expect(await textOf(src)).toBe('sea');
  // The hooks don't clear the private disk, so the photo is removed here.
  await move();
});

async function picture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(8, 8);
  // A canvas without a context can't be converted to a blob in some browsers.
  canvas.getContext('2d');
  return canvas.convertToBlob();
}

test('a film or photo that could not be shown stays in the backup, and comes back when it can', async () => {
  const file = await picture();
  const src = registerMedia(file);
  Object.assign(session.state, documentOf(src));
  // The picture is sound; just this one answer calls it damaged. Later checks can therefore find
  // it good again.
  vi.mocked(damagedMedia).mockResolvedValueOnce([src]);
  expect(await replaceDamagedFiles(session.state)).toEqual(['sea']);
  expect(mediaBlob(src)).not.toBe(file);
  expect(backupRecord().blobs).toEqual(new Map([[src, file]]));
  // It is copied all the same.
  await keepFiles(backupRecord().blobs);
  vi.mocked(damagedMedia).mockResolvedValueOnce(['still']);
  await lookForLostFiles();
  expect(lostFiles()).toEqual(['sea']);
  // The person saves without it, and is not asked again.
  commit();
  savedWithoutLostFiles();
  markSaved();
  expect([lostFiles(), dirty()]).toEqual([[], false]);
  // No answer is set now, so the real check passes and the file returns. As the save had left it
  // out, its return clears the saved mark.
  await lookForLostFiles();
  expect(dirty(), 'the saved file lacks it').toBe(true);
  expect(lostFiles()).toEqual([]);
  expect(await mediaBlob(src)!.arrayBuffer()).toEqual(await file.arrayBuffer());
});

test('a photo that is there but damaged keeps nobody from their project: a stand-in shows in its place', async () => {
  const project = documentOf(registerMedia(new Blob(['no picture'], { type: 'image/png' })));
  expect(await replaceDamagedFiles(project)).toEqual(['sea']);
  expect(await damagedMedia(project)).toEqual([]);
});

test('the picture of a text is drawn anew, and nobody is asked for its file', async () => {
  const src = registerMedia(goneFile({ type: 'image/png' }));
  const fill = registerMedia(goneFile({ type: 'image/png' }));
  const text = normalizeText({ content: 'Sea', fills: [{ id: 'fill', type: 'image', src: fill }] });
  const project = testProject([testClip('text', { src, text, name: 'Title' })]);
  // Both files are gone, but the text's own picture is redrawn from its record. Only the fill is
  // reported, under the name of the clip that holds it.
  expect(await replaceLostFiles([project])).toEqual(['“Title” 안의 이미지']);
  const { width, height } = await createImageBitmap(mediaBlob(src)!);
  expect({ width, height }).toEqual(textPicture(text, 1280).dimensions);
});

test('no stand-in takes the place of what came back while it was made', async () => {
  const { file, move } = await photo('sea');
  const src = registerMedia(file);
  await move();
  // Taken before the spy is set, since the replacement would otherwise call itself without end.
  const { convertToBlob } = OffscreenCanvas.prototype;
  vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob').mockImplementation(function (this: OffscreenCanvas) {
    replaceMedia(src, new Blob(['found'], { type: 'image/png' }));
    return convertToBlob.call(this);
  });
  expect(await replaceLostFiles([documentOf(src)])).toEqual([]);
  expect(await textOf(src)).toBe('found');
});

test("what takes a lost photo's place stays on the private disk as long as the photo is used", () => {
  const [lost, found] = ['sea', 'SEA'].map((text) => new Blob([text], { type: 'image/png' }));
  const remove = vi.fn();
  rememberPlace(found!, { folder: 'vimbrel-convert', entry: 'run', start: 0 }, remove);
  const [src, imported] = [registerMedia(lost!), registerMedia(found!)];
  removeWithMedia(found!, [imported]);
  giveFile(src, found!);
  // The list names the sources still in use. The imported one goes, yet the lost photo's source
  // holds the same file, so its place on disk must stay.
  forgetMedia([src]);
  expect(remove).not.toHaveBeenCalled();
  forgetMedia([]);
  expect(remove).toHaveBeenCalledOnce();
});

const answered = (label: string) => {
  const button = [...document.querySelectorAll('dialog[open] button')].find(
    (one) => one.textContent === label,
  );
  // Throws while no such button is open, which makes `waitFor` try again.
  (button as HTMLElement).click();
};

test.each([
  { file: 'the same by another name', name: 'moved.png', text: 'sea', comes: 'back' },
  {
    file: 'another one, which the person wants there',
    name: 'Sea.PNG',
    text: 'SEA',
    answer: '그 자리에 넣기',
    comes: 'back',
  },
  { file: 'another one, which they want beside it', name: 'sea.png', text: 'SEA', answer: '따로 가져오기' },
  { file: 'one of another size', name: 'sea.png', text: 'SEA', width: 20, note: '크기나 길이가 달라' },
  { file: 'an unknown one', name: 'land.png', text: 'land' },
])('a lost photo meets $file', async ({ name, text, answer, width = 10, note, comes }) => {
  const { file, move } = await photo('sea');
  const dimensions = { width: 10, height: 10 };
  const lost = registerMedia(file);
  // Done while the photo can still be read: afterwards nothing could tell that "moved.png" has the
  // same contents.
  await fingerprintBlob(file);
  session.state.assets = [{ id: 'asset-sea', name: 'sea.png', src: lost, dimensions }];
  await move();
  expect(await replaceLostFiles([session.state])).toEqual(['sea.png']);

  const render = vi.fn();
  panels.timeline = { render } as Partial<TimelineHandle> as TimelineHandle;
  const chosen = new File([text], name, { type: 'image/png' });
  const src = registerMedia(chosen);
  // Not awaited yet, because in the rows with an answer it waits for the dialog to be clicked.
  const bringing = bringBack(chosen, { src, dimensions: { width, height: 10 } });
  if (answer) await vi.waitFor(() => answered(answer), 30_000);
  const found = await bringing;
  expect(found.media.src).toBe(comes ? lost : src);
  expect((await textOf(lost)) === text).toBe(comes === 'back');
  expect(render.mock.calls.length > 0, 'the bars show it').toBe(comes === 'back');
  // Rows without a note compare with an empty string, which any text contains, so this checks only
  // the row with another size: 20 wide against 10.
  expect(found.note ?? '').toContain(note ?? '');
});
