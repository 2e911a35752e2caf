/** The peaks of a source for the sheets of agents. */

import type { Peaks } from '#core/mix/ducking.ts';
import type { Layer } from '#core/records/project.ts';
import { mediaUrl } from '../media/media-url.ts';
import { peakCount, waveformPeaks } from '../sound/waveform.ts';

/**
 * Also for a small picture: the page keeps a source's first peaks, so coarse ones would blur the times that an agent is
 * told later, and the speech that the person's ducking goes by.
 */
const LEAST = 4000;

export function soundPeaks({ src, video }: Pick<Layer, 'src' | 'video'>): Promise<Peaks | null> {
  return waveformPeaks(mediaUrl(src), peakCount(video?.duration, LEAST), video?.duration);
}
