/** The fonts that a text may name, and how a font's id becomes a family and a weight on a canvas. */

import type { TextRecord } from '../../records/graphics.ts';

export interface TextFont {
  id: string;
  /** Korean source text, translated where it is shown. */
  label: string;
  css: string;
  /** The font comes in one weight only. */
  single?: true;
}

export const TEXT_FONTS: readonly TextFont[] = [
  { id: 'sans-serif', label: '고딕', css: 'sans-serif' },
  { id: 'serif', label: '명조', css: 'serif' },
  { id: 'monospace', label: '고정폭', css: 'monospace' },
  { id: 'pretendard', label: '프리텐다드', css: '"Pretendard",sans-serif' },
  { id: 'noto-sans-kr', label: '본고딕 (Noto Sans KR)', css: '"Noto Sans KR",sans-serif' },
  { id: 'nanum-myeongjo', label: '나눔명조', css: '"Nanum Myeongjo",serif' },
  { id: 'gowun-dodum', label: '고운돋움', css: '"Gowun Dodum",sans-serif', single: true },
  { id: 'black-han-sans', label: '검은고딕', css: '"Black Han Sans",sans-serif', single: true },
  { id: 'do-hyeon', label: '도현', css: '"Do Hyeon",sans-serif', single: true },
  { id: 'jua', label: '주아', css: '"Jua",sans-serif', single: true },
  { id: 'nanum-pen', label: '나눔손글씨 펜', css: '"Nanum Pen Script",cursive', single: true },
];

export const textFonts: readonly string[] = TEXT_FONTS.map((font) => font.id);

/** The ids of fonts that a project adds. The id is also the family under which the font is loaded. */
export const USER_FONT = /^userfont-[a-zA-Z0-9_-]{1,80}$/;

const byId = new Map(TEXT_FONTS.map((font) => [font.id, font]));

export function isTextFont(id: unknown): id is string {
  return typeof id === 'string' && (byId.has(id) || USER_FONT.test(id));
}

export function fontCss(id: string): string {
  return byId.get(id)?.css ?? (USER_FONT.test(id) ? `"${id}",sans-serif` : 'sans-serif');
}

/**
 * The weight to draw with. A browser's synthetic bold turns some glyphs of the single-weight fonts
 * into empty boxes, so those are drawn regular.
 */
export function drawWeight(fontFamily: string, bold: boolean): '400' | '700' {
  return bold && !byId.get(fontFamily)?.single ? '700' : '400';
}

/** Every font that a text names, in its base style or in a run. Takes texts as they are stored, too. */
export function fontsOf({ fontFamily, runs }: Partial<Pick<TextRecord, 'fontFamily' | 'runs'>>): Set<string> {
  const ofRuns = Array.isArray(runs) ? runs.flatMap((run) => run?.fontFamily ?? []) : [];
  return new Set([fontFamily ?? 'sans-serif', ...ofRuns]);
}

/** The clips whose text uses a font. */
export function fontUsers<T extends { text?: Pick<TextRecord, 'fontFamily' | 'runs'> }>(
  layers: readonly T[],
  id: string,
): T[] {
  return layers.filter(({ text }) => text && fontsOf(text).has(id));
}

/** The text with another font, the usual one, in place of lost ones. Takes texts as they are stored, too. */
export function withoutFonts<T extends Partial<Pick<TextRecord, 'fontFamily' | 'runs'>>>(
  text: T,
  isLost: (id: string) => boolean,
  instead = 'sans-serif',
): T {
  const { runs } = text;
  const restyled = <S extends { fontFamily?: string }>(style: S): S =>
    style?.fontFamily !== undefined && isLost(style.fontFamily) ? { ...style, fontFamily: instead } : style;
  return { ...restyled(text), ...(Array.isArray(runs) && { runs: runs.map(restyled) }) };
}
