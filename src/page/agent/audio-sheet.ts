/** The clips that are heard, each with its waveform and volume, and where in time their sound lies. */
import { clipStart } from '#core/clips/clips.ts';
import { normalizeVideo } from '#core/clips/playback.ts';
import { playedSpan } from '#core/document/group-model.ts';
import { heardSeconds, soundingClips } from '#core/mix/clip-sound.ts';
import type { Peaks } from '#core/mix/ducking.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { clipGain } from '#core/sound/audio-dsp.ts';
import type { RasterContext } from '../draw/canvas.ts';
import { outputRange } from '../session/output-range.ts';
import { session } from '../session/session.ts';
import { chooseByName } from './command-values.ts';
import { soundSettings } from './editor-state.ts';
import { blankSheet, COLORS, encoded, mono, sans, waveAxis, waveHeader } from './picture-drawing.ts';
import { soundPeaks } from './sound-peaks.ts';
import {
  type AudioSheetRange,
  audioSheetRange,
  dB,
  hundredths,
  SILENCE,
  waveformPeak,
  waveHeight,
} from './waveforms.ts';

/** Statistics are taken in windows of so many seconds, however small the picture is. */
const WINDOW = 0.01;

/**
 * All are unknown because they come from a command; the helpers that receive them do the checking.
 */
export type AudioSheetArgs = Partial<Record<'names' | 'axis' | 'from' | 'to', unknown>>;

/** A clip as it is heard. */
interface Voice {
  clip: Layer;
  /** When it is heard: a cut group lets through only a part of its members. */
  start: number;
  end: number;
  /** Seconds for which it is heard. */
  length: number;
  video: VideoSettings;
  /**
   * Null when there is no waveform to read: the clip is still listed, but its statistics are
   * replaced by a note.
   */
  peaks: Peaks | null;
}

/**
 * Finds the clips that are heard, narrows them by name, settles the time range, and loads each
 * waveform before anything is drawn. The drawing and the returned numbers both come from the same
 * voices and range, so they agree with each other.
 */
export async function audioSheet(project: Project, args: AudioSheetArgs) {
  const sceneEnd = project.durationInFrames / project.fps;
  const spanOf = (clip: Layer) => playedSpan(project, clip, sceneEnd);
  // Drops clips that have no played span. The non-null assertion on the spans below relies on
  // this.
  const sounding = soundingClips(project).filter(spanOf);
  if (!sounding.length) throw new Error('No clip makes sound in this project');
  const clips = chooseByName(sounding, args.names, 'sounding clip', ({ id, name }) => [id, name]);
  const spans = clips.map((clip) => spanOf(clip)!);
  const range = audioSheetRange(spans, args, { output: outputRange(), sceneEnd });
  const voices: Voice[] = [];
  for (const [index, clip] of clips.entries()) {
    const length = heardSeconds(clip, project);
    const video = normalizeVideo(clip.video);
    // Spans and clips share their order, so the index joins them. Waveforms are loaded one after
    // the other.
    voices.push({ clip, ...spans[index]!, length, video, peaks: await soundPeaks(clip) });
  }
  const { axis, from, to, width } = range;
  // Each voice takes a row and a gap below it; the last term is the margin at the end of the
  // sheet.
  const height = range.header + range.axisH + voices.length * (range.rowH + range.pad) + range.pad;
  const { canvas, context } = blankSheet({ width, height });
  drawSheet(context, voices, range, height);
  return {
    picture: await encoded(canvas),
    clips: voices.map((voice) => describe(voice, range)),
    view: { axis, from, to, width, height },
  };
}

/** How loud a clip is heard from a time of the timeline on, for so many seconds. */
function amplitude({ clip, start, end, length, video, peaks }: Voice, time: number, seconds: number): number {
  const from = Math.max(time, start);
  const to = Math.min(time + seconds, end);
  // The asked time lies wholly outside the part that is heard. Returning here also keeps empty or
  // negative lengths away from the waveform.
  if (to <= from) return 0;
  // Counted from the clip's own start, not from where it begins to be heard. For a clip that
  // starts at 0 but is heard from 1.5 on, time 2 is local time 2, not 0.5.
  const local = from - clipStart(clip);
  const gain = clipGain(video, local, length);
  // Volume may lift the product above full scale: a peak of 0.8 at volume 1.5 and gain 1 would be
  // 1.2, and counts as 1.
  return Math.min(1, waveformPeak(peaks, video, local, to - from) * video.volume * gain);
}

/** The time of the timeline at a time of the sheet's axis. */
const onTimeline = ({ axis }: AudioSheetRange, { start }: Voice, time: number) =>
  axis === 'relative' ? start + time : time;

