/*
 * Saves projects in a real browser's private file system and reads the results back, either as a
 * single file or as a linked folder. Every test works in a directory of its own, held in `disk`,
 * while the two registered media are shared by all. Failures are staged by handles that refuse, by
 * writers that throw or by removing a source file midway. The expectations then look at what is
 * left on disk as well as at the error.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { setLocale } from '#core/language/i18n.ts';
import { mediaBlob, registerMedia, soundOf } from '#core/media/media-store.ts';
import { writeVbrv } from './pack-project.ts';
import { fileInFolder, projectFileKind, selectedProjectDocument } from './project-open.ts';
import { projectFileName, saveLinkedProject, saveProjectDocument } from './project-save.ts';
import { readVimbrelFile } from './read-package.ts';

/**
 * Replaced before each test, so helpers must read it when they are called and not keep it.
 */
let disk: FileSystemDirectoryHandle;
beforeEach(async () => {
  // The expected messages and the default project name are Korean.
  setLocale('ko');
  const root = await navigator.storage.getDirectory();
  disk = await root.getDirectoryHandle(crypto.randomUUID(), { create: true });
});
afterEach(async () => {
  // Without `recursive`, a directory that still holds files could not be removed.
  await (await navigator.storage.getDirectory()).removeEntry(disk.name, { recursive: true });
});

const pngBytes = new Uint8Array([1, 2, 3]);
const png = registerMedia(new Blob([pngBytes], { type: 'image/png' }));
/**
 * Large enough to stand out by its size when media are read back.
 */
const film = registerMedia(new Blob([new Uint8Array(2_000_000).fill(7)], { type: 'video/mp4' }));
/**
 * A function, so that each call gives new objects and a save cannot affect the project of another.
 * Its three clips use two files, as the sound is a source derived from the film.
 */
const project = () => ({
  ...testProject([
    testClip('picture', { src: png }),
    testClip('film', { src: film, video: { duration: 9 } }),
    testClip('sound', { src: soundOf(film)!, video: { duration: 9 } }),
  ]),
  name: 'Film',
});
const history = () => ({ index: 0, meta: [{ label: '', time: '' }], entries: [project()] });
const content = async () => ({ project: project(), history: history(), entry: 'saved' });
/**
 * Makes an empty file where there is none, as a save picker does.
 */
const file = (name: string) => disk.getFileHandle(name, { create: true });
/**
 * Creates nothing on the way, so a missing folder or file rejects and fails the test.
 */
const read = async (path: string) => {
  const parts = path.split('/');
  let folder = disk;
  for (const part of parts.slice(0, -1)) folder = await folder.getDirectoryHandle(part);
  return (await folder.getFileHandle(parts.at(-1)!)).getFile();
};
/**
 * Sorted, because a directory promises no order for its keys.
 */
async function names(): Promise<string[]> {
  const found: string[] = [];
  for await (const name of disk.keys()) found.push(name);
  return found.sort();
}

/** A picture of the person's, which may change or go. */
async function photo(): Promise<string> {
  const picked = await file('photo.png');
  const stream = await picked.createWritable();
  await stream.write(pngBytes);
  await stream.close();
  // The slice is still backed by the file on disk, so removing that file makes later reads of this
  // source fail.
  return registerMedia((await picked.getFile()).slice(0, 3, 'image/png'));
}

test('a saved project opens again with its media and its history', async () => {
  const handle = await file('Film.vbrv');
  // The file has a handle already, so the picker is a bare mock. The result takes its name from
  // the content, "Film", and not from the "Other" that was passed.
  const saved = await saveProjectDocument({ handle, name: 'Other', getContent: content, pickFile: vi.fn() });
  expect(saved).toMatchObject({ handle, fileName: 'Film.vbrv', name: 'Film', entry: 'saved', url: null });

  const opened = await readVimbrelFile(await handle.getFile(), { withHistory: true, withSource: true });
  const [picture, video, sound] = opened.project.layers!;
  expect(new Uint8Array(await mediaBlob(picture!.src)!.arrayBuffer())).toEqual(pngBytes);
  expect(mediaBlob(video!.src)).toMatchObject({ size: 2_000_000, type: 'video/mp4' });
  // The sound must belong to the film as it was registered on opening, not to the source it had
  // before saving.
  expect(sound!.src).toBe(soundOf(video!.src));
  expect(opened.history!.entries[0]!.layers![0]!.src).toBe(picture!.src);
  // The source project keeps the paths of the package, where a sound is its film's path with
  // "#audio" behind it.
  expect(opened.sourceProject!.layers![2]!.src).toBe(`${opened.sourceProject!.layers![1]!.src}#audio`);
  // `packProject` writes this field into the document, and reading must take it out again.
  expect(opened.project).not.toHaveProperty('savedAt');
});

