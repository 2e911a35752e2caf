/** The start and the end of a shape's or a text's look: its colours, its opacities, and the gradient that keys can move. */
import { endFields } from '#core/effects/motion/animation.ts';
import { gradientChannels } from '#core/effects/motion/extended-motion.ts';
import { t } from '#core/language/i18n.ts';
import type { ColorChannel } from '#core/records/effects.ts';
import type { Fill } from '#core/records/graphics.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { showControls, showOptions } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type CheckField, type TextField } from '../../kit/fields.ts';
import { session } from '../../session/session.ts';
import { channelsOf, hasColors, hasGradientKeys, isLook } from './channels.ts';
import { editedRange, pickedRanges } from './edited-range.ts';
import { endField } from './end-field.ts';
import { type KeyedRange, ownLook, simpleEnds } from './keyed-range.ts';
import { isKeyed, removeKeys, startKeys } from './keys.ts';

/** Returns what shows the edited range. */
export function installLookSettings(): (range: KeyedRange | null) => void {
  // Opacities are stored as fractions and shown in percent: 0.255 reads as 25.5.
  const percent = { factor: 100, digits: 2 };
  const fill = colorFields('shapeFillColor', 'shapeFillChange');
  const stroke = colorFields('shapeStrokeColor', 'shapeStrokeChange');
  const fields = bindFields(editedRange, {
    numbers: [
      ...(['shapeFillOpacity', 'shapeStrokeOpacity'] as const).flatMap((channel) => [
        endField(channel, 'from', { ...percent, slider: `${channel}FromRange` }),
        endField(channel, 'to', { ...percent, slider: `${channel}ToRange` }),
      ]),
      endField('shapeDashOffset', 'from'),
      endField('shapeDashOffset', 'to'),
    ],
    texts: [...fill.ends, ...stroke.ends, gradientTarget],
    checks: [
      fill.change,
      stroke.change,
      {
        id: 'shapeHold',
        // A missing setting counts as holding. Just the exception is stored: false when switched
        // off, and nothing when switched on again.
        read: ({ effect }) => effect.shapeHold !== false,
        write: ({ effect }, holds) => patchEffect(effect, { shapeHold: holds ? undefined : false }),
      },
      gradientKeys,
    ],
  });

  return (range) => {
    const isShown = range !== null && isLook(range.effect);
    showControls({ shapeStyleOptions: { hidden: !isShown } });
    // Leaves before the sync, because the fields belong to a look and this range has none.
    if (!isShown) return;
    const { effect, clip } = range;
    const colored = hasColors(effect, clip);
    // One channel answers for all: isKeyed looks at the linked channels, which for a look are all
    // that it offers. Once any has keys, the start and end rows give way; the gradient rows stay,
    // as they hold the switch that removes its keys.
    const keyed = isKeyed(range, 'shapeFillOpacity');
    const hasDashes = channelsOf(effect, clip).includes('shapeDashOffset');
    showControls({
      lookHint: { hidden: !colored || keyed },
      fillColorRow: { hidden: !colored || keyed },
      strokeColorRow: { hidden: !colored || keyed },
      opacityRows: { hidden: keyed },
      strokeOpacityRows: { hidden: !colored || keyed },
      dashRows: { hidden: !hasDashes || keyed },
      gradientRows: { hidden: !colored },
      shapeFillOpacityFromLabel: { text: colored ? t('채우기 시작 투명도(%)') : t('시작 투명도(%)') },
      shapeFillOpacityToLabel: { text: colored ? t('채우기 끝 투명도(%)') : t('끝 투명도(%)') },
      shapeFillEnds: { hidden: effect.shapeFillFrom === undefined },
      shapeStrokeEnds: { hidden: effect.shapeStrokeFrom === undefined },
    });
    // The options come before the sync, since a select can take on a value just when it has an
    // option for it.
    if (colored) showOptions(control('gradientKeyframeTarget'), gradientTargets(range));
    fields.sync();
  };
}

/** The switch of a colour change and its two colours. Without them the clip keeps its colour. */
function colorFields(
  channel: ColorChannel,
  id: string,
): { change: CheckField<KeyedRange>; ends: TextField<KeyedRange>[] } {
  const [from, to] = endFields[channel];
  return {
    change: {
      id,
      // The start colour alone tells whether the change is on, so both ends are set and cleared
      // together.
      read: ({ effect }) => effect[from] !== undefined,
      write(range, changes) {
        const { effect } = range;
        // Cleared in both cases. When switching on, simpleEnds must not find earlier ends on the
        // effect, as its answer is stored as the new start and end.
        patchEffect(effect, { [from]: undefined, [to]: undefined });
        // Keys would go on driving the colour without the two ends, so they go as well.
        if (!changes) removeKeys(effect, [channel]);
        else {
          const own = simpleEnds(range, channel).from;
          // Both ends begin alike, so the colour stays constant until one of them is edited.
          patchEffect(effect, { [from]: own, [to]: own });
        }
      },
    },
    ends: ([from, to] as const).map((field) => ({
      id: field,
      // The ends of a channel may be numbers or strings; a text field needs a string.
      read: (range) => String(simpleEnds(range, channel)[field === from ? 'from' : 'to']),
      write: ({ effect }, color) => patchEffect(effect, { [field]: color }),
    })),
  };
}

