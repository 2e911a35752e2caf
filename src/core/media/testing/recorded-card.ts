/**
 * For tests: a short film as recorders of all kinds write it. It shows colours above the number of each frame, and
 * beeps twice.
 */
import { SAMPLE_RATE } from '../../sound/sound-files.ts';
import { AFTER_PADDING } from '../../sound/sound-filters.ts';
import { type Rgb, screenColour, type Transfer } from './dynamic-range.ts';

/**
 * The frame rate ties several parts together: the card draws at it, `isSet` turns time into a
 * frame number with it, `recording` derives the length from it, and `soundDelay` converts `late`
 * with it.
 */
export const RATE = 30;
/**
 * Frames run from 0 to 39, so a film lasts 40 / 30, about 1.33 seconds, and the second beep, which
 * ends at 1.0, fits in. The filters of `still` and `gaps` have frame numbers written out that
 * count on this length. The card's eight stripes could number frames only up to 255.
 */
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
] as const satisfies readonly Rgb[];

export interface RecordedFilm {
  /**
   * The ending also picks the container, since neither `recording` nor any `args` names an output
   * format.
   */
  name: string;
  /**
   * Size of the card as drawn, before the filters in `args`. The width must divide by 8 and the
   * height by 2, because `card` cuts eight bars and two halves out of them.
   */
  width: number;
  height: number;
  /** As it is shown. */
  shown?: [width: number, height: number];
  /**
   * Output options, which follow both inputs and the length. A `-vf` in here works on the finished
   * card.
   */
  args: string[];
  /** Stores the colours for bright screens. */
  transfer?: Transfer;
  /** Degrees anticlockwise by which players turn the stored pictures. */
  angle?: number;
  /** The number on the picture that stands at each frame. */
  expected?: (frame: number) => number;
  /** Frames by which the file lets pictures and sound begin late. */
  late?: number;
}

/**
 * Two digits are needed because three of these are joined into one colour: 0 gives `00` and 60
 * gives `3c`. Takes whole numbers from 0 to 255.
 */
const hex = (value: number) => value.toString(16).padStart(2, '0');
/**
 * Paints over the whole part, so [190, 60, 60] becomes `0xbe3c3c`. The closing format gives each
 * part the same pixel format, which the stacking filters demand of their inputs.
 */
const plainColour = ([r, g, b]: Rgb) => `drawbox=c=0x${hex(r)}${hex(g)}${hex(b)}:t=fill,format=rgb24`;
const BLACK: Rgb = [0, 0, 0];
const WHITE: Rgb = [255, 255, 255];

/** The colours above, the frame's number below, one stripe a bit. */
function card({ width, height, transfer }: Pick<RecordedFilm, 'width' | 'height' | 'transfer'>): string {
  // Either way one film has all its parts in one pixel format, RGB here or 10-bit YUV from
  // `screenColour`, so bars and stripes can be stacked.
  const fill = transfer ? (colour: Rgb) => screenColour(colour, transfer) : plainColour;
  const part = (colour: Rgb, size: string) => `color=s=${size}:r=${RATE},${fill(colour)}`;
  // Black joins as the eighth bar, which fills the row; `readCard` does not measure it. At 320x180
  // each bar is 40x90, labelled c0 to c7.
  const bars = [...BARS, BLACK].map((bar, at) => `${part(bar, `${width / 8}x${height / 2}`)}[c${at}];`);
  // Adding 0.5 before rounding down keeps a time that falls a hair short of its frame from giving
  // the number before. The column, 0 at the left, is the bit: frame 5 is 1 + 4, so stripes 0 and 2
  // are light.
  const isSet = `mod(floor(floor(T*${RATE}+0.5)/pow(2,floor(X*8/W))),2)`;
  // The expression is worked out for each pixel, so it runs on a tiny 64x2 picture that is
  // enlarged afterwards. Nearest-neighbour scaling keeps the stripes' edges hard. The last stack
  // has no label, which makes it the output of the graph.
  return [
    `${part(BLACK, '64x2')}[dark];${part(WHITE, '64x2')}[light];`,
    `[dark][light]blend=all_expr='if(${isSet},B,A)',scale=${width}:${height / 2}:flags=neighbor[n];`,
    ...bars,
    `${bars.map((_, at) => `[c${at}]`).join('')}hstack=${bars.length}[c];[c][n]vstack`,
  ].join('');
}
/**
 * An 880 Hz tone at half of full scale, let through for a tenth of a second from each time in
 * `BEEPS`. The windows don't overlap, so their sum is 0 or 1. The peak, about 16000 in 16-bit
 * samples, is far above the threshold in `soundDelay`.
 */
