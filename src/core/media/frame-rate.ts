/** FFmpeg rounds the rates of film and television, which would miss a frame after some minutes. */
const TELEVISION_RATES = [24, 30, 48, 60, 120].map((rate) => (rate * 1000) / 1001);

export function exactFrameRate(fps: number): number {
  return TELEVISION_RATES.find((rate) => Math.abs(rate - fps) < 0.006) ?? fps;
}
