/** The fills that lie over each other in a text or a shape, as rows of a list: colours, gradients and pictures. */
import { BLEND_MODES, blendLabels } from '#core/graphics/blend-mode.ts';
import { FILL_TYPES, IMAGE_FILL_ALIGNMENTS, IMAGE_FILL_MODES } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import { mediaType } from '#core/media/media-store.ts';
import type { Fill, GradientStop, ImageFill, ImageFillMode } from '#core/records/graphics.ts';
import { type InnerRows, type RowField, type Rows, rowFieldsOf } from '../../kit/row-list/rows.ts';
import { session } from '../../session/session.ts';
import { gradientStops, newStop } from './gradient-stops.ts';
import { usualEnds } from './paint-fields.ts';

const { color, number, choice, check } = rowFieldsOf<Fill>();
/**
 * Typed for picture fills alone, whose keys the other types lack; fillFields casts the resulting
 * fields back.
 */
const picture = rowFieldsOf<ImageFill>();

/**
 * Half opaque, so that what lies beneath a newly added fill still shows through.
 */
export const NEW_FILL = {
  type: 'linear',
  color: '#ffffff',
  colorTo: '#7060ff',
  angle: 90,
  opacity: 0.5,
  visible: true,
  blendMode: 'normal',
} as const satisfies Fill;

/**
 * The modes that offer gaps and interlacing; those in ALIGNED offer an alignment instead. A mode
 * in neither list, such as `clip`, gets neither set of fields.
 */
const TILED: readonly ImageFillMode[] = ['repeat'];
const ALIGNED: readonly ImageFillMode[] = ['cover', 'fit', 'stretch'];

/**
 * A function and not a constant, so that each call gives the names in the current language. Types,
 * modes, alignments and axes share this one record, so a new key must not clash with any of them.
 */
const labels = (): Readonly<Record<string, string>> => ({
  solid: t('단색'),
  linear: t('선형'),
  radial: t('방사형'),
  angular: t('원뿔형'),
  image: t('이미지'),
  cover: t('가득 채우기'),
  fit: t('맞추기'),
  stretch: t('늘이기'),
  clip: t('원본 크기'),
  repeat: t('반복'),
  topLeft: t('왼쪽 위'),
  top: t('위'),
  topRight: t('오른쪽 위'),
  left: t('왼쪽'),
  center: t('가운데'),
  right: t('오른쪽'),
  bottomLeft: t('왼쪽 아래'),
  bottom: t('아래'),
  bottomRight: t('오른쪽 아래'),
  x: t('가로로'),
  y: t('세로로'),
});

/**
 * Keeps the order of the values. Each needs an entry in `labels`: the assertion hides a missing
 * one, which would become an undefined name.
 */
function named(values: readonly string[]): ReadonlyMap<string, string> {
  const names = labels();
  return new Map(values.map((value) => [value, names[value]!]));
}

/** `normal` is what people read for drawing without blending. */
export function blendChoices(normal: string): ReadonlyMap<string, string> {
  const names = blendLabels();
  return new Map([['normal', normal], ...BLEND_MODES.map((mode) => [mode, names[mode]] as const)]);
}

