/** The check of effect ranges, in a clip's own list or on a lane. */
import { isId, isNumberIn, isRecord } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { t } from '../language/i18n.ts';
import type { EffectSegment, MotionWindow, TrimmedEffect } from '../records/effects.ts';
import { normalizeEffect } from './effects.ts';
import { MAX_SEGMENTS, normalizeTimeRange } from './time-range.ts';

export function normalizeEffectSegments(list: unknown): EffectSegment[] {
  if (!Array.isArray(list) || list.length > MAX_SEGMENTS) {
    throw new Error(t('레이어당 효과 구간은 최대 16개입니다'));
  }
  // Ids are unique within one call. The default `effect-2` of an unnamed second range counts too,
  // so a first range that calls itself `effect-2` makes the list fail.
  const ids = new Set<string>();
  // Array.from visits the holes of a sparse array as undefined, so they are refused below; `map`
  // would leave them in the result.
  return Array.from(list as unknown[], (value, index) => {
    if (!isRecord(value)) throw new Error(t('효과 구간 오류'));
    const { id = `effect-${index + 1}`, clipId, enabled = true } = value;
    if (!isId(id) || ids.has(id)) throw new Error(t('효과 구간 ID 오류'));
    ids.add(id);
    if (typeof enabled !== 'boolean') throw new Error(t('효과 표시 설정 오류'));
    if (clipId !== undefined && !isId(clipId)) throw new Error(t('효과 클립 ID 오류'));
    const motion = normalizeMotion(value.motion);
    // The range is rebuilt, so unknown fields of the input are not spread into it. A wrong `open`
    // is dropped, whereas a wrong `enabled` has already thrown.
    return {
      id,
      ...(clipId !== undefined && { clipId }),
      ...normalizeTimeRange(value),
      effect: normalizeEffect(value.effect),
      enabled,
      ...(motion && { motion }),
      ...(typeof value.open === 'boolean' && { open: value.open }),
    };
  });
}

export function normalizeTrimmedEffects(list: unknown): TrimmedEffect[] | undefined {
  if (!Array.isArray(list) || !list.length) return undefined;
  // Those of several lanes may have the same id.
  return (list as unknown[]).flatMap((value) => {
    // Without a valid lane id this is false, and spreading false adds nothing.
    const lane = isRecord(value) && isId(value.lane) && { lane: value.lane };
    return normalizeEffectSegments([value]).map((range) => ({ ...range, ...lane }));
  });
}

/** Nothing for what shows its whole motion. */
export function normalizeMotion(value: unknown): MotionWindow | undefined {
  if (value === undefined) return undefined;
  // What is not a record gets a null `before`, which fails the check below and throws.
  const { before = 0, after = 0, until } = isRecord(value) ? value : { before: null };
  // `before` is checked first because it is the lower limit of `until`. With 1 before and 0 after,
  // an `until` of -1 leaves a length of 0 and is refused; with 1 after, it leaves 1 and passes.
  if (
    !isNumberIn(before, 0, MAX_SECONDS) ||
    !isNumberIn(after, 0, MAX_SECONDS) ||
    !(until === undefined || (isNumberIn(until, -before, MAX_SECONDS) && before + until + after > 0))
  ) {
    throw new Error(t('효과 구간 오류'));
  }
  if (until !== undefined) return { before, after, until };
  return before || after ? { before, after } : undefined;
}
