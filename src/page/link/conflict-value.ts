/** A value of a document in a few words, so that two of them can be told apart. */
import { isRecord } from '#core/base/checks.ts';
import { differences } from '#core/document/project-differences.ts';
import { valueAt } from '#core/document/project-merge.ts';
import { t } from '#core/language/i18n.ts';
import { baseName, isNamedByContent } from './service-address.ts';

const MOST_DIFFERENCES = 4;

/** Each of the values in a few words, or only what differs where the same words would tell of all. */
export function conflictValues(mine: unknown, theirs: unknown): string[] {
  const values = [mine, theirs];
  const texts = values.map(conflictValue);
  if (texts[0] !== texts[1]) return texts;
  const places = differences(mine, theirs).slice(0, MOST_DIFFERENCES);
  return values.map((value) =>
    places.map(({ path }) => [...path, conflictValue(valueAt(value, path))].join(' ')).join(', '),
  );
}

export function conflictValue(value: unknown): string {
  if (value === undefined) return t('없음 (삭제)');
  if (value === null) return t('없음');
  if (typeof value === 'number') return String(Math.round(value * 1000) / 1000);
  if (typeof value === 'boolean') return value ? t('사용') : t('사용 안 함');
  if (Array.isArray(value)) return t('{0}개 항목', value.length);
  return isRecord(value) ? recordText(value) : String(value);
}

function timesText({ start, end }: Record<string, unknown>): string {
  return t('{0}–{1}초', conflictValue(start), conflictValue(end));
}

function recordText(record: Record<string, unknown>): string {
  const { layers, effectTracks, src, timing, group } = record;
  if (isRecord(timing) && record.id === undefined) return timesText(timing);
  const name = [record.name, record.label, record.id].find((text) => typeof text === 'string' && text);
  // A group has an empty picture, which nobody has named.
  const file = typeof src === 'string' && !group ? src : undefined;
  const parts = [
    Array.isArray(layers) && t('클립 {0}개', layers.length),
    Array.isArray(effectTracks) && t('효과 레인 {0}개', effectTracks.length),
    file && !isNamedByContent(file) && baseName(file),
  ].filter(Boolean);
  if (!parts.length && !file) parts.push(t('{0}개 설정', Object.keys(record).length));
  return [name ?? t('항목'), ...parts].join(' · ');
}
