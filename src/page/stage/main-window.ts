/** Keeps the stage in the shape that the main window gives it. */

import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { control, isDetached } from '../kit/elements.ts';
import { observeWindowResize } from '../kit/windows/window-resize.ts';
import { panels } from '../session/panels.ts';
import { draw, renderTimeline, syncControls } from '../session/refresh.ts';
import { refreshStageBox } from './geometry.ts';
import { abandonPoses } from './preview.ts';
import { fitCanvas } from './view.ts';

export function installMainWindow(): void {
  const resize = observeWindowResize(window, {
    onStart() {
      panels.timeline?.settleZoom();
      abandonPoses();
    },
    onFrame() {
      const began = performance.now();
      fitStage();
      if (!isDetached('timeline')) panels.timeline?.layOut();
      operationPerformance.record('resizeLayout', performance.now() - began);
    },
    onEnd() {
      fitStage();
      if (!isDetached('timeline')) panels.timeline?.refreshMedia();
      draw();
    },
  });
  panels.window = {
    get resizing() {
      return resize.active;
    },
    notifyResize: resize.notify,
    finishResize: resize.finish,
  };
  new ResizeObserver(resize.notify).observe(control('stage'));
}

function fitStage(): void {
  refreshStageBox();
  fitCanvas();
}

/** A panel went into a window of its own or came back: everything has another size now. */
export function fitToPanels(): void {
  fitStage();
  renderTimeline();
  syncControls();
  draw();
}