const beeps = `aevalsrc='0.5*sin(880*2*PI*t)*(${BEEPS.map((at) => `between(t,${at},${at + 0.1})`).join('+')})':s=${SAMPLE_RATE}`;

/**
 * Converts the pixels first and labels them after. The labels always say bt709, so the matrix
 * passed in has to be bt709 as well, as in each call below.
 */
const named = (matrix: string) =>
  `scale=out_color_matrix=${matrix}:out_range=tv,format=yuv444p,setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv`;
/**
 * One value drives both the colours that `card` computes and the label that x265 writes; if they
 * differed, the pixels would mean something else than the file says.
 */
const hdr = (transfer: Transfer) => ({
  transfer,
  args: [
    ...['-pix_fmt', 'yuv420p10le', '-c:v', 'libx265', '-x265-params'],
    `log-level=none:crf=8:colorprim=bt2020:transfer=${transfer}:colormatrix=bt2020nc`,
  ],
});
const x264 = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '8', '-pix_fmt', 'yuv420p'];
/**
 * The ultrafast preset uses no B-frames, so they are turned on here. Fixed placement and no scene
 * cuts keep the pattern regular, with a key picture at least every 12 frames. An open group lets
 * pictures shown before a key picture refer to the group before it.
 */
const reordered = (isOpen: boolean) => [
  ...['-x264-params', `open-gop=${Number(isOpen)}:bframes=3:b-adapt=0:keyint=12:scenecut=0`],
];
/**
 * The header is written before any picture is known. Both films that use this carry `late: 2`; the
 * ones with `delay_moov` carry none.
 */
const FRAGMENTS = ['-movflags', 'frag_keyframe+empty_moov+default_base_moof'];
const x265 = ['-c:v', 'libx265', '-x265-params', 'log-level=none:crf=8', '-pix_fmt', 'yuv420p'];
const vp9 = ['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-crf', '10', '-pix_fmt', 'yuv420p'];
/**
 * The pixels are bt709 all the same; only the labels are wiped. `setparams` must come after
 * `scale`, which sets labels of its own.
 */
const unnamed =
  'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p,setparams=color_primaries=unknown:color_trc=unknown:colorspace=unknown';
const av1 = ['-c:v', 'libaom-av1', '-cpu-used', '8', '-crf', '10'];
/** Seconds of a live recording that came before. */
const AFTER_MORE = ['-output_ts_offset', '2'];
/**
 * Ends in an option without its value: whoever spreads this must put the profile next, such as
 * `'2'` or `'4444'`.
 */
const prores = ['-c:v', 'prores_ks', '-profile:v'];
/**
 * The pixels are bt601 in full range whatever is passed; the argument changes only the label.
 */
const ofPhotos = (matrix: string) => [
  ...['-vf', `scale=out_color_matrix=bt601:out_range=pc,format=yuvj420p,setparams=colorspace=${matrix}`],
  ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '8'],
];
/**
 * Keeps frames 0 to 9, then 12, 16, 20, 24 and 28, then 29 onwards. Variable rate stops FFmpeg
 * from filling the holes. `held` mirrors this: 11 shows 9, 14 shows 12, 27 shows 24. Change both
 * together.
 */
