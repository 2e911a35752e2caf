/*
 * These tests open projects over the live one in a real browser, mostly by calling `openInstead`,
 * and then look at what `session` holds. They check that an opening which fails, is refused or is
 * overtaken by a later choice leaves the live layers as they were, and that one which succeeds
 * brings the right steps, timing and media. The tests share the page's session, so most begin with
 * `openProject` or `markSaved`: with unsaved work left over, an opening would stop at a question
 * that nobody answers. Where timing matters, a held gesture or a promise resolved by hand stops
 * the opening at a known point.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { GROUP_SOURCE } from '#core/document/group-model.ts';
import { testProject } from '#core/document/testing.ts';
import { importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { setLocale } from '#core/language/i18n.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { holdMedia } from '#core/media/media-holds.ts';
import { isKnownMedia, mediaBlob, registerMedia } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { snapshotProjectFile } from '../export/file-sink.ts';
import { holdGesture } from '../kit/gesture-idle.ts';
import { pause } from '../kit/next-frame.ts';
import { copySelection } from '../session/commands/clipboard.ts';
import { addEditor } from '../session/editors.ts';
import { whenShown } from '../session/first-show.ts';
import { commit, markSaved, stepHistory } from '../session/history/history.ts';
import { select } from '../session/selection.ts';
import { session } from '../session/session.ts';
import { clip, layer, openProject } from '../session/testing.ts';
import { backupRecord, fromBackup } from './backup-record.ts';
import { openProjectFile } from './open.ts';
import { writeVbrv } from './pack-project.ts';
import { readVimbrelFile } from './read-package.ts';
import { latestChoice, mayReplaceProject, openInstead, uncheckedHistory } from './replace-project.ts';
import { connectScenes } from './scene-package.ts';

// 17 layers with 16 effects each make 272, which is refused with an exception. The move of `a` to
// 20 is made without a commit, so it survives only if the live state was never replaced.
test('a document that cannot go live leaves the open project alone', async () => {
  // The refusal is compared with its Korean text further down.
  setLocale('ko');
  openProject([clip('a', 0, 2)]);
  layer('a').placement.x = 20;
  const effects = Array.from({ length: 16 }, (_, index) => ({
    ...{ id: `effect-${index}`, start: 0, end: null, enabled: true },
    effect: presetEffect('float'),
  }));
  const full = Array.from({ length: 17 }, (_, index) =>
    clip(`old-${index}`, index, index + 1, { trackId: 'old', effects }),
  );
  await expect(openInstead({ ...testProject([]), layers: full })).rejects.toThrow('기존 효과가 너무 많아');
  expect(layer('a').placement.x).toBe(20);
});

test('what is edited while a project opens is given up only if the person agrees', async () => {
  openProject([clip('a', 0, 2)]);
  markSaved();
  session.fileHandle = {} as FileSystemFileHandle;
  const openAndEdit = async (x: number, answer: string) => {
    // The held gesture stops `openInstead` at `gesturesEnded`, when the project is ready but
    // nothing has been replaced yet.
    const release = holdGesture();
    const opening = openInstead(testProject([]));
    // Somebody is still dragging when all is ready.
    await pause(50);
    layer('a').placement.x = x;
    // Committed before the release, so that the look for unsaved work, which follows the gesture's
    // end, finds this step and asks.
    commit();
    release();
    // Both are awaited together: the opening goes on only after the click, so awaiting it alone
    // would never end.
    await Promise.all([opening, page.getByRole('button', { name: answer }).click()]);
  };
  await expect(openAndEdit(20, '취소')).rejects.toThrow();
  expect(layer('a').placement.x).toBe(20);
  // Moved off 0, or the later check of the frame would pass without the opening having set it.
  session.frame = 20;
  // The refusal before left no consent behind, so the question comes again and this time is agreed
  // to.
  await openAndEdit(30, '열기');
  expect([session.state.layers, session.frame], 'another project, from its start').toEqual([[], 0]);
  expect(session.fileHandle, 'a save would replace the old project').toBeNull();
});

test('a drag that begins while the last save of a project ends has an end there', async () => {
  openProject([clip('a', 0, 2)]);
  markSaved();
  let isSaved = () => {};
  const save = new Promise<void>((resolve) => {
    isSaved = resolve;
  });
  // The opening has already passed its wait for gestures when it comes to this promise, which
  // leaves a gap in which a new drag can begin.
  addEditor({ flush: () => save });
  const opening = openInstead(testProject([]));
  await pause(50);
  const release = holdGesture();
  isSaved();
  await pause(50);
  // The save is over but the drag is not: `gestureRuns` sends the loop round again, and the old
  // layer stays until the release.
  expect(session.state.layers).toHaveLength(1);
  release();
  await opening;
  expect(session.state.layers).toEqual([]);
});

test('connected scenes leave a project alone that was chosen while they were saved', async () => {
  setLocale('ko');
  document.body.innerHTML = '<div id="assetPane"></div>';
  openProject([clip('a', 0, 2, { src: GROUP_SOURCE })]);
  importSceneAsset(session.state, structuredClone(session.state), 'Scene');
  markSaved();
  const saved = await (await navigator.storage.getDirectory()).getFileHandle('joined.vbrv', { create: true });
  // Stands in for the time that the person spends in the file dialog. `latestChoice` raises the
  // counter there, so whatever was chosen earlier no longer counts as wanted.
  vi.stubGlobal('showSaveFilePicker', async () => {
    await openInstead(testProject([]), null, 0, latestChoice());
    markSaved();
    return saved;
  });
  const connected = connectScenes(session.state.assets!.filter(isSceneAsset));
  await userEvent.keyboard('{Enter}');
  await connected;
  // The joined file is written all the same; only its opening is given up.
  expect((await saved.getFile()).size).toBeGreaterThan(0);
  expect(session.state.layers).toEqual([]);
  vi.unstubAllGlobals();
});

test('who gave up their work for a project that could not be opened is asked again for the next', async () => {
  openProject([clip('a', 0, 2)]);
  commit();
  session.savedEntry = null;
  // The click also proves that the question was asked, since without a dialog there is no such
  // button to press.
  const asked = () => Promise.all([mayReplaceProject(), page.getByRole('button', { name: '열기' }).click()]);
  await asked();
  const broken = [clip('broken', 0, 2, { src: 'data:image/png;base64,AAAA' })];
  // Fails before `openInstead` looks at unsaved work, so the consent just given is still unused.
  // `mayReplaceProject` has to forget it, or the next call would not ask.
  await expect(openInstead({ ...testProject([]), layers: broken })).rejects.toThrow();
  await asked();
  // That was for this one, which asks no second time.
  await openInstead(testProject([]));
  expect(session.state.layers).toEqual([]);
});

test.each([
  ['picture', { src: 'data:image/png;base64,AAAA' }],
  ['film', { src: 'data:video/mp4;base64,AAAA', video: { duration: 2 } }],
])('a project with a %s that cannot be read is not opened', async (_, broken) => {
  openProject([clip('a', 0, 2)]);
  // With nothing unsaved, the rejection below can't come from the question about lost work.
  markSaved();
  const layers = [{ ...clip('broken', 0, 2), ...broken }];
  await expect(openInstead({ ...testProject([]), layers })).rejects.toThrow(/decoded|읽지 못했습니다/);
  expect(session.state.layers.map(({ id }) => id)).toEqual(['a']);
});

test('what a program has done to a project since it was saved is one more step', async () => {
  const clipAt = (start: number) => clip('a', start, start + 2, { src: GROUP_SOURCE });
  const saved = testProject([clipAt(0)]);
  const meta = ['one', 'two'].map((label) => ({ label, time: '' }));
  const open = async (project: Project) => {
    markSaved();
    await openInstead(project, uncheckedHistory({ index: 1, meta, entries: [testProject([]), saved] }));
    return session.history.length;
  };
  // The current step and the document are the same once both are in live form, so the two saved
  // steps stay two.
  expect(await open(saved)).toBe(2);
  // Here the clip starts at 1 while the current step has it at 0, so the document becomes a third
  // step, and one step back leads to the saved state.
  expect(await open(testProject([clipAt(1)]))).toBe(3);
  stepHistory(-1);
  await expect.poll(() => layer('a').timing).toEqual({ start: 0, end: 2 });
});

test('a picture whose file got another shape while its project was closed has that, in earlier steps too', async () => {
  const canvas = new OffscreenCanvas(30, 20);
  // Not every browser turns a canvas that never had a context into a blob.
  canvas.getContext('2d');
  const src = registerMedia(await canvas.convertToBlob());
  const clipAt = (start: number) =>
    testProject([clip('a', start, start + 2, { src, dimensions: { width: 500, height: 500 } })]);
  const meta = ['one', 'two'].map((label) => ({ label, time: '' }));
  markSaved();
  await openInstead(clipAt(1), uncheckedHistory({ index: 1, meta, entries: [clipAt(0), clipAt(1)] }));
  const dimensions = { width: 30, height: 20 };
  expect(layer('a')).toMatchObject({ timing: { start: 1 }, dimensions });
  // The document says 500 by 500, the file is 30 by 20. Had only the document taken the file's
  // size, it would differ from its current step and a third step would appear.
  expect(session.history).toHaveLength(2);
  stepHistory(-1);
  // Polled, since an earlier step may be checked only when it is needed.
  await expect.poll(() => layer('a')).toMatchObject({ timing: { start: 0 }, dimensions });
});

test('a project opens as it was written, also where a group hides what its member has beyond their scene', async () => {
  const scenes = [{ id: 'scene', name: 'Scene', start: 0, end: 4 }];
  const picture = { src: GROUP_SOURCE };
  markSaved();
  await openInstead(
    testProject(
      [
        clip('box', 0, 4, { ...picture, group: true, sceneId: 'scene' }),
        clip('long', 0, 6, { ...picture, groupId: 'box', sceneOverflow: true }),
      ],
      { scenes },
    ),
  );
  expect(layer('box').timing).toMatchObject({ start: 0, end: 4 });
  layer('long').placement = { x: 20, y: 0, scale: 1 };
  expect(commit(), 'it can be edited').toBe(true);
  // The opening records one step and the commit adds the second.
  expect(session.history).toHaveLength(2);
});

test('what was undone can be redone after a project is brought back whose last folder is gone', async () => {
  const clipAt = (start: number) => clip('a', start, start + 2, { src: GROUP_SOURCE });
  openProject([clipAt(0)], { assetFolders: ['Logos'] });
  // Leaves an empty list in the step that is current when the backup is made. If that step and the
  // reopened document differed in this, the document would be recorded as a new step and the redo
  // would be lost.
  session.state.assetFolders = [];
  commit();
  layer('a').timing = { start: 1, end: 3 };
  commit();
  stepHistory(-1);
  await expect.poll(() => layer('a').timing).toEqual({ start: 0, end: 2 });
  const { project, history } = fromBackup(backupRecord());
  markSaved();
  await openInstead(project, history);
  stepHistory(1);
  await expect.poll(() => layer('a').timing).toEqual({ start: 1, end: 3 });
});

test('of closed projects nothing stays but what was copied from them', async () => {
  const open = async (id: string) => {
    const canvas = new OffscreenCanvas(id.length, 8);
    canvas.getContext('2d');
    const src = registerMedia(await canvas.convertToBlob());
    const parts: BlobPart[] = [];
    await writeVbrv(testProject([clip(id, 0, 2, { src })]), (part) => parts.push(part));
    const project = await readVimbrelFile(new Blob(parts), { copyWith: snapshotProjectFile });
    markSaved();
    await openInstead(project as Project);
    const opened = layer(id).src;
    return { opened, file: mediaBlob(opened)! };
  };
  const one = await open('one');
  select('one');
  // The clipboard now refers to the media of `one`, which must outlive its project.
  copySelection();
  const three = await open('three');
  const release = holdMedia();
  const fifth = await open('fifth');
  // Unused media are forgotten only after the first picture is drawn, so an earlier check would
  // prove nothing about the hold.
  await whenShown();
  expect(isKnownMedia(three.opened), 'it is still being exported').toBe(true);
  release();
  await expect.poll(() => isKnownMedia(three.opened)).toBe(false);
  expect([one, fifth].map(({ opened }) => isKnownMedia(opened))).toEqual([true, true]);
  // Its copy of the package is gone from the disk too.
  await expect.poll(() => three.file.arrayBuffer().catch(() => 'gone')).toBe('gone');
  // A file that had been removed would reject here and fail the test.
  await Promise.all([one, fifth].map(({ file }) => file.arrayBuffer()));
});

test('a project that takes long to open does not come over one that was chosen after it', async () => {
  markSaved();
  const [long, short] = ['Long', 'Short'].map(
    (name) => new File([JSON.stringify(testProject([]))], `${name}.json`),
  ) as [File, File];
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  const read = long.arrayBuffer.bind(long);
  // Holds back the reading of the first file until `release`. The original method was bound
  // before, because it needs its file as `this`.
  long.arrayBuffer = () => held.then(read);
  const opening = openProjectFile(long);
  await openProjectFile(short);
  expect(session.projectName).toBe('Short');
  markSaved();
  release();
  // The overtaken opening ends without an exception and without changing the name.
  await opening;
  expect(session.projectName).toBe('Short');
});
