/*
 * Runs the library's modules together against the real session and reads the results from its
 * state, from the `library` object and from the status messages. A fresh project is opened before
 * each test, since session and library are shared by the whole module. Contents, selection,
 * deleting, moving, menus and placing are tried on folders that belong to the document. The last
 * group puts a made-up link in `panels`, which notes file changes in an array, to try the same
 * commands on a project that is a folder on the disk.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { normalizeProject } from '#core/document/project.ts';
import { MP4, PNG, savable, WAV } from '#core/document/testing.ts';
import { registerMedia, soundOf } from '#core/media/media-store.ts';
import type { Asset, Project } from '#core/records/project.ts';
import type { MenuCommand, MenuEntry } from '../kit/menu/menu-entry.ts';
import { stepHistory } from '../session/history/history.ts';
import { type FileChanges, type LinkHandle, panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { clip, messages, openProject, track } from '../session/testing.ts';
import { countUses } from './asset-uses.ts';
import { deleteSelection } from './delete-assets.ts';
import { clearSelection, selectEntry, selectedEntries } from './entry-selection.ts';
import { libraryContents, nearestFolder } from './library-contents.ts';
import {
  assetFolderOf,
  folderTargets,
  libraryFolders,
  listFolders,
  typedFolder,
  withRealFolders,
} from './library-folders.ts';
import { assetMenu, folderEntryMenu, manageMenu } from './library-menus.ts';
import { library } from './library-state.ts';
import { moveAssets, moveFolder } from './move-assets.ts';
import { placeAsset } from './place-asset.ts';
import { setAssetName } from './rename-asset.ts';

/**
 * A different source for each id. A clip and an asset belong together by their source, so
 * `picture('used')` in a clip marks the asset `used` as being in use.
 */
const picture = (id: string) => `data:image/png;base64,${btoa(id)}`;
/**
 * Without a folder the field is left out and not set to an empty string. `more` is spread last, so
 * it can replace the name or the source.
 */
const asset = (id: string, folder = '', more: Partial<Asset> = {}): Asset => ({
  ...{ id, name: id, src: picture(id), dimensions: { width: 8, height: 8 } },
  ...(folder && { folder }),
  ...more,
});
const ids = (assets: readonly Asset[] = []) => assets.map(({ id }) => id);
/**
 * Skips separators, which are plain strings, and titles, which have no label.
 */
const labels = (entries: readonly MenuEntry[]) =>
  entries.flatMap((entry) => (typeof entry === 'object' && 'label' in entry ? [entry.label] : []));

/** A library with two folders, one in the other, and a clip that uses `used`. */
function open(assets: Asset[], more: Partial<Project> = {}): void {
  openProject([clip('one', 0, 2, { src: picture('used') })], { assets, ...more });
  // Changes the object in place, because the modules under test hold the same one. Layout, view
  // and the list of moved folders are not reset.
  Object.assign(library, { folder: '', query: '', filter: 'all', sort: 'name', unusedOnly: false });
  library.order = [];
  clearSelection();
  // Comes after the project is opened, so that the uses are counted from its clips.
  countUses();
}

// One asset at the top, one in `Trip` and one below it. Groups that need other assets call `open`
// again.
beforeEach(() => open([asset('used'), asset('sea', 'Trip'), asset('beach', 'Trip/day 2')]));

/**
 * Folders come out as "path count inner", so a row of the table below can state them in one
 * string.
 */
function shown(look: Partial<typeof library> = {}) {
  const content = {
    assets: session.state.assets!,
    folders: libraryFolders(),
    folderOf: assetFolderOf,
    // A fixed answer, so these tests don't depend on `countUses`.
    usesOf: (record: Asset) => (record.id === 'used' ? 1 : 0),
  };
  const { folders, assets, empty } = libraryContents(content, { ...library, ...look });
  return {
    folders: folders.map(({ path, count, inner }) => `${path} ${count} ${inner}`),
    ids: ids(assets),
    empty,
  };
}

