/** Puts the shape editor into the page. */
import { control } from '../../kit/elements.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { addEditor } from '../../session/editors.ts';
import { flushTextCommit } from '../../session/history/history.ts';
import { active } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { bindShapeAppearance } from '../appearance/shape-appearance.ts';
import { changeShape, editedShape, flushShapes, leadShape } from './edited-shape.ts';

export function installShapeEditor(): void {
  const appearance = bindShapeAppearance({
    subject: editedShape,
    record: leadShape,
    target: () => active()?.id ?? '',
    change: changeShape,
  });
  addEditor({
    name: 'shapeEditor',
    tab: { name: 'shape' },
    refresh: appearance.sync,
    flush: flushShapes,
  });
  control('shapeStyleAnimate').addEventListener('click', () => void animateStyle().catch(showError));
}

async function animateStyle(): Promise<void> {
  await flushTextCommit();
  addEffectToClip(active(), 'shapeStyle');
}
