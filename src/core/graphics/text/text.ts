/**
 * The record of a text clip: its checks and defaults. The complete record is stored, and its JSON text is
 * the key under which pictures of it are kept, so the order of its fields is part of the format.
 */

import { isIntegerIn, isNumberIn, isRecord } from '../../base/checks.ts';
import { t } from '../../language/i18n.ts';
import type {
  Paint,
  RunStyle,
  TextAlign,
  TextAppearance,
  TextBox,
  TextCounter,
  TextLabel,
  TextRecord,
  TextRun,
} from '../../records/graphics.ts';
import {
  checkImageSource,
  GRADIENT_TYPES,
  normalizeGraphicPaint,
  normalizeOutlineStack,
} from '../graphic-paint.ts';
import { normalizeStyleShadow, normalizeSurfaceStyle, SURFACE_DEFAULTS } from '../surface-style.ts';
import { isColor, isOneOf } from '../value-forms.ts';
import { isTextFont } from './text-fonts.ts';

/**
 * The order of these fields must match the object that normalizeTextAppearance returns, with the
 * surface fields last, because TEXT_APPEARANCE_KEYS is read from here. Readonly guards the fields
 * but not the arrays in them, which are shared by whoever reads the defaults.
 */
export const TEXT_APPEARANCE_DEFAULTS: Readonly<TextAppearance> = {
  fillOpacity: 1,
  outlineOpacity: 1,
  gradientType: 'linear',
  gradientFrom: null,
  gradientTo: null,
  gradientStops: [],
  fills: [],
  outlines: [],
  shadows: [],
  ...SURFACE_DEFAULTS,
};

/**
 * Object.keys gives string keys in the order of insertion but types them as plain strings, hence
 * the cast.
 */
export const TEXT_APPEARANCE_KEYS = Object.keys(
  TEXT_APPEARANCE_DEFAULTS,
) as readonly (keyof TextAppearance)[];

/** The styles that a run of characters may have of its own. */
export const RUN_STYLE_KEYS: readonly (keyof RunStyle)[] = [
  'fontFamily',
  'fontSize',
  'bold',
  'italic',
  'color',
  'outlineColor',
  'outlineWidth',
];

const ALIGNMENTS: readonly TextAlign[] = ['left', 'center', 'right'];
const WARPS: readonly TextRecord['warp'][] = [
  'none',
  'arc',
  'wave',
  'bulge',
  'rise',
  'jitter',
  'circle',
  'fan',
  'slant',
];
/** UTF-16 units. */
export const LONGEST_CONTENT = 10000;
/**
 * Runs cannot overlap and each covers at least one unit, so content of the longest length has room
 * for no more than this. The limit stops a longer list before its runs are walked.
 */
const MOST_RUNS = 10000;

/**
 * Lowest and highest value of each number, both allowed. `as const` keeps the names as literal
 * types, so that `text[key]` can be checked by the compiler. The ranges of `fontSize` and
 * `outlineWidth` are written again in normalizeRunStyle and have to change together with these.
 */
const RANGES = [
  ['fontSize', 12, 240],
  ['outlineWidth', 0, 20],
  ['outerOutlineWidth', 0, 30],
  ['extrudeDepth', 0, 50],
  ['extrudeAngle', 0, 360],
  ['maxWidth', 0.1, 0.95],
  ['backgroundOpacity', 0, 1],
  ['letterSpacing', -20, 100],
  ['lineHeight', 0.8, 3],
  ['glowRadius', 0, 80],
  ['shadowBlur', 0, 60],
  ['shadowOffsetX', -60, 60],
  ['shadowOffsetY', -60, 60],
  ['textureOpacity', 0, 1],
  ['textureAngle', 0, 360],
  ['textureScale', 0.25, 4],
  ['warpBend', -100, 100],
] as const;

const COLORS = ['color', 'outlineColor', 'outerOutlineColor', 'extrudeColor', 'textureColor'] as const;
/**
 * These may also be null, which stands for no colour; those in COLORS must always hold one.
 */
const OPTIONAL_COLORS = ['glowColor', 'shadowColor', 'background', 'colorTo'] as const;

