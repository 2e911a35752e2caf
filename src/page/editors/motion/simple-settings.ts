/** How an effect runs from its start to its end: the kinds of blur, the echo, and repeats. */
import { setAnimationEndpoint } from '#core/effects/motion/animation.ts';
import { REPEATING, VISUAL_LIMITS } from '#core/effects/motion/extended-motion.ts';
import { pinControl } from '#core/effects/warp/pin-deform.ts';
import type { BlurMode, Effect, NumberChannel } from '#core/records/effects.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type FieldTable, type NumberField } from '../../kit/fields.ts';
import { initialValues } from './channels.ts';
import { currentChannel } from './current-channel.ts';
import { editedRange } from './edited-range.ts';
import { endField } from './end-field.ts';
import type { KeyedRange } from './keyed-range.ts';
import { isKeyed } from './keys.ts';

type Setting = keyof typeof VISUAL_LIMITS;

/**
 * The names must match the data-setting attributes in the panel, because the parts are shown by
 * comparing the two.
 */
const BLUR_SETTINGS: Readonly<Record<BlurMode, readonly Setting[]>> = {
  gaussian: [],
  directional: ['blurAngle'],
  motion: ['motionStrength', 'motionMax'],
  focus: ['focusX', 'focusY', 'focusRadius', 'focusFeather'],
};
/**
 * TRAIL_INITIAL has no trailOpacity; settingField takes its initial value from initialValues.
 */
const TRAIL_SETTINGS: readonly Setting[] = ['trailCount', 'trailGap', 'trailOpacity', 'trailDecay'];
const TRAIL_INITIAL = { trailCount: 8, trailGap: 0.08, trailDecay: 0.75 } as const;

/** Returns what shows the edited range. It runs with every drawn frame. */
export function installSimpleSettings(): (range: KeyedRange | null) => void {
  const panel = control('advancedMotion');
  const parts = Array.from(panel.querySelectorAll<HTMLElement>('[data-setting]'));
  const focusOption = control('blurMode').querySelector<HTMLOptionElement>('[value="focus"]')!;
  const fields = bindFields(editedRange, table);
  return (range) => {
    // A null range gives an empty set, which hides the panel and its blur mode below without a
    // case of its own.
    const shown = new Set(range && shownSettings(range));
    showControl(panel, { hidden: !shown.size });
    showControl(control('blurModeField'), { hidden: !shown.has('blurMode') });
    // Motion blur is set by its strength and maximum, so the start and end of the blur are hidden
    // for it. This does not depend on the set: a keyed blur has no settings in the panel, yet
    // these options remain.
    showControl(control('blurOptions'), {
      hidden: range?.effect.preset !== 'blur' || range.effect.blurMode === 'motion',
    });
    if (!range) return;
    for (const part of parts) showControl(part, { hidden: !shown.has(part.dataset.setting!) });
    // A new focus is a clip of its own.
    showControl(focusOption, { hidden: range.effect.blurMode !== 'focus' });
    // For a blur the fields are synced even when the panel is empty, since the blur's start and
    // end lie outside of it.
    if (shown.size || range.effect.preset === 'blur') fields.sync();
  };
}

/** What of the panel suits the range. Keys have moments of their own, which a repeat would shift. */
function shownSettings(range: KeyedRange): string[] {
  const { effect, clip, id } = range;
  const { preset, repeat, blurMode = 'gaussian' } = effect;
  const channel = currentChannel(range);
  const isPosed = preset === 'pin' && pinControl(effect) === 'keys';
  // With keys nothing is offered, unless a repeat is already set: then the panel stays, so that
  // the repeat can be changed or switched off.
  if (!channel || isPosed || !REPEATING.has(preset) || (isKeyed(range, channel) && !repeat)) return [];
  // Such a range shares its id with its clip. It gets no choice of mode, but still the settings of
  // the mode it has.
  const isFocusClip = clip?.id === id;
  return [
    ...(preset === 'blur' && !isFocusClip ? ['blurMode'] : []),
    ...(preset === 'blur' ? BLUR_SETTINGS[blurMode] : []),
    ...(preset === 'trail' ? TRAIL_SETTINGS : []),
    'repeat',
  ];
}

function settingField(key: Setting): NumberField<KeyedRange> {
  // On a shared key the trail's value wins over initialValues, as it is spread last.
  const initial = { ...initialValues, ...TRAIL_INITIAL }[key]!;
  return {
    id: `motion-${key}`,
    live: false,
    limits: VISUAL_LIMITS[key],
    refusesOutside: true,
    read: ({ effect }) => effect[key] ?? initial,
    write({ effect }, value) {
      // Echoes are counted whole: 2.5 is dropped, and so is an undefined value.
      if (key === 'trailCount' && !Number.isInteger(value)) return;
      effect[key] = value!;
      // These settings have one value for the whole range. Setting just the field could leave a
      // start or an end with the old value, so both are set to the same.
      for (const side of ['from', 'to'] as const) {
        setAnimationEndpoint(effect, key as NumberChannel, side, value!);
      }
    },
  };
}

function setRepeat(effect: Effect, mode: string, count: number): void {
  // Replaces the whole object instead of changing it. Any mode other than these two, such as
  // "once", removes the repeat.
  if (mode === 'repeat' || mode === 'pingpong') effect.repeat = { mode, count };
  else patchEffect(effect, { repeat: undefined });
}

const table: FieldTable<KeyedRange> = {
  numbers: [
    ...(Object.keys(VISUAL_LIMITS) as Setting[]).map(settingField),
    endField('blur', 'from', { slider: 'blurFromRange' }),
    endField('blur', 'to', { slider: 'blurToRange' }),
    {
      id: 'motionRepeatCount',
      ...{ live: false, limits: [0, 100], empty: 1, refusesOutside: true },
      read: ({ effect }) => effect.repeat?.count ?? 1,
      write({ effect }, count) {
        // The limits let 0 through, and it is stored as 1. A fraction changes nothing, nor does a
        // count while no repeat is set.
        if (effect.repeat && Number.isInteger(count)) setRepeat(effect, effect.repeat.mode, count || 1);
      },
      state: ({ effect }) => ({ disabled: !effect.repeat }),
    },
  ],
  texts: [
    {
      id: 'blurMode',
      live: false,
      read: ({ effect }) => effect.blurMode ?? 'gaussian',
      write: ({ effect }, mode) => patchEffect(effect, { blurMode: mode as BlurMode }),
    },
    {
      id: 'motionRepeat',
      live: false,
      // "once" is never stored; it stands for a missing repeat.
      read: ({ effect }) => effect.repeat?.mode ?? 'once',
      // The count survives a change between the two modes: 5 repeats become 5 of the other kind.
      // After "once" it begins at 1 again, since the count went with the object.
      write: ({ effect }, mode) => setRepeat(effect, mode, effect.repeat?.count ?? 1),
    },
  ],
};
