/*
 * Drives the asset routes of a served project over HTTP and then reads the saved project back to
 * see what became of its clips and library. Films are made once with ffmpeg, while `open` writes
 * and serves a new project for each test and puts it into the shared `service`. So a test has to
 * open its project before it calls `change`, which posts against the revision the library has at
 * that moment. Deletions take a second step, in which `resolveAssetDeletion` gives the person's
 * answer. The tests need ffmpeg and zipinfo on the machine.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { packFolder } from '../packages/packing.ts';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
const films: Record<string, Buffer> = {};
beforeAll(() => {
  // What follows the seconds goes behind the inputs as an output option: `-an` drops the sound
  // there, so the silent film differs from the long one only by that.
  for (const [name, seconds, ...more] of [
    ['long', '4'],
    ['short', '1'],
    ['silent', '4', '-an'],
  ] as const) {
    const file = join(workshop.folder, `${name}.mp4`);
    const picture = ['-f', 'lavfi', '-i', `testsrc=s=64x48:r=10:d=${seconds}`];
    const sound = ['-f', 'lavfi', '-i', `sine=d=${seconds}`];
    execFileSync('ffmpeg', [
      '-v',
      'error',
      ...picture,
      ...sound,
      '-preset',
      'ultrafast',
      '-shortest',
      ...more,
      file,
    ]);
    films[name] = readFileSync(file);
  }
});
afterAll(workshop.close);

const asset = (id: string, src: string, more = {}) => ({ id, name: id, src, ...more });
let service: Served;
/**
 * Numbers the folders, so that no test meets the files of an earlier one.
 */
let count = 0;
async function open(project: object, files: Record<string, Uint8Array> = {}): Promise<void> {
  // Both pictures are written even when the project names neither, so they turn up in listings of
  // the media folder. Files given by the test come last and would win over them.
  const media = { 'media/a.png': picture('a'), 'media/b.png': picture('b'), ...files };
  service = await workshop.serve(workshop.write({ 'project.vimbrel': project, ...media }, `${++count}`));
}

/** As an agent: based on the library's present revision. */
async function change(route: string, body?: Uint8Array) {
  // The revision is fetched for every call, since each successful change makes the former one
  // outdated. A test for an outdated revision has to send its own header instead.
  const { revision } = (await service.call('GET', 'assets')).json;
  return service.call('POST', `assets/${route}`, { body, headers: { 'If-Match': revision } });
}

describe('the library', () => {
  // Only the first picture is on the timeline, so the second one is the unused asset.
  const project = {
    layers: [{ id: 'clip', src: 'media/a.png' }],
    assets: [asset('a', 'media/a.png'), asset('b', 'media/b.png')],
  };
  beforeEach(() => open(project));

  test('tells what is used, and hands out its files', async () => {
    const { assets, revision } = (await service.call('GET', 'assets')).json;
    expect(assets.map(({ id, used }: { id: string; used: boolean }) => [id, used])).toEqual([
      ['a', true],
      ['b', false],
    ]);
    // Library and project share one revision: a save of the timeline also outdates what an agent
    // knows of the library.
    expect(revision).toBe((await service.read()).revision);
    expect((await service.call('GET', 'assets/a/content')).bytes).toEqual(picture('a'));
    expect((await service.call('GET', 'assets/a')).json.media).toMatchObject({ size: picture('a').length });
    expect((await service.call('GET', 'assets/nobody')).status).toBe(404);
  });

  test('takes a file in once', async () => {
    const first = await change('import?name=new.png', picture('new'));
    expect(first.json).toMatchObject({ deduplicated: false, asset: { name: 'new.png' } });
    // The same bytes under another name give back the first asset, so content decides and the
    // first name stays. The count of three is the two from the start and this one.
    const second = await change('import?name=again.png', picture('new'));
    expect(second.json).toMatchObject({ deduplicated: true, asset: first.json.asset });
    expect((await service.read()).project.assets).toHaveLength(3);
  });

  // All routes get the same text as their body. The first fails by its extension, the next two
  // have a fitting one but content that is no medium, and the last two name an asset or an action
  // that doesn't exist.
  test.each([
    ['import?name=x.exe', 400],
    ['import?name=x.png', 422],
    ['import?name=x.mp4', 422],
    ['replace?name=x.png&id=nobody', 404],
    ['explode?name=x.png', 404],
  ])('refuses %s', async (route, status) => {
    expect((await change(route, Buffer.from('no medium at all'))).status).toBe(status);
    // A refusal must leave the document as it was, with no half-made asset in it.
    expect((await service.read()).project).toEqual(project);
  });

  test('refuses a change of a library that moved on', async () => {
    const headers = { 'If-Match': 'old' };
    const late = await service.call('POST', 'assets/import?name=a.png', { body: picture('x'), headers });
    expect([late.status, late.text]).toEqual([412, 'The project changed; list assets again']);
  });
});

