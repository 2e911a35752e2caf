/** The path of a move: straight or curved, and the points of the curve. */
import { addMoveAnchor, moveControls, removeMoveAnchor } from '#core/effects/motion/move-path.ts';
import type { Effect } from '#core/effects/types.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editedEffect } from '../../session/commands/subjects.ts';

/** Control points of a path with as many pieces as it may have, and with a single one. */
const [MOST, LEAST] = [95, 2];

/** Returns what shows the edited effect. */
export function installMovePath(): (effect: Effect | undefined) => void {
  const fields = bindFields(editedEffect, {
    texts: [
      {
        id: 'movePathType',
        live: false,
        read: ({ movePath }) => (movePath ? 'bezier' : 'linear'),
        write: (effect, type) =>
          patchEffect(effect, {
            movePath:
              type === 'bezier'
                ? { type, controls: moveControls(effect).map((point) => ({ ...point })) }
                : undefined,
          }),
      },
    ],
    checks: [
      {
        id: 'moveOrient',
        read: ({ moveOrient = false }) => moveOrient,
        write: (effect, turns) => patchEffect(effect, { moveOrient: turns || undefined }),
      },
    ],
  });
  for (const [button, change] of [
    ['moveAnchorAdd', addMoveAnchor],
    ['moveAnchorRemove', removeMoveAnchor],
  ] as const) {
    control(button).addEventListener('click', () => {
      const effect = editedEffect.record();
      if (effect?.preset === 'move' && change(effect)) recordEdit();
    });
  }
  return (effect) => {
    if (effect?.preset !== 'move') return;
    const count = effect.movePath?.controls.length ?? 0;
    showControls({
      movePathPoints: { hidden: !effect.movePath },
      moveAnchorAdd: { disabled: count >= MOST },
      moveAnchorRemove: { disabled: count <= LEAST },
    });
    fields.sync();
  };
}
