/** The menus of the menu bar. */
import { languagePath, locale, t } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { control, qsa } from '../kit/elements.ts';
import { chooseFiles } from '../kit/file-picker.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { shortcut } from '../kit/menu/shortcut-text.ts';
import { currentPalette, setPalette, THEMES } from '../kit/themes.ts';
import { splitAtPlayhead } from '../session/commands/clip-commands.ts';
import {
  copySelection,
  duplicateSelection,
  nothingToPaste,
  pasteClipboard,
} from '../session/commands/clipboard.ts';
import { selectedClipIds } from '../session/commands/commands.ts';
import { makeEmptyGroup } from '../session/commands/group-commands.ts';
import { canUndo } from '../session/history/history.ts';
import { selectedSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { active, session } from '../session/session.ts';
import { setTimelineCompact, timelineCompact } from '../timeline/density.ts';
import { audioOnTop, setAudioOnTop } from '../timeline/dock.ts';
import { deleteClips, splitProblem } from './clip-menu.ts';

/**
 * The names expected in a button's `data-menu`. `MENUS` must have a builder for each, so a name
 * added here without one fails the type check.
 */
export type MenuName = 'file' | 'edit' | 'view' | 'options' | 'help';

/**
 * Builds the list anew at each call, so ticks, labels and the reasons for disabled entries show
 * the state at the moment of opening. An open menu's list isn't brought up to date by this module.
 */
export function menubarItems(name: MenuName): MenuEntry[] {
  return MENUS[name]();
}

/**
 * Holds functions and not finished lists, because `t`, `session` and `panels` are to be read when
 * a menu opens and not while the module loads. The builders can be named before their declarations
 * since functions are hoisted.
 */
const MENUS: Readonly<Record<MenuName, () => MenuEntry[]>> = {
  file: fileMenu,
  edit: editMenu,
  view: viewMenu,
  options: optionsMenu,
  help: helpMenu,
};

/**
 * Gives back a handler that looks the control up when the entry is chosen. The command then takes
 * the same way as a click on that button, and a button that is disabled ignores it.
 */
const press = (id: string) => () => control(id).click();

/** The card of the running export may have been closed, and only there it can be cancelled. */
function showExport(): void {
  control('result').hidden = false;
}

/** Parts of a menu with lines between them. What is missing, and parts without anything, leave no trace. */
function parts(...list: (MenuEntry | false | undefined | null)[][]): MenuEntry[] {
  // Empty entries go first, then empty parts, so a part of nothing but `false` leaves no double
  // line. The index counts the parts that remain: `[false, a], [], [b, c]` becomes `a, '-', b, c`,
  // with no line above the first.
  return list
    .map((part) => part.filter((entry) => !!entry))
    .filter((part) => part.length)
    .flatMap((part, index) => (index ? ['-' as const, ...part] : part));
}

/**
 * Entries depend on the handles in `panels`: without `files`, `library` or `saving` theirs are
 * left out. Whether the export entry starts an export or shows the running one is settled when the
 * menu is built.
 */
function fileMenu(): MenuEntry[] {
  const { files, library, saving, appOffer } = panels;
  return parts(
    [
      files && { label: t('열기'), keys: shortcut('O'), run: press('openProject') },
      appOffer?.isOpen && {
        label: t('앱으로 설치…'),
        description: t('전용 창에서 열고 .vbrv 파일을 더블클릭해 열기'),
        run: () => appOffer.accept(),
      },
    ],
    saving
      ? [
          !saving.isAutomatic && {
            label: t('저장'),
            keys: shortcut('S'),
            disabled: saving.isRunning && t('저장 중…'),
            // Called through the handle, so that `this` inside the method stays `saving`; the same
            // holds for the other arrows around handles here.
            run: () => saving.save(),
          },
          ...saving.modes(),
        ]
      : [],
    [
      library && { label: t('에셋 추가'), run: press('addAssets') },
      library && { label: t('에셋 폴더 추가'), run: () => chooseFiles(control('uploadAssetFolder')) },
      { label: t('빈 그룹 만들기'), run: () => makeEmptyGroup() },
      { label: t('내보내기'), run: session.exporting ? showExport : press('render') },
    ],
    [
      files && {
        label: t('AI용으로 복사'),
        description: t('채팅 AI에 붙여 넣어 수정을 부탁할 수 있는 JSON'),
        run: () => files.copyForAgent(),
      },
      desktop && {
        label: t('시작 창'),
        description: t('새 프로젝트 · 최근 프로젝트'),
        // Both the object and its method are optional, so a desktop without this window does
        // nothing. `void` drops the result, and nothing waits for it.
        run: () => void desktop?.showLauncher?.(),
      },
      desktop && { label: t('설정'), run: () => void desktop?.showSettings?.() },
      !desktop && {
        label: t('홈으로'),
        // In the browser this leaves the editor's page for the start page in the language now
        // shown.
        run: () => {
          location.href = languagePath(locale);
        },
      },
    ],
  );
}

/**
 * `disabled` takes either `false` or the text that says why, which is what `condition && t(…)`
 * yields. Redo compares positions: with 3 entries in the history, index 2 is the newest and blocks
 * it, while index 1 leaves one step to redo.
 */
function editMenu(): MenuEntry[] {
  // Taken once for the whole menu. Deleting acts on these ids, whereas copying and cutting are
  // given no ids.
  const ids = selectedClipIds();
  // A selected segment is enough to copy, cut or duplicate, even with no clip selected. Deleting
  // looks at `ids` alone, so it stays disabled in that case.
  const nothing = !ids.length && !selectedSegment() && t('복사할 클립이나 효과를 먼저 선택하세요.');
  const { history, historyIndex } = session;
  return [
    {
      label: t('실행 취소'),
      keys: shortcut('Z'),
      disabled: !canUndo() && t('되돌릴 변경이 없습니다.'),
      run: press('undo'),
    },
    {
      label: t('다시 실행'),
      keys: shortcut('Z', { shift: true }),
      disabled: historyIndex >= history.length - 1 && t('다시 실행할 변경이 없습니다.'),
      run: press('redo'),
    },
    { label: t('변경 내역'), run: press('openHistory') },
    '-',
    { label: t('복사'), keys: shortcut('C'), disabled: nothing, run: () => copySelection() },
    { label: t('잘라내기'), keys: shortcut('X'), disabled: nothing, run: () => copySelection(true) },
    {
      label: t('붙여넣기'),
      keys: shortcut('V'),
      disabled: nothingToPaste(),
      run: () => pasteClipboard(),
    },
    { label: t('복제'), keys: shortcut('D'), disabled: nothing, run: duplicateSelection },
    '-',
    { label: t('재생 위치에서 분할'), disabled: splitProblem(active()), run: splitAtPlayhead },
    {
      label: t('삭제'),
      keys: 'Delete',
      danger: true,
      disabled: !ids.length && t('클립을 먼저 선택하세요.'),
      run: () => deleteClips(ids),
    },
  ];
}

function viewMenu(): MenuEntry[] {
  const isCompact = timelineCompact();
  const soundOnTop = audioOnTop();
  return [
    { label: t('확대'), keys: shortcut('+'), run: press('zoomIn') },
    { label: t('축소'), keys: shortcut('−'), run: press('zoomOut') },
    { label: t('화면에 맞춤'), keys: shortcut('0'), run: press('zoomLevel') },
    '-',
    {
      label: t('컴팩트 타임라인 (선택 시 펼침)'),
      checked: isCompact,
      // Sets the opposite of the tick that the menu shows, as read when it was built.
      run: () => setTimelineCompact(!isCompact),
    },
    {
      label: soundOnTop ? t('오디오 영역을 아래로') : t('오디오 영역을 위로'),
      run: () => setAudioOnTop(!soundOnTop),
    },
    { label: t('정렬 스냅'), checked: control<HTMLInputElement>('snap').checked, run: press('snap') },
    { label: t('패널 크기 초기화'), run: () => panels.layout?.reset() },
  ];
}

/**
 * The ticked theme is the one whose id equals the current palette. On the desktop the list ends
 * with the themes, since the language entries are left out there.
 */
function optionsMenu(): MenuEntry[] {
  const palette = currentPalette();
  return [
    { label: t('캔버스 설정'), run: press('canvasSettings') },
    '-',
    { title: t('테마') },
    ...THEMES.map(({ id, label }) => ({
      label: t(label),
      checked: id === palette,
      run: () => setPalette(id),
    })),
    ...(desktop ? [] : languageEntries()),
  ];
}

/** Each language has a page of its own; the links know the way. */
function languageEntries(): MenuEntry[] {
  // The links in the page supply both the entries and their texts. A language added there appears
  // in the menu without a change here, and its name isn't passed through `t`.
  const links = qsa('#menuSources [data-language]');
  return [
    '-',
    { title: t('언어') },
    ...links.map((link) => ({
      label: link.textContent ?? '',
      checked: link.dataset.language === locale,
      // Clicking the link itself leaves the address to the page, so this menu needs to know none.
      run: () => link.click(),
    })),
  ];
}

function helpMenu(): MenuEntry[] {
  const { diagnostics } = panels;
  // The attribute is read below and not the `href` property, which for an empty attribute gives
  // the address of the current page. Missing and empty both hide the entry.
  const feedback = control('feedbackLink');
  return parts(
    desktop && diagnostics
      ? [
          { label: t('성능 진단 복사'), run: () => diagnostics.copyReport() },
          { label: t('드래그 진단…'), run: () => diagnostics.openDragMenu() },
        ]
      : [],
    [
      { label: t('도움말'), run: press('openAbout') },
      !!feedback.getAttribute('href') && { label: t('건의하기'), run: () => feedback.click() },
    ],
  );
}