describe('a deletion', () => {
  beforeEach(() =>
    open({
      layers: [{ id: 'clip', src: 'media/a.png' }],
      assets: [asset('a', 'media/a.png'), asset('b', 'media/b.png')],
    }),
  );
  // Asking again for the same asset returns the request that exists, with its present status, so
  // this serves both to make one and to look it up.
  const request = async () => (await change('remove?id=b')).json.request;

  test('waits for the person, who allows it', async () => {
    const asked = await change('remove?id=b');
    // Nothing is removed at this point; the answer only hands out the request that the person has
    // to decide on.
    expect(asked).toMatchObject({ status: 202, json: { pending: true, removed: false } });
    // The editor saves what it knows of the file by now.
    const { project, revision } = await service.read();
    // Dimensions say nothing new about which asset it is. The request keeps its id across this
    // save, although the project's revision has changed, and can still be allowed.
    project.assets[1].dimensions = { width: 1, height: 1 };
    await service.save(project, revision);
    expect((await request()).id).toBe(asked.json.request.id);
    const outcome = await service.resolveAssetDeletion(asked.json.request.id, 'allow');
    expect(outcome).toMatchObject({ removed: 'b', request: { status: 'approved' } });
    expect((await service.read()).project.assets).toHaveLength(1);
    expect((await service.call('GET', 'asset-deletions')).json.requests).toMatchObject([
      { status: 'approved' },
    ]);
  });

  test('that was denied stays denied, until the asset changes', async () => {
    const { id } = await request();
    await service.resolveAssetDeletion(id, 'deny');
    // The agent gets the denied request back under the same id and can't put the question again by
    // repeating the call.
    expect(await request()).toMatchObject({ id, status: 'denied' });
    const { project, revision } = await service.read();
    // A new name is what the person hasn't judged yet, so the next call opens a fresh pending
    // request under that name.
    project.assets[1].name = 'renamed';
    await service.save(project, revision);
    expect(await request()).toMatchObject({ status: 'pending', name: 'renamed' });
  });

  test('is void when the asset is no longer the one that the person saw', async () => {
    const { id } = await request();
    const { project, revision } = await service.read();
    // Unlike the dimensions above, the name is part of what was shown to the person, so their
    // consent no longer covers this asset.
    project.assets[1].name = 'renamed';
    await service.save(project, revision);
    expect(await service.resolveAssetDeletion(id, 'allow')).toMatchObject({ request: { status: 'stale' } });
    expect((await service.read()).project.assets).toHaveLength(2);
  });

  test('is impossible while anything uses the asset', async () => {
    expect((await change('remove?id=a')).text).toBe('Asset is used by the timeline or undo history');
    const { id } = await request();
    const { project, revision } = await service.read();
    // The asset was free when the request was made and is used when the answer comes, so use has
    // to be checked at both moments.
    project.layers.push({ id: 'second', src: 'media/b.png' });
    await service.save(project, revision);
    await expect(service.resolveAssetDeletion(id, 'allow')).rejects.toThrow('Asset is now used');
    await expect(service.resolveAssetDeletion('nobody', 'allow')).rejects.toThrow('Unknown asset deletion');
  });
});

