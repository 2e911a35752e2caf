/**
 * The settings that are shown as a slider beside a number. Both edit the same value: moving or typing shows it at once,
 * letting go or leaving the field makes it an undo step.
 */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { preserveSelectionCenter } from '#core/document/placement.ts';
import { localized, onLocaleChange, t } from '#core/language/i18n.ts';
import { control } from '../kit/elements.ts';
import { recordEdit } from '../session/commands/commands.ts';
import { setPlacement } from '../session/commands/placements.ts';
import { basePlacement, editingEffect, effPlacement } from '../session/live-clips.ts';
import { draw } from '../session/refresh.ts';
import { active, session } from '../session/session.ts';
import { status } from '../session/status.ts';

interface Setting {
  label: string;
  /** The name for screen readers, where the label alone isn't clear. */
  spoken?: string;
  min: number;
  max: number;
  step: number | 'any';
  value: number;
}

type SettingId = 'strength' | 'speed' | 'duration' | 'startDuration' | 'endDuration' | 'x' | 'y' | 'scale';

const settings = localized(
  (): Record<SettingId, Setting> => ({
    strength: { label: t('강도'), min: 0, max: 10, step: 0.01, value: 1 },
    speed: { label: t('속도'), min: 0.1, max: 10, step: 0.01, value: 1 },
    duration: { label: t('전체 길이(초)'), min: 1 / 30, max: MAX_SECONDS, step: 'any', value: 4 },
    startDuration: {
      label: t('지속 시간(초)'),
      spoken: t('시작 애니메이션 시간(초)'),
      min: 0,
      max: 5,
      step: 0.01,
      value: 0.35,
    },
    endDuration: {
      label: t('지속 시간(초)'),
      spoken: t('끝 애니메이션 시간(초)'),
      min: 0,
      max: 5,
      step: 0.01,
      value: 0.35,
    },
    x: { label: t('가로 위치'), min: -640, max: 640, step: 'any', value: 0 },
    y: { label: t('세로 위치'), min: -360, max: 360, step: 'any', value: 0 },
    scale: { label: t('크기 배율'), min: 0.05, max: 10, step: 0.01, value: 1 },
  }),
);

/** The element that holds each setting. */
const PLACES: Readonly<Record<SettingId, string>> = {
  strength: 'effectControls',
  speed: 'effectControls',
  duration: 'sceneControls',
  startDuration: 'startDurationControls',
  endDuration: 'endDurationControls',
  x: 'placementControls',
  y: 'placementControls',
  scale: 'placementControls',
};

export function installNumericControls(): void {
  const ids = Object.keys(settings) as SettingId[];
  for (const id of ids) control(PLACES[id]).append(createRow(id));
  onLocaleChange(() => {
    for (const id of ids) labelRow(id);
  });
}

function createRow(id: SettingId): HTMLElement {
  const row = document.createElement('div');
  row.id = `${id}Row`;
  row.className = 'control';
  const label = document.createElement('label');
  label.id = `${id}Label`;
  label.htmlFor = id;
  const { min, max, step, value } = settings[id];
  const [number, slider] = (['number', 'range'] as const).map((type) => {
    const input = document.createElement('input');
    const sliderStep = id === 'duration' ? 1 / 30 : 0.01;
    Object.assign(input, { type, min, max, step: type === 'range' && step === 'any' ? sliderStep : step });
    input.value = String(value);
    return input;
  }) as [HTMLInputElement, HTMLInputElement];
  number.id = id;
  slider.id = `${id}Range`;
  for (const [input, other] of [
    [number, slider],
    [slider, number],
  ] as const) {
    input.addEventListener('input', () => {
      const wanted = typedValue(input);
      if (wanted === null) return;
      other.value = String(wanted);
      writeSetting(id, wanted);
    });
    input.addEventListener('change', () => finishSetting(id, input));
  }
  row.append(label, slider, number);
  writeLabels(id, label, number, slider);
  return row;
}

function labelRow(id: SettingId): void {
  writeLabels(id, control(`${id}Label`), control(id), control(`${id}Range`));
}

function writeLabels(id: SettingId, label: HTMLElement, number: HTMLElement, slider: HTMLElement): void {
  const { label: text, spoken = text } = settings[id];
  label.textContent = text;
  number.ariaLabel = spoken;
  slider.ariaLabel = spoken + t(' 슬라이더');
}

/** Null for what is no number, or none within the control's present limits. */
function typedValue({ value, min, max }: HTMLInputElement): number | null {
  const number = value.trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) && number >= Number(min) && number <= Number(max) ? number : null;
}

/** Shows a value at once. */
function writeSetting(id: SettingId, value: number): void {
  const { state } = session;
  const clip = active();
  const effect = editingEffect();
  if (id === 'duration') {
    state.durationInFrames = Math.max(1, Math.round(value * state.fps));
  } else if (id === 'strength' || id === 'speed') {
    if (effect) effect[id] = value;
  } else if (!clip) {
    return;
  } else if (id === 'startDuration' || id === 'endDuration') {
    clip.effect[id] = value;
  } else {
    // The fields edit what is seen at the playhead; the document stores the placement without its effects.
    const stored = basePlacement(clip, { ...effPlacement(clip), [id]: value });
    setPlacement(
      clip,
      id === 'scale' ? preserveSelectionCenter(clip, clip.placement, stored, state) : stored,
    );
  }
  session.guides = [];
  draw();
}

function finishSetting(id: SettingId, input: HTMLInputElement): void {
  if (typedValue(input) === null) {
    const { min, max } = input;
    status(t('{0}: {1}~{2} 범위로 입력하세요.', settings[id].label, min, max));
  }
  // What was typed on the way to a refused number is shown already, and must be possible to undo.
  recordEdit();
}
