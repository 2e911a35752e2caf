/**
 * The layout of a text: its lines, the size of its picture, and where every piece is drawn. It works on whole
 * graphemes, and how far a reveal or a counter has run never moves anything.
 */

import { t } from '../../language/i18n.ts';
import type { TextAlign, TextRecord } from '../../records/graphics.ts';
import type { Rect, Size } from '../../records/project.ts';
import { type Grapheme, graphemes } from './graphemes.ts';
import { joinedLetters } from './joined-letters.ts';
import { isLeftwardParagraph, placeLeftward } from './leftward-letters.ts';
import { normalizeText, RUN_STYLE_KEYS } from './text.ts';
import { revealLimit } from './text-reveal.ts';
import { textWarp } from './text-warp.ts';

/** The width of a piece of one line, drawn in a style. */
export type MeasureText = (content: string, style: TextRecord, letterSpacing: number) => number;

export interface TextLineItem {
  text: string;
  /** The UTF-16 offset in the content. */
  index: number;
  /** From the left end of the line. */
  x: number;
  width: number;
  /** Read from right to left. */
  isLeftward?: boolean;
  /** The text with the styles of the run that holds this grapheme. */
  style: TextRecord;
}

export interface TextLine {
  items: TextLineItem[];
  /** Begins at its right end. */
  isLeftward: boolean;
  width: number;
  align: TextAlign;
  height: number;
}

export interface TextLayout extends Size {
  text: TextRecord;
  lines: TextLine[];
  padding: number;
  contentHeight: number;
  /** What padding and name tag leave for the words. */
  contentBox: Rect;
  /** The words don't fit into their box, or without one into the largest picture: a part of them may not be drawn. */
  overflow?: boolean;
}

