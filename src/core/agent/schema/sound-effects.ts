/** What the tool's help says about sound effects. They belong on clips that are only heard, so the schema leaves them out. */
import type { AudioPresetId } from '../../records/effects.ts';
import { FX_LIMITS, type FxSetting } from '../../sound/audio-fx.ts';
import { number, type Schemas } from './schema-blocks.ts';

/** A preset, what it does, and its fields, as in `presetRows`. */
export const soundPresetRows: readonly (readonly [preset: AudioPresetId, effect: string, fields: string])[] =
  [
    [
      'duck',
      'Turns a clip down while someone speaks: while anything sounds, within the range, on a track whose role is "voice". Set that role first ({"op":"set","track":"ID","value":{"role":"voice"}}): without such a track nothing goes down. It belongs on the music, not on the voice.',
      'duckAmount, duckAttack, duckRelease',
    ],
    [
      'gate',
      'Turns the quiet parts of a sound down, such as noise between words.',
      'gateThreshold, gateRange',
    ],
    ['eq', 'Raises or lowers the low, middle and high tones.', 'eqLowCut, eqLow, eqMid, eqHigh'],
    ['compressor', 'Evens out loud and quiet parts.', 'compThreshold, compRatio, compMakeup'],
    ['reverb', 'Adds the echo of a room.', 'reverbMix, reverbSize, reverbDamp'],
  ];

/**
 * The type asks for a text for each `FxSetting`, so a new setting doesn't compile until it is
 * described here. `soundFields` looks the texts up by name. They carry the unit, since the schema
 * of a number has no place for one. For `compRatio`, a sound 8 dB above the threshold comes out 2
 * dB above it at a ratio of 4.
 */
const descriptions: Readonly<Record<FxSetting, string>> = {
  gateThreshold: 'dB of full scale; what is quieter is turned down.',
  gateRange: 'dB by which it is turned down.',
  eqLowCut: 'Hz below which nothing is left; 0 is off.',
  eqLow: 'dB.',
  eqMid: 'dB.',
  eqHigh: 'dB.',
  compThreshold: 'dB of full scale; what is louder is evened out.',
  compRatio: 'How much: 4 leaves a quarter of what lies above the threshold.',
  compMakeup: 'dB by which all of it is then raised.',
  reverbMix: 'Share of the echo: 0 is dry.',
  reverbSize: 'From a small room to a hall.',
  reverbDamp: 'How much of the high tones the walls take.',
};

/**
 * The three duck fields carry their ranges here; the others take theirs from `FX_LIMITS`, so that
 * a limit is changed in one place. A pair such as [0, 1] becomes `minimum: 0, maximum: 1`. The
 * spread comes last, so a limit named like a duck field would replace it. `Object.entries` gives
 * plain strings as keys, hence the cast.
 */
export const soundFields: Schemas = {
  duckAmount: number(-40, 0, 'dB by which the clip goes down.'),
  duckAttack: number(0, 10, 'Seconds that it takes to go down, before the voice begins.'),
  duckRelease: number(0, 10, 'Seconds that it takes to come back.'),
  ...Object.fromEntries(
    Object.entries(FX_LIMITS).map(([field, [min, max]]) => [
      field,
      number(min, max, descriptions[field as FxSetting]),
    ]),
  ),
};
