/** Work put off to the next animation frame, done once however often it was asked for. */
import { editors } from '../session/editors.ts';
import { panels } from '../session/panels.ts';
import { draw } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { positionRetainedPreview, renderPreview, stagePreview } from './preview.ts';

/** A request made while the work runs counts for the next frame. `flush` does now what was asked for. */
function oncePerFrame(run: () => void): { (): void; flush(): void } {
  let pending: number | null = null;
  function flush(): void {
    if (pending === null) return;
    cancelAnimationFrame(pending);
    pending = null;
    run();
  }
  function request(): void {
    pending ??= requestAnimationFrame(flush);
  }
  return Object.assign(request, { flush });
}

export const scheduleDraw = oncePerFrame(draw);

/** A seek that ends after the playhead has gone on needs another look at where the film should be. */
export const resyncAfterSeek = oncePerFrame(() => {
  if (!session.playing) draw();
});

const queuePreview = oncePerFrame(() => {
  renderPreview();
  for (const editor of editors()) editor.previewDrawn?.();
});

export const flushPreview = queuePreview.flush;

export function schedulePreview(): void {
  if (!stagePreview()) return;
  if (panels.window?.resizing) positionRetainedPreview();
  else queuePreview();
}
