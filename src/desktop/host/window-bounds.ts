/** The place and size of one of the browser's windows. */
import type { ScreenArea } from './browser-preferences.ts';
import type { DevTools } from './devtools.ts';
import type { WindowSize } from './host.ts';

/** A window that somebody is still dragging is left alone. */
const SETTLE_MS = 400;
/** A drag that rested ends by setting its size once more. A desktop that tiles does so forever, and has the last word. */
const ATTEMPTS = 3;

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface Bounds extends ScreenArea {
  windowState: WindowState;
}

export interface WindowBounds {
  state(): Promise<WindowState>;
  setState(state: WindowState): Promise<void>;
  centerOn(screen: ScreenArea): Promise<void>;
  /** The browser knows no limits. So a window that was made smaller than this grows again once it has come to rest. */
  keepAtLeast(size: WindowSize): void;
  /** Its size has changed. */
  resized(): void;
}

export function windowBounds(devTools: DevTools, targetId: string): WindowBounds {
  const found = devTools.send('Browser.getWindowForTarget', { targetId });
  // Whoever asks for the bounds of a window that has closed hears of it then.
  found.catch(() => {});
  /** An answer names all of them; only a request may leave some out. */
  async function get(): Promise<Bounds> {
    const { windowId } = await found;
    return (await devTools.send('Browser.getWindowBounds', { windowId })).bounds as Bounds;
  }
  async function set(bounds: Partial<Bounds>): Promise<void> {
    const { windowId } = await found;
    await devTools.send('Browser.setWindowBounds', { windowId, bounds });
  }
  let least: WindowSize = { width: 0, height: 0 };
  let tooSmall = { size: '', times: 0 };
  let timer: NodeJS.Timeout | undefined;

  async function grow(): Promise<void> {
    const { width, height, windowState } = await get();
    if (windowState !== 'normal' || (width >= least.width && height >= least.height)) return;
    const size = `${width}x${height}`;
    tooSmall = { size, times: size === tooSmall.size ? tooSmall.times + 1 : 1 };
    if (tooSmall.times > ATTEMPTS) return;
    await set({ width: Math.max(width, least.width), height: Math.max(height, least.height) });
  }

  return {
    state: async () => (await get()).windowState,
    setState: (windowState) => set({ windowState }),
    async centerOn(screen) {
      const bounds = await get();
      if (bounds.windowState === 'normal') await set(middleOf(screen, bounds));
    },
    keepAtLeast(size) {
      least = size;
    },
    resized() {
      clearTimeout(timer);
      // It may have closed by then.
      timer = setTimeout(() => grow().catch(() => {}), SETTLE_MS).unref();
    },
  };
}

/** In the middle of the screen, and no larger than it. */
function middleOf(screen: ScreenArea, size: WindowSize): ScreenArea {
  const width = Math.min(size.width, screen.width);
  const height = Math.min(size.height, screen.height);
  return {
    left: screen.left + Math.round((screen.width - width) / 2),
    top: screen.top + Math.round((screen.height - height) / 2),
    width,
    height,
  };
}
