/** What the guides teach, done on files that the person has imported, and judged by what comes of it. */
import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import Ajv2020 from 'ajv/dist/2020.js';
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { agentGuide } from '#core/agent/documents/guides.ts';
import { projectSchema } from '#core/agent/schema/project-schema.ts';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import type { Served } from '#desktop/service/testing/served-project.ts';
import { vbrvGuide } from '#desktop/workspace/guides.ts';
import { builtTool, type ToolAnswer } from './support/built-tool.ts';
import { serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { onDisk, openServed } from './support/served-editor.ts';

// Each looks at many frames, which the browser draws in software.
vi.setConfig({ testTimeout: 300_000 });

const editor = serveEditor();
const vimbrel = builtTool();
const bench = createToolbench();
const films = filmFolder();
beforeAll(bench.listen);
afterAll(bench.close);
afterAll(films.dispose);

let service: Served;
let page: Page;
/**
 * Reads `service` at the time of the call, so it works only once the setup has opened the project.
 */
const run = (...args: string[]): Promise<ToolAnswer> => vimbrel(...args, '--project', service.root);

async function patch(operations: object[]): Promise<ToolAnswer> {
  // An answer that isn't both applied and ready fails here, with the tool's own error as the
  // message, so callers needn't check it again.
  const answer = await run('patch', JSON.stringify(operations), '--no-compare');
  expect(answer, answer.error).toMatchObject({ applied: true, ready: true });
  // Some examples lie behind the end of this short film.
  const warnings = (answer.warnings as string[] | undefined) ?? [];
  // Any other warning fails the test, since an example in a guide should run without one.
  expect(warnings.filter((text) => !text.includes('the output range still ends'))).toEqual([]);
  return answer;
}

beforeAll(async () => {
  // At 30 frames per second these 12 seconds are 360 frames. The tests below count on this, and on
  // the middle of the picture being at 960, 540.
  const document = { width: 1920, height: 1080, fps: 30, duration: 12, layers: [] };
  service = await bench.open({ 'project.vimbrel': document }, 'guided', { origins: [editor.address] });
  page = await openServed(editor, service);
  // Each film gets four seconds of moving pattern and a tone, because the tests judge both picture
  // and sound.
  const film = (name: string, source: string) =>
    films.ffmpeg(...['-f', 'lavfi', '-i', source], ...testTone(4), '-pix_fmt', 'yuv420p', '-shortest', name);
  film('beach.mp4', 'testsrc=s=320x180:d=4');
  film('forest.mp4', 'testsrc2=s=320x180:d=4');
  films.ffmpeg(...testPicture('1', 1, '320x180'), '-frames:v', '1', 'photo.png');
  // A disc of radius 50 around the middle of a 120 by 120 picture, transparent outside. At X=60,
  // Y=5 the distance is 55, so alpha is 0; at Y=20 it is 40, so alpha is 255. The contour examples
  // thus have an edge inside the picture to work on.
  const round = "geq=r=255:g=80:b=0:a='255*lt(hypot(X-60,Y-60),50)'";
  films.ffmpeg('-f', 'lavfi', '-i', `color=s=120x120,format=rgba,${round}`, '-frames:v', '1', 'logo.png');
  const names = ['beach.mp4', 'forest.mp4', 'photo.png', 'logo.png'];
  await page.setInputFiles('#uploadAssets', names.map(films.path));
  // Four files become six assets, because each of the two films brings its sound as an asset of
  // its own.
  await vi.waitFor(() => expect(onDisk(service).assets).toHaveLength(6), { timeout: 60_000 });

  // The ground that all tests stand on: beach from 0 to 4, forest from 4 to 8, logo and title from
  // 0 to 3, and a scene from 9 to 10 around the last logo. Registering the scene makes it an
  // asset, which `example` needs. Changing a time here changes the numbers expected below.
  await patch([
    { op: 'add', clip: { id: 'beach', src: source('beach.mp4'), trackId: 'main', timing: { start: 0 } } },
    { op: 'add', clip: { id: 'forest', src: source('forest.mp4'), trackId: 'main', timing: { start: 4 } } },
    { op: 'add', clip: { id: 'logo', src: source('logo.png'), timing: { start: 0, end: 3 } } },
    {
      op: 'add',
      clip: { id: 'title', trackId: 'titles', text: { content: 'Title' }, timing: { start: 0, end: 3 } },
    },
    { op: 'add', clip: { id: 'last', src: source('logo.png'), timing: { start: 9, end: 10 } } },
    { op: 'add', scene: { id: 'outro', name: 'Outro', start: 9, end: 10 } },
    { op: 'register', scene: 'outro' },
    { op: 'store', scene: 'outro' },
  ]);
}, 200_000);

// Each test's windows close with it.
beforeEach(async () => {
  // Opens the same project again through the same service, so the clips of the setup are still
  // there.
  if (page.isClosed()) page = await openServed(editor, service);
});

/**
 * Reads the project on the disk, not the page, and throws if no asset has the name.
 */
const source = (name: string) => onDisk(service).assets!.find((asset) => asset.name === name)!.src;
const guides = vbrvGuide() + agentGuide();
/**
 * With `m` the fences are found at the start of any line, indented or not, and with `s` the text
 * between them may span lines. The lazy group stops at the first closing fence, so neighbouring
 * blocks aren't joined.
 */
const blocks = (language: string) =>
  [...guides.matchAll(new RegExp(`^ *\`\`\`${language}\\n(.*?)^ *\`\`\``, 'gms'))].map(([, text]) => text!);

/** The first example that contains these words, with the names of this project. */
function example(words: string): object[] {
  // The guide of the workspace comes first in `guides`, so its example wins where both contain the
  // words.
  const found = blocks('json').find((text) => text.includes(words))!;
  // The replacements are worked out even if the example has none of these names, so the photo,
  // both films and a scene asset have to exist for every call. Each replaces only the first place
  // where its name stands.
  return JSON.parse(
    found
      .replace('ASSET_SRC', source('photo.png'))
      .replace('VIDEO_SRC', source('beach.mp4'))
      .replace('MUSIC_SRC', `${source('forest.mp4')}#audio`)
      .replace('SCENE_ASSET_ID', onDisk(service).assets!.find((asset) => asset.scene)!.id),
  );
}

/** Does what an example says, looks at it, and has the person take it back. */
async function tried(operations: object[], look: () => Promise<void>): Promise<void> {
  // Stays outside the `try`: when the patch fails there is nothing to undo, and the click would
  // take back an earlier step instead.
  await patch(operations);
  try {
    await look();
  } finally {
    // Runs even when `look` fails, so that one failed example doesn't spoil the next. One click
    // has to take back the whole patch, however many operations it has; the save then brings the
    // file in line, which `source` and `onDisk` read.
    await page.click('#undo');
    await run('save');
  }
}

/** The frame at a time, small and grey. */
async function pictureAt(time: number): Promise<Uint8Array> {
  // The result is 64 × 36 = 2304 bytes, one for each pixel. So small a picture evens out fine
  // noise but still shows a move. All calls write the same `small.raw`, so they have to run one
  // after another, never in a `Promise.all`.
  const { path } = await run('frame', `${time}`, '--width', '320');
  const small = ['-vf', 'scale=64:36,format=gray', '-f', 'rawvideo', 'small.raw'];
  films.ffmpeg('-i', join(service.root, path), ...small);
  return films.read('small.raw');
}

/** How much two pictures differ, from 0 to 255. */
const difference = (one: Uint8Array, other: Uint8Array) =>
  one.reduce((sum, value, index) => sum + Math.abs(value - other[index]!), 0) / one.length;

/**
 * The second picture is begun only when the first has been read, as the shared file requires.
 */
const changeBetween = async (from: number, to: number) =>
  difference(await pictureAt(from), await pictureAt(to));
/**
 * The box is left, top, right and bottom in pixels of the project. It is undefined when the layout
 * at this time doesn't have the clip.
 */
const boxAt = async (time: number, id: string) =>
  (await run('layout', `${time}`)).clips.find((clip: { id: string }) => clip.id === id)?.box;
const timesOf = async (id: string) => {
  // Throws when there is no such clip, so a clip that got lost can't pass as one without times.
  const { start, end } = (await run('state')).clips.find((clip: { id: string }) => clip.id === id);
  return [start, end];
};

test('what the person imported and an agent placed plays once, with its sound', async () => {
  // The patch of the setup placed only the film; its sound has come along under the id
  // `beach-audio`, with the same times.
  expect([await timesOf('beach'), await timesOf('beach-audio')]).toEqual([
    [0, 4],
    [0, 4],
  ]);
  const { clips } = await run('audio', 'beach-audio', 'forest-audio');
  // Silence would lie far below this, so both films are really heard.
  for (const { peakDb } of clips) expect(peakDb).toBeGreaterThan(-30);
  await tried(example('"wave-audio"'), async () => {
    const heard = (await run('audio', 'beach-audio', 'wave-audio')).clips;
    // A volume of 0.4 is 20 × log10(0.4), about -7.96 dB, against the sound at full volume.
    // Precision 0 allows a difference of less than 0.5 dB.
    expect(heard[1].peakDb).toBeCloseTo(heard[0].peakDb + 20 * Math.log10(0.4), 0);
  });
  const ducked = example('"duck"');
  const loudness = async (operations: object[]) => {
    // `tried` returns nothing, so the value measured while the example is in place is carried out
    // through this variable.
    let lufs = 0;
    await tried(operations, async () => {
      lufs = (await run('audio', 'music', '--from', '10', '--to', '14', '--loudness')).loudness.mix.lufs;
    });
    return lufs;
  };
  // The same example with its first -14 turned into 0 is the measure: all else is equal, so the
  // ducking alone has to make the mix at least 2 LUFS quieter.
  const plain = await loudness(JSON.parse(JSON.stringify(ducked).replace('-14', '0')));
  expect(await loudness(ducked)).toBeLessThan(plain - 2);
});

test('cameras move, and stay where they are told', async () => {
  // A still picture in front of all: whatever changes is the camera's work.
  const photo = {
    ...{ id: 'photo', src: source('photo.png'), timing: { start: 4, end: 8 } },
    placement: { x: 0, y: 0, scale: 1.25 },
  };
  // Aims the example's camera at the photo instead of the moving film. The photo is added by an
  // earlier operation of the same patch, so it exists when the camera looks for it.
  const camera = JSON.stringify(example('"viewToX"')).replace('"beach"', '"photo"');
  await tried([{ op: 'add', clip: photo }, ...JSON.parse(camera)], async () => {
    const [start, middle, end, later] = [
      ...[await pictureAt(4), await pictureAt(5)],
      ...[await pictureAt(5.9), await pictureAt(7)],
    ] as const;
    // The whole way of the camera is the scale for the other limits, so they don't depend on how
    // rich in contrast the photo is.
    const way = difference(start, end);
    expect(way).toBeGreaterThan(10);
    // At 5 seconds the move has to be under way: the picture already differs from the start by
    // more than a tenth of the whole way.
    expect(difference(start, middle)).toBeGreaterThan(way / 10);
    // After its end the camera stays, so a second later the picture is still close to it.
    expect(difference(end, later)).toBeLessThan(way / 3);
  });
  const effects = example('"viewToZoom": 1.6');
  await tried([{ op: 'add', clip: { ...photo, effects } }], async () => {
    const start = await pictureAt(4);
    // 5.95 and 6.05 lie just before and just after the change from one move to the next, so a jump
    // between the two would show.
    const held = await pictureAt(5.95);
    const way = difference(start, held);
    expect(way).toBeGreaterThan(10);
    // The second move begins where the first one held.
    expect(difference(held, await pictureAt(6.05))).toBeLessThan(way / 2);
    // At the end the camera is back near where it began.
    expect(difference(start, await pictureAt(7.95))).toBeLessThan(way / 2);
  });
});

test('clips are placed, named, timed and added as the examples say', async () => {
  await tried(example('"shift"'), async () => {
    const [left, top, right, bottom] = await boxAt(1, 'logo');
    // The middle of the picture is 960, 540. Moved 300 to the left and 120 - 40 = 80 down, the
    // middle of the logo has to be at 660, 620.
    expect([(left + right) / 2, (top + bottom) / 2]).toEqual([960 - 300, 540 + 120 - 40]);
    expect((await run('state')).clips.find(({ id }: { id: string }) => id === 'title').text).toBe(
      'New words',
    );
  });
  await tried(example('"caption"'), async () => {
    const { clips } = await run('layout', '1');
    const ids = clips.map(({ id }: { id: string }) => id);
    expect(ids.slice(0, 2)).toEqual(['caption', 'Rectangle']);
    // A strip over the full width, 180 pixels high, at the bottom edge. Reading it as the second
    // clip relies on the order checked just above.
    expect(clips[1].box).toEqual([0, 900, 1920, 1080]);
    expect(ids.indexOf('photo')).toBeGreaterThan(ids.indexOf('title'));
  });
  // Measured before the example is applied, as the width of the logo at rest.
  const [left, , right] = await boxAt(2, 'logo');
  await tried(example('"animationDuration"'), async () => {
    const widthAt = async (time: number) => {
      const box = await boxAt(time, 'logo');
      return (box[2] - box[0]) / (right - left);
    };
    // The logo grows from a fifth of its width to somewhat more than the whole, about 1.2 at 0.6
    // seconds, and then rests at exactly its own width.
    expect([await widthAt(0), await widthAt(0.6), await widthAt(2)]).toEqual([
      expect.closeTo(0.2, 2),
      expect.closeTo(1.2, 1),
      1,
    ]);
  });
  await tried(example('"toMarker"'), async () => {
    // Both clips lasted from 0 to 3 and still last three seconds, so they were moved and not
    // stretched.
    expect([await timesOf('title'), await timesOf('logo')]).toEqual([
      [1.5, 4.5],
      [2, 5],
    ]);
  });
  await tried(example('"ripple"'), async () => {
    // Forest began at 4 and now begins at 0: the gap in front of it has closed, and its sound has
    // moved along.
    expect([await timesOf('forest'), await timesOf('forest-audio')]).toEqual([
      [0, 4],
      [0, 4],
    ]);
  });
  await tried(example('"output"'), async () => {
    expect((await run('state')).output).toMatchObject({ start: 0, end: 8 });
  });
  await tried(example('"reframe"'), async () => {
    expect(await run('state')).toMatchObject({ width: 1080, height: 1920 });
  });
});

test('transitions, freezes and contours show', async () => {
  // A quarter of a second before beach ends. The transition pulls forest from 4 to 3.5, so this
  // time becomes the middle of the half second that both share.
  const before = await pictureAt(3.75);
  await tried(example('"transition"'), async () => {
    expect([await timesOf('forest'), await timesOf('forest-audio')]).toEqual([
      [3.5, 7.5],
      [3.5, 7.5],
    ]);
    expect(difference(before, await pictureAt(3.75))).toBeGreaterThan(1);
  });
  await tried(example('"freeze"'), async () => {
    expect(difference(before, await pictureAt(3.75))).toBeGreaterThan(1);
    // A frozen picture gives the very same bytes, so the difference is exactly 0. The times keep a
    // tenth of a second away from the edges of the freeze, and from 7.1 on the film has to move
    // again.
    expect(await changeBetween(6.1, 6.9)).toBe(0);
    expect(await changeBetween(7.1, 7.9)).toBeGreaterThan(0);
  });
  const plain = await pictureAt(1);
  // The first text is long because it has to pick one certain contour example out of the guide.
  for (const style of [
    '"contour", "clip": "logo", "style": "outline", "stroke": "#ffffff" }]',
    '"silhouette"',
  ]) {
    await tried(example(style), async () => {
      // An outline covers few of the 2304 pixels, so the limit is low: 0.1 on average is a sum of
      // about 230 grey steps.
      expect(difference(plain, await pictureAt(1))).toBeGreaterThan(0.1);
    });
  }
});

test('scenes are made, kept and used again', async () => {
  const scenes = async () => (await run('state')).scenes.map(({ id, name }: ToolAnswer) => name ?? id);
  await tried(example('"sceneOverflow": true'), async () => expect(await scenes()).toEqual(['Outro']));
  await tried(example('"transform"'), async () => {
    // One scene asset is from the setup, the other from this example.
    expect(onDisk(service).assets!.filter((asset) => asset.scene)).toHaveLength(2);
    const [left, top, right, bottom] = await boxAt(1, 'logo');
    // The logo has to lie within the upper left quarter, 960 by 540. One pixel more is allowed for
    // rounding.
    expect([left >= 0, top >= 0, right <= 961, bottom <= 541]).toEqual([true, true, true, true]);
  });
  await tried(example('"place-scene"'), async () => {
    expect(await scenes()).toHaveLength(2);
    // This time lies behind the 12 seconds of the project, where no other clip is, so the one clip
    // found is the placed scene.
    expect((await run('layout', '12.5')).clips).toHaveLength(1);
  });
});

test('a film that the person placed and cut in half does what an agent writes', async () => {
  const groups = async () => {
    const { clips } = await run('state');
    return clips.filter(({ kind }: { kind: string }) => kind === 'group');
  };
  // Frames are counted at 30 per second: 330 is second 11 and 360 is second 12.
  const goTo = async (frame: number) => {
    await page.fill('#frameNumber', `${frame}`);
    await page.press('#frameNumber', 'Enter');
  };
  // Where nothing else is seen or heard.
  await goTo(330);
  await page.locator('#assets [aria-label$=": beach.mp4"]').click({ button: 'right' });
  await page.getByRole('menuitem', { name: /에 배치$/ }).click();
  // A film placed by hand comes as a group that holds the picture and its sound, unlike the clips
  // that the setup added. The count therefore starts at none.
  await vi.waitFor(async () => expect(await groups()).toHaveLength(1), { timeout: 30_000 });
  await goTo(360);
  // Calls the button's own click in the page, which works even where the button can't be seen;
  // `page.click` would wait for that.
  await page.evaluate(() => document.getElementById('splitClip')!.click());
  await vi.waitFor(async () => expect(await groups()).toHaveLength(2), { timeout: 30_000 });
  await run('save');
  // Sorted by start, so that nothing depends on the order in which the state lists them. Four
  // seconds from 11 on, cut at 12, give 11 to 12 and 12 to 15.
  const [first, second] = (await groups()).sort((a: ToolAnswer, b: ToolAnswer) => a.start - b.start);
  expect([first, second].map(({ start, end }) => [start, end])).toEqual([
    [11, 12],
    [12, 15],
  ]);
  // Looks the sound up among the group's children, so it is the half that belongs to this group
  // and not the other one.
  const heardIn = async (group: ToolAnswer, from: number, to: number) => {
    const { clips } = await run('state');
    const sound = clips.find(({ id, kind }: ToolAnswer) => kind === 'audio' && group.children.includes(id));
    const answer = await run('audio', sound.id, '--from', `${from}`, '--to', `${to}`, '--loudness');
    return { id: sound.id, ...answer.loudness.clips[0] };
  };

  const shown = await pictureAt(12.5);
  const { id: sound, heardLufs } = await heardIn(second, 12, 15);
  // Null means that nothing is heard. The second half must be silent before the cut, though its
  // source has sound there.
  expect((await heardIn(second, 11, 12)).heardLufs).toBeNull();
  // The example is written for made-up ids and times. The quotes belong to the search, so
  // `"placed"` doesn't hit `"placed-sound"`. With the new numbers the part from 12 to 14.5 goes to
  // 20, and so ends at 22.5.
  const guided = JSON.stringify(example('"placed-sound"'))
    .replaceAll('"placed-sound"', `"${sound}"`)
    .replaceAll('"placed"', `"${second.id}"`)
    .replace('"end":15', '"end":14.5')
    .replace('"to":13', '"to":20');
  await tried(JSON.parse(guided), async () => {
    expect(await timesOf(second.id)).toEqual([20, 22.5]);
    // 12.5 and 20.5 both lie half a second after the start of the group, so the picture has to be
    // the same.
    expect(difference(shown, await pictureAt(20.5))).toBeLessThan(1);
    // Precision 0 lets the sound be 6 LUFS quieter, give or take half of one.
    expect((await heardIn(second, 20, 22.5)).heardLufs).toBeCloseTo(heardLufs - 6, 0);
    expect((await heardIn(second, 12, 15)).heardLufs).toBeNull();
  });
  // Again half a second into the group, now from 17, though the group has also become shorter.
  const timing = { op: 'set', clip: second.id, value: { timing: { start: 17, end: 19 } } };
  await tried([timing], async () => expect(difference(shown, await pictureAt(17.5))).toBeLessThan(1));
  // At double speed three seconds take 1.5, so the group ends at 13.5, and what was shown after
  // 0.5 seconds is shown after 0.25.
  await tried([{ op: 'set', clip: second.id, value: { groupSpeed: 2 } }], async () => {
    expect(await timesOf(second.id)).toEqual([12, 13.5]);
    expect(difference(shown, await pictureAt(12.25))).toBeLessThan(1);
  });
  // Removing one half with all it holds must leave the other half's picture as it was.
  await tried([{ op: 'remove', clip: first.id, cascade: true }], async () => {
    expect(difference(shown, await pictureAt(12.5))).toBeLessThan(1);
    expect(await groups()).toHaveLength(1);
  });
});

test('the script that applies a whole document runs as it stands', async () => {
  const [script] = blocks('sh').filter((text) => text.includes('createHash'));
  const program = join(films.path('.'), 'vimbrel');
  // The script calls `vimbrel` by name, so a small program of that name starts the built tool with
  // the Node that runs the tests. `"$@"` hands the arguments on unchanged, even with spaces in
  // them.
  writeFileSync(program, `#!/bin/sh\nexec "${process.execPath}" "${vimbrel.path()}" "$@"\n`, { mode: 0o755 });
  // The folder with this program comes first in the path, ahead of any `vimbrel` that is installed
  // on the machine.
  const env = {
    ...process.env,
    ...{ PATH: `${films.path('.')}${delimiter}${process.env.PATH}`, WORKDIR: service.root },
  };
  const { stdout } = await promisify(execFile)('sh', ['-c', script!], { env });
  // The script may print nothing besides this one JSON value, or the parsing fails.
  expect(JSON.parse(stdout)).toEqual({ applied: expect.stringMatching(/^[\da-f]{64}$/) });
  // Nothing takes this change back, unlike with `tried`, so the next test reads the project with
  // the new name.
  expect(onDisk(service).layers![0]!.name).toBe('New name');
});

test('the schema accepts the clips that the editor saves', async () => {
  const { layers, ...project } = onDisk(service);
  const validate = new Ajv2020({ strictRequired: false, strictTypes: false }).compile(projectSchema());
  // Texts, lamps and focus clips are saved with a picture, which the schema forbids and the editor ignores.
  const written = layers!.map(({ src, ...clip }) => (clip.text ? clip : { ...clip, src }));
  // The other fields go in as they were saved; only the layers are put back in their cleaned form.
  validate({ ...project, layers: written });
  expect(validate.errors).toBeNull();
});
