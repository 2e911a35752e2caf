/** A value of a document in a few words, so that two of them can be told apart. */
import { isRecord } from '#core/base/checks.ts';
import { differences } from '#core/document/project-differences.ts';
import { valueAt } from '#core/document/project-merge.ts';
import { effectLabel } from '#core/effects/effect-defaults.ts';
import { t } from '#core/language/i18n.ts';
import { SOUND } from '#core/media/media-store.ts';
import { fieldName } from './field-names.ts';
import { baseName, isNamedByContent } from './service-address.ts';

const MOST_DIFFERENCES = 4;

/** Each of the values in a few words, or only what differs where the same words would tell of all. */
export function conflictValues(mine: unknown, theirs: unknown): string[] {
  const values = [mine, theirs];
  const texts = values.map(conflictValue);
  if (texts[0] !== texts[1]) return texts;
  const times = values.filter(isRecord).map(timesText);
  if (times[0] !== times[1]) return times;
  const numbered = values.map(withNumbers);
  const places = differences(numbered[0], numbered[1]).slice(0, MOST_DIFFERENCES);
  if (!places.length) return texts;
  return numbered.map((value) =>
    places
      .map(({ path }) => [...path.map(fieldName), conflictValue(valueAt(value, path))].join(' '))
      .join(', '),
  );
}

/** With records in the place of lists, in which each entry can be told by its number. */
function withNumbers(value: unknown): unknown {
  if (Array.isArray(value)) {
    return Object.fromEntries(value.map((entry, index) => [`#${index + 1}`, withNumbers(entry)]));
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, withNumbers(field)]));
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

/** Effects have no name of their own. */
export function nameOfItem(item: unknown): string | undefined {
  if (!isRecord(item)) return undefined;
  const { name, effect } = item;
  // Clips have one, too, which does nothing.
  const preset = isRecord(effect) && effect.preset !== 'none' && effectLabel(`${effect.preset}`);
  const names = [name, preset];
  return names.find((text): text is string => typeof text === 'string' && text !== '');
}

const isSpan = (record: object) => Object.keys(record).sort().join() === 'end,start';

function recordText(record: Record<string, unknown>): string {
  const { layers, effectTracks, src, timing, group } = record;
  if (isRecord(timing) && record.id === undefined) return timesText(timing);
  if (isSpan(record)) return timesText(record);
  const name =
    nameOfItem(record) ?? [record.label, record.id].find((text) => typeof text === 'string' && text);
  // A group has an empty picture, which nobody has named.
  const file = typeof src === 'string' && !group ? src : undefined;
  const parts = [
    Array.isArray(layers) && t('클립 {0}개', layers.length),
    Array.isArray(effectTracks) && t('효과 레인 {0}개', effectTracks.length),
    file && !isNamedByContent(file) && baseName(file).replace(SOUND, ''),
  ].filter(Boolean);
  if (!parts.length && !file) parts.push(t('{0}개 설정', Object.keys(record).length));
  return [name ?? t('항목'), ...parts].join(' · ');
}
