/**
 * How FFmpeg brings the pictures of any file into the form that the editor draws: upright, with square pixels, at a steady
 * rate, in the colours of an ordinary screen. Copies, single frames and streams of frames all go through here.
 */

import type { Rect, Size } from '../records/project.ts';
import { decimal } from '../sound/sound-filters.ts';
import { displaySize } from './display-size.ts';
import { exactFrameRate, seekTime } from './frame-rate.ts';
import type { LocalProbe, LocalVideoFacts } from './types.ts';

type Source = Pick<
  LocalVideoFacts,
  'early' | 'fps' | 'interlaced' | 'isHdr' | 'lead' | 'matrix' | 'pixelFormat' | 'pixelShape'
>;

const RGB = /^(?:rgb|bgr|gbr|argb|abgr|pal8|gray|ya)/;

/** Names the colours of a file in full, since browsers guess whatever is missing. */
const SCREEN_TAGS = [
  ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'],
];

/** What names the colours of high definition in the pictures themselves, as far as these can tell and files leave them open. */
const NAMES: Record<string, string> = {
  h264: 'colour_primaries=1:transfer_characteristics=1',
  hevc: 'colour_primaries=1:transfer_characteristics=1',
  vp9: 'color_space=bt709',
  av1: 'color_primaries=1:transfer_characteristics=1:matrix_coefficients=1',
};

/** Keeps the pictures as they are, and names what a file leaves open of their colours. */
export function keptPictures({ codec, leavesColours }: LocalVideoFacts): string[] {
  const names = [
    '-bsf:v',
    `${codec}_metadata=${NAMES[codec]}`,
    '-color_primaries',
    'bt709',
    '-color_trc',
    'bt709',
  ];
  return ['-c:v', 'copy', ...(leavesColours ? names : [])];
}

/**
 * How to read a file whose pictures are kept, at their own times. The last one of a recording that broke off is there in part,
 * and a browser that comes to it plays the film no more.
 */
export const wholePictures = ({ early = 0 }: LocalVideoFacts): string[] => [
  ...['-fflags', '+discardcorrupt', '-itsoffset', decimal(-early)],
];

/** Films of high dynamic range show white at this many nits (ITU-R BT.2408), and lights on up to the peak. */
const WHITE = 203;
const PEAK = 1000;
/**
 * Brings high dynamic range to an ordinary screen. Up to half of white all stays as bright as it is. What is brighter is
 * pressed together, so that clouds and lamps keep their shape.
 */
const SDR = [
  `zscale=transfer=linear:primaries=bt709:npl=${WHITE}:agamma=0`,
  'format=gbrpf32le',
  `tonemap=mobius:param=0.5:peak=${PEAK / WHITE}:desat=0`,
  'zscale=matrix=bt709:transfer=bt709:range=limited',
  'format=yuv444p10le',
].join();

/** Two moments in one picture would show as combs at the edges of what moves. Whole pictures pass as they are. */
const wholeMoments = (source: Source | null) => (source?.interlaced ? ['yadif=deint=interlaced'] : []);

/** The matrix that turns a source's colours into red, green and blue; none for what is stored in these. */
function inputMatrix({ isHdr, matrix, pixelFormat }: Source): string {
  if (isHdr) return ':in_color_matrix=bt709';
  if (RGB.test(pixelFormat ?? '')) return '';
  const name = matrix.startsWith('bt2020') ? 'bt2020' : matrix === 'bt709' ? 'bt709' : 'bt601';
  return `:in_color_matrix=${name}`;
}

/** Pictures as red, green, blue and alpha. Without a size they keep their own. */
function frameFilters(source: Source, width = 0, height = 0): string {
  const size = width ? `${width}:${height || 'round(ow/dar)'}` : 'iw*sar:ih';
  // Thumbnails are asked for by their width alone. At full size their tone mapping takes as long as the decoding.
  const shrink = width && !height ? [`scale=${width * 2}:-1:flags=area`, 'format=yuv444p10le'] : [];
  const toScreen = source.isHdr ? [...shrink, SDR] : [];
  return [...toScreen, `scale=${size}${inputMatrix(source)}`, 'setsar=1'].join();
}

interface CopyOptions {
  /** Width and height; left out, those of the source, made even. */
  size?: readonly [number, number];
  format?: 'yuv420p' | 'yuva420p';
  /** Keeps only this part of the pictures, in pixels of `size`. Width and height are even. */
  part?: Rect;
  /** Keeps the times of the source's pictures. Else there is one at each step of its rate, and no time falls between two. */
  sameTimes?: boolean;
}

