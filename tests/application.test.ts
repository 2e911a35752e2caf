/** The desktop application from its first window to its last, with real pages and a real project service. */
import { execFile, execFileSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { RecentProject } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import type { Editor } from '#desktop/app/editor-work.ts';
import { createVideoProject } from '#desktop/app/new-project.ts';
import type { ChromiumWindow } from '#desktop/host/chromium-window.ts';
import type { HostWindow } from '#desktop/host/host.ts';
import { picture } from '#desktop/service/testing/served-project.ts';
import { createDesk, type Desk, moveTo, type StartedApplication } from './support/application.ts';
import { packedContent } from './support/browser-disk.ts';

/**
 * The tests share this desk and with it the user folder, the list of recent projects and the
 * control socket. So a test that starts an application here waits until it has ended, and the
 * projects have names that don't meet.
 */
let desk: Desk;
beforeAll(async () => {
  desk = await createDesk();
});
afterAll(() => desk.close());

/**
 * Repeats a check until it no longer throws, and hands on what it returned. Each try comes 100
 * milliseconds after the last one, for at most a minute.
 */
const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 60_000, interval: 100 });
const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8'));

/**
 * Writes a project in the form of a folder, as opposed to the single .vbrv file that
 * createVideoProject makes. What the caller passes is spread last and so may replace the name and
 * the duration.
 */
function projectFolder(name: string, project: object = { layers: [] }): string {
  const folder = join(desk.folder, name);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'project.vimbrel'), JSON.stringify({ name, duration: 5, ...project }));
  return folder;
}

/**
 * Calls the application from a page as the page's own code does. A refusal becomes text, such as
 * "failed: Invalid theme", so that tests can compare it like any other answer.
 */
const request = (window: HostWindow, call: string) =>
  window.evaluate(`vimbrelDesktop.${call}.catch((error) => 'failed: ' + error.message)`);

/**
 * An editor is listed as soon as its project starts to open, so the loaded flag is checked too.
 * The window that comes back can be used at once.
 */
async function editorOf(started: StartedApplication, name: string): Promise<HostWindow> {
  return eventually(() => {
    const editor = [...started.application.projects.editors.values()].find(
      (entry) => entry.name === name && entry.loaded,
    );
    expect(editor).toBeDefined();
    return editor!.window;
  });
}

/** Only what a person presses opens windows. */
const press = ({ window }: Editor, selector: string) =>
  (window as ChromiumWindow).session.send('Runtime.evaluate', {
    expression: `document.querySelector('${selector}').click()`,
    userGesture: true,
  });

/** Gives a panel its own window. */
async function detach(editor: Editor, panel: string): Promise<HostWindow> {
  // The press has to count as a person's, because the page opens a window in answer to it.
  await press(editor, `[data-detach="${panel}"]`);
  return eventually(async () => {
    const isThere = `document.querySelector('.detached-window [data-detach="${panel}"]') !== null`;
    // Which window has received the panel isn't known, so all windows of the editor are asked. The
    // position of the one that says yes is also its position in the list, as long as no window
    // comes or goes meanwhile.
    const found = await Promise.all(editor.windows().map((window) => window.evaluate(isThere)));
    expect(found).toContain(true);
    return editor.windows()[found.indexOf(true)]!;
  });
}

// Follows one project from the form of the start window to the list of recent projects. On the way
// it checks the control socket, the picture taken on closing, a file that disappears for a while,
// and the end of the application.
test('a new project opens from the start window, saves when it closes, and is remembered', async () => {
  const started = await desk.start();
  const launcher = await started.window('launcher');
  // The button is waited for until it has a text, a sign that the page's own code has run. A click
  // before that could go unheard.
  await launcher.evaluate(`(async () => {
    const press = (id) => document.getElementById(id).click();
    await new Promise((ready) => { const wait = () => document.querySelector('#new')?.textContent ? ready() : setTimeout(wait, 20); wait(); });
    press('new');
    document.getElementById('name').value = 'First film';
    press('create');
  })()`);
  await editorOf(started, 'First film');
  const file = join(desk.folder, 'VIMBREL', 'First film.vbrv');
  // The start window closes by itself once the editor is there; nobody has asked for that here.
  await eventually(() => expect(launcher.isClosed).toBe(true));
  expect((await started.control('GET', '/projects')).value).toMatchObject({
    projects: [{ projectFile: file, name: 'First film', editorConnected: true }],
  });
  // The mask leaves the permission bits of the socket. 0o600 lets its owner read and write and
  // shuts out everybody else.
  expect(statSync(join(desk.folder, 'control.sock')).mode & 0o777).toBe(0o600);

  const [entry] = started.application.projects.editors.values();
  const { window: editor } = entry!;
  // What stands before the film is no part of its picture.
  await editor.evaluate(`document.querySelector('dialog').showModal()`);
  // The dialog stays open in the page even while it is hidden for a picture, so its presence says
  // nothing. With opacityProperty an opacity of 0 counts as invisible too.
  const isSeen = () =>
    editor.evaluate(`document.querySelector('dialog:modal').checkVisibility({ opacityProperty: true })`);
  await eventually(async () => expect(await isSeen()).toBe(true));
  const seen: unknown[] = [];
  // Taken before the spy is set, since the property holds the spy afterwards and calling it from
  // within would never end.
  const { capture } = editor;
  vi.spyOn(editor, 'capture').mockImplementation(async (...area) => {
    // Notes whether the dialog could be seen at the moment of the picture. The list is compared
    // with a single false later on, so exactly one picture is taken and the dialog is hidden in
    // it.
    seen.push(await isSeen());
    return capture(...area);
  });
  // Not awaited: closing the last editor makes a start window appear, and that window is what the
  // test waits for.
  void started.application.projects.close(entry!);
  const again = await started.window('launcher');
  await eventually(async () => {
    expect(await again.evaluate(`document.getElementById('recent').innerText`)).toContain('First film');
  });
  expect(readJson(join(desk.folder, 'user/recent.json'))).toMatchObject([{ root: file, name: 'First film' }]);
  expect(seen).toEqual([false]);

  // Its disk is unplugged, and plugged in again.
  for (const [from, to, missing] of [
    [file, `${file}.away`, 1],
    [`${file}.away`, file, 0],
  ] as const) {
    renameSync(from, to);
    // The list is checked again when the window gets the focus, as it would when somebody returns
    // to it after plugging in a disk.
    await again.evaluate(`dispatchEvent(new Event('focus'))`);
    const count = () => again.evaluate(`document.querySelectorAll('#recent .missing').length`);
    await eventually(async () => expect(await count()).toBe(missing));
  }

  // Its sheet follows a new folder for projects, and whoever chooses a size by keys goes on there.
  const location = () => again.evaluate(`document.getElementById('location').value`);
  await again.evaluate(`document.getElementById('new').click()`);
  expect(await location()).toBe(join(desk.folder, 'VIMBREL'));
  // The sheet for a new project is already open when the folder changes, so the place that it
  // shows has to be renewed while it stands there.
  await request(again, `settings({ projectsFolder: ${JSON.stringify(desk.folder)} })`);
  await eventually(async () => expect(await location()).toBe(desk.folder));
  // If choosing a size built the buttons anew, the focused one would be gone and the page's body
  // would be active. The pressed state of the active element shows both that the choice counts and
  // that the focus has stayed.
  expect(
    await again.evaluate(`{
      const size = document.querySelector('#presets > [aria-pressed="false"]');
      size.focus();
      size.click();
      document.activeElement.ariaPressed;
    }`),
  ).toBe('true');

  // The promise of quit is left alone because ended is the one that tells how the application
  // went: null means that no new start is wanted.
  void started.application.quit();
  await expect(started.application.ended).resolves.toEqual({ relaunch: null });
  expect(existsSync(join(desk.folder, 'control.sock'))).toBe(false);
  // Once ended, the application takes no further start and says so with false, so that the caller
  // knows nobody will open the file.
  expect(started.application.takeStart({ arguments: [file], folder: desk.folder })).toBe(false);
});

