/** Nobody gets at an open project without its token, and the token gets nowhere. */
import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Editor } from '#desktop/app/editor-work.ts';
import { picture } from '#desktop/service/testing/served-project.ts';
import { createDesk, type Desk, type StartedApplication } from './support/application.ts';

/**
 * These are made once and shared. The tests run in the order they stand, and the last one quits
 * the application, so a test that needs it running belongs before that one.
 */
let desk: Desk;
let started: StartedApplication;
let editor: Editor;
let ports: { pages: number; service: number };

beforeAll(async () => {
  desk = await createDesk();
  // The settings name folders that are open to all.
  for (const name of ['user', 'cache', 'Diary']) {
    mkdirSync(join(desk.folder, name));
    // The mode given to mkdir is cut down by the process's umask, so it is set in a step of its
    // own. With 0o755 other users may enter and read, which means that a folder found closed later
    // was closed by the application.
    chmodSync(join(desk.folder, name), 0o755);
  }
  const folder = join(desk.folder, 'Diary');
  writeFileSync(
    join(folder, 'project.vimbrel'),
    JSON.stringify({ width: 64, height: 64, duration: 0.1, layers: [{ src: 'a.png' }] }),
  );
  writeFileSync(join(folder, 'a.png'), picture('a'));
  started = await desk.start(folder);
  editor = await started.application.projects.open(folder);
  const pages = Number(await editor.window.evaluate('location.port'));
  ports = { pages, service: Number(new URL(editor.service.base).port) };
});
afterAll(() => desk.close());

const status = (port: number, path: string, headers = {}) =>
  new Promise((resolve, reject) => {
    get({ host: '127.0.0.1', port, path, headers }, (answer) => resolve(answer.resume().statusCode)).on(
      'error',
      reject,
    );
  });

test('the service answers only with its token, and the server of the pages has no project', async () => {
  const { pages, service } = ports;
  const own = { Host: `vimbrel.localhost:${pages}` };
  const project = `/${editor.service.token}/project`;
  // Each row is the expected status followed by the arguments of status, which the loop below
  // spreads into the call. A failed row is named by its port, path and headers.
  const attempts: [status: number, port: number, path: string, headers?: object][] = [
    [200, service, project],
    [404, service, '/project'],
    [404, service, `/${editor.service.editorAuthorization}/project`],
    // A website whose name was turned to this machine.
    [404, service, '/project', { Host: `evil.example:${service}` }],
    [403, service, project, { Origin: `http://evil.example:${service}` }],
    [403, service, project, { Origin: 'null' }],
    [403, service, project, { Origin: `http://desktop.localhost:${pages}` }],
    [200, pages, '/edit/', own],
    [404, pages, '/edit/', { Host: `evil.example:${pages}` }],
    [404, pages, '/.host/editorAuthorization', own],
    [404, pages, '/.host/state', own],
    [404, pages, '/ai/..%2frecent.json', own],
  ];
  for (const [expected, ...attempt] of attempts) {
    expect(await status(...attempt), JSON.stringify(attempt)).toBe(expected);
  }
});

test('no other program can listen where the windows look for their pages and media', async () => {
  // To a browser, a name below localhost is the IPv6 address first.
  for (const port of Object.values(ports)) {
    const listened = await new Promise((resolve) => {
      // A port in use is reported by an event, not by a throw from listen. Where listening
      // succeeds, the port is given back before the promise resolves.
      const other = createServer().on('error', () => resolve(false));
      other.listen(port, '::1', () => other.close(() => resolve(true)));
    });
    expect(listened).toBe(false);
  }
});

test('work copies, the browser’s profile and the socket are closed to other users', () => {
  // The mode also holds the kind of file, so a closed folder reads 0o40700. The mask leaves 0o700.
  const modes = ['user/browser', 'cache', 'cache/legacy-projects', 'control.sock'].map(
    (name) => statSync(join(desk.folder, name)).mode & 0o777,
  );
  expect(modes).toEqual([0o700, 0o700, 0o700, 0o600]);
});

test('no log, recording, work file or command line holds a secret', async () => {
  const { window, service } = editor;
  // The base address alone is enough to fetch from the service, so it carries the token. This
  // script puts it into a log entry and a diagnostic, the latter together with the editor's
  // authorization.
  await window.evaluate(`(async () => {
    const base = ${JSON.stringify(service.base)};
    const failure = 'Failed to load ' + base + 'files/a.png from ' + location.href;
    await vimbrelDesktop.performanceTrace();
    await fetch(base + 'agent-log', { method: 'POST', body: JSON.stringify({ text: failure }) });
    const details = { failure, authorization: await vimbrelDesktop.editorAuthorization() };
    await vimbrelDesktop.recordDiagnostic({ event: 'test', level: 'error', details });
    await vimbrelDesktop.performanceTrace();
  })()`);
  // The same failure while a project opens.
  const { projects } = started.application;
  // Only the next call of open fails. It is the one that takeStart causes, and later calls reach
  // the real method again.
  vi.spyOn(projects, 'open').mockRejectedValueOnce(new Error(`Failed to load ${service.base}files/a.png`));
  started.application.takeStart({ arguments: ['Diary'], folder: desk.folder });
  await service.request('frame', { time: 0, width: 64 });
  const { diskRevision: revision } = (await (await fetch(`${service.base}revision`)).json()) as {
    diskRevision: string;
  };
  await service.request('export', { format: 'png-zip', projectId: service.projectId, revision });

  // Numeric names in /proc are processes. Number turns the other names into NaN, which the filter
  // drops. They are read before the application quits, while its processes still exist.
  const programs = process.platform === 'linux' ? readdirSync('/proc').filter(Number) : [];
  const commandLines = programs.flatMap((id) => {
    // A process may end between the listing and the reading, and then it adds nothing.
    try {
      return [readFileSync(`/proc/${id}/cmdline`, 'latin1')];
    } catch {
      return [];
    }
  });
  void started.application.quit();
  // The files are read after the end, so what is written while quitting is searched as well.
  await started.application.ended;

  const files = readdirSync(desk.folder, { recursive: true, encoding: 'utf8' })
    // The browser remembers the addresses that it has shown. They are worthless once their project is closed.
    .filter((name) => !/^(built|user.browser)\b/.test(name) && statSync(join(desk.folder, name)).isFile())
    .map((name) => ({ name, text: readFileSync(join(desk.folder, name), 'latin1') }));
  const isTelling = (text: string) =>
    [service.token, service.editorAuthorization].some((secret) => text.includes(secret));
  expect(files.filter(({ text }) => isTelling(text)).map(({ name }) => name)).toEqual([]);
  expect(commandLines.filter(isTelling)).toEqual([]);
  // A log without secrets proves little if the failure never reached it. Each of these must
  // therefore show the mark that replaced one.
  const redacted = files.filter(({ text }) => text.includes('[redacted]')).map(({ name }) => name);
  for (const log of ['main.log', 'diagnostics.jsonl', 'log.jsonl', 'drag-'])
    expect(redacted.join()).toContain(log);
  expect(files.some(({ name }) => /renders.export-.*json$/.test(name))).toBe(true);
});