const gaps = ['-vf', "select='lt(n,10)+not(mod(n,4))+gt(n,28)'", '-fps_mode', 'vfr'];
/** The frame that stands at each step where the recorder left some out. */
const held = (frame: number) => (frame < 10 || frame > 28 ? frame : Math.max(9, frame - (frame % 4)));
/** One picture stays for more than a second. */
const still = (more = '') => ['-vf', `select='lt(n,4)+gt(n,37)'${more}`, '-fps_mode', 'vfr'];
/**
 * Mirrors `still`, which keeps frames 0 to 3 and 38 onwards: picture 3 stands for 35 steps, about
 * 1.17 seconds.
 */
const longHeld = (frame: number) => (frame > 3 && frame < 38 ? 3 : frame);
const small = { width: 320, height: 180 };

/**
 * `expected` has to match what the filters in `args` do to the times. In `third.webm` each picture
 * after the first comes 0.0107 seconds late, so step 5 still shows picture 4. Where two frames are
 * woven into one, step 7 shows 6.
 */
export const RECORDED: [kind: string, film: RecordedFilm][] = [
  ['an ordinary film', { name: 'plain.mp4', ...small, args: x264 }],
  ...[90, 180, 270].map((angle): [string, RecordedFilm] => {
    // The card is drawn upright and then turned clockwise once per 90 degrees, so at 90 and 270
    // the stored pictures are 320x160.
    const size = { width: 160, height: 320 };
    const args = [
      '-vf',
      Array(angle / 90)
        .fill('transpose=clock')
        .join(),
      ...x264,
    ];
    // Nothing in `args` writes the rotation into the file; it is told only by `angle`.
    return [`a phone held at ${angle}°`, { name: `turned-${angle}.mp4`, ...size, args, angle }];
  }),
  [
    'a phone that leaves pictures out',
    { name: 'gaps.mp4', ...small, args: [...gaps, ...x264], expected: held },
  ],
  ['HEVC that leaves pictures out', { name: 'gaps.mov', ...small, args: [...gaps, ...x265], expected: held }],
  [
    'a phone whose pictures come a little late',
    {
      ...{ name: 'uneven.mp4', ...small },
      args: [
        ...['-vf', "settb=1/90000,setpts='(N/30+0.003*mod(N,3))/TB'", '-fps_mode', 'passthrough'],
        ...['-enc_time_base', '1:90000', '-video_track_timescale', '90000', ...x264],
      ],
    },
  ],
  [
    'pictures that come a third of a frame late',
    {
      ...{ name: 'third.webm', ...small, expected: (frame) => Math.max(0, frame - 1) },
      args: [
        ...[
          '-vf',
          `settb=1/90000,setpts='(N/30+0.0107*gt(N,0))/TB',${named('bt709')}`,
          '-fps_mode',
          'passthrough',
        ],
        ...['-enc_time_base', '1:90000', ...vp9, ...AFTER_PADDING],
      ],
    },
  ],
  [
    'a screen that stands still, WebM',
    {
      ...{ name: 'still.webm', ...small, expected: longHeld },
      args: [...still(`,${named('bt709')}`), ...vp9, ...AFTER_PADDING],
    },
  ],
  [
    'a screen that stands still, AV1',
    {
      ...{ name: 'still-av1.webm', ...small, expected: longHeld },
      args: [...still(`,${named('bt709')},format=yuv420p`), ...av1, ...AFTER_PADDING],
    },
  ],
  [
    'a screen that stands still, with sound that begins before it',
    {
      ...{ name: 'early.webm', ...small, expected: longHeld },
      args: [...still(`,${named('bt709')}`), ...vp9, '-c:a', 'libopus'],
    },
  ],
  [
    'a screen that stands still, HEVC',
    { name: 'still.mov', ...small, args: [...still(), ...x265], expected: longHeld },
  ],
  [
    'a screen recorder that writes Matroska',
    { name: 'screen.mkv', ...small, args: [...x264, ...reordered(false), '-c:a', 'flac'] },
  ],
  [
    'a screen recorder that writes Matroska and names its colours',
    {
      ...{ name: 'named.mkv', ...small },
      args: ['-vf', named('bt709'), ...x264, ...reordered(false), '-c:a', 'flac'],
    },
  ],
  [
    'AV1 in Matroska, which does not name its colours',
    { name: 'av1.mkv', ...small, args: ['-vf', unnamed, ...av1, '-c:a', 'libopus'] },
  ],
  [
    'VP9 from the middle of a recording, which does not name its colours',
    {
      ...{ name: 'middle.webm', ...small },
      args: ['-vf', unnamed, ...vp9, ...AFTER_PADDING, ...AFTER_MORE],
    },
  ],
  [
    'a film from the middle of a recording',
    {
      name: 'middle.mov',
      ...small,
      args: ['-vf', named('bt709'), ...x264, '-c:a', 'pcm_s16le', ...AFTER_MORE],
    },
  ],
  [
    'a piece of a live broadcast',
    {
      ...{ name: 'piece.mov', ...small },
      args: [
        ...['-vf', named('bt709'), ...x264, '-c:a', 'pcm_s16le', '-output_ts_offset', '10'],
        ...['-movflags', 'frag_keyframe+empty_moov+delay_moov'],
      ],
    },
  ],
  [
    'a camera whose groups of pictures lean on those before',
    { name: 'open.mp4', ...small, args: [...x264, ...reordered(true)] },
  ],
  [
    'a recorder that lets the first picture come late',
    {
      ...{ name: 'no-edits.mp4', ...small, late: 2, expected: (frame) => Math.max(0, frame - 2) },
      args: [...x264, ...reordered(false), '-use_editlist', '0'],
    },
  ],
  [
    'a recorder that renews its pictures stripe by stripe',
    { name: 'stripes.mp4', ...small, args: [...x264, '-x264-params', 'intra-refresh=1:keyint=15'] },
  ],
  [
    'an old camera, AVI',
    {
      ...{ name: 'old.avi', ...small, late: 1, expected: (frame) => Math.max(0, frame - 1) },
      args: ['-c:v', 'mpeg4', '-q:v', '2', '-g', '12', '-bf', '2'],
    },
  ],
  [
    'a camcorder whose pictures hold two moments',
    {
      ...{ name: 'fields.mov', ...small, expected: (frame) => frame - (frame % 2) },
      args: ['-vf', 'tinterlace=interleave_top,fps=30', ...prores, '2', '-flags', '+ildct'],
    },
  ],
  [
    'a camcorder whose pictures hold two moments, H.264',
    {
      ...{ name: 'fields.mp4', ...small, expected: (frame) => frame - (frame % 2) },
      args: ['-vf', 'tinterlace=interleave_top,fps=30', ...x264, '-flags', '+ildct+ilme'],
    },
  ],
  [
    'a camcorder that writes no list of its key pictures',
    {
      ...{ name: 'camcorder.mts', ...small },
      args: ['-c:v', 'libx264', '-crf', '8', '-pix_fmt', 'yuv420p', '-g', '24', '-c:a', 'ac3'],
    },
  ],
  [
    'an old camera, MPEG',
    {
      ...{ name: 'old.mpg', width: 656, height: 368, expected: (frame) => Math.max(0, frame - 1) },
      args: ['-c:v', 'mpeg2video', '-q:v', '2', '-bf', '2', '-c:a', 'mp2'],
    },
  ],
  ['high dynamic range, HLG', { name: 'hlg.mp4', ...small, ...hdr('arib-std-b67') }],
  ['high dynamic range, PQ', { name: 'pq.mp4', ...small, ...hdr('smpte2084') }],
  [
    'high dynamic range that browsers decode',
    {
      ...{ name: 'hdr.mp4', ...small, transfer: 'arib-std-b67' },
      args: [
        ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '8', '-pix_fmt', 'yuv420p10le'],
        ...['-color_primaries', 'bt2020', '-color_trc', 'arib-std-b67', '-colorspace', 'bt2020nc'],
      ],
    },
  ],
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
    'a film made of photos, which names its colours in part',
    { name: 'photos.mp4', width: 96, height: 720, args: ofPhotos('bt470bg') },
  ],
  [
    'a film made of photos, which does not name its colours',
    { name: 'unnamed.mp4', width: 96, height: 720, args: ofPhotos('unknown') },
  ],
  [
    'fragments',
    {
      ...{ name: 'fragments.mp4', ...small, late: 2, expected: (frame) => Math.max(0, frame - 2) },
      args: [...['-c:v', 'libx264', '-crf', '8', '-pix_fmt', 'yuv420p', '-g', '15'], ...FRAGMENTS],
    },
  ],
  [
    'fragments whose sound begins before the pictures',
    {
      ...{ name: 'recording.mp4', ...small },
      args: [...x264, '-movflags', 'frag_keyframe+empty_moov+delay_moov'],
    },
  ],
  [
    'fragments that lean on those before',
    {
      ...{ name: 'open-fragments.mp4', ...small, late: 2, expected: (frame) => Math.max(0, frame - 2) },
      args: [...x264, ...reordered(true), ...FRAGMENTS],
    },
  ],
];

