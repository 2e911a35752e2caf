/**
 * The script time of one step of a drag on a focus area, among 100 clips that it blurs. The step redraws the stage, so it
 * is set against a redraw with nothing selected, which the GPU picture is left out of too.
 */
import { normalizeProject } from '#core/document/project.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Project } from '#core/records/project.ts';
import { installFocusEditor } from '#page/editors/focus/install.ts';
import { askEditors } from '#page/session/editors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { draw } from '#page/session/refresh.ts';
import { pickEffect, select, selectNothing } from '#page/session/selection.ts';
import { session } from '#page/session/session.ts';
import { installStage } from '#page/stage/install.ts';
import tools from '../src/page/editors/focus/focus-tools.html?raw';
import panel from '../src/page/inspector/effect/effect-panel.html?raw';
import stage from '../src/page/stage/stage.html?raw';
import commands from '../src/page/timeline/clip-toolbar.html?raw';
import { measure, ratio } from './measure.ts';

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';

// The markup has to be in the page before the two installers run and before any handle is looked
// up.
document.body.innerHTML = stage + commands + panel + tools;
installStage();
installFocusEditor();

/**
 * The focus area comes last, behind the hundred clips.
 */
const ids = [...Array.from({ length: 100 }, (_, index) => `clip-${index}`), 'focus'];
/**
 * Each effect gets a track of its own, with the preset's name as its id, so the list of cases
 * below can pick it by that name.
 */
const effects = (['move', 'zoom'] as const).map((preset) => ({
  ...{ id: preset, name: preset },
  effects: [{ id: preset, clipId: 'focus', start: 1, end: 4, effect: presetEffect(preset) }],
}));
/**
 * The clips lie in rows of ten: clip 23 is at x = 3 × 97 − 480 = −189 and y = 2 × 53 − 260 = −154.
 */
const project = {
  durationInFrames: 300,
  layers: ids.map((id, index) => ({
    ...{ id, trackId: id, src: PIXEL, timing: { start: 0, end: 9 } },
    placement: { x: (index % 10) * 97 - 480, y: Math.floor(index / 10) * 53 - 260, scale: 0.1 },
    ...(id === 'focus' && { focus: {} }),
  })),
  tracks: ids.map((id) => ({ id, name: id, effectTracks: id === 'focus' ? effects : [] })),
};
resetHistory();
apply(normalizeProject(project as unknown as Project));
commit();
session.frame = 60;
selectNothing();
/**
 * Measured before anything is selected, as every step below is compared with it.
 */
const plain = measure('a redraw with nothing selected', draw);

for (const [selected, handle] of [
  ['', '[data-focus-handle="center"]'],
  ['', '[data-focus-handle="radius"]'],
  ['move', '[data-focus-motion="start"]'],
  ['move', '[data-focus-motion="end"]'],
  ['zoom', '[data-focus-motion="zoom-end"]'],
] as const) {
  // An empty name stands for the focus area itself, whose own handles are used. Otherwise the
  // effect is picked, whose motion has the handle.
  if (selected) pickEffect(selected);
  else select('focus');
  // Looked up after the selection, on which it depends which handles are there.
  const target = document.querySelector<HTMLElement>(`button${handle}`)!;
  // Begun once for each handle, outside the measured part, so the time is that of the moves alone.
  const gesture = askEditors((editor) => editor.grab?.(new PointerEvent('pointerdown'), target))!;
  // Counted up so that each step goes to another point than the one before: the first to 30 and 1,
  // the next to 31 and 2.
  let way = 0;
  const step = measure(`a step of ${handle}`, () =>
    gesture.move({ clientX: 30 + (way++ % 50), clientY: way % 30, shiftKey: false, altKey: false }),
  );
  ratio('a step against a plain redraw', step, plain);
}
