/** The guides teach only what works. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { expandAgentProject, textsToDraw } from '#core/agent/agent-project.ts';
import { playingFile } from '#core/agent/clip-media.ts';
import { registerStoredMedia } from '#core/agent/stored-documents.ts';
import { GROUP_SOURCE } from '#core/document/group-model.ts';
import { normalizeProject } from '#core/document/project.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import { type StoredProject, sourcesOf } from '#core/files/package.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { createToolbench } from '../cli/testing/tool.ts';
import { PIXEL, type Served } from '../service/testing/served-project.ts';
import { agentGuideFiles, vbrvGuide } from './guides.ts';

const bench = createToolbench();
afterAll(bench.close);

/**
 * The first of the guide files is the text that the init test expects in AGENTS.md.
 */
const folderGuide = String(agentGuideFiles()[0]!.data);
const guides = vbrvGuide() + folderGuide;
/**
 * Fences may be indented, as in a list. The lazy match ends a block at the next fence, and the s
 * flag lets it run over several lines.
 */
const blocks = (language: string) =>
  [...guides.matchAll(new RegExp(`^ *\`\`\`${language}\\n(.*?)^ *\`\`\``, 'gms'))].map(([, text]) => text!);
/**
 * Parsed while the file loads, because test.each needs its rows before beforeAll runs. An example
 * that is not valid JSON therefore fails the whole file.
 */
const examples = blocks('json').map((text) => JSON.parse(text));
/**
 * Being an array is not enough: the effects example is one as well, but its entries have no op.
 */
const isPatch = (example: unknown) => Array.isArray(example) && 'op' in example[0];

let service: Served;
beforeAll(async () => {
  const during = (start: number, end: number) => ({ timing: { start, end } });
  const dimensions = { width: 64, height: 64 };
  // The clip plays seconds 1 to 5 of a file of 8, so 3 seconds remain behind its end. A test below
  // makes clips 2 seconds longer, which takes this one to 7 and still inside the file.
  const film = {
    src: 'media/film.mp4',
    trackId: 'main',
    dimensions,
    video: { duration: 8, start: 1, end: 5, loop: false },
  };
  const sound = { ...film, src: 'media/film.mp4#audio', trackId: 'main-audio' };
  const project = {
    ...{ width: 1920, height: 1080, fps: 30, duration: 20 },
    layers: [
      { id: 'beach', ...film, ...during(0, 4) },
      { id: 'forest', ...film, ...during(4, 8) },
      { id: 'beach-audio', ...sound, ...during(0, 4) },
      { id: 'forest-audio', ...sound, ...during(4, 8) },
      { id: 'logo', src: 'media/logo.png', dimensions, ...during(0, 3) },
      { id: 'title', trackId: 'titles', text: { content: 'Title' }, dimensions, ...during(0, 3) },
      { id: 'placed', group: true, dimensions, ...during(12, 16) },
      { id: 'placed-video', groupId: 'placed', ...film, trackId: 'placed-v', ...during(12, 16) },
      { id: 'placed-sound', groupId: 'placed', ...sound, trackId: 'placed-s', ...during(12, 16) },
      { id: 'last', src: 'media/logo.png', dimensions, sceneId: 'outro', ...during(9, 10) },
    ],
    scenes: [{ id: 'outro', name: 'Outro', start: 9, end: 10 }],
  };
  // Writing the picture first also makes the media folder, which ffmpeg would not create for its
  // output.
  const folder = bench.write({ 'media/logo.png': PIXEL }, 'film');
  // Each source needs its own -f and -i. Together they give one file with 8 seconds of picture at
  // 5 frames a second and a tone, the same values that opened() states for it.
  const inputs = ['color=s=64x64:r=5:d=8', 'sine=d=8'].flatMap((input) => ['-f', 'lavfi', '-i', input]);
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, join(folder, 'media/film.mp4')]);
  service = await bench.open({ 'project.vimbrel': project }, 'film');
  await bench.listen();
  // The project above gives its scene no assetId, but filledIn has to put one in for
  // SCENE_ASSET_ID. So the scene is stored before the tests begin.
  await bench.run(['patch', '{"op":"store","scene":"outro"}', '--no-compare', '--project', service.root]);
});

