/** The panel of keys: whether an effect has some, and the value of its current channel at the playhead. */
import { clamp } from '#core/base/checks.ts';
import { animationChannels, channelForPreset } from '#core/effects/motion/animation.ts';
import { t } from '#core/language/i18n.ts';
import type { AnimationChannel } from '#core/records/effects.ts';
import { showControls, showOptions } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { session } from '../../session/session.ts';
import {
  channelLabel,
  channelsOf,
  hasGradientKeys,
  isColorChannel,
  isLook,
  sliderLimits,
} from './channels.ts';
import { chooseChannel, currentChannel } from './current-channel.ts';
import { editedRange, heldMoment, pickedRanges, playheadIn } from './edited-range.ts';
import { installKeyTable } from './key-table.ts';
import { type KeyedRange, valueAt } from './keyed-range.ts';
import { isKeyed, keysOf, linkedChannels, removeKeys, simplifyKeys, startKeys, writeKey } from './keys.ts';
import { installLookRows } from './look-rows.ts';

/** Returns what shows the edited range. It runs with every drawn frame. */
export function installKeyPanel(): (range: KeyedRange | null) => void {
  const syncTable = installKeyTable();
  const syncLook = installLookRows();
  const fields = bindFields(editedRange, {
    numbers: [valueSlider, valueNumber],
    texts: [
      {
        id: 'keyChannelSelect',
        live: false,
        // An empty string stands for a range that has no current channel.
        read: (range) => currentChannel(range) ?? '',
        write: (range, channel) => chooseChannel(range, channel as AnimationChannel),
      },
    ],
    buttons: [
      {
        id: 'keyMode',
        // These two words are also what setMode receives, and it compares them with isKeyed.
        read: (range) => (isKeyed(range, currentChannel(range)) ? 'keys' : 'simple'),
        write: setMode,
      },
    ],
  });
  edits('keyAdd', (range, channel) => writeKey(range, channel, playheadIn(range).time));
  // Linked channels lose their keys together with the current one, just as switchMode starts them
  // together.
  edits('keyClear', (range, channel) => removeKeys(range.effect, linkedChannels(range, channel)));

  return (range) => {
    const channels = range ? channelsOf(range.effect, range.clip) : [];
    const channel = range && currentChannel(range);
    // Pins have poses of their own.
    const offersKeys = Boolean(channel) && range?.effect.preset !== 'pin';
    // This asks about all channels, while `keyed` below asks about the current one. The options
    // therefore stay visible when someone chooses a channel without keys, and only the value row,
    // the hint and the table go away.
    const hasKeys = offersKeys && channels.some((other) => keysOf(range!.effect, other).length);
    showControls({ keyMode: { hidden: !offersKeys }, keyframeOptions: { hidden: !hasKeys } });
    stillSettings(range);
    // The mode control is hidden by now, so the rest needs no update. Everything below can rely on
    // a range and a channel.
    if (!range || !channel || !offersKeys) return;
    const { effect, clip } = range;
    const hasGradient = hasGradientKeys(effect);
    // Coordinates of a gradient have no way back to simple settings: switchMode leaves such an
    // effect alone, so the button is disabled and its title says why.
    showControls({
      keyModeSimple: {
        disabled: hasGradient,
        title: hasGradient ? t('좌표 키프레임을 끄면 간단 모드로 전환할 수 있습니다.') : '',
      },
    });
    if (hasKeys) {
      const look = isLook(effect);
      const keyed = isKeyed(range, channel);
      // A look shows rows for its channels instead of a choice between them. With a single channel
      // its name is plain text, and the select appears from two on.
      const hasChoice = channels.length > 1 && !look;
      const label = (other: AnimationChannel) => channelLabel(other, effect, clip);
      showOptions(
        control('keyChannelSelect'),
        channels.map((other) => ({ value: other, text: label(other) })),
      );
      showControls({
        keyChannel: { text: label(channel), hidden: look || hasChoice },
        keyChannelSelect: { hidden: !hasChoice },
        keyValueRow: { hidden: look || !keyed },
        keyLookRows: { hidden: !look },
        keyValueHint: { hidden: !look && !keyed },
        keyAdd: { disabled: !playheadIn(range).isInside },
        keyClear: { disabled: !keyed },
        keyTable: { hidden: look || !keyed },
      });
      if (look) syncLook(range);
      else syncTable(range, channel);
    }
    // This follows showOptions, since a select can only take a value that is among its options.
    fields.sync();
  };
}

