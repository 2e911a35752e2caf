/** A field for the start or the end of a value that changes over a range. */
import { endFields, setAnimationEndpoint } from '#core/effects/motion/animation.ts';
import type { NumberField } from '../../kit/fields.ts';
import { type KeyedRange, shownEnds } from './keyed-range.ts';

type Side = 'from' | 'to';
type ChannelWithEnds = Exclude<keyof typeof endFields, 'shapeFillColor' | 'shapeStrokeColor'>;

/** Where the value has keys, the first or the last of them goes with it. */
export function endField(
  channel: ChannelWithEnds,
  side: Side,
  more: Partial<NumberField<KeyedRange>> = {},
): NumberField<KeyedRange> {
  const id = endFields[channel][side === 'from' ? 0 : 1];
  return {
    id,
    live: 'slider',
    refusesOutside: true,
    read: (range) => Number(shownEnds(range, channel)[side]),
    write({ effect }, value) {
      Object.assign(effect, { [id]: value });
      setAnimationEndpoint(effect, channel, side, value!);
    },
    ...more,
  };
}