function describe(voice: Voice, range: AudioSheetRange) {
  const { clip, start, end, video, peaks } = voice;
  return {
    name: clip.name,
    id: clip.id,
    start: hundredths(start),
    end: hundredths(end),
    volume: video.volume,
    ...soundSettings(video),
    ...(peaks ? heardStats(voice, range) : { waveform: 'unavailable' }),
  };
}

function heardStats(voice: Voice, range: AudioSheetRange) {
  // The part that is both heard and inside the sheet's range; sound outside the range isn't
  // counted.
  const left = Math.max(voice.start, onTimeline(range, voice, range.from));
  const right = Math.min(voice.end, onTimeline(range, voice, range.to));
  // From 0 to 1.5 seconds this gives 150 windows. A voice outside the range gives a negative
  // length, so no window at all, and the times stay null.
  const count = Math.max(0, Math.ceil((right - left) / WINDOW));
  let first: number | null = null;
  let last: number | null = null;
  let loudest: number | null = null;
  let peak = 0;
  for (let index = 0; index < count; index++) {
    const time = left + index * WINDOW;
    // The last window is shortened so that it doesn't reach past the right edge.
    const level = amplitude(voice, time, Math.min(WINDOW, right - time));
    // Only a louder window replaces the former one, so among equals the earliest is reported. This
    // comes before the silence test, so the peak of a very quiet clip is still known.
    if (level > peak) [peak, loudest] = [level, time];
    if (level <= SILENCE) continue;
    first ??= time;
    // Holds the start of the last audible window, so the sound may go on for up to one window
    // more.
    last = time;
  }
  // Null has to pass through unrounded: it says that nothing audible was found, while 0 would be a
  // time.
  const rounded = (time: number | null) => (time === null ? null : hundredths(time));
  return {
    firstSound: rounded(first),
    lastSound: rounded(last),
    loudestAt: rounded(first === null ? null : loudest),
    peakDb: dB(peak),
  };
}

function drawSheet(
  context: RasterContext,
  voices: readonly Voice[],
  range: AudioSheetRange,
  height: number,
): void {
  const { axis, from, to, width, header, axisH, pad, rowH } = range;
  const title = `${session.projectName} · audio · ${axis} ${from.toFixed(2)}–${to.toFixed(2)}s`;
  waveHeader(context, width, title, 'waveform: dB (-48…0) · yellow: volume (linear)');
  waveAxis(context, range, { from, to, top: header, bottom: height - pad });
  for (const [row, voice] of voices.entries()) {
    drawVoice(context, voice, range, header + axisH + row * (rowH + pad));
  }
}

function drawVoice(context: RasterContext, voice: Voice, range: AudioSheetRange, top: number): void {
  const { pad, labelW, plotW, rowH, from, to } = range;
  const { clip, start, end, length, video } = voice;
  // The 8 pixels taken from the row leave 4 free above and below the waveform.
  const [left, middle, room] = [labelW + pad, top + rowH / 2, rowH - 8];
  context.fillStyle = COLORS.text;
  context.font = sans(15);
  context.fillText(clip.name, pad, middle - 30, labelW - pad);
  context.fillStyle = COLORS.soft;
  context.font = mono(12);
  context.fillText(`#${clip.id}`, pad, middle - 10, labelW - pad);
  const span = `${start.toFixed(2)}–${end.toFixed(2)}s · vol ${video.volume}`;
  context.fillText(span, pad, middle + 10, labelW - pad);

  // Seconds that one pixel column covers. Each column shows the peak of its whole stretch, so
  // short sounds don't fall between two columns.
  const step = (to - from) / plotW;
  const timeAt = (pixel: number) => onTimeline(range, voice, from + pixel * step);
  context.fillStyle = COLORS.wave;
  for (let pixel = 0; pixel < plotW; pixel++) {
    const half = (waveHeight(amplitude(voice, timeAt(pixel), step)) * room) / 2;
    // At least one pixel high, so silence appears as a thin middle line and not as a gap.
    context.fillRect(left + pixel, middle - half, 1, Math.max(1, 2 * half));
  }
  context.beginPath();
  let isDrawing = false;
  for (let pixel = 0; pixel < plotW; pixel += 2) {
    const time = timeAt(pixel);
    if (time < start || time >= end) {
      // Lifts the pen where the clip isn't heard, so that the next audible point starts a new
      // stroke.
      isDrawing = false;
      continue;
    }
    const gain = Math.min(1, video.volume * clipGain(video, time - clipStart(clip), length));
    // Full gain lies 4 pixels below the row's top, zero gain 4 pixels above its bottom. This scale
    // is linear, unlike the waveform's.
    const y = top + 4 + room * (1 - gain);
    if (isDrawing) context.lineTo(left + pixel, y);
    else context.moveTo(left + pixel, y);
    isDrawing = true;
  }
  context.strokeStyle = COLORS.volume;
  context.lineWidth = 2;
  context.stroke();
}
