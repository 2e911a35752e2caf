/** The path of a move: straight or curved, and the points of the curve. */
import { addMoveAnchor, moveControls, moveEnd, removeMoveAnchor } from '#core/effects/motion/move-path.ts';
import type { Effect, Point } from '#core/records/effects.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { session } from '../../session/session.ts';
import { moveGeometry } from '../guides/move-geometry.ts';

/** Control points of a path with as many pieces as it may have, and with a single one. */
const [MOST, LEAST] = [95, 2];

/** The curve that a straight move begins with. It bends to the side on which its points are on the canvas. */
function firstArc(effect: Effect): Point[] {
  const controls = moveControls(effect).map((point) => ({ ...point }));
  const geometry = moveGeometry();
  if (!geometry) return controls;
  const { stage, points } = geometry;
  const { width, height } = session.state;
  const isSeen = (control: Point) => {
    const { x, y } = stage.toCanvas({ x: points[0]!.x + control.x, y: points[0]!.y + control.y });
    return x >= 0 && x <= width && y >= 0 && y <= height;
  };
  const end = moveEnd(effect);
  const others = controls.map(({ x, y }, index) => {
    const share = (2 * (index + 1)) / 3;
    return { x: end.x * share - x, y: end.y * share - y };
  });
  return !controls.every(isSeen) && others.every(isSeen) ? others : controls;
}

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
            movePath: type === 'bezier' ? { type, controls: firstArc(effect) } : undefined,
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
