/** Puts the shape editor into the page. */
import { control } from '../../kit/elements.ts';
import { bindFields } from '../../kit/fields.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { addEditor } from '../../session/editors.ts';
import { flushTextCommit } from '../../session/history/history.ts';
import { active } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { bindShapeAppearance } from '../appearance/shape-appearance.ts';
import { colorFields } from './color-fields.ts';
import { changeShape, editedShape, flushShapes, leadShape, onShapeChange } from './edited-shape.ts';

export function installShapeEditor(): void {
  const colors = bindFields(editedShape, colorFields);
  const appearance = bindShapeAppearance({
    subject: editedShape,
    record: leadShape,
    target: () => active()?.id ?? '',
    change: changeShape,
  });
  const refresh = () => {
    colors.sync();
    appearance.sync();
  };
  onShapeChange(refresh);
  addEditor({
    name: 'shapeEditor',
    tab: { name: 'shape' },
    refresh,
    flush: flushShapes,
  });
  control('shapeStyleAnimate').addEventListener('click', () => void animateStyle().catch(showError));
}

async function animateStyle(): Promise<void> {
  await flushTextCommit();
  addEffectToClip(active(), 'shapeStyle');
}
