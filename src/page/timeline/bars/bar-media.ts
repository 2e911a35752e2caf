/**
 * What clip bars show of their clips: frames along a film, a picture repeated, the waveform of a sound, a group's
 * content. The rows hold an empty element for it (`clip-bars.ts`), which is filled here and stays as it is until the
 * clip, its length or the zoom changes.
 */

import { normalizeVideo, videoPreviewTime } from '#core/clips/playback.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { isGroup } from '#core/document/group-model.ts';
import { isRemote } from '#core/media/media-store.ts';
import type { Sprite } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { contextOf } from '../../draw/canvas.ts';
import { control, styleOf, windowOf } from '../../kit/elements.ts';
import { showIn, view } from '../../kit/view.ts';
import { frameThumbnail } from '../../media/filmstrip.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { makeSmallPicture, smallPicture } from '../../media/small-pictures.ts';
import { whenShown } from '../../session/first-show.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import { hasWaveform, waveformPeaks } from '../../sound/waveform.ts';
import { measureTimeline, timelineSeconds } from '../space.ts';
import {
  type BarPart,
  covers,
  filmStrip,
  groupTileWidth,
  tileFrame,
  tileWidth,
  waveColumns,
  wavePart,
} from './bar-pictures.ts';
import { drawnStill, isDrawn, showDrawnStill } from './drawn-stills.ts';
import { createGroupThumbnailer, type GroupThumbnailer } from './group-thumbnails.ts';
import { shownSpan } from './range-bar.ts';
import { createTileWishes, showPicture } from './tile-wishes.ts';

/** A clip's bar as it is drawn, in pixels and seconds. */
interface Bar {
  clip: Layer;
  width: number;
  seconds: number;
  seen: BarPart;
}

/** What an element was filled for. */
interface Filled {
  /** Another one once the source shows something else. */
  address: string;
  poster: string | undefined;
  /** The length, the scale, how the source is played, and whether its waveform can be drawn. */
  key: string;
  drawn: BarPart;
}

const filled = new WeakMap<Element, Filled>();
const wishes = createTileWishes();
/** One for all groups, made with the first. */
let groupThumbnailer: GroupThumbnailer | null = null;

function stagePicture(id: string): HTMLImageElement | null {
  const image = session.views.get(id)?.image;
  return image?.tagName === 'IMG' ? (image as HTMLImageElement) : null;
}

/** Fills the bars whose clip, length or scale has changed; with `anew` all of them. */
export function fillBarMedia(anew = false): void {
  const holders = control('effectTimeline').querySelectorAll<HTMLElement>('.clip-filmstrip, .clip-waveform');
  const box = holders.length && measureTimeline();
  if (!box) return;
  const clips = new Map(session.state.layers.map((clip) => [clip.id, clip]));
  const perSecond = box.width / timelineSeconds();
  for (const holder of holders) {
    const clip = clips.get(holder.parentElement?.dataset.layerId ?? '');
    if (!clip) continue;
    const { start, end } = shownSpan(clip.timing ?? { start: 0, end: null }, sceneSeconds());
    const left = box.left + start * perSecond;
    const seen = { from: box.viewLeft - left, to: box.viewRight - left };
    const bar = { clip, seconds: end - start, width: (end - start) * perSecond, seen };
    const before = filled.get(holder);
    const { poster, video, dimensions } = clip;
    const address = mediaUrl(clip.src);
    const key = JSON.stringify([Math.round(bar.width), bar.seconds, video, dimensions, isWaveKnown(clip)]);
    const isKept = before?.key === key && before.address === address && before.poster === poster;
    if (!isKept || anew || !covers(before.drawn, seen, bar.width)) {
      const now: Filled = { address, poster, key, drawn: { from: 0, to: bar.width } };
      filled.set(holder, now);
      now.drawn = holder.matches('canvas')
        ? addWaveform(holder as HTMLCanvasElement, bar)
        : addFilmstrip(holder, bar);
    }
    if (seen.from < bar.width && seen.to > 0) void showDrawnStill(holder, clip);
  }
}

/** The part of a sprite sheet that its first frame is. */
function firstCell({ columns, rows }: Sprite): string {
  return `inset(0 ${100 - 100 / columns}% ${100 - 100 / rows}% 0)`;
}

