/** Puts the stage into the page. */

import { allEnded } from '#core/base/all-ended.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import type { Project } from '#core/records/project.ts';
import { prepareCanvasImages } from '../draw/canvas-images.ts';
import { loadTextFonts, registerFonts } from '../draw/fonts.ts';
import { mediaUrl } from '../media/media-url.ts';
import { panels } from '../session/panels.ts';
import { drawStage, playOn } from './draw.ts';
import { flushPreview, scheduleDraw, schedulePreview } from './draw-requests.ts';
import { refreshStageBox } from './geometry.ts';
import { installDoubleClick } from './gestures/double-click.ts';
import { installPointer } from './gestures/pointer.ts';
import { installOverlays } from './overlays.ts';
import { passTime } from './playback/picture-delay.ts';
import { installTransport } from './playback/transport.ts';
import { installPresentation } from './presentation.ts';
import { forgetPast, installPreview, stagePreview } from './preview.ts';
import { installToolbar } from './toolbar.ts';
import { followPitches, rebuildViews } from './views.ts';

/**
 * Runs through without waiting for anything. The stage's box is measured and the preview installed
 * before the panel entry is set, and the controls and gestures come after it. Pictures and fonts
 * are not loaded here, only when prepareGraphics is called.
 */
export function installStage(): void {
  refreshStageBox();
  installPreview();
  panels.stage = {
    draw: drawStage,
    playOn,
    passTime,
    rebuildViews,
    followPitches,
    scheduleDraw,
    schedulePreview,
    flushPreview,
    prepareGraphics,
    forgetPast,
    // A getter, so each read asks for the preview as it is then. A plain value would keep the
    // answer from the time of installing.
    get hasGpu() {
      return stagePreview() !== null;
    },
  };
  installTransport();
  installOverlays();
  installToolbar();
  installPresentation();
  installPointer();
  installDoubleClick();
}

/**
 * Pictures and fonts are prepared side by side, but a text's fonts are loaded only once the
 * project's own are registered. If registering fails, that loading never starts. Clips without
 * text add nothing to the list.
 */
async function prepareGraphics({ layers, fonts }: Project): Promise<void> {
  const pictures = layers.flatMap((clip) => graphicSources(clip));
  const texts = layers.flatMap(({ text }) => text ?? []);
  await allEnded([
    prepareCanvasImages(pictures, mediaUrl),
    registerFonts(fonts).then(() => loadTextFonts(texts)),
  ]);
}
