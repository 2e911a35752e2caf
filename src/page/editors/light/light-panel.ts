/** The settings of a light range in the effect tab. */
import { clone } from '#core/base/clone.ts';
import { LIGHT_LOOKS, LIGHT_MOTION } from '#core/effects/looks/light.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import type { ClipLight, Effect, LightBlend, LightLook } from '#core/records/effects.ts';
import { addEffectPanel } from '../../inspector/effect/effect-panels.ts';
import { showControls, showOptions } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { type ButtonsField, bindFields, type NumberField } from '../../kit/fields.ts';
import { readPreference, storePreference } from '../../kit/preferences.ts';
import { installDial } from './dial.ts';
import { directionOf, lightOf, turnsClockwise } from './direction.ts';
import { changeLight, editedLight, followedLamp, lamps } from './edited-light.ts';
import { lightSummary } from './summary.ts';

const DETAILS = 'vimbrel.light-details';
/** The second colour of a light whose colour begins to change. */
const SECOND_COLOR = '#2a5bff';
/**
 * The fields show a hundred times the stored value: 120 in the panel is 1.2 in the light.
 */
const PERCENT = { factor: 100 };

/**
 * The names of the properties that hold numbers, optional ones included. `-?` keeps `undefined`
 * out of the resulting union of names.
 */
type NumbersOf<T> = { [K in keyof T]-?: T[K] extends number | undefined ? K : never }[keyof T];
type MotionField = NumbersOf<typeof LIGHT_MOTION>;

/** How long a fade lasts when it is switched on: as long as the last one. */
let fadeTime = 0.3;

/** Returns what fills the panel from the edited light. */
export function installLightPanel(): () => void {
  // The buttons have to be in the page before `nameLooks` runs, because it finds them there and
  // reads each look's key from `data-value`.
  control('lightLooks').replaceChildren(...Object.keys(LIGHT_LOOKS).map(lookButton));
  onLocaleChange(nameLooks);
  nameLooks();
  rememberDetails();
  const fields = bindFields(editedLight, {
    numbers: [
      { ...lightNumber('lightAngle', 'angle'), read: (effect) => directionOf(effect, 'from') },
      withSlider(lightNumber('lightIntensity', 'intensity', PERCENT)),
      withSlider(lightNumber('lightSpread', 'spread', PERCENT)),
      withSlider(lightNumber('lightShade', 'shade', PERCENT)),
      withSlider(lightNumber('lightRim', 'rim', PERCENT)),
      withSlider(lightNumber('lightRimWidth', 'rimWidth')),
      withSlider(lightNumber('lightRimSoftness', 'rimSoftness')),
      withSlider(lightNumber('lightRelief', 'relief', PERCENT)),
      withSlider(lightNumber('lightReliefDepth', 'reliefDepth')),
      withSlider(lightNumber('lightReliefDetail', 'reliefDetail', PERCENT)),
      withSlider(lightNumber('lightElevation', 'elevation')),
      withSlider(motionNumber('lightTurn')),
      withSlider(motionNumber('lightSpin')),
      withSlider(motionNumber('lightLevelTo', PERCENT)),
      withSlider(motionNumber('lightRate')),
      withSlider(motionNumber('lightAmount', PERCENT)),
      withSlider(motionNumber('lightColorRate')),
      withSlider({ ...motionNumber('lightFade'), read: () => fadeTime }),
    ],
    texts: [
      {
        id: 'lightColor',
        read: (effect) => lightOf(effect).color,
        write: (effect, color) => changeLight(effect, {}, { color }),
      },
      {
        id: 'lightColorTo',
        // A light without a second colour of its own shows the default one, which is not stored
        // until it is changed.
        read: ({ lightColorTo = LIGHT_MOTION.lightColorTo }) => lightColorTo,
        write: (effect, lightColorTo) => changeLight(effect, { lightColorTo }),
      },
      {
        id: 'lightBlend',
        read: (effect) => lightOf(effect).blend,
        write: (effect, blend) => changeLight(effect, {}, { blend: blend as LightBlend }),
      },
      {
        id: 'lightSource',
        // A lamp that was cut may be found by its name under another id, and then that id is
        // shown. If no lamp is found, the stored id is shown, for which `lampChoices` keeps an
        // option.
        read: (effect) => followedLamp(effect)?.id ?? effect.lightSource ?? '',
        // The empty choice becomes `undefined`, which takes the setting away instead of storing an
        // empty id.
        write: (effect, source) => changeLight(effect, { lightSource: source || undefined }),
      },
    ],
    checks: [
      {
        id: 'lightFadeOn',
        read: fades,
        // Switching off stores 0, and `fadeTime` still holds the last length: a fade of 0.8 goes
        // to 0 and comes back as 0.8.
        write: (effect, isOn) => changeLight(effect, { lightFade: isOn ? fadeTime : 0 }),
      },
    ],
    buttons: [
      {
        id: 'lightLooks',
        read: ({ lightLook = '' }) => lightLook,
        write: applyLook,
      },
      {
        id: 'lightClockwise',
        read: (effect) => (turnsClockwise(effect) ? 'cw' : 'ccw'),
        write: (effect, way) => changeLight(effect, { lightClockwise: way === 'cw' }),
      },
      modeButtons('lightAngleMode'),
      modeButtons('lightLevelMode'),
      modeButtons('lightColorMode'),
    ],
  });
  // `sync` is handed over before `drawDial` has its value. That works because the dial calls it
  // only from its pointer and key handlers, never while it is being installed.
  const drawDial = installDial(sync);

  // The order matters: `fadeTime` is renewed and the lamps are listed before `fields.sync`, since
  // the fade's field reads the one and the lamp's field needs its option to be there. Without a
  // light the panel stays as it was.
  function sync(): void {
    const effect = editedLight.record();
    if (!effect) return;
    if (fades(effect)) fadeTime = effect.lightFade!;
    showOptions(control('lightSource'), lampChoices(effect));
    showLayout(effect);
    drawDial(effect);
    fields.sync();
  }
  addEffectPanel('light', { element: 'lightOptions', sync });
  return sync;
}