function stillOf(clip: Layer, holder: Element): string | undefined {
  if (isDrawn(clip)) return drawnStill(holder);
  // One cell of a sprite sheet would be too small in a small copy.
  return clip.sprite ? mediaUrl(clip.src) : smallPicture(clip);
}

/** Frames along a film, or a picture again and again. */
function addFilmstrip(holder: HTMLElement, { clip, width, seconds, seen }: Bar): BarPart {
  const { fps, width: stageWidth, height } = session.state;
  const tile = isGroup(clip) ? groupTileWidth({ width: stageWidth, height }) : tileWidth(clip.dimensions);
  const strip = filmStrip(width, tile, seen);
  const still = isGroup(clip) ? undefined : (clip.poster ?? (clip.video ? undefined : stillOf(clip, holder)));
  const from = strip.first * tile;
  holder.style.setProperty('--from', `${from}px`);
  const tiles = Array.from({ length: strip.count }, () =>
    view('img', {
      alt: '',
      draggable: 'false',
      'data-waiting': !still,
      src: still,
      style: { width: `${tile}px`, ...(clip.sprite && { 'object-view-box': firstCell(clip.sprite) }) },
    }),
  );
  showIn(holder, tiles);
  for (const [index, picture] of Array.from(holder.querySelectorAll('img')).entries()) {
    if (clip.video) {
      const options = { alpha: clip.video.alpha === true };
      const frame = tileFrame(strip.first + index, strip, seconds, fps);
      const time = videoPreviewTime(frame, fps, clip.video);
      wishes.ask(picture, () => frameThumbnail(mediaUrl(clip.src), time, options));
    } else if (!still && !isGroup(clip) && !isDrawn(clip)) {
      wishes.ask(picture, () => makeSmallPicture(clip));
    }
  }
  return { from, to: from + strip.count * tile };
}

/** Shows what groups contain. To be called after each edit, since members change without their group. */
export function fillGroupStrips(): void {
  const holders = control('effectTimeline').querySelectorAll<HTMLElement>('.group-filmstrip');
  withProjectIndex(() => {
    for (const holder of holders) {
      const id = holder.parentElement?.dataset.layerId;
      if (id) void addGroupFilmstrip(holder, id);
    }
  });
}

/** One picture of the group's content, in every tile. */
async function addGroupFilmstrip(holder: HTMLElement, id: string): Promise<void> {
  groupThumbnailer ??= createGroupThumbnailer({ elementFor: stagePicture, mediaUrl });
  const picture = await groupThumbnailer.get(session.state, id);
  if (!picture || !holder.isConnected) return;
  for (const tile of holder.querySelectorAll('img')) if (tile.src !== picture) showPicture(tile, picture);
}

function addWaveform(canvas: HTMLCanvasElement, bar: Bar): BarPart {
  const part = wavePart(bar.width, bar.seen);
  if (isWaveKnown(bar.clip)) void drawWave(canvas, mediaUrl(bar.clip.src), bar, part);
  return part;
}

/** A streamed file is not read for a picture's sake, only drawn when something else has had it measured. */
const isWaveKnown = ({ src }: Layer) => !isRemote(src) || hasWaveform(mediaUrl(src));

async function drawWave(canvas: HTMLCanvasElement, url: string, bar: Bar, part: BarPart): Promise<void> {
  const video = normalizeVideo(bar.clip.video);
  const wanted = filled.get(canvas);
  await whenShown();
  const peaks = await waveformPeaks(url, undefined, video.duration);
  if (!peaks || !canvas.isConnected || filled.get(canvas) !== wanted) return;
  const shown = part.to - part.from;
  Object.assign(canvas.style, { left: `${part.from}px`, width: `${shown}px` });
  const scale = windowOf(canvas).devicePixelRatio || 1;
  const width = Math.max(1, Math.round(shown * scale));
  const height = Math.max(1, Math.round(canvas.clientHeight * scale));
  Object.assign(canvas, { width, height });
  // Nobody draws it again when the graphics card is lost, so it isn't kept there.
  const context = contextOf(canvas);
  context.fillStyle = styleOf(canvas).color;
  const perPixel = bar.seconds / bar.width;
  const times = { from: part.from * perPixel, to: part.to * perPixel };
  for (const [x, peak] of waveColumns(peaks, video, times, width).entries()) {
    const tall = Math.max(1, peak * height * 0.9);
    context.fillRect(x, (height - tall) / 2, 1, tall);
  }
}