const GRADIENTS: ReadonlySet<Fill['type']> = new Set(['linear', 'radial', 'angular']);
/** Begins the choice of a fill that has no id yet; its place follows. */
const UNNAMED = 'new:';

function gradientTargets(range: KeyedRange): { value: string; text: string }[] {
  const { gradientFillId } = range.effect;
  // The index counts all fills, also those that are no gradients. With a plain fill first and a
  // linear one without an id second, the option has the value "new:1" and the number 2 in its
  // text. nameFill relies on that index to find the fill again.
  const targets = (ownLook(range).paint?.fills ?? []).flatMap(({ id, type }, index) =>
    GRADIENTS.has(type)
      ? { value: id ?? `${UNNAMED}${index}`, text: `${t('추가 채우기')} ${index + 1}` }
      : [],
  );
  targets.unshift({ value: '', text: t('기본 채우기') });
  // An effect may still point at a fill that is no longer among the targets. An entry for it keeps
  // the choice showing what is stored, where the select would otherwise have no matching option.
  if (gradientFillId !== undefined && !targets.some(({ value }) => value === gradientFillId)) {
    targets.push({ value: gradientFillId, text: t('삭제된 채우기') });
  }
  return targets;
}

const gradientTarget: TextField<KeyedRange> = {
  id: 'gradientKeyframeTarget',
  live: false,
  read: ({ effect }) => effect.gradientFillId ?? '',
  write(range, choice) {
    // A fill gets its id at the moment it is chosen, not when the list is shown: "new:2" leads to
    // nameFill with index 2. Other choices are taken as they are.
    const id = choice.startsWith(UNNAMED) ? nameFill(range, Number(choice.slice(UNNAMED.length))) : choice;
    // An undefined id means that the fill was gone, and the effect keeps its former target.
    if (id !== undefined) patchEffect(range.effect, { gradientFillId: id || undefined });
  },
};

/** Gives a fill of the clip an id, by which effects find it. Nothing when the fill is gone. */
function nameFill(range: KeyedRange, index: number): string | undefined {
  const { paint } = ownLook(range);
  const fill = paint?.fills[index];
  if (!paint || !fill) return undefined;
  const bytes = crypto.getRandomValues(new Uint8Array(12));
  // An id that the fill already has is kept, as effects may refer to it. A new one has 24
  // hexadecimal digits; the padding writes a byte of 10 as "0a", so the length is fixed.
  const id = fill.id ?? `fill-${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
  // The history may share the list.
  paint.fills = paint.fills.with(index, { ...fill, id });
  return id;
}

const gradientKeys: CheckField<KeyedRange> = {
  id: 'gradientKeyframes',
  read: ({ effect }) => hasGradientKeys(effect),
  write(edited, moves) {
    // Goes through all picked ranges, and each is judged by its own keys and points, so one switch
    // can change some and pass over others.
    for (const range of pickedRanges(edited)) {
      const { effect } = range;
      if (!moves) removeKeys(effect, gradientChannels);
      else if (!hasGradientKeys(effect) && hasOwnPoints(range)) {
        // All gradient channels get their keys in one go. startKeys leaves alone a channel that
        // has some.
        for (const channel of gradientChannels) startKeys(range, channel);
        // Keys have moments of their own, which a repeat would shift.
        patchEffect(effect, { repeat: undefined });
      }
    }
    session.bulkEdit = null;
  },
  // With keys present the switch stays usable even if the end points are gone, so that the keys
  // can still be removed.
  state: (range) => ({ disabled: !hasGradientKeys(range.effect) && !hasOwnPoints(range) }),
};

/** Whether the gradient has end points of its own, which keys could move. */
function hasOwnPoints(range: KeyedRange): boolean {
  const { paint } = ownLook(range);
  const { gradientFillId } = range.effect;
  // Without a chosen fill the clip's own paint counts, and it needs a second colour besides the
  // two points. A chosen fill needs just its points, and one that is no longer in the list gives
  // false.
  if (gradientFillId === undefined) return Boolean(paint?.colorTo && paint.gradientFrom && paint.gradientTo);
  const fill = paint?.fills.find(({ id }) => id === gradientFillId);
  return Boolean(fill?.from && fill.to);
}