describe('what is shown', () => {
  // `Trip 2 1` means two assets, `sea` and `beach`, and one inner folder. The count stays 2 with
  // `unusedOnly` on, since folders are counted without the filters. `day` finds `beach` by its
  // folder, not its name. The query `e` matches the three names, and with no ranking the chosen
  // sort still applies.
  test.each<[string, Partial<typeof library>, Partial<ReturnType<typeof shown>>]>([
    ['the open folder', {}, { folders: ['Trip 2 1'], ids: ['used'] }],
    ['a folder in a folder', { folder: 'Trip' }, { folders: ['Trip/day 2 1 0'], ids: ['sea'] }],
    ['a search looks everywhere', { query: 'day' }, { folders: [], ids: ['beach'] }],
    ['what nothing uses', { unusedOnly: true }, { ids: [], folders: ['Trip 2 1'] }],
    ['another kind', { filter: 'audio', query: 'sea' }, { ids: [], empty: '조건에 맞는 에셋이 없습니다' }],
    ['the newest first', { sort: 'recent', query: 'e' }, { ids: ['beach', 'sea', 'used'] }],
  ])('%s', (_, look, expected) => expect(shown(look)).toMatchObject(expected));

  test('numbers in names count as numbers', () => {
    // The ids follow the places given here: `clip 10` is `c0` and `clip 1` is `c2`. Compared as
    // plain text, `clip 10` would come before `clip 2` and the result would be `c2`, `c0`, `c1`.
    open(['clip 10', 'clip 2', 'clip 1'].map((name, place) => asset(`c${place}`, '', { name })));
    expect(shown().ids).toEqual(['c2', 'c1', 'c0']);
  });

  test('a folder that is gone gives way to the one above it', () => {
    expect(nearestFolder('Trip/day 9/x', libraryFolders())).toBe('Trip');
  });
});

test('a range is selected from the anchor on, and more can be added', () => {
  // Ranges are taken from the order on show, which nothing has rendered here, so it is set by
  // hand.
  library.order = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => `asset:${id}` as const);
  selectEntry('asset:a');
  selectEntry('asset:d', { range: true });
  expect(library.selection.size).toBe(4);
  // From the anchor `a` to `f` there are six entries, the four selected before among them.
  selectEntry('asset:f', { range: true, toggle: true });
  expect(library.selection.size).toBe(6);
  // Without `toggle` the range replaces the selection. That it begins at `a` shows that the two
  // ranges before left the anchor in place.
  selectEntry('asset:b', { range: true });
  expect([...library.selection]).toEqual(['asset:a', 'asset:b']);
  expect([session.selectedAssetId, session.selectionKind]).toEqual(['b', 'asset']);
});

