/** What the effect tab shows of the edited effect, but for the panels of single effects. */

import { entrySide } from '#core/effects/effect-defaults.ts';
import { isAudioPreset, presets } from '#core/effects/effects.ts';
import { isTransition } from '#core/effects/lane-room.ts';
import { isolated, t } from '#core/language/i18n.ts';
import type { Effect, EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { type ControlStates, mergeStates } from '../../kit/control-states.ts';
import { type EffectOption, effectDetails } from './effect-details.ts';

export interface EditedEffect {
  clip: Layer | undefined;
  /** The selected range. */
  range: EffectSegment | null;
  /** What is edited: the selected range, or a focus clip's own settings. */
  motion: EffectSegment | null;
  /** The timeline's length in seconds, where an open range ends. */
  seconds: number;
  hasGpu: boolean;
}

/** A focus clip is selected and none of its effects: the tab edits the clip's own area. */
export function isFocusView({ clip, range }: Pick<EditedEffect, 'clip' | 'range'>): boolean {
  return Boolean(clip?.focus) && !range;
}

const NEEDS_GPU: ReadonlySet<PresetId> = new Set(['blur', 'move', 'trail', 'pin']);
/** Options whose own panel says what comes after the range. */
const TELLS_END: ReadonlySet<EffectOption> = new Set([
  'pin',
  'trail',
  'blur',
  'shapeStyle',
  'light',
  'zoom',
  'rotate',
  'move',
  'frameZoom',
  'sprite',
  'transition',
  'duck',
  'sound',
]);

export function headStates(edited: EditedEffect): ControlStates {
  const { clip, range, motion, seconds, hasGpu } = edited;
  const focusView = isFocusView(edited);
  const preset = motion?.effect.preset;
  const detail = preset && effectDetails[preset];
  return {
    effectBackToClip: focusView
      ? { text: t('표시 구간 편집'), title: t('초점 클립의 시작과 길이를 편집합니다.') }
      : {
          text: t('← 클립 설정으로'),
          title: t('효과 선택을 풀고 이 효과가 붙은 클립의 설정으로 돌아갑니다.'),
        },
    focusClipTools: { hidden: !focusView },
    effectEditHint: { hidden: focusView },
    effectTitle: { text: focusView ? t('부분 초점 클립') : ((preset && presets[preset]) ?? t('효과')) },
    effectRange: { text: motion ? rangeText(clip, motion, seconds) : '' },
    ...partStates(motion),
    renderSupportWarning: { hidden: hasGpu || !preset || !NEEDS_GPU.has(preset) },
    effectOutsideHint: { hidden: !preset || (detail?.options ?? []).some((option) => TELLS_END.has(option)) },
    effectNoOptions: { hidden: !preset || detail !== undefined },
    addMotionBlur: { hidden: Boolean(clip?.focus) },
    convertFocusClip: { hidden: focusView || range?.effect.blurMode !== 'focus' },
  };
}

/** What of a motion a cut has left in the range. */
function partStates(edited: EffectSegment | null): ControlStates {
  const { motion, effect } = edited ?? {};
  const isMoving = motion?.until === undefined;
  return {
    // A part of an effect on a sound sounds like the whole.
    effectPart: { hidden: !motion || isAudioPreset(effect!.preset) },
    ownEffect: { hidden: !isMoving },
    effectPartHint: {
      text: isMoving
        ? t('잘린 효과의 일부입니다. 아래 값은 자르기 전 효과 전체의 값이고, 바꿔도 이 구간에만 적용됩니다.')
        : t(
            '잘린 클립의 앞부분에서 멈춘 효과입니다. 그때의 모습을 유지하며, 지우면 원래 모습으로 돌아갑니다.',
          ),
    },
  };
}

function rangeText(clip: Layer | undefined, { start, end, enabled }: EffectSegment, seconds: number): string {
  const span = [start, end ?? seconds].map((time) => time.toFixed(2));
  const text = t('{0} · {1}~{2}초', isolated(clip?.name ?? ''), ...span);
  return enabled ? text : text + t(' · 꺼짐');
}

/** The settings that several loops share. A row shows under the name that the preset gives it. */
export function loopStates(effect: Effect | null): ControlStates {
  const { strength, speed, options = [] } = (effect && effectDetails[effect.preset]) || {};
  const disabled = !effect;
  const amounts = { strength: effect?.strength ?? 1, speed: effect?.speed ?? 1 };
  return {
    transitionMotionField: { hidden: !effect || !isTransition(effect.preset) },
    strength: { disabled, value: rounded(amounts.strength) },
    strengthRange: { disabled, value: amounts.strength },
    strengthRow: { hidden: !strength || (effect !== null && isPlainFade(effect)) },
    ...(strength && { strengthLabel: { text: strength } }),
    speed: { disabled, value: rounded(amounts.speed) },
    speedRange: { disabled, value: amounts.speed },
    speedRow: { hidden: !speed },
    ...(speed && { speedLabel: { text: speed } }),
    randomMotionField: { hidden: !options.includes('random') },
    randomMotion: { disabled, checked: effect?.random ?? false },
    directionField: { hidden: !options.includes('direction') },
    direction: { disabled, value: effect?.direction ?? 'both' },
    surfaceModeField: { hidden: !options.includes('surface') },
    surfaceMode: { disabled, value: effect?.surfaceMode ?? 'wave' },
  };
}

/** An entrance or exit by opacity alone has nothing to make stronger. */
function isPlainFade({ preset, transitionMotion = 'fade' }: Effect): boolean {
  return isTransition(preset) && transitionMotion === 'fade';
}

function rounded(value: number): number {
  return Number(value.toFixed(6));
}

/** Of an entrance or an exit. The texts of the motions are the caller's. */
export function transitionStates(effect: Effect): ControlStates {
  const { transitionMotion: motion = 'fade', transitionFade = true, preset } = effect;
  const entering = preset === 'enter';
  const descriptions: Readonly<Record<string, string>> = {
    pop: entering
      ? t('작은 크기에서 통통 튀며 원래 크기로 나타납니다.')
      : t('크기가 통통 튀며 작아진 뒤 사라집니다.'),
    fade: t('투명도만 서서히 바뀝니다.'),
  };
  return {
    transitionMotion: { value: motion },
    transitionFade: { checked: transitionFade },
    transitionFadeField: { hidden: motion === 'fade' },
    transitionDescription: {
      text: descriptions[motion] ?? t('선택한 방향에서 들어오거나, 그 방향으로 나갑니다.'),
    },
    transitionHint: {
      text: entering
        ? t('클립 시작에 고정됩니다. 오른쪽 끝으로 등장 시간을 조절하세요.')
        : t('클립 끝에 고정됩니다. 왼쪽 시작점으로 퇴장 시간을 조절하세요.'),
    },
  };
}

/** A clip's own entrance and exit, in the block that the page keeps hidden. */
export function entryStates(effect: Effect): ControlStates {
  return mergeStates(
    ...(['start', 'end'] as const).map((side) => {
      const { motion, fade, active, duration } = entrySide(effect, side);
      return {
        [`${side}Animation`]: { value: motion },
        [`${side}Fade`]: { checked: fade },
        [`${side}Curve`]: { hidden: !active },
        [`${side}DurationControls`]: { hidden: !active },
        [`${side}EntryHint`]: { hidden: active },
        [`${side}Duration`]: { value: rounded(duration) },
        [`${side}DurationRange`]: { value: duration },
      };
    }),
  );
}
