/** Makes a shape of the outline of a picture or film, and shows it before it is added. */
import { isIntegerIn, isNumberIn } from '#core/base/checks.ts';
import { isAlphaVideo, isStaticPng } from '#core/clips/alpha-clips.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { drawShapeCanvas, rasterShape } from '../../draw/shape-canvas.ts';
import { showControls } from '../../kit/control-states.ts';
import { onDialogClosed } from '../../kit/dialog-closed.ts';
import { control } from '../../kit/elements.ts';
import { showDialog } from '../../kit/windows/show-dialog.ts';
import { shownFrame } from '../../session/clock.ts';
import { messageForPeople } from '../../session/refusals.ts';
import { clipById, remainingClip } from '../../session/selection-sets.ts';
import { active } from '../../session/session.ts';
import { addContourClip } from './contour-clip.ts';
import { type Contour, type ContourSettings, contourOf, filmContour } from './contour-shape.ts';

const PREVIEW_WIDTH = 360;
/**
 * The preview keeps the shape's proportions at a fixed width, but a flat shape never gets a lower
 * canvas than this.
 */
const LEAST_HEIGHT = 60;

export function installContourDialog(): void {
  const dialog = control<HTMLDialogElement>('contourDialog');
  const input = (id: string) => control<HTMLInputElement>(id);
  // The click handlers and update() share these. The clip is held by its id and looked up anew for
  // each update, so a changed picture or place is taken into account.
  let clipId = '';
  let frame = 0;
  let result: Contour | null = null;
  /** Rises with every change: only the latest one may still show something. */
  let latest = 0;

  control('contourOpen').addEventListener('click', () => {
    const clip = active();
    const isFilm = isAlphaVideo(clip);
    if (!clip || !(isFilm || isStaticPng(clip))) return;
    clipId = clip.id;
    // Held from the moment of opening, so that every change of a setting is worked out for the
    // same frame.
    frame = shownFrame();
    showControls({
      contourThreshold: { value: clip.alphaSelection?.threshold ?? 8 },
      contourRange: { hidden: isFilm },
      contourFollowRow: { hidden: isFilm || !canBeFollowed(clip) },
      contourPreview: { hidden: isFilm },
    });
    // update() leaves the button as it is while it analyses, so it has to be off before the first
    // result for this clip.
    allowCreating(false);
    showDialog(dialog);
    void update();
  });
  control('contourClose').addEventListener('click', () => dialog.close());
  // Closing counts as a change too: an analysis still under way then finds itself overtaken and
  // shows nothing.
  onDialogClosed(dialog, forget);
  for (const id of ['contourStyle', 'contourThreshold', 'contourTolerance', 'contourFollow']) {
    control(id).addEventListener('change', () => void update());
  }
  control('contourCreate').addEventListener('click', async () => {
    // Another program may have moved the clip, or given it another picture, since the dialog looked at it.
    await update();
    // Still null when a setting is out of range, when the analysis failed, or when another change
    // or the closing of the dialog overtook this update.
    if (!result) return;
    try {
      // A throw leaves the document unchanged and skips the closing, so the dialog stays open with
      // the reason in it.
      addContourClip({ ...result, ...rasterShape(result.shape) });
      dialog.close();
    } catch (error) {
      tell(failureOf(error));
    }
  });

  function forget(): void {
    latest++;
    result = null;
  }

  // Null when a number is out of range: the threshold must be a whole number from 1 to 255, the
  // tolerance may be a fraction from 0 to 32.
  function readSettings(clip: Layer): ContourSettings | null {
    const threshold = input('contourThreshold').valueAsNumber;
    const tolerance = input('contourTolerance').valueAsNumber;
    if (!isIntegerIn(threshold, 1, 255) || !isNumberIn(tolerance, 0, 32)) return null;
    const isOutline = input('contourStyle').value === 'outline';
    // The box may still be checked from an earlier clip while its row is hidden for this one, so
    // the clip is asked again.
    const follows = input('contourFollow').checked && canBeFollowed(clip);
    return { isOutline, threshold, tolerance, follows, frame };
  }

  /** What can be pressed stays so meanwhile: the press that gives a typed number may be the one that creates the shape. */
  async function update(): Promise<void> {
    // Must come before the counter is read: it raises the counter, and a number taken earlier
    // would make this update count as overtaken at once.
    forget();
    const current = latest;
    try {
      const clip = remainingClip(clipId);
      // A film needs no analysis and no preview, so its result is there without waiting.
      if (clip.video) {
        show(filmContour(clip, { isOutline: input('contourStyle').value === 'outline' }));
        return;
      }
      const settings = readSettings(clip);
      if (!settings) {
        allowCreating(false);
        return;
      }
      tell(t('윤곽을 분석하는 중…'));
      const contour = await contourOf(clip, settings);
      // A later change or the closing of the dialog raised the counter during the wait. Without
      // this check, a slow analysis could replace the result of a newer one.
      if (latest !== current) return;
      drawPreview(contour);
      show(contour);
    } catch (error) {
      // The failure of an overtaken analysis must not disable the button for the newer one.
      if (latest !== current) return;
      tell(failureOf(error));
      allowCreating(false);
    }
  }

  function show(contour: Contour): void {
    result = contour;
    tell(hintFor(contour));
    allowCreating(true);
  }
}

/** A sprite sheet's cells have an outline of their own in every frame. */
function canBeFollowed({ sprite }: Layer): boolean {
  return sprite === undefined;
}

function allowCreating(isPossible: boolean): void {
  showControls({ contourCreate: { disabled: !isPossible } });
}

function tell(text: string): void {
  showControls({ contourInfo: { text } });
}

function hintFor({ sourceId, place }: Contour): string {
  if (clipById(sourceId)?.video) {
    return t(
      '영상의 투명 영역을 프레임마다 따라갑니다. 색·투명도·선은 만든 도형에서 조절하고 위치·변형은 원본을 따릅니다.',
    );
  }
  return 'follow' in place
    ? t('색·선은 독립적으로 조절하고 위치·변형은 원본을 따릅니다.')
    : t('현재 프레임의 모양으로 독립 도형을 만듭니다.');
}

function failureOf(error: unknown): string {
  const message = messageForPeople(error);
  // This one message is matched by its exact English text and translated here; others are shown as
  // messageForPeople gives them.
  return message === 'Contour is too complex' ? t('윤곽이 너무 복잡해 원본 사각형을 사용합니다.') : message;
}

function drawPreview({ shape }: Contour): void {
  // A shape of 1200 by 600 gives 360 by 180; one of 1200 by 100 would give 30 and is raised to 60.
  const height = Math.max(LEAST_HEIGHT, Math.round((PREVIEW_WIDTH * shape.height) / shape.width));
  drawShapeCanvas(control<HTMLCanvasElement>('contourPreview'), shape, {
    pixelWidth: PREVIEW_WIDTH,
    pixelHeight: height,
  });
}