describe('deleting', () => {
  test('takes assets and empty folders, and leaves clips and full folders', async () => {
    open([asset('used'), asset('sea', 'Trip')], { assetFolders: ['Empty', 'Trip'] });
    // `Trip` is selected but `sea` inside it is not, so the folder has to stay, and `sea` with it.
    library.selection = new Set(['asset:used', 'folder:Empty', 'folder:Trip']);
    await deleteSelection();
    expect(ids(session.state.assets)).toEqual(['sea']);
    expect(libraryFolders()).toEqual(['Trip']);
    // Four facts in one message: an asset deleted, a clip left on the timeline, a full folder kept
    // and an empty one removed.
    expect(messages.at(-1)).toBe(
      '에셋 1개를 삭제했습니다. 타임라인의 클립 1개는 그대로 남습니다. 폴더 1개는 비어 있지 않아 남겼습니다. ' +
        '폴더 1개를 삭제했습니다. 실행 취소로 되돌릴 수 있습니다.',
    );
    savable(session.state);
    stepHistory(-1);
    // The asset returns to its old place in the list. The undo may end later than the call, hence
    // the poll.
    await expect.poll(() => ids(session.state.assets)).toEqual(['used', 'sea']);
  });

  test('of a sound that no clip plays tells of no clip, though one shows its film', async () => {
    // The film and its sound have different sources, the second derived from the first. An empty
    // blob will do, as the test needs just the source.
    const film = registerMedia(new Blob([], { type: 'video/mp4' }));
    const video = { duration: 2 } as Asset['video'];
    const assets = [
      asset('film', '', { src: film, video }),
      asset('sound', '', { src: soundOf(film)!, video }),
    ];
    // The clip plays the film's own source. If the sound counted as used through it, the message
    // would speak of a clip that stays.
    openProject([clip('one', 0, 2, { src: film, video: video! })], { assets });
    library.selection = new Set(['asset:sound']);
    await deleteSelection();
    expect(messages.at(-1)).toBe('에셋 1개를 삭제했습니다. 실행 취소로 되돌릴 수 있습니다.');
  });

  test('of a full folder says why not', async () => {
    // `Trip` holds `sea` directly and `beach` further down. Nothing is deleted, so the three
    // assets remain.
    library.selection = new Set(['folder:Trip']);
    await deleteSelection();
    expect(messages.at(-1)).toBe('선택한 폴더가 비어 있지 않습니다. 안의 에셋을 먼저 옮기세요.');
    expect(session.state.assets).toHaveLength(3);
  });
});

describe('moving', () => {
  test('a film takes its sound along, a saved scene goes alone', async () => {
    const project = openProject([], {});
    const film = registerMedia(new Blob([], { type: 'video/mp4' }));
    const video = { duration: 1 } as Asset['video'];
    // Both scenes have the same source. Were assets that share a source moved together, `s2` would
    // follow `s1`; the missing folder at the end shows that it does not.
    const scene = (id: string) =>
      asset(id, '', { kind: 'scene', src: PNG, scenePath: `scene/${id}`, scene: { ...project, scenes: [] } });
    session.state.assets = [
      asset('film', '', { src: film, video }),
      asset('sound', '', { src: soundOf(film)!, video }),
      scene('s1'),
      scene('s2'),
    ];
    await moveAssets(['film'], 'Films');
    await moveAssets(['s1'], 'Scenes/old');
    expect(session.state.assets.map(({ folder }) => folder)).toEqual([
      'Films',
      'Films',
      'Scenes/old',
      undefined,
    ]);
    // The empty path is the top level. `Scenes` was not named in a move, but is listed because it
    // lies above `Scenes/old`.
    expect(folderTargets()).toEqual(['', 'Films', 'Scenes', 'Scenes/old']);
  });

  test('a folder moves with everything, and whoever looks into it follows', async () => {
    library.folder = 'Trip/day 2';
    // Refused, since the folder would end up inside itself.
    await moveFolder('Trip', 'Trip/day 2');
    expect(messages.at(-1)).toBe('폴더를 자기 안으로 옮길 수 없습니다.');
    // An empty target is the top level, so `Trip/day 2` becomes `day 2`. The open folder was that
    // very one and has to change with it, or it would point to a path that is gone.
    await moveFolder('Trip/day 2', '');
    expect(library.folder).toBe('day 2');
    expect(session.state.assets!.map(assetFolderOf)).toEqual(['', 'Trip', 'day 2']);
    savable(session.state);
  });

  test('a document holds only so many folders, and says so before anything changes', () => {
    // Exactly as many as a document may hold; one more makes 257.
    const many = Array.from({ length: 256 }, (_, number) => `f${number}`);
    listFolders(many);
    // A deep copy, because the state is edited in place. The list is checked before it is
    // assigned, so the error must leave no trace.
    const before = structuredClone(session.state);
    expect(() => listFolders(['one more'])).toThrow('에셋 폴더는 최대 256개까지 만들 수 있습니다.');
    expect(session.state).toEqual(before);
    savable(session.state);
  });

  test('a folder that is typed with blanks around its slash is the same once it is saved', () => {
    // The typed path becomes `Photos/2024`, and `listFolders` adds `Photos` above it. Normalizing
    // on saving then finds nothing left to alter.
    listFolders([typedFolder(' Photos / 2024 ')]);
    const { assetFolders } = session.state;
    expect(assetFolders).toContain('Photos');
    expect(normalizeProject(session.state).assetFolders).toEqual(assetFolders);
  });

  test('a full list of folders can still be put in order, but no path gets longer than can be saved', async () => {
    // The path has 92 characters. Below a folder whose name has 100 it would grow to 193 with the
    // slash between them, which is refused.
    const inner = `a/${'b'.repeat(90)}`;
    open([asset('deep', inner)], { assetFolders: ['a', inner, 'c'.repeat(100)] });
    await moveFolder('a', 'c'.repeat(100));
    expect(messages.at(-1)).toBe('에셋 폴더 정보 오류');
    // The refused move has not altered the asset's folder.
    expect(assetFolderOf(session.state.assets![0]!)).toBe(inner);

    // With the three folders opened above, these make 256, so the list is full. Moving `f1` into
    // `f2` changes a path and adds none, and must therefore still work.
    listFolders(Array.from({ length: 253 }, (_, number) => `f${number}`));
    await moveFolder('f1', 'f2');
    expect(libraryFolders()).toContain('f2/f1');
    savable(session.state);
  });
});

