/** The media library on one picture: what each asset shows, and how its sound runs. */
import { clamp } from '#core/base/checks.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { fileSource, SOUND, soundBase } from '#core/media/media-store.ts';
import type { Peaks } from '#core/mix/ducking.ts';
import type { Asset, Project, Size } from '#core/records/project.ts';
import type { RasterContext } from '../draw/canvas.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { usedByNames } from '../library/asset-uses.ts';
import { bridge } from '../link/bridge.ts';
import { mediaUrl } from '../media/media-url.ts';
import { isDemo } from '../session/initial-document.ts';
import { session } from '../session/session.ts';
import { chooseByName, numberOr } from './command-values.ts';
import {
  blankSheet,
  COLORS,
  drawChecker,
  drawWave,
  encoded,
  mono,
  sans,
  waveAxis,
  waveHeader,
} from './picture-drawing.ts';
import { type SheetArgs, type SheetLayout, sheetLayout } from './sheet-frames.ts';
import { soundPeaks } from './sound-peaks.ts';
import { videoStills } from './video-stills.ts';
import { hundredths, type SoundStats, soundStats, type WaveformLayout, waveformLayout } from './waveforms.ts';

/**
 * Builds one picture for an agent, with a grid of stills above rows of waveforms, and a list of
 * facts to go with it. One loop over the chosen assets gathers an entry for each, cells for those
 * that aren't audio, and a row for each that has sound. The sheet is sized from the number of
 * cells and rows, so all of them must be there before drawing starts. A missing still or waveform
 * travels along as null and is drawn as a question mark or a short note, so it keeps its place on
 * the sheet.
 */
const CELL: Size = { width: 4, height: 3 };
/**
 * Also where the sound rows begin when no asset has a picture, so that they stay clear of the
 * title.
 */
const HEADER = 80;

export type MediaSheetArgs = SheetArgs & { names?: unknown; frames?: unknown };

/** What an agent reads of one asset. */
interface AssetEntry {
  name: string;
  path?: string;
  kind: 'audio' | 'video' | 'scene' | 'image';
  width?: number;
  height?: number;
  duration?: number;
  /** The clips that play it, or the scenes that were made from a saved one. */
  usedBy: string[];
  /**
   * Left out for an asset that is neither audio nor a video marked as having sound. 'unavailable'
   * means that sound was expected but no peaks could be had.
   */
  sound?: SoundStats | { silent: true } | 'unavailable';
}

type Picture = ImageBitmap | HTMLImageElement;

interface Cell {
  title: string;
  detail: string;
  picture: Picture | null;
}

interface SoundRow {
  title: string;
  peaks: Peaks | null;
  duration: number;
}

/** Where an asset's file lies in the project. */
function pathOf(source: string): string | undefined {
  // Null means an ordinary source, which is looked up as it is. The sound of a video is found
  // through the path of that video, with SOUND put behind it.
  const video = soundBase(source);
  if (video === null) return bridge?.paths.get(source);
  const path = bridge?.paths.get(video);
  return path && path + SOUND;
}

function chosenAssets(names: unknown): readonly Asset[] {
  const assets = (session.state.assets ?? []).filter(({ id }) => !isDemo(id));
  if (!assets.length) throw new Error('The project has no assets');
  // An asset answers to its id, its name, its path, or the file name alone: 'media/a/clip.mp4'
  // also matches as 'clip.mp4'. A path without a slash stays whole, since lastIndexOf then gives
  // -1 and the cut starts at 0.
  return chooseByName(assets, names, 'asset', ({ id, name, src }) => {
    const path = pathOf(src) ?? '';
    return [id, name, path, path.slice(path.lastIndexOf('/') + 1)];
  });
}

export async function mediaSheet(args: MediaSheetArgs) {
  const assets = chosenAssets(args.names);
  // Rounded first, then held in range: 2.6 gives 3, 0 gives 1 and 40 gives 12.
  const stills = clamp(Math.round(numberOr(args.frames, 1)), 1, 12);
  const entries: AssetEntry[] = [];
  const cells: Cell[] = [];
  const rows: SoundRow[] = [];
  // One asset is finished before the next begins, so entries, cells and rows all keep the order of
  // the chosen assets.
  for (const asset of assets) {
    const entry = describe(asset);
    entries.push(entry);
    if (entry.kind === 'audio' || asset.video?.hasAudio) {
      const peaks = await soundPeaks(asset);
      entry.sound = peaks ? soundStats(peaks) : 'unavailable';
      // A row without peaks still counts with the length of its video, or with 0 where none is
      // known.
      rows.push({ title: asset.name, peaks, duration: peaks?.duration ?? asset.video?.duration ?? 0 });
    }
    if (entry.kind !== 'audio') cells.push(...(await cellsOf(asset, entry, stills)));
  }
  // The 0 stands in when there are no rows, as Math.max of nothing would be -Infinity.
  const longest = Math.max(0, ...rows.map((row) => row.duration));
  const { picture, width, height } = await draw(cells, rows, {
    longest,
    stills,
    assets: assets.length,
    cols: args.cols,
  });
  return { picture, assets: entries, view: { axis: 'relative', from: 0, to: longest, width, height } };
}

