/** The browser's own preferences, written before it starts: it asks nothing, and its windows appear where they should. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '#core/base/checks.ts';
import type { WindowKind, WindowSize } from './host.ts';

export interface ScreenArea {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** What counts as the screen until a first window has seen the real one. */
export const USUAL_SCREEN: ScreenArea = { left: 0, top: 0, width: 1920, height: 1080 };

/**
 * `windows` gives the sizes by the path of the address that each kind of window opens with. Windows stand in the middle
 * of the screen, or where the person has left them.
 */
export function writePreferences(
  profile: string,
  screen: ScreenArea,
  windows: Readonly<Record<string, WindowKind>>,
): void {
  const file = join(profile, 'Default', 'Preferences');
  const preferences = readPreferences(file);
  const browser = isRecord(preferences.browser) ? preferences.browser : {};
  const places = isRecord(browser.app_window_placement) ? { ...browser.app_window_placement } : {};
  for (const [name, size] of Object.entries(windows)) {
    const key = `localhost_/${name}`;
    if (size.fixed || !isChosen(places[key], size)) places[key] = middle(size, screen);
  }
  mkdirSync(join(profile, 'Default'), { recursive: true });
  writeFileSync(
    file,
    JSON.stringify({
      ...preferences,
      translate: { enabled: false },
      browser: { ...browser, app_window_placement: places },
    }),
  );
}

function middle({ width, height }: WindowSize, screen: ScreenArea) {
  const left = screen.left + Math.max(0, Math.round((screen.width - width) / 2));
  const top = screen.top + Math.max(0, Math.round((screen.height - height) / 2));
  return {
    ...{ left, top, right: left + width, bottom: top + height, maximized: false },
    work_area_left: screen.left,
    work_area_top: screen.top,
    work_area_right: screen.left + screen.width,
    work_area_bottom: screen.top + screen.height,
  };
}

/** A place that was only our guess, and that no window has taken since, is none that a person chose. */
function isChosen(place: unknown, size: WindowSize): boolean {
  const guess = middle(size, USUAL_SCREEN);
  return isRecord(place) && !(place.left === guess.left && place.top === guess.top);
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}
