import { afterAll, expect, test, vi } from 'vitest';
import { savable } from '#core/document/testing.ts';
import type { Layer, Project, VideoSettings } from '#core/document/types.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import { FILM_HEIGHT, FILM_WIDTH, numberedFilm, numberIn } from '#page/media/testing/numbered-film.ts';
import { byteSource, createVideoSequence } from '#page/media/video-sequence.ts';
import { type ExportOptions, exportProject, lastExportReport } from './exporter.ts';
import type { Bytes, Sink } from './file-sink.ts';

vi.setConfig({ testTimeout: 60_000 });
afterAll(() => forgetMedia([]));

const size = { width: FILM_WIDTH, height: FILM_HEIGHT };

/** A clip that fills the canvas. */
function filmClip(src: string, video: Partial<VideoSettings>, fields: Partial<Layer> = {}): Layer {
  const placement = { x: 0, y: 0, scale: 1.25 };
  return { id: 'film', src, dimensions: size, placement, video, ...fields } as Layer;
}
function project(layers: Layer[], fields: Partial<Project> = {}): Project {
  return savable({ ...size, fps: 30, durationInFrames: 30, layers, ...fields } as Project);
}

async function exported(of: Project, options: Partial<ExportOptions> = {}): Promise<Blob> {
  const parts: Bytes[] = [];
  const sink: Sink = {
    write: async (bytes) => void parts.push(bytes),
    abort: async () => {},
    close: async () => ({ name: 'film' }),
  };
  await exportProject(of, { format: 'mp4', sink, ...options });
  return new Blob(parts);
}

async function numbersOf(film: Blob): Promise<number[]> {
  const sequence = (await createVideoSequence(await byteSource({ blob: film })))!;
  const numbers: number[] = [];
  for (const { pts } of sequence.track.samples) numbers.push(numberIn((await sequence.frameAt(pts))!));
  sequence.close();
  return numbers;
}

test.each([
  ['24000/1001', 23.98],
  ['25', 25],
  ['30000/1001', 29.97],
  ['30', 30],
  ['50', 50],
  ['60000/1001', 59.94],
])('a film at %s shows its own pictures', async (rate, fps) => {
  const [over, under = 1] = rate.split('/').map(Number) as [number, number?];
  const film = await numberedFilm({ frames: 150, fps: rate });
  const src = registerMedia(film);
  const duration = (150 * under) / over;
  const numbers = await numbersOf(await exported(project([filmClip(src, { duration, fps })])));
  const wanted = Array.from({ length: 30 }, (_, frame) => Math.round((frame / 30) * (over / under)));
  expect(numbers).toEqual(wanted);
  expect(lastExportReport()).toMatchObject({
    status: 'complete',
    clips: [{ path: 'webcodecs', reason: null }],
    sequenceFrames: 30,
    fallbackFrames: 0,
  });
});
