/** Puts the panel on the left into the page. */
import { presets } from '#core/effects/effects.ts';
import { LIGHT_LOOKS } from '#core/effects/light.ts';
import { onLocaleChange } from '#core/language/i18n.ts';
import { addEffectToClip } from '../inspector/add-effect.ts';
import { presetNotes } from '../inspector/effect-details.ts';
import { control } from '../kit/elements.ts';
import { active, playheadTime } from '../session/session.ts';
import { status } from '../session/status.ts';
import { installAssetTabs } from './asset-tabs.ts';
import { installEffectLibrary } from './effect-library.ts';

export function installLibrary(): void {
  installAssetTabs();
  const effects = installEffectLibrary({
    root: control('effectLibrary'),
    presets,
    notes: presetNotes,
    lights: LIGHT_LOOKS,
    active,
    status,
    add: (clip, preset, initial) => addEffectToClip(clip, preset, playheadTime(), initial),
  });
  onLocaleChange(effects.render);
}