// The window is destroyed while the application is still starting. No window is left then, so the
// application has to end by itself instead of waiting for one.
test('closing the start window as it appears ends the application', async () => {
  const hasty = await createDesk({
    opened: (window) =>
      new Promise((closed) => {
        // The listener is set before the window is destroyed; the other way round the event could
        // pass unheard and the start would hang.
        window.on('closed', closed);
        window.destroy();
      }),
  });
  const { application } = await hasty.start();
  await expect(application.ended).resolves.toEqual({ relaunch: null });
  await hasty.close();
});

// A long walk through one application: the same project by several names, what each kind of window
// may ask, settings that can't be written, and closing while an export, a failed save or a waiting
// save stands in the way.
test('projects of a command line open once each, and only editors may ask for their secrets', async () => {
  const folder = projectFolder('Summer', { layers: [{ id: 'a', src: 'a.png' }] });
  writeFileSync(join(folder, 'a.png'), picture('a'));
  // Just the first of the three arguments is a project. The other two must open no window, which
  // the list of window kinds below confirms.
  const started = await desk.start('Summer', '-x', 'missing');
  const { projects } = started.application;
  // Both calls start before either has finished, one with the folder and one with the file in it.
  // They have to end in the same editor rather than in two for one project.
  const [one, other] = await Promise.all([projects.open(folder), projects.open(`${folder}/project.vimbrel`)]);
  expect(other).toBe(one);
  expect(started.windows.map(({ kind }) => kind)).toEqual(['loading', 'editor']);
  started.application.takeStart({ arguments: ['Summer'], folder: desk.folder });
  expect(await projects.open(folder)).toBe(one);
  // Somebody has renamed it meanwhile.
  renameSync(folder, `${folder} 2`);
  expect(await projects.open(`${folder} 2`)).toBe(one);
  // The old name is restored because the checks further down still read the file under the path
  // that the service knows.
  renameSync(`${folder} 2`, folder);

  const { window, service } = one;
  expect(await request(window, 'editorAuthorization()')).toBe(service.editorAuthorization);
  expect(await request(window, `projectLoading({ phase: 'ready' })`)).toBe(false);
  expect(await request(window, 'loadingState()')).toBeNull();
  expect(await request(window, 'performanceSample()')).toMatchObject({
    processes: [{ type: 'renderer', pid: expect.any(Number) }, { type: 'GPU' }],
  });
  // A start without arguments while the application runs asks for the start window. Requests from
  // there show what is refused to a window that isn't an editor.
  started.application.takeStart({ arguments: [], folder: desk.folder });
  const launcher = await started.window('launcher');
  expect(await request(launcher, 'editorAuthorization()')).toBe('failed: Editor window required');
  expect(await request(launcher, `recordDiagnostic({ event: 'x', level: 'info' })`)).toBe(false);
  // One invalid value makes the whole request fail, whatever else it contains.
  expect(await request(launcher, `settings({ theme: 'pink', langAuto: false })`)).toBe(
    'failed: Invalid theme',
  );
  expect(await request(launcher, `panelWindowTheme('vimbrel-stage', 'dark')`)).toBe(
    'failed: Panel window not found',
  );

  // The new theme reaches the other windows at once, while the language is kept as langNext and
  // brings up one question. That is the first of the questions counted at the end.
  await request(launcher, 'showSettings()');
  const settings = await started.window('settings');
  await eventually(async () => {
    expect(await settings.evaluate(`document.getElementById('version').textContent`)).toMatch(/^\d/);
  });
  // The answer is the number of the button that is pressed in any question from here on. For the
  // questions below 1 is the one that calls off what was begun.
  started.answer = 1;
  await settings.evaluate(`for (const [id, value] of [['theme', 'dark'], ['language', 'ja']]) {
    const list = document.getElementById(id);
    list.value = value;
    list.dispatchEvent(new Event('change'));
  }`);
  await eventually(() => expect(started.questions).toHaveLength(1));
  expect(readJson(join(desk.folder, 'user/settings.json'))).toMatchObject({ theme: 'dark', langNext: 'ja' });
  await eventually(async () => {
    expect(await launcher.evaluate(`matchMedia('(prefers-color-scheme: dark)').matches`)).toBe(true);
  });
  // Nothing can be written there.
  const obstacle = join(desk.folder, 'user/settings.json.tmp');
  // A folder where the temporary file belongs makes writing the settings fail, without touching
  // any permissions.
  mkdirSync(obstacle);
  started.file = folder;
  for (const [id, event] of Object.entries({ startup: 'change', change: 'click' })) {
    // An earlier message is closed first, so that the second round can't pass on the text that the
    // first one left.
    await settings.evaluate(`document.getElementById('message').close();
      document.getElementById('${id}').dispatchEvent(new Event('${event}'))`);
    await eventually(async () => {
      expect(await settings.evaluate(`document.querySelector('#message[open] p')?.textContent`)).toMatch(
        /\w/,
      );
    });
  }
  started.file = null;
  rmdirSync(obstacle);
  settings.destroy();

  // An export would end with its page.
  const showExport = (isRunning: boolean) =>
    window.evaluate(`document.getElementById('cancelExport').hidden = ${!isRunning}`);
  // Whether an export runs is read from the cancel button of the page, so showing the button is
  // enough to make closing ask.
  await showExport(true);
  expect(await projects.close(one)).toBe(false);
  // The question is taken out of the list here and so isn't among the three that are counted at
  // the end.
  expect(started.questions.pop()).toMatchObject({ message: 'An export is still running.' });
  await showExport(false);

  // Nobody saves: the person decides.
  const saving = vi.spyOn(service, 'request').mockResolvedValue({ status: 504, result: {} } as never);
  // The save is answered with a 504, so the application can't know whether the last change is
  // written. It asks with a warning, and the answer 1 is its cancel button, so the window stays.
  // Quitting asks the same and is called off too.
  await projects.close(one);
  expect(started.questions.at(-1)).toMatchObject({ kind: 'warning', cancel: 1 });
  await started.application.quit();
  expect(window.isClosed).toBe(false);
  saving.mockRestore();

  // An edit whose save has to wait: no reload drops it while the page connects anew, nor does closing twice.
  expect(readJson(service.projectPath).layers).toHaveLength(1);
  // The lock is held until release is called. Until then no save gets through, and the edit made
  // next exists in the page alone.
  let release = () => {};
  void service.withProjectLock(
    () =>
      new Promise<void>((resolve) => {
        release = resolve;
      }),
  );
  // Delete takes away the single layer, which is selected. The file still has it, and the dot
  // before the window's title tells that something is unsaved.
  await window.evaluate(`document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Delete', code: 'Delete', bubbles: true })); 0`);
  await eventually(() => expect(window.title).toMatch(/^• /));
  const reload = vi.spyOn(window, 'reload');
  // Makes the page look unconnected for a moment. A reload would then be the usual remedy, but it
  // would drop the unsaved edit, so it must not happen.
  const connected = vi.spyOn(service, 'hasEditor').mockReturnValue(false);
  await projects.reload(one);
  expect(reload).not.toHaveBeenCalled();
  connected.mockRestore();
  // Two closes run at once and both wait for the save. The lock is released after they have begun,
  // so the file must have been written before the window went: its list of layers is empty.
  const closing = Promise.all([projects.close(one), projects.close(one)]);
  release();
  await closing;
  await eventually(() => expect(window.isClosed).toBe(true));
  expect(readJson(service.projectPath).layers).toEqual([]);
  // These are the questions about the language, about closing without a save, and about quitting
  // without one. The last close asked nothing, because its save came through.
  expect(started.questions).toHaveLength(3);
  void started.application.quit();
  await started.application.ended;
});

