/** The dialog that cuts a rectangle out of a clip's picture or film. What is kept of the clip stays where it was seen. */

import { isVideoSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import { contextOf } from '../../draw/canvas.ts';
import { showControls } from '../../kit/control-states.ts';
import { onDialogClosed } from '../../kit/dialog-closed.ts';
import { startDrag } from '../../kit/drag.ts';
import { control, isElement } from '../../kit/elements.ts';
import { showDialog } from '../../kit/windows/show-dialog.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { panels } from '../../session/panels.ts';
import { messageForPeople } from '../../session/refusals.ts';
import { active, session } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { type Cropped, cropRefusal, replacedPicture, stillCropped } from './cropped-clip.ts';
import { type CutOut, cutFilm, cutPicture } from './cut.ts';
import { draggedRegion, isWhole, type RegionHandle, roundedRegion, wholePicture } from './region.ts';
import { sourcePicture } from './source-picture.ts';

/**
 * `cropped`, `region` and `work` are shared by everything below. `cropped` is null while no clip
 * is being cropped, which turns the handlers into no-ops, and `work` is set only while a crop is
 * being made, which blocks changes to the region and a second crop.
 */
export function installCropEditor(): void {
  const dialog = control<HTMLDialogElement>('cropDialog');
  const stage = control('cropStage');
  const shown = control<HTMLCanvasElement>('cropCanvas');
  const frame = control('cropRect');
  const cancel = control('cropCancel');
  let cropped: Cropped | null = null;
  let region: Rect = { x: 0, y: 0, width: 1, height: 1 };
  /** The crop that is being made. */
  let work: AbortController | null = null;

  // Throws a refusal as an error, which `openShown` hands to `showError`. The selection is noted
  // before the picture is read, because it may change during that wait.
  async function open(clip: Layer | undefined): Promise<void> {
    if (dialog.open) showDialog(dialog);
    if (work || dialog.open) return;
    const refusal = cropRefusal(clip);
    if (refusal) throw new Error(refusal);
    const { selectedId } = session;
    const picture = await sourcePicture(clip!);
    // Who has turned to another clip while a film was read isn't interrupted.
    if (dialog.open || session.selectedId !== selectedId) return;
    // The clip may have been edited during the wait, so the crop goes on with what `stillCropped`
    // finds now and not with the clip that was passed in.
    const live = stillCropped(clip!);
    if (!live) throw new Error(t('작업이 변경되었습니다. 다시 시도하세요.'));
    cropped = { clip: live, picture };
    shown.width = picture.width;
    shown.height = picture.height;
    contextOf(shown).drawImage(picture, 0, 0);
    stage.style.setProperty('--aspect', String(picture.width / picture.height));
    const heading = isVideoSource(clip!.src) ? t('영상 자르기') : t('이미지 자르기');
    showControls({ cropHeading: { text: heading } });
    dialog.ariaLabel = heading;
    say('');
    select(wholePicture(picture));
    showDialog(dialog);
  }

  // Sets the region and redraws the frame. The frame is placed in percent of the picture, so it
  // fits at whatever size the canvas is shown: x 250 of a picture 1000 wide gives a left of 25%.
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
    // Only the text is rounded. `region` keeps its fractions, so that small moves add up, until
    // `crop` rounds it.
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

  // A target without a handle of its own, such as the frame itself, moves the whole region.
  const handleOf = ({ dataset }: HTMLElement) => (dataset.handle ?? 'move') as RegionHandle;
  /** Pixels of the screen for one of the picture. */
  const shownScale = () => shown.getBoundingClientRect().width / shown.width;

  /** An arrow key is a drag by one pixel, with Shift by ten. */
  function moveRegion(event: KeyboardEvent): void {
    const { key, shiftKey, target } = event;
    if (!cropped || work || !isElement(target) || !key.startsWith('Arrow')) return;
    event.preventDefault();
    // Drags are given in pixels of the picture. With a picture 2000 wide shown 500 wide the scale
    // is 0.25, so an arrow key moves by 4 of them and with Shift by 40.
    const step = (shiftKey ? 10 : 1) / shownScale();
    const delta = key === 'ArrowLeft' || key === 'ArrowUp' ? -step : step;
    const by = key === 'ArrowLeft' || key === 'ArrowRight' ? { x: delta, y: 0 } : { x: 0, y: delta };
    select(draggedRegion(region, handleOf(target), by, cropped.picture));
  }

  function startRegionDrag(press: PointerEvent): void {
    const { target } = press;
    if (press.button !== 0 || !cropped || work || !isElement(target) || !frame.contains(target)) return;
    press.preventDefault();
    const { picture } = cropped;
    const handle = handleOf(target);
    // Each move is worked out from the region at the press, not from the last one, so a pointer
    // that runs past an edge and comes back finds the region where it expects it.
    const start = region;
    const scale = shownScale();
    startDrag(press, {
      holder: stage,
      move({ clientX, clientY }) {
        const by = { x: (clientX - press.clientX) / scale, y: (clientY - press.clientY) / scale };
        select(draggedRegion(start, handle, by, picture));
      },
      restore: () => select(start),
    });
  }

  // Reads `work`, so it has to be called after `work` is set or cleared. The cancel button stays
  // enabled, as it is what aborts the work.
  function showBusy(): void {
    for (const button of dialog.querySelectorAll('button'))
      button.disabled = work !== null && button !== cancel;
    dialog.classList.toggle('busy', work !== null);
  }

  // Makes the cut, then swaps it into the clip. A failure leaves the dialog open with its message
  // and the region as it was.
  async function crop(): Promise<void> {
    if (!cropped || work) return;
    const { clip, picture } = cropped;
    // The test for the whole picture takes the rounded region, as that is what would be cut.
    const rounded = roundedRegion(region, picture);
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
      // A film is cut while the page goes on, and either the dialog's own signal or the one from
      // `workOut` ends it. A picture is cut at once from the canvas that was already read.
      made = isVideoSource(clip.src)
        ? await workOut((givenUp) =>
            cutFilm(clip.src, rounded, {
              signal: AbortSignal.any([signal, givenUp]),
              onStatus: showProgress,
            }),
          )
        : cutPicture(clip.src, picture, rounded);
      // An abort may arrive when the cut is already done. Throwing here keeps the clip unchanged
      // and lets the catch discard the file.
      signal.throwIfAborted();
      // The replacement is prepared before the dialog closes, since closing clears `cropped`. If
      // `take` reports that it did nothing, nobody holds the new file and it is discarded.
      const take = replacedPicture({ clip, picture }, rounded, made);
      dialog.close();
      if (!take()) made.discard();
    } catch (error) {
      made?.discard();
      // Stopping the work from this dialog is no error to report. When only `givenUp` ended it,
      // the message is shown.
      if (!signal.aborted) say(messageForPeople(error));
    } finally {
      work = null;
      showBusy();
      // Progress was written over the size in `cropInfo`, and selecting the same region again
      // brings the size back.
      select(region);
    }
  }

  stage.addEventListener('pointerdown', startRegionDrag);
  stage.addEventListener('dblclick', selectWhole);
  frame.addEventListener('keydown', moveRegion);
  control('cropFull').addEventListener('click', selectWhole);
  cancel.addEventListener('click', () => {
    // The region is still there for another try.
    if (work) work.abort();
    else dialog.close();
  });
  control('cropApply').addEventListener('click', () => void crop());
  // Keys pressed in the dialog don't reach listeners further out. Escape is held back during work,
  // so that the dialog doesn't close over it.
  dialog.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Escape' && work) event.preventDefault();
  });
  dialog.addEventListener('cancel', (event) => work && event.preventDefault());
  // However the dialog closes, running work ends here. Shrinking the canvas to one pixel lets go
  // of the large picture.
  onDialogClosed(dialog, () => {
    // Browsers may close a dialog all the same.
    work?.abort();
    cropped = null;
    shown.width = shown.height = 1;
  });

  const openShown = (clip: Layer | undefined) => void open(clip).catch(showError);
  control('cropOpen').addEventListener('click', () => openShown(active()));
  panels.cropEditor = { open: openShown };
}