/**
 * A missing fade and a fade of 0 are the same: none.
 */
function fades({ lightFade = 0 }: Effect): boolean {
  return lightFade > 0;
}

function lookButton(key: string): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.dataset.value = key;
  return button;
}

function nameLooks(): void {
  for (const button of control('lightLooks').querySelectorAll('button')) {
    const { label, note } = LIGHT_LOOKS[button.dataset.value as LightLook];
    Object.assign(button, { textContent: label, title: note });
  }
}

/**
 * Only a stored `open` unfolds the details, so they start folded when nothing is stored.
 */
function rememberDetails(): void {
  const details = control<HTMLDetailsElement>('lightMore');
  details.open = readPreference(DETAILS) === 'open';
  details.addEventListener('toggle', () => storePreference(DETAILS, details.open ? 'open' : 'closed'));
}

/** The light itself says what a value may be, so a wrong one is refused with its reason. */
const FREE = { limits: [-Infinity, Infinity], digits: 2 } as const;

/**
 * A field for a number inside `effect.light`. `read` and `write` come after `more`, so `more`
 * can't replace them; a caller that needs another `read` spreads the result and adds its own, as
 * the angle does.
 */
function lightNumber(
  id: string,
  key: NumbersOf<ClipLight>,
  more: Partial<NumberField<Effect>> = {},
): NumberField<Effect> {
  return {
    id,
    ...FREE,
    ...more,
    read: (effect) => lightOf(effect)[key],
    write: (effect, value) => changeLight(effect, {}, { [key]: value }),
  };
}

/**
 * The same for a number on the effect itself, where the field's id is also the property's name. A
 * missing value shows the default from `LIGHT_MOTION`.
 */
