/*
 * Runs `validateProjectFile` on small documents around a two-second film that ffmpeg makes before
 * the first test, so ffmpeg must be on the path. One group expects a single error at the place of
 * the wrong value, and another test the same for a value that the previous document already had.
 * The last group converts the film into many containers and compares the limit for a clip's end
 * with the duration that the media service reports. The documents are passed in directly; the
 * folder supplies the media.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createLocalMedia } from '../media/local-media.ts';
import { resolveProjectPath } from './project-paths.ts';
import { createWorkshop } from './testing/served-project.ts';
import { validateProjectFile } from './validate-project.ts';

const workshop = createWorkshop();
const folder = workshop.write({ 'project.vimbrel': { layers: [] } });
beforeAll(() => {
  // Ten red pictures at 5 per second and a tone, both two seconds long. `flatMap` gives each
  // source its own `-f lavfi -i`.
  const lavfi = ['color=red:s=32x32:r=5:d=2', 'sine=d=2'].flatMap((source) => ['-f', 'lavfi', '-i', source]);
  execFileSync('ffmpeg', ['-v', 'error', ...lavfi, '-pix_fmt', 'yuv420p', join(folder, 'film.mp4')]);
});
afterAll(workshop.close);

const film = { id: 'film', src: 'film.mp4' };
/**
 * The text has three characters, so a run from 0 to 9 reaches past its end.
 */
const words = (runs: object[]) => ({ id: 'words', text: { content: 'Sea', runs } });
const scenes = [{ id: 's', name: 'S', start: 0, end: 2 }];

test.each<[document: object, place: object]>([
  [
    { layers: [film], scenes, duration: -1 },
    { path: 'duration', value: -1 },
  ],
  [
    { layers: [film], durationInFrames: 0 },
    { path: 'durationInFrames', value: 0 },
  ],
  [
    { layers: [film], master: { gain: 99 } },
    { path: 'master.gain', value: 99 },
  ],
  [
    { layers: [film], tracks: [{ id: 't', role: 'x' }] },
    { path: 'tracks.0.role', field: 'role' },
  ],
  [{ layers: [film, words([{ start: 0, end: 9 }])] }, { path: 'layers.1', layerId: 'words' }],
  // Its sound, which the editor splits off, is refused before the film.
  [
    { layers: [film, { ...film, id: 'cut', video: { start: 2, end: 1 } }] },
    { path: 'layers.1.video', layerId: 'cut' },
  ],
])('%j is refused for the value that is wrong', async (document, place) => {
  // The array has to match in length, so a second error fails the test, while the one error may
  // have more fields than `place` names.
  expect((await validateProjectFile(document, folder)).errors).toMatchObject([place]);
});

test('a wrong value that the editor has opened without is named when it stays', async () => {
  // No such preset exists. As the value stands in both documents, both trial openings fail with
  // the same message; the check then stops treating the previous document as accepted, and so can
  // name the value.
  const effects = [{ at: 0, duration: 1, effect: { preset: 'wobbel' } }];
  const previous = { layers: [film, { id: 'words', text: { content: 'Sea' }, effects }] };
  const { errors } = await validateProjectFile({ ...previous, name: 'Sea' }, folder, { previous } as never);
  expect(errors).toMatchObject([
    { path: 'layers.1.effects.0.effect.preset', value: 'wobbel', message: 'Unknown image effect' },
  ]);
});

/**
 * Shifts the timestamps by 600 seconds. Taking the last timestamp for the length would give about
 * 602 instead of 2.
 */
const late = ['-output_ts_offset', '600'];
/**
 * A key picture every 5 pictures is one each second here, so the film falls into more than one
 * fragment. `more` continues the flag list and therefore begins with a plus.
 */
const fragments = (more = '') => ['-g', '5', '-movflags', `frag_keyframe${more}`];
// `from` is where reading starts. With `-c copy` nothing is encoded anew, so a cut at 0.5 has to
// carry the pictures since the key picture before it.
test.each<[kind: string, name: string, args: string[], from?: string]>([
  ['has an index', 'plain.mp4', []],
  ['lies in fragments', 'fragments.mp4', fragments('+empty_moov+default_base_moof')],
  ['has its first fragment in the index', 'first.mp4', fragments()],
  ['is a piece of a longer recording', 'piece.mp4', late],
  ['is such a piece for QuickTime', 'piece.mov', late],
  ['is such a piece in fragments', 'live.mp4', [...late, ...fragments('+empty_moov+delay_moov')]],
  ['is such a piece as WebM', 'piece.webm', [...late, '-c:v', 'libvpx', '-c:a', 'libopus']],
  ['ends before its sound', 'sound.mp4', ['-vf', 'trim=end=1']],
  ['is an AVI', 'film.avi', []],
  ['comes from a camcorder', '00001.MTS', []],
  ['is a Windows Media file', 'film.wmv', []],
  ['is a program stream', 'film.mpg', ['-r', '25']],
  ['is a Flash film', 'film.flv', []],
  ['begins behind its first pictures', 'cut.mp4', ['-c', 'copy'], '0.5'],
])('a film is as long for agents as for the editor where it %s', async (_, name, args, from = '0') => {
  const input = ['-ss', from, '-i', join(folder, film.src)];
  execFileSync('ffmpeg', ['-v', 'error', ...input, ...args, join(folder, name)]);
  // Passed on as `mediaService`, which the check asks only where the file's header gives no
  // picture or no duration.
  const media = createLocalMedia({ root: folder, inside: resolveProjectPath, cache: join(folder, 'cache') });
  const { duration } = await media.prepare(name);
  // Only the end varies: with a duration of 2, an end of 1.9 passes and 2.1 is refused.
  const upTo = (end: number) => {
    const clip = { ...film, src: name, video: { start: 0.5, end } };
    return validateProjectFile({ layers: [clip] }, folder, { mediaService: media });
  };
  expect((await upTo(duration - 0.1)).errors).toEqual([]);
  // The limit has to lie within 0.05 seconds of the duration, which is less than the 0.1 by which
  // the ends miss it.
  expect((await upTo(duration + 0.1)).errors).toMatchObject([
    { path: 'layers.0.video', allowed: { end: { max: expect.closeTo(duration, 1) } } },
  ]);
});
