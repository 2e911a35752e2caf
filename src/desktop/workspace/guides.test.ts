/** The guides teach only what works. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createToolbench } from '../cli/testing/tool.ts';
import { PIXEL, type Served } from '../service/testing/served-project.ts';
import { agentGuideFiles, vbrvGuide } from './guides.ts';

const bench = createToolbench();
afterAll(bench.close);

const folderGuide = String(agentGuideFiles()[0]!.data);
const examples = (guide: string) => [...guide.matchAll(/^```json\n(.*?)^```/gms)].map(([, json]) => json!);

let service: Served;
beforeAll(async () => {
  const during = (start: number, end: number) => ({ timing: { start, end } });
  const dimensions = { width: 64, height: 64 };
  const film = {
    src: 'media/film.mp4',
    trackId: 'main',
    dimensions,
    video: { duration: 8, start: 1, end: 5, loop: false },
  };
  const project = {
    ...{ width: 1920, height: 1080, fps: 30, duration: 20 },
    layers: [
      { id: 'beach', ...film, ...during(0, 4) },
      { id: 'forest', ...film, ...during(4, 8) },
      { id: 'logo', src: 'media/logo.png', dimensions, ...during(0, 3) },
      { id: 'title', trackId: 'titles', text: { content: 'Title' }, dimensions, ...during(0, 3) },
      { id: 'last', src: 'media/logo.png', dimensions, sceneId: 'outro', ...during(9, 10) },
    ],
    scenes: [{ id: 'outro', name: 'Outro', start: 9, end: 10 }],
  };
  const folder = bench.write({ 'media/logo.png': PIXEL }, 'film');
  const make = ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=64x64:r=5:d=8', join(folder, 'media/film.mp4')];
  execFileSync('ffmpeg', make);
  service = await bench.open({ 'project.vimbrel': project }, 'film');
  await bench.listen();
  await bench.run(['patch', '{"op":"store","scene":"outro"}', '--no-compare', '--project', service.root]);
});

test.each(examples(vbrvGuide()))('example patch %# is valid and warns of nothing', async (example) => {
  const { scenes } = (await service.read()).project;
  const input = example.replace('SCENE_ASSET_ID', scenes[0].assetId).replace('ASSET_SRC', 'media/logo.png');
  const { result } = await bench.run(['patch', '-', '--dry-run', '--project', service.root], { input });
  expect(result).toMatchObject({ valid: true, errors: [], warnings: [] });
});

test('the example project is valid, and its folder gets the guide', async () => {
  const folder = bench.write(
    { 'project.vimbrel': examples(folderGuide)[0]!, 'media/logo.png': PIXEL },
    'new',
  );
  const { result } = await bench.run(['validate', join(folder, 'project.vimbrel')]);
  expect(result).toMatchObject({ ok: true, warnings: [] });
  expect((await bench.run(['init', folder])).result).toMatchObject({ created: ['AGENTS.md', 'CLAUDE.md'] });
  expect(readFileSync(join(folder, 'AGENTS.md'), 'utf8')).toBe(folderGuide);
});

test('the tool knows every command and option that the guides name', async () => {
  const named = [...(vbrvGuide() + folderGuide).matchAll(/`vimbrel ([^`]+)`/g)].map(([, line]) => line!);
  // The others would start programs, or look at the folder that the tests run in.
  const commands = named.filter((line) => !/^(open|node|validate)\b/.test(line));
  expect(commands.length).toBeGreaterThan(20);
  for (const line of commands) {
    const args = line.replace('ops.json', '[]').split(' ');
    if (args[0] !== 'help') args.push('--project', join(bench.folder, 'no/project'));
    const { error = 'none', text } = await bench.run(args);
    // The search for a project comes after all arguments were understood.
    expect(['none', 'PROJECT_NOT_OPEN'], `${line}: ${text}`).toContain(error);
  }
});
