/** What a range of the preset "sprite" plays, in the effect tab. */
import { SPRITE_MODES } from '#core/graphics/sprite.ts';
import { t } from '#core/language/i18n.ts';
import type { SpriteMode } from '#core/records/graphics.ts';
import { addEffectPanel } from '../../inspector/effect/effect-panels.ts';
import { showControls, showOptions } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields } from '../../kit/fields.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { clipById } from '../../session/selection-sets.ts';
import { actionLabel } from './sheet.ts';

/**
 * Used when the clip is gone, has no sprite, or its sprite names no rate. It shows up only as a
 * placeholder and is not written into the effect.
 */
const SHEET_FPS = 12;

export function installRangePanel(): void {
  const fields = bindFields(editedEffect, {
    texts: [
      {
        id: 'spriteEffectAction',
        write(effect, id) {
          // The option for all frames has an empty value. It removes the key, so "no action" has
          // one form in the record.
          if (id) effect.spriteAction = id;
          else delete effect.spriteAction;
        },
      },
      {
        id: 'spriteEffectMode',
        read: ({ spriteMode = 'loop' }) => spriteMode,
        write(effect, mode) {
          // A mode outside SPRITE_MODES leaves the effect as it was.
          if (SPRITE_MODES.includes(mode as SpriteMode)) effect.spriteMode = mode as SpriteMode;
        },
      },
    ],
    numbers: [
      {
        id: 'spriteEffectFps',
        // A rate may be a fraction, but not 0.
        limits: [Number.MIN_VALUE, 60],
        optional: true,
        live: false,
        refusal: () => t('초당 프레임은 1~60 사이로 입력하세요.'),
        read: ({ spriteFps }) => spriteFps,
        write(effect, fps) {
          // An emptied field ends here too: without spriteFps the rate of the sheet counts again,
          // which the placeholder shows.
          if (fps) effect.spriteFps = fps;
          else delete effect.spriteFps;
        },
      },
    ],
  });
  addEffectPanel('sprite', {
    element: 'spriteOptions',
    sync({ spriteAction = '' }, { clipId }) {
      const { actions = [], fps = SHEET_FPS } = clipById(clipId)?.sprite ?? {};
      showOptions(control<HTMLSelectElement>('spriteEffectAction'), [
        { value: '', text: t('모든 프레임') },
        ...actions.map((action) => ({ value: action.id, text: actionLabel(action) })),
      ]);
      // The options must be filled first, because a select takes only a value that one of its
      // options has. An action that was deleted from the sheet may still be named by the effect,
      // and then the choice falls back to all frames.
      showControls({
        spriteEffectAction: { value: actions.some(({ id }) => id === spriteAction) ? spriteAction : '' },
        spriteEffectFps: { placeholder: String(fps) },
      });
      fields.sync();
    },
  });
}
