/**
 * The fields for the start and the length of a clip and of an effect range, and the hidden controls of the selected
 * range. A typed value shows at once, fitted into the room there is; leaving the field makes it an undo step.
 */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { clipEnd } from '#core/clips/clips.ts';
import { setSpan } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { presets } from '#core/effects/effects.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import type { EffectSegment, TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, qsa } from '../../kit/elements.ts';
import { onGivenUp } from '../../kit/typing.ts';
import { deleteRange } from '../../session/commands/clip-commands.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { effectLane, selectedSegment } from '../../session/live-clips.ts';
import { copyLastStep } from '../../session/press-copy.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { timeLabel } from '../../session/time-format.ts';
import { chooseEffect } from '../effect/choose-effect.ts';
import { type RangeField, rangeToEnd, typedClipRange, typedEffectRange } from './range-edits.ts';
import { groupClock, rangeUnit, setRangeUnit, typedTime } from './range-time.ts';
import { clipTimes, endsWithClip, unitLabel, unitStates, wasAdjusted } from './range-values.ts';

/**
 * The clip's range when its fields got the focus, or at the last step: typed ranges fit around it. It holds for that document
 * alone: with an agent's change comes another one, in which the clip may have other times.
 */
let clipOrigin: (TimeRange & { id: string; document: Project }) | null = null;
/** The same for the effect range. */
let effectOrigin: EffectSegment | null = null;

/**
 * Connects the fields to the live document through the order of their events. Focus keeps a copy
 * of the range, input fits the typed time around that copy, change records the step and makes the
 * result the new copy, and blur drops it. Giving up restores the earlier state instead. Clip times
 * are converted from the clock of the clip's group and written through `copyLastStep`, while
 * effect times go straight into the selected range, followed by a redraw.
 */
const CLIP_FIELDS = { layerStart: 'start', layerDuration: 'length' } as const;
const EFFECT_FIELDS = { effectStart: 'start', effectDuration: 'length' } as const;

export function installRangeFields(): void {
  for (const select of qsa<HTMLSelectElement>('.range-unit')) {
    select.addEventListener('change', () => {
      setRangeUnit(select.value);
      showRangeUnit();
      syncControls();
    });
  }
  showRangeUnit();
  // The labels are written by code, so a new language needs them written again.
  onLocaleChange(showRangeUnit);

  for (const [id, field] of Object.entries(CLIP_FIELDS)) {
    const input = control<HTMLInputElement>(id);
    // Wrapped, since the bare function would get the focus event as its `clip`.
    input.addEventListener('focus', () => rememberClip());
    input.addEventListener('input', () => typeClipRange(field, secondsOf(input)));
    input.addEventListener('change', () => finishClipRange(field, secondsOf(input)));
    onGivenUp(input, restoreClip);
    // Blur follows change, so `finishClipRange` still finds the origin when the field is left.
    input.addEventListener('blur', () => {
      clipOrigin = null;
      const clip = active();
      if (clip && isGroup(clip)) recordEdit();
    });
  }
  for (const [id, field] of Object.entries(EFFECT_FIELDS)) {
    const input = control<HTMLInputElement>(id);
    input.addEventListener('focus', () => {
      effectOrigin = copyOf(selectedSegment());
    });
    input.addEventListener('input', () => typeEffectRange(field, secondsOf(input)));
    input.addEventListener('change', () => finishEffectRange(field, secondsOf(input)));
    onGivenUp(input, restoreEffect);
    input.addEventListener('blur', () => {
      effectOrigin = null;
    });
  }
  control('effectToEnd').addEventListener('change', drawToEnd);

  control('effectSelect').addEventListener('change', () => {
    chooseEffect(control<HTMLSelectElement>('effectSelect').value);
  });
  control('effectEnabled').addEventListener('change', () => {
    const range = selectedSegment();
    if (!range) return;
    range.enabled = control<HTMLInputElement>('effectEnabled').checked;
    recordEdit();
  });
  control('removeEffect').addEventListener('click', removeRange);
}

/** The unit in every selector, label and field. */
function showRangeUnit(): void {
  for (const select of qsa<HTMLSelectElement>('.range-unit')) select.value = rangeUnit();
  for (const label of qsa('[data-range-label]')) label.textContent = unitLabel(label.dataset.rangeLabel);
  showControls(unitStates());
}

/** Not a number for an empty field. */
function secondsOf({ value }: HTMLInputElement): number {
  // `Number('')` is 0, so without this test clearing a field would type the time 0. The typing
  // functions drop NaN and leave the range alone until there is a number.
  return value.trim() === '' ? Number.NaN : typedTime(Number(value));
}

/**
 * Keeps the numbers rather than the `timing` object, which typing changes. Without a clip or its
 * timing the origin becomes null.
 */
function rememberClip(clip: Layer | undefined = active()): TimeRange | null {
  const { id, timing } = clip ?? {};
  clipOrigin = id && timing ? { id, document: session.state, start: timing.start, end: timing.end } : null;
  return clipOrigin;
}

/**
 * Compares the document by identity: an equal id in another document object does not count.
 */
const isRemembered = ({ id }: Layer) => clipOrigin?.id === id && clipOrigin.document === session.state;

/**
 * A shallow copy is enough: `start` and `end` are its own, while `effect` is still shared with the
 * range.
 */
