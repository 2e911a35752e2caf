/**
 * What standing still saves an export: a picture that never changes against no picture at all, a shadow that never changes
 * against none. And what sound costs, which is made beside the pictures. At 1280 × 720, for 12 s without a video and 6 s with one.
 */
import { normalizeProject } from '#core/document/project.ts';
import { exportProject, lastExportReport } from '#page/export/exporter.ts';
import { filmClip, picture, STAGE, sinkInto } from './fixtures/export-project.ts';
import { measureByTurns, ratio } from './measure.ts';

const source = { src: await picture(), dimensions: { width: 480, height: 270 } };
const soft = { shadow: { blur: 40, distance: 20, opacity: 0.6 } };
const still = { id: 'still', ...source, placement: { x: 0, y: 0, scale: 0.8 } };
const title = {
  id: 'title',
  ...{ src: 'data:image/png;base64,AAAA', dimensions: { width: 900, height: 160 } },
  placement: { x: 0, y: 0, scale: 0.8 },
  text: { content: 'A title that stands still', fontFamily: 'sans-serif' },
};
/**
 * Later spreads win: this clip keeps the source and size of `still` but has its own id and
 * placement, so both can share one picture. Its zoom from 0.5 to 1.5 makes it the one picture here
 * that changes.
 */
const growing = {
  ...{ ...still, id: 'growing', placement: { x: -200, y: 0, scale: 0.4 } },
  effects: [{ id: 'zoom', start: 0, end: null, effect: { preset: 'zoom', zoomFrom: 0.5, zoomTo: 1.5 } }],
};
const caption = { ...title, id: 'caption', placement: { x: 0, y: 250, scale: 0.5 } };

const timings: Record<string, unknown> = {};
/**
 * Returns a function and exports nothing yet, so that `measureByTurns` decides when each export
 * runs. The project is normalized anew inside every run and is part of its time.
 */
const film = (layers: object[], name: string) => async () => {
  // The mere presence of a `video` key decides, not its value: 180 frames at 30 fps are 6 s, 360
  // are 12 s. One film among the layers is enough for the short length.
  const durationInFrames = layers.some((clip) => 'video' in clip) ? 180 : 360;
  const project = normalizeProject({ ...STAGE, fps: 30, durationInFrames, layers } as never);
  await exportProject(project, { format: 'mp4', sink: sinkInto(null) });
  // The report is that of the last export, so it must be read before another one starts. Each
  // further run of the same name overwrites the entry, and what is printed below is the timing of
  // the latest run alone.
  timings[name] = lastExportReport()?.timing;
};

const silent = filmClip({ muted: true });
const taken = await measureByTurns(
  {
    nothing: film([], 'nothing'),
    still: film([still], 'still'),
    shadowed: film([still, { ...title, ...soft }], 'shadowed'),
    silent: film([silent], 'silent'),
    sounding: film([filmClip()], 'sounding'),
    titled: film([silent, title], 'titled'),
    'titled, with a shadow': film([silent, { ...title, ...soft }], 'titled, with a shadow'),
    everything: film([filmClip(), growing, caption], 'everything'),
  },
  4,
);
for (const [name, timing] of Object.entries(timings)) {
  // The replacer rounds numbers at any depth, 12.6 to 13, and passes everything else through.
  // Without a report the line ends in `undefined`.
  console.log(
    `  ${name}: ${JSON.stringify(timing, (_, value) => (typeof value === 'number' ? Math.round(value) : value))}`,
  );
}
// Compare only exports of the same length. These first two ratios set 12 s against 12 s; the three
// after them have a film on both sides, so 6 s against 6 s. A film against `nothing` would mix the
// two lengths.
ratio('a still picture against no clips', taken.still, taken.nothing);
ratio('two of them, one with a soft shadow', taken.shadowed, taken.nothing);
ratio('a still title with a soft shadow over a video', taken['titled, with a shadow'], taken.titled);
ratio('a video with sound against one without', taken.sounding, taken.silent);
ratio('video, sound, a growing picture and a caption', taken.everything, taken.silent);
