/**
 * The script time of one step of a drag of a camera's picture, of a light's sun and of a lamp's mark, among 100 clips. The
 * step redraws the stage, so it is set against a redraw with nothing selected.
 */
import { normalizeLamp } from '#core/effects/looks/lamp.ts';
import { installCameraEditor } from '#page/editors/camera/install.ts';
import { installLampEditor } from '#page/editors/lamp/install.ts';
import { installLightEditor } from '#page/editors/light/install.ts';
import { askEditors } from '#page/session/editors.ts';
import { draw } from '#page/session/refresh.ts';
import { pickEffect, selectNothing } from '#page/session/selection.ts';
import { session } from '#page/session/session.ts';
import { installStage } from '#page/stage/install.ts';
import { measure, ratio } from './measure.ts';
import { openHundred } from './support/hundred-clips.ts';
import { buildPage } from './support/whole-page.ts';

await buildPage();
document.querySelector('.tab[data-tab="effect"]')!.ariaSelected = 'true';
installStage();
installCameraEditor();
installLightEditor();
installLampEditor();

openHundred('light');
selectNothing();
const plain = measure('a redraw with nothing selected', draw);

for (const [name, preset, handle] of [
  ['a step of the picture in its frame', 'frameZoom', '#stage'],
  ['a step of the frame’s corner', 'frameZoom', '.camera-corner'],
  ['a step of a sun', 'light', '.sun'],
  ['a step of a lamp’s mark', 'light', '.lamp-marker'],
] as const) {
  openHundred(preset);
  if (handle === '.lamp-marker') session.state.layers[50]!.lamp = normalizeLamp({ show: false })!;
  pickEffect('fx-clip-50');
  draw();
  const target = document.querySelector<HTMLElement>(handle)!;
  const gesture = askEditors((editor) => editor.grab?.(new PointerEvent('pointerdown'), target))!;
  let way = 0;
  const step = measure(name, () =>
    gesture.move({ clientX: 30 + (way++ % 50), clientY: way % 30, shiftKey: false, altKey: false }),
  );
  ratio('a step against a plain redraw', step, plain);
}