test('a film can be replaced by a shorter one, also where only its sound plays', async () => {
  // This clip plays 2–4 s and freezes at 3 s, all of it beyond the end of the one-second film that
  // replaces the file. It is muted and marked as having no sound, which must stay so although the
  // new film has some.
  const video = { duration: 4, start: 2, end: 4, freeze: 3, muted: true, hasAudio: false };
  const clips = [
    { id: 'clip-audio', src: 'media/film.mp4#audio', video: { duration: 4, start: 0, end: 3.5 } },
    { id: 'clip', src: 'media/film.mp4', video, poster: 'data:,', dimensions: { width: 64, height: 48 } },
    { id: 'loud', src: 'media/film.mp4', video: { duration: 4, start: 0, end: 4, hasAudio: true } },
  ];
  const photo = { id: 'photo', src: 'media/b.png', dimensions: { width: 9, height: 9 } };
  const frame = { width: 1280, height: 720, fps: 30, durationInFrames: 120, scenes: [] };
  // The scene holds the same clips as the timeline, and a photo from another file. A replacement
  // has to reach these copies inside the library as well.
  const scene = { ...frame, layers: [...clips, photo] };
  await open(
    {
      layers: clips,
      assets: [
        asset('film', 'media/film.mp4', { nameKey: 'old' }),
        asset('scene', 'media/a.png', { scenePath: 'scene/Scene', scene }),
        asset('photo', photo.src),
      ],
    },
    { 'media/film.mp4': films.long! },
  );
  const { status, json } = await change('replace?id=film&name=short.mp4&displayName=Short', films.short);
  expect([status, json.replaced]).toEqual([200, true]);
  const { layers, assets } = (await service.read()).project;
  // The sound-only clip moves to the new file and keeps its `#audio` ending; without that it would
  // turn into a picture.
  expect(layers[0].src).toBe(`${layers[1].src}#audio`);
  // The end of 3.5 s is cut to the new length of about 1 s. In the next clip the start falls back
  // from 2 to 0 and the freeze from 3 to about 1.
  expect(layers[0].video.end).toBeCloseTo(1, 1);
  expect(layers[1].video).toMatchObject({ start: 0, freeze: expect.closeTo(1, 0), hasAudio: false });
  const dimensions = { width: 64, height: 48 };
  // Of one that isn't whole the editor would make the sound a clip of its own.
  expect(layers[2], 'which plays its own sound').toMatchObject({ dimensions, video: { hasAudio: true } });
  expect(json.warnings).toContainEqual(expect.stringContaining('clip clip played 2–4 s of the old file'));
  // The poster was a picture of the old file.
  expect(layers[1]).not.toHaveProperty('poster');
  // Of the clips in a saved scene the editor finds out nothing by itself.
  const [sound, ...pictures] = layers;
  // The sound gets no dimensions, the two film clips do. The photo has to come out unchanged,
  // since it shows another file.
  const whole = pictures.map((clip: object) => ({ ...clip, dimensions }));
  expect(assets[1].scene.layers).toEqual([sound, ...whole, photo]);
  // A name given with the replacement counts as the person's own, so the key of the former name
  // has to go.
  expect(assets[0]).toMatchObject({ name: 'Short', nameCustom: true, src: layers[1].src });
  expect(assets[0]).not.toHaveProperty('nameKey');
  expect(assets[0], 'whose sound the editor lists').not.toHaveProperty('video');

  // The photo is shown only within the scene. Its clip has to become a film clip there, with the
  // film's size in place of 9 by 9 and with its sound on.
  await change('replace?id=photo&name=film.mp4', films.long);
  const [, { scene: now }] = (await service.read()).project.assets;
  expect(now.layers.at(-1)).toMatchObject({
    dimensions,
    video: { duration: 4, muted: false, hasAudio: true },
  });
});

test('a file that took the place of another one and is in the library, too, stays there when that changes again', async () => {
  await open({
    layers: [{ id: 'clip', src: 'media/a.png' }],
    assets: [asset('a', 'media/a.png'), asset('b', 'media/b.png')],
  });
  const { asset: added } = (await change('import?name=new.png', picture('new'))).json;
  // One after the other, as each needs the revision left by the one before. The first gives asset
  // a the very file that was just imported, so two entries share it; the second must then move
  // only asset a on.
  for (const name of ['new', 'newer']) await change(`replace?id=a&name=${name}.png`, picture(name));
  const { layers, assets } = (await service.read()).project;
  expect(assets.slice(1)).toEqual([asset('b', 'media/b.png'), added]);
  expect(layers[0].src).toBe(assets[0].src);
  expect(assets[0].src).not.toBe(added.src);
});