function describe(asset: Asset): AssetEntry {
  const { name, src, dimensions, video, scene } = asset;
  const duration = secondsOf(asset);
  const path = pathOf(src);
  // The order decides: a source that is audio counts as audio even if the asset has a video
  // record, and only what is none of the others is an image.
  const kind = isAudioSource(src) ? 'audio' : video ? 'video' : scene ? 'scene' : 'image';
  // Path, size and duration are left out when unknown, so the agent never reads an empty one. A
  // duration of 0 is left out too.
  return {
    name,
    ...(path && { path }),
    kind,
    ...(kind !== 'audio' && dimensions && { width: dimensions.width, height: dimensions.height }),
    ...(duration && { duration: hundredths(duration) }),
    usedBy: usedByNames(asset),
  };
}

async function cellsOf(asset: Asset, entry: AssetEntry, stills: number): Promise<Cell[]> {
  const { name: title, src, scene } = asset;
  const size = `${entry.width}×${entry.height}`;
  const unused = entry.usedBy.length ? '' : ' · unused';
  const duration = secondsOf(asset);
  // Without a duration there are no moments to choose from, so the asset gets one cell however
  // many stills were asked for. A file that won't load gives a null picture, not a failed sheet.
  if (duration === undefined) {
    const picture = loadedImage(mediaUrl(fileSource(src)));
    return [{ title, detail: `image ${size}${unused}`, picture: await picture.catch(() => null) }];
  }
  // A single still is taken a third of the way in. Several are spread evenly from the first moment
  // to the very end: 4 stills of 9 seconds are at 0, 3, 6 and 9.
  const times = Array.from({ length: stills }, (_, index) =>
    stills === 1 ? duration / 3 : (duration * index) / (stills - 1),
  );
  const length = `${duration.toFixed(2)}s`;
  const pictures = await (scene ? sceneStills(scene, times) : videoStills(src, times));
  return pictures.map((picture, index) => {
    // With several stills each cell tells its own time, found by the same index, and the mark for
    // unused assets gives way to it.
    const when = stills === 1 ? `${length}${unused}` : `${times[index]!.toFixed(2)}s / ${length}`;
    return { title, detail: `${entry.kind} ${size} · ${when}`, picture };
  });
}

/** How long it plays. */
const secondsOf = ({ scene, video }: Asset) => (scene ? shownPart(scene).length : video?.duration);

/** Seconds of a saved scene's own timeline. */
function shownPart({ output, durationInFrames, fps }: Project) {
  // The output range goes before the whole timeline. A scene of 300 frames at 30 fps with an
  // output from 2 to 6 starts at 2 and has a length of 4.
  const { start, end } = output ?? { start: 0, end: durationInFrames / fps };
  return { start, length: end - start };
}

/** A saved scene as it looks so many seconds after its start. One that can't be drawn is shown as such. */
async function sceneStills(scene: Project, times: readonly number[]): Promise<(ImageBitmap | null)[]> {
  const { start, length } = shownPart(scene);
  const { fps } = scene;
  // The end of the span is already one frame too far, so times stop a frame before it. For a start
  // of 2, a length of 4 and 30 fps, the time 4 is held to 3.967 and gives frame 179, not 180.
  const frames = times.map((time) => Math.round((start + Math.min(time, length - 1 / fps)) * fps));
  const pictures = await renderFrames(scene, frames, { mediaUrl }).catch(() => null);
  // A scene that failed to render still gives one null for each time, so the number of cells stays
  // the same.
  return Promise.all(times.map((_, index) => pictures && createImageBitmap(pictures[index]!)));
}

interface SheetFacts {
  longest: number;
  stills: number;
  assets: number;
  cols: unknown;
}