/** What the guide leaves to the agent. */
const filledIn = (patch: object[], { scenes }: Project) =>
  JSON.stringify(patch)
    .replace('SCENE_ASSET_ID', scenes[0]!.assetId!)
    .replace('ASSET_SRC', 'media/logo.png')
    .replace('VIDEO_SRC', 'media/film.mp4')
    .replace('MUSIC_SRC', 'media/film.mp4#audio');
const patchBy = async (input: string, mode: string) =>
  (await bench.run(['patch', '-', mode, '--project', service.root], { input })).result;

/** The document as the editor opens it. */
function opened(document: StoredProject): Project {
  registerStoredMedia(document);
  const size = { width: 64, height: 64 };
  const film = { duration: 8, fps: 5, hasAudio: true };
  // The pattern has no end anchor, so the film's '#audio' source is left out along with the film,
  // which playingFile describes. Other sources get nothing but a size.
  const media = new Map([
    ['media/film.mp4', playingFile('media/film.mp4', { ...film, dimensions: size })],
    ...sourcesOf(document).flatMap((src) =>
      /\.mp4/.test(src) ? [] : [[src, { src, dimensions: size }] as const],
    ),
  ]);
  // No text is really drawn: every text clip gets the same source of 64 by 64.
  const drawn = { src: GROUP_SOURCE, dimensions: size };
  const texts = new Map(textsToDraw(document).map(({ clip }) => [clip.id, drawn]));
  return normalizeProject(expandAgentProject(document, { media, texts }));
}

// A row that is an array is spread over the arguments, and the rest parameter gathers the
// operations into a patch again. A dry run leaves the shared project as it was.
test.each(examples.filter(isPatch))('patch %# is valid and warns of nothing', async (...patch) => {
  const input = filledIn(patch, (await service.read()).project);
  expect(await patchBy(input, '--dry-run')).toMatchObject({ valid: true, errors: [], warnings: [] });
});

// Runs the same steps twice from the same start, the second time with a save from the editor
// between the patch and the lengthening. Both passes must end with the same effect ranges.
test.each(examples.filter(isPatch))(
  'what patch %# adds goes on with longer clips, also when the person has edited the project in between',
  async (...patch) => {
    const { project: began } = await service.read();
    // Reads the revision just before saving, since the patches have changed the project in the
    // meantime.
    const save = async (project: object) =>
      expect((await service.save(project, (await service.read()).revision)).status).toBe(204);
    const outcomes: object[] = [];
    for (const isEdited of [false, true]) {
      expect(await patchBy(filledIn(patch, began), '--no-compare')).toMatchObject({ applied: true });
      const { project } = await service.read();
      const live = opened(project);
      live.markers = [{ id: 'seen', time: 1, name: 'Seen' }];
      if (isEdited) await save({ ...withOpenEnds(live), assets: project.assets });
      // Opening can add layers that the stored document doesn't have, and a patch can name only
      // those that are stored.
      const known = new Set(project.layers.map(({ id }: Layer) => id));
      const longer = live.layers
        .filter(({ id }) => known.has(id))
        .map(({ id, sceneId, timing }) => {
          // A clip in a scene may now reach past it: 'last' ends with its scene at 10 and would go
          // on to 12. So sceneOverflow is set along with the new end.
          const value = { timing: { end: timing!.end! + 2 }, ...(sceneId && { sceneOverflow: true }) };
          return { op: 'set', clip: id, value };
        });
      expect(await patchBy(JSON.stringify(longer), '--no-compare')).toMatchObject({ applied: true });
      const { tracks } = opened((await service.read()).project);
      const ranges = tracks!.flatMap(({ effectTracks }) => effectTracks!.flatMap(({ effects }) => effects));
      // Keyed by effect id, so the comparison doesn't depend on the order of tracks.
      outcomes.push(Object.fromEntries(ranges.map(({ id, start, end }) => [id, [start, end]])));
      // Puts the first state back, for the second pass and for the tests that follow.
      await save(began);
    }
    expect(outcomes[1]).toEqual(outcomes[0]);
  },
);

