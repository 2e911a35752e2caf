/** For tests: projects whose clips play made sound, decoded exactly. */
import { testClip, testProject, WAV } from '#core/document/testing.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import type { AudioDecoder, DecodeRequest } from '../audio-decoder.ts';

/** A sound clip on a track of its own; its source lasts 60 s. */
export function soundClip(id: string, video: Partial<VideoSettings> = {}, more: Partial<Layer> = {}): Layer {
  const played = { duration: 60, muted: false, loop: false, ...video };
  return testClip(id, { src: WAV, trackId: id, name: id, ...more, video: played });
}

/** A minute without a limiter, so that samples pass as they are. */
export function soundProject(layers: Layer[], more: Partial<Project> = {}): Project {
  return testProject(layers, { durationInFrames: 1800, master: { gain: 0, limiter: false }, ...more });
}

/** Plays samples at 48 kHz, the same on both sides, in 16 bits, and notes what it was asked for. */
export function madeDecoder(sample: (index: number, clip: string) => number, seconds = 60) {
  const requests: (DecodeRequest & { clip: string })[] = [];
  const decode: AudioDecoder = async ({ id }, request) => {
    requests.push({ clip: id, ...request });
    const { start, length, speed, rate, gain = 1 } = request;
    const first = start * rate;
    const count = Math.min(
      Math.round(length * rate),
      Math.max(0, Math.floor((seconds * rate - first) / speed)),
    );
    const samples = new Int16Array(count * 2);
    for (let i = 0; i < count; i++) {
      const value = sample(Math.round(first + i * speed), id) * gain;
      samples.fill(Math.max(-32_768, Math.min(32_767, value)), i * 2, i * 2 + 2);
    }
    return samples;
  };
  return { decode, requests };
}
