/** The hidden buttons of the clip commands, which menus, shortcuts and the stage's toolbar press; the Delete key. */
import { control, listen } from '../kit/elements.ts';
import { isOutOfSight, isTyping } from '../kit/typing.ts';
import { deleteByKey, moveTrack, resetClip, splitAtPlayhead } from '../session/commands/clip-commands.ts';
import { makeGroup, ungroup } from '../session/commands/group-commands.ts';
import { session } from '../session/session.ts';

export function installClipButtons(): void {
  control('reset').addEventListener('click', resetClip);
  control('front').addEventListener('click', () => moveTrack(1));
  control('back').addEventListener('click', () => moveTrack(-1));
  control('splitClip').addEventListener('click', splitAtPlayhead);
  control('groupLayers').addEventListener('click', makeGroup);
  control('ungroupLayers').addEventListener('click', ungroup);
  // Whichever of the two the selection allows.
  control('groupToggle').addEventListener('click', () => {
    // The hidden state of the group button is the only thing asked here, so it has to be up to
    // date whenever the toggle is pressed.
    if (control('groupLayers').hidden) ungroup();
    else makeGroup();
  });
  listen(document, 'keydown', pressKey);
}

function pressKey(event: KeyboardEvent): void {
  const { key, target } = event;
  // While an input method composes, Backspace edits the unfinished syllable, and in a text field
  // it edits the text. Neither may delete a clip, nor may a key that another handler has already
  // taken.
  if (event.defaultPrevented || event.isComposing || isTyping(target)) return;
  if ((key !== 'Delete' && key !== 'Backspace') || isOutOfSight(target)) return;
  event.preventDefault();
  // A selected effect goes first, and its clip stays. Only without one does the key reach the
  // clips.
  if (session.selectedEffectId) control('removeEffect').click();
  else deleteByKey(event);
}
