/** The whole picture behind a clip, which a crop is chosen on. */
import { isVideoSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Size } from '#core/records/project.ts';
import { blankCanvas, contextOf } from '../../draw/canvas.ts';
import { loadedImage } from '../../kit/loaded-image.ts';
import { withVideo } from '../../media/decode.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { seekVideo } from '../../media/video-lifecycle.ts';

const TIMEOUT = 15_000;
/** In seconds. Nearer to its end a film may have no frame. */
const LAST = 0.05;

/** Of a film the frame with which the clip begins. */
export async function sourcePicture({ src, video }: Layer): Promise<HTMLCanvasElement> {
  if (!isVideoSource(src)) {
    const image = await loadedImage(mediaUrl(src));
    return drawn(image, { width: image.naturalWidth, height: image.naturalHeight });
  }
  const read = async (element: HTMLVideoElement) => {
    const seconds = Math.min(video?.start ?? 0, Math.max(0, element.duration - LAST));
    await seekVideo(element, seconds, { timeout: TIMEOUT, fps: video?.fps });
    return drawn(element, { width: element.videoWidth, height: element.videoHeight });
  };
  return withVideo(src, read, { timeout: TIMEOUT }).catch((cause) => {
    throw new Error(t('영상을 읽지 못했습니다.'), { cause });
  });
}

function drawn(picture: CanvasImageSource, { width, height }: Size): HTMLCanvasElement {
  const canvas = blankCanvas(width, height);
  contextOf(canvas).drawImage(picture, 0, 0);
  return canvas;
}
