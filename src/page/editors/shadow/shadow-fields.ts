/** The settings of the selected clip's shadow in the transform tab. */

import { DEFAULT_SHADOW, SHADOW_PRESETS } from '#core/effects/looks/shadow.ts';
import type { Shadow } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, isElement } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { bulkPeers, canHaveLooks } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import { active } from '../../session/session.ts';
import { shownClip } from '../transform/shown-clip.ts';
import { drawnShadow } from './shadow-geometry.ts';

/** Every edit stores the shadow as it is drawn then, in a record of its own. */
export function changeShadow(clip: Layer, change: Partial<Shadow>, light = lightAngle()): void {
  const drawn = drawnShadow(clip.shadow, light) ?? DEFAULT_SHADOW;
  clip.shadow = drawnShadow({ ...drawn, ...change }, light);
}

/** The direction of the selected clip's main light at the playhead. */
const lightAngle = () => shownClip()?.lightAngle;

/** `start` begins or ends editing on the stage. Returns what shows the selected clip's shadow in the fields. */
export function installShadowFields(start: (isOn: boolean) => void): () => void {
  const fields = bindFields<Layer>(editedClip, {
    checks: [
      {
        id: 'shadowOn',
        read: ({ shadow }) => shadow !== undefined,
        write(clip, isOn) {
          if (isOn) clip.shadow = { ...DEFAULT_SHADOW };
          else delete clip.shadow;
          start(isOn);
        },
      },
      {
        id: 'shadowFollowLight',
        read: ({ shadow }) => Boolean(shadow?.followLight),
        write: (clip, follows) => changeShadow(clip, { followLight: follows || undefined }),
      },
    ],
    texts: [
      {
        id: 'shadowColor',
        read: ({ shadow = DEFAULT_SHADOW }) => shadow.color,
        write: (clip, color) => changeShadow(clip, { color }),
      },
    ],
    numbers: [
      shadowField('shadowOpacity', 'opacity', { factor: 100 }),
      shadowField('shadowSize', 'size', { factor: 100 }),
      // The model says which of these are too large.
      shadowField('shadowBlur', 'blur', { limits: [0, Number.POSITIVE_INFINITY] }),
      shadowField('shadowDistance', 'distance', { limits: [0, Number.POSITIVE_INFINITY] }),
      shadowField('shadowAngle', 'angle', {
        state: ({ shadow }) => ({ disabled: Boolean(shadow?.followLight) && lightAngle() !== undefined }),
      }),
    ],
  });

  control('shadowQuick').addEventListener('click', ({ target }) => {
    const name = isElement(target) && target.closest<HTMLElement>('[data-preset]')?.dataset.preset;
    const clip = active();
    if (!name || !clip) return;
    const { angle, ...look } = SHADOW_PRESETS[name as keyof typeof SHADOW_PRESETS];
    const lookOf = ({ shadow }: Layer) => (shadow?.followLight ? look : { ...look, angle });
    changeShadow(clip, lookOf(clip));
    // All picked clips get the whole look, also what the selected one has of it already.
    for (const peer of bulkPeers().filter(canHaveLooks)) {
      peer.shadow = { ...(peer.shadow ?? clip.shadow!), ...lookOf(peer) };
    }
    recordEdit();
  });

  return () => {
    showControls({ shadowFields: { hidden: !active()?.shadow } });
    fields.sync();
  };
}

function shadowField(
  id: string,
  key: 'opacity' | 'blur' | 'distance' | 'size' | 'angle',
  more: Partial<NumberField<Layer>>,
): NumberField<Layer> {
  return {
    id,
    digits: 1,
    read: ({ shadow }) => (drawnShadow(shadow, lightAngle()) ?? DEFAULT_SHADOW)[key],
    write: (clip, value) => changeShadow(clip, { [key]: value }),
    ...more,
  };
}
