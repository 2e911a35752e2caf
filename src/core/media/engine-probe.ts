/** What FFmpeg in the page says about an opened file. */

import { displaySize } from './display-size.ts';
import { parseMediaProbe } from './media-probe.ts';
import type { LocalAudioFacts, LocalVideoFacts } from './types.ts';

export interface WasmProbe {
  /** Seconds; NaN when FFmpeg can't tell. */
  duration: number;
  video: LocalVideoFacts | null;
  /** The picture as displayed, 0 when there is none. */
  width: number;
  height: number;
  /** 0 when unknown. */
  fps: number;
  audio: LocalAudioFacts | null;
  hasAlpha: boolean;
  late: number;
}

export function parseProbe(log: readonly string[]): WasmProbe {
  const { duration, video, audio, alpha, late = 0 } = parseMediaProbe(log.join('\n'));
  const [width, height] = video ? displaySize(video) : [0, 0];
  return {
    duration: duration || Number.NaN,
    ...{ video, width, height, fps: video?.fps ?? 0 },
    ...{ audio, hasAlpha: alpha, late },
  };
}