// A conflict is kept by the service and is still there at the next opening, so closing loses
// nothing. A save that answers CONFLICT_PENDING must therefore not lead to the question about
// unsaved changes.
test('conflicts that wait are no unsaved changes when the window closes', async () => {
  const target = projectFolder('Conflicts');
  const started = await desk.start(target);
  const { projects } = started.application;
  const editor = await projects.open(target);
  const { service, window } = editor;
  const read = await fetch(`${service.base}project`);
  const project = await read.json();
  const headers = { 'If-Match': read.headers.get('ETag')!, 'X-Vimbrel-Project': service.projectId };
  // Both requests carry the revision that was read at the start. The first changes the project to
  // a duration of 6; for the second, with 7, that revision is out of date, which makes the
  // conflict.
  for (const duration of [6, 7]) {
    await fetch(`${service.base}apply`, {
      method: 'POST',
      headers,
      body: JSON.stringify({ ...project, duration }),
    });
  }
  await eventually(async () => {
    expect((await service.request('save', { latest: true })).result).toMatchObject({
      code: 'CONFLICT_PENDING',
    });
  });
  await projects.close(editor);
  expect([window.isClosed, started.questions]).toEqual([true, []]);
  void started.application.quit();
  await started.application.ended;
});

// The editor's window outlives its crashed page, so the project still counts as open. Opening it
// again must revive the page rather than merely raise a dead window.
test('opening a project whose page has crashed brings its editor back', async () => {
  const target = projectFolder('Crashes');
  const started = await desk.start(target);
  const { window, service } = await started.application.projects.open(target);
  // Listens before the crash is caused, since the event comes just once. The command to crash gets
  // no regular answer, so its failure is ignored.
  const gone = new Promise((resolve) => window.on('gone', resolve));
  (window as ChromiumWindow).session.send('Page.crash').catch(() => {});
  await gone;
  // The service learns of the loss a little later than the window does. Opening before that could
  // still find an editor that seems connected.
  await eventually(() => expect(service.hasEditor()).toBe(false));
  expect((await started.control('POST', '/open', { target })).status).toBe(200);
  expect(await service.request('state', {})).toMatchObject({ result: { ready: true, project: 'Crashes' } });
  void started.application.quit();
  await started.application.ended;
});

// Goes through a crash of the page and one of the whole browser. The values 41 and 42 differ so
// that the second round can't pass on what the first one saved.
test('after a crash of its page or of the browser a project comes back by itself, with its edits', async () => {
  const layers = [{ id: 'box', shape: { type: 'rectangle' } }];
  const target = projectFolder('Comes back', { layers });
  const started = await desk.start(target);
  const { projects } = started.application;
  let editor = await projects.open(target);
  for (const [x, crash] of [
    [41, 'Page.crash'],
    [42, 'Browser.crash'],
  ] as const) {
    const { window, service } = editor;
    await moveTo(window, x);
    // Waits for the edit to be on disk before the crash. What is tested is that the project
    // returns with what was saved.
    await eventually(() => expect(readJson(service.projectPath).layers[0].placement.x).toBe(x));
    await detach(editor, 'timeline');
    // Either sign will do: the window may be closed, or it may still be there with a page that the
    // service has lost.
    const isGone = () => window.isClosed || !service.hasEditor();
    (window as ChromiumWindow).session.send(crash).catch(() => {});
    await eventually(() => expect(isGone()).toBe(true));
    await eventually(() => {
      // Read from the list afresh, because the project may come back with another editor object
      // and another window. The next round has to work with that one.
      editor = [...projects.editors.values()][0]!;
      expect(editor?.loaded && editor.service.hasEditor()).toBe(true);
    });
    await eventually(async () => {
      expect(await editor.window.evaluate(`document.getElementById('x').value`)).toBe(String(x));
    });
    // Nothing is left of the panel's window.
    expect(editor.windows()).toEqual([editor.window]);
  }
  void started.application.quit();
  await started.application.ended;
});

// Closing a window is quicker than writing the file, and here the difference is stretched to three
// seconds. Opening again and ending the application both have to wait for the writing.
test('a project that is closing has written its last before it opens again, and before the application ends', async () => {
  const target = await createVideoProject({ parent: join(desk.folder, 'again'), name: 'Again' });
  const started = await desk.start(target);
  const { projects } = started.application;
  /** Lets the service write on after its window has closed. */
  function closeSlowly({ service }: Editor) {
    // The real close is kept and called after the delay, so the service still does all of its
    // work, just later.
    const { close } = service;
    return vi.spyOn(service, 'close').mockImplementation(() => wait(3000).then(close));
  }

  const first = await projects.open(target);
  const firstClosing = closeSlowly(first);
  void projects.close(first);
  // Another program gives it a new name just then.
  const renamed = join(dirname(target), 'Once more.vbrv');
  // The file is renamed while the first editor is still writing. Opening it under the new name
  // must recognise the same project and wait, which the check of the resolved close proves.
  renameSync(target, renamed);
  const second = await projects.open(renamed);
  expect([first.window.isClosed, second.window.isClosed]).toEqual([true, false]);
  expect(firstClosing).toHaveResolved();

  const secondClosing = closeSlowly(second);
  // The next run speaks another language, and opens what was open, where it is by then.
  renameSync(renamed, target);
  // Choosing another language ends the application and asks for a new start. The path in the
  // answer is the one that the file has at the end, not the one that it was opened under.
  void request(second.window, `setLanguage('ko')`);
  expect(await started.application.ended).toEqual({ relaunch: [target] });
  expect(secondClosing).toHaveResolved();
});

