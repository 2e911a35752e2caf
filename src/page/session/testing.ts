/** A live session for tests, without a page: what would be shown is recorded instead. */
import { testClip, testProject } from '#core/document/testing.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import { apply } from './history/apply.ts';
import { commit, resetHistory } from './history/history.ts';
import { type Panels, panels, type StageHandle } from './panels.ts';
import { session } from './session.ts';

/** Everything that the status line said, the newest last. */
export const messages: string[] = [];

/** A picture clip on a track of its own. */
export function clip(id: string, start: number, end: number | null, more: Partial<Layer> = {}): Layer {
  return testClip(id, { trackId: id, name: id, timing: { start, end }, ...more });
}

/** Opens a project as the openers do: checked, live, and with a first undo step. Only the given panels exist. */
export function openProject(layers: Layer[], more: Partial<Project> = {}, parts: Panels = {}): Project {
  for (const key of Object.keys(panels) as (keyof Panels)[]) delete panels[key];
  Object.assign(panels, parts);
  messages.length = 0;
  panels.statusLine = { show: (text) => messages.push(text) };
  Object.assign(session, {
    frame: 0,
    playing: false,
    expandedGroups: new Set(),
    multiSelection: new Set(),
    multiEffects: new Set(),
    timePick: { clips: new Set(), effects: new Set() },
    selectionAnchor: null,
    effectAnchor: null,
  });
  resetHistory();
  apply(testProject(layers, more));
  commit();
  return session.state;
}

export function track(id: string): Track {
  return session.state.tracks!.find((record) => record.id === id)!;
}

export function layer(id: string): Layer {
  return session.state.layers.find((record) => record.id === id)!;
}

/** A stage that shows nothing, for what depends on the GPU being there. */
export function blindStage(hasGpu = true): StageHandle {
  const nothing = () => {};
  return {
    draw: nothing,
    rebuildViews: nothing,
    followPitches: nothing,
    scheduleDraw: nothing,
    schedulePreview: nothing,
    flushPreview: nothing,
    playOn: nothing,
    passTime: () => true,
    prepareGraphics: () => Promise.resolve(),
    forgetPast: nothing,
    hasGpu,
  };
}
