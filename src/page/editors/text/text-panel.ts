/** The tab "텍스트 박스" of the inspector. */
import { isAudioSource } from '#core/clips/playback.ts';
import { visualScale } from '#core/graphics/text/text-placement.ts';
import { t } from '#core/language/i18n.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, qs } from '../../kit/elements.ts';
import { bindFields, showInitialValues } from '../../kit/fields.ts';
import { session } from '../../session/session.ts';
import { bindTextAppearance } from '../appearance/text-appearance.ts';
import { boxFields, labelFields, subtitleBox, suggestedBox } from './box-fields.ts';
import { editedText, leadText, relookTexts, restyleTexts, textTargets } from './edited-text.ts';
import { installFontList, showFonts } from './font-list.ts';
import { motionFields } from './motion-fields.ts';
import { forgetOutline, styleFields } from './style-fields.ts';
import { isCutShort } from './text-changes.ts';
import { clearTextError, showTextError } from './text-error.ts';
import { typedText } from './typing.ts';

/**
 * The lead clip at the last sync, or undefined when there was none. It tells a new selection from
 * a mere change of the same text.
 */
let shownId: string | undefined;

/** Returns what shows the selected texts. */
export function installTextPanel(): () => void {
  // Needs at least one selected text: the cast only promises that to the compiler, and
  // destructuring an empty list would throw.
  const suggest = () => {
    const [{ text, dimensions }] = textTargets() as [ReturnType<typeof textTargets>[number]];
    return suggestedBox({ text: text!, dimensions });
  };
  const tables = [styleFields, boxFields(suggest), labelFields, motionFields];
  const fields = [
    ...tables.map((table) => bindFields(editedText, table)),
    bindTextAppearance(editedText, {
      record: leadText,
      // All ids in one string, like "a,b", so that adding a second text to the selection makes it
      // another target even if the lead stays.
      target: () =>
        textTargets()
          .map(({ id }) => id)
          .join(),
      restyle: relookTexts,
      error: { show: showTextError, clear: clearTextError },
    }),
  ];
  installFontList();
  // Using one of these controls takes the focus out of the words. Whoever is typing gets it back
  // and can go on; otherwise nothing happens.
  for (const id of ['textFont', 'textRangeBold', 'textItalic']) {
    control(id).addEventListener('change', () => typedText()?.rich.returnFocus());
  }
  // Filled again on focus, as the library may have gained pictures since the last sync.
  control('textLabelIcon').addEventListener('focus', listIcons);
  control('textRangeClear').addEventListener('click', () => {
    void restyleTexts({ clear: true });
    typedText()?.rich.returnFocus();
  });
  // The box is worked out from the lead text and the scale at which it is seen. Without a selected
  // text nothing changes.
  control('textBoxPreset').addEventListener('click', () => {
    const [lead] = textTargets();
    const text = leadText();
    if (!lead || !text) return;
    const { state } = session;
    void restyleTexts({ box: subtitleBox(text, state, visualScale(lead, state)) });
  });

  return () => {
    const [lead] = textTargets();
    const text = leadText();
    // What belongs to the former clip goes first, also when the new selection has no text. The
    // outline must be forgotten before the fields sync: reading the new clip's width fills it
    // again, and a later reset would lose that.
    if (lead?.id !== shownId) {
      shownId = lead?.id;
      clearTextError();
      forgetOutline();
      showInitialValues(qs('[data-panel="text"]')!);
    }
    if (!text) return;
    showFonts();
    // Comes before the sync, because a select can only show a value that it has an option for.
    if (text.label) listIcons();
    for (const { sync } of fields) sync();
    showHints(text);
  };
}

function showHints(text: TextRecord): void {
  const { length } = textTargets();
  const isRevealed = text.reveal !== 'all';
  // While somebody types, the button for clearing styles stays visible. Otherwise it shows only if
  // one of the selected texts has runs of its own style.
  showControls({
    textSelectionHint: { text: selectionHint() },
    textTargetHint: {
      hidden: length < 2,
      text: t('텍스트 박스 {0}개를 선택했습니다. 바꾸는 서식이 모두에 적용됩니다.', length),
    },
    textRangeClear: { hidden: !typedText() && !textTargets().some((clip) => clip.text!.runs.length) },
    textBoxStatus: {
      hidden: !isCutShort(text),
      text: text.box
        ? t('문구가 박스를 넘칩니다. 박스를 키우거나 글자 크기를 줄이세요.')
        : t('텍스트가 너무 큽니다. 문구를 나누거나 글자 크기를 줄이세요.'),
    },
    textLabelOptions: { hidden: !text.label },
    textRevealOptions: { hidden: !isRevealed },
    textCountOptions: { hidden: !text.count },
  });
  for (const [id, isCustom] of [
    ['textRevealDuration', text.revealTiming === 'custom'],
    ['textCountDuration', text.count?.timing === 'custom'],
  ] as const) {
    // Hides the whole field, so that no label is left without its input.
    control(id).closest<HTMLElement>('.field')!.hidden = !isCustom;
  }
}

function selectionHint(): string {
  const selection = typedText()?.rich.text.selection;
  if (!selection) {
    return t('뷰포트에서 텍스트 박스를 더블클릭해 바로 입력합니다. Enter로 줄을 바꾸고 Esc로 마칩니다.');
  }
  // A bare caret has equal start and end, so it gets the second hint: the style would then go to
  // all the words.
  return selection.start < selection.end
    ? t('선택한 글자에 서식이 적용됩니다.')
    : t('글자를 선택하면 선택한 글자에, 선택하지 않으면 전체 문구에 서식이 적용됩니다.');
}

/** The pictures of the library. */
function listIcons(): void {
  const list = control<HTMLSelectElement>('textLabelIcon');
  const shown = leadText()?.label?.icon;
  const icons = new Map([['', t('없음')]]);
  // Videos, scenes and sounds can't be icons. If two assets share a source, the first one gives
  // the name, and an asset without a name shows its id.
  for (const { src, video, kind, name, id } of session.state.assets ?? []) {
    if (src && !video && kind !== 'scene' && !isAudioSource(src) && !icons.has(src))
      icons.set(src, name || id);
  }
  // An icon that a text still uses after it left the library keeps an option, or the select
  // couldn't show it.
  if (shown && !icons.has(shown)) icons.set(shown, t('(현재 아이콘)'));
  // The options are compared as JSON with those of the last time. If they are equal the list is
  // left alone, as replacing options would disturb one that somebody has open.
  const key = JSON.stringify([...icons]);
  if (list.dataset.shown === key) return;
  list.dataset.shown = key;
  list.replaceChildren(...Array.from(icons, ([source, name]) => new Option(name, source)));
  // Replacing the options loses the chosen one, so it is set again.
  list.value = shown ?? '';
}