test('what goes on behind a pause is one clip for the person, which holds the whole file with its sound', async () => {
  const { project: before } = await service.read();
  const pause = examples.find((example) => isPatch(example) && JSON.stringify(example).includes('preRoll'));
  expect(await patchBy(filledIn(pause, before), '--no-compare')).toMatchObject({ applied: true });
  const { layers } = opened((await service.read()).project);
  const group = layers.find(({ id }) => id === 'rest')!;
  const held = layers.filter(({ groupId }) => groupId === group.id);
  // The group shows only seconds 13 to 15, but both clips in it span 10 to 18, the full 8 seconds
  // of the file. That leaves 3 seconds hidden on either side.
  const whole = { timing: { start: 10, end: 18 }, video: { start: 0, end: 8 } };
  expect([group.timing, held]).toMatchObject([{ start: 13, end: 15 }, [whole, whole]]);
  await service.save(before, (await service.read()).revision);
});

// Arrays have no layers property, so patches and effects drop out here. Each named project gets a
// folder of its own.
test.each(examples.filter((example) => example.layers))('project %# is valid', async (project) => {
  const files = { 'project.vimbrel': project, 'A.png': PIXEL, 'image.png': PIXEL };
  const folder = bench.write(files, `new-${project.name ?? 'group'}`);
  const { result } = await bench.run(['validate', join(folder, 'project.vimbrel')]);
  expect(result).toMatchObject({ ok: true, warnings: [] });
});

test('the other examples are effects of a clip, and what state answers without an editor', async () => {
  const others = examples.filter((example) => !isPatch(example) && !example.layers);
  // The comparator looks at one side only, which is enough to put the object before the array when
  // there is one of each.
  const [state, effects] = others.sort((a) => (Array.isArray(a) ? 1 : -1));
  expect(others).toHaveLength(2);
  const patch = JSON.stringify({ op: 'effects', clip: 'beach', effects });
  const { result } = await bench.run(['patch', patch, '--dry-run', '--project', service.root]);
  expect(result).toMatchObject({ valid: true, warnings: [] });
  const answer = (await bench.run(['state', '--project', service.root])).result;
  // The answer may have more keys than the guide shows, but none fewer.
  expect(Object.keys(answer)).toEqual(expect.arrayContaining(Object.keys(state)));
  // Whether an editor is open is taken from the answer itself, so its two places must agree. The
  // steps may be any list; the rest has to match the guide exactly.
  expect(answer.recovery).toEqual({ ...state.recovery, open: answer.editor.open, steps: expect.any(Array) });
});

test('a folder with a project gets the guide', async () => {
  const folder = bench.write({ 'project.vimbrel': { layers: [] } }, 'guided');
  expect((await bench.run(['init', folder])).result).toMatchObject({ created: ['AGENTS.md', 'CLAUDE.md'] });
  expect(readFileSync(join(folder, 'AGENTS.md'), 'utf8')).toBe(folderGuide);
  expect(readFileSync(join(folder, 'CLAUDE.md'), 'utf8')).toBe('@AGENTS.md\n');
});

test('the tool knows every command and option that the guides name', async () => {
  const inline = [...guides.matchAll(/`vimbrel ([^`]+)`/g)].map(([, line]) => line!);
  // Takes the command up to a here-document, whose content is not part of the arguments.
  const scripts = blocks('sh').flatMap((text) => [...text.matchAll(/^vimbrel (.+?)(?: <<.*)?$/gm)]);
  const named = new Set([...inline, ...scripts.map(([, line]) => line!)]);
  // The others would start programs, or look at the folder that the tests run in.
  const commands = [...named].filter(
    (line) => !/^((open|node|validate|--version)\b|(patch|apply)$)/.test(line),
  );
  // Keeps the loop below from passing with little or nothing to check, should the patterns stop
  // matching the guides.
  expect(commands.length).toBeGreaterThan(50);
  const operations = join(bench.write({ 'ops.json': [] }, 'operations'), 'ops.json');
  for (const line of commands) {
    // Splits roughly as a shell does: a quoted part stays one word and loses its quotes, so --name
    // "a b" gives --name and a b.
    const words = line.match(/"[^"]*"|\S+/g)!.map((word) => word.replaceAll('"', ''));
    const args = words.map((word) => (/^(ops|proposal)\.json$/.test(word) ? operations : word));
    // Points to a folder that doesn't exist, so that no command finds a project to work on.
    if (args[0] !== 'help') args.push('--project', join(bench.folder, 'no/project'));
    const { error = 'none', text } = await bench.run(args, { input: '[]' });
    // The search for a project comes after all arguments were understood.
    expect(['none', 'PROJECT_NOT_OPEN'], `${line}: ${text}`).toContain(error);
  }
});
