/*
 * Creates projects on disk below one shared temporary folder and reads back what was written. Each
 * test that writes a project uses a parent folder of its own, so their results don't collide. The
 * two template tests share the sample assets, which `sampleFolder` writes anew for each. The last
 * test needs `ffmpeg` on the path.
 */
import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { picture } from '../service/testing/served-project.ts';
import { createProject, createVideoProject, projectFolderName } from './new-project.ts';
import { projectRootFor } from './project-root.ts';
import { copySamples, fitVideoRanges } from './template-media.ts';

/**
 * The system's temporary folder can itself be a link, as on macOS. With the real path, results can
 * be compared as strings.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'new-')));
afterAll(() => rmSync(folder, { recursive: true }));

// A run of forbidden characters becomes one underscore, and leading dots and spaces go, which may
// leave nothing. The cut at 120 characters doesn't touch 80 Hangul syllables; their shortening to
// 73, which is 219 bytes in UTF-8, comes from `fileNameStart`.
test.each([
  ['a/b:c', 'a_b_c'],
  ['x//y', 'x_y'],
  ['...', ''],
  ['  ', ''],
  [' ..', ''],
  ['///', '_'],
  ['x'.repeat(200), 'x'.repeat(120)],
  ['가'.repeat(80), '가'.repeat(73)],
])('the file of a project named %j', (name, expected) => {
  expect(projectFolderName(name)).toBe(expected);
});

test('a new project never replaces a file', async () => {
  const project = { parent: join(folder, 'new'), name: 'Film', preset: 'vertical', lang: 'en' } as const;
  const file = await createVideoProject(project);
  expect(await projectRootFor(file)).toBe(file);
  await expect(createVideoProject(project)).rejects.toThrow('A project with that name already exists');
  await expect(createVideoProject({ ...project, name: '.' })).rejects.toThrow('Enter a project name');
  // Plain objects inherit `constructor`, so only a check for own keys refuses it as a preset.
  await expect(createVideoProject({ ...project, name: 'B', preset: 'constructor' })).rejects.toThrow(
    'Unknown preset',
  );
});

/** Stands for the sample pictures and films: no program can tell the length of these. */
function sampleFolder(): string {
  const assets = join(folder, 'assets');
  for (const name of ['photos', 'videos']) mkdirSync(join(assets, name), { recursive: true });
  for (const name of [
    'blank.png',
    'photos/misty-road.jpg',
    'photos/bay-beach.jpg',
    'photos/mountain-lake.jpg',
  ]) {
    writeFileSync(join(assets, name), picture(name));
  }
  writeFileSync(join(assets, 'videos/beach-sunset.mp4'), 'film');
  return assets;
}

test('a project from a template brings its media along', async () => {
  const options = { parent: join(folder, 'from'), assetsRoot: sampleFolder(), lang: 'en' as const };
  // With a template given, `createProject` doesn't look at `preset`, so `4k` changes nothing here.
  const made = await createProject({
    ...options,
    name: ' Lake/s ',
    template: 'lake-trail-peak',
    preset: '4k',
  });
  expect(made).toBe(join(options.parent, 'Lake_s'));
  const text = readFileSync(join(made, 'project.vimbrel'), 'utf8');
  // The document keeps the name with its slash, only trimmed; the underscore is for the folder
  // alone. The single space before each key is the indent given to `JSON.stringify`.
  expect(text).toMatch(/^\{\n "name": "Lake\/s",\n "duration": 7.5,/);
  expect(text).not.toContain('/image-effects/');
  expect(readdirSync(join(made, 'media')).sort()).toEqual([
    'bay-beach.jpg',
    'blank.png',
    'misty-road.jpg',
    'mountain-lake.jpg',
  ]);
  // Untrimmed or not, both names lead to the folder `Lake_s`, which has files by now. That is
  // checked before any content is made.
  await expect(createProject({ ...options, name: 'Lake/s' })).rejects.toMatchObject({
    code: 'FOLDER_EXISTS',
    message: 'A folder with that name already has files',
  });
  await expect(createVideoProject({ ...options, name: 'A', template: 'toString' })).rejects.toThrow(
    'Unknown template: toString',
  );

  const sale = await createProject({ ...options, name: 'Sale', template: 'summer-sale' });
  const [{ video }] = JSON.parse(readFileSync(join(sale, 'project.vimbrel'), 'utf8')).layers;
  // The text written as `beach-sunset.mp4` has no length to measure, so this range is not taken
  // from the file.
  expect(video).toMatchObject({ start: 0, end: 5.133333, duration: 5.133333 });
});

test("a template's film plays no further than its file goes", async () => {
  const assets = sampleFolder();
  const film = join(assets, 'videos/beach-sunset.mp4');
  const source = ['-f', 'lavfi', '-i', 'color=red:size=32x18:rate=10:duration=2'];
  // `sampleFolder` has already put a file there, and `-y` lets ffmpeg replace it. The new one
  // lasts two seconds, 20 frames at 10 a second.
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...source, film]);
  // The first layer asks for 2.1 seconds of a film of 2, and starting at 3 it would lie past the
  // end: it becomes 0 to 2. The second has no `src` to look up and gets 0 to 5. The third has no
  // `video` and must not gain one.
  const layers = [{ src: 'media/a.mp4', video: { start: 3, end: 5.1 } }, { video: {} }, { text: {} }];
  await fitVideoRanges(layers, new Map([['media/a.mp4', 'videos/beach-sunset.mp4']]), assets);
  expect(layers.map(({ video }) => video)).toEqual([
    { start: 0, end: 2, duration: 2 },
    { start: 0, end: 5, duration: 5 },
    undefined,
  ]);
  await expect(copySamples(new Map([['media/a', '../secret']]), assets, folder)).rejects.toThrow(
    'Bad template media: ../secret',
  );
});
