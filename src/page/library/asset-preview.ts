/** Shows one asset by itself: in place of the stage, or in a window of its own. */
import { normalizeProject } from '#core/document/project.ts';
import { resolveSceneProject } from '#core/edits/scenes/scene-library.ts';
import { t } from '#core/language/i18n.ts';
import { assetKey } from '#core/library/asset-browsing.ts';
import {
  assetInfoText,
  assetKind,
  assetMeta,
  assetSize,
  formatBytes,
  isSceneAsset,
  useText,
} from '#core/library/asset-facts.ts';
import type { Asset } from '#core/records/project.ts';
import { registerFonts } from '../draw/fonts.ts';
import { control, isDetached, keyTarget, listen, popups, qs } from '../kit/elements.ts';
import { goesByKeys } from '../kit/keep-focus.ts';
import { isOutOfSight } from '../kit/typing.ts';
import { togglePanel } from '../kit/windows/detached-panels.ts';
import { mediaUrl } from '../media/media-url.ts';
import { setPlaying } from '../session/clock.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { showError } from '../session/status.ts';
import { usesOf } from './asset-uses.ts';
import { deleteSelection } from './delete-assets.ts';
import { selectEntry, singleAsset } from './entry-selection.ts';
import { folderLabel, shownName } from './entry-views.ts';
import { assetFolderOf } from './library-folders.ts';
import { library } from './library-state.ts';
import { createScenePreview, type ScenePreview } from './scene-preview.ts';

/** The asset that was picked last; it stays while several are selected. */
let shownId: string | null = null;
/**
 * Whether the preview is asked for in place of the stage. In a window of its own it shows the
 * asset whatever this says.
 */
let isWanted = false;

/** What is loaded. Loading something else, or nothing, ends it. */
let loaded: { key: string; stop: AbortController; player: ScenePreview | null } | null = null;

/**
 * Null when nothing was picked yet or the asset has been deleted. The id stays, so an undo that
 * brings the asset back makes it the previewed one again.
 */
export function previewedAsset(): Asset | null {
  return session.state.assets?.find(({ id }) => id === shownId) ?? null;
}

/**
 * Brings the whole preview in line with selection, state and window, and can be called after any
 * change. A single picked asset becomes the shown one. In place of the stage it appears only if
 * isWanted is set; in its own window it always appears, and without an asset the pane stays open
 * with a hint. load() then decides whether the media have to change.
 */
export function renderAssetPreview(): void {
  const picked = singleAsset();
  if (picked) shownId = picked.id;
  const asset = previewedAsset();
  const isFloating = isDetached('preview');
  // Back on the stage, nobody wants it covered by the next asset that they pick, or that an undo brings back.
  if (!asset && !isFloating) isWanted = false;
  // Pressed means wanted and available, not merely visible: a floating preview can show an asset
  // while isWanted is false.
  showDetail(picked, isWanted && asset !== null);

  const shown = isWanted || isFloating ? asset : null;
  const isInPlace = shown !== null && !isFloating;
  const pane = control('assetPreview');
  pane.hidden = !shown && !isFloating;
  if (shown) pane.dataset.assetId = shown.id;
  else delete pane.dataset.assetId;
  control('assetPreviewHint').hidden = !isFloating || shown !== null;
  control('assetPreviewMedia').hidden = !shown;
  control('assetPreviewInfo').hidden = !shown;
  control('assetPreviewTitle').textContent = shown ? shownName(shown) : t('에셋 미리보기');
  control('assetPreviewMeta').textContent = shown ? metaLine(shown) : '';
  showInPlace(isInPlace, asset !== null);
  load(shown);
}

function showDetail(picked: Asset | null, isShown: boolean): void {
  const button = control<HTMLButtonElement>('assetQuickPreview');
  button.disabled = !picked;
  button.ariaPressed = String(isShown);
  const { size } = library.selection;
  // Without a single asset the line tells how many entries are selected, or asks for a selection
  // if there are none.
  const nothing = size ? t('{0}개 선택', size) : t('에셋을 선택하면 정보를 표시합니다');
  control('assetDetailText').textContent = picked
    ? `${shownName(picked)} · ${assetMeta(picked, usesOf(picked))}`
    : nothing;
}

function metaLine(asset: Asset): string {
  const folder = folderLabel(assetFolderOf(asset));
  const parts = [assetInfoText(asset), formatBytes(assetSize(asset)), folder, useText(usesOf(asset))];
  // Empty parts are dropped, so an asset without a known size leaves no doubled separator.
  return parts.filter(Boolean).join(' · ');
}

