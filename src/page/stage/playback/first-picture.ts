/** Waits for the first whole picture of the live document: a desktop window shows only then. */

import { mediaState } from '../../kit/diagnostics/runtime-diagnostics.ts';
import { imageLoaded } from '../../kit/loaded-image.ts';
import { framePainted, nextFrame } from '../../kit/next-frame.ts';
import { videoFrameError, waitVideo } from '../../media/video-lifecycle.ts';
import { panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { refreshStageBox } from '../geometry.ts';
import { renderPreview } from '../preview.ts';
import { fitCanvas } from '../view.ts';

const HAVE_CURRENT_DATA = 2;

function shownViews(): [id: string, view: StageView][] {
  return [...session.views].filter(([, { box }]) => box.style.display !== 'none');
}

const isVideo = (image: StageView['image']): image is HTMLVideoElement => 'videoWidth' in image;

export async function prepareDesktopPresentation(): Promise<void> {
  await session.graphicsReady;
  // During a resize no box is placed, and so no picture asked for.
  panels.window?.finishResize();
  draw();
  await Promise.all(shownViews().map(([id, { image }]) => mediaShown(id, image)));
  panels.window?.finishResize();
  refreshStageBox();
  fitCanvas();
  renderPreview();
  await nextFrame();
}

/** The same wait for a page that is on screen anyway. A medium that fails ends it too. */
export async function firstPictureDrawn(): Promise<void> {
  await Promise.allSettled(shownViews().map(([id, { image }]) => mediaShown(id, image)));
  await framePainted();
}

async function mediaShown(id: string, image: StageView['image']): Promise<void> {
  if ('naturalWidth' in image) {
    // Nothing tells when the stage lets go of a picture, which is complete then.
    while (!image.complete) await nextFrame();
    return image.hasAttribute('src') ? imageLoaded(image) : undefined;
  }
  if (!isVideo(image)) return;
  // The person may move on meanwhile, and the stage lets go of the film.
  const released = new AbortController();
  const { signal } = released;
  image.addEventListener('emptied', () => image.getAttribute('src') || released.abort(), { signal });
  try {
    // A film that has just loaded is moved to its moment.
    while (image.error || image.seeking || image.readyState < HAVE_CURRENT_DATA) {
      await waitVideo(image, image.seeking && !image.error ? 'seeked' : 'loadeddata', { signal });
    }
  } catch (error) {
    if (signal.aborted) return;
    const clip = session.state.layers.find((layer) => layer.id === id) ?? { id, src: '' };
    const { media = mediaState(image) } = error as { media?: object };
    throw videoFrameError(error, clip, 'preview', { media });
  } finally {
    released.abort();
  }
}

/** Whether every film on the stage shows the picture of its moment. */
export function previewMediaReady(): boolean {
  return shownViews().every(
    ([, { image }]) =>
      !isVideo(image) || (!image.error && !image.seeking && image.readyState >= HAVE_CURRENT_DATA),
  );
}