test('a renamed scene takes its folder along, past one of the same name', () => {
  const project = { ...openProject([], {}), scenes: [] };
  // The scene's place on the disk is `scenePath`, apart from the folder in which the library lists
  // it.
  const scene = (id: string, scenePath: string) =>
    asset(id, '', { kind: 'scene', src: PNG, name: id, scenePath, scene: project });
  session.state.assets = [
    scene('Intro', 'scene/Intro'),
    scene('Outro', 'scene/Outro'),
    asset('inner', 'scene/Intro/assets'),
  ];
  session.state.assetFolders = ['scene', 'scene/Intro', 'scene/Intro/assets'];
  // The ending `.scene` is dropped from the name. `scene/Outro` belongs to the other scene, so the
  // folder becomes `scene/Outro-2`, and the asset and the listed folders inside it follow.
  setAssetName('Intro', 'Outro.scene');
  expect(session.state.assets[0]).toMatchObject({ name: 'Outro', scenePath: 'scene/Outro-2' });
  expect(session.state.assets[2]!.folder).toBe('scene/Outro-2/assets');
  expect(libraryFolders()).toEqual(['scene', 'scene/Outro-2', 'scene/Outro-2/assets']);

  // With a longer folder name, no document could hold the path of what lies deep in it.
  session.state.assets[2]!.folder = `scene/Outro-2/${'deep/'.repeat(15)}end`;
  // The deep path has 92 characters now. With a folder name of 110 it would have 195, so the scene
  // takes the new name but its folder keeps the old one.
  const long = 'L'.repeat(110);
  setAssetName('Intro', long);
  expect(session.state.assets[0]).toMatchObject({ name: long, scenePath: 'scene/Outro-2' });
  savable(session.state);
});

