/** The relief of texts and shapes: a bevel or embossing, and up to four shadows inside their edge. */

import { onLocaleChange, t } from '#core/language/i18n.ts';
import type { BlendMode, InnerShadow, Surface } from '#core/records/graphics.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import {
  bindFields,
  commitDraft,
  type Fields,
  fieldsOf,
  type NumberField,
  type Subject,
} from '../../kit/fields.ts';
import { blendChoices } from './fill-rows.ts';

const { number } = fieldsOf<Surface>();

const USUAL_BEVEL = 3;
const MOST_SHADOWS = 4;
const NEW_SHADOW: Readonly<InnerShadow> = { color: '#000000', blur: 4, offsetX: 3, offsetY: 3, opacity: 0.5 };

function shadowsOf({ innerShadow }: Surface): InnerShadow[] {
  // `flat` makes a new array for a single shadow and for a list alike, so callers may splice it
  // without touching the surface. The shadows in it are still the stored objects.
  return innerShadow ? [innerShadow].flat() : [];
}

/** One shadow is stored as itself, none as null. */
function writeShadows(surface: Surface, shadows: InnerShadow[]): void {
  // The counterpart of `shadowsOf`: [a] is stored as a, [a, b] as the array, and [] as null.
  surface.innerShadow = shadows.length > 1 ? shadows : (shadows[0] ?? null);
}

