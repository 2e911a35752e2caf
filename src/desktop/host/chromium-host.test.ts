/*
 * Drives a real headless Chromium through the host and checks what pages, windows and files do.
 * One host is started before the tests and shared by nearly all of them; a test opens its windows
 * on it, and those put into `open` are destroyed after the test. Pages are steered with
 * `evaluate`, or through the window's DevTools session where input or browser events are needed.
 * Links, notes and the mocks outlive a single test, so exact counts depend on what earlier tests
 * did. The port test starts hosts of its own, and the storage test needs no browser.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { browserArguments } from '../../../tools/chromium.mjs';
import { createChromiumHost } from './chromium-host.ts';
import type { ChromiumWindow } from './chromium-window.ts';
import type { DevToolsEvent, DevToolsSession } from './devtools.ts';
import { findChromium } from './find-chromium.mjs';
import type { Asker, Dialogs, Host, HostApplication, HostWindow } from './host.ts';
import { serveLoopback } from './loopback-server.ts';
import { BINDING } from './page-script.ts';
import { createPageStorage } from './page-storage.ts';

/**
 * Serves as the host's own folder and as the application's documents, and the tests put their
 * files here too.
 */
const folder = mkdtempSync(join(tmpdir(), 'host-'));
const background = { light: '#ffffff', dark: '#101010' };
/**
 * This list and `notes` are never emptied, and one test for each expects its exact contents.
 * Another test that follows a link or sends a note would have to allow for that.
 */
const links: string[] = [];
const notes: unknown[] = [];
const run = vi.fn();
const saveFile = vi.fn<Dialogs['saveFile']>();
let host: Host;

/**
 * The application as the host sees it. Any address but `/slow` gets a page titled with the address
 * that was asked for, so a title tells which page was loaded.
 */
const application: HostApplication = {
  async respond({ url }) {
    if (url.endsWith('/slow')) return slowPage();
    return new Response(`<!doctype html><title>${url}</title><a id=out href="https://example.org/">out</a>`, {
      headers: { 'Content-Type': 'text/html' },
    });
  },
  page: {
    name: 'vimbrelDesktop',
    values: { platform: 'test' },
    answers: { language: () => 'ja' },
    requests: {
      // The host puts the asker in front of what the page passes: `double(21)` in the page arrives
      // as `(asker, 21)` and gives 42. A dot in a name, as in `group.whoAsks`, becomes a nested
      // object on the bridge.
      double: (_: Asker, value: number) => value * 2,
      note: (_: Asker, value: unknown) => notes.push(value),
      'group.whoAsks': ({ address }: Asker) => address,
      // Carries a `code` beside its message, to show that both reach the page.
      fail: () => Promise.reject(Object.assign(new Error('Not today'), { code: 'CLOSED' })),
    },
  },
  menu: [{ label: 'File', items: [{ label: 'New', key: { letter: 'n', shift: true }, run }] }],
  theme: 'dark',
  documents: folder,
  windows: {
    start: { width: 760, height: 480, fixed: true, background },
    editor: { width: 1440, height: 900, background },
  },
  onLink: (address) => links.push(address),
  onGone() {},
};

/** Its title comes late, and a module of its own reads the address. */
function slowPage(): Response {
  // Sends the body in two parts, half a second apart. In between the page has no title of its own,
  // and that is when a browser would show the address instead.
  const body = new ReadableStream({
    async start(controller) {
      const send = (text: string) => controller.enqueue(new TextEncoder().encode(text));
      send(
        `<!doctype html><script type="module">globalThis.early = location.hash</script>${' '.repeat(2000)}`,
      );
      await new Promise((resolve) => setTimeout(resolve, 500));
      send('<title>Slow</title>');
      controller.close();
    },
  });
  return new Response(body, { headers: { 'Content-Type': 'text/html' } });
}