describe('menus', () => {
  // An empty object will do as the page: it is handed on when the entry for moving is run, and
  // these tests read labels without running entries.
  const place = { x: 0, y: 0, page: {} as Document };
  const menuOf = (id: string) =>
    labels(assetMenu(session.state.assets!.find((record) => record.id === id)!, place));

  test('offer what fits the selection', () => {
    library.order = ['folder:Trip', 'asset:used', 'asset:sea'];
    // Selected first, because the menu takes its number of entries from the selection and not from
    // the asset passed in.
    selectEntry('asset:used');
    // No entry for moving to the top, where this asset already lies. A clip uses it, so the last
    // label speaks of removing it from the library alone.
    expect(menuOf('used')).toEqual([
      ...['미리보기', '정보', '이름 바꾸기', '내보내기', '재생 위치(0.00초)에 배치', '복사'],
      ...['폴더로 이동', '보관함에서만 삭제'],
    ]);
    selectEntry('asset:sea');
    expect(menuOf('sea')).toEqual(expect.arrayContaining(['최상위로 이동', '프로젝트에서 제거']));
    // Adds the folder to `sea`, which makes several entries: the menu drops what fits a single
    // asset, such as renaming.
    selectEntry('folder:Trip', { toggle: true });
    expect(menuOf('sea')).toEqual(['선택 항목 내보내기', '폴더로 이동', '선택 항목 삭제']);
    expect(labels(folderEntryMenu('Trip'))).toEqual(['선택 항목 삭제']);
    // The top level keeps its own menu although two entries are selected.
    expect(labels(folderEntryMenu(''))).toEqual(['새 폴더', '전체 내보내기']);
    // The folder brings in what lies in it and below. `sea` is also selected by itself, yet
    // appears once.
    expect(ids(selectedEntries().assets)).toEqual(['sea', 'beach']);
  });

  test('say why something can not be chosen', () => {
    // The type guard narrows the entry to a command, so that `disabled` can be read. With no media
    // missing, it holds the reason.
    const restore = manageMenu().find(
      (entry): entry is MenuCommand =>
        typeof entry === 'object' && 'label' in entry && /복원/.test(entry.label),
    );
    expect(restore?.disabled).toBe('프로젝트에서 복원할 미디어가 없습니다.');
  });
});

describe('placing on the timeline', () => {
  // Has no sound in its own file and points to a separate asset by id.
  const film = asset('film', '', {
    src: MP4,
    audioAssetId: 'sound',
    video: {
      duration: 3,
      fps: 30,
      start: 0,
      end: 3,
      speed: 1,
      loop: true,
      muted: true,
      volume: 1,
      hasAudio: false,
    },
  });
  // Copies the film with its length. `audioAssetId` is cleared, or the sound would name itself as
  // its own sound.
  const sound = { ...film, id: 'sound', src: WAV, audioAssetId: undefined };

  test('is one undo step and selects what came', async () => {
    open([film, sound]);
    placeAsset('film', { at: 1 });
    expect(messages.at(-1)).toBe('영상과 음성을 그룹 클립으로 배치했습니다.');
    const group = session.state.layers.find(({ id }) => id === session.selectedId)!;
    // Placed at 1 second with a length of 3, it ends at 4.
    expect(group).toMatchObject({ group: true, timing: { start: 1, end: 4 } });
    expect(track(group.trackId!)).toBeDefined();
    savable(session.state);
    stepHistory(-1);
    // One step back removes everything that came, which leaves the clip from `open`. The cast lets
    // `ids` read layers, of which it needs just the id.
    await expect.poll(() => ids(session.state.layers as unknown as Asset[])).toEqual(['one']);
  });

  test('that is refused changes nothing and says why', () => {
    const before = structuredClone(session.state);
    // The clip `one` fills the time from 0 to 2, so a start at 1 falls inside it. Refusal is an
    // empty list and a message, not an error.
    expect(placeAsset('used', { at: 1, trackId: 'one' })).toEqual([]);
    expect(messages.at(-1)).toBe('클립이 겹칩니다. 빈 구간에 놓으세요.');
    expect(session.state).toEqual(before);
  });
});

