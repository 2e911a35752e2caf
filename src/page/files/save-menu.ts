/** The ways to save, for the file menu and for the menu beside the save button. */
import { t } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';
import type { MenuCommand, MenuEntry } from '../kit/menu/menu-entry.ts';
import { closeMenu, focusLastEntry, menuTrigger, openMenu } from '../kit/menu/popup-menu.ts';
import { shortcut } from '../kit/menu/shortcut-text.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { saveProject } from './save.ts';

/** In pixels, between the button and its menu. */
const GAP = 4;

/** Saving to other places and in other forms. */
export function saveModeItems({ withDescriptions = false } = {}): MenuCommand[] {
  // Takes `description` out of the entry first, so the short menu carries none; spreading `false`
  // or undefined adds nothing.
  return saveModes().map(({ description, ...entry }) => ({
    ...entry,
    ...(withDescriptions && description && { description }),
    disabled: session.saving,
  }));
}

/**
 * The first case that fits wins: a linked project on the desktop, then a linked folder in a
 * browser, then the rest, which includes a linked project in a browser that is no folder.
 */
function saveModes(): MenuCommand[] {
  const project = panels.link?.project;
  // The promise can be dropped because `saveProject` never rejects and reports failures in the
  // status line.
  const saveAs = { keys: shortcut('S', { shift: true }), run: () => void saveProject('save-as') };
  const saveCopy = () => void saveProject('copy');
  const usedOnly: MenuCommand = {
    label: t('사용한 에셋만 내보내기…'),
    run: () => void saveProject('copy', { usedOnly: true }),
  };
  if (desktop && project) {
    return [
      { label: project.storage === 'archive' ? t('VBRV 사본 저장…') : t('VBRV로 변환…'), ...saveAs },
      usedOnly,
    ];
  }
  if (project?.isFolder) {
    const description = t('미디어를 모은 .vimbrel.zip · 다른 컴퓨터에서도 열림');
    // Shows the keys of save-as but runs a copy: for a linked project in a browser, `saveProject`
    // writes a copy in any mode but 'save'.
    return [{ label: t('패키지로 내보내기…'), description, keys: saveAs.keys, run: saveCopy }];
  }
  return [
    {
      label: session.projectDir ? t('VBRV로 변환…') : t('다른 이름으로 저장…'),
      description: t('새 파일로 저장하고 이어서 편집'),
      ...saveAs,
    },
    { label: t('사본 저장…'), description: t('현재 저장 위치를 유지하고 복사본 만들기'), run: saveCopy },
    usedOnly,
  ];
}

function saveMenu(): MenuEntry[] {
  const project = panels.link?.project;
  const description = project
    ? t('편집할 때마다 자동 저장됩니다')
    : session.fileHandle
      ? t('현재 파일에 변경 내용 저장')
      : t('파일 이름과 위치를 정해 저장');
  const save: MenuCommand = {
    label: t('저장'),
    keys: shortcut('S'),
    description,
    disabled: project !== null && project !== undefined,
    run: () => void saveProject(),
  };
  return [
    { title: placeName() },
    ...(project?.isFolder && !desktop ? [] : [save]),
    ...saveModeItems({ withDescriptions: true }),
  ];
}

/** What the project is saved as: its file, or the folder that it is linked with. */
function placeName(): string {
  const { projectDir, fileHandle, projectName } = session;
  if (panels.link?.project?.isFolder) return projectName;
  // At most one of the two places is set, as a save into one clears the other. With neither, a
  // project named Trip shows as "Trip.vbrv".
  return projectDir?.name ?? fileHandle?.name ?? `${projectName}.vbrv`;
}

export function openSaveMenu(): void {
  if (session.saving) return;
  const button = control('saveOptions');
  // A second press on the button closes its open menu instead of building another.
  if (menuTrigger() === button) {
    closeMenu({ restoreFocus: true });
    return;
  }
  const { left, bottom } = button.getBoundingClientRect();
  openMenu(left, bottom + GAP, saveMenu(), document, button);
}

export function installSaveMenu(): void {
  const button = control('saveOptions');
  button.addEventListener('click', openSaveMenu);
  button.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    // Keeps the arrow key from scrolling the page as well.
    event.preventDefault();
    openSaveMenu();
    // Has to follow the opening, since the entries exist only from then on.
    if (event.key === 'ArrowUp') focusLastEntry();
  });
  // Getters, so that whoever reads them later gets the state of that moment and not the one at
  // installation. `modes` likewise builds its entries anew on each call.
  panels.saving = {
    get isRunning() {
      return session.saving;
    },
    get isAutomatic() {
      return !!panels.link?.project;
    },
    save: () => void saveProject(),
    modes: () => saveModeItems(),
  };
}
