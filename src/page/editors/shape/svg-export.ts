/** Saves the selected shape as an SVG file, as it looks at the shown frame. What SVG can't say goes in as a picture. */

import type { UvWindow } from '#core/base/geometry.ts';
import { shapeStyleAt } from '#core/effects/style-ranges.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import {
  hasArrow,
  hasRelief,
  hasVisibleStroke,
  isOpenPath,
  withStrokeRoom,
} from '#core/graphics/shape/shape-stroke.ts';
import { normalizeShape, shapeLabel } from '#core/graphics/shape/shapes.ts';
import { SVG_BLEND_MODES, shapeToSvg, svgNeedsRaster } from '#core/graphics/svg/svg-export.ts';
import { t } from '#core/language/i18n.ts';
import type { BlendMode, FillBlendMode, ShapeRecord } from '#core/records/graphics.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import { prepareCanvasImages } from '../../draw/canvas-images.ts';
import { linePixelRatio, rasterArrowShape, rasterShape } from '../../draw/shape-canvas.ts';
import { svgArrowAppearance } from '../../export/svg-arrow-appearance.ts';
import { svgContourShape } from '../../export/svg-contour.ts';
import { download } from '../../files/save.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { shownFrame } from '../../session/clock.ts';
import { active, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { flushStyles } from '../appearance/saved-styles.ts';
import { flushShapes } from './edited-shape.ts';
import { followsFilm } from './shape-panel.ts';

/** Characters of a picture's data URL. A longer one is drawn again with fewer pixels. */
const LONGEST_PICTURE = 8 * 1024 * 1024;

interface Picture {
  readonly src: string;
  /** What it covers, in pixels of the shape, when that isn't the shape's box. */
  readonly bounds?: Rect | undefined;
}

const pictureOf = (canvas: HTMLCanvasElement, bounds?: Rect): Picture => ({
  src: canvas.toDataURL('image/png'),
  bounds,
});

/** Nothing happens without a selected shape, or when another clip is selected before the file is written. */
export async function exportSvg(): Promise<void> {
  const id = active()?.id;
  if (!active()?.shape) return;
  await flushStyles();
  await flushShapes();
  const clip = active();
  if (clip?.id !== id || !clip?.shape) return;
  const written = await writeClip(clip, clip.shape);
  if (active()?.id !== id) return;
  const file = new Blob([written.text], { type: 'image/svg+xml' });
  download(URL.createObjectURL(file), `${shapeLabel(clip.shape)}.svg`);
  status(written.notices.join(' '));
}

/** A film's silhouette at the frame, and how its colours can be given. */
interface FilmLook {
  mask?: Picture & { readonly uv: UvWindow };
  appearance?: Picture;
  blend?: BlendMode | undefined;
  canBlend?: boolean;
}

async function writeClip(clip: Layer, record: ShapeRecord): Promise<{ text: string; notices: string[] }> {
  if (clip.brushMask) refuse(t('이 변형과 효과 조합은 아직 SVG로 내보낼 수 없습니다.'));
  const { state } = session;
  const frame = shownFrame();
  const effects = effectsForLayer(clip, state.tracks) ?? [];
  const styled = shapeStyleAt(record, effects, frame, state.durationInFrames, state.fps);
  const isFilm = followsFilm(clip);
  const isMasked = isFilm && styled.fillEnabled && !styled.strokeEnabled;
  await prepareCanvasImages(graphicSources({ shape: styled }), mediaUrl);

  const film: FilmLook = { blend: clip.blend, canBlend: true };
  const contour = await svgContourShape(styled, clip, state, frame, mediaUrl, {
    onVideoFrame(canvas, uv) {
      if (isMasked) film.mask = { ...pictureOf(canvas), uv };
    },
    onVideoAppearance(canvas, bounds) {
      film.appearance = pictureOf(canvas, bounds);
    },
    onVideoBlend: (blend, canBlend) => Object.assign(film, { blend, canBlend }),
  });
  const whole = normalizeShape(film.mask ? { ...contour, surface: undefined, outlines: undefined } : contour);
  // A file ends at the shape's box, beyond which the editor still shows the stroke of a line. Arrows have bounds of their own.
  const shape = isOpenPath(whole) && !hasArrow(whole) ? withStrokeRoom(whole).shape : whole;
  const isArrow = hasArrow(shape);
  if (isArrow && isFilm) refuse(t('영상 윤곽의 화살표는 아직 SVG로 내보낼 수 없습니다.'));

  const arrowLook = isArrow ? arrowAppearance(clip, frame) : undefined;
  const appearance = film.appearance ?? arrowLook;
  const blend = film.canBlend && film.blend && SVG_BLEND_MODES.includes(film.blend) ? film.blend : undefined;
  const isVector = isArrow && !appearance && !blend && hasVisibleStroke(shape) && !hasRelief(shape);
  const mask = appearance ? undefined : film.mask;
  const picture = appearance ?? (isVector ? undefined : drawn(shape, mask !== undefined));

  const text = shapeToSvg(shape, {
    omitArrowMetadata: arrowLook !== undefined,
    arrowVector: isVector,
    maskSrc: mask?.src,
    paintUv: mask?.uv,
    rasterSrc: picture?.src,
    rasterBounds: picture?.bounds,
    blend: blend as FillBlendMode | undefined,
  });
  const notices = [
    blend &&
      t('SVG 혼합은 인라인 배경에서 편집기와 달라질 수 있으며 이미지로 삽입하면 적용되지 않을 수 있습니다.'),
    film.blend && !blend && t('이 SVG에는 현재 합성 방식이 포함되지 않습니다.'),
    picture && t('SVG의 복잡한 외형은 이미지로 포함됩니다.'),
    isFilm && filmNotice(film),
  ];
  return { text, notices: notices.filter((notice) => typeof notice === 'string') };
}

function refuse(message: string): never {
  throw new Error(message);
}

function filmNotice({ appearance, mask }: FilmLook): string {
  if (appearance) return t('영상 윤곽의 외형은 현재 프레임 이미지로 포함됩니다.');
  if (mask) return t('영상의 반투명 가장자리는 이미지 마스크로 포함됩니다.');
  return t('영상의 현재 프레임을 불투명도 기준으로 벡터 윤곽에 담았습니다.');
}

/** Nothing where the lines of the arrow say it all. */
function arrowAppearance(clip: Layer, frame: number): Picture | undefined {
  const look = svgArrowAppearance(clip, session.state, frame);
  if (!look) return undefined;
  const picture = pictureOf(look.canvas, look.bounds);
  if (picture.src.length <= LONGEST_PICTURE || look.pixelRatio === 1) return picture;
  const smaller = svgArrowAppearance(clip, session.state, frame, { maxPixelRatio: 1 })!;
  return pictureOf(smaller.canvas, smaller.bounds);
}

/** The shape as a picture, where it needs one. A mask cuts it out of its whole box. */
function drawn(shape: ShapeRecord, isMasked: boolean): Picture | undefined {
  if (hasArrow(shape)) {
    const { canvas, bounds } = rasterArrowShape(shape, { pixelRatio: linePixelRatio(shape, shape, 1) });
    return pictureOf(canvas, bounds);
  }
  if (!svgNeedsRaster(shape)) return undefined;
  const box = {
    ...{ type: 'rectangle', regular: false, strokeEnabled: false, fillOpacity: 1 },
    ...{ outerRadius: 0, innerRadius: 0, corners: undefined },
  };
  return { src: rasterShape(isMasked ? { ...shape, ...box } : shape).src };
}
