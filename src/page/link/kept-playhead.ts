/** Where the playhead stands, for the page that follows a crash or a reload. Another window of the project has its own. */
import { addEditor } from '../session/editors.ts';
import { session } from '../session/session.ts';
import { bridge } from './bridge.ts';

const KEY = 'vimbrel.playhead';

export function installKeptPlayhead(): void {
  addEditor({ frameDrawn: remember });
}

function remember(): void {
  const { frame, playing, state } = session;
  // Once a second is enough while it plays.
  if (!bridge || bridge.initializing || (playing && frame % Math.round(state.fps))) return;
  try {
    sessionStorage.setItem(KEY, JSON.stringify([bridge.client.base, frame]));
  } catch {
    // The next page begins at the start.
  }
}

/** Zero for a project that this window hasn't shown. */
export function keptPlayhead(base: string): number {
  try {
    const [of, frame] = JSON.parse(sessionStorage.getItem(KEY)!);
    return of === base ? frame : 0;
  } catch {
    return 0;
  }
}