/** FFmpeg's arguments that write a film, but for the file's name. */
export const recording = (film: RecordedFilm): string[] => [
  ...['-f', 'lavfi', '-i', card(film), '-f', 'lavfi', '-i', beeps],
  ...['-t', String(COUNT / RATE), ...film.args],
];

/** The number that a frame shows, and how far its colours are off. */
export function readCard(rgba: ArrayLike<number>, width: number, height: number, frame = 0) {
  // Takes places as fractions from 0 up to but not including 1, so the pictures read may have
  // another size than the film. Frames lie one after another in the array: at 320x180, frame 1 at
  // (0.5, 0.25) is row 225, column 160, index 288640.
  const pixel = (x: number, y: number) => {
    const at = ((frame * height + Math.floor(y * height)) * width + Math.floor(x * width)) * 4;
    return [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!];
  };
  // Looks at the middle of each stripe, halfway down the lower half, away from edges that
  // compression blurs. The stripes are black or white, so red alone tells.
  const bits = Array.from({ length: 8 }, (_, bit) => (pixel((bit + 0.5) / 8, 0.75)[0]! > 128 ? 1 << bit : 0));
  const off = BARS.flatMap((bar, at) =>
    pixel((at + 0.5) / 8, 0.25).map((level, channel) => Math.abs(level - bar[channel]!)),
  );
  // The bits are distinct powers of two, so their sum is the number. `off` is the worst single
  // channel of the seven bars, in levels of 255: 195 read for 190 gives 5.
  return { number: bits.reduce((sum, bit) => sum + bit), off: Math.max(...off) };
}

/** Seconds by which the beeps of interleaved stereo are off. */
export function soundDelay(samples: Int16Array, { late = 0 }: RecordedFilm): number {
  const found: number[] = [];
  // Starts without limit so that a beep on the very first sample counts as well.
  let quiet = Number.POSITIVE_INFINITY;
  // Steps over pairs and so listens to the left channel only.
  for (let at = 0; at < samples.length; at += 2) {
    const isLoud = Math.abs(samples[at]!) > 2000;
    // A tone passes through zero many times, so a new beep counts only after more than a tenth of
    // a second of quiet. `late` is taken off: with 2 frames, a beep at 0.467 counts as 0.4.
    if (isLoud && quiet > SAMPLE_RATE / 10) found.push(at / 2 / SAMPLE_RATE - late / RATE);
    quiet = isLoud ? 0 : quiet + 1;
  }
  // The larger error of the two beeps, early or late alike. A beep that is missing makes it
  // infinite; further ones are ignored.
  return Math.max(...BEEPS.map((at, index) => Math.abs((found[index] ?? Number.POSITIVE_INFINITY) - at)));
}
