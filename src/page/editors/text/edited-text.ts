/**
 * What the text panel edits: the selected text clips. The lead fills the controls, and what they write reaches all of them.
 */
import type { Layer } from '#core/document/types.ts';
import { patchTextStyle, type StylePatch } from '#core/graphics/text/text-edit.ts';
import type { TextRecord } from '#core/graphics/types.ts';
import { selectedClipIds } from '../../session/commands/commands.ts';
import { drawnSubject } from '../../session/commands/subjects.ts';
import { active, session } from '../../session/session.ts';
import { changeTexts, newestText } from './text-changes.ts';
import { showTextError } from './text-error.ts';

/** The selected text clips in the document's order, but the active one first. */
export function textTargets(): Layer[] {
  const picked = new Set(selectedClipIds());
  const targets = session.state.layers.filter(({ id, text }) => text && picked.has(id));
  const lead = active();
  return lead?.text ? [lead, ...targets.filter((clip) => clip !== lead)] : targets;
}

/** The lead's text with all changes that aren't live yet. */
export function leadText(): TextRecord | null {
  const lead = textTargets()[0];
  return lead ? newestText(lead) : null;
}

/** Restyles every target. What a patch sets, no single character keeps to itself. */
export function restyleTexts(patch: StylePatch): Promise<void> {
  const ids = textTargets().map(({ id }) => id);
  return changeTexts({ ids, build: (text) => patchTextStyle(text, patch) });
}

export const editedText = drawnSubject<TextRecord>({
  record: leadText,
  change: (patch) => void restyleTexts(patch),
  refuse: showTextError,
});
