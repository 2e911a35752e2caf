/** What a clip is framed and picked by, in the tab of its size and place, and the way to its outline as a shape. */

import { isAlphaVideo, isStaticPng } from '#core/clips/alpha-clips.ts';
import { cachedAlpha } from '#core/clips/alpha-geometry.ts';
import { t } from '#core/language/i18n.ts';
import type { AlphaSelection } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields } from '../../kit/fields.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import { panels } from '../../session/panels.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { outlineError, readFrame } from '../../stage/outlines.ts';
import { unlinkContour } from './contour-clip.ts';

/**
 * Shown for a clip without settings of its own. Showing them writes nothing: the clip gets a
 * record only with its first change.
 */
const UNSET: AlphaSelection = { mode: 'frame', threshold: 8, padding: 0 };

function change(clip: Layer, patch: Partial<AlphaSelection>): void {
  // Later spreads win: the defaults, then what the clip has, then the change. A first padding of 4
  // gives mode 'frame', threshold 8, padding 4. Clips other than still PNGs are left alone.
  if (isStaticPng(clip)) clip.alphaSelection = { ...UNSET, ...clip.alphaSelection, ...patch };
}

/** Returns what fills the panels from the selected clip. */
export function installSelectionPanel(): () => void {
  const fields = bindFields(editedClip, {
    texts: [
      {
        id: 'alphaMode',
        live: false,
        read: ({ alphaSelection = UNSET }) => alphaSelection.mode,
        write: (clip, mode) => change(clip, { mode: mode as AlphaSelection['mode'] }),
      },
    ],
    numbers: [
      {
        id: 'alphaThreshold',
        ...{ live: false, refusesOutside: true },
        read: ({ alphaSelection = UNSET }) => alphaSelection.threshold,
        write(clip, threshold) {
          // A fraction such as 7.5 is dropped here. The check also fails for a missing number,
          // which is why the assertion holds.
          if (Number.isInteger(threshold)) change(clip, { threshold: threshold! });
        },
      },
      {
        id: 'alphaPadding',
        ...{ live: false, refusesOutside: true },
        read: ({ alphaSelection = UNSET }) => alphaSelection.padding,
        write: (clip, padding) => change(clip, { padding: padding! }),
      },
    ],
  });
  control('contourUnlink').addEventListener('click', () => {
    const clip = active();
    if (!clip?.followContour) return;
    try {
      // It works out what can fail before it alters the clip, so after an error the link is still
      // there and can be tried again.
      unlinkContour(clip);
    } catch (error) {
      showError(error);
    }
  });

  return () => {
    const clip = active();
    // Comes before the early returns below, since the link's row must also be hidden when nothing
    // is selected, and a linked shape need be neither film nor PNG.
    showLink(clip);
    const isFilm = isAlphaVideo(clip);
    const isPng = isStaticPng(clip);
    showControls({
      alphaOptions: { hidden: !isFilm && !isPng },
      // A sprite shows one cell of its picture, whose outline is that of the whole sheet.
      alphaPngFields: { hidden: isFilm || clip?.sprite !== undefined },
    });
    if (!clip || !(isFilm || isPng)) return;
    // Counts as no GPU as long as no stage panel is registered.
    const hasGpu = panels.stage?.hasGpu ?? false;
    showControls({
      alphaTitle: { text: isFilm ? t('영상 · 윤곽 도형') : t('PNG · 투명 영역') },
      contourOpen: { disabled: !hasGpu },
      alphaInfo: {
        text: hasGpu ? stateOf(clip) : t('윤곽 생성과 정확한 클릭 판정에는 WebGL2가 필요합니다.'),
      },
    });
    // A film has only the button and the texts; the fields and the reading of the outline are for
    // PNGs.
    if (!isPng) return;
    fields.sync();
    readFrame(clip);
  };
}

function stateOf(clip: Layer): string {
  if (clip.video) return t('투명 배경 영상의 모양을 프레임마다 따라가는 윤곽 도형을 만듭니다.');
  const { alphaSelection } = clip;
  // The outline matters for the frame only in 'image' mode, so in the others neither errors nor
  // progress are reported.
  if (alphaSelection?.mode !== 'image') return t('원본 픽셀과 배치는 유지됩니다.');
  // Asked before the cache: after a failure there may be no outline, and the text would go on
  // saying that the analysis is running.
  const error = outlineError(clip, alphaSelection.threshold, 1);
  if (error) return failureText(error);
  const outline = cachedAlpha(clip);
  // No entry means not analysed yet; an entry without bounds means analysed, with nothing visible
  // found.
  if (!outline) return t('투명 영역을 분석하는 중…');
  return outline.bounds
    ? t('원본 픽셀과 배치는 유지됩니다.')
    : t('그림이 전부 투명해 원본 사각형을 사용합니다.');
}

function failureText({ message }: Error): string {
  if (message === 'Contour is too complex') return t('윤곽이 너무 복잡해 원본 사각형을 사용합니다.');
  const tooLarge = t('이미지가 커서 윤곽을 분석할 수 없습니다. 원본 사각형을 사용합니다.');
  // The size message is recognised by comparing it with the same translated text, so both places
  // must use the same wording. Whatever matches neither case is reported as unreadable pixels.
  return message === tooLarge ? tooLarge : t('픽셀을 읽을 수 없어 원본 사각형을 사용합니다.');
}

function showLink(clip: Layer | undefined): void {
  const link = clip?.followContour;
  showControls({ contourLinkInfo: { hidden: !link } });
  if (!link) return;
  const source = clipById(link.sourceId);
  // A film's outline differs from frame to frame, so its shape can't be unlinked here. With the
  // source gone the button stays usable: unlinking then just removes the link and leaves the shape
  // and its placement as they are.
  showControls({
    contourLinkLabel: {
      text: source ? `${t('위치·변형은 원본을 따릅니다.')} ${source.name}` : t('연결된 원본이 없습니다.'),
    },
    contourUnlink: { disabled: Boolean(source?.video) },
  });
}