// The host must be created and started before any window can be opened, so every test relies on
// this.
beforeAll(async () => {
  host = await createChromiumHost({
    program: findChromium()!,
    folder,
    dialogs: { saveFile } as Partial<Dialogs> as Dialogs,
    headless: true,
    switches: browserArguments,
  });
  await host.start(application);
});
// The browser stops first, since it would otherwise still write into the folder being removed. The
// retries cover files that are let go a little late.
afterAll(async () => {
  await host.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Repeats a check until it stops throwing, for up to ten seconds. Browser events arrive in their
 * own time, so a check given to it must bear being run many times.
 */
const eventually = (check: () => void | Promise<void>) => vi.waitFor(check, 10_000);
/** As if a person had pressed something. */
const press = (window: HostWindow, expression: string) =>
  (window as ChromiumWindow).session.send('Runtime.evaluate', { expression, userGesture: true });

/**
 * `splice(0)` empties the list while handing out its windows, so none is carried into the next
 * test. Some tests have destroyed their window already, so `destroy` must bear a second call.
 */
const open: HostWindow[] = [];
afterEach(() => {
  for (const window of open.splice(0)) window.destroy();
});

/**
 * The window is put into `open` before it loads, so it is cleaned up even when loading fails.
 */
async function openPage(address = 'app://vimbrel/page?a=1#b') {
  const window = await host.openWindow('start', { title: 'Start' });
  open.push(window);
  await window.load(address);
  return window;
}

test('a page asks through its bridge', async () => {
  const window = await openPage();
  // `platform` and `language()` are read without `await`, so the bridge must have them at hand;
  // the requests answer with promises.
  const answers = await window.evaluate(`(async () => {
    const bridge = vimbrelDesktop;
    return [
      bridge.platform,
      bridge.language(),
      await bridge.double(21),
      await bridge.group.whoAsks(),
      await bridge.fail().catch(({ message, code }) => [message, code]),
      matchMedia('(prefers-color-scheme: dark)').matches,
      origin,
    ];
  })()`);
  expect(answers).toEqual([
    ...['test', 'ja', 42, 'app://vimbrel/page?a=1#b', ['Not today', 'CLOSED'], true],
    host.originOf('vimbrel'),
  ]);
  // The asker's address above keeps its `#b`, while the title, made from the requested address,
  // ends before it.
  await eventually(() => expect(window.title).toBe('app://vimbrel/page?a=1'));
});

test('no title ever shows what follows the "#" of an address', async () => {
  const window = await host.openWindow('start', { title: 'Start' });
  open.push(window);
  const { session } = window as ChromiumWindow;
  const titles: unknown[] = [];
  session.on(({ method, params }) => {
    if (method === 'Target.targetInfoChanged') titles.push((params.targetInfo as { title: string }).title);
  });
  // Discovery and the listener come before the load, because the titles that matter appear while
  // the page is still loading.
  await session.send('Target.setDiscoverTargets', { discover: true });
  await window.load('app://vimbrel/slow#secret');
  // `early` was read by the page's own module. Keeping the fragment out of the title must not keep
  // it from the page.
  expect(await window.evaluate('[early, location.hash]')).toEqual(['#secret', '#secret']);
  await eventually(() => expect(titles).toContain('Slow'));
  expect(titles.join()).not.toContain('secret');
});

test('notices reach those who still listen', async () => {
  const window = await openPage();
  // The closing 0 is what `evaluate` gives back, in place of the function that `on` returns.
  await window.evaluate(`heard = []; stop = vimbrelDesktop.on('news', (value) => heard.push(['a', value]));
    vimbrelDesktop.on('news', (value) => heard.push(['b', value])); 0`);
  window.notify('news', { n: 1 });
  // Ends only the first listener. The second notice therefore reaches `b` alone, and with no value
  // given it arrives as null.
  await window.evaluate('stop(); 0');
  window.notify('news');
  await eventually(async () => {
    expect(await window.evaluate('heard')).toEqual([
      ['a', { n: 1 }],
      ['b', { n: 1 }],
      ['b', null],
    ]);
  });
});

test('no link leads out of the application', async () => {
  const window = await openPage();
  // Four ways out: a click, a changed location, a new window and a click with a target. Two of
  // them use the same link, so four entries make three different addresses.
  await window.evaluate(`document.querySelector('a').click();
    location.href = 'https://example.org/there';
    open('https://example.org/new');
    document.querySelector('a').target = '_blank';
    document.querySelector('a').click(); 0`);
  await eventually(() => expect(links).toHaveLength(4));
  expect(new Set(links)).toEqual(
    new Set(['https://example.org/', 'https://example.org/there', 'https://example.org/new']),
  );
  // The page itself must still be there after all four attempts.
  expect(await window.evaluate('location.pathname')).toBe('/page');
});

test('no other page in a window can ask the main process', async () => {
  const file = join(folder, 'dropped.html');
  writeFileSync(file, '<title>Dropped</title>');
  const window = await openPage();
  const { session } = window as ChromiumWindow;
  // Has the form of a page's request and claims an address of the application, so it would leave a
  // note if the host believed what a message says of itself.
  const forged = { kind: 'request', value: { id: 1, name: 'note', values: [] }, address: 'app://vimbrel/' };
  for (const url of [pathToFileURL(file).href, 'data:text/html,<title>Dropped</title>']) {
    await window.load(url);
    expect(await window.evaluate('[document.title, typeof vimbrelDesktop]')).toEqual([
      'Dropped',
      'undefined',
    ]);
    // Even one that got hold of the way to the host.
    await session.send('Runtime.removeBinding', { name: BINDING });
    // Puts the binding back under its plain name, so that the foreign page can call it directly.
    // The inner `stringify` makes the message, the outer one turns it into a literal inside the
    // script.
    await session.send('Runtime.addBinding', { name: BINDING });
    await window.evaluate(`${BINDING}(${JSON.stringify(JSON.stringify(forged))})`);
  }
  // The application's own page asks last. Once its note has been answered, a forged one sent
  // earlier would be in the list as well, so `own` alone shows that none got through.
  await window.load('app://vimbrel/page');
  await window.evaluate(`vimbrelDesktop.note('own')`);
  expect(notes).toEqual(['own']);
});

test('a window that nobody asked for closes, and its keys do nothing', async () => {
  const window = await openPage();
  const { session } = window as ChromiumWindow;
  // Opens a target behind the host's back. Its id has to vanish from the browser's list without
  // the test closing it.
  const { targetId } = await session.send('Target.createTarget', {
    url: 'about:blank',
  });
  await eventually(async () => {
    expect(JSON.stringify(await session.send('Target.getTargets'))).not.toContain(targetId);
  });
  // `dispatchEvent` gives false when a listener has prevented the default. Ctrl+T is thus kept
  // from the browser, while Ctrl+C still copies.
  const isLeftToBrowser = (key: string) =>
    window.evaluate(`document.body.dispatchEvent(new KeyboardEvent('keydown',
      { key: '${key}', ctrlKey: true, bubbles: true, cancelable: true }))`);
  expect([await isLeftToBrowser('t'), await isLeftToBrowser('c')]).toEqual([false, true]);
});

test('a window that the person closes as it appears is a closed window', async () => {
  // This first window only watches: its session hears of new targets and closes the editor
  // windows.
  const { session } = (await openPage()) as ChromiumWindow;
  let delay = 0;
  session.on(({ method, params }) => {
    // Only addresses with `/editor?` are meant, so the watching window is left alone.
    if (method !== 'Target.targetCreated' || !params.targetInfo.url.includes('/editor?')) return;
    const { targetId } = params.targetInfo;
    setTimeout(() => session.send('Target.closeTarget', { targetId }), delay);
  });
  // Must be on before the first editor window opens, or its creation would go unnoticed.
  await session.send('Target.setDiscoverTargets', { discover: true });
  // Each time it has got further.
  for (delay of [0, 10, 20, 40, 80, 160]) {
    const window = await host.openWindow('editor', { title: 'Editor' });
    // The listener is added only after `openWindow` has resolved, even with a delay of 0, so the
    // event has to reach a listener that comes this late.
    const closed = new Promise((resolve) => window.on('closed', resolve));
    // Loading may fail because the window is going away. What counts is that it ends up closed.
    await window.load('app://vimbrel/page').catch(() => {});
    await closed;
    expect(window.isClosed).toBe(true);
  }
});

test('a window that was made too small grows again', async () => {
  const window = await openPage();
  const { session } = window as ChromiumWindow;
  const { windowId } = await session.send('Browser.getWindowForTarget');
  // Two rounds, because a window that has grown back once must do so again.
  for (const _ of ['a drag that rests', 'its end']) {
    // The start window is 760 by 480. A width of 780 is above that and stays, while a height of
    // 300 is below it and returns to 480.
    await session.send('Browser.setWindowBounds', { windowId, bounds: { width: 780, height: 300 } });
    await eventually(async () => {
      const { bounds } = await session.send('Browser.getWindowBounds', { windowId });
      expect(bounds).toMatchObject({ width: 780, height: 480 });
    });
  }
});

test('an empty window that a page opens is its own: it has the menu, but no bridge', async () => {
  const window = await openPage();
  // Listens before the page opens anything, so the event can't be missed.
  const opened = new Promise<{ window: HostWindow; name: string }>((resolve) => window.on('popup', resolve));
  // Goes through `press` because browsers block a popup that no user gesture has caused.
  await press(
    window,
    `panel = open('', 'stage', 'popup,width=400,height=300'); panel.document.title = 'Stage'; 0`,
  );
  const popup = await opened;
  open.push(popup.window);
  expect(popup.name).toBe('stage');
  expect(await popup.window.evaluate('[document.title, typeof vimbrelDesktop]')).toEqual([
    'Stage',
    'undefined',
  ]);
  // The popup has no bridge, yet its keys must reach the menu, and the item must be run for the
  // popup and not for its opener.
  await popup.window.evaluate(
    `dispatchEvent(new KeyboardEvent('keydown', { key: 'N', code: 'KeyN', ctrlKey: true, shiftKey: true }))`,
  );
  await eventually(() => expect(run).toHaveBeenCalledWith(popup.window));
});

test("the menu's shortcuts go by the letter, wherever the keyboard has it", async () => {
  const window = await openPage();
  // The popup test has already called `run`, and the counts below start from nothing.
  run.mockClear();
  // The counts add up over the rows. 'A' on the N key does nothing, 'N' on the L key makes one
  // call, and the Cyrillic letter on the N key makes the second.
  const pressed: [key: string, code: string, calls: number][] = [
    ['A', 'KeyN', 0],
    ['N', 'KeyL', 1],
    // Where another alphabet is written, the Latin letter on the same key counts.
    ['Т', 'KeyN', 2],
  ];
  for (const [key, code, calls] of pressed) {
    const keys = JSON.stringify({ key, code, ctrlKey: true, shiftKey: true });
    await window.evaluate(`dispatchEvent(new KeyboardEvent('keydown', ${keys}))`);
    // An answer comes after what the page has told before it.
    await window.evaluate('vimbrelDesktop.double(1)');
    // The key is given as the message, so a failure names its row.
    expect(run, key).toHaveBeenCalledTimes(calls);
  }
});

test('Alt alone shows the menu and hides it, also from within a field, and not after anything else', async () => {
  const window = await openPage();
  const { session } = window as ChromiumWindow;
  // The field has the focus at first, so a test of the focus tells whether the menu took it and
  // gave it back.
  await window.evaluate(`document.body.innerHTML = '<input>'; document.querySelector('input').focus()`);
  const focused = () => window.evaluate('document.activeElement.localName');
  const alt = { key: 'Alt', code: 'AltLeft', windowsVirtualKeyCode: 18 };
  const key = (type: 'rawKeyDown' | 'keyUp', more: object = alt) =>
    session.send('Input.dispatchKeyEvent', { type, ...more });
  const mouse = (type: 'mousePressed' | 'mouseReleased' | 'mouseMoved', x: number) =>
    session.send('Input.dispatchMouseEvent', { type, x, y: 300, button: 'left', clickCount: 1 });
  const tap = async () => {
    await key('rawKeyDown');
    await key('keyUp');
    return focused();
  };
  // The first tap moves the focus from the field to a `div` of the menu, the second returns it to
  // the field.
  expect([await tap(), await tap()]).toEqual(['div', 'input']);

  // Alt goes down, another key is pressed with it, and Alt comes up. That was a key combination,
  // so the menu must stay away.
  await key('rawKeyDown');
  await key('rawKeyDown', { key: 'ArrowUp', code: 'ArrowUp', modifiers: 1 });
  await key('keyUp', { key: 'ArrowUp', code: 'ArrowUp', modifiers: 1 });
  await key('keyUp');
  expect(await focused()).toBe('input');

  // Held while something is dragged, and let go after that.
  await mouse('mousePressed', 300);
  await key('rawKeyDown');
  await mouse('mouseMoved', 340);
  await mouse('mouseReleased', 340);
  await key('keyUp');
  // The mouse press took the focus from the field, so `body` is expected here. A menu that had
  // opened would show as `div`.
  expect(await focused()).toBe('body');
});

test('closing and reloading wait until the window is let go', async () => {
  const window = await openPage();
  const wishes: string[] = [];
  window.holdOpen((wish) => wishes.push(wish));
  const { session } = window as ChromiumWindow;
  // Sets a mark that a reload would wipe out. It is done as a user gesture, because Chromium lets
  // a page object to being left only after one.
  await press(window, 'mark = 1');
  await session.send('Page.reload');
  await eventually(() => expect(wishes).toEqual(['reload']));
  expect(await window.evaluate('mark')).toBe(1);
  // Not awaited, since the window is held and an answer may not come; a failure is ignored for the
  // same reason.
  void session.send('Page.close').catch(() => {});
  await eventually(() => expect(wishes).toEqual(['reload', 'close']));
  expect(await window.evaluate('mark')).toBe(1);

  // What the application itself asks for is not held back: `reload` and `destroy` take effect at
  // once, and the list of wishes stays at two.
  window.reload();
  await eventually(async () => expect(await window.evaluate('typeof mark')).toBe('undefined'));
  const closed = new Promise((resolve) => window.on('closed', resolve));
  window.destroy();
  await closed;
  expect(wishes).toHaveLength(2);
});

test('the application can put another page into a window that is held', async () => {
  const window = await openPage();
  const wishes: string[] = [];
  window.holdOpen((wish) => wishes.push(wish));
  await press(window, 'mark = 1');
  // Loading from the application goes past the hold: the mark is gone, and no wish was reported.
  await window.load('app://vimbrel/page?a=2');
  expect([await window.evaluate('typeof mark'), wishes]).toEqual(['undefined', []]);
});

test('a page learns where a dropped file lies, and the browser opens none that the page leaves', async () => {
  // The quotes and the space in the name show whether the path reaches the page unchanged.
  const file = join(folder, 'a "film".vbrv');
  writeFileSync(file, '');
  const window = await openPage();
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  const drag = async (type: 'dragEnter' | 'dragOver' | 'drop') => {
    await (window as ChromiumWindow).session.send('Input.dispatchDragEvent', { type, x: 50, y: 50, data });
  };
  // The page doesn't handle the drag itself here. The timeout reads `defaultPrevented` after all
  // listeners have run, so true means that someone else kept the browser from opening the file.
  await window.evaluate(`isHeld = false;
    addEventListener('dragover', (event) => setTimeout(() => { isHeld = event.defaultPrevented; }), { once: true }); 0`);
  for (const type of ['dragEnter', 'dragOver'] as const) await drag(type);
  await eventually(async () => expect(await window.evaluate('isHeld')).toBe(true));

  // Now the page takes the drop itself and asks the bridge for the path, which a browser doesn't
  // tell a page.
  await window.evaluate(`addEventListener('dragover', (event) => event.preventDefault());
    addEventListener('drop', (event) => {
      event.preventDefault();
      path = vimbrelDesktop.pathForFile(event.dataTransfer.files[0]);
    });
    path = null; 0`);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) await drag(type);
  await eventually(async () => expect(await window.evaluate('path')).toBe(file));
});

test('a page saves a file where the person says, whole or not at all', async () => {
  const place = join(folder, 'saved');
  mkdirSync(place);
  const file = join(place, 'film.mp4');
  // The old contents must survive until the new file is complete.
  writeFileSync(file, 'old');
  const window = await openPage();
  saveFile.mockResolvedValue(file);
  // `film` and `picked` are left as globals, because later scripts go on with them. The first
  // piece is a view that starts one byte in, so only the bytes of the view may be written, not its
  // whole buffer.
  const before = await window.evaluate(`(async () => {
    pick = () => showSaveFilePicker({
      suggestedName: 'a.mp4',
      types: [{ description: 'MP4', accept: { 'video/mp4': ['.mp4', '.m4v'] } }],
    });
    picked = await pick();
    film = await picked.createWritable();
    const piece = new Uint8Array(3 * 2 ** 20).fill(1);
    await film.write(piece.subarray(1));
    piece.fill(2);
    await film.write(piece);
    // None of these is awaited before the next.
    const blob = (mebibytes, value) => new Blob([new Uint8Array(mebibytes * 2 ** 20).fill(value)]);
    await Promise.all([film.write(blob(9, 3)), film.write(blob(1, 4)), film.write(blob(1, 5)), film.write('끝')]);
    return picked.name;
  })()`);
  // Everything has been written but not closed, so the place still holds the old file.
  expect([before, readFileSync(file, 'utf8')]).toEqual(['film.mp4', 'old']);
  // The start path joins the documents folder and the suggested name, and the extensions arrive
  // without their dots.
  expect(saveFile).toHaveBeenCalledWith({
    title: expect.any(String),
    start: join(folder, 'a.mp4'),
    filters: [{ name: 'MP4', extensions: ['mp4', 'm4v'] }],
    owner: window,
  });
  await window.evaluate('film.close()');
  const mebibytes = (count: number, value: number) => Buffer.alloc(count * 2 ** 20, value);
  // The pieces in the order they were written: 3 MiB less one byte, then 3, 9, 1 and 1 MiB, then
  // three bytes of UTF-8, which makes 17825794 bytes.
  const whole = Buffer.concat([
    ...[mebibytes(3, 1).subarray(1), mebibytes(3, 2), mebibytes(9, 3), mebibytes(1, 4), mebibytes(1, 5)],
    Buffer.from('끝'),
  ]);
  expect(readFileSync(file).equals(whole)).toBe(true);

  // Given up, and left by a page that reloads and by a window that closes.
  const begin = `picked.createWritable().then(async (film) => (await film.write(new Blob(['half'])), film))`;
  // Writes a little and gives up, after which nothing but the finished film may lie in the folder.
  await window.evaluate(`${begin}.then((film) => film.abort())`);
  expect(readdirSync(place)).toEqual(['film.mp4']);
  // Leaves a file open on purpose. The second entry in the folder is the unfinished one, which
  // lies beside its target.
  await window.evaluate(`${begin}.then(() => 0)`);
  expect(readdirSync(place)).toHaveLength(2);
  // Whoever guesses the id of a file that is being written can't add to it.
  const guess = `(id) => fetch('/.host/files/' + id, { method: 'POST', body: 'x' }).then(({ ok }) => ok)`;
  // Tries the ids 0 to 19 while that file is open, and none may be accepted.
  expect(await window.evaluate(`Promise.all([...Array(20).keys()].map(${guess}))`)).not.toContain(true);
  window.reload();
  // Reloading drops the page's unfinished file, and the finished film stays as it was.
  await eventually(() => expect(readdirSync(place)).toEqual(['film.mp4']));
  expect(readFileSync(file).equals(whole)).toBe(true);

  const failure = (call: string) => window.evaluate(`${call}.then(() => '', (error) => error.name)`);
  saveFile.mockResolvedValue(null);
  // Null stands for a person who cancelled. The call is repeated because the reloaded page may not
  // be ready yet.
  await eventually(async () => expect(await failure('showSaveFilePicker()')).toBe('AbortError'));
  const begun = 'showSaveFilePicker().then((picked) => picked.createWritable())';
  saveFile.mockResolvedValue(join(place, 'film.mp4', 'below'));
  // The place lies below `film.mp4`, which is a file and no folder. Below, a folder that doesn't
  // exist gives a different error, so a page can tell the two apart.
  expect(await failure(begun)).toBe('InvalidStateError');
  // Its folder may go also while the film is made.
  saveFile.mockResolvedValue(join(place, 'gone', 'film.mp4'));
  expect(await failure(begun)).toBe('NotFoundError');
  // A page whose file is refused hears so however much it sends.
  const refused = `fetch('/.host/files/1', { method: 'POST', body: new Blob([new Uint8Array(2 ** 25)]) })
    .then(({ ok }) => ok)`;
  // Sends 32 MiB to an id that is not open. The page must get an answer that is not `ok`; a
  // connection cut off midway would make `fetch` throw instead.
  expect(await window.evaluate(refused)).toBe(false);

  saveFile.mockResolvedValue(join(place, 'other.mp4'));
  await window.evaluate(`showSaveFilePicker().then((picked) => picked.createWritable()).then(() => 0)`);
  expect(readdirSync(place)).toHaveLength(2);
  // Closing the window has to clear away its unfinished file just as reloading did.
  window.destroy();
  await eventually(() => expect(readdirSync(place)).toEqual(['film.mp4']));
});

test('a page saves also while the host can remember nothing', async () => {
  const window = await openPage();
  const memory = join(folder, 'host.json');
  rmSync(memory);
  // A folder that isn't empty now has the name of the host's memory file, so it can be neither
  // read nor written as a file.
  mkdirSync(join(memory, 'in the way'), { recursive: true });
  saveFile.mockResolvedValue(join(folder, 'elsewhere.mp4'));
  expect(await window.evaluate('showSaveFilePicker().then(({ name }) => name)')).toBe('elsewhere.mp4');
  // Clears the path again, since the shared host goes on running.
  rmSync(memory, { recursive: true });
});

test('pages find what they stored also while another program has the port, and what they store then afterwards', async () => {
  const own = join(folder, 'ports');
  /** What a page finds, before it stores something itself. */
  const findsWhile = async (taken: number, stores: string) => {
    // With 0 no other server is started. Otherwise one takes the given port before the host
    // starts.
    const other = taken ? await serveLoopback(async () => new Response(), taken) : null;
    const next = await createChromiumHost({
      ...{ program: findChromium()!, folder: own, headless: true, switches: browserArguments },
    });
    await next.start(application);
    const window = await next.openWindow('editor', { title: 'Editor' });
    await window.load('app://vimbrel/page');
    // Read before `stores` runs, so it shows only what earlier runs left.
    const found = await window.evaluate(`JSON.stringify(localStorage)`);
    const stored = JSON.parse(String(await window.evaluate(`${stores}; JSON.stringify(localStorage)`)));
    // Waits until the host has written the entries down, because stopping earlier could lose them.
    await eventually(() => {
      const { pages } = JSON.parse(readFileSync(join(own, 'host.json'), 'utf8'));
      expect(pages.items).toEqual(stored);
    });
    await next.stop();
    await other?.close();
    return { port: Number(new URL(next.originOf('vimbrel')).port), found: JSON.parse(String(found)) };
  };
  // The first run settles the port, the second finds it taken, and the third has it free again.
  const first = await findsWhile(0, `localStorage.theme = 'dark'; localStorage.styles = 'one'`);
  const second = await findsWhile(first.port, `localStorage.styles = 'two'; delete localStorage.theme`);
  const third = await findsWhile(0, '0');
  expect(second.port).not.toBe(first.port);
  expect(third.port).toBe(first.port);
  // A browser keeps `localStorage` by origin, port included, so by itself it would give the third
  // run the values of the first. Finding only `styles: 'two'` shows that the change and the
  // deletion made on the other port came along.
  expect([first, second, third].map(({ found }) => found)).toEqual([
    {},
    { theme: 'dark', styles: 'one' },
    { styles: 'two' },
  ]);
});

test('what only a window keeps, as it does the place of its playhead, is not written down each time', async () => {
  const remember = vi.fn();
  // Answers whatever is asked with one stored entry, so the storage can be tested without a
  // browser.
  const send = vi.fn(async () => ({ entries: [['theme', 'dark']] }));
  const on = vi.fn<DevToolsSession['on']>();
  const storage = createPageStorage({ origin: 'http://vimbrel.localhost:1', known: null, remember });
  await storage.watch({ send, on } as unknown as DevToolsSession);
  for (const isLocalStorage of [false, true]) {
    const params = { storageId: { isLocalStorage } };
    // Calls the listener that `watch` has registered, first for session storage and then for local
    // storage. Only the second may lead to `remember`.
    on.mock.lastCall![0]({ method: 'DOMStorage.domStorageItemUpdated', params } as DevToolsEvent);
  }
  await eventually(() => expect(remember).toHaveBeenCalled());
  expect(remember).toHaveBeenCalledTimes(1);
});

test('a picture of a part of the page', async () => {
  const window = await openPage();
  await window.evaluate(`document.body.innerHTML =
    '<div style="position:fixed;left:100px;top:50px;width:200px;height:100px;background:#f00"></div>'; 0`);
  // The area is 200 by 100 and the wanted width is 64, so the picture comes out at 64 by 32.
  const picture = await window.capture(64, { x: 100, y: 50, width: 200, height: 100 });
  const pixels = await window.evaluate(`(async () => {
    const bytes = Uint8Array.from(atob('${Buffer.from(picture).toString('base64')}'), (c) => c.charCodeAt(0));
    const image = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(64, 32).getContext('2d');
    context.drawImage(image, 0, 0);
    return [image.width, image.height, ...context.getImageData(1, 1, 1, 1).data,
      ...context.getImageData(62, 30, 1, 1).data];
  })()`);
  // First the size, then two pixels near opposite corners, both opaque red. If the cut were off by
  // much, the white page would show in one of them.
  expect(pixels).toEqual([64, 32, 255, 0, 0, 255, 255, 0, 0, 255]);
});
