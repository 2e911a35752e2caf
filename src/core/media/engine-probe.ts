/** Reads what FFmpeg in the page says about an opened file. */

export interface WasmProbe {
  /** Seconds; NaN when FFmpeg can't tell. */
  duration: number;
  videoCodec: string | null;
  /** The picture as displayed, 0 when there is none. */
  width: number;
  height: number;
  /** NaN when absent. */
  fps: number;
  tbr: number;
  hasAudio: boolean;
  hasAlpha: boolean;
}

const ALPHA_FORMAT = /^(yuva|rgba|argb|bgra|abgr|gbrap|ya8|ya16|pal8)/;

export function parseProbe(log: readonly string[]): WasmProbe {
  const lines = log.join('\n').split('\n');
  const text = lines.join('\n');
  const time = /Duration: (\d+):(\d+):(\d+(?:\.\d+)?)/.exec(text);
  const duration = time ? Number(time[1]) * 3600 + Number(time[2]) * 60 + Number(time[3]) : Number.NaN;

  const videoAt = lines.findIndex((line) => /Stream #.*Video: /.test(line));
  const video = lines[videoAt] ?? '';
  const rest = videoAt < 0 ? [] : lines.slice(videoAt + 1);
  const nextStream = rest.findIndex((line) => /^\s*Stream #/.test(line));
  const sideData = rest.slice(0, nextStream < 0 ? rest.length : nextStream).join('\n');
  const rotation = Number(/rotation of (-?[\d.]+) degrees/.exec(sideData)?.[1] ?? 0);
  const size = /, (\d{1,5})x(\d{1,5})/.exec(video);
  const [width, height] = [Number(size?.[1] ?? 0), Number(size?.[2] ?? 0)];
  const turned = Math.abs(Math.round(rotation / 90)) % 2 === 1;
  const pixels = /Video: [^,]*, ([^,]*)/.exec(video)?.[1] ?? '';

  return {
    duration,
    videoCodec: /Video: (\w+)/.exec(video)?.[1] ?? null,
    width: turned ? height : width,
    height: turned ? width : height,
    fps: rateBefore('fps', video),
    tbr: rateBefore('tbr', video),
    hasAudio: lines.some((line) => /Stream #.*Audio: /.test(line)),
    hasAlpha: ALPHA_FORMAT.test(pixels) || /alpha_mode\s*:\s*1/.test(text),
  };
}

/** A rate of "1k" is that of a clock, not of frames, and stays unknown. */
function rateBefore(unit: 'fps' | 'tbr', line: string): number {
  return Number(new RegExp(`, ([\\d.]+) ${unit}`).exec(line)?.[1] ?? Number.NaN);
}
