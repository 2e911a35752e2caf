/** The dialog that cuts a rectangle out of a clip's picture or film. What is kept of the clip stays where it was seen. */
import { clone } from '#core/base/clone.ts';
import { derivedName } from '#core/document/names.ts';
import { isAudioSource, isVideoSource } from '#core/document/playback.ts';
import type { Asset, Layer, Rect } from '#core/document/types.ts';
import { t } from '#core/language/i18n.ts';
import { registerMedia, releaseMedia } from '#core/media/media-store.ts';
import { showControls } from '../../kit/control-states.ts';
import { startDrag } from '../../kit/drag.ts';
import { control, isElement } from '../../kit/elements.ts';
import { ensureAssets } from '../../library/render.ts';
import { posterOf } from '../../media/decode.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { type CutOut, cutFilm, cutPicture } from './cut.ts';
import { keptInPlace } from './keep-in-place.ts';
import { draggedRegion, isWhole, type RegionHandle, roundedRegion, wholePicture } from './region.ts';
import { sourcePicture } from './source-picture.ts';

/** What the dialog was opened for. */
interface Cropped {
  readonly clip: Layer;
  readonly picture: HTMLCanvasElement;
}

export function installCropEditor(): void {
  const dialog = control<HTMLDialogElement>('cropDialog');
  const stage = control('cropStage');
  const shown = control<HTMLCanvasElement>('cropCanvas');
  const frame = control('cropRect');
  let cropped: Cropped | null = null;
  let region: Rect = { x: 0, y: 0, width: 1, height: 1 };
  /** The crop that is being made. */
  let work: AbortController | null = null;

  async function open(clip: Layer | undefined): Promise<void> {
    if (work || dialog.open) return;
    const refusal = cropRefusal(clip);
    if (refusal) throw new Error(refusal);
    const picture = await sourcePicture(clip!);
    if (dialog.open) return;
    cropped = { clip: clip!, picture };
    shown.width = picture.width;
    shown.height = picture.height;
    shown.getContext('2d')!.drawImage(picture, 0, 0);
    stage.style.setProperty('--aspect', String(picture.width / picture.height));
    const heading = isVideoSource(clip!.src) ? t('영상 자르기') : t('이미지 자르기');
    showControls({ cropHeading: { text: heading } });
    dialog.ariaLabel = heading;
    say('');
    select(wholePicture(picture));
    dialog.showModal();
  }

  function select(next: Rect): void {
    if (!cropped) return;
    region = next;
    const { width, height } = cropped.picture;
    const percent = (part: number, whole: number) => `${(part / whole) * 100}%`;
    Object.assign(frame.style, {
      left: percent(region.x, width),
      top: percent(region.y, height),
      width: percent(region.width, width),
      height: percent(region.height, height),
    });
    const size = [region.width, region.height].map(Math.round) as [number, number];
    showControls({ cropInfo: { text: t('{0} × {1} px (원본 {2} × {3})', ...size, width, height) } });
  }

  function say(problem: string): void {
    showControls({ cropError: { text: problem, hidden: !problem } });
  }

  function showProgress(text: string): void {
    showControls({ cropInfo: { text } });
  }

  function selectWhole(): void {
    if (cropped && !work) select(wholePicture(cropped.picture));
  }

  function startRegionDrag(press: PointerEvent): void {
    const { target } = press;
    if (press.button !== 0 || !cropped || work || !isElement(target) || !frame.contains(target)) return;
    press.preventDefault();
    const { picture } = cropped;
    const handle = (target.dataset.handle ?? 'move') as RegionHandle;
    const start = region;
    const scale = shown.getBoundingClientRect().width / picture.width;
    startDrag(press, {
      holder: stage,
      move({ clientX, clientY }) {
        const by = { x: (clientX - press.clientX) / scale, y: (clientY - press.clientY) / scale };
        select(draggedRegion(start, handle, by, picture));
      },
      restore: () => select(start),
    });
  }

  function showBusy(): void {
    for (const button of dialog.querySelectorAll('button')) button.disabled = work !== null;
    dialog.classList.toggle('busy', work !== null);
  }

  async function crop(): Promise<void> {
    if (!cropped || work) return;
    const { clip, picture } = cropped;
    const rounded = roundedRegion(region);
    if (isWhole(rounded, picture)) {
      say(t('자를 영역을 골라 주세요. 지금은 전체가 선택되어 있습니다.'));
      return;
    }
    work = new AbortController();
    const { signal } = work;
    say('');
    showBusy();
    let made: CutOut | null = null;
    try {
      made = isVideoSource(clip.src)
        ? await cutFilm(clip.src, rounded, { signal, onStatus: showProgress })
        : cutPicture(clip.src, picture, rounded);
      signal.throwIfAborted();
      const take = replacedPicture({ clip, picture }, rounded, made);
      dialog.close();
      if (!take()) made.discard();
    } catch (error) {
      made?.discard();
      if (!signal.aborted) say((error as Error).message);
    } finally {
      work = null;
      showBusy();
      select(region);
    }
  }

  stage.addEventListener('pointerdown', startRegionDrag);
  stage.addEventListener('dblclick', selectWhole);
  control('cropFull').addEventListener('click', selectWhole);
  control('cropCancel').addEventListener('click', () => dialog.close());
  control('cropApply').addEventListener('click', () => void crop());
  dialog.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Escape' && work) event.preventDefault();
  });
  dialog.addEventListener('cancel', (event) => work && event.preventDefault());
  dialog.addEventListener('close', () => {
    // Browsers may close a dialog all the same.
    work?.abort();
    cropped = null;
    shown.width = shown.height = 1;
  });

  const openShown = (clip: Layer | undefined) => void open(clip).catch(showError);
  control('cropOpen').addEventListener('click', () => openShown(active()));
  panels.cropEditor = { open: openShown };
  addEditor({ name: 'cropEditor' });
}

