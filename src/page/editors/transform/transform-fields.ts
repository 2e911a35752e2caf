/** The corners and the blend mode of the selected clip in the inspector. */

import { cornerPoints, isNoCorners, isValidQuad } from '#core/effects/warp/corner-pin.ts';
import { BLEND_MODES, blendLabels, normalizeBlend } from '#core/graphics/blend-mode.ts';
import { t } from '#core/language/i18n.ts';
import type { CornerKey, Corners } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls, showOptions } from '../../kit/control-states.ts';
import { control, qsa } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { bulkPeers } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import { active } from '../../session/session.ts';
import { setCorners } from './corner-handles.ts';

const NORMAL = 'normal';

/** Returns what shows the selected clip in the fields. */
export function installTransformFields(): () => void {
  const fields = bindFields<Layer>(editedClip, {
    numbers: qsa<HTMLInputElement>('.corner-fields [data-corner]').map(cornerField),
    texts: [
      {
        id: 'blendMode',
        read: ({ blend = NORMAL }) => blend,
        write(clip, mode) {
          clip.blend = normalizeBlend(mode);
          if (!clip.blend) delete clip.blend;
        },
      },
    ],
  });
  control('cornersReset').addEventListener('click', () => {
    for (const clip of pickedClips()) delete clip.corners;
    recordEdit();
  });

  return () => {
    const labels = blendLabels();
    showOptions(control('blendMode'), [
      { value: NORMAL, text: t('보통') },
      ...BLEND_MODES.map((mode) => ({ value: mode, text: labels[mode] })),
    ]);
    showControls({ cornersReset: { disabled: pickedClips().every(({ corners }) => isNoCorners(corners)) } });
    fields.sync();
  };
}

/** The selected clip, and those that its edits reach. */
const pickedClips = () => [active() ?? [], ...bulkPeers()].flat();

/** One axis of one corner: how far it lies from its place, in percent of the picture's side. */
function cornerField({ id, dataset }: HTMLInputElement): NumberField<Layer> {
  const [key, axis] = dataset.corner!.split('.') as [CornerKey, 'x' | 'y'];
  const index = axis === 'x' ? 0 : 1;
  return {
    id,
    factor: 100,
    digits: 1,
    live: false,
    empty: Number.NaN,
    refusal: () => t('꼭짓점 이동은 -150~150% 범위로 입력하세요.'),
    read: ({ corners }) => corners?.[key][index] ?? 0,
    write(clip, value) {
      const { tl = [0, 0], tr = [0, 0], br = [0, 0], bl = [0, 0] } = clip.corners ?? {};
      const corners: Corners = { tl: [...tl], tr: [...tr], br: [...br], bl: [...bl] };
      corners[key][index] = value!;
      // The clip need not be on the canvas just now.
      if (!isValidQuad(cornerPoints({ x: 0, y: 0, ...clip.dimensions }, corners))) {
        throw new Error(t('꼭짓점이 꼬이거나 겹쳐 적용할 수 없습니다.'));
      }
      setCorners(clip, corners);
    },
  };
}
