/** How often a click on a clip's bar fills in the inspector, which costs more than all else that a click does. */
import { installInspector } from '#page/inspector/install.ts';
import { addEditor } from '#page/session/editors.ts';
import { draw, syncControls } from '#page/session/refresh.ts';
import { installStage } from '#page/stage/install.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { buildPage, openClips } from './support/whole-page.ts';

await buildPage();
installStage();
installInspector();
installTimeline();
openClips(30);

let fillings = 0;
addEditor({ refresh: () => fillings++ });

/** Until what waits for a frame, or for the one after it, is done. */
async function settled(): Promise<void> {
  for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame);
}

async function count(act: () => void): Promise<number> {
  await settled();
  fillings = 0;
  act();
  await settled();
  return fillings;
}

function click(id: string): void {
  const bar = document.querySelector(`.layer-range[data-layer-id="${id}"]`)!;
  const { x, y } = bar.getBoundingClientRect();
  const press = { pointerId: 1, button: 0, clientX: x + 9, clientY: y + 9, bubbles: true, cancelable: true };
  bar.dispatchEvent(new PointerEvent('pointerdown', { ...press, buttons: 1 }));
  bar.dispatchEvent(new PointerEvent('pointerup', press));
}

syncControls();
draw();
const once = await count(syncControls);
const clicked = await count(() => click('clip-7'));
console.log(`  ${'a click, beside one refresh'.padEnd(48)} ${(clicked / once).toFixed(2).padStart(9)} times`);
