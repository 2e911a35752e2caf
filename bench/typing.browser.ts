/** The script time of one key press while somebody types into a text on the picture, among other clips. */
import { normalizeText } from '#core/graphics/text/text.ts';
import { installTextEditor } from '#page/editors/text/install.ts';
import { installInspector } from '#page/inspector/install.ts';
import { panels } from '#page/session/panels.ts';
import { draw } from '#page/session/refresh.ts';
import { select } from '#page/session/selection.ts';
import { clipById } from '#page/session/selection-sets.ts';
import { installStage } from '#page/stage/install.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { type Measurement, measure, ratio } from './measure.ts';
import { buildPage, openClips, PIXEL } from './support/whole-page.ts';

// The page is awaited first, since the install calls after it work on what it has built.
await buildPage();
installStage();
installInspector();
installTimeline();
installTextEditor();

const text = {
  ...{ id: 'text', trackId: 'texts', src: PIXEL, dimensions: { width: 400, height: 90 } },
  ...{ timing: { start: 0, end: 9 }, placement: { x: 0, y: 0, scale: 1 } },
  text: normalizeText({ content: 'Twelve words are on the picture before the next key is pressed' }),
};

/**
 * Opens a project with the given number of clips besides the text, puts that text into its editor,
 * and times single key presses there.
 */
function measureKey(name: string, clips: number): Measurement {
  openClips(clips, [text]);
  select('text');
  draw();
  panels.textEditor!.open(clipById('text')!);
  const element = document.querySelector('.inline-text-edit')!;
  let presses = 0;
  return measure(name, () => {
    // Odd presses insert a letter and even ones undo it, so the text does not grow with the number
    // of runs: press 1 inserts, press 2 takes it back.
    const inputType = ++presses % 2 ? 'insertText' : 'historyUndo';
    const key = { inputType, data: 'a', bubbles: true, cancelable: true };
    // A dispatched event runs its listeners before it returns and has no default action of the
    // browser, so the time is that of script alone.
    element.dispatchEvent(new InputEvent('beforeinput', key));
  });
}

const few = measureKey('a key with 3 clips', 3);
const many = measureKey('a key with 300 clips', 300);
ratio('a hundred times the clips', many, few);
