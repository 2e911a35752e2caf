/** The service runs in a process of its own, which is killed at random moments. `CRASH_ROUNDS` asks for more of them. */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { randomSource } from '#core/document/testing.ts';
import { bundleDesktop } from '../../../tools/build.mjs';
import { sha } from '../system/digest.ts';
import { packFolder } from './packages/packing.ts';
import { createWorkshop, picture } from './testing/served-project.ts';

/**
 * Each round is one start, check and kill per storage kind. The time limit grows with it: the
 * usual 4 rounds give 60 + 4 × 6 = 84 seconds for each kind.
 */
const ROUNDS = Number(process.env.CRASH_ROUNDS ?? 4);
const workshop = createWorkshop();
const program = join(workshop.folder, 'built', 'serve.mjs');

beforeAll(async () => {
  await bundleDesktop(join(workshop.folder, 'built'));
  // The program has to lie beside the bundle, because its import is relative. Its one line of JSON
  // is what `start` waits for.
  writeFileSync(
    program,
    `import { startProjectService } from './project-service.js';
    const { base, editorAuthorization } = await startProjectService({ target: process.argv[2] });
    console.log(JSON.stringify({ base, editorAuthorization }));`,
  );
});
afterAll(workshop.close);

interface Running {
  process: ChildProcess;
  call(method: string, route: string, body?: unknown): Promise<Response>;
}

async function start(target: string): Promise<Running> {
  // Standard output is piped for that one line, and errors go straight to the test's own output.
  // The cache folder is the same for all starts, so what a killed process left there meets the
  // next one.
  const child = spawn(process.execPath, [program, target], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, VIMBREL_CACHE: join(workshop.folder, 'cache') },
  });
  const [line] = await once(createInterface(child.stdout), 'line');
  const { base, editorAuthorization } = JSON.parse(line);
  return {
    process: child,
    call: (method, route, body) =>
      fetch(base + route, {
        method,
        body:
          body instanceof Uint8Array
            ? (body as BodyInit)
            : body === undefined
              ? undefined
              : JSON.stringify(body),
        headers: { 'X-Vimbrel-Editor': editorAuthorization },
      }),
  };
}

interface State {
  step: number;
  layers: { id: string; src: string }[];
}

/** The document must be one that was sent, and every medium that it names must be there with its own bytes. */
async function check(service: Running, possible: number[]): Promise<State> {
  const project = (await (await service.call('GET', 'project')).json()) as State;
  // After a kill this holds the last confirmed step and perhaps one more, whose answer never came.
  // Either is right, an older one is a lost save.
  expect(possible).toContain(project.step);
  for (const { src } of project.layers) {
    const medium = await service.call('GET', `files/${src}`);
    // `media/` takes 6 characters and the SHA-256 the next 64, hence 6 to 70. Comparing status and
    // digest together shows both when it fails.
    expect([medium.status, sha(Buffer.from(await medium.arrayBuffer()))]).toEqual([200, src.slice(6, 70)]);
  }
  return project;
}

/** Saves, imports, removals and moves, until the process is killed in the midst of them. */
async function work(service: Running, state: State, random: ReturnType<typeof randomSource>) {
  const possible = [state.step];
  const { layers } = state;
  // From step 7, a draw of 2 makes step 10 the save after which the kill is set.
  const lastSave = state.step + 1 + random.integer(5);
  try {
    for (;;) {
      const step = possible.at(-1)! + 1;
      if (random.chance(0.4)) {
        const media = picture(`${step}${'x'.repeat(random.integer(300_000))}`);
        const { src } = await (await service.call('POST', 'media/import?name=new.png', media)).json();
        layers.push({ id: `clip-${step}`, src });
      } else if (layers.length > 3) layers.splice(random.integer(layers.length), 1);
      // Nobody looks at the answers of these two, so a move that is refused doesn't end the loop.
      if (random.chance(0.2)) await service.call('PUT', `files/notes/${step}.txt`, Buffer.from('note'));
      if (random.chance(0.2)) await service.call('POST', 'move', { from: 'notes', to: `notes-${step}` });
      const project = { step, layers, padding: 'p'.repeat(random.integer(200_000)) };
      const history = { index: 0, meta: [], entries: [{ layers: layers.slice(0, 2) }] };
      // Noted before it is sent, since the kill can come after the save took hold but before its
      // answer. From [7] this makes [7, 8], and the 204 then cuts it to [8].
      possible.push(step);
      const answer = await service.call('PUT', 'project', { format: 'vimbrel-save', project, history });
      expect(answer.status).toBe(204);
      possible.splice(0, possible.length - 1);
      // The timer isn't awaited: the loop goes on, so that the kill falls into whatever request is
      // under way. `fetch` then fails with a TypeError, the only way out without failing the test.
      if (step === lastSave) setTimeout(() => service.process.kill('SIGKILL'), random.integer(60));
    }
  } catch (error) {
    // The process was killed in the middle of a request.
    if (!(error instanceof TypeError)) throw error;
  }
  return possible;
}

test.each(['archive', 'folder'])(
  'a killed process loses nothing that was saved: %s',
  async (storage) => {
    // The seed is 7 for an archive and 6 for a folder, so the draws repeat from run to run, though
    // the moment of the kill still varies.
    const random = randomSource(storage.length);
    const media = picture('first');
    const first = { step: 0, layers: [{ id: 'first', src: `media/${sha(media)}.png` }] };
    const folder = workshop.write(
      { 'project.vimbrel': first, [first.layers[0]!.src]: media },
      `${storage}/Film`,
    );
    const target = storage === 'archive' ? `${folder}.vbrv` : folder;
    if (storage === 'archive') await packFolder(folder, target, { contentAddressed: true });

    let possible = [0];
    for (let round = 0; round < ROUNDS; round++) {
      const service = await start(target);
      const state = await check(service, possible);
      // Listening starts before the work, as the exit may come before `work` returns and would
      // then be missed.
      const exit = once(service.process, 'exit');
      possible = await work(service, state, random);
      await exit;
    }
    const last = await start(target);
    const { step, layers } = await check(last, possible);
    // Behind a package's content may lie what the last kill has left of a save. Only the next one takes that away.
    const save = { format: 'vimbrel-save', project: { step: step + 1, layers } };
    expect((await last.call('PUT', 'project', save)).status).toBe(204);
    last.process.kill();
    await once(last.process, 'exit');
    if (storage === 'archive') {
      // `unzip -t` reads every entry and compares its checksum, so it must be installed where the
      // test runs.
      expect(execFileSync('unzip', ['-t', target]).toString()).toContain('No errors detected');
    } else {
      const leftovers = readdirSync(folder).filter((name) => name.endsWith('.tmp'));
      expect(leftovers).toEqual([]);
      // `work` removes a clip only while there are more than three, so an empty list would mean a
      // loss.
      expect(JSON.parse(readFileSync(join(folder, 'project.vimbrel'), 'utf8')).layers.length).toBeGreaterThan(
        0,
      );
    }
  },
  60_000 + ROUNDS * 6000,
);
