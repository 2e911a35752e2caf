/** The dialog that gives the project another picture size or frame rate. */
import { reframeProject } from '#core/edits/resize-canvas.ts';
import { control } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { recordEdit } from '../session/commands/commands.ts';
import { commitNow } from '../session/history/history.ts';
import { syncControls } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { showRefusal } from '../session/status.ts';
import { rememberClipTimes } from '../session/track-upkeep.ts';

/** The fields of a size that is typed and not yet applied. What others change meanwhile shows in none of them. */
const typed = new Set<string>();

export const isSizeTyped = (id: string): boolean => typed.has(id);

export function installCanvasSettings(): void {
  const dialog = control<HTMLDialogElement>('canvasDialog');
  control('canvasSettings').addEventListener('click', () => {
    // A size that was typed and not applied is over.
    typed.clear();
    syncControls();
    showDialog(dialog);
  });
  control('closeCanvasSettings').addEventListener('click', () => dialog.close());

  const preset = control<HTMLSelectElement>('canvasPreset');
  preset.addEventListener('change', () => {
    if (preset.value === 'custom') return;
    typed.clear();
    const [width, height] = preset.value.split('x').map(Number);
    updateCanvas(width!, height!, session.state.fps);
  });
  for (const id of ['canvasWidth', 'canvasHeight']) {
    const field = control<HTMLInputElement>(id);
    field.addEventListener('input', () => {
      typed.add(id);
      preset.value = 'custom';
    });
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      applyCanvas();
    });
  }
  control('applyCanvas').addEventListener('click', applyCanvas);

  // A list in the browser; the desktop puts a number field in its place.
  dialog.addEventListener('change', ({ target }) => {
    const { width, height, fps } = session.state;
    const rate = control<HTMLSelectElement | HTMLInputElement>('fps');
    if (target === rate && Number(rate.value) !== fps) updateCanvas(width, height, Number(rate.value));
  });
  dialog.addEventListener('keydown', (event) => {
    const rate = control('fps');
    if (event.key !== 'Enter' || event.target !== rate) return;
    event.preventDefault();
    rate.blur();
  });
}

function applyCanvas(): void {
  const [width, height] = ['canvasWidth', 'canvasHeight'].map((id) =>
    Number(control<HTMLInputElement>(id).value),
  );
  typed.clear();
  updateCanvas(width!, height!, session.state.fps);
}

/** One undo step. Values out of range change nothing, and the fields show the document's again. */
export function updateCanvas(width: number, height: number, fps: number): void {
  // Texts get new records here, by which the history knows whose pictures are still to be drawn.
  commitNow();
  try {
    const { project, frame } = reframeProject(session.state, { width, height, fps }, session.frame);
    session.state = project;
    rememberClipTimes();
    session.frame = frame;
  } catch (error) {
    showRefusal(error);
    syncControls();
    // The refresh leaves a field alone that is being typed in.
    control<HTMLInputElement>('canvasWidth').value = String(session.state.width);
    control<HTMLInputElement>('canvasHeight').value = String(session.state.height);
    return;
  }
  // Time that has passed at the old rate must not become frames of the new one.
  session.last = performance.now();
  session.guides = [];
  recordEdit();
}