// The same slow save is told apart by the bytes written meanwhile. While they grow, the
// application waits without a word; while they stand still, it asks. In both cases the save
// arrives after ten seconds and the window closes without an answer.
test.each([
  ['is waited for as long as the disk gets on with it', true],
  ['ends the question whether the window may close without it', false],
])('a save of ten seconds %s', async (name, isWriting) => {
  const started = await desk.start(projectFolder(name));
  const { projects } = started.application;
  await editorOf(started, name);
  const [editor] = projects.editors.values();
  const { service } = editor!;
  const { request } = service;
  // Just the saves are delayed, so that the other requests that closing makes are answered as
  // usual.
  vi.spyOn(service, 'request').mockImplementation(async (op, args) => {
    if (op === 'save') await wait(10_000);
    return request(op, args);
  });
  let written = 0;
  // Grows by one at every look in the first case, as if the disk made progress, and stays 0 in the
  // second.
  vi.spyOn(service, 'writtenBytes', 'get').mockImplementation(() => (isWriting ? written++ : 0));
  // With null a question stays open. It can then go away only through what happens elsewhere, here
  // through the save that arrives after all.
  started.answer = null;
  const closing = projects.close(editor!);
  // Who closes it once more finds the question, which may lie behind the window.
  (editor!.window as ChromiumWindow).session.send('Page.close').catch(() => {});
  // A second attempt to close raises the window instead of asking again, so one entry is expected
  // here and at most one question below.
  await eventually(() => expect(started.raised).toEqual([editor!.window]));
  expect(await closing).toBe(true);
  const asked = started.questions.map(({ message }) => message);
  expect(asked).toEqual(isWriting ? [] : [t('마지막 변경을 저장하지 못했습니다.')]);
  void started.application.quit();
  await started.application.ended;
});

// Three closes with different obstacles. The list of questions at the end shows the order: work
// that the project lacks comes first, then the import twice, and nothing is said about unsaved
// edits.
test('who closes a window during a long import, or with work that the project lacks, is told of that, and not of edits that are saved', async () => {
  const folder = join(desk.folder, 'import');
  const started = await desk.start(await createVideoProject({ parent: folder, name: 'Import' }));
  const { projects } = started.application;
  await editorOf(started, 'Import');
  const [editor] = projects.editors.values();
  const { service, window } = editor!;
  const { request: ask } = service;
  // Saves get no answer at all in this test. If closing took that for unsaved edits, another
  // question would turn up in the list.
  vi.spyOn(service, 'request').mockImplementation((op, args) =>
    op === 'save' ? new Promise(() => {}) : ask(op, args),
  );
  // Puts the page into both states by hand: the disabled button is the sign of a running import,
  // and hasDraft tells of work that isn't in the project. The original function is kept to be put
  // back later.
  await window.evaluate(`{
    document.getElementById('importAssets').disabled = true;
    window.drafts = window.hasDraft;
    window.hasDraft = () => true;
  }`);
  // A copy doesn't take the project's place.
  const file = join(folder, 'Copy.vbrv');
  started.file = file;
  // This project is already a single file, so exporting it makes a copy and the editor stays with
  // the original. Converting a project folder, as in later tests, moves the editor to the new
  // file.
  expect(await request(window, 'exportProject({})')).toMatchObject({ file });
  expect([...projects.editors.values()]).toEqual([editor]);
  const close = async (answer: number) => {
    started.answer = answer;
    return projects.close(editor!);
  };
  const lacked = t('아직 프로젝트에 들어가지 않은 작업이 있습니다.');
  // Answer 1 keeps the window. Though an import runs as well, one question is enough to stop the
  // closing.
  expect(await close(1)).toBe(false);
  await window.evaluate(`{ window.hasDraft = window.drafts; }`);
  // The same question comes twice: answer 1 keeps the window open, and answer 0 closes it in spite
  // of the import.
  expect([await close(1), await close(0)]).toEqual([false, true]);
  const asked = started.questions.map(({ message }) => message);
  expect(asked).toEqual([lacked, ...Array(2).fill(t('가져오기가 아직 끝나지 않았습니다.'))]);
  void started.application.quit();
  await started.application.ended;
});

// The name stands in its field and nobody has confirmed it. Closing has to take it over; if that
// fails because the name is taken, the window stays open and says why.
test('a name that is being typed when the window closes is the project’s, unless another has it', async () => {
  const parent = join(desk.folder, 'names');
  const target = await createVideoProject({ parent, name: 'Untitled' });
  await createVideoProject({ parent, name: 'Taken' });
  const started = await desk.start(target);
  const { projects } = started.application;
  const window = await editorOf(started, 'Untitled');
  // Fills the field and leaves it as it is, without Enter and without moving the focus, so nothing
  // but the closing can finish the name.
  const type = (name: string) =>
    window.evaluate(`document.getElementById('projectName').click();
      document.querySelector('.project-name-input').value = '${name}'`);
  await type('Taken');
  expect(await projects.close(projects.editorOf(window)!)).toBe(false);
  await eventually(async () => {
    const told = await window.evaluate(`document.getElementById('status').textContent`);
    expect(told).toBe(t('같은 이름의 파일이 이미 있습니다'));
  });
  await type('Holidays');
  expect(await projects.close(projects.editorOf(window)!)).toBe(true);
  // A closed window doesn't mean that the file is written. This waits for the work that goes on
  // after closing, and the folder is read after that.
  await projects.drain();
  expect(readdirSync(parent).sort()).toEqual(['Holidays.vbrv', 'Taken.vbrv']);
  const renamed = join(parent, 'Holidays.vbrv');
  // The newest project comes first in the list. It has to be there under its new path, since the
  // old file no longer exists.
  const [last] = readJson(join(desk.folder, 'user/recent.json'));
  expect(last).toMatchObject({ root: renamed, name: 'Holidays' });
  expect([(await projects.open(renamed)).name, started.questions]).toEqual(['Holidays', []]);
  void started.application.quit();
  await started.application.ended;
});

