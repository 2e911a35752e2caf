/** What the range fields show: of the selected clip in the timing tab, and of the selected effect in the hidden block. */
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { SAME_TIME } from '#core/clips/time-span.ts';
import { presets } from '#core/effects/effects.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, EffectTrack, TimeRange } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import type { ControlStates } from '../../kit/control-states.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import { timeLabel } from '../../session/time-format.ts';
import { groupClock, groupClockRange, rangeUnit, shownTime } from './range-time.ts';

/** The unit in the labels and steps of all range fields. */
export function unitStates(): ControlStates {
  const step = rangeUnit() === 'frames' ? 1 : 'any';
  return {
    layerStart: { step },
    layerDuration: { step },
    effectStart: { step },
    effectDuration: { step },
  };
}

export function unitLabel(side: string | undefined): string {
  if (rangeUnit() === 'frames') return side === 'start' ? t('시작(프레임)') : t('길이(프레임)');
  return side === 'start' ? t('시작(초)') : t('길이(초)');
}

/** `range` is on the clock of the clip's group. */
export function layerEndText({ start, end }: TimeRange): string {
  if (end === null) return t('출력 끝({0})까지 표시됩니다.', timeLabel(sceneSeconds()));
  return t('{0}부터 {1} 동안 · {2}에 끝납니다.', timeLabel(start), timeLabel(end - start), timeLabel(end));
}

/** The start and the length of a clip, both as the clock of its group counts them. */
export function clipTimes(clip: Layer): { start: number; length: number } {
  const { origin, rate } = groupClock(clip);
  const start = clipStart(clip);
  return { start: (start - origin) * rate, length: (clipEnd(clip, sceneSeconds()) - start) * rate };
}

export function timingStates(clip: Layer): ControlStates {
  const { start, length } = clipTimes(clip);
  const timing = clip.timing ?? { start: 0, end: null };
  return {
    layerStart: { value: shownTime(start) },
    layerDuration: { value: shownTime(length) },
    layerEndHint: { text: layerEndText(groupClockRange(clip, timing)) },
  };
}

export function effectTimes(range: TimeRange): ControlStates {
  return {
    effectStart: { value: shownTime(range.start) },
    effectDuration: { value: shownTime((range.end ?? sceneSeconds()) - range.start) },
  };
}

export function endsWithClip(range: TimeRange, clip: Layer | undefined): boolean {
  const seconds = sceneSeconds();
  const end = clip ? clipEnd(clip, seconds) : seconds;
  return Math.abs((range.end ?? seconds) - end) <= SAME_TIME;
}

/** The range list's entries, with the ranges' ids as values. */
export function rangeChoices(lane: EffectTrack | null): { value: string; text: string }[] {
  if (!lane?.effects.length) return [{ value: '', text: t('타임라인에서 효과 트랙을 추가하세요') }];
  return lane.effects.map(({ id, effect, enabled }, index) => ({
    value: id,
    text: `${index + 1} · ${presets[effect.preset]}${enabled ? '' : t(' (끔)')}`,
  }));
}

/** The block that keys and menus press. `clip` is the selected one, whose span limits the fields. */
export function rangeStates(range: EffectSegment | null, clip: Layer | undefined): ControlStates {
  if (!range) {
    const disabled = { disabled: true };
    return {
      effectSelect: { ...disabled, value: '' },
      effectEnabled: disabled,
      effectStart: disabled,
      effectDuration: disabled,
      effectToEnd: disabled,
      duplicateEffect: disabled,
      removeEffect: disabled,
      effectHint: { text: t('미디어 트랙의 효과 트랙 추가를 누른 뒤, 효과 구간을 선택하세요.') },
    };
  }
  const seconds = sceneSeconds();
  const from = clip ? clipStart(clip) : 0;
  const to = clip ? clipEnd(clip, seconds) : seconds;
  const { preset } = range.effect;
  const { start } = range;
  const end = range.end ?? seconds;
  const values = effectTimes(range);
  const isTransition = preset === 'enter' || preset === 'exit';
  return {
    effectSelect: { disabled: false, value: range.id },
    effectEnabled: { disabled: false, checked: range.enabled },
    effectStart: {
      ...values.effectStart,
      min: shownTime(from),
      max: shownTime(to),
      disabled: preset === 'enter',
    },
    effectDuration: { ...values.effectDuration, min: 0, max: shownTime(to - from), disabled: false },
    effectToEnd: { disabled: isTransition, checked: endsWithClip(range, clip) },
    duplicateEffect: { disabled: isTransition },
    removeEffect: { disabled: false },
    effectHint: {
      text: t(
        '선택한 효과 구간: {0} · {1}부터 {2} 동안 ({3}에 끝). 같은 효과 트랙에서는 겹치지 않습니다. 동시에 적용하려면 다른 효과 트랙을 사용하세요.',
        presets[preset],
        timeLabel(start),
        timeLabel(end - start),
        timeLabel(end),
      ),
    },
  };
}

/** Whether a typed time is not the one that the document took. Half a frame is rounding. */
export function wasAdjusted(typed: number, taken: number): boolean {
  return !Number.isFinite(typed) || Math.abs(typed - taken) > 0.5 / session.state.fps;
}