/** What a copy for the editor passes before it is encoded, and what its file then says of its colours. */
export function copyFilters(
  source: Source,
  { size, part, format = 'yuv420p', sameTimes = false }: CopyOptions = {},
): string[] {
  const steps = [
    ...wholeMoments(source),
    ...(sameTimes || !(source.fps > 0) ? [] : asRead(source, exactFrameRate(source.fps))),
  ];
  const scale = `scale=${size?.join(':') ?? 'trunc(iw*sar/2)*2:trunc(ih/2)*2'}${inputMatrix(source)}`;
  const picture = [
    `${scale}:out_color_matrix=bt709:out_range=tv`,
    'setsar=1',
    ...(part ? [cropFilters(part)] : []),
  ];
  return [
    ...['-vf', [...steps, ...(source.isHdr ? [SDR] : []), ...picture, `format=${format}`].join()],
    ...['-fps_mode', sameTimes ? 'passthrough' : 'cfr', ...SCREEN_TAGS],
  ];
}

/** With one colour for four pixels the filter would move an odd corner by a pixel. */
const cropFilters = ({ x, y, width, height }: Rect) =>
  `${x % 2 || y % 2 ? 'format=yuv444p,' : ''}crop=${[width, height, x, y].join(':')}`;

const SCRUB_HEIGHT = 360;
export function scrubSize(video: LocalVideoFacts): [width: number, height: number] {
  const [width, height] = displaySize(video);
  const lines = Math.min(SCRUB_HEIGHT, Math.max(2, height - (height % 2)));
  return [Math.max(2, Math.round((width * lines) / height / 2) * 2), lines];
}

/** Makes a silent copy of key frames only, in which a paused seek costs one frame. */
export function scrubArgs(video: LocalVideoFacts): string[] {
  return [
    ...['-map', '0:V:0', '-an', ...copyFilters(video, { size: scrubSize(video), sameTimes: true })],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'fastdecode', '-g', '1', '-bf', '0'],
    ...['-crf', '30', '-movflags', '+faststart'],
  ];
}

/**
 * A transparent film is two: one of colours, one of opacity. Left to itself the encoder gives each key pictures of its own, and
 * browsers that seek to those of the colours show almost nothing.
 */
export const TRANSPARENT_VP8 = ['-c:v', 'libvpx', '-auto-alt-ref', '0', '-keyint_min', '60', '-g', '60'];

/** FFmpeg's own VP8 and VP9 decoders lose the alpha channel. */
export function alphaDecoder({ alpha, video }: Pick<LocalProbe, 'alpha' | 'video'>): string[] {
  if (!alpha || !video) return [];
  if (video.codec === 'vp8') return ['-c:v', 'libvpx'];
  return video.codec === 'vp9' ? ['-c:v', 'libvpx-vp9'] : [];
}

/**
 * What FFmpeg runs, one after the other, to learn whether anything of a transparent film is ever visible: a film that
 * fades in mostly tells by its key frames. Each has the input's options, then the output's.
 */
export const VISIBILITY_PASSES: readonly [input: string[], output: string[]][] = [
  ['-discard', 'nokey'],
  [],
].map((input) => [
  input,
  [
    ...['-map', '0:V:0', '-vf'],
    ...['alphaextract,signalstats,metadata=print:key=lavfi.signalstats.YMAX', '-f', 'null', '-'],
  ],
]);

/** Where that can't be read, the film is taken for what it says. */
export function showsSomething({ code, log }: { code: number | null; log: string }): boolean {
  const levels = log.match(/YMAX=\d+/g);
  return code !== 0 || !levels || levels.some((level) => level !== 'YMAX=0');
}

/** Seconds that are read without a seek: in AVI files FFmpeg would seek to before the first picture, and spoil some. */
const BEGINNING = 0.2;

/** Where pictures are missing, the one before them stays. */
const everyFrame = (fps: number) => `fps=fps=${decimal(fps)}:start_time=0`;

/** When a frame begins, counted from where FFmpeg takes the file to begin. */
const timeOf = (source: Source | null, frame: number, fps: number) =>
  seekTime(frame, fps) + (source?.early ?? 0);

/** Gives each frame of a copy the picture that a reader of the file itself finds there. */
const asRead = (source: Source, fps: number) => [
  `setpts=PTS-(${decimal(timeOf(source, 0, fps))})/TB`,
  everyFrame(fps),
];

/**
 * How FFmpeg reads a file from one frame on: the arguments before its name, and what the pictures then pass. The picture
 * that shows there may have begun long before, as in a recording of a screen that stands still. So none of those before it
 * is dropped until it is known how long each one stays.
 */
export function framesFrom(
  source: Source | null,
  frame: number,
  fps: number,
  { width, height }: Size,
): { seek: string[]; filters: string } {
  const picture = source ? [frameFilters(source, width, height)] : [];
  const start = timeOf(source, frame, fps);
  const early = start - (source?.lead ?? 0);
  const seek = early > BEGINNING ? early : 0;
  return {
    // The offset lets the frame itself be at time 0.
    seek: [
      ...['-noaccurate_seek', '-itsoffset', decimal(seek - start)],
      ...(seek > 0 ? ['-ss', decimal(seek)] : []),
    ],
    filters: [...wholeMoments(source), everyFrame(fps), ...picture].join(),
  };
}