describe('saving', () => {
  test('asks where, and takes the content only then', async () => {
    const order: string[] = [];
    const picked = await file('Picked.vbrv');
    // "save-as" must ask even though a handle is passed.
    const saved = await saveProjectDocument({
      ...{ mode: 'save-as', name: 'a/:b', handle: await file('Old.vbrv') },
      async pickFile({ suggestedName }) {
        order.push(suggestedName);
        return picked;
      },
      getContent() {
        order.push('content');
        return content();
      },
    });
    // The picker comes first, so the content is that of the moment after the choice. The slash and
    // the colon together become one underscore in the suggested name.
    expect(order).toEqual(['a_b.vbrv', 'content']);
    expect(saved.handle).toBe(picked);
  });

  test('that was called off takes nothing', async () => {
    const getContent = vi.fn(content);
    // Null stands for a person who has closed the question about the name.
    const askName = () => null;
    await expect(saveProjectDocument({ mode: 'copy', name: 'a', askName, getContent })).rejects.toMatchObject(
      {
        name: 'AbortError',
        message: '저장을 취소했습니다.',
      },
    );
    expect(getContent).not.toHaveBeenCalled();
  });

  test('becomes a download where the file refuses to be written', async () => {
    const refusing = {
      name: 'Locked.vbrv',
      // The refusal comes on opening the file for writing, after the person has already picked it.
      createWritable: () => Promise.reject(new DOMException('', 'NotAllowedError')),
    } as unknown as FileSystemFileHandle;
    const pickFile = async () => refusing;
    const saved = await saveProjectDocument({ mode: 'save-as', name: 'a', pickFile, getContent: content });
    expect(saved).toMatchObject({
      ...{ handle: null, refused: true },
      fileName: 'Locked.vbrv',
      url: expect.stringMatching(/^blob:/),
    });
    // Reading the download back shows that it holds the whole package and not just a link.
    const bytes = await (await fetch(saved.url!)).blob();
    expect((await readVimbrelFile(bytes)).layers).toHaveLength(3);
  });

  test('a file that changes meanwhile fails, as it might hold half of each', async () => {
    const src = await photo();
    const write = async (part: Blob | Uint8Array<ArrayBuffer>) => {
      // The photo goes just as its part is handed over, so the failure has to come from touching
      // the file afterwards. Depending on where that happens, the browser reports it as not
      // readable or not found.
      if (part instanceof Blob) await disk.removeEntry('photo.png');
    };
    await expect(writeVbrv(testProject([testClip('a', { src })]), write)).rejects.toMatchObject({
      name: expect.stringMatching(/^Not(Readable|Found)Error$/),
    });
  });

  test('writes a file that was imported twice once, and compares the two only the first time', async () => {
    // Two Blobs with equal bytes, registered separately, so the project has two sources for one
    // content.
    const twins = [1, 2].map(() => registerMedia(new Blob([new Uint8Array(50_000)], { type: 'image/png' })));
    const twice = testProject(twins.map((src, index) => testClip(`clip${index}`, { src })));
    const read = vi.spyOn(Blob.prototype, 'arrayBuffer');
    // Adds up the sizes of the Blobs on which `arrayBuffer` was called, as a measure of how much
    // was read.
    const bytesRead = () => (read.mock.contexts as Blob[]).reduce((sum, { size }) => sum + size, 0);
    const save = async () => {
      // Forgets the calls of the former save, so that each is measured alone.
      read.mockClear();
      let written = 0;
      await writeVbrv(twice, (part) => {
        if (part instanceof Blob) written += part.size;
      });
      return written;
    };
    expect(await save()).toBe(50_000);
    // One pass over both files is 100,000 bytes, so a higher sum shows that they were read again
    // for the comparison.
    expect(bytesRead()).toBeGreaterThan(100_000);
    expect(await save()).toBe(50_000);
    // The second save knows the fingerprints and the twins, and reads next to nothing.
    expect(bytesRead()).toBeLessThan(10);
  });

  test('that breaks off leaves the file as it was', async () => {
    const handle = await file('Film.vbrv');
    await saveProjectDocument({ handle, name: 'a', getContent: content, pickFile: vi.fn() });
    const { size } = await handle.getFile();
    // Some bytes go out before the error, so the file has to survive a half-finished write and not
    // only one that never began.
    const write = async (_: unknown, put: (bytes: Uint8Array<ArrayBuffer>) => unknown) => {
      await put(new Uint8Array(10));
      throw new Error('disk full');
    };
    const saving = saveProjectDocument({ handle, name: 'a', getContent: content, pickFile: vi.fn(), write });
    await expect(saving).rejects.toThrow('disk full');
    expect((await handle.getFile()).size).toBe(size);

    // The browser has made a new one already, which would be taken for a damaged project.
    const pickFile = () => file('New.vbrv');
    await expect(saveProjectDocument({ name: 'a', getContent: content, pickFile, write })).rejects.toThrow();
    // Looked up without `create`, so it rejects once the new empty file has been removed.
    await expect(disk.getFileHandle('New.vbrv')).rejects.toThrow();
  });

  // Former endings go whatever their case, and an empty name gets the default one. Each 가 takes 3
  // bytes in UTF-8, so the 73 that remain are 219 bytes, or 224 with ".vbrv", and none is cut in
  // half.
  test.each([
    ['', {}, '프로젝트.vbrv'],
    ['Film.vimbrel.zip', {}, 'Film.vbrv'],
    ['Film.VBRV', { copy: true }, 'Film 사본.vbrv'],
    ['a/:b', {}, 'a_b.vbrv'],
    ['가'.repeat(90), {}, `${'가'.repeat(73)}.vbrv`],
  ])('names %j %j %s', (name, options, expected) => {
    expect(projectFileName(name, options)).toBe(expected);
  });
});

