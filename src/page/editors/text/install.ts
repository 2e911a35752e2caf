/** Puts the text editor into the page. */
import { control } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import { showError } from '../../session/status.ts';
import { textTargets } from './edited-text.ts';
import { runAlone } from './long-job.ts';
import { addTextBox } from './new-texts.ts';
import { flushTexts } from './text-changes.ts';
import { installTextPanel } from './text-panel.ts';

export function installTextEditor(): void {
  const refresh = installTextPanel();
  addEditor({
    name: 'textEditor',
    tab: { name: 'text', isOffered: () => textTargets().length > 0 },
    refresh,
    flush: flushTexts,
  });
  control('addText').addEventListener('click', add);
}

function add(): void {
  void runAlone(async () => {
    await addTextBox();
  }).catch(showError);
}