/** The stage waits behind the preview, out of reach. */
function showInPlace(isInPlace: boolean, hasAsset: boolean): void {
  const stage = control('stage');
  stage.inert = isInPlace;
  stage.ariaHidden = isInPlace ? 'true' : null;
  qs('.stage-card')?.classList.toggle('shows-asset', isInPlace);
  control('canvasProjectTab').ariaSelected = String(!isInPlace);
  const tab = control<HTMLButtonElement>('canvasAssetTab');
  tab.ariaSelected = String(isInPlace);
  tab.disabled = !hasAsset;
}

const players = () =>
  [
    control<HTMLImageElement>('assetPreviewImage'),
    control<HTMLVideoElement>('assetPreviewVideo'),
    control<HTMLAudioElement>('assetPreviewAudio'),
  ] as const;

/**
 * Puts the asset into the one player that suits it, or empties them all for null. It runs at each
 * render, so it must do nothing while what is loaded is still right.
 */
function load(asset: Asset | null): void {
  // Time of the present search's match in this asset, if there is one. It is part of the key, so
  // another match loads the asset again and starts there.
  const match = asset && panels.assetSearch?.rankingFor(library.query)?.get(asset.id)?.time;
  // A scene's player doesn't outlive a change of windows.
  const scene = asset?.scene && [JSON.stringify(asset.scene), isDetached('preview')];
  // Holds everything that calls for a new load. Missing parts become empty strings but the
  // separators stay, so an asset's key can't equal the empty one that stands for nothing loaded.
  const key = asset ? [asset.id, asset.src, asset.poster, scene, match].join('|') : '';
  // Without this check any render, such as one after a rename, would restart what is playing.
  if (key === (loaded?.key ?? '')) return;
  unload();
  if (!asset) return;
  const stop = new AbortController();
  loaded = { key, stop, player: null };
  if (isSceneAsset(asset)) {
    void loadScene(asset, stop.signal);
    return;
  }
  const [image, video, audio] = players();
  const kind = assetKind(asset);
  const element = kind === 'audio' ? audio : kind === 'video' ? video : image;
  element.hidden = false;
  if (element === video && asset.poster) video.poster = asset.poster;
  if (element === image) image.alt = asset.name;
  if (element === audio && Number.isFinite(match)) {
    const startAtMatch = () => {
      // The position can be set reliably only once the duration is known. A match at 90 seconds in
      // a recording of 60 starts at 60.
      audio.currentTime = Math.min(match!, audio.duration);
    };
    // The signal removes the listener if something else is loaded before the metadata arrive;
    // otherwise the next recording in the same element would jump to this match.
    audio.addEventListener('loadedmetadata', startAtMatch, { once: true, signal: stop.signal });
  }
  element.src = mediaUrl(asset.src);
}

/**
 * Returns to the state with nothing loaded. The abort comes before loaded is cleared, so a scene
 * that is still loading finds its signal aborted and doesn't attach itself to whatever comes next.
 */
function unload(): void {
  pauseAssetPreview();
  loaded?.stop.abort();
  loaded?.player?.dispose();
  loaded = null;
  for (const element of players()) {
    element.hidden = true;
    // An element without a source has nothing to release, and calling load() on it would be
    // needless work at each change.
    if (!element.hasAttribute('src')) continue;
    element.removeAttribute('src');
    if ('load' in element) {
      element.removeAttribute('poster');
      element.load();
    }
  }
  control('assetPreviewError').hidden = true;
}

/** Of scenes picked quickly one after another only the last is shown, however late the others load. */
async function loadScene(asset: Asset, signal: AbortSignal): Promise<void> {
  try {
    const project = normalizeProject(resolveSceneProject(session.state, asset));
    await registerFonts(project.fonts);
    const host = control('assetPreviewMedia');
    const told = { onPlay: stopTimeline, onError: showError };
    const player = await createScenePreview(project, host, { mediaUrl, signal, ...told });
    // The load may have been given up while the player was being made. A late player belongs to
    // nobody and must be disposed of here, since unload() never knew of it.
    if (signal.aborted || !loaded) player.dispose();
    else loaded.player = player;
  } catch (error) {
    // The failure of a scene that is no longer shown must not put an error over its successor.
    if (signal.aborted) return;
    control('assetPreviewError').hidden = false;
    showError(error);
  }
}

/** Both would be heard at once. */
function stopTimeline(): void {
  if (session.playing) setPlaying(false);
}

/**
 * Pauses scene, video and audio alike without asking which is in use; pausing a media element that
 * doesn't play has no effect.
 */
export function pauseAssetPreview(): void {
  loaded?.player?.pause();
  const [, video, audio] = players();
  video.pause();
  audio.pause();
}

