/** Cuts a region out of a picture or a film, as a file of its own. */

import { t } from '#core/language/i18n.ts';
import { displaySize } from '#core/media/display-size.ts';
import { parseProbe } from '#core/media/engine-probe.ts';
import { mediaType, sourceBlob } from '#core/media/media-store.ts';
import { copyFilters } from '#core/media/picture-filters.ts';
import type { Rect, Size } from '#core/records/project.ts';
import { TWO_SIDES } from '#core/sound/sound-filters.ts';
import { blankCanvas, canvasBlob, contextOf } from '../../draw/canvas.ts';
import { startDedicatedEngine } from '../../media/engine.ts';
import { downloadStatus } from '../../media/import-engine.ts';

export interface CutOut extends Size {
  readonly file: Blob;
  readonly hasSound: boolean;
  /** Leaves nothing of the file, when it isn't needed after all. */
  discard(): void;
}

export interface CutOptions {
  readonly signal: AbortSignal;
  onStatus(text: string): void;
}

const QUALITY = 0.95;
/** The sounds that an MP4 may hold as they are. */
const COPIED: ReadonlySet<string> = new Set(['aac', 'mp3', 'opus', 'flac']);

/** In the source's own format, where browsers write it. */
export function cutPicture(source: string, picture: HTMLCanvasElement, region: Rect): CutOut {
  const { x, y, width, height } = region;
  const canvas = blankCanvas(width, height);
  contextOf(canvas).drawImage(picture, -x, -y);
  const type = mediaType(source);
  const kind = /jpe?g/.test(type) ? 'jpeg' : type.includes('webp') ? 'webp' : 'png';
  const file = canvasBlob(canvas, `image/${kind}`, QUALITY);
  if (!file) throw new Error(t('자른 이미지를 만들지 못했습니다.'));
  return { file, width, height, hasSound: false, discard() {} };
}

/** FFmpeg runs in a worker of its own, so that nothing else waits for it, and ends with the cut however that ends. */
export async function cutFilm(
  source: string,
  { x, y, ...size }: Rect,
  { signal, onStatus }: CutOptions,
): Promise<CutOut> {
  // H.264 keeps one colour for four pixels.
  const [width, height] = [size.width, size.height].map((length) => length - (length % 2)) as [
    number,
    number,
  ];
  if (!width || !height) throw new Error(t('영역이 너무 작습니다.'));
  onStatus(t('영상을 자르는 중… (처음에는 변환 엔진을 내려받습니다)'));
  const data = await sourceBlob(source);
  signal.throwIfAborted();
  const engine = await startDedicatedEngine(downloadStatus(onStatus));
  const end = () => engine.terminate();
  signal.addEventListener('abort', end);
  try {
    signal.throwIfAborted();
    const files = [{ name: 'in.mp4', data }];
    const input = ['-hide_banner', '-i', 'in.mp4'];
    const { video, audio } = parseProbe((await engine.call({ type: 'run', files, args: input })).log);
    if (!video) throw new Error(t('영상을 자르지 못했습니다.'));
    const part = { x, y, width, height };
    const { code, outputs, discard } = await engine.call(
      {
        type: 'run',
        files,
        args: [
          ...[...input, '-map', '0:V:0', ...(audio ? ['-map', `0:a:${audio.track}`] : [])],
          ...copyFilters(video, { size: displaySize(video), part, sameTimes: true }),
          ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18'],
          ...(COPIED.has(audio?.codec ?? '') ? ['-c:a', 'copy'] : ['-af', TWO_SIDES, '-c:a', 'aac']),
          ...['-movflags', '+faststart', 'out.mp4'],
        ],
        outputs: ['out.mp4'],
        disk: true,
      },
      [],
      (fraction) => onStatus(t('영상을 자르는 중… {0}%', Math.round(fraction * 100))),
    );
    const made = outputs['out.mp4'];
    if (code !== 0 || !made) throw new Error(t('영상을 자르지 못했습니다.'));
    const type = 'video/mp4';
    const file = made instanceof Blob && made.type === type ? made : new Blob([made], { type });
    return { file, width, height, hasSound: Boolean(audio), discard: () => discard?.() };
  } finally {
    signal.removeEventListener('abort', end);
    end();
  }
}