function copyOf(range: EffectSegment | null): EffectSegment | null {
  return range && { ...range };
}

/** `typed` is on the clock of the clip's group. */
function typeClipRange(field: RangeField, typed: number): void {
  const clip = active();
  if (!clip?.timing || !Number.isFinite(typed)) return;
  const { origin, rate } = groupClock(clip);
  // The rate applies to both fields, the origin to the start alone. With an origin of 10 and a
  // rate of 2, a typed start of 4 is 4 / 2 + 10 = 12, and a typed length of 2 is 1 second.
  const seconds = typed / rate + (field === 'start' ? origin : 0);
  // Fitting around the remembered range keeps the digits independent: on the way to 12, the 1
  // typed first does not change the room for the 12. A clip or document that was not remembered
  // starts from its present range.
  const before = isRemembered(clip) ? clipOrigin : rememberClip(clip);
  const range = before && typedClipRange(session.state, clip, before, field, seconds);
  if (range) copyLastStep().edit(() => setSpan(clip.timing!, range.start, range.end));
}

/** With all that has followed the clip. */
function restoreClip(): void {
  copyLastStep().restore();
  recordEdit();
}

function finishClipRange(field: RangeField, typed: number): void {
  const clip = active();
  if (!clip?.timing) return;
  // If the document was replaced since the last keystroke, the typed value went into the old one,
  // so it is applied again to the clip of the present one.
  if (!isRemembered(clip)) typeClipRange(field, typed);
  // The range taken becomes the origin for further typing while the field keeps the focus.
  rememberClip(clip);
  recordTyped(
    typed,
    clipTimes(clip)[field],
    t('다른 클립과 겹치지 않고 지원하는 시간 안에 들도록 가능한 범위로 맞췄습니다.'),
  );
}

/** Tells whoever gets another time than the typed one. After a time that fits, nothing is left of that. */
function recordTyped(typed: number, taken: number, text: string): void {
  // Cleared first, so an earlier notice goes even when this time fits. The new text needs both a
  // recorded step and a time that was adjusted.
  status('');
  if (recordEdit() && wasAdjusted(typed, taken)) status(text);
}

function typeEffectRange(field: RangeField, typed: number): void {
  const range = selectedSegment();
  const lane = effectLane();
  const clip = clipById(range?.clipId);
  if (!range || !lane || !clip || !Number.isFinite(typed)) return;
  // Another range may have been selected since the focus, and a copy of the former must not limit
  // it.
  if (effectOrigin?.id !== range.id) effectOrigin = copyOf(range);
  const next = typedEffectRange(session.state, clip, lane, effectOrigin!, field, typed);
  if (!next) return;
  setSpan(range, next.start, next.end);
  // Updates only the box and the hint, and leaves the field being typed in alone.
  showControls({
    effectToEnd: { checked: endsWithClip(range, clip) },
    effectHint: {
      text: t(
        '{0} · {1} · {2}부터 {3} 동안 · 선택한 클립 안에서만 적용',
        lane.name || t('효과 트랙'),
        presets[range.effect.preset] || t('효과 선택'),
        timeLabel(next.start),
        timeLabel(next.end - next.start),
      ),
    },
  });
  showRanges();
}

function restoreEffect(): void {
  const range = selectedSegment();
  // Restores only the range that the copy was taken from. `recordEdit` runs either way.
  if (range && effectOrigin?.id === range.id) setSpan(range, effectOrigin.start, effectOrigin.end);
  recordEdit();
}

function finishEffectRange(field: RangeField, typed: number): void {
  const range = selectedSegment();
  if (!range) return;
  const { start, end } = range;
  // An open end counts as the end of the scene. For an exit, a typed length moves the start, and
  // the difference still gives the length taken: 8 - 6 = 2.
  const taken = field === 'start' ? start : (end ?? sceneSeconds()) - start;
  effectOrigin = copyOf(range);
  recordTyped(
    typed,
    taken,
    t(
      '효과 구간은 클립 안에 있어야 하고 같은 효과 트랙의 다른 효과와 겹칠 수 없어 가능한 값으로 맞췄습니다.',
    ),
  );
}

function drawToEnd(): void {
  const range = selectedSegment();
  const lane = effectLane();
  if (!range || !lane) return;
  const seconds = sceneSeconds();
  const clip = clipById(range.clipId) ?? active();
  const checked = control<HTMLInputElement>('effectToEnd').checked;
  // Unticked, the end aims at the scene's end but at least one frame past the start: at 30 frames
  // a second, a range from 5 in a scene of 5 seconds asks for 5 + 1/30. `rangeToEnd` then fits it
  // into the lane.
  const free = Math.min(MAX_SECONDS, Math.max(range.start + 1 / session.state.fps, seconds));
  const end = checked && clip ? clipEnd(clip, seconds) : free;
  const next = clip && rangeToEnd(session.state, clip, lane, range, end);
  // Null means that there is no clip or no range that fits, and the old range stays.
  if (next) setSpan(range, next.start, next.end);
  recordEdit();
}

function removeRange(): void {
  const range = selectedSegment();
  const lane = effectLane();
  if (range && lane) deleteRange(lane, range);
}

/** While a range is typed its bar and the picture follow. */
function showRanges(): void {
  renderTimeline();
  draw();
}
