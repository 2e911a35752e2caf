/** The dialog with everything about one asset, in which it can be renamed. It opens in the window that asked for it. */

import { t } from '#core/language/i18n.ts';
import { assetKey } from '#core/library/asset-browsing.ts';
import { assetInfoText, assetKind, assetSize, formatBytes } from '#core/library/asset-facts.ts';
import { isDerivedAudioAsset } from '#core/library/asset-names.ts';
import type { Asset } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { mediaUrl } from '../media/media-url.ts';
import { setPlaying } from '../session/clock.ts';
import { panels } from '../session/panels.ts';
import { playheadTime, session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { pauseAssetPreview, previewedAsset } from './asset-preview.ts';
import { usedByNames } from './asset-uses.ts';
import { deleteSelection } from './delete-assets.ts';
import { selectEntry } from './entry-selection.ts';
import { folderLabel, shownName } from './entry-views.ts';
import { exportAssets } from './export-assets.ts';
import { assetFolderOf, projectFiles } from './library-folders.ts';
import { placeAsset } from './place-asset.ts';
import { setAssetName } from './rename-asset.ts';
import { showSelection } from './render.ts';

/**
 * Names of clips written out in the dialog before the rest is only counted.
 */
const MOST_NAMES = 4;

/** Held, since it is in no document any more once the window that showed it has gone. */
let dialog: HTMLDialogElement;
/**
 * Only the id is kept and the record is looked up at each use, so an asset that was deleted or
 * replaced meanwhile is noticed.
 */
let shownId: string | null = null;

/**
 * Searches in the dialog and not in a document, because the dialog moves between windows and may
 * be in none of them.
 */
function part<T extends HTMLElement = HTMLElement>(id: string): T {
  return dialog.querySelector<T>(`#${id}`)!;
}

function shownAsset(): Asset | null {
  return session.state.assets?.find(({ id }) => id === shownId) ?? null;
}

/**
 * Shows the asset in the given page, by default in whichever window holds the asset pane at the
 * time of the call. Preview and timeline are stopped first, as the dialog has players of its own.
 */
export function openAssetInfo(
  asset: Asset | null | undefined,
  page: Document = control('assetPane').ownerDocument,
): void {
  if (!asset) return;
  pauseAssetPreview();
  if (session.playing) setPlaying(false);
  shownId = asset.id;
  if (dialog.ownerDocument !== page || !dialog.isConnected) {
    // One that moves while it is open no longer lies before everything else.
    closeAssetInfo();
    // adoptNode takes the dialog out of its former document together with its listeners, so
    // installAssetInfo needs to run only once.
    page.body.append(page.adoptNode(dialog));
  }
  showFacts(asset);
  showMedia(asset);
  showDialog(dialog);
}

function showFacts(asset: Asset): void {
  part<HTMLInputElement>('assetInfoName').value = asset.name;
  // Field and openedName are set together: the close listener compares them to see whether a typed
  // name is still to be applied.
  openedName = asset.name;
  const facts = {
    assetInfoType: assetInfoText(asset),
    assetInfoSize: formatBytes(assetSize(asset)) || '—',
    assetInfoFolder: folderLabel(assetFolderOf(asset)),
    assetInfoStorage: projectFiles() ? t('프로젝트 폴더의 파일') : t('프로젝트 파일에 포함됨'),
    assetInfoUsed: usedText(usedByNames(asset)),
  };
  // The keys of facts are the ids of the elements that show them, so a new fact needs an element
  // with the same id in the dialog.
  for (const [id, text] of Object.entries(facts)) part(id).textContent = text;
  const note = part('assetInfoNote');
  note.hidden = !isDerivedAudioAsset(asset);
  note.textContent = t('이 오디오는 원본 영상의 소리입니다. 내보내면 M4A로 변환합니다.');
}

/**
 * Six names give the count 6, the first four names and a note of 2 more; with four names or fewer
 * rest is not above 0 and the note is left out.
 */
function usedText(names: readonly string[]): string {
  if (!names.length) return t('사용 안 함');
  const rest = names.length - MOST_NAMES;
  const listed = names.slice(0, MOST_NAMES).join(', ');
  return `${t('{0}개 클립', names.length)}: ${listed}${rest > 0 ? t(' 외 {0}개', rest) : ''}`;
}

/**
 * Empties all players before filling one, so nothing of the asset shown before stays visible or
 * audible. A scene has no file to play here and leaves them all hidden; whatever is neither audio
 * nor video goes to the image.
 */
function showMedia(asset: Asset): void {
  emptyPlayers();
  const kind = assetKind(asset);
  if (kind === 'scene') return;
  const id = kind === 'audio' ? 'assetInfoAudio' : kind === 'video' ? 'assetInfoVideo' : 'assetInfoImage';
  const player = part<HTMLImageElement | HTMLMediaElement>(id);
  player.hidden = false;
  if (kind === 'video' && asset.poster) player.setAttribute('poster', asset.poster);
  player.src = mediaUrl(asset.src);
}

function emptyPlayers(): void {
  for (const player of dialog.querySelectorAll<HTMLImageElement | HTMLMediaElement>(
    '.asset-info-media > *',
  )) {
    player.hidden = true;
    player.removeAttribute('src');
    player.removeAttribute('poster');
    // Removing src doesn't make a media element let go of what it has loaded; load() resets it.
    // Images have no such method.
    if ('load' in player) player.load();
  }
}

export function closeAssetInfo(): void {
  if (dialog.open) dialog.close();
}

export function installAssetInfo(): void {
  dialog = control<HTMLDialogElement>('assetInfoDialog');
  control('assetPreviewInfo').addEventListener('click', () => {
    openAssetInfo(previewedAsset(), control('assetPreview').ownerDocument);
  });
  for (const id of ['assetInfoClose', 'assetInfoDone']) part(id).addEventListener('click', closeAssetInfo);
  const name = part<HTMLInputElement>('assetInfoName');
  name.addEventListener('keydown', (event) => {
    // Enter during composition belongs to the input method, which uses it to accept the characters
    // being typed.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    // Leaving the field makes the browser fire change if the text was edited, and that runs
    // applyName.
    name.blur();
  });
  name.addEventListener('change', applyName);
  dialog.addEventListener('close', () => {
    // The browser tells late: it may be open again, for another asset.
    if (dialog.open) return;
    const asset = shownAsset();
    // Catches a name that was typed but not yet applied through change when the dialog closed.
    // After applyName has set a name both values are equal and nothing is done twice.
    if (asset && name.value !== openedName) setAssetName(asset.id, name.value);
    emptyPlayers();
    shownId = null;
  });
  dialog.addEventListener('contextmenu', openMenu);
  part('assetInfoExport').addEventListener('click', () =>
    leaveWith((asset) => void exportAssets({ assets: [asset] })),
  );
  part('assetInfoPlace').addEventListener('click', () => leaveWith(placeAtPlayhead));
  part('assetInfoDelete').addEventListener('click', () =>
    leaveWith((asset) => {
      // deleteSelection takes no asset but works on the selection, so this asset has to become the
      // selection first.
      selectEntry(assetKey(asset.id));
      showSelection();
      void deleteSelection();
    }),
  );
}

/** What the field held before the person typed in it: an agent may have renamed the asset since. */
let openedName = '';

function applyName(): void {
  const asset = shownAsset();
  const name = part<HTMLInputElement>('assetInfoName');
  if (!asset) return;
  // Marks the typed name as dealt with, so the close listener doesn't apply it a second time.
  openedName = name.value;
  // A name of nothing but spaces is refused, and the field goes back to the asset's present name.
  if (!name.value.trim()) name.value = asset.name;
  else if (setAssetName(asset.id, name.value)) status(t('{0}(으)로 이름을 바꿨습니다.', shownName(asset)));
}

/** Closes the dialog and does something with its asset, if that still exists. */
function leaveWith(act: (asset: Asset) => void): void {
  // Read before closing, since the close listener clears shownId. The record is then looked up
  // anew, as closing may have changed the state.
  const id = shownId;
  closeAssetInfo();
  const asset = session.state.assets?.find((record) => record.id === id);
  if (asset) act(asset);
}

function placeAtPlayhead({ id }: Asset): void {
  placeAsset(id, { at: playheadTime(), auto: true });
}

function openMenu(event: MouseEvent): void {
  const asset = shownAsset();
  // Fields keep the browser's own menu, with its copy and paste. Elsewhere in the dialog that menu
  // is suppressed, even when the asset no longer exists.
  if ((event.target as Element).closest('input, textarea, select')) return;
  event.preventDefault();
  if (!asset) return;
  const entries = [
    { title: asset.name },
    { label: t('내보내기'), run: () => void exportAssets({ assets: [asset] }) },
    { label: t('타임라인에 배치'), run: () => leaveWith(placeAtPlayhead) },
  ];
  // Opened in the dialog's present document, which may be that of a panel's own window; the
  // coordinates are relative to that window.
  panels.menu?.open(event.clientX, event.clientY, entries, dialog.ownerDocument);
}
