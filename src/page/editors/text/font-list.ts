/** The fonts that a text can have: the built-in ones, and files that people add to the project. */

import { fontUsers, TEXT_FONTS, withoutFonts } from '#core/graphics/text/text-fonts.ts';
import { t } from '#core/language/i18n.ts';
import { searchable } from '#core/library/asset-browsing.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { ProjectFont } from '#core/records/project.ts';
import { readFontFile, registerFonts } from '../../draw/fonts.ts';
import { askConsent } from '../../kit/ask-choice.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { addFont, removeFont } from '../../session/commands/live-edits.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { syncControls } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { leadText, restyleLater } from './edited-text.ts';
import { isBusy } from './long-job.ts';
import { changeTexts } from './text-changes.ts';
import { clearTextError, showTextError } from './text-error.ts';

export function installFontList(): void {
  const file = control<HTMLInputElement>('textFontFile');
  control('textFontAdd').addEventListener('click', () => file.click());
  file.addEventListener('change', () => {
    const chosen = file.files?.[0];
    // Choosing the same file again must count as a new choice.
    file.value = '';
    if (chosen && !isBusy()) void addFontFile(chosen).catch(showTextError);
  });
  control('textFontRemove').addEventListener('click', removeOfferedFont);
}

async function addFontFile(file: File): Promise<void> {
  const restyle = restyleLater();
  const { id, name, blob, lost } = await workOut(async () => {
    const font = await readFontFile(file);
    return { ...font, lost: await lostFonts(font.name) };
  });
  addFont({ id, name, src: registerMedia(blob) });
  status(t('글꼴 “{0}”을 추가했습니다. 프로젝트 파일에 함께 저장됩니다.', name));
  await restyle({ fontFamily: id });
  const { layers } = session.state;
  await changeTexts({
    ids: lost.flatMap((font) => fontUsers(layers, font)).map((clip) => clip.id),
    build: (text) => withoutFonts(text, (font) => lost.includes(font), id),
  });
  syncControls();
}

/** The ids of the project's fonts of this name whose files can't be read: the person brings one of those in again. */
async function lostFonts(name: string): Promise<string[]> {
  const fonts = session.state.fonts ?? [];
  const areRead = await registerFonts(fonts);
  const isLost = (font: ProjectFont, index: number) =>
    !areRead[index] && searchable(font.name) === searchable(name);
  return fonts.filter(isLost).map(({ id }) => id);
}

/** The shown font if it is the project's own, otherwise one that no text uses any more. */
function offeredFont(): ProjectFont | undefined {
  const { fonts = [], layers } = session.state;
  const shown = leadText()?.fontFamily;
  return fonts.find(({ id }) => id === shown) ?? fonts.find(({ id }) => !fontUsers(layers, id).length);
}

/** Whether texts need it, which is said. */
function isFontUsed({ id }: ProjectFont): boolean {
  const { length } = fontUsers(session.state.layers, id);
  if (!length) return false;
  showTextError(t('이 글꼴을 쓰는 텍스트 박스가 {0}개 있습니다. 다른 글꼴로 바꾼 뒤 삭제하세요.', length));
  return true;
}

async function removeOfferedFont(): Promise<void> {
  const font = offeredFont();
  if (!font || isBusy() || isFontUsed(font)) return;
  const text = t('글꼴 “{0}”을 프로젝트에서 삭제할까요?', font.name);
  // Another program may use it by the time of the answer.
  if (!(await askConsent({ text }, t('삭제'))) || isFontUsed(font)) return;
  removeFont(font.id);
  clearTextError();
  syncControls();
  status(t('글꼴 “{0}”을 삭제했습니다. 실행 취소로 되돌릴 수 있습니다.', font.name));
}

/** Lists the fonts of now. An open list would close, so only when something changed. */
export function showFonts(): void {
  const list = control<HTMLSelectElement>('textFont');
  const own = session.state.fonts ?? [];
  const shown = leadText()?.fontFamily ?? '';
  const isKnown = [...TEXT_FONTS, ...own].some(({ id }) => id === shown);
  const groups = [
    { label: t('기본 글꼴'), fonts: TEXT_FONTS.map(({ id, label }) => ({ id, name: t(label) })) },
    { label: t('추가한 글꼴'), fonts: own },
    { label: '', fonts: isKnown ? [] : [{ id: shown, name: t('(이 프로젝트에 없는 글꼴)') }] },
  ].filter(({ fonts }) => fonts.length);
  const key = JSON.stringify(groups);
  if (list.dataset.shown !== key) {
    list.dataset.shown = key;
    list.replaceChildren(
      ...groups.flatMap(({ label, fonts }) => {
        const options = fonts.map(({ id, name }) => new Option(name, id));
        if (!label) return options;
        const group = document.createElement('optgroup');
        group.label = label;
        group.append(...options);
        return group;
      }),
    );
  }
  const offered = offeredFont();
  showControls({
    textFontRemove: {
      hidden: !offered,
      text:
        !offered || offered.id === shown ? t('이 글꼴 삭제') : t('쓰지 않는 글꼴 “{0}” 삭제', offered.name),
    },
  });
}
