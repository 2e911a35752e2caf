/** The values of a shape's or a text's look at the playhead. All have keys at the same moments, so all show at once. */
import { animationChannels } from '#core/effects/motion/animation.ts';
import { gradientChannels } from '#core/effects/motion/extended-motion.ts';
import type { AnimationChannel } from '#core/records/effects.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type NumberField, type TextField } from '../../kit/fields.ts';
import { channelLabel, channelsOf, isColorChannel } from './channels.ts';
import { editedRange, heldMoment, playheadIn } from './edited-range.ts';
import { type KeyedRange, valueAt } from './keyed-range.ts';
import { writeKey } from './keys.ts';

/**
 * Fixes the order of the rows in the panel, since the map below keeps the order in which its
 * entries go in.
 */
const CHANNELS: readonly AnimationChannel[] = [
  ...(['shapeFillOpacity', 'shapeStrokeOpacity', 'shapeDashOffset', 'shapeFillColor'] as const),
  ...(['shapeStrokeColor', ...gradientChannels] as const),
];

const idOf = (channel: AnimationChannel) => `look-${channel}`;
/**
 * Stored value times factor is what the field shows: an opacity of 0.5 reads as 50, while the dash
 * offset is shown as it is stored. The limits in createRow and the field in numberOf must use the
 * same factor, or the bounds would not fit the number shown.
 */
const factorOf = (channel: AnimationChannel) => (channel === 'shapeDashOffset' ? 1 : 100);

export function installLookRows(): (range: KeyedRange) => void {
  // Rows are built once for all channels and put in place before bindFields gets their ids. Later
  // calls hide or relabel them and create nothing.
  const rows = new Map(CHANNELS.map((channel) => [channel, createRow(channel)]));
  control('keyLookRows').replaceChildren(...rows.values());
  const fields = bindFields(editedRange, {
    numbers: CHANNELS.filter((channel) => !isColorChannel(channel)).map(numberOf),
    texts: CHANNELS.filter(isColorChannel).map(colorOf),
  });
  return (range) => {
    const { effect, clip } = range;
    // What a look offers depends on its effect and clip, so the returned function asks again on
    // each call.
    const offered = channelsOf(effect, clip);
    for (const [channel, row] of rows) {
      showControl(row, { hidden: !offered.includes(channel) });
      showControl(row.querySelector('label')!, { text: channelLabel(channel, effect, clip) });
    }
    fields.sync();
  };
}

function createRow(channel: AnimationChannel): HTMLElement {
  const row = document.createElement('div');
  row.className = 'control';
  const label = document.createElement('label');
  label.id = `${idOf(channel)}Label`;
  label.htmlFor = idOf(channel);
  row.append(label);
  const input = (type: string, id: string) => {
    const element = document.createElement('input');
    Object.assign(element, { type, id });
    row.append(element);
    return element;
  };
  if (isColorChannel(channel)) {
    input('color', idOf(channel));
    return row;
  }
  // Limits are on the stored scale, so a limit of 1 becomes "100" for an opacity. Colour channels
  // have returned by now and need none.
  const [min, max] = animationChannels[channel].map((limit) => String(limit * factorOf(channel)));
  const slider = input('range', `${idOf(channel)}Range`);
  slider.setAttribute('aria-labelledby', label.id);
  // The array is built from left to right, so the number input is appended after the slider and
  // stands behind it in the row.
  for (const element of [slider, input('number', idOf(channel))])
    Object.assign(element, { min, max, step: 1 });
  return row;
}

function fieldOf<Value extends number | string>(channel: AnimationChannel) {
  return {
    id: idOf(channel),
    read: (range: KeyedRange) => valueAt(range, channel, playheadIn(range).time) as Value,
    // Goes through writeKey, which gives the look's other channels a key at the same moment. An
    // undefined value keeps what the channel has there.
    write: (range: KeyedRange, value: number | string | undefined) =>
      writeKey(range, channel, heldMoment(range), value),
    // With the playhead outside of the range there is no moment to key, so the field is locked.
    state: (range: KeyedRange) => ({ disabled: !playheadIn(range).isInside }),
  };
}

function numberOf(channel: AnimationChannel): NumberField<KeyedRange> {
  const slider = `${idOf(channel)}Range`;
  return {
    ...fieldOf<number>(channel),
    slider,
    factor: factorOf(channel),
    digits: 2,
    live: 'slider',
    refusesOutside: true,
  };
}

const colorOf = (channel: AnimationChannel): TextField<KeyedRange> => fieldOf<string>(channel);