// Settings are applied when the field is left, and here the window closes with the cursor still in
// it. The rate of 48 has to be found in the file nonetheless.
test('a number that is being typed when the window closes is the project’s', async () => {
  const file = await createVideoProject({ parent: join(desk.folder, 'rates'), name: 'Fast' });
  const started = await desk.start(file);
  const { projects } = started.application;
  const window = await editorOf(started, 'Fast');
  // Nothing else types as a person does.
  await window.evaluate(`document.getElementById('canvasSettings').click();
    document.getElementById('fps').select();
    document.execCommand('insertText', false, '48')`);
  expect(await projects.close(projects.editorOf(window)!)).toBe(true);
  await projects.drain();
  expect(packedContent(readFileSync(file))).toMatchObject({ fps: 48 });
  void started.application.quit();
  await started.application.ended;
});

// Panels in windows of their own are pages apart from the editor's. Their imports and half-typed
// names must count for closing and renaming as if they were in the main window.
test('what is typed or imported in panels’ own windows counts when the editor closes, and one click opens them again', async () => {
  const file = await createVideoProject({ parent: join(desk.folder, 'panels'), name: 'Panels' });
  const started = await desk.start(file);
  const { projects } = started.application;
  const window = await editorOf(started, 'Panels');
  const editor = projects.editorOf(window)!;
  const library = await detach(editor, 'assets');
  // The button is changed in the panel's window, where it has moved together with the panel.
  const setImporting = (isRunning: boolean) =>
    library.evaluate(`document.getElementById('importAssets').disabled = ${isRunning}`);
  await setImporting(true);
  // The request comes from the main window, and the import that stops it runs in the other one.
  expect(await request(window, `renameProject('Others')`)).toMatch(t('가져오기가 아직 끝나지 않았습니다.'));
  await setImporting(false);

  await window.evaluate(`document.getElementById('addTrack').click()`);
  const timeline = await detach(editor, 'timeline');
  // The new name of the track is typed but not confirmed. It reaches the file only if closing also
  // finishes what is being typed in the panels' windows.
  await timeline.evaluate(`document.querySelector('[data-do="rename-track"]').click();
    document.querySelector('.rename-field').value = 'Titles'`);
  expect(await projects.close(editor)).toBe(true);
  await projects.drain();
  expect(packedContent(readFileSync(file))).toMatchObject({ tracks: [{ name: 'Titles' }] });

  const again = await projects.open(file);
  // Pressed as a person would, since windows open in answer. Three windows are expected: the
  // editor and the two panels that were detached when the project closed.
  await press(again, '.reopen-detached');
  await eventually(() => expect(again.windows()).toHaveLength(3));
  void started.application.quit();
  await started.application.ended;
});

// The reason for the question vanishes while it is open. The application then withdraws it and
// doesn't go on to close, because nobody has agreed to that.
test('the question whether to end an export goes away with the export, and the window stays', async () => {
  const started = await desk.start(projectFolder('Film'));
  const { projects } = started.application;
  const window = await editorOf(started, 'Film');
  const setExporting = (isRunning: boolean) =>
    window.evaluate(`document.getElementById('cancelExport').hidden = ${!isRunning}`);
  await setExporting(true);
  started.answer = null;
  const closing = projects.close(projects.editorOf(window)!);
  await eventually(() => expect(started.questions).toHaveLength(1));
  // Half a second is enough to see that closing still waits. If it had settled by then, its own
  // result would win the race instead of "asks".
  expect(await Promise.race([closing, wait(500, 'asks')])).toBe('asks');
  await setExporting(false);
  expect([await closing, window.isClosed]).toEqual([false, false]);
  void started.application.quit();
  await started.application.ended;
});

// Two copies are under way, one asked for by the person and one through the service. Quitting is
// first called off and then confirmed; the copies are given up, while an edit made in between is
// still saved.
test('who quits while a copy of the project is being written is asked first', async () => {
  const parent = join(desk.folder, 'copying');
  const started = await desk.start(await createVideoProject({ parent, name: 'Long' }));
  const window = await editorOf(started, 'Long');
  const { service } = started.application.projects.editorOf(window)!;
  let goOn = () => {};
  // Holding the lock keeps the copying from finishing, so that quitting surely meets it in
  // progress.
  void service.withProjectLock(
    () =>
      new Promise<void>((resolve) => {
        goOn = resolve;
      }),
  );
  started.file = join(parent, 'Copy.vbrv');
  void request(window, 'exportProject({ usedOnly: true })').catch(() => {});
  await eventually(() => expect(service.isCopying).toBe(true));
  // The expectation is set up at once and awaited near the end. The copy is rejected somewhere in
  // between, and by then somebody has to be listening.
  const byAgent = expect(service.exportFile(join(parent, 'Other.vbrv'))).rejects.toThrow(
    t('내보내기를 취소했습니다.'),
  );
  started.answer = 1;
  await started.application.quit();
  expect(window.isClosed).toBe(false);
  started.answer = 0;
  // An edit made after the first attempt to quit. The last check finds its track in the file,
  // though the lock still held up every save when quitting began.
  await window.evaluate(`document.getElementById('addTrack').click()`);
  void started.application.quit();
  await eventually(() => expect(started.questions).toHaveLength(2));
  // The last save needn't wait for what nobody wants any more.
  goOn();
  await byAgent;
  await started.application.ended;
  const asked = started.questions.map(({ message }) => message);
  expect(asked).toEqual(Array(2).fill(t('내보내기가 아직 끝나지 않았습니다.')));
  // Neither Copy nor Other has appeared: a copy that was given up leaves no file behind.
  expect(readdirSync(parent)).toEqual(['Long.vbrv']);
  expect(packedContent(readFileSync(join(parent, 'Long.vbrv')))).toMatchObject({ tracks: [{}] });
});

// A second start can arrive while the application is about to end. If the end is called off, the
// project opens here; if it goes ahead, the project is passed on to the next run.
test('what is started while the application ends opens, whether that ends or not', async () => {
  const other = projectFolder('Other film');
  const started = await desk.start(projectFolder('Film'));
  const { quit, takeStart, ended } = started.application;
  const start = () => takeStart({ arguments: [other], folder: desk.folder });
  const window = await editorOf(started, 'Film');
  await window.evaluate(`document.getElementById('cancelExport').hidden = false`);
  started.answer = null;
  const quitting = quit();
  await eventually(() => expect(started.questions).toHaveLength(1));
  // The start is accepted though a question is open, and the window that the question belongs to
  // is raised, so that the person sees what everything waits for.
  expect([start(), started.raised]).toEqual([true, [window]]);
  // When the export ends the question goes away and quitting is called off. The project that was
  // asked for meanwhile then opens in this same run.
  await window.evaluate(`document.getElementById('cancelExport').hidden = true`);
  await quitting;
  await editorOf(started, 'Other film');

  void quit();
  // This time nothing stands in the way of the end. The start is still accepted, and its project
  // turns up in the list for the relaunch.
  expect(start()).toBe(true);
  expect(await ended).toEqual({ relaunch: [other] });
});

