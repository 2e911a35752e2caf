/** Runs the installed Chromium with a profile of the application's own, and opens windows without browser controls. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { isRecord } from '#core/document/checks.ts';
import { connectDevTools, type DevTools } from './devtools.ts';

export interface ScreenArea {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface ChromiumOptions {
  program: string;
  /** The folder of its profile. */
  profile: string;
  headless?: boolean;
  switches?: readonly string[];
}

export interface ChromiumProcess {
  readonly devTools: DevTools;
  /** Settles with the reason once the browser has ended. */
  readonly ended: Promise<string>;
  /** Opens an address in a window without browser controls. */
  openWindow(address: string): Promise<void>;
}

const switches = [
  '--no-first-run',
  '--no-default-browser-check',
  // Nothing here needs the browser's maker.
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter,OptimizationHints',
  '--hide-crash-restore-bubble',
  // Exports and loading go on in windows that nobody sees.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
  // The stage is drawn in software where there is no graphics card.
  '--enable-unsafe-swiftshader',
];

/** Chromium's sandbox refuses to run as root, and says so in every window. */
const rootSwitches =
  process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];

export function startChromium({
  program,
  profile,
  headless = false,
  switches: more = [],
}: ChromiumOptions): ChromiumProcess {
  const own = [`--user-data-dir=${profile}`, ...rootSwitches];
  const started = spawn(
    program,
    [
      ...own,
      ...switches,
      ...more,
      ...(headless ? ['--headless'] : []),
      '--remote-debugging-pipe',
      '--no-startup-window',
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const [, , , toBrowser, fromBrowser] = started.stdio;
  const devTools = connectDevTools(toBrowser as Writable, fromBrowser as Readable);
  return {
    devTools,
    ended: ending(started),
    async openWindow(address) {
      if (headless) {
        await devTools.send('Target.createTarget', { url: address, newWindow: true });
        return;
      }
      // A second call hands its address to the running browser and ends.
      const reason = await ending(spawn(program, [...own, `--app=${address}`], { stdio: 'ignore' }));
      if (reason !== 'ended with 0') throw new Error(`The browser opened no window: it ${reason}`);
    },
  };
}

function ending(child: ChildProcess): Promise<string> {
  return new Promise((resolve) => {
    child.on('error', (error) => resolve(`did not start: ${error.message}`));
    child.on('exit', (code, signal) => resolve(signal ? `was ended by ${signal}` : `ended with ${code}`));
  });
}

/**
 * Tells the browser where windows of each name appear, before it starts. Names are the paths of the addresses that the
 * windows open with. A place that the person has chosen since is kept, unless the size is fixed.
 */
export function placeWindows(
  profile: string,
  screen: ScreenArea,
  sizes: Record<string, { width: number; height: number; fixed?: boolean }>,
): void {
  const file = join(profile, 'Default', 'Preferences');
  const preferences = readPreferences(file);
  const browser = isRecord(preferences.browser) ? preferences.browser : {};
  const placed = isRecord(browser.app_window_placement) ? browser.app_window_placement : {};
  for (const [name, { width, height, fixed }] of Object.entries(sizes)) {
    const key = `localhost_/${name}`;
    if (!fixed && isRecord(placed[key])) continue;
    const left = screen.left + Math.max(0, Math.round((screen.width - width) / 2));
    const top = screen.top + Math.max(0, Math.round((screen.height - height) / 2));
    placed[key] = {
      ...{ left, top, right: left + width, bottom: top + height, maximized: false },
      work_area_left: screen.left,
      work_area_top: screen.top,
      work_area_right: screen.left + screen.width,
      work_area_bottom: screen.top + screen.height,
    };
  }
  mkdirSync(join(profile, 'Default'), { recursive: true });
  writeFileSync(
    file,
    JSON.stringify({ ...preferences, browser: { ...browser, app_window_placement: placed } }),
  );
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}