describe('a project that is a folder on the disk', () => {
  // Notes the changes that would reach the disk; no real file is touched.
  const changes: string[] = [];
  const refused = new Error('Folder is not empty');
  const files: FileChanges = {
    createFolder: async (path) => void changes.push(`create ${path}`),
    move: async (from, to) => void changes.push(`move ${from} to ${to}`),
    async remove(path) {
      // Plays a disk that won't remove a folder because it holds files unknown to the library.
      if (path === 'kept') throw refused;
      changes.push(`remove ${path}`);
    },
  };

  // Gives `sea` a place on the disk. Tests below add to this map, and what they add stays for the
  // later ones.
  const paths = new Map([[picture('sea'), 'media/sea.png']]);

  beforeEach(() => {
    // Empties the array in place, as the functions above hold on to the same one.
    changes.length = 0;
    open([asset('used'), asset('sea')]);
    const project = {
      files: {
        folders: ['kept', 'media', 'media/new'],
        // Null for a source without a file in the project. `used` has none, so its folder comes
        // from its own record.
        pathOf: (source: string) => paths.get(source) ?? null,
        // Hands the recorder to the edit and passes its result or its error on.
        change: <T>(edit: (changed: FileChanges) => Promise<T>) => edit(files),
      },
    };
    panels.link = { project, scheduleAutosave() {} } as unknown as LinkHandle;
  });

  test('writes as many of its real folders into a document as that can hold', () => {
    // The name with 200 characters is too long for a document, and of the rest more remain than it
    // can hold. `media` on the second asset comes from the path of its file, not from its record.
    const many = Array.from({ length: 300 }, (_, index) => `${index}`);
    Object.assign(panels.link!.project!.files!, { folders: ['x'.repeat(200), ...many] });
    const document = withRealFolders(session.state);
    expect(document.assets!.map(({ folder }) => folder)).toEqual([undefined, 'media']);
    expect(normalizeProject(document).assetFolders).toHaveLength(256);
  });

  test('has its real folders, and moves real files', async () => {
    expect(session.state.assets!.map(assetFolderOf)).toEqual(['', 'media']);
    await moveAssets(['sea'], 'media/new');
    await moveFolder('media/new', '');
    // Moving an asset moves its file under the same name; moving a folder is one change, not one
    // for each file.
    expect(changes).toEqual(['move media/sea.png to media/new/sea.png', 'move media/new to new']);
  });

  test('shows the sound of a film beside it, also when a copy in another folder plays', async () => {
    // The original lies at the top and the copy for playing in `media`. If the copy decided, the
    // expected folders would be `media`. The sound leads back to its film's file and so lands
    // beside it.
    const sources = ['phone.mov', 'media/proxy.mp4'].map((path) => {
      const source = registerMedia(new Blob([path], { type: 'video/mp4' }));
      paths.set(source, path);
      return source;
    });
    const [originalSrc, src] = sources as [string, string];
    const sound = { src: soundOf(src)!, originalSrc: soundOf(originalSrc)! };
    session.state.assets = [asset('film', '', { src, originalSrc }), asset('sound', '', sound)];
    expect(session.state.assets.map(assetFolderOf)).toEqual(['', '']);
  });

  test('lists a saved scene where the person puts it, not where its stand-in lies', async () => {
    // Gives the shared source of saved scenes a place on the disk. Without the exception for
    // scenes, the asset would be listed in `media`.
    paths.set(PNG, 'media/stand-in.png');
    const scene = { ...session.state, assets: [], scenes: [] };
    // Looked up anew at each call, so the check after the move doesn't rest on an old record.
    const listed = () => session.state.assets!.at(-1)!;
    session.state.assets!.push(
      asset('Intro', '', { kind: 'scene', src: PNG, scenePath: 'scene/Intro', scene }),
    );
    expect(assetFolderOf(listed())).toBe('');
    await moveAssets(['Intro'], 'kept');
    // The folder is written into the record, and the empty list of changes shows that no file was
    // moved.
    expect([assetFolderOf(listed()), changes]).toEqual(['kept', []]);
  });

  test('keeps folders in which the disk has more than the library knows', async () => {
    // Both look empty to the library, as no asset lies in them. The disk refuses `kept`; that must
    // not stop the other from being removed, and the message counts one of each.
    library.selection = new Set(['folder:kept', 'folder:media/new']);
    await deleteSelection();
    expect(changes).toEqual(['remove media/new']);
    expect(messages.at(-1)).toBe(
      '폴더 1개는 비어 있지 않아 남겼습니다. 폴더 1개를 삭제했습니다. 실행 취소로 되돌릴 수 있습니다.',
    );
  });
});