// Renaming closes one editor and opens another. The application ends in the middle of that, and
// both the file and the recent list have to keep the new name.
test('a project keeps the new name that it gets as the application ends', async () => {
  const parent = join(desk.folder, 'late names');
  const started = await desk.start(await createVideoProject({ parent, name: 'Before' }));
  const window = await editorOf(started, 'Before');
  void request(window, `renameProject('After')`).catch(() => {});
  // The file has its new name before the renaming is through. Quitting at this point falls between
  // the two steps.
  await eventually(() => expect(readdirSync(parent)).toEqual(['After.vbrv']));
  void started.application.quit();
  await started.application.ended;
  expect(readdirSync(parent)).toEqual(['After.vbrv']);
  const [last] = readJson(join(desk.folder, 'user/recent.json'));
  expect(last).toMatchObject({ root: join(parent, 'After.vbrv'), name: 'After' });
});

// Deals with openings that come to nothing: a project with a wrong document, one whose window is
// closed, bad requests at the control socket, and one that quitting cuts short. A failure is
// explained, a cancel is not.
test('a project that can not open says why; closing its window cancels the opening', async () => {
  const broken = projectFolder('Broken', { layers: 'none' });
  const started = await desk.start(broken);
  const { projects } = started.application;
  const loading = await started.window('loading');
  await eventually(async () => {
    expect(await loading.evaluate('document.body.className')).toContain('failed');
  });
  const reason = await loading.evaluate(`document.getElementById('status').textContent`);
  // The message names the file and the field with the wrong value, so that somebody who writes the
  // document by hand knows where to look.
  expect(reason).toContain('project.vimbrel (layers)');
  expect(projects.editors.size).toBe(0);

  // The error is caught and kept as a value, both for the comparison below and to be used again as
  // the answer of a later opening.
  const opening = projects.open(projectFolder('Slow')).catch((error) => error);
  await eventually(() => expect(started.windows.filter(({ kind }) => kind === 'loading')).toHaveLength(2));
  const slow = await started.window('loading');
  await slow.evaluate(`document.getElementById('close').click()`);
  expect(await opening).toMatchObject({ code: 'OPEN_CANCELED', loadingShown: true });
  expect(projects.editors.size).toBe(0);

  // A path that isn't absolute is answered with 400, broken JSON with 422 and an address with
  // something added to it with 404. A project that isn't open and a folder that doesn't exist give
  // 422 with a reason.
  expect(await started.control('POST', '/open', { target: 'relative' })).toMatchObject({ status: 400 });
  expect(await started.control('POST', '/open', '{')).toMatchObject({ status: 422 });
  expect(await started.control('GET', '/projects?all')).toMatchObject({ status: 404 });
  const nobody = { projectId: 'x', target: join(desk.folder, 'copy.vbrv') };
  expect(await started.control('POST', '/export-project', nobody)).toEqual({
    status: 422,
    value: { error: 'Project is not open' },
  });
  const missing = await started.control('POST', '/open', { target: join(desk.folder, 'nowhere') });
  expect(missing).toMatchObject({
    status: 422,
    value: { error: expect.stringContaining('Folder not found') },
  });

  // Closing the window with the failure leaves none open, and the start window takes its place.
  await loading.evaluate('close()');
  const launcher = await started.window('launcher');
  // A cancel is nothing to report.
  const canceled = vi.spyOn(projects, 'open').mockRejectedValueOnce(await opening);
  started.file = broken;
  await eventually(async () => {
    // The click is repeated until the page reacts, as its code may not have run yet. Once the
    // opening has been called, no further click is made.
    if (!canceled.mock.calls.length) await launcher.evaluate(`document.getElementById('open').click()`);
    expect(canceled).toHaveBeenCalled();
  });
  // One more exchange with the application comes before the check, so that an error message would
  // have had its chance to appear.
  await request(launcher, 'state()');
  expect(await launcher.evaluate(`document.getElementById('message').open`)).toBe(false);
  // Nobody has edited a project that is still opening: quitting has nothing to ask.
  const late = projects.open(projectFolder('Late')).catch((error) => error);
  // A project is listed from the moment it starts to open. Quitting right then has to cancel the
  // opening without a question.
  await eventually(() => expect(projects.editors.size).toBe(1));
  void started.application.quit();
  expect(await late).toMatchObject({ code: 'OPEN_CANCELED' });
  await started.application.ended;
  expect(started.questions).toEqual([]);
});

// Exporting a project folder as a file normally moves the editor to that file. If a picture can't
// be copied, the person is told, and the editor stays with the folder, where the picture may turn
// up again.
test('a project folder is not left for a copy while a picture of it is away', async () => {
  const photo = { id: 'photo', name: 'Beach', src: 'beach.png' };
  const root = projectFolder('Away', { layers: [photo] });
  const started = await desk.start(root);
  const { projects } = started.application;
  const window = await editorOf(started, 'Away');
  const copyTo = (name: string) => {
    started.file = join(root, name);
    return request(window, 'exportProject({})');
  };
  // The picture was never written to the folder, so the answer lists it under the name that the
  // person sees, not under its path.
  expect(await copyTo('Lacking.vbrv')).toMatchObject({ lostMedia: ['Beach'] });
  expect(started.questions).toMatchObject([{ message: expect.stringContaining('Beach') }]);
  expect([...projects.editors.keys()]).toEqual([root]);

  writeFileSync(join(root, 'beach.png'), picture('beach'));
  // With the picture in place the answer has no list of lost media, and the editor moves on to the
  // new file.
  expect(await copyTo('Whole.vbrv')).toEqual({ file: started.file, usedOnly: false });
  await eventually(() => expect([...projects.editors.keys()]).toEqual([started.file]));
  const { service } = projects.editors.get(started.file!)!;
  const media = readdirSync(join(service.root, 'media')).map((name) =>
    readFileSync(join(service.root, 'media', name)),
  );
  expect(media).toEqual([picture('beach')]);
  void started.application.quit();
  await started.application.ended;
});

// An AVI with MPEG-4 video is nothing that the browser plays. The package must hold an MP4
// instead, even if the export is the first thing that happens to the project.
test('a project folder with an old film is converted to one file before anybody has edited it', async () => {
  const root = projectFolder('Old', { layers: [{ id: 'film', src: 'film.avi' }] });
  const picture = ['-f', 'lavfi', '-i', 'testsrc=s=64x36:r=10:d=1'];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, '-c:v', 'mpeg4', join(root, 'film.avi')]);
  const started = await desk.start(root);
  const window = await editorOf(started, 'Old');
  const file = join(root, 'Old.vbrv');
  started.file = file;
  expect(await request(window, 'exportProject({})')).toEqual({ file, usedOnly: false });
  const { projects } = started.application;
  await eventually(() => expect([...projects.editors.keys()]).toEqual([file]));
  // The service of a packed project works in a folder of its own, where the content lies unpacked.
  // Its media folder is where the converted film has to be.
  const { root: copy } = projects.editors.get(file)!.service;
  expect(readdirSync(join(copy, 'media'))).toEqual([expect.stringMatching(/\.mp4$/)]);
  void started.application.quit();
  await started.application.ended;
});