/** Checks and completes a text; the value given stays as it is. */
export function normalizeText(value: unknown = {}): TextRecord {
  // The default of the parameter only replaces undefined, so null is refused here. A call without
  // a value passes this line but fails later for its empty content.
  demand(isRecord(value), '텍스트 설정 오류');
  const label = normalizeTextLabel(value.label);
  const count = normalizeTextCount(value.count);
  const appearance = normalizeTextAppearance(value);
  // Runs and paragraphs are measured against a string before the content itself is checked.
  // Content of another type counts as empty until then, so any run on it is refused as out of
  // range first.
  const words = typeof value.content === 'string' ? value.content : '';
  // The order of these lines is the order of the stored fields, so moving one changes the key of
  // every text. Spreading null adds nothing, which leaves `label` and `count` out instead of
  // storing them as null. `??` replaces null and undefined only: 0, false and an empty string are
  // kept and meet the checks below. Fields that are not named here are dropped.
  const text = {
    ...(label && { label }),
    ...(count && { count }),
    ...appearance,
    content: value.content ?? '',
    fontFamily: value.fontFamily ?? 'sans-serif',
    fontSize: value.fontSize ?? 48,
    bold: value.bold ?? true,
    italic: value.italic ?? false,
    color: value.color ?? '#ffffff',
    outlineColor: value.outlineColor ?? '#000000',
    outlineWidth: value.outlineWidth ?? 3,
    outerOutlineColor: value.outerOutlineColor ?? '#000000',
    outerOutlineWidth: value.outerOutlineWidth ?? 0,
    extrudeColor: value.extrudeColor ?? '#000000',
    extrudeDepth: value.extrudeDepth ?? 0,
    extrudeAngle: value.extrudeAngle ?? 315,
    glowColor: value.glowColor ?? null,
    glowRadius: value.glowRadius ?? 0,
    shadowColor: value.shadowColor ?? null,
    shadowBlur: value.shadowBlur ?? 0,
    shadowOffsetX: value.shadowOffsetX ?? 0,
    shadowOffsetY: value.shadowOffsetY ?? 0,
    background: value.background ?? null,
    backgroundOpacity: value.backgroundOpacity ?? 0.75,
    align: value.align ?? 'center',
    maxWidth: value.maxWidth ?? 0.85,
    letterSpacing: value.letterSpacing ?? 0,
    lineHeight: value.lineHeight ?? 1.35,
    warp: value.warp ?? 'none',
    warpBend: value.warpBend ?? 50,
    role: value.role ?? 'text',
    layoutWidth: value.layoutWidth ?? null,
    box: normalizeTextBox(value.box),
    reveal: value.reveal ?? 'all',
    revealTiming: value.revealTiming ?? 'clip',
    revealDuration: value.revealDuration ?? 1.5,
    runs: normalizeTextRuns(value.runs ?? [], words),
    paragraphAligns: normalizeParagraphAligns(value.paragraphAligns, words, value.align ?? 'center'),
  };
  const { content } = text;
  // Trimming serves the test for blank content only; the record keeps its white space. The length
  // counts UTF-16 units, so an emoji outside the basic plane counts as two or more.
  demand(
    typeof content === 'string' &&
      content.trim() !== '' &&
      content.length <= LONGEST_CONTENT &&
      isTextFont(text.fontFamily) &&
      typeof text.bold === 'boolean' &&
      typeof text.italic === 'boolean' &&
      isOneOf(ALIGNMENTS, text.align) &&
      isOneOf(['text', 'subtitle'], text.role) &&
      isOneOf(WARPS, text.warp),
    '텍스트 내용·설정을 확인하세요.',
  );
  const rangeFault = '텍스트 크기·외곽선 범위를 확인하세요.';
  for (const [key, low, high] of RANGES) demand(isNumberIn(text[key], low, high), rangeFault);
  for (const key of COLORS) demand(isColor(text[key]), '텍스트 색상 오류');
  for (const key of OPTIONAL_COLORS) demand(text[key] === null || isColor(text[key]), '텍스트 색상 오류');
  // The angle comes out of the paint and is not listed in RANGES, so it has its own check.
  demand(isNumberIn(text.gradientAngle, 0, 360), rangeFault);
  demand(text.layoutWidth === null || isIntegerIn(text.layoutWidth, 64, 4096), '텍스트 설정 오류');
  demand(
    isOneOf(['all', 'words', 'chars'], text.reveal) &&
      isOneOf(['clip', 'custom'], text.revealTiming) &&
      isNumberIn(text.revealDuration, 0.05, 3600),
    '누적 표시 시간을 확인하세요.',
  );
  // The loops check fields by name, which the compiler cannot follow into the type of the whole
  // object. A field added above without a check would pass through this cast unnoticed.
  return text as TextRecord;
}

/** `message` is a source text; translating it only where it is needed keeps every edit's checks quick. */
function demand(condition: boolean, message: string): asserts condition {
  // Since the signature asserts the condition, the compiler narrows the tested values in the lines
  // after a call: once `demand(isRecord(value), …)` has returned, the fields of `value` can be
  // read.
  if (!condition) throw new Error(t(message));
}

