/**
 * The settings that are shown as a slider beside a number. Both edit the same value: moving or typing shows it at once,
 * letting go or leaving the field makes it an undo step.
 */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { preserveSelectionCenter } from '#core/clips/placement.ts';
import { localized, onLocaleChange, t } from '#core/language/i18n.ts';
import type { Effect } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import { bindFields, type NumberField, rangeRefusal, type Subject } from '../kit/fields.ts';
import { bulkPeers } from '../session/bulk-edit.ts';
import { changedInPlace, setPlacement } from '../session/commands/placements.ts';
import { editedClip, editedEffect, editedProject } from '../session/commands/subjects.ts';
import { lastGiven } from '../session/history/outside-changes.ts';
import { basePlacement, effPlacement } from '../session/live-clips.ts';
import { outputRange, setOutput } from '../session/output-range.ts';
import { session } from '../session/session.ts';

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
  bindFields(editedEffect, {
    numbers: (['strength', 'speed'] as const).map((id) =>
      numberOf(
        id,
        (effect) => effect[id],
        (effect, value) => set(effect, id, value),
      ),
    ),
  });
  bindFields(editedProject, {
    numbers: [
      // The timeline itself always reaches past what is on it.
      numberOf(
        'duration',
        () => outputRange().end - outputRange().start,
        (_, seconds) => void setOutput({ end: outputRange().start + seconds }, { quiet: true }),
      ),
    ],
  });
  const entries = (['startDuration', 'endDuration'] as const).map((id) =>
    numberOf<Layer>(
      id,
      ({ effect }) => effect[id],
      ({ effect }, seconds) => set(effect, id, seconds),
    ),
  );
  const placeOf = (id: 'x' | 'y' | 'scale') =>
    numberOf<Layer>(
      id,
      (clip) => effPlacement(clip)[id],
      (clip, value) => place(clip, id, value),
    );
  bindFields(editedClip, { numbers: entries });
  bindFields(placedClip, { numbers: [placeOf('x'), placeOf('y')] });
  bindFields(scaledClip, { numbers: [placeOf('scale')] });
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

/** A row of two controls whose values the refresh of the inspector shows. */
function numberOf<T>(
  id: SettingId,
  stored: (record: T) => number | undefined,
  write: (record: T, value: number) => void,
): NumberField<T> {
  return {
    id,
    slider: `${id}Range`,
    stored,
    empty: Number.NaN,
    refusal: (min, max) => rangeRefusal(settings[id].label, min, max),
    write(record, value) {
      write(record, value!);
      session.guides = [];
    },
  };
}

function set<Key extends 'strength' | 'speed' | 'startDuration' | 'endDuration'>(
  effect: Effect,
  key: Key,
  value: number,
): void {
  effect[key] = value;
}

/** The fields edit what is seen at the playhead; the document stores the placement without its effects. */
function place(clip: Layer, id: 'x' | 'y' | 'scale', value: number): void {
  const stored = basePlacement(clip, { ...effPlacement(clip), [id]: value });
  if (id === 'scale') scaleInPlace(clip, stored.scale);
  else setPlacement(clip, stored);
}

function scaleInPlace(clip: Layer, scale: number): void {
  const { placement } = clip;
  const centred = preserveSelectionCenter(clip, placement, { ...placement, scale }, session.state);
  setPlacement(clip, changedInPlace(clip, { ...clip, placement: centred }));
}

/** In canvas pixels, and of the scale. */
const HAIR = 1e-9;

/**
 * A value that is given up has gone through the zoom and back, which leaves it off by a hair: an edit, which the other picked clips
 * would share. Tells whether the clip is where it was.
 */
function isBack(clip: Layer): boolean {
  const before = lastGiven()?.layers.find(({ id }) => id === clip.id)?.placement;
  if (!before) return false;
  const { x, y, scale } = before;
  const { placement } = clip;
  const apart = [placement.x - x, placement.y - y, placement.scale - scale];
  if (apart.some((distance) => Math.abs(distance) > HAIR)) return false;
  clip.placement = { ...placement, x, y, scale };
  return true;
}

const placedClip: Subject<Layer> = {
  ...editedClip,
  commit(clip) {
    isBack(clip);
    return editedClip.commit(clip);
  },
};

/** The other picked clips get the new scale as well, each about its own middle. */
const scaledClip: Subject<Layer> = {
  ...editedClip,
  commit(clip) {
    if (!isBack(clip)) for (const peer of bulkPeers()) scaleInPlace(peer, clip.placement.scale);
    return editedClip.commit(clip);
  },
};