describe('a linked folder', () => {
  test('gets new media once, then the document that names them', async () => {
    const first = await saveLinkedProject(disk, { project: project(), history: history() });
    // Two for three clips, since the sound lies in the film's file.
    expect(first.mediaCount).toBe(2);
    expect(await names()).toEqual(['history.json', 'media', 'media.index.json', 'project.vimbrel']);
    const index = JSON.parse(await (await read('media.index.json')).text());
    expect(index.assets).toMatchObject([
      { kind: 'video', size: 2_000_000, missing: false },
      { kind: 'image', size: 3, missing: false },
    ]);
    // The mapping of the first save tells the second where each source already lies, so nothing is
    // copied again.
    const linkedPaths = first.mapping;
    const second = await saveLinkedProject(disk, { project: project(), linkedPaths });
    expect(second.mediaCount).toBe(0);
    // The second save passes no history, and the file of the former one must not stay beside a
    // document it doesn't belong to.
    expect(await names()).toEqual(['media', 'media.index.json', 'project.vimbrel']);
    expect(second.project.layers!.map(({ src }) => src)).toEqual(first.project.layers!.map(({ src }) => src));

    const document = await read('project.vimbrel');
    expect(await projectFileKind(document)).toBe('document');
    expect((await selectedProjectDocument(disk, document)).project.name).toBe('Film');
    // Has the right name but another text, and without a handle the text decides.
    const other = new File(['{}'], 'project.vimbrel');
    await expect(selectedProjectDocument(disk, other)).rejects.toThrow('PROJECT_FOLDER_MISMATCH');
    // Stands for "Film?.vimbrel", which this folder alone takes.
    await expect(selectedProjectDocument(disk, new File(['{}'], '..'))).rejects.toThrow('이름을 바꾼 뒤');
    await expect(readVimbrelFile(document)).rejects.toThrow('이 파일은 폴더 프로젝트입니다.');
    // An agent writes the document while the person chooses its folder.
    await saveLinkedProject(disk, { project: { ...project(), name: 'Sea' }, linkedPaths });
    // `document` was taken before this last save, so its text is out of date. The handle shows
    // that it is the same file, and the newer project is opened.
    const handle = await disk.getFileHandle('project.vimbrel');
    expect((await selectedProjectDocument(disk, document, handle)).project.name).toBe('Sea');
  });

  test('keeps the document that somebody has written while the media were', async () => {
    await saveLinkedProject(disk, { project: project() });
    const before = await (await read('project.vimbrel')).text();
    // Stands in for the step that puts the document in place and finds it changed, so the name
    // "Sea" must not reach the disk.
    const replace = () => Promise.reject(new Error('written'));
    const saving = saveLinkedProject(disk, { project: { ...project(), name: 'Sea' }, replace });
    await expect(saving).rejects.toThrow('written');
    expect(await (await read('project.vimbrel')).text()).toBe(before);
  });

  test('gets back what somebody has taken out of it, or emptied', async () => {
    const { mapping: linkedPaths } = await saveLinkedProject(disk, { project: project() });
    await disk.removeEntry('media', { recursive: true });
    // One path now leads to an empty file and the other into a folder that is gone. A recorded
    // path alone must not count as a stored medium.
    linkedPaths.set(png, (await file('empty.png')).name);
    const saved = await saveLinkedProject(disk, { project: project(), linkedPaths });
    const [picture, video] = saved.project.layers!;
    expect([(await read(picture!.src)).size, (await read(video!.src)).size]).toEqual([3, 2_000_000]);
  });

  test('has its files under the names that another system has written otherwise', async () => {
    // NFC writes é as one code point and NFD as two, and 가 is split likewise. The names look alike
    // but differ as strings, in the folder and in the file.
    const [composed, decomposed] = ['가/é.png'.normalize('NFC'), '가/é.png'.normalize('NFD')];
    await fileInFolder(disk, decomposed, { create: true });
    const written = await fileInFolder(disk, `./${composed}`, { create: true });
    // `resolve` gives the path as it is spelled on disk, which shows that the existing file was
    // found and no second one made.
    expect((await disk.resolve(written))!.join('/')).toBe(decomposed);
    expect(await names()).toHaveLength(1);
    // A plain e is another letter and not another spelling, and without `create` nothing is made.
    await expect(fileInFolder(disk, '가/e.png')).rejects.toThrow();
  });

  test('gets nothing of a file that changes while it is written', async () => {
    const src = await photo();
    // Kept before the spy takes its place, so that the mock can still do the real write. It is
    // called with the stream as `this`.
    const { write } = FileSystemWritableFileStream.prototype;
    vi.spyOn(FileSystemWritableFileStream.prototype, 'write').mockImplementationOnce(async function (
      this: FileSystemWritableFileStream,
      part,
    ) {
      await write.call(this, part);
      await disk.removeEntry('photo.png');
    });
    await expect(
      saveLinkedProject(disk, { project: testProject([testClip('a', { src })]) }),
    ).rejects.toThrow();
    for await (const name of (await disk.getDirectoryHandle('media')).keys()) {
      // A file may be left under its name, but it must be empty, as what is written to a stream
      // takes effect only when it is closed.
      expect((await read(`media/${name}`)).size).toBe(0);
    }
  });

  test('on a full disk says so', async () => {
    const full = new DOMException('', 'QuotaExceededError');
    // Only the first write fails, with the error a browser gives when its quota is used up, and
    // the person gets a message in plain words instead.
    vi.spyOn(FileSystemWritableFileStream.prototype, 'write').mockRejectedValueOnce(full);
    await expect(saveLinkedProject(disk, { project: project() })).rejects.toThrow('남은 공간이 없습니다');
  });

  test('is left alone when it holds a project already', async () => {
    await file('project.vimbrel');
    const saving = saveLinkedProject(disk, { project: project(), overwrite: false });
    await expect(saving).rejects.toThrow('project.vimbrel이(가) 이 폴더에 이미 있습니다.');
    // The refusal must come before the media are written, so no media folder or index may appear.
    expect(await names()).toEqual(['project.vimbrel']);
  });
});