/**
 * Without an argument it switches the preview in place of the stage. If the preview has its own
 * window, anything but false brings that window forward instead of hiding it.
 */
export function toggleAssetPreview(on?: boolean): void {
  if (isDetached('preview') && on !== false) {
    isWanted = true;
    popups.get('preview')?.win.focus();
  } else {
    isWanted = on ?? !isWanted;
    // The stage is about to be covered, and its playback would go on unseen.
    if (isWanted) stopTimeline();
  }
  renderAssetPreview();
}

export function previewAsset(asset: Asset | null | undefined): void {
  if (!asset) return;
  shownId = asset.id;
  isWanted = true;
  stopTimeline();
  renderAssetPreview();
}

export function closeAssetPreview(): void {
  const pane = control('assetPreview');
  // Asked before anything moves or hides, because hiding the pane takes the focus away from what
  // is inside it.
  const hadFocus = pane.contains(pane.ownerDocument.activeElement);
  if (isDetached('preview')) togglePanel('preview');
  // Cleared after togglePanel, since a return reported through previewMoved(false) sets it again
  // and the preview would then cover the stage.
  isWanted = false;
  renderAssetPreview();
  if (hadFocus) control('canvasProjectTab').focus({ preventScroll: true });
}

/** Playback needs the stage. */
export function takeStage(): void {
  isWanted = false;
  pauseAssetPreview();
  renderAssetPreview();
}

/** Back from its own window, the preview shows in place of the stage. */
export function previewMoved(detached?: boolean): void {
  if (detached === false) isWanted = true;
  renderAssetPreview();
}

export function isPreviewShown(): boolean {
  return isWanted && previewedAsset() !== null;
}

/** Escape closes the preview, Space plays what it shows, and Delete means that asset, not the timeline's clip. */
function pressKey(event: KeyboardEvent): void {
  const { key, metaKey, ctrlKey, altKey, repeat, defaultPrevented } = event;
  const target = keyTarget(event);
  if (defaultPrevented || !control('assetPreview').contains(target)) return;
  const isSpace = key === ' ' && !metaKey && !ctrlKey && !altKey;
  const isDelete = (key === 'Delete' || key === 'Backspace') && !isOutOfSight(target);
  // Players have a Space of their own, and so have buttons, but for who has only pressed them.
  const own = goesByKeys() ? 'button, video, audio' : 'video, audio';
  // Lets through Escape, Delete and a plain Space that no player or button needs for itself. Other
  // keys go on to their usual handlers.
  if (key !== 'Escape' && !isDelete && (!isSpace || target?.closest(own))) return;
  // The key is used up even when it does nothing more: a held Space or Delete repeats, and its
  // repeats must neither act again nor reach the timeline.
  event.preventDefault();
  event.stopPropagation();
  if (key === 'Escape') closeAssetPreview();
  else if (repeat) return;
  else if (isDelete) deleteShown();
  else togglePlayer();
}

function deleteShown(): void {
  const asset = previewedAsset();
  if (!asset) return;
  // The asset shown may differ from the selection, for instance while several are selected, so it
  // is made the selection before that is deleted.
  selectEntry(assetKey(asset.id));
  void deleteSelection();
}

/**
 * At most one of the two branches finds something: with a scene loaded both media elements are
 * hidden, and with a film or recording loaded there is no scene player.
 */
function togglePlayer(): void {
  loaded?.player?.toggle();
  const [, ...films] = players();
  const film = films.find(({ hidden }) => !hidden);
  // play() rejects when the source fails or is taken away before it starts. The error listener
  // reports a source that fails, so the rejection is dropped.
  if (film?.paused) film.play().catch(() => {});
  else film?.pause();
}

export function installAssetPreview(): void {
  control('assetQuickPreview').addEventListener('click', () => toggleAssetPreview());
  control('assetPreviewClose').addEventListener('click', closeAssetPreview);
  control('canvasProjectTab').addEventListener('click', () => toggleAssetPreview(false));
  control('canvasAssetTab').addEventListener('click', () => toggleAssetPreview(true));
  listen(document, 'keydown', pressKey, true);
  const [image, video, audio] = players();
  for (const player of [video, audio]) {
    // Listening to the event covers playback started by the element's own controls as well as by
    // togglePlayer.
    player.addEventListener('play', stopTimeline);
  }
  for (const element of [image, video, audio]) {
    element.addEventListener('error', () => {
      // An element that was emptied reports an error too.
      if (element.hasAttribute('src')) control('assetPreviewError').hidden = false;
    });
  }
}
