/**
 * For tests: a short film as recorders of all kinds write it. It shows colours above the number of each frame, and
 * beeps twice.
 */
import { SAMPLE_RATE } from '../../sound/sound-files.ts';

export const RATE = 30;
export const COUNT = 40;
/** Seconds at which a beep sets in. */
const BEEPS = [0.4, 0.9];

/** None is wholly dark: wide colours have few steps there. */
const BARS = [
  [190, 190, 190],
  [190, 190, 60],
  [60, 190, 190],
  [60, 190, 60],
  [190, 60, 190],
  [190, 60, 60],
  [60, 60, 190],
] as const;

export interface RecordedFilm {
  name: string;
  width: number;
  height: number;
  /** As it is shown. */
  shown?: [width: number, height: number];
  args: string[];
  /** Degrees anticlockwise by which players turn the stored pictures. */
  angle?: number;
  /** The number on the picture that stands at each frame. */
  expected?: (frame: number) => number;
  /** Frames by which the file lets pictures and sound begin late. */
  late?: number;
}

const hex = (value: number) => value.toString(16).padStart(2, '0');
/** The frame's number, one stripe a bit. */
const stripes = "geq=lum='if(mod(floor(N/pow(2,floor(X/8))),2),235,16)':cb=128:cr=128";
const card = (width: number, height: number) =>
  `color=s=64x2:r=${RATE},${stripes},scale=${width}:${height / 2}:flags=neighbor,format=rgb24[n];` +
  BARS.map(
    ([r, g, b], at) =>
      `color=0x${hex(r)}${hex(g)}${hex(b)}:s=${width / 8}x${height / 2}:r=${RATE},format=rgb24[c${at}];`,
  ).join('') +
  `color=black:s=${width / 8}x${height / 2}:r=${RATE},format=rgb24[c7];` +
  `[c0][c1][c2][c3][c4][c5][c6][c7]hstack=8[c];[c][n]vstack`;
const beeps = `aevalsrc='0.5*sin(880*2*PI*t)*(${BEEPS.map((at) => `between(t,${at},${at + 0.1})`).join('+')})':s=${SAMPLE_RATE}`;

const named = (matrix: string) =>
  `scale=out_color_matrix=${matrix}:out_range=tv,format=yuv444p,setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv`;
const hdr = (transfer: string) => [
  '-vf',
  `${named('bt709')},zscale=matrix=bt2020nc:transfer=${transfer}:primaries=bt2020:range=limited,format=yuv420p10le`,
  ...['-c:v', 'libx265', '-x265-params'],
  `log-level=none:crf=8:colorprim=bt2020:transfer=${transfer}:colormatrix=bt2020nc`,
];
const x264 = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '8', '-pix_fmt', 'yuv420p'];
const x265 = ['-c:v', 'libx265', '-x265-params', 'log-level=none:crf=8', '-pix_fmt', 'yuv420p'];
const prores = ['-c:v', 'prores_ks', '-profile:v'];
const gaps = ['-vf', "select='lt(n,10)+not(mod(n,4))+gt(n,28)'", '-fps_mode', 'vfr'];
/** The frame that stands at each step where the recorder left some out. */
const held = (frame: number) => (frame < 10 || frame > 28 ? frame : Math.max(9, frame - (frame % 4)));
const small = { width: 320, height: 180 };

export const RECORDED: [kind: string, film: RecordedFilm][] = [
  ['an ordinary film', { name: 'plain.mp4', ...small, args: x264 }],
  ...[90, 180, 270].map((angle): [string, RecordedFilm] => {
    const size = { width: 160, height: 320 };
    const args = [
      '-vf',
      Array(angle / 90)
        .fill('transpose=clock')
        .join(),
      ...x264,
    ];
    return [`a phone held at ${angle}°`, { name: `turned-${angle}.mp4`, ...size, args, angle }];
  }),
  [
    'a phone that leaves pictures out',
    { name: 'gaps.mp4', ...small, args: [...gaps, ...x264], expected: held },
  ],
  ['HEVC that leaves pictures out', { name: 'gaps.mov', ...small, args: [...gaps, ...x265], expected: held }],
  ['high dynamic range, HLG', { name: 'hlg.mp4', ...small, args: hdr('arib-std-b67') }],
  ['high dynamic range, PQ', { name: 'pq.mp4', ...small, args: hdr('smpte2084') }],
  [
    'wide pixels',
    {
      ...{ name: 'wide.mp4', width: 240, height: 180, shown: [320, 180] },
      args: ['-vf', 'scale=out_color_matrix=bt601,setsar=4/3', ...x264],
    },
  ],
  ['RGB in high definition', { name: 'rgb.mov', width: 96, height: 720, args: ['-c:v', 'qtrle'] }],
  ['ProRes of a small picture', { name: 'small.mov', ...small, args: [...prores, '2'] }],
  [
    'ProRes that names its colours',
    { name: 'named.mov', ...small, args: ['-vf', named('bt709'), ...prores, '2'] },
  ],
  [
    'transparent ProRes',
    { name: 'clear.mov', ...small, args: ['-pix_fmt', 'yuva444p10le', ...prores, '4444'] },
  ],
  [
    'large transparent ProRes that names its colours',
    {
      ...{ name: 'clear-large.mov', width: 96, height: 720 },
      args: ['-vf', `${named('bt709')},format=yuva444p10le`, ...prores, '4444'],
    },
  ],
  [
    'fragments',
    {
      ...{ name: 'fragments.mp4', ...small, late: 2, expected: (frame) => Math.max(0, frame - 2) },
      args: [
        ...['-c:v', 'libx264', '-crf', '8', '-pix_fmt', 'yuv420p', '-g', '15'],
        ...['-movflags', 'frag_keyframe+empty_moov+default_base_moof'],
      ],
    },
  ],
];

/** FFmpeg's arguments that write a film, but for the file's name. */
export const recording = ({ width, height, args }: RecordedFilm): string[] => [
  ...['-f', 'lavfi', '-i', card(width, height), '-f', 'lavfi', '-i', beeps],
  ...['-t', String(COUNT / RATE), ...args],
];

/** The number that a frame shows, and how far its colours are off. */
export function readCard(rgba: ArrayLike<number>, width: number, height: number, frame = 0) {
  const pixel = (x: number, y: number) => {
    const at = ((frame * height + Math.floor(y * height)) * width + Math.floor(x * width)) * 4;
    return [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!];
  };
  const bits = Array.from({ length: 8 }, (_, bit) => (pixel((bit + 0.5) / 8, 0.75)[0]! > 128 ? 1 << bit : 0));
  const off = BARS.flatMap((bar, at) =>
    pixel((at + 0.5) / 8, 0.25).map((level, channel) => Math.abs(level - bar[channel]!)),
  );
  return { number: bits.reduce((sum, bit) => sum + bit), off: Math.max(...off) };
}

/** Seconds by which the beeps of interleaved stereo are off. */
export function soundDelay(samples: Int16Array, { late = 0 }: RecordedFilm): number {
  const found: number[] = [];
  let quiet = Number.POSITIVE_INFINITY;
  for (let at = 0; at < samples.length; at += 2) {
    const isLoud = Math.abs(samples[at]!) > 2000;
    if (isLoud && quiet > SAMPLE_RATE / 10) found.push(at / 2 / SAMPLE_RATE - late / RATE);
    quiet = isLoud ? 0 : quiet + 1;
  }
  return Math.max(...BEEPS.map((at, index) => Math.abs((found[index] ?? Number.POSITIVE_INFINITY) - at)));
}
