/**
 * What the text panel edits: the selected text clips. The lead fills the controls, and what they write reaches all of them.
 */

import { normalizeText, RUN_STYLE_KEYS } from '#core/graphics/text/text.ts';
import { applyTextRange, patchTextStyle, type StylePatch } from '#core/graphics/text/text-edit.ts';
import { countToWords } from '#core/graphics/text/text-reveal.ts';
import type { RunStyle, TextRecord } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import type { Subject } from '../../kit/fields.ts';
import { patchFor } from '../../session/bulk-edit.ts';
import { selectedClipIds } from '../../session/commands/commands.ts';
import { drawnSubject } from '../../session/commands/subjects.ts';
import { active, session } from '../../session/session.ts';
import { createRichText, type RichText } from './rich-text.ts';
import { changeTexts, newestText, pictureSize } from './text-changes.ts';
import { showTextError } from './text-error.ts';
import { endTyping, keepTyped, typedText } from './typing.ts';

/** The selected text clips in the document's order, but the active one first; the one that is typed into alone. */
export function textTargets(): Layer[] {
  const lead = active();
  const typedId = typedText()?.id;
  if (typedId) return session.state.layers.filter(({ id }) => id === typedId);
  const picked = new Set(selectedClipIds());
  const targets = session.state.layers.filter(({ id, text }) => text && picked.has(id));
  return lead?.text ? [lead, ...targets.filter((clip) => clip !== lead)] : targets;
}

/** The lead's text with all changes that aren't live yet, and while somebody types with the style at the caret. */
export function leadText(): TextRecord | null {
  const [lead] = textTargets();
  if (!lead) return null;
  const text = newestText(lead);
  const rich = typedText()?.rich;
  if (!rich) return text;
  return { ...text, ...rich.text.typingStyle(), paragraphAligns: [rich.text.typingAlign()] };
}

/**
 * Restyles every target. What a patch sets, no single character keeps to itself. One that changes `lead` leaves the others what it
 * doesn't change, such as the size of their boxes.
 */
export async function restyleTexts(patch: StylePatch, lead?: TextRecord | null): Promise<void> {
  const typed = typedText();
  const rest = typed ? restyleTyped(patch, typed.rich) : patch;
  const ids = textTargets().map(({ id }) => id);
  if (!Object.keys(rest).length) return;
  await changeTexts({
    ids,
    build(text) {
      const changed = lead ? restyledLike(lead, text, rest) : patchTextStyle(text, rest);
      // Each counts to its own number.
      return lead && rest.count ? countToWords(changed, lead.content) : changed;
    },
  });
}

/** A text with what a patch changes in the lead. A list that has no room for one row more becomes the lead's. */
function restyledLike(lead: TextRecord, text: TextRecord, patch: StylePatch): TextRecord {
  try {
    return patchTextStyle(text, patchFor(text, lead, patch));
  } catch {
    return patchTextStyle(text, patch);
  }
}

/** Gives the letters or texts that are selected now a style that is known later, as a font once its file is read. */
export function restyleLater(): (style: Partial<RunStyle>) => Promise<unknown> {
  const typed = typedText();
  const letters = typed?.rich.text.selection;
  const ids = textTargets().map(({ id }) => id);
  return (style) => {
    if (typed && typedText() === typed) return restyleTexts(style);
    return changeTexts({
      ids,
      build: (text) =>
        letters && letters.start < letters.end
          ? applyTextRange(text, letters.start, letters.end, style)
          : patchTextStyle(text, style),
    });
  };
}

/**
 * Gives every target a whole look. Typing ends first, so that no letter keeps its own. The content of a look is the number that
 * its counter ends on: each text counts to its own.
 */
export async function relookTexts(patch: (text: TextRecord) => StylePatch): Promise<void> {
  const ids = textTargets().map(({ id }) => id);
  await endTyping();
  await changeTexts({
    ids,
    build(text) {
      const look = patch(text);
      const changed = patchTextStyle(text, look);
      return look.count ? countToWords(changed, look.content ?? '') : changed;
    },
  });
}

/** The letters' part of a patch goes to those that are selected while somebody types. Returns the rest. */
function restyleTyped(patch: StylePatch, { style, align }: Pick<RichText, 'style' | 'align'>): StylePatch {
  const { align: side, clear, ...more } = patch;
  const isOfLetters = (key: string) => (RUN_STYLE_KEYS as readonly string[]).includes(key);
  const entries = Object.entries(more);
  const letters = Object.fromEntries(entries.filter(([key]) => isOfLetters(key)));
  if (clear || Object.keys(letters).length) {
    style({ ...letters, ...(clear && { clear }) }, { wholeIfCollapsed: true });
  }
  if (side) align(side);
  return Object.fromEntries(entries.filter(([key]) => !isOfLetters(key)));
}

/** Throws where a text would lose words, before the first digits of such a size stay. */
function checkRoom(patch: StylePatch): void {
  const typed = typedText()?.rich.text;
  const lead = leadText()!;
  for (const clip of textTargets()) {
    const text = newestText(clip);
    if (!typed) pictureSize(clip, restyledLike(lead, text, patch));
    else if (typed.words.content.trim()) {
      const trial = createRichText(typed.words, text);
      trial.selection = typed.selection;
      const rest = restyleTyped(patch, trial);
      pictureSize(clip, patchTextStyle({ ...text, ...trial.words }, rest));
    }
  }
}

const drawnText = drawnSubject<TextRecord>({
  record: leadText,
  change: (patch) => void restyleTexts(patch, leadText()).catch(showTextError),
  clips: textTargets,
  replace: (id, text) => void changeTexts({ ids: [id], build: () => normalizeText(text) }),
  check: checkRoom,
  refuse: showTextError,
});

export const editedText: Subject<TextRecord> = {
  ...drawnText,
  keep() {
    const typed = typedText();
    return typed ? keepTyped(typed) : drawnText.keep!();
  },
};
