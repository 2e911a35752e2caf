/**
 * How FFmpeg brings the pictures of any file into the form that the editor draws: upright, with square pixels, at a steady
 * rate, in the colours of an ordinary screen. Copies, single frames and streams of frames all go through here.
 */
import type { LocalVideoFacts } from '../desktop/project-service.ts';
import { exactFrameRate } from './frame-rate.ts';

type Source = Pick<LocalVideoFacts, 'height' | 'isHdr' | 'matrix' | 'pixelFormat' | 'pixelShape'>;

/** From this height on, browsers take films that don't name their colours for those of high definition. */
const HD_LINES = 720;
const RGB = /^(?:rgb|bgr|gbr|argb|abgr|pal8|gray|ya)/;

/** Names the colours of a file in full, since browsers guess whatever is missing. */
const SCREEN_TAGS = [
  ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'],
];

const SDR = 'zscale=matrix=bt709:transfer=bt709:primaries=bt709:range=limited';

/** The matrix that turns a source's colours into red, green and blue; none for what is stored in these. */
function inputMatrix({ height, isHdr, matrix, pixelFormat }: Source): string {
  if (isHdr) return ':in_color_matrix=bt709';
  if (RGB.test(pixelFormat ?? '')) return '';
  const known = /^bt2020/.test(matrix ?? '') ? 'bt2020' : matrix === 'bt709' ? 'bt709' : matrix && 'bt601';
  return `:in_color_matrix=${known ?? (height < HD_LINES ? 'bt601' : 'bt709')}`;
}

/** Pictures as red, green, blue and alpha. Without a size they keep their own. */
export function frameFilters(source: Source, width = 0, height = 0): string {
  const size = width ? `${width}:${height || 'round(ow/dar)'}` : 'iw*sar:ih';
  return [...(source.isHdr ? [SDR] : []), `scale=${size}${inputMatrix(source)}`, 'setsar=1'].join();
}

interface CopyOptions {
  /** Width and height; left out, those of the source, made even. */
  size?: readonly [number, number];
  format?: 'yuv420p' | 'yuva420p';
}

/** What a copy for the editor passes before it is encoded, and what its file then says of its colours. */
export function copyFilters(source: Source, { size, format = 'yuv420p' }: CopyOptions = {}): string[] {
  // Transparent copies are VP8, which knows these colours only.
  const matrix = format === 'yuva420p' ? 'bt601' : 'bt709';
  const scale = `scale=${size?.join(':') ?? 'trunc(iw*sar/2)*2:trunc(ih/2)*2'}${inputMatrix(source)}`;
  const filters = [scale, `out_color_matrix=${matrix}`, `out_range=tv,setsar=1,format=${format}`].join(':');
  return [
    ...['-vf', source.isHdr ? `${SDR},${filters}` : filters],
    ...(matrix === 'bt709' ? SCREEN_TAGS : []),
  ];
}

/** A copy has a picture at each step of its rate, so that no time falls between two. */
export function steadyRate({ fps }: Pick<LocalVideoFacts, 'fps'>): string[] {
  return [...(fps > 0 ? ['-r', String(exactFrameRate(fps))] : []), '-fps_mode', 'cfr'];
}