/** The appearance and the paint of a text-like record. */
export function normalizeTextAppearance(value: unknown = {}): TextAppearance & Paint {
  const fault = '텍스트 설정 오류';
  demand(isRecord(value), fault);
  const fillOpacity = value.fillOpacity ?? 1;
  const outlineOpacity = value.outlineOpacity ?? 1;
  const outlines = value.outlines ?? [];
  const shadows = value.shadows ?? [];
  const stops = value.gradientStops ?? [];
  // Opacities and list lengths are settled before the paint, outlines and shadows are normalized,
  // so an overlong list is refused before its entries are looked at.
  demand(isNumberIn(fillOpacity, 0, 1) && isNumberIn(outlineOpacity, 0, 1), fault);
  // The default here serves the check only; the type that is returned comes from
  // normalizeGraphicPaint.
  demand(isOneOf(GRADIENT_TYPES, value.gradientType ?? 'linear'), fault);
  demand(Array.isArray(stops) && stops.length <= 6, fault);
  demand(Array.isArray(outlines) && outlines.length <= 4, fault);
  demand(Array.isArray(shadows) && shadows.length <= 4, fault);
  // Taking these five out by name lets them stand among the appearance fields. What is left in
  // `rest`, such as `colorTo` and `gradientAngle`, goes to the end of the result.
  const { gradientType, gradientFrom, gradientTo, gradientStops, fills, ...rest } =
    normalizeGraphicPaint(value);
  // Same order as TEXT_APPEARANCE_DEFAULTS, then the rest of the paint. Array.from also visits the
  // holes of a sparse list, which `map` would skip and leave unchecked.
  return {
    fillOpacity,
    outlineOpacity,
    gradientType,
    gradientFrom,
    gradientTo,
    gradientStops,
    fills,
    outlines: normalizeOutlineStack(outlines),
    shadows: Array.from(shadows, normalizeStyleShadow),
    ...normalizeSurfaceStyle(value),
    ...rest,
  };
}

/**
 * Without a width of its own a text breaks its lines by the canvas. This gives it that of the canvas it was laid out for, so
 * that its lines outlive another canvas. Takes texts as they are stored, too.
 */
export function withLayoutWidth<T extends Partial<Pick<TextRecord, 'box' | 'layoutWidth'>>>(
  text: T,
  canvasWidth: number,
): T {
  // A canvas outside 64 to 4096 leaves the text as it is, because normalizeText would refuse such
  // a layout width. The text given is not changed: the caller gets either the same object or a
  // shallow copy. If the field was missing before, the copy has it at the end, so only normalizing
  // puts it in its place.
  const isFree = !text.box && !text.layoutWidth && isIntegerIn(canvasWidth, 64, 4096);
  return isFree ? { ...text, layoutWidth: canvasWidth } : text;
}

export function normalizeTextRuns(runs: unknown, content: string): TextRun[] {
  const rangeFault = '글자 스타일 범위 오류';
  demand(Array.isArray(runs) && runs.length <= MOST_RUNS, rangeFault);
  // End of the run before, shared by all calls of the callback below. It forces the runs to come
  // sorted and without overlap: in 'abcde' a run from 0 to 3 sets it to 3, so a next start of 2 is
  // refused while 3 may follow directly.
  let end = 0;
  return Array.from(runs, (run: unknown) => {
    // The order of the conditions matters, as `run.start` must be known to be an integer before 1
    // is added to it. The smallest end is one past the start, so an empty run is refused, and so
    // is any run on empty content.
    demand(
      isRecord(run) &&
        isIntegerIn(run.start, end, content.length) &&
        isIntegerIn(run.end, run.start + 1, content.length),
      rangeFault,
    );
    end = run.end;
    return { start: run.start, end, ...normalizeRunStyle(run) };
  });
}

function normalizeRunStyle(run: Record<string, unknown>): Partial<RunStyle> {
  const style: Record<string, unknown> = {};
  // Only styles that are present are copied, without defaults, in the order of RUN_STYLE_KEYS
  // whatever the order of the input. A null counts as present, unlike in normalizeText, so a null
  // `bold` or `color` is refused below.
  for (const key of RUN_STYLE_KEYS) if (run[key] !== undefined) style[key] = run[key];
  const { fontFamily, fontSize, bold, italic, color, outlineColor, outlineWidth } = style;
  demand(
    (fontFamily === undefined || isTextFont(fontFamily)) &&
      (bold === undefined || typeof bold === 'boolean') &&
      (italic === undefined || typeof italic === 'boolean') &&
      (fontSize === undefined || isNumberIn(fontSize, 12, 240)) &&
      (outlineWidth === undefined || isNumberIn(outlineWidth, 0, 20)),
    '글자 스타일 설정 오류',
  );
  demand(
    (color === undefined || isColor(color)) && (outlineColor === undefined || isColor(outlineColor)),
    '텍스트 색상 오류',
  );
  return style as Partial<RunStyle>;
}

