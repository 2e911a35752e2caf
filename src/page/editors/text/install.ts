/** Puts the text editor into the page. */

import type { Cue } from '#core/graphics/text/subtitles.ts';
import { t, translate } from '#core/language/i18n.ts';
import { localeCodes } from '#core/language/locales.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../../kit/elements.ts';
import { seekTo, setPlaying, shownFrame } from '../../session/clock.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { selectedClipIds } from '../../session/commands/commands.ts';
import { seekToClip, setInlineEditing } from '../../session/commands/live-edits.ts';
import { addEditor } from '../../session/editors.ts';
import { flushTextCommit } from '../../session/history/history.ts';
import { panels } from '../../session/panels.ts';
import { tellOfSelection } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';
import { textTargets } from './edited-text.ts';
import { isBusy, runAlone } from './long-job.ts';
import { addTextBox } from './new-texts.ts';
import { installStyleSharing, showSharing } from './share-style.ts';
import { installSrtDialog, openSrtDialog } from './srt-dialog.ts';
import { exportSubtitles, placeSubtitles } from './subtitles.ts';
import { flushTexts, onTextChange } from './text-changes.ts';
import { installTextPanel } from './text-panel.ts';
import {
  checkTyping,
  endTyping,
  installTyping,
  isOnStage,
  placeBoxes,
  placeTyping,
  startTyping,
} from './typing.ts';

export function installTextEditor(): void {
  // Made first, as typing and changed texts both call it to bring the panel up to date.
  const showPanel = installTextPanel();
  installTyping(showPanel);
  onTextChange(showPanel);
  addEditor({
    tab: { name: 'text', isOffered: () => textTargets().length > 0 },
    refresh() {
      // Runs before the panel is shown again: which text leads depends on whether somebody types.
      checkTyping(selectedClipIds());
      showPanel();
      showSharing();
    },
    boxPlaced: (clip, _view, bounds) => placeTyping(clip, bounds),
    flush: flushTexts,
  });
  panels.textEditor = {
    add,
    open,
    addSubtitles,
    importSrtFiles: openSrtDialog,
    exportSelected: () => exportSubtitles(pickedClips()),
  };
  installSrtDialog();
  installStyleSharing();
  control('addText').addEventListener('click', add);
  // One picked text doesn't count as a choice: one or none gives the empty list, two or more give
  // exactly those.
  control('exportSrt').addEventListener('click', () => {
    const texts = pickedClips().filter(({ text }) => text);
    exportSubtitles(texts.length > 1 ? texts : []);
  });
  control('textStyleAnimate').addEventListener('click', () => void animateStyle().catch(showError));
  // Goes by the lead of the targets, which can be a selected text that isn't the active clip. The
  // button below takes the active clip alone.
  control('textTypeHere').addEventListener('click', () => {
    const [lead] = textTargets();
    if (lead) open(lead);
  });
  control('editText').addEventListener('click', () => {
    const clip = active();
    if (clip?.text) open(clip);
    else tellOfSelection(t('편집할 텍스트 박스를 선택하세요.'));
  });
}

/**
 * Filters the document's layers, so the clips come in its order, whatever order they were selected
 * in.
 */
function pickedClips(): Layer[] {
  const ids = selectedClipIds();
  return session.state.layers.filter(({ id }) => ids.includes(id));
}

/** For cues that were made of speech. Whoever made them tells the person why they can't be placed. */
async function addSubtitles(cues: readonly Cue[]): Promise<void> {
  // While another job runs, `runAlone` returns without a word and the cues would be lost, so this
  // throws for the caller to report.
  if (isBusy()) throw new Error(t('자막을 가져오는 중입니다. 잠시 후 다시 시도하세요.'));
  await runAlone(() => placeSubtitles(cues));
}

async function animateStyle(): Promise<void> {
  // Kept before the waits, during which another clip may become active. The clip itself is looked
  // up after them, so the effect goes to its state of then.
  const id = active()?.id;
  await endTyping();
  await flushTextCommit();
  addEffectToClip(clipById(id), 'textStyle');
}

function add(): void {
  if (isBusy()) return;
  try {
    // Adding throws where the document refuses the clip, and then nothing is opened.
    open(addTextBox());
  } catch (error) {
    showError(error);
  }
}

/** Whether words only say what they are, in whatever language the text was added. */
const isPlaceholder = (content: string) =>
  localeCodes.some((language) => content === translate('텍스트', [], language));

/** Shows the clip with its panel, and lets the person type into it. */
function open(clip: Layer): void {
  panels.inspector?.showTab('text');
  // A clip without text still brings up the tab, but playback and playhead stay as they are.
  if (!clip.text) return;
  setPlaying(false);
  const shown = shownFrame();
  if (isOnStage(clip)) {
    // Behind the output, where the canvas still shows its last frame.
    if (session.frame !== shown) seekTo(shown);
  } else {
    // Outside of the output the canvas shows a text only while somebody types into it.
    setInlineEditing(clip.id);
    // Comes after the clip is marked as being edited, since that mark lets the canvas show it
    // outside of the output.
    seekToClip(clip);
    placeBoxes();
  }
  // Asked again, because the seek above may have brought the clip onto the stage. A placeholder is
  // selected whole, so the first letter typed replaces it; other words stay.
  if (isOnStage(clip)) startTyping(clip, { selectAll: isPlaceholder(clip.text.content) });
  else {
    // Takes the mark back before seeking to the present frame, so that the clip isn't left as
    // being edited when typing never began.
    setInlineEditing(null);
    seekTo(session.frame);
    status(
      t(
        '화면에 보이지 않는 텍스트 박스에는 입력할 수 없습니다. 숨겨져 있거나 출력 구간 밖에 있지 않은지 확인하세요.',
      ),
    );
  }
}