function motionNumber(key: MotionField, more: Partial<NumberField<Effect>> = {}): NumberField<Effect> {
  return {
    id: key,
    ...FREE,
    ...more,
    read: (effect) => effect[key] ?? LIGHT_MOTION[key],
    write: (effect, value) => changeLight(effect, { [key]: value }),
  };
}

/**
 * Expects a slider in the page whose id is the field's with `Range` at the end, such as
 * `lightIntensityRange`.
 */
function withSlider(field: NumberField<Effect>): NumberField<Effect> {
  return { ...field, slider: `${field.id}Range` };
}

function modeButtons(id: 'lightAngleMode' | 'lightLevelMode' | 'lightColorMode'): ButtonsField<Effect> {
  return {
    id,
    read: (effect) => effect[id] ?? 'fixed',
    write(effect, mode) {
      // Every mode but `fixed` gets a second colour, also `rainbow`, whose layout doesn't show
      // that field. A colour that is already there stays.
      const needsColor = id === 'lightColorMode' && mode !== 'fixed' && !effect.lightColorTo;
      // Mode and colour go in one change, so that they are checked together. When no colour is
      // needed, spreading `false` adds nothing.
      changeLight(effect, { [id]: mode, ...(needsColor && { lightColorTo: SECOND_COLOR }) });
    },
  };
}

/** A look replaces the whole light with all its motion. How it fades stays. */
function applyLook(effect: Effect, look: string): void {
  // `Object.keys` gives a list of its own, so deleting during the loop is fine. The followed lamp
  // goes as well, since `lightSource` begins with `light`; the preset and settings of other names
  // stay.
  for (const key of Object.keys(effect)) {
    if (key === 'curve' || (key.startsWith('light') && key !== 'lightFade'))
      Reflect.deleteProperty(effect, key);
  }
  const lightLook = look as LightLook;
  // Cloned, so that later changes to this light don't reach the shared table of looks.
  Object.assign(effect, clone(LIGHT_LOOKS[lightLook].effect), { lightLook });
}

/** A lamp that is gone stays in the list until another choice is made. */
function lampChoices(effect: Effect): { value: string; text: string }[] {
  const { lightSource } = effect;
  // A lamp that can still be found by name isn't gone, even if the stored id no longer exists.
  const isGone = lightSource !== undefined && !followedLamp(effect);
  return [
    { value: '', text: t('따라가지 않음 (방향 직접 정하기)') },
    ...lamps().map(({ id, name }) => ({ value: id, text: name })),
    ...(isGone ? [{ value: lightSource, text: t('없어진 광원') }] : []),
  ];
}

/**
 * The modes are read without a default: a missing one matches none of the names below and so hides
 * the same rows as `fixed`. `alternate` shows both the second colour and the rate, `ramp` only the
 * colour and `rainbow` only the rate.
 */
function showLayout(effect: Effect): void {
  const { lightAngleMode: angle, lightLevelMode: level, lightColorMode: color } = effect;
  const follows = effect.lightSource !== undefined;
  showControls({
    lightHint: { text: lightSummary(effect) },
    lightSourceHint: { hidden: !follows },
    lightOwnDirection: { hidden: follows },
    lightTurnOptions: { hidden: angle !== 'ramp' && angle !== 'spin' },
    lightAngleRamp: { hidden: angle !== 'ramp' },
    lightAngleSpin: { hidden: angle !== 'spin' },
    lightAngleCurveRow: { hidden: angle !== 'ramp' },
    lightAngleHint: { text: angle === 'ramp' ? t('원에서 채워진 해가 시작, 빈 해가 끝 방향입니다.') : '' },
    lightLevelRamp: { hidden: level !== 'ramp' },
    lightLevelBeat: { hidden: level !== 'flicker' && level !== 'pulse' },
    lightColorToField: { hidden: color !== 'ramp' && color !== 'alternate' },
    lightColorRateField: { hidden: color !== 'rainbow' && color !== 'alternate' },
    lightColorCurveRow: { hidden: color !== 'ramp' },
    lightFadeField: { hidden: !fades(effect) },
  });
}
