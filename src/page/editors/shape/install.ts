/** Puts the shape editor into the page. */
import { control, qs } from '../../kit/elements.ts';
import { showInitialValues } from '../../kit/fields.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { addEditor } from '../../session/editors.ts';
import { flushTextCommit } from '../../session/history/history.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { bindShapeAppearance } from '../appearance/shape-appearance.ts';
import {
  changeShape,
  editedShape,
  flushShapes,
  leadShape,
  onShapeChange,
  shapeError,
} from './edited-shape.ts';
import { installFreehand } from './freehand.ts';
import { installGallery } from './gallery.ts';
import { bindShapePanel } from './shape-panel.ts';
import { exportSvg } from './svg-export.ts';
import { importSvg } from './svg-import.ts';

export function installShapeEditor(): void {
  const panel = bindShapePanel();
  const appearance = bindShapeAppearance({
    subject: editedShape,
    record: leadShape,
    target: () => active()?.id ?? '',
    change: changeShape,
    error: shapeError,
  });
  // Serves both ways in: a change of the shape, by `onShapeChange`, and a refresh of the page.
  const show = () => {
    panel.sync();
    appearance.sync();
  };
  onShapeChange(show);
  // Undefined also stands for no selected clip, so a first refresh without one clears nothing.
  let shown: string | undefined;
  addEditor({
    tab: { name: 'shape' },
    // The reset comes before `show`, which then fills the fields from the new clip. While the same
    // clip stays selected, its error message and initial values are left alone.
    refresh() {
      const id = active()?.id;
      if (id !== shown) {
        // What was wrong with one shape says nothing of the next, nor does the gradient that it had.
        shapeError.clear();
        showInitialValues(qs('[data-panel="shape"]')!);
      }
      shown = id;
      show();
    },
    flush: flushShapes,
    ...installFreehand(),
  });
  installGallery();
  installFiles();
  control('shapeStyleAnimate').addEventListener('click', () => void animateStyle().catch(showError));
}

function installFiles(): void {
  const field = control<HTMLInputElement>('shapeSvgFile');
  control('shapeSvgImport').addEventListener('click', () => field.click());
  field.addEventListener('change', () => {
    // Taken before the field is emptied, since that empties its list of files as well.
    const file = field.files?.[0];
    // So that the same file can be chosen again.
    field.value = '';
    if (file) void importSvg(file).catch(shapeError.show);
  });
  control('shapeSvgExport').addEventListener('click', () => void exportSvg().catch(shapeError.show));
}

/**
 * The id is noted before the wait, so the effect goes to the clip that was selected at the click,
 * even if the selection moves meanwhile. The clip itself is looked up afterwards, so that an
 * object from before the wait isn't used.
 */
async function animateStyle(): Promise<void> {
  const id = active()?.id;
  await flushTextCommit();
  addEffectToClip(clipById(id), 'shapeStyle');
}