// The answer to the export arrives before the new editor is ready. Quitting in that gap must not
// take the opening for unfinished work, and the recent list must already begin with the new file.
test('who quits while the converted project opens is asked nothing, and finds it at the next start', async () => {
  const root = projectFolder('Autumn');
  const started = await desk.start(root);
  const window = await editorOf(started, 'Autumn');
  const file = join(root, 'Autumn.vbrv');
  started.file = file;
  expect(await request(window, 'exportProject({})')).toEqual({ file, usedOnly: false });
  await started.application.quit();
  expect(started.questions).toEqual([]);
  await started.application.ended;
  expect(readJson(join(desk.folder, 'user/recent.json'))[0].root).toBe(file);
});

// Takes a project through conversion and several attempts at renaming. Those that fail must leave
// everything as it was; the one that succeeds has to bring along the exports, the log and the
// agent's guide.
test('a project folder is converted to one file, and that takes another name', async () => {
  const started = await desk.start(projectFolder('Winter'));
  const { projects } = started.application;
  const folderWindow = await editorOf(started, 'Winter');
  // A project folder has no file that could take the name, so renaming is refused with a hint at
  // the file format.
  expect(await request(folderWindow, `renameProject('New')`)).toMatch(/^failed: .*VBRV/);
  const file = join(desk.folder, 'Winter.vbrv');
  started.file = file;
  let late: Promise<Response> | undefined;
  const { open } = projects;
  /** An agent changes the project in its old place while the new one opens. */
  const changeLate = ({ base, projectId }: { base: string; projectId: string }) =>
    vi.spyOn(projects, 'open').mockImplementationOnce(async (...args) => {
      const answer = await fetch(`${base}project`);
      const headers = { 'If-Match': answer.headers.get('etag')!, 'X-Vimbrel-Project': projectId };
      const body = JSON.stringify({ ...((await answer.json()) as object), duration: 7 });
      // The change is sent to the old service and not awaited, because it may be answered only
      // after the new editor has opened. It must be refused with 503: accepted, it would be lost
      // in the place that is given up.
      late = fetch(`${base}apply`, { method: 'POST', body, headers });
      return open(...args);
    });
  changeLate([...projects.editors.values()][0]!.service);
  expect(await request(folderWindow, 'exportProject({})')).toEqual({ file, usedOnly: false });
  await eventually(() => expect(folderWindow.isClosed).toBe(true));
  expect((await late)?.status).toBe(503);
  expect([...projects.editors.keys()]).toEqual([file]);
  // The next start may open the last project, which is the converted one.
  const recent = () => readJson(join(desk.folder, 'user/recent.json')).map(({ root }: RecentProject) => root);
  // The converted file stands before the folder that it came from, so a start that opens the last
  // project takes the file.
  await eventually(() => expect(recent().slice(0, 2)).toEqual([file, join(desk.folder, 'Winter')]));

  const window = projects.editors.get(file)!.window;
  writeFileSync(join(desk.folder, 'Taken.vbrv'), 'theirs');
  expect(await request(window, `renameProject('Taken')`)).toMatch(/^failed: /);
  // Differs from the project's own file in the case of one letter. Where the disk keeps both, it
  // is somebody else's file and must not be overwritten.
  writeFileSync(join(desk.folder, 'winter.vbrv'), 'theirs');
  expect(await request(window, `renameProject('winter')`)).toMatch(/^failed: /);
  rmSync(join(desk.folder, 'winter.vbrv'));
  // The present name is no error and no reason to close and open again; the answer says that
  // nothing changed.
  expect(await request(window, `renameProject('Winter')`)).toEqual({ name: 'Winter', unchanged: true });
  const setImporting = (isRunning: boolean) =>
    window.evaluate(`document.getElementById('importAssets').disabled = ${isRunning}`);
  await setImporting(true);
  expect(await request(window, `renameProject('Spring')`)).toBe(
    `failed: ${t('가져오기가 아직 끝나지 않았습니다.')}`,
  );
  await setImporting(false);
  let seen: unknown;
  vi.spyOn(projects, 'open').mockImplementationOnce(async () => {
    // The agent panel looks while the file has its new name.
    seen = request(window, `agentMode({ action: 'status' })`);
    await wait(200);
    throw new Error('No room');
  });
  // Opening under the new name fails, so the renaming is taken back and the person gets the
  // original reason.
  expect(await request(window, `renameProject('Rain')`)).toBe('failed: No room');
  expect(await seen).toMatchObject({ enabled: false, projectFile: file });
  // An export would end with the window that the new name closes.
  await window.evaluate(`document.getElementById('cancelExport').hidden = false`);
  expect(await request(window, `renameProject('Rain')`)).toMatch(/^failed: /);
  await window.evaluate(`document.getElementById('cancelExport').hidden = true`);
  // Agent mode is switched on so that a guide with the project's path exists, which the renaming
  // then has to correct.
  await request(window, `agentMode({ action: 'enable', layout: 'current' })`);
  const { service } = projects.editors.get(file)!;
  const answer = await fetch(`${service.base}agent-log`, {
    method: 'POST',
    body: JSON.stringify({ text: 'seen' }),
    headers: { 'X-Vimbrel-Editor': service.editorAuthorization },
  });
  expect(answer.ok).toBe(true);
  mkdirSync(join(service.root, 'renders'));
  // A finished export lies in the working folder of the old name. It has to be found in the new
  // one, whereas the old folder disappears.
  writeFileSync(join(service.root, 'renders/export-1.mp4'), 'film');
  changeLate(service);
  // An ending that was typed along with the name is dropped, so the file becomes Snow.vbrv and the
  // project's name is just Snow.
  expect(await request(window, `renameProject('Snow.vbrv')`)).toEqual({ name: 'Snow' });
  await eventually(() => expect(window.isClosed).toBe(true));
  expect((await late)?.status).toBe(503);
  const renamed = join(desk.folder, 'Snow.vbrv');
  // Of the former name nothing is left, and what agents did is found under the new one.
  await eventually(() => expect(existsSync(service.root)).toBe(false));
  const successor = projects.editors.get(renamed)!.service;
  const film = join(successor.root, 'renders/export-1.mp4');
  await eventually(() => expect(readFileSync(film, 'utf8')).toBe('film'));
  const activity = await fetch(`${successor.base}agent-log`);
  expect(await activity.text()).toContain('seen');
  // One editor is left, with the new path and name; the former one is no longer listed.
  expect([...projects.editors.values()].map(({ root, name }) => [root, name])).toEqual([[renamed, 'Snow']]);
  expect(readFileSync(join(desk.folder, 'VIMBREL_AGENT.md'), 'utf8')).toContain(renamed);
  void started.application.quit();
  await started.application.ended;
  expect(readdirSync(desk.folder).filter((name) => name.endsWith('.vbrv'))).toEqual([
    'Snow.vbrv',
    'Taken.vbrv',
  ]);
  expect(recent()).toContain(renamed);
  expect(recent()).not.toContain(file);
});