/** `prefix` begins the ids of the panel's controls: "text" or "shape". */
export function bindSurfaceFields(subject: Subject<Surface>, prefix: string): Fields {
  const find = <E extends HTMLElement>(id: string) => control<E>(`${prefix}InnerShadow${id}`);
  const index = find<HTMLSelectElement>('Index');
  // The place of the shadow that the fields read and write. It belongs to the panel, not to the
  // record, so `sync` has to fit it to whatever list the record has.
  let selected = 0;

  const shadowAt = (surface: Surface) => shadowsOf(surface)[selected];
  function patchShadow(surface: Surface, patch: Partial<InnerShadow>): void {
    const shadows = shadowsOf(surface);
    // Without a shadow at this place the patch is laid over the usual one, so an edit creates it.
    // An undefined value in the patch covers the stored one and is then left out below, which is
    // how a blend mode goes back to normal. A spread of 0 goes the same way.
    const { spread, blendMode, visible, ...shadow } = { ...(shadows[selected] ?? NEW_SHADOW), ...patch };
    // What is as usual isn't stored.
    shadows[selected] = {
      ...shadow,
      ...(blendMode && { blendMode }),
      ...(spread && { spread }),
      ...(visible === false && { visible }),
    };
    writeShadows(surface, shadows);
  }

  const shadowNumber = (
    id: string,
    key: 'blur' | 'spread' | 'opacity' | 'offsetX' | 'offsetY',
  ): NumberField<Surface> => ({
    id: `InnerShadow${id}`,
    refusesOutside: true,
    // The last fallback is for `spread`, which a shadow may lack and the usual one doesn't have.
    read: (surface) => (shadowAt(surface) ?? NEW_SHADOW)[key] ?? 0,
    write: (surface, value) => patchShadow(surface, { [key]: value }),
  });

  const fields = bindFields<Surface>(
    subject,
    {
      numbers: [
        number('BevelSize', 'bevelSize', { refusesOutside: true }),
        number('BevelStrength', 'bevelStrength', { refusesOutside: true }),
        number('BevelAngle', 'bevelAngle', { refusesOutside: true }),
        shadowNumber('Blur', 'blur'),
        shadowNumber('Spread', 'spread'),
        shadowNumber('Opacity', 'opacity'),
        shadowNumber('X', 'offsetX'),
        shadowNumber('Y', 'offsetY'),
      ],
      texts: [
        {
          id: 'BevelMode',
          // A size of 0 means no relief, whatever mode is stored beside it.
          read: ({ bevelSize, bevelMode }) => (bevelSize ? bevelMode : 'none'),
          write(surface, mode) {
            const isOff = mode === 'none';
            surface.bevelMode = isOff ? 'bevel' : (mode as Surface['bevelMode']);
            // A size that is already there survives a change of mode, such as 8. After 'none' has
            // set it to 0, the next mode starts at 3, not at the earlier size.
            surface.bevelSize = isOff ? 0 : surface.bevelSize || USUAL_BEVEL;
          },
        },
        {
          id: 'InnerShadowColor',
          read: (surface) => (shadowAt(surface) ?? NEW_SHADOW).color,
          write: (surface, color) => patchShadow(surface, { color }),
        },
        {
          id: 'InnerShadowBlend',
          read: (surface) => shadowAt(surface)?.blendMode ?? 'normal',
          write(surface, mode) {
            patchShadow(surface, { blendMode: mode === 'normal' ? undefined : (mode as BlendMode) });
          },
        },
      ],
      checks: [
        {
          id: 'InnerShadow',
          read: (surface) => shadowsOf(surface).length > 0,
          // Switching off removes the whole list, not just the selected shadow; switching on
          // starts with a single new one.
          write: (surface, isOn) => writeShadows(surface, isOn ? [{ ...NEW_SHADOW }] : []),
        },
        {
          id: 'InnerShadowVisible',
          // Only an explicit false hides a shadow. A missing value means visible, so showing it
          // again stores undefined, which `patchShadow` leaves out.
          read: (surface) => shadowAt(surface)?.visible !== false,
          write: (surface, visible) => patchShadow(surface, { visible: visible ? undefined : false }),
        },
      ],
    },
    prefix,
  );

  function sync(): void {
    const surface = subject.record();
    if (!surface) return;
    const { length } = shadowsOf(surface);
    // The record may have fewer shadows than when one was selected: with 2 left, 3 becomes 1. An
    // empty list gives -1, which is raised to 0. This comes before `fields.sync()`, whose reads
    // use the place.
    selected = Math.max(0, Math.min(selected, length - 1));
    // The labels depend on the count alone, as in "1 / 3", so the options are rebuilt only when it
    // changes. They must exist before the value is set below, since a select can't show a value
    // that it has no option for.
    if (index.options.length !== length) {
      index.replaceChildren(
        ...Array.from({ length }, (_, at) => new Option(`${at + 1} / ${length}`, String(at))),
      );
    }
    showControl(find('Fields'), { hidden: length === 0 });
    showControl(index, { value: selected });
    showControl(find('Add'), { disabled: length >= MOST_SHADOWS });
    showControl(find('Up'), { disabled: selected === 0 });
    showControl(find('Down'), { disabled: selected >= length - 1 });
    fields.sync();
  }

  /** Changes the list of shadows, and selects one of them. */
  function arrange(id: string, change: (shadows: InnerShadow[]) => number): void {
    // `change` edits the array in place and returns the place to select. After the commit, `sync`
    // reads the record afresh and corrects that place if it lies past the end.
    find(id).addEventListener('click', () => {
      const surface = subject.record();
      if (!surface) return;
      const shadows = shadowsOf(surface);
      selected = change(shadows);
      writeShadows(surface, shadows);
      commitDraft(subject, surface);
      sync();
    });
  }
  const move = (delta: number) => (shadows: InnerShadow[]) => {
    // The inner splice runs first, so the target counts in the shortened list: moving a in [a, b,
    // c] by 1 leaves [b, c] and then gives [b, a, c]. `sync` disables Up and Down at the ends; a
    // target of -1 would be counted from the end.
    shadows.splice(selected + delta, 0, ...shadows.splice(selected, 1));
    return selected + delta;
  };
  // `push` returns the new length, so one less is the place of the added shadow.
  arrange('Add', (shadows) => shadows.push({ ...NEW_SHADOW }) - 1);
  // The same place now holds the next shadow. If the last of three was removed, `sync` lowers 2 to
  // 1.
  arrange('Remove', (shadows) => {
    shadows.splice(selected, 1);
    return selected;
  });
  arrange('Up', move(-1));
  arrange('Down', move(1));
  // Choosing another shadow changes only what the fields show; nothing is written to the record.
  index.addEventListener('change', () => {
    selected = Number(index.value);
    sync();
  });

  function listBlends(): void {
    const blend = find<HTMLSelectElement>('Blend');
    const { value } = blend;
    blend.replaceChildren(...Array.from(blendChoices(t('일반')), ([mode, name]) => new Option(name, mode)));
    // Replacing the options loses the selection, so it is put back. On the first run there may be
    // none to restore.
    if (value) blend.value = value;
  }
  listBlends();
  onLocaleChange(listBlends);

  return { sync };
}
