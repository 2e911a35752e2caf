import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { browserArguments } from '../../../tools/chromium.mjs';
import { createChromiumHost } from './chromium-host.ts';
import { findChromium } from './find-chromium.mjs';
import type { Asker, Dialogs, Host, HostApplication, HostWindow } from './host.ts';

const folder = mkdtempSync(join(tmpdir(), 'host-'));
const background = { light: '#ffffff', dark: '#101010' };
const links: string[] = [];
const run = vi.fn();
let host: Host;

const application: HostApplication = {
  async respond({ url }) {
    return new Response(`<!doctype html><title>${url}</title><a id=out href="https://example.org/">out</a>`, {
      headers: { 'Content-Type': 'text/html' },
    });
  },
  page: {
    name: 'vimbrelDesktop',
    values: { platform: 'test' },
    answers: { language: () => 'ja' },
    requests: {
      double: (_: Asker, value: number) => value * 2,
      'group.whoAsks': ({ address }: Asker) => address,
      fail: () => Promise.reject(Object.assign(new Error('Not today'), { code: 'CLOSED' })),
    },
  },
  menu: [{ label: 'File', items: [{ label: 'New', key: { code: 'KeyN', shift: true }, run }] }],
  theme: 'dark',
  windows: {
    start: { width: 760, height: 480, fixed: true, background },
    editor: { width: 1440, height: 900, background },
  },
  onLink: (address) => links.push(address),
  onGone() {},
};

beforeAll(async () => {
  host = await createChromiumHost({
    program: findChromium()!,
    folder,
    dialogs: {} as Dialogs,
    headless: true,
    switches: browserArguments,
  });
  await host.start(application);
}, 30_000);
afterAll(async () => {
  await host.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

const open: HostWindow[] = [];
afterEach(() => {
  for (const window of open.splice(0)) window.destroy();
});

async function openPage(address = 'app://vimbrel/page?a=1#b') {
  const window = await host.openWindow('start', { title: 'Start' });
  open.push(window);
  await window.load(address);
  return window;
}

test('a page asks through its bridge', async () => {
  const window = await openPage();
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
  expect(window.title).toBe('app://vimbrel/page?a=1');
});

test('notices reach those who still listen', async () => {
  const window = await openPage();
  await window.evaluate(`heard = []; stop = vimbrelDesktop.on('news', (value) => heard.push(['a', value]));
    vimbrelDesktop.on('news', (value) => heard.push(['b', value])); 0`);
  window.notify('news', { n: 1 });
  await window.evaluate('stop(); 0');
  window.notify('news');
  await vi.waitFor(async () => {
    expect(await window.evaluate('heard')).toEqual([
      ['a', { n: 1 }],
      ['b', { n: 1 }],
      ['b', null],
    ]);
  });
});

test('no link leads out of the application', async () => {
  const window = await openPage();
  await window.evaluate(`document.querySelector('a').click();
    location.href = 'https://example.org/there';
    open('https://example.org/new');
    document.querySelector('a').target = '_blank';
    document.querySelector('a').click(); 0`);
  await vi.waitFor(() => expect(links).toHaveLength(4));
  expect(new Set(links)).toEqual(
    new Set(['https://example.org/', 'https://example.org/there', 'https://example.org/new']),
  );
  expect(await window.evaluate('location.pathname')).toBe('/page');
});