/** The library's still pictures that a canvas can draw. */
function pictures(): { src: string; name: string }[] {
  // A source counts as a picture by its media type or else by its extension, in any case and also
  // before a query or hash: `photo.JPG?v=2` passes.
  return (session.state.assets ?? []).filter(
    ({ src, video, kind }) =>
      src &&
      !video &&
      kind !== 'scene' &&
      (/^image\/(png|jpeg|webp)$/.test(mediaType(src)) || /\.(png|jpe?g|webp)([?#]|$)/i.test(src)),
  );
}

function pictureChoices(src: string): ReadonlyMap<string, string> {
  // Keyed by source, so assets that share one appear once, under the name of the last.
  const choices = new Map(pictures().map((asset) => [asset.src, asset.name]));
  // A picture that the library doesn't have is put first under a general name, so that the list
  // can still show the fill's own value.
  return choices.has(src) ? choices : new Map([[src, t('연결된 이미지')], ...choices]);
}

/**
 * Throws a readable message if the library has no usable picture. Through `settle`, this is also
 * what refuses a change of type to a picture.
 */
export function newImageFill(): ImageFill {
  const [first] = pictures();
  if (!first) throw new Error(t('이미지 에셋을 먼저 가져오세요.'));
  return {
    ...{ type: 'image', src: first.src, mode: 'cover', align: 'center', angle: 0, opacity: 1 },
    ...{ scaleX: 1, scaleY: 1, offsetX: 0, offsetY: 0, gapX: 0, gapY: 0, interlace: 0, interlaceAxis: 'x' },
    ...{ visible: true, blendMode: 'normal', color: '#ffffff', colorTo: '#000000' },
  } as ImageFill;
}

/**
 * Which fields a row has follows from the fill's present state, so a change of type, mode or ends
 * calls for a new list. A solid fill has no angle, and a gradient loses its own once it has
 * `from`.
 */
function fillFields(fill: Fill): readonly RowField<Fill>[] {
  const isGradient = fill.type !== 'solid' && fill.type !== 'image';
  return [
    check('visible', t('표시'), { isHead: true }),
    choice('type', t('채우기 유형'), named(FILL_TYPES), { isHead: true }),
    ...(fill.type === 'image' ? [] : [color('color', t('색'))]),
    ...(isGradient ? [color('colorTo', t('끝 색'))] : []),
    ...(fill.type === 'solid' || fill.from ? [] : [number('angle', t('각도(°)'), 0, 360)]),
    number('opacity', t('불투명도'), 0, 1, 0.05),
    choice('blendMode', t('합성 방식'), blendChoices(t('보통'))),
    ...(fill.type === 'image' ? (imageFields(fill) as readonly RowField<Fill>[]) : []),
    ...(isGradient ? endFields(fill) : []),
  ];
}

function imageFields({ src, mode }: ImageFill): readonly RowField<ImageFill>[] {
  return [
    picture.choice('src', t('이미지 에셋'), pictureChoices(src)),
    picture.choice('mode', t('이미지 배치'), named(IMAGE_FILL_MODES)),
    ...(ALIGNED.includes(mode)
      ? [picture.choice('align', t('이미지 정렬'), named(IMAGE_FILL_ALIGNMENTS))]
      : []),
    picture.number('scaleX', t('가로 배율'), 0.01, 20, 0.01),
    picture.number('scaleY', t('세로 배율'), 0.01, 20, 0.01),
    picture.number('offsetX', t('가로 위치(px)'), -32768, 32768),
    picture.number('offsetY', t('세로 위치(px)'), -32768, 32768),
    ...(TILED.includes(mode)
      ? [
          picture.number('gapX', t('가로 반복 간격(px)'), 0, 4096),
          picture.number('gapY', t('세로 반복 간격(px)'), 0, 4096),
          picture.number('interlace', t('교차 배치 비율'), 0, 1, 0.05),
          picture.choice('interlaceAxis', t('교차 배치 방향'), named(['x', 'y'])),
        ]
      : []),
  ];
}

/** A switch that gives a gradient ends of its own, and their four coordinates. */
function endFields(fill: Fill): readonly RowField<Fill>[] {
  // Coordinates are stored as fractions and shown as percentages: 0.25 reads as 25. With -200 to
  // 300, an end may lie well outside the area, from -2 to 3.
  const coordinate = (end: 'from' | 'to', axis: 'x' | 'y', label: string): RowField<Fill> => ({
    id: `${end}-${axis}`,
    label,
    input: { min: -200, max: 300, step: 1, factor: 100 },
    // Relies on these fields being offered only while the fill has ends. Both are set and deleted
    // together, so `from` speaks for `to` as well.
    read: (row) => row[end]![axis],
    write(row, value) {
      // The switch, which is written before, may have taken the ends away.
      if (row[end]) row[end] = { ...row[end], [axis]: value };
    },
  });
  const placed: RowField<Fill> = {
    id: 'placed',
    label: t('좌표 직접 지정'),
    input: 'check',
    read: ({ from }) => from !== undefined,
    // Switching on starts from the usual ends of this type of gradient. If there are ends already,
    // they keep their coordinates.
    write(row, isPlaced) {
      if (!isPlaced) {
        delete row.from;
        delete row.to;
      } else if (!row.from && row.type !== 'solid' && row.type !== 'image') {
        Object.assign(row, usualEnds(row.type));
      }
    },
  };
  // Without ends there is nothing for the coordinates to read, so the switch stands alone.
  if (!fill.from) return [placed];
  return [
    placed,
    coordinate('from', 'x', t('시작 X(%)')),
    coordinate('from', 'y', t('시작 Y(%)')),
    coordinate('to', 'x', t('끝 X(%)')),
    coordinate('to', 'y', t('끝 Y(%)')),
  ];
}

const fillStops = (): InnerRows<Fill, GradientStop> => ({
  ...gradientStops,
  title: t('그라데이션 색상점'),
  addLabel: t('색상점 추가'),
  read: ({ stops }) => stops ?? [],
  // An empty list is written only over an existing one. A fill that never had stops therefore
  // doesn't gain an empty array just by passing through here.
  write(fill, stops) {
    if (fill.stops || stops.length) fill.stops = [...stops];
  },
  create: newStop,
});

export const fillRows: Rows<Fill> = {
  limit: 8,
  isMovable: true,
  fields: fillFields,
  /** One that was a colour until now takes the first picture of the library. */
  settle: (fills) =>
    fills.map((fill) => {
      // A picture that already has its source passes unchanged. For one without, visibility,
      // opacity, blending and id are carried over and the rest is new: a linear fill with opacity
      // 0.8 and angle 90 becomes a picture with 0.8 and 0. With an empty library this throws.
      if (fill.type !== 'image' || fill.src) return fill;
      const { visible, opacity, blendMode, id } = fill as Fill;
      return { ...newImageFill(), visible, opacity, blendMode, ...(id && { id }) };
    }),
  // Solid colours and pictures have no stops, hence no inner list.
  inner: ({ type }) => (type === 'solid' || type === 'image' ? null : (fillStops() as InnerRows<Fill>)),
};
