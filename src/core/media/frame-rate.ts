/** FFmpeg rounds the rates of film and television, which would miss a frame after some minutes. */
const TELEVISION_RATES = [24, 30, 48, 60, 120].map((rate) => (rate * 1000) / 1001);

export function exactFrameRate(fps: number): number {
  return TELEVISION_RATES.find((rate) => Math.abs(rate - fps) < 0.006) ?? fps;
}

/**
 * Recorders count time by clocks of their own, and some files round it. So a picture that begins up to this part of a frame
 * late is still that frame's: on the stage, in thumbnails and in the film alike.
 */
export const LATE = 0.25;

/**
 * Where FFmpeg has to seek so that a frame comes first, in seconds. Times in files are rounded, some to just before the
 * frame's own, so it is early; but by less than half a frame, a gap that FFmpeg fills by giving the frame twice.
 */
export function seekTime(frame: number, fps: number): number {
  return Math.max(0, (frame - 0.25) / fps);
}