// The file is moved by others while the project is open. On the same disk it stays the same file
// and the editor follows it; a copy is another file, and then the person chooses where to go on.
// Tracks are counted to see which file received which edit.
test('a package goes on where another program puts it, and in a new file when that is nowhere', async () => {
  const films = join(desk.folder, 'moved');
  const file = await createVideoProject({ parent: films, name: 'Sea' });
  const started = await desk.start(file);
  const { projects } = started.application;
  const recent = () => readJson(join(desk.folder, 'user/recent.json')).map(({ root }: RecentProject) => root);
  const addTrack = (window: HostWindow) => window.evaluate(`document.getElementById('addTrack').click()`);
  // The application runs in this process too, and must not stand still meanwhile.
  const tracksIn = async (...places: string[]): Promise<(number | undefined)[]> => {
    // Reads the document straight from the package, without the application's help. A document
    // that has no list of tracks gives undefined, which is how an untouched project is recognised.
    const documents = places.map((place) => promisify(execFile)('unzip', ['-p', place, 'project.vimbrel']));
    return (await Promise.all(documents)).map(({ stdout }) => JSON.parse(stdout).tracks?.length);
  };
  const window = await editorOf(started, 'Sea');
  await addTrack(window);
  // Waits until the first added track is on disk. The later counts are measured from this number:
  // one more for each further edit.
  const before = await eventually(async () => {
    const [tracks] = await tracksIn(file);
    expect(tracks).toBeDefined();
    return tracks!;
  });

  const moved = join(films, 'Inland', 'Lake.vbrv');
  mkdirSync(dirname(moved));
  renameSync(file, moved);
  // The project's name follows that of its file, and the window is the one from before: nothing
  // was closed or opened.
  expect(await editorOf(started, 'Lake')).toBe(window);
  await eventually(() => expect(recent()).toContain(moved));
  expect(recent()).not.toContain(file);
  // Another project now lies where the first one was. The old path must lead to this one and no
  // longer to the moved file.
  await createVideoProject({ parent: films, name: 'Sea' });
  const other = await projects.open(file);
  expect([other.window === window, (await projects.open(moved)).window === window]).toEqual([false, true]);
  await addTrack(window);
  // The edit went into the moved file, and the new project in the old place still has no list of
  // tracks.
  await eventually(async () => expect(await tracksIn(moved, file)).toEqual([before + 1, undefined]));

  // On another disk it is another file.
  const stick = join(films, 'Stick.vbrv');
  // Copying and deleting is what a move to another disk amounts to. The copy has the same content,
  // but the editor must not take it for its own file.
  copyFileSync(moved, stick);
  rmSync(moved);
  await addTrack(window);
  started.file = join(films, 'Rescued.vbrv');
  // The click fails as long as no dialog is there, so it is repeated until the editor has noticed
  // that its file is gone.
  await eventually(() => window.evaluate(`document.querySelector('dialog:modal .main').click()`));
  await eventually(() => expect(window.isClosed).toBe(true));
  // The rescued file has the edit that could no longer be saved, and the copy on the other disk
  // stays as it was when it was made.
  expect(await tracksIn(started.file, stick)).toEqual([before + 2, before + 1]);
  const rescued = await editorOf(started, 'Rescued');
  await addTrack(rescued);
  await eventually(async () => expect(await tracksIn(started.file!)).toEqual([before + 3]));
  expect(recent()).toContain(started.file);
  expect(recent()).not.toContain(moved);
  rmSync(started.file);
  // Without its file the project can't be renamed, and the message says what has happened to the
  // file rather than that the name is wrong.
  expect(await request(rescued, `renameProject('Gone')`)).toMatch(
    `failed: ${t('프로젝트 파일이 없어졌거나 다른 프로그램이 바꿨습니다. 바뀐 내용은 프로젝트를 다시 열면 보입니다.')}`,
  );
  void started.application.quit();
  await started.application.ended;
});

// Enabling agent mode can move the project into a folder of its own. The test cancels that once,
// lets it fail once, and then checks that the move, the tool and the guides are all in place.
test('the agent panel prepares a workspace, into which the project moves', async () => {
  const films = join(desk.folder, 'films');
  const file = await createVideoProject({ parent: films, name: 'Trip' });
  const started = await desk.start(file);
  const { projects } = started.application;
  const window = await editorOf(started, 'Trip');
  // Answer 2 calls the whole thing off, unlike the answer 0 further down, which goes ahead.
  started.answer = 2;
  expect(await request(window, `agentMode({ action: 'enable' })`)).toEqual({ canceled: true });

  // The project doesn't open in its new place.
  const enabling = vi.spyOn(window, 'setEnabled');
  vi.spyOn(projects, 'open').mockRejectedValueOnce(new Error('No room'));
  expect(await request(window, `agentMode({ action: 'enable', layout: 'folder' })`)).toBe('failed: No room');
  expect(readdirSync(films)).toEqual(['Trip.vbrv']);
  // The window is locked during the move and unlocked when that fails. Without the second call the
  // person would sit before a dead window.
  expect(enabling.mock.calls).toEqual([[false], [true]]);

  await request(window, 'settings({ agentGuide: true })');
  started.answer = 0;
  // This time the button of the panel is pressed, so the way from the page to the application is
  // covered as well.
  await window.evaluate(`document.getElementById('agentModeToggle').click()`);
  await eventually(() => expect(window.isClosed).toBe(true));
  const moved = join(films, 'Trip/Trip.vbrv');
  // The folder of films now holds just the new folder, and the project was opened from within it.
  expect([readdirSync(films), [...projects.editors.keys()]]).toEqual([['Trip'], [moved]]);
  const editor = projects.editors.get(moved)!;
  expect(await request(editor.window, `agentMode({ action: 'status' })`)).toMatchObject({ enabled: true });
  const tool = join(desk.folder, '.local/bin/vimbrel');
  // The installed tool is started as a program of its own. The env option replaces the whole
  // environment, so the tool has to work without the variables of this process.
  const { guide } = JSON.parse(
    execFileSync(tool, ['guide'], { env: { VIMBREL_CLI_LOG: `${tool}.log` }, encoding: 'utf8' }),
  );
  // The guide beside the project names the tool by its full path, followed by the same text that
  // the tool prints. The one in the working folder is that text alone.
  expect(readFileSync(join(films, 'Trip/VIMBREL_AGENT.md'), 'utf8')).toContain(`${tool}\n\n${guide}`);
  expect(readFileSync(join(editor.service.root, 'AGENTS.md'), 'utf8')).toBe(guide);
  void started.application.quit();
  await started.application.ended;
  expect(readdirSync(films)).toEqual(['Trip']);
  // The old path is gone from the recent list, where it would lead to a file that no longer
  // exists.
  expect(readFileSync(join(desk.folder, 'user/recent.json'), 'utf8')).not.toContain(file);
});
