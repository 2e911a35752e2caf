/** The panels of colour corrections with their LUTs, of chroma keys and of sound effects. */

import { normalizeProject } from '#core/document/project.ts';
import { KEY_DEFAULTS } from '#core/effects/looks/chroma-key.ts';
import { lutEntry, parseCube } from '#core/effects/looks/lut.ts';
import { t } from '#core/language/i18n.ts';
import type { FxType } from '#core/sound/audio-fx.ts';
import { showControls, showOptions } from '../../kit/control-states.ts';
import { control, windowOf } from '../../kit/elements.ts';
import { bindFields } from '../../kit/fields.ts';
import { recordLateEffect } from '../../session/commands/commands.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { snapshot } from '../../session/history/snapshot.ts';
import { findSegment, selectedRangeKey } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';
import { patchEffect } from '../timing/range-motion.ts';
import { colorFields, keyFields, soundEffect } from './adjustment-fields.ts';
import { createAdjustmentSliders } from './adjustment-sliders.ts';
import { addEffectPanel } from './effect-panels.ts';

export function installAdjustmentPanels(): void {
  installColor();
  installKey();
  // One holder serves all kinds of sound effect; the preset decides which fields fill it.
  const sliders = createAdjustmentSliders(
    'soundFxFields',
    ({ preset }) => soundEffect(preset as FxType).fields,
  );
  addEffectPanel('sound', {
    element: 'soundFxOptions',
    // The preset is passed as the name, so going from one kind to another rebuilds the rows, while
    // a second effect of the same kind reuses them.
    sync(effect) {
      showControls({ soundFxHint: { text: soundEffect(effect.preset as FxType).note } });
      sliders.sync(effect, effect.preset);
    },
  });
}

function installColor(): void {
  // Without a colour table there is nothing whose strength could be set.
  const sliders = createAdjustmentSliders('colorFields', ({ lut }) =>
    colorFields().filter(({ key }) => lut !== undefined || key !== 'lutMix'),
  );
  // Looks the id up in the project's list. An id that is not there gives undefined, and the menu
  // then falls back to its empty entry.
  const known = (wanted: string | undefined) => session.state.luts?.find(({ id }) => id === wanted)?.id;
  const lut = bindFields(editedEffect, {
    texts: [
      {
        id: 'colorLut',
        read: (effect) => known(effect.lut) ?? '',
        // The menu's empty value is stored as undefined, which is how an effect without a table
        // looks.
        write: (effect, id) => patchEffect(effect, { lut: id || undefined }),
      },
    ],
  });
  addEffectPanel('color', {
    element: 'colorOptions',
    sync(effect) {
      // The name only tells whether there is a table: gaining or losing one rebuilds the rows with
      // or without the strength slider, but swapping tables does not.
      sliders.sync(effect, effect.lut && 'lut');
      const luts = (session.state.luts ?? []).map(({ id, name }) => ({ value: id, text: name }));
      // The options must be in place before the binding's sync, because a select cannot take a
      // value it has no option for.
      showOptions(control('colorLut'), [{ value: '', text: t('LUT 없음') }, ...luts]);
      lut.sync();
    },
  });
  const file = control<HTMLInputElement>('colorLutFile');
  control('colorLutImport').addEventListener('click', () => file.click());
  file.addEventListener('change', () => {
    // Must be read before the value is cleared, which also empties the input's file list.
    const chosen = file.files?.[0];
    // Choosing the same file again must count as a new choice.
    file.value = '';
    // The range is fixed at the moment of choosing, so the table goes to that effect even if the
    // selection changes while the file is read.
    const range = selectedRangeKey();
    if (chosen && range) void importLut(chosen, range).catch(showError);
  });
}

/**
 * 64 MiB, compared with the file's size before any of it is read.
 */
const MAX_FILE = 64 * 1024 * 1024;

/** Adds a `.cube` table to the project, once, and uses it for the effect. Throws with nothing changed. */
export async function importLut(file: File, range: string): Promise<void> {
  if (file.size > MAX_FILE) throw new Error(t('LUT 파일이 너무 큽니다.'));
  const table = await workOut(() => file.text());
  // The second argument is the file's name without its ending: "look.cube" gives "look".
  const entry = lutEntry(parseCube(table), file.name.replace(/\.[a-z0-9]{2,5}$/i, ''));
  // The document may have changed while the file was read.
  const effect = findSegment(range)?.seg.effect;
  // The range was removed in the meantime, so the table is not added either.
  if (!effect) return;
  const { luts = [] } = session.state;
  // Tables are matched by id, not by name; a known one is used again and the list stays as it is.
  const known = luts.some(({ id }) => id === entry.id);
  const next = known ? luts : [...luts, entry];
  // Called only for the error it throws when the project would not be valid, such as with too many
  // tables. It has to run before the two assignments below, or a refused table would stay in the
  // project.
  normalizeProject({ ...snapshot(), luts: next });
  session.state.luts = next;
  effect.lut = entry.id;
  if (recordLateEffect()) status(t('LUT를 가져왔습니다.'));
}

/**
 * Describes just the part of the browser's eye dropper that is used here, which returns the colour
 * as a hex string.
 */
interface EyeDropper {
  open(): Promise<{ sRGBHex: string }>;
}

function installKey(): void {
  const sliders = createAdjustmentSliders('keyFields', keyFields);
  const color = bindFields(editedEffect, {
    texts: [
      {
        id: 'keyColor',
        read: ({ keyColor = KEY_DEFAULTS.keyColor }) => keyColor,
        write: (effect, keyColor) => patchEffect(effect, { keyColor }),
      },
    ],
  });
  addEffectPanel('key', {
    element: 'keyOptions',
    sync(effect) {
      sliders.sync(effect);
      color.sync();
    },
  });

  const pick = control('keyPick');
  // Not every browser has an eye dropper; the colour field remains usable without it.
  pick.hidden = !('EyeDropper' in window);
  pick.addEventListener('click', async () => {
    const { EyeDropper } = windowOf(pick) as unknown as { EyeDropper: new () => EyeDropper };
    try {
      // Rejects when the person cancels, which leads to the empty catch below.
      const { sRGBHex } = await new EyeDropper().open();
      // Asked for only after the wait, as the selection can change while a colour is picked; with
      // no effect to edit, the colour is dropped.
      const effect = editedEffect.record();
      if (!effect) return;
      effect.keyColor = sRGBHex.toLowerCase();
      recordLateEffect();
    } catch {
      // The person chose no colour.
    }
  });
}
