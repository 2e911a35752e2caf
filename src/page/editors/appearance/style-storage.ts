/** A person's own styles, kept in the browser by their names. */
import { isRecord } from '#core/base/checks.ts';
import { t } from '#core/language/i18n.ts';
import type { PaintedStyle } from './style-pictures.ts';

export interface SavedStyle<S> {
  name: string;
  patch: S;
}

const MOST_STYLES = 24;
const LONGEST_NAME = 40;

/** Reads what the storage holds. Entries that `clean` refuses are left out. */
export function readStyles<S extends PaintedStyle>(
  key: string,
  clean: (value: unknown) => S,
): SavedStyle<S>[] {
  let stored: unknown;
  try {
    stored = JSON.parse(localStorage.getItem(key) ?? '[]');
  } catch {
    return [];
  }
  if (!Array.isArray(stored)) return [];
  return stored.slice(0, MOST_STYLES).flatMap((entry: unknown) => {
    if (!isRecord(entry) || typeof entry.name !== 'string' || !entry.name.trim()) return [];
    try {
      return [{ name: entry.name.slice(0, LONGEST_NAME), patch: clean(entry.patch) }];
    } catch {
      return [];
    }
  });
}

/** Throws when the browser keeps no more; what it holds is as it was then. */
export function writeStyles(key: string, styles: readonly SavedStyle<PaintedStyle>[]): void {
  try {
    localStorage.setItem(key, JSON.stringify(styles));
  } catch (cause) {
    throw new Error(t('스타일을 저장하지 못했습니다. 브라우저 저장 공간을 확인하세요.'), { cause });
  }
}

/** The styles with one more at their end. It takes the place of one that has its name. */
export function withStyle<S>(
  styles: readonly SavedStyle<S>[],
  { name, patch }: SavedStyle<S>,
): SavedStyle<S>[] {
  const short = name.slice(0, LONGEST_NAME);
  const others = styles.filter((style) => style.name !== short);
  if (others.length >= MOST_STYLES) throw new Error(t('저장한 스타일은 최대 24개입니다.'));
  return [...others, { name: short, patch }];
}