/** One alignment for each paragraph; missing ones take the fallback. */
export function normalizeParagraphAligns(
  aligns: unknown,
  content: string,
  fallback: unknown = 'center',
): TextAlign[] {
  const given: unknown = aligns ?? [];
  // `every` skips the holes of a sparse list; Array.from turns them into undefined first, so that
  // they are refused.
  demand(
    Array.isArray(given) && Array.from(given).every((align) => isOneOf(ALIGNMENTS, align)),
    '텍스트 설정 오류',
  );
  // Splitting gives at least one paragraph, even for empty content. Alignments beyond the last
  // paragraph are dropped. The fallback is not checked here; normalizeText checks its `align`
  // after this call.
  return content.split('\n').map((_, index) => given[index] ?? fallback);
}

export function normalizeTextBox(box: unknown): TextBox | null {
  if (box == null) return null;
  const fault = '텍스트 박스 설정을 확인하세요.';
  demand(isRecord(box), fault);
  const { width, height } = box;
  const padding = box.padding ?? 16;
  const verticalAlign = box.verticalAlign ?? 'middle';
  demand(isIntegerIn(width, 64, 4096) && isIntegerIn(height, 64, 4096), fault);
  // The padding applies on both sides, so it must stay below half of the shorter side. For a side
  // of 64 the limit is 31.5, which allows 31 and leaves 2 of room; for 65 it is 32 and leaves 1.
  // From a shorter side of 257 on, the cap of 128 decides.
  demand(isIntegerIn(padding, 0, Math.min(128, (Math.min(width, height) - 1) / 2)), fault);
  demand(isOneOf(['top', 'middle', 'bottom'], verticalAlign), fault);
  return { width, height, padding, verticalAlign };
}

/**
 * Holds for both signs. With the three decimals a counter may have, that is 1e15 steps, still
 * below 2^53, up to which a number holds every integer exactly.
 */
export const LARGEST_COUNT = 1e12;

export function normalizeTextCount(count: unknown): TextCounter | null {
  if (count == null) return null;
  const fault = '숫자 카운트 설정을 확인하세요.';
  demand(isRecord(count), fault);
  const from = count.from ?? 0;
  // The end has no default, so a counter without it is refused. Nothing compares it with `from`,
  // which means that a counter may also run downwards.
  const { to } = count;
  const decimals = count.decimals ?? 0;
  const grouping = count.grouping ?? true;
  const timing = count.timing ?? 'clip';
  const duration = count.duration ?? 1.5;
  const curve = count.curve ?? 'easeOut';
  demand(
    isNumberIn(from, -LARGEST_COUNT, LARGEST_COUNT) && isNumberIn(to, -LARGEST_COUNT, LARGEST_COUNT),
    fault,
  );
  demand(isIntegerIn(decimals, 0, 3) && typeof grouping === 'boolean', fault);
  demand(isOneOf(['clip', 'custom'], timing) && isNumberIn(duration, 0.05, 3600), fault);
  demand(isOneOf(['linear', 'smooth', 'easeIn', 'easeOut'], curve), fault);
  // A fixed order of fields here as well, since the counter is part of the text's JSON.
  return { from, to, decimals, grouping, timing, duration, curve };
}

/**
 * Null and undefined mean no label, while an empty object is a label with all defaults.
 */
export function normalizeTextLabel(value: unknown): TextLabel | null {
  if (value == null) return null;
  const fault = '이름표 설정을 확인하세요.';
  demand(isRecord(value), fault);
  const paddingX = value.paddingX ?? 24;
  const paddingY = value.paddingY ?? 12;
  const radius = value.radius ?? 12;
  // Null means no icon. Any other value goes through checkImageSource below, which refuses a bad
  // source with a message of its own instead of the label's.
  const icon = value.icon ?? null;
  const iconSize = value.iconSize ?? 48;
  const gap = value.gap ?? 12;
  const side = value.side ?? 'left';
  demand(isNumberIn(paddingX, 0, 256) && isNumberIn(paddingY, 0, 256), fault);
  demand(isNumberIn(radius, 0, 256) && isNumberIn(gap, 0, 256) && isNumberIn(iconSize, 8, 512), fault);
  demand(side === 'left' || side === 'right', fault);
  return {
    paddingX,
    paddingY,
    radius,
    icon: icon === null ? null : checkImageSource(icon),
    iconSize,
    gap,
    side,
  };
}
