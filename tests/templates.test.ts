/** Every template, as a person gets it: chosen in the start window, played and exported. */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type TemplateKey, templateProject, templates } from '#core/templates/templates.ts';
import type { Editor } from '#desktop/app/editor-work.ts';
import { createDesk, type Desk, type StartedApplication } from './support/application.ts';

/**
 * All tests share one desk and one running application, so each test has to close the editor it
 * opened.
 */
let desk: Desk;
let started: StartedApplication;
beforeAll(async () => {
  desk = await createDesk();
  started = await desk.start();
});
afterAll(() => desk.close());

const keys = Object.keys(templates) as TemplateKey[];
/**
 * Tries again as long as the check throws. A check that merely returned false would count as done,
 * which is why the checks use `expect`.
 */
const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 60_000, interval: 100 });

/** Opens the sheet with the templates, and gives how wide their loaded pictures are. */
async function templatePictures(): Promise<number[]> {
  const launcher = await started.window('launcher');
  return eventually(async () => {
    // This may run many times, so it clicks only while the sheet is closed. Pictures that load
    // lazily might never load outside the visible part and would keep a width of 0, hence "eager".
    const widths = await launcher.evaluate(`(() => {
      if (!document.getElementById('sheet').open) document.getElementById('templates').click();
      return [...document.querySelectorAll('#templateGrid img')].map((picture) => {
        picture.loading = 'eager';
        return picture.naturalWidth;
      });
    })()`);
    // Without the count, a grid that is still empty would pass the check for zeros.
    expect(widths).toHaveLength(keys.length);
    expect(widths).not.toContain(0);
    return widths as number[];
  });
}

/**
 * The sheet must be open already, with its buttons in the order of `templates`, as the button is
 * picked by position. The project gets the key as its name, by which its editor is then found
 * among the open ones.
 */
async function createFrom(key: TemplateKey): Promise<Editor> {
  const launcher = await started.window('launcher');
  await launcher.evaluate(`
    document.querySelectorAll('#templateGrid button')[${keys.indexOf(key)}].click();
    document.getElementById('name').value = '${key}';
    document.getElementById('create').click();`);
  return eventually(() => {
    const editor = [...started.application.projects.editors.values()].find(({ name }) => name === key);
    expect(editor?.loaded).toBe(true);
    return editor!;
  });
}

/** Exports three frames from the middle, as an agent may ask for it, and gives the file. */
async function exportMiddle({ service }: Editor, key: TemplateKey): Promise<string> {
  const current = await fetch(`${service.base}project`);
  // Half the duration, rounded to a whole thirtieth of a second: 7.5 s gives 112.5, rounded to
  // 113, so 3.767 s. The 0.1 s up to the end are then three frames at 30 a second.
  const start = Math.round(templateProject(key).duration * 15) / 30;
  const project = { ...((await current.json()) as object), output: { start, end: start + 0.1 } };
  // The version that was just read goes back with the change, so that it applies to that state of
  // the project and no later one. The quotes around the tag are taken off first.
  const headers = {
    'If-Match': current.headers.get('etag')!.replaceAll('"', ''),
    'X-Vimbrel-Project': service.projectId,
  };
  const applied = await fetch(`${service.base}apply`, {
    method: 'POST',
    headers,
    body: JSON.stringify(project),
  });
  expect(applied.ok).toBe(true);
  await service.request('frame', { time: start });
  const { result } = await service.request('export', { format: 'mp4' });
  expect(result).toMatchObject({ path: expect.any(String) });
  return join(service.root, String(result.path));
}

test('the start window shows a picture of each template', async () => {
  const widths = await templatePictures();
  // Compares in the order of the keys, so the one upright template must also stand in its own
  // place.
  expect(widths).toEqual(keys.map((key) => (key === 'shorts-night-market' ? 360 : 640)));
});

test.each(keys)('%s is created, plays and is exported', async (key) => {
  await templatePictures();
  const editor = await createFrom(key);
  const frame = () => editor.window.evaluate(`Number(document.getElementById('frameNumber').value)`);
  await editor.window.evaluate(`document.getElementById('play').click()`);
  await eventually(async () => expect(await frame()).toBeGreaterThan(5));
  await editor.window.evaluate(`document.getElementById('play').click()`);

  const film = await exportMiddle(editor, key);
  const size = key === 'shorts-night-market' ? [720, 1280] : [1280, 720];
  const probe = ['-v', 'error', '-count_frames', '-show_entries', 'stream=width,height,nb_read_frames'];
  // The video's line reads like "1280,720,3". Other streams, such as sound, print lines of their
  // own, so the output is searched rather than compared whole.
  expect(execFileSync('ffprobe', [...probe, '-of', 'csv=p=0', film], { encoding: 'utf8' })).toContain(
    [...size, 3].join(),
  );
  // The first frame becomes 32 by 32 grey pixels of one byte each. A frame of a single colour has
  // a spread near 0 and fails, while one from 16 to 200 has 184 and passes.
  const small = ['-frames:v', '1', '-vf', 'scale=32:32,format=gray', '-f', 'rawvideo', '-'];
  const picture = execFileSync('ffmpeg', ['-v', 'error', '-i', film, ...small]);
  expect(Math.max(...picture) - Math.min(...picture)).toBeGreaterThan(60);
  await started.application.projects.close(editor);
});
