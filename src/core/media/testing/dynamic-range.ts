/**
 * For tests: colours as films of high dynamic range store them, computed by the formulas of ITU-R BT.2100 and BT.2408, in
 * which an ordinary screen's white has 203 nits.
 */

export type Rgb = readonly [red: number, green: number, blue: number];
export type Transfer = 'smpte2084' | 'arib-std-b67';

const WHITE = 203;
/** From the colours of BT.709 to those of BT.2020 (ITU-R BT.2087). */
const WIDER = [
  [0.6274, 0.3293, 0.0433],
  [0.0691, 0.9195, 0.0114],
  [0.0164, 0.088, 0.8956],
] as const;
const LUMA = [0.2627, 0.678, 0.0593] as const;
const dot = (a: Rgb, b: Rgb) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

/** The light of each colour, in nits, as it is coded from 0 to 1. */
const CODES: Record<Transfer, (light: Rgb) => Rgb> = {
  smpte2084: (light) => light.map(perceptual) as unknown as Rgb,
  'arib-std-b67'(light) {
    const shown = light.map((nits) => nits / 1000) as unknown as Rgb;
    // The screen of 1000 nits brightens what the camera saw by the power of 1.2.
    const seen = Math.max(dot(LUMA, shown), 1e-9) ** (1 / 1.2 - 1);
    return shown.map((value) => hybridLog(value * seen)) as unknown as Rgb;
  },
};

function perceptual(nits: number): number {
  const power = (nits / 10_000) ** 0.1593017578125;
  return ((0.8359375 + 18.8515625 * power) / (1 + 18.6875 * power)) ** 78.84375;
}

function hybridLog(light: number): number {
  if (light <= 1 / 12) return Math.sqrt(3 * light);
  return 0.17883277 * Math.log(12 * light - 0.28466892) + 0.55991073;
}

/** Luma and both differences with 10 bits. */
function coded(light: Rgb, transfer: Transfer): number[] {
  const code = CODES[transfer](light);
  const luma = dot(LUMA, code);
  const values = [
    64 + 876 * luma,
    512 + (896 * (code[2] - luma)) / 1.8814,
    512 + (896 * (code[0] - luma)) / 1.4746,
  ];
  return values.map(Math.round);
}

/** The filter that fills a picture with a colour of an ordinary screen, given from 0 to 255. */
export function screenColour(colour: Rgb, transfer: Transfer): string {
  const light = colour.map((value) => WHITE * (value / 255) ** 2.4) as unknown as Rgb;
  return filled(WIDER.map((row) => dot(row, light)) as unknown as Rgb, transfer);
}

/** The same with a grey of so many nits. */
export const grey = (nits: number, transfer: Transfer): string => filled([nits, nits, nits], transfer);

function filled(light: Rgb, transfer: Transfer): string {
  const [luma, blue, red] = coded(light, transfer);
  return `format=yuv444p10le,geq=lum=${luma}:cb=${blue}:cr=${red}`;
}
