/** Runs the installed Chromium with a profile of the application's own, and opens windows without browser controls. */
import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { connectDevTools, type DevTools } from './devtools.ts';
import { withoutUnusedFeatures } from './unused-features.mjs';

export interface ChromiumOptions {
  program: string;
  /** The folder of its profile. */
  profile: string;
  headless?: boolean;
  switches?: readonly string[];
}

export interface Ending {
  /** Without a fault. A call that another running browser has taken over ends so too. */
  isClean: boolean;
  /** What comes after "The browser". */
  reason: string;
}

export interface ChromiumProcess {
  readonly devTools: DevTools;
  readonly ended: Promise<Ending>;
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
  withoutUnusedFeatures,
  '--hide-crash-restore-bubble',
  // Exports, saves and what agents ask for go on in windows that nobody sees.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  '--autoplay-policy=no-user-gesture-required',
  // One click opens the windows of several panels again.
  '--disable-popup-blocking',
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
      const { isClean, reason } = await ending(
        spawn(program, [...own, `--app=${address}`], { stdio: 'ignore' }),
      );
      if (!isClean) throw new Error(`The browser opened no window: it ${reason}`);
    },
  };
}

function ending(child: ChildProcess): Promise<Ending> {
  return new Promise((resolve) => {
    child.on('error', ({ message }) => resolve({ isClean: false, reason: `did not start: ${message}` }));
    child.on('exit', (code, signal) =>
      resolve({ isClean: code === 0, reason: signal ? `was ended by ${signal}` : `ended with ${code}` }),
    );
  });
}