async function draw(cells: readonly Cell[], rows: readonly SoundRow[], facts: SheetFacts) {
  const { longest, stills, assets, cols } = facts;
  const waves = waveformLayout(Math.max(0.001, longest));
  // Unless the agent names a number of columns, several stills make a grid as wide as one asset's
  // stills, which puts them side by side.
  const grid = sheetLayout(cells.length, CELL, {
    cols: cols ?? (stills > 1 ? stills : undefined),
    label: 48,
    header: HEADER,
  });
  const top = cells.length ? grid.height : HEADER;
  // The gap after the last row is counted twice, and drawRows takes one off again to end the time
  // marks. With an axis of 20, rows of 60, gaps of 10 and two rows, this is 20 + 140 + 10 = 170.
  const rowsHeight = rows.length ? waves.axisH + rows.length * (waves.rowH + waves.pad) + waves.pad : 0;
  const width = Math.max(cells.length ? grid.width : 0, rows.length ? waves.width : 0);
  const height = top + rowsHeight;
  const { canvas, context } = blankSheet({ width, height });
  const title = [
    session.projectName,
    `${assets} asset${assets === 1 ? '' : 's'}`,
    ...(stills > 1 ? [`${stills} frames each`] : []),
  ].join(' · ');
  const legend = rows.length ? `source seconds · relative · 0–${longest.toFixed(2)}s` : '';
  waveHeader(context, width, title, legend);
  for (const [index, cell] of cells.entries()) drawCell(context, grid, index, cell);
  if (rows.length) drawRows(context, rows, { waves, top, longest, height });
  return { picture: await encoded(canvas), width, height };
}

function drawCell(context: RasterContext, layout: SheetLayout, index: number, cell: Cell): void {
  const { cellWidth, cellHeight } = layout;
  const { x, y } = layout.cell(index);
  drawChecker(context, x, y, cellWidth, cellHeight, 12);
  const { picture, title, detail } = cell;
  context.fillStyle = COLORS.text;
  if (picture) {
    // The smaller ratio keeps the whole picture inside the cell and its shape intact. In a cell of
    // 400×300, a picture of 1920×1080 becomes 400×225, with 37.5 of checkerboard above and below.
    const scale = Math.min(cellWidth / picture.width, cellHeight / picture.height);
    const [width, height] = [picture.width * scale, picture.height * scale];
    context.drawImage(picture, x + (cellWidth - width) / 2, y + (cellHeight - height) / 2, width, height);
    // Only an ImageBitmap has close, and it frees the pixels at once. The cell can't be drawn a
    // second time after this.
    if ('close' in picture) picture.close();
  } else {
    context.font = sans(56);
    context.textAlign = 'center';
    context.fillText('?', x + cellWidth / 2, y + cellHeight / 2);
    // Put back because the texts below, and those of later cells, are placed by their left edge.
    context.textAlign = 'start';
  }
  context.font = sans(15);
  context.fillText(title, x + 4, y + cellHeight + 14, cellWidth - 8);
  context.fillStyle = COLORS.soft;
  context.font = mono(13);
  context.fillText(detail, x + 4, y + cellHeight + 34, cellWidth - 8);
}

interface RowPlace {
  waves: WaveformLayout;
  top: number;
  height: number;
  longest: number;
}

function drawRows(context: RasterContext, rows: readonly SoundRow[], place: RowPlace): void {
  const { waves, longest, height } = place;
  const { pad, labelW, plotW, rowH, axisH } = waves;
  const left = labelW + pad;
  // Never 0, since positions and widths are divided by it, and rows may all have an unknown
  // length.
  const span = Math.max(0.001, longest);
  const topOf = (index: number) => place.top + axisH + index * (rowH + pad);
  context.fillStyle = COLORS.band;
  // The bands are painted before the axis and the waves after it, so the marks of time lie over
  // the bands and under the waves.
  for (const index of rows.keys()) context.fillRect(left, topOf(index), plotW, rowH);
  waveAxis(context, waves, { from: 0, to: span, top: place.top, bottom: height - pad });
  for (const [index, { title, peaks, duration }] of rows.entries()) {
    const top = topOf(index);
    context.fillStyle = COLORS.text;
    context.font = sans(15);
    context.fillText(title, pad, top + 30, labelW - pad);
    context.fillStyle = COLORS.soft;
    context.font = mono(12);
    context.fillText(`${duration.toFixed(2)}s`, pad, top + 54);
    // All rows share one time scale, so that lengths can be compared: 3 seconds beside a longest
    // of 12 fill 200 of a plot 800 wide.
    if (peaks) drawWave(context, peaks.values, left, top, Math.round((plotW * duration) / span), rowH);
    else context.fillText('waveform unavailable', left + 8, top + 48);
  }
}
