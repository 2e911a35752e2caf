/** The ways by which files come in: the import menu with its two choosers, and drops on the library and the stage. */
import { t } from '#core/language/i18n.ts';
import { isImportableMedia } from '#core/media/import-kinds.ts';
import { takeIncoming } from '../files/incoming-files.ts';
import { control, isElement } from '../kit/elements.ts';
import { chooseFiles } from '../kit/file-picker.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { panels } from '../session/panels.ts';
import { playheadTime } from '../session/session.ts';
import { status } from '../session/status.ts';
import { droppedAssetId, finishAssetDrag, onDragOver } from '../timeline/drags/asset-drag.ts';
import { importFiles } from './import-job.ts';
import { library } from './library-state.ts';
import { placeOneAsset } from './place-asset.ts';

export function installImport(): void {
  const files = control<HTMLInputElement>('uploadAssets');
  const folder = control<HTMLInputElement>('uploadAssetFolder');
  // Both choosers answer through their change event, but go different ways: single files to
  // takeIncoming, a folder to importFolder, which keeps its structure. A missing list counts as no
  // files.
  files.addEventListener('change', () => takeIncoming(Array.from(files.files ?? [])));
  folder.addEventListener('change', () => importFolder(Array.from(folder.files ?? [])));
  control('addAssets').addEventListener('click', () => chooseFiles(files));

  const button = control('importAssets');
  button.addEventListener('click', () => {
    // Measured at each click, as the button may have moved since. The menu opens at its left edge,
    // 2 pixels below it.
    const { left, bottom } = button.getBoundingClientRect();
    const entries = importMenu({
      chooseFiles: () => chooseFiles(files),
      chooseFolder: () => chooseFiles(folder),
    });
    panels.menu?.open(left, bottom + 2, entries, button.ownerDocument, button);
  });
  installLibraryDrop();
  installStageDrop();
}

function importMenu(doors: { chooseFiles(): void; chooseFolder(): void }): MenuEntry[] {
  // Read each time the menu opens, so the sprite entry is there only if that panel exists by then.
  const { spriteEditor } = panels;
  return [
    { title: t('가져오기') },
    { label: t('파일'), run: doors.chooseFiles },
    {
      label: t('폴더'),
      description: t('폴더 안의 미디어를 하위 폴더 구조로 프로젝트에 복사합니다'),
      run: doors.chooseFolder,
    },
    ...(spriteEditor
      ? [
          {
            label: t('프레임 이미지로 스프라이트'),
            description: t('여러 장의 프레임 이미지를 시트 한 장으로 합쳐 재생 위치에 놓습니다'),
            run: () => spriteEditor.chooseFrames(),
          },
        ]
      : []),
  ];
}

/** The chosen folder comes with the folders inside it, and is then open. */
export function importFolder(files: readonly File[]): void {
  const media = files.filter(isImportableMedia);
  if (!media.length) {
    status(t('폴더에서 가져올 미디어가 없습니다.'));
    return;
  }
  const { folder } = library;
  // The first media file that has a relative path names the chosen folder: 'Trip/day/a.png' gives
  // 'Trip'. With 'Clips' open, 'Clips/Trip' is entered afterwards. Without such a path the name is
  // empty, and the folder that was open is the one to enter.
  const path = media.find((file) => file.webkitRelativePath)?.webkitRelativePath ?? '';
  const [name] = path.split(/[\\/]/);
  const enterFolder = [folder, name].filter(Boolean).join('/');
  // Not awaited: importFiles never rejects and reports on the status line itself.
  void importFiles(media, { folderBase: folder, enterFolder });
}

function installLibraryDrop(): void {
  const target = control('assetLibrary');
  const mark = (on: boolean) => target.classList.toggle('drag-over', on);
  onDragOver(target, (event) => {
    // Only drags that carry files are taken here; others, such as assets of the library, pass
    // without a mark.
    if (!event.dataTransfer?.types.includes('Files')) return;
    // A folder under the pointer takes them itself.
    mark(!event.defaultPrevented);
    // Has to follow the mark, which reads whether an inner element had already prevented the
    // default. Without this call the browser would not allow a drop here.
    event.preventDefault();
  });
  target.addEventListener('dragleave', ({ relatedTarget }) => {
    // The event also fires when the pointer passes onto a child, and the mark must stay then.
    // Outside the window there is no related target, so it goes.
    if (!isElement(relatedTarget) || !target.contains(relatedTarget)) mark(false);
  });
  target.addEventListener('drop', (event) => {
    // Comes before the check, so that the mark also goes when an inner element has taken the drop.
    mark(false);
    if (event.defaultPrevented) return;
    event.preventDefault();
    panels.files?.drop(event.dataTransfer);
  });
}

function installStageDrop(): void {
  const stage = control('stage');
  const mark = (on: boolean) => stage.classList.toggle('drop-target', on);
  // Unlike the library, the stage accepts a drag without looking at its types, since both assets
  // and files can land here.
  onDragOver(stage, (event) => {
    event.preventDefault();
    mark(true);
  });
  stage.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!isElement(relatedTarget) || !stage.contains(relatedTarget)) mark(false);
  });
  stage.addEventListener('drop', (event) => {
    event.preventDefault();
    mark(false);
    // The time is taken at the drop, so a playhead that moves during a long import doesn't shift
    // the place.
    const place = { at: playheadTime(), auto: true };
    const id = droppedAssetId(event.dataTransfer);
    finishAssetDrag();
    // An id means an asset that is in the library already and only needs placing. Anything else is
    // handed on as incoming files, with the same placement.
    if (id) placeOneAsset(id, place);
    else panels.files?.drop(event.dataTransfer, { placement: place });
  });
}