/** Why a clip can't be cropped, for the person to read; null when it can. */
function cropRefusal(clip: Layer | undefined): string | null {
  // The cells of a sprite sheet would lie elsewhere in a part of it.
  const isPicture =
    clip &&
    !clip.text &&
    !clip.shape &&
    !clip.group &&
    !clip.lamp &&
    !clip.focus &&
    !clip.sprite &&
    !isAudioSource(clip.src);
  if (!isPicture) return t('이미지나 영상 클립을 선택하세요.');
  return clip.video?.alpha ? t('투명 영상은 아직 자를 수 없습니다.') : null;
}

/**
 * What makes the cut-out an asset and the clip's picture, and tells whether that stands. Fails when an undo, a reload or
 * an agent has changed the document since the crop began, so that there is no such clip.
 */
function replacedPicture({ clip, picture }: Cropped, region: Rect, { file, width, height }: CutOut) {
  const live = clipById(clip.id);
  if (live?.src !== clip.src || cropRefusal(live)) {
    throw new Error(t('작업이 변경되었습니다. 다시 시도하세요.'));
  }
  const { state } = session;
  const part = { ...region, width, height };
  const assets = ensureAssets();
  const isFilm = isVideoSource(clip.src);
  const video = isFilm && (assets.find(({ src }) => src === clip.src)?.video ?? live.video);
  // A better copy of the old picture, which exports would read, doesn't show the part.
  const { poster: _, originalSrc: __, assetId: ___, ...rest } = live;
  const kept = keptInPlace(live, picture, part, state);
  const poster = isFilm && { poster: posterOf(picture, part) };

  return (): boolean => {
    const src = registerMedia(file);
    const look = { src, dimensions: { width, height }, ...poster };
    const asset: Asset = {
      id: `asset-${crypto.randomUUID()}`,
      ...derivedName(live, 'cropped'),
      ...look,
      ...(video && { video: clone(video) }),
    };
    state.layers = state.layers.map((other) => (other === live ? { ...rest, ...kept, ...look } : other));
    state.assets = [...assets, asset];
    const stands = finishEdit(t('자른 결과를 새 에셋으로 저장하고 클립을 바꿨습니다.'));
    if (!stands) releaseMedia(src);
    return stands;
  };
}
