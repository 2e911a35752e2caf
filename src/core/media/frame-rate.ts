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
 * Where FFmpeg has to seek so that a frame comes first, in seconds; that of frame 0 lies before the file. FFmpeg takes a picture
 * for that of the nearest frame, and so from here on only what is less late than `LATE` for this one.
 */
export function seekTime(frame: number, fps: number): number {
  return (frame - (0.5 - LATE)) / fps;
}