/** What keys stand in for can be seen, but not set. */
function stillSettings(range: KeyedRange | null): void {
  const main = range && channelForPreset[range.effect.preset];
  // Only the main channel of the preset counts here. An effect whose preset has no entry in
  // channelForPreset never makes these panels inert.
  const isStill = Boolean(main && keysOf(range.effect, main).length);
  for (const id of ['zoomOptions', 'rotateOptions', 'blurOptions']) {
    const panel = control(id);
    // This runs with every drawn frame, so the DOM is touched only when the state changes.
    if (panel.inert !== isStill) panel.inert = isStill;
  }
}

/**
 * Looks up the range and channel at the time of the click, as both may have changed since the
 * panel was installed. Without a channel nothing is edited and no step is recorded.
 */
function edits(button: string, edit: (range: KeyedRange, channel: AnimationChannel) => void): void {
  control(button).addEventListener('click', () => {
    const range = editedRange.record();
    const channel = range && currentChannel(range);
    if (!channel) return;
    edit(range, channel);
    recordEdit();
  });
}

/** Each effect that is picked gets keys for what its own settings say, or settings for its own keys. */
export function setMode(edited: KeyedRange, mode: string): void {
  // The channel comes from the edited range and is used for all the picked ones.
  const channel = currentChannel(edited);
  if (!channel) return;
  for (const range of pickedRanges(edited)) {
    // Ranges that are already in the wanted mode are skipped. With 'keys', one that has keys gives
    // true !== true, so its keys aren't started over.
    if ((mode === 'keys') !== isKeyed(range, channel)) switchMode(range, channel, mode);
  }
  session.bulkEdit = null;
}

function switchMode(range: KeyedRange, channel: AnimationChannel, mode: string): void {
  const { effect } = range;
  const channels = linkedChannels(range, channel);
  if (mode === 'keys') {
    for (const other of channels) startKeys(range, other);
    // It would play the keys at other times than they have.
    delete effect.repeat;
  } else if (!hasGradientKeys(effect)) simplifyKeys(effect, channels);
}

/**
 * Shared by the slider and the number field, which differ in their limits and in when they write.
 * Reading follows the playhead, while writing goes to the moment that heldMoment gives. A colour
 * reads as null, because neither control can show one.
 */
const value = {
  read(range: KeyedRange): number | null {
    const channel = currentChannel(range);
    if (!channel || isColorChannel(channel)) return null;
    return Number(valueAt(range, channel, playheadIn(range).time));
  },
  write(range: KeyedRange, number: number | undefined): void {
    const channel = currentChannel(range);
    if (!channel) return;
    // The slider's ends may be stretched by its state, so what is written is clamped to the limits
    // of the channel itself.
    const [min, max] = animationChannels[channel];
    writeKey(range, channel, heldMoment(range), clamp(number!, min, max));
  },
};

const valueSlider: NumberField<KeyedRange> = {
  ...value,
  id: 'keyValueSlider',
  digits: 6,
  state(range) {
    const channel = currentChannel(range);
    const now = value.read(range);
    if (!channel || isColorChannel(channel) || now === null) return {};
    const [low, high] = sliderLimits(channel);
    // The step follows the usual width, not the stretched one. Limits of 1 and 3 give a width of 2
    // and a step of 0.01; a current value of 5 moves the maximum to 5 and leaves the step at 0.01.
    const width = high - low;
    return {
      disabled: !playheadIn(range).isInside,
      // Also a value that a slider doesn't usually offer stays within reach.
      min: Math.min(low, now),
      max: Math.max(high, now),
      step: width > 50 ? 1 : width / 200,
    };
  },
};

/**
 * Accepts the full limits of the channel rather than the usual part that the slider offers.
 */
const valueNumber: NumberField<KeyedRange> = {
  ...value,
  id: 'keyValueNumber',
  digits: 4,
  live: false,
  refusesOutside: true,
  state(range) {
    // The limits of 'progress' only fill in where there is no current channel, so that the lookup
    // still finds a pair.
    const [min, max] = animationChannels[currentChannel(range) ?? 'progress'];
    return { disabled: !playheadIn(range).isInside, min, max };
  },
};