export interface Insets {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** A piece to draw: unwarped a stretch of equal style from its left end, warped one grapheme around its centre. */
export interface TextDrawItem {
  style: TextRecord;
  text: string;
  x: number;
  /** The line through the middle of the glyphs. */
  cy: number;
  /** Radians, clockwise. */
  rot?: number;
  left?: number;
  scale?: number;
  skew?: number;
}

const LARGEST_SIDE = 4096;

/** The largest value of a style, in the text itself or in any run. */
export function largestStyle(text: TextRecord, key: 'fontSize' | 'outlineWidth'): number {
  return text.runs.reduce((largest, run) => Math.max(largest, run[key] ?? 0), text[key]);
}

/** The room that further outlines and shadows need around the words. */
export function textAppearancePadding({
  outlines,
  shadows,
}: Pick<TextRecord, 'outlines' | 'shadows'>): number {
  const bands = outlines.reduce((sum, band) => sum + band.width + band.gap, 0);
  return shadows.reduce(
    (most, shadow) =>
      Math.max(most, 1.5 * shadow.blur + Math.max(Math.abs(shadow.offsetX), Math.abs(shadow.offsetY))),
    bands,
  );
}

export function textPadding(text: TextRecord): number {
  if (text.box) return text.box.padding;
  const fontSize = largestStyle(text, 'fontSize');
  const warped = text.warp === 'none' ? 0 : (Math.abs(text.warpBend) / 100 + 0.3) * fontSize;
  const shadowOffset = Math.max(Math.abs(text.shadowOffsetX), Math.abs(text.shadowOffsetY));
  return Math.ceil(
    textAppearancePadding(text) +
      largestStyle(text, 'outlineWidth') +
      text.outerOutlineWidth +
      text.extrudeDepth +
      1.5 * text.glowRadius +
      1.5 * text.shadowBlur +
      shadowOffset +
      warped +
      // Descenders.
      0.25 * fontSize,
  );
}

export function textContentInsets({ label }: Pick<TextRecord, 'label'>, padding: number): Insets {
  if (!label) return { left: padding, right: padding, top: padding, bottom: padding };
  const x = padding + label.paddingX;
  const y = padding + label.paddingY;
  const column = label.icon === null ? 0 : label.iconSize + label.gap;
  return {
    left: label.side === 'left' ? x + column : x,
    right: label.side === 'right' ? x + column : x,
    top: y,
    bottom: y,
  };
}

/** Where the name tag's picture stands. */
export function textLabelIconBox(
  { label }: Pick<TextRecord, 'label'>,
  width: number,
  height: number,
  padding: number,
): Rect | null {
  if (!label || label.icon === null) return null;
  const size = label.iconSize;
  const inset = padding + label.paddingX;
  const x = label.side === 'left' ? inset : width - inset - size;
  return { x, y: (height - size) / 2, width: size, height: size };
}

/** Lays a text out for a canvas width. Throws for an invalid text. */
export function layoutText(value: unknown, canvasWidth: number, measure: MeasureText): TextLayout {
  const text = normalizeText(value);
  const { box, label } = text;
  let padding = textPadding(text);
  let insets = textContentInsets(text, padding);
  const lines = breakLines(text, canvasWidth, measure);
  const widest = lines.reduce((most, line) => Math.max(most, line.width), 0);
  const contentHeight = lines.reduce((sum, line) => sum + line.height, 0);
  if (text.warp === 'circle' && !box) {
    padding += Math.ceil(widest / Math.PI);
    insets = textContentInsets(text, padding);
  }
  const iconHeight = label && label.icon !== null ? label.iconSize : 0;
  const whole: Size = {
    width: Math.ceil(Math.max(1, widest) + insets.left + insets.right),
    height: Math.ceil(Math.max(contentHeight, iconHeight) + insets.top + insets.bottom),
  };
  const size: Size = box ?? {
    width: Math.min(LARGEST_SIDE, whole.width),
    height: Math.min(LARGEST_SIDE, whole.height),
  };
  const free = size.height - insets.top - insets.bottom;
  const contentBox = {
    x: insets.left,
    y: insets.top,
    width: Math.max(1, size.width - insets.left - insets.right),
    height: Math.max(0, free),
  };
  const layout: TextLayout = {
    text,
    lines,
    padding,
    contentHeight,
    contentBox,
    width: size.width,
    height: size.height,
  };
  if (box) {
    layout.overflow = contentHeight > contentBox.height || widest > contentBox.width || iconHeight > free;
  } else if (size.width < whole.width || size.height < whole.height) layout.overflow = true;
  return layout;
}

/** Whether a part of a text without a box is missing from its picture. */
export function isCutOff({ text, overflow }: TextLayout): boolean {
  return !text.box && overflow === true;
}

/**
 * Throws where a text would lose a part of its words. One that has lost some already, as somebody else wrote it, may still
 * be changed.
 */
export function refuseCutOff(next: TextLayout, before?: () => TextLayout): void {
  if (!isCutOff(next) || (before && isCutOff(before()))) return;
  throw new Error(t('텍스트가 너무 큽니다. 문구를 나누거나 글자 크기를 줄이세요.'));
}

/** Measures each distinct grapheme in each distinct font once. */
function memoized(measure: MeasureText, letterSpacing: number): (text: string, style: TextRecord) => number {
  const widths = new Map<string, number>();
  return (text, style) => {
    const key = `${style.fontFamily}|${style.fontSize}|${style.bold}|${style.italic}|${text}`;
    let width = widths.get(key);
    if (width === undefined) {
      width = measure(text, style, letterSpacing);
      widths.set(key, width);
    }
    return width;
  };
}

/** Scripts whose letters join the one before, and then take far less room than alone. */
const JOINED = /^\p{Script=Arabic}/u;

/** How far a letter leads on in a line, after those of its word and style that it joins. `isLast` is the last one of that style. */
function letterAdvance(
  content: string,
  { segment, index }: Grapheme,
  items: readonly TextLineItem[],
  style: TextRecord,
  isLast: boolean,
  widthOf: (text: string) => number,
): number {
  if (!JOINED.test(segment)) return widthOf(segment);
  const first = 1 + items.findLastIndex((item) => !JOINED.test(item.text) || !sameStyle(item.style, style));
  const start = items[first]?.index ?? index;
  const widthTo = (end: number, known = content.slice(0, end)) =>
    widthOf(joinedLetters(known, start, content.slice(start, end)));
  const width = widthTo(index + segment.length, isLast ? content : undefined);
  return start < index ? width - widthTo(index) : width;
}

/** The lines of a text on a canvas of this width. Takes one without words, too. */
export function breakLines(text: TextRecord, canvasWidth: number, measure: MeasureText): TextLine[] {
  const { left, right } = textContentInsets(text, textPadding(text));
  const whole = text.box?.width ?? (text.layoutWidth ?? canvasWidth) * text.maxWidth;
  const room = Math.max(1, whole - left - right);
  const widthOf = memoized(measure, text.letterSpacing);
  const lines: TextLine[] = [];
  let items: TextLineItem[] = [];
  let x = 0;
  let paragraph = 0;
  const isLeftward = text.content.split(/\r?\n/).map(isLeftwardParagraph);
  const endLine = () => {
    placeLeftward(items, isLeftward[paragraph]!);
    const largest = items.reduce((most, item) => Math.max(most, item.style.fontSize), text.fontSize);
    lines.push({
      items,
      isLeftward: isLeftward[paragraph]!,
      width: x,
      align: text.paragraphAligns[paragraph] ?? text.align,
      height: Math.ceil(text.lineHeight * largest),
    });
    items = [];
    x = 0;
  };
  const styled = [...styledGraphemes(text)];
  for (const [place, { grapheme, style }] of styled.entries()) {
    const { segment, index } = grapheme;
    // Texts from other programs may break lines by carriage returns; only a line feed begins a paragraph.
    if (segment === '\n' || segment === '\r' || segment === '\r\n') {
      endLine();
      if (segment !== '\r') paragraph += 1;
      continue;
    }
    const advance = () => {
      if (text.warp !== 'none') return widthOf(joinedLetters(text.content, index, segment), style);
      const next = styled[place + 1];
      const isLast = next !== undefined && !sameStyle(next.style, style);
      return letterAdvance(text.content, grapheme, items, style, isLast, (letters) =>
        widthOf(letters, style),
      );
    };
    let width = advance();
    if (items.length && x + width > room) {
      endLine();
      width = advance();
    }
    items.push({ text: segment, index, x, width, style });
    x += width;
  }
  endLine();
  return lines;
}

/** Each grapheme with the style of the run that holds its first unit. */
function* styledGraphemes(text: TextRecord): Generator<{ grapheme: Grapheme; style: TextRecord }> {
  let next = 0;
  let styled: TextRecord | undefined;
  for (const grapheme of graphemes(text.content)) {
    while (next < text.runs.length && text.runs[next]!.end <= grapheme.index) {
      next += 1;
      styled = undefined;
    }
    const run = text.runs[next];
    if (!run || run.start > grapheme.index) {
      yield { grapheme, style: text };
      continue;
    }
    if (!styled) {
      const { start: _start, end: _end, ...style } = run;
      // A run's own colour is solid, whatever gradient the text has.
      styled = { ...text, ...style, ...(style.color !== undefined && { colorTo: null }) };
    }
    yield { grapheme, style: styled };
  }
}

function sameStyle(a: TextRecord, b: TextRecord): boolean {
  return a === b || (a.colorTo === b.colorTo && RUN_STYLE_KEYS.every((key) => a[key] === b[key]));
}

const FREE_SHARE = { top: 0, middle: 0.5, bottom: 1 };
const ALIGN_SHARE = { left: 0, center: 0.5, right: 1 };

/** What to draw of a text; `visibleWords` counts reveal units. */
export function textRenderItems(layout: TextLayout, visibleWords = Number.POSITIVE_INFINITY): TextDrawItem[] {
  const { text, contentBox, contentHeight } = layout;
  const limit = revealLimit(text, visibleWords);
  const hasIcon = text.label !== undefined && text.label.icon !== null;
  const vertical = text.box?.verticalAlign ?? (hasIcon ? 'middle' : 'top');
  let top = contentBox.y + Math.max(0, contentBox.height - contentHeight) * FREE_SHARE[vertical];
  const drawn: TextDrawItem[] = [];
  for (const line of layout.lines) {
    const left = contentBox.x + (contentBox.width - line.width) * ALIGN_SHARE[line.align];
    const cy = top + line.height / 2;
    const visible = line.items.filter((item) => item.index < limit);
    if (text.warp === 'none') drawn.push(...lineRuns(line, visible, text.content.slice(0, limit), left, cy));
    else drawn.push(...visible.map((item) => warpedItem(text, line.width, item, left, cy)));
    top += line.height;
  }
  return drawn;
}

/** Full-width brackets and stops. Where two meet in one run, browsers take half their room from them. */
const FULL_WIDTH_MARK = /^[\u3000-\u303f\u30fb\uff01-\uff65‘’“”]/;

/** Among words that are read to the left, the first digits of a number stand apart from them until all of it shows. */
function standsApart(item: TextLineItem, last: TextLineItem): boolean {
  const [left, right] = item.x < last.x ? [item, last] : [last, item];
  return item.isLeftward === true && right.x - left.x - left.width > 0.01;
}

/**
 * Joins neighbours of one style, so that the font can shape and join them. A whole line of one style is drawn at once, whichever
 * ways it is read.
 */
function lineRuns(
  line: TextLine,
  visible: readonly TextLineItem[],
  shown: string,
  left: number,
  cy: number,
): TextDrawItem[] {
  const runs: TextLineItem[][] = [];
  const isPlain =
    visible.length === line.items.length && visible.every(({ style }) => sameStyle(style, visible[0]!.style));
  for (const item of visible) {
    const last = runs.at(-1)?.at(-1);
    const joins =
      last &&
      sameStyle(last.style, item.style) &&
      (isPlain || (last.isLeftward === item.isLeftward && !standsApart(item, last))) &&
      !(FULL_WIDTH_MARK.test(last.text) && FULL_WIDTH_MARK.test(item.text));
    if (joins) runs.at(-1)!.push(item);
    else runs.push([item]);
  }
  return runs.map((items) => {
    const { style, isLeftward, index } = items[0]!;
    const content = joinedLetters(shown, index, items.map((item) => item.text).join(''));
    const text = (isPlain ? line.isLeftward : isLeftward) ? leftward(content) : content;
    // A last letter may take less than no room, since it makes the one before it narrower.
    const from = items.length === line.items.length ? 0 : Math.min(items[0]!.x, items.at(-1)!.x);
    return { style, text, x: left + from, cy };
  });
}

/**
 * Blanks and marks at its ends are read from right to left too, and brackets turned round. Without a letter behind it, a
 * last blank would go to the right.
 */
function leftward(content: string): string {
  return `\u202b${content}\u200f\u202c`;
}

function warpedItem(
  text: TextRecord,
  lineWidth: number,
  item: TextLineItem,
  left: number,
  cy: number,
): TextDrawItem {
  const center = item.x + item.width / 2;
  const letter = joinedLetters(text.content, item.index, item.text);
  const { dx, dy, rot, scale, skew } = textWarp(text.warp, text.warpBend / 100, {
    center,
    lineWidth,
    fontSize: item.style.fontSize,
    index: item.index,
  });
  return {
    style: item.style,
    text: item.isLeftward ? leftward(letter) : letter,
    x: left + center + dx,
    cy: cy + dy,
    left: -item.width / 2,
    rot,
    scale,
    skew,
  };
}