test('no sound takes the place of a picture or comes in with it, and of a film only the sound takes that of a sound', async () => {
  const tone = join(workshop.folder, 'tone.mp3');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=1', tone]);
  await open(
    { layers: [], assets: [asset('a', 'media/a.png'), asset('tone', 'media/tone.mp3')] },
    { 'media/tone.mp3': readFileSync(tone) },
  );
  // No clip uses asset a, so the refusal comes from the kind of the asset alone.
  const refused = await change('replace?id=a&name=tone.mp3', readFileSync(tone));
  expect([refused.status, refused.text]).toEqual([422, 'Asset a is a picture, and the new file has none']);
  // The refused sound isn't left behind in the media folder.
  expect(readdirSync(join(service.root, 'media'))).toEqual(['a.png', 'b.png', 'tone.mp3']);
  const { json } = await change('replace?id=tone&name=film.mp4', films.short);
  expect(json.asset.src).toMatch(/\.mp4#audio$/);
});

test('half of a cut film shows the end of a shorter file that takes its place', async () => {
  const during = (start: number, end: number) => ({ timing: { start, end } });
  // The film runs at 3–7 s of the timeline, but its group is trimmed to 6–7 s. At speed 1 that
  // second shows 3–4 s of the film.
  const film = { src: 'media/film.mp4', groupId: 'half', ...during(3, 7) };
  const video = { duration: 4, fps: 10, start: 0, end: 4, speed: 1, loop: false };
  await open(
    {
      ...{ fps: 10, duration: 10 },
      layers: [
        { id: 'half', group: true, src: 'media/a.png', groupTrimmed: true, groupSpeed: 1, ...during(6, 7) },
        { id: 'seen', ...film, video },
        { id: 'heard', ...film, src: 'media/film.mp4#audio', video },
      ],
      assets: [asset('film', film.src)],
    },
    { 'media/film.mp4': films.long! },
  );
  const { status, json } = await change('replace?id=film&name=short.mp4', films.short);
  expect([status, json.replaced]).toEqual([200, true]);
  const [half, ...members] = (await service.read()).project.layers;
  expect(half.timing).toEqual({ start: 6, end: 7 });
  // One second of timeline stays, and the new film has just one second, so 0–1 s of it plays at
  // 6–7 s. Picture and sound have to agree on this.
  for (const { timing, video: part } of members) {
    expect([timing, part.start, part.end]).toEqual([half.timing, expect.closeTo(0, 1), expect.closeTo(1, 1)]);
  }
  expect(json.warnings).toContainEqual(expect.stringContaining('clip seen played 3–4 s of the old file'));

  // A longer one has what both halves had, and they play on without a jump.
  const longer = await change(`replace?id=film&name=film.mp4`, films.long);
  expect(longer.json.warnings).toContainEqual(
    expect.stringContaining('plays 3–4 s of the new one, as before'),
  );
  const again = (await service.read()).project.layers;
  // The range returns to 3–4 s, not to the 0–1 s it had in between, so the second replacement
  // undoes the shortening of the first.
  expect(again[1].video).toMatchObject({ start: 3, end: 4 });
  expect(again[1].video.former).toBeUndefined();
});

test('a silent film leaves the old sound in place, which can be replaced alone', async () => {
  const film = { src: 'media/film.mp4', video: { duration: 4, start: 0, end: 4 } };
  const sound = { ...film, src: 'media/film.mp4#audio' };
  await open(
    {
      layers: [
        { id: 'seen', ...film },
        { id: 'heard', ...sound },
      ],
      assets: [
        asset('film', film.src, { audioAssetId: 'sound', video: film.video }),
        asset('sound', sound.src),
      ],
    },
    { 'media/film.mp4': films.long! },
  );
  const { json } = await change('replace?id=film&name=silent.mp4', films.silent);
  expect(json.warnings).toEqual(['clip heard goes on with the sound of the old file: the new one has none']);
  const [seen, heard] = (await service.read()).project.layers;
  // The sound clip still points to the old film, which therefore stays in use after its picture
  // was replaced.
  expect(heard).toMatchObject(sound);
  // The link would tie the new silent film to a sound that isn't its own.
  expect(json.asset).not.toHaveProperty('audioAssetId');
  const refused = await change('replace?id=sound&name=silent.mp4', films.silent);
  expect([refused.status, refused.text]).toEqual([422, 'Asset sound is a sound, and the new file has none']);
  expect((await change('replace?id=sound&name=short.mp4', films.short)).status).toBe(200);
  const { layers } = (await service.read()).project;
  // Replacing the sound alone must leave the picture clip exactly as the silent film made it.
  expect(layers[0]).toEqual(seen);
  // The lookahead rules out the old film's name, so the sound now comes from a file of its own.
  expect(layers[1].src).toMatch(/^media\/(?!film).*#audio$/);
  // Of one that has its own again the editor lists that, as of a new one.
  const heardAgain = await change('replace?id=film&name=film.mp4', films.long);
  expect(heardAgain.json.asset).not.toHaveProperty('video');
});

test('a whole project joins the library as a scene, and leaves it as a package', async () => {
  const inner = workshop.write(
    {
      'project.vimbrel': {
        ...{ version: 2, width: 640, height: 360, fps: 30, durationInFrames: 60, scenes: [] },
        layers: [
          {
            id: 'in',
            src: 'photo.png',
            dimensions: { width: 1, height: 1 },
            placement: { x: 0, y: 0, scale: 1 },
          },
        ],
      },
      'photo.png': picture('inner'),
    },
    'inner',
  );
  // The colon is there to show that a file name isn't taken over as it stands: the path of the
  // scene must not contain one.
  const file = join(workshop.folder, 'Intro: one.vbrv');
  await packFolder(inner, file, { contentAddressed: true });
  await open({ layers: [] });
  const { status, json } = await change('import?name=Intro%3A%20one.vbrv', readFileSync(file));
  expect(status).toBe(200);
  expect(json.asset).toMatchObject({ kind: 'scene', scene: { width: 640 } });
  expect(json.asset.scenePath).toMatch(/^scene\/[^:]+$/);
  // The scene's picture has to be stored as a file; inlined as a data URL it would swell the
  // document.
  expect(JSON.stringify((await service.read()).project)).not.toContain('data:');

  const { bytes } = await service.call('GET', `assets/${json.asset.id}/content`);
  const copy = workshop.write({ 'copy.vbrv': bytes }, 'copies');
  // The handed-out package names its picture by 64 hex digits, as a content-addressed one does,
  // and no longer photo.png.
  expect(execFileSync('zipinfo', ['-1', join(copy, 'copy.vbrv')]).toString()).toMatch(
    /media\/[0-9a-f]{64}\.png/,
  );
  // Opening the package as a project shows that it is complete by itself.
  expect((await (await workshop.serve(join(copy, 'copy.vbrv'))).read()).project.layers).toHaveLength(1);

  // The scene lies only in the library and on no timeline, so it counts as unused and may go.
  const { request } = (await change(`remove?id=${json.asset.id}`)).json;
  expect(await service.resolveAssetDeletion(request.id, 'allow')).toMatchObject({ removed: json.asset.id });
});

test('a project that nobody has edited yet joins the library as a whole scene', async () => {
  const layers = [
    { id: 'photo', src: 'photo.png', timing: { start: 1, end: 3 } },
    { id: 'words', text: { content: 'Words' }, placement: { x: 20, scale: 0.5 } },
    { id: 'lamp', lamp: { kind: 'glow' } },
  ];
  // The project names neither a frame rate nor a duration. The photo ends last, at 3 s, which
  // makes the 90 frames expected below, 30 for each second.
  const files = { 'project.vimbrel': { width: 640, height: 360, layers }, 'photo.png': picture('new') };
  const file = join(workshop.folder, 'New.vbrv');
  await packFolder(workshop.write(files, 'new'), file, { contentAddressed: true });
  await open({ layers: [] });
  const { scene } = (await change('import?name=New.vbrv', readFileSync(file))).json.asset;
  // The empty objects ask nothing of the last two clips except that they exist; the array must
  // still have exactly three.
  expect(scene).toMatchObject({
    durationInFrames: 90,
    layers: [{ dimensions: { width: 1, height: 1 } }, {}, {}],
  });
  // It is drawn and placed by whoever opens it.
  expect(scene.layers[1]).toMatchObject({ placement: { x: 20, scale: 0.5 } });
  expect(scene.layers[1]).not.toHaveProperty('src');
  expect(JSON.stringify((await service.read()).project)).not.toContain('data:');
});
