/** What can be done with a scene by its menu, and adding and deleting scenes. */
import { roundTo } from '#core/base/checks.ts';
import { frameTime } from '#core/clips/time-span.ts';
import { sceneMembers } from '#core/document/scene-model.ts';
import {
  type RegisterOptions,
  registerSceneArea,
  sceneAreaCandidates,
  sceneBounds,
} from '#core/edits/scenes/scene-area.ts';
import { addScene, editScene, newSceneRange, removeScene } from '#core/edits/scenes/scene-edit.ts';
import { t } from '#core/language/i18n.ts';
import type { Scene } from '#core/records/project.ts';
import { askChoice } from '../../kit/ask-choice.ts';
import { control } from '../../kit/elements.ts';
import type { MenuEntry } from '../../kit/menu/menu-entry.ts';
import { askOtherName, typedNumber } from '../../kit/text-prompt.ts';
import { markerEdit } from '../../session/commands/commands.ts';
import { session } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';
import { activateScene, forgetScene, sceneById } from './lane-state.ts';
import { exportScene, saveScene } from './scene-documents.ts';

/**
 * Looked up at each call, so that questions open in the document that holds the timeline at that
 * moment.
 */
const timelinePage = () => control('effectTimeline').ownerDocument;

/** A new scene at the playhead, as long as there is room. */
export function createScene(): void {
  // The playhead is a frame number and the range wants seconds: frame 90 at 30 fps is 3 s.
  const { state, frame } = session;
  markerEdit(() => {
    const range = newSceneRange(state, frame / state.fps);
    // The number is just the count plus one, so names can repeat after a deletion; the random id
    // is what tells scenes apart.
    const name = `${t('씬')} ${state.scenes.length + 1}`;
    addScene(state, { id: `scene-${crypto.randomUUID()}`, name, ...range });
    // Selects no scene, so that the timeline shows the whole film with the new scene in it.
    activateScene(null);
  });
}

export function deleteScene(id: string): void {
  // The selection goes first, so that the redraw after the edit doesn't start from a scene that is
  // no longer there. This also lets go of another scene, if that was the selected one.
  forgetScene();
  markerEdit(() => removeScene(session.state, id));
}

/** Makes clips in the scene's time its members. Nothing else on the page shows that they are. */
export function addToScene(id: string, options: RegisterOptions): void {
  // An edit that didn't go through ends here, without a message of success.
  if (!markerEdit(() => registerSceneArea(session.state, id, options))) return;
  // Counts all members of the scene, including those it had before.
  const count = session.state.layers.filter(({ sceneId }) => sceneId === id).length;
  status(t('“{0}” 씬에 클립 {1}개가 들어 있습니다.', sceneById(id)!.name, count));
}

/**
 * The values shown are those from when the menu opened, while the edits find the scene by its id
 * in the live document.
 */
export function sceneMenu({ id, name, color, start, end, assetId }: Scene): MenuEntry[] {
  const edit = (change: Partial<Scene>) => markerEdit(() => editScene(session.state, id, change));
  const ask = async (title: string, label: string, value: string, take: (text: string) => void) => {
    const text = await askOtherName({ title, label, value }, timelinePage());
    // Null means that there is no new text to take, and the scene stays as it is. An empty string
    // would still be passed on.
    if (text !== null) take(text);
  };
  // Start and end share this prompt. Frame 1 at 30 fps is offered as 0.033, and what is typed goes
  // through frameTime to fit the project's frames.
  const askTime = (field: 'start' | 'end', title: string, time: number) =>
    // Thousandths tell all frames apart.
    void ask(title, t('초'), String(roundTo(time, 1000)), (text) =>
      edit({ [field]: frameTime(typedNumber(text), session.state.fps) }),
    );
  return [
    { title: name },
    {
      label: t('씬 이름'),
      run: () => void ask(t('씬 이름'), t('이름'), name, (text) => edit({ name: text })),
    },
    { label: t('씬 색상'), run: () => pickColor(color ?? '#808080', (chosen) => edit({ color: chosen })) },
    { label: t('씬 시작'), run: () => askTime('start', t('씬 시작'), start) },
    { label: t('씬 끝'), run: () => askTime('end', t('씬 끝'), end) },
    '-',
    { label: t('영역 클립 등록'), run: () => void registerClips(id) },
    {
      label: t('내용에 맞추기'),
      // Saves the area that the clips fill now. From then on the box on the stage uses these
      // bounds and no longer follows the clips by itself.
      run: () => edit({ bounds: sceneBounds(session.state, sceneMembers(session.state, id)) }),
    },
    '-',
    { label: t('씬 에셋으로 저장'), run: () => void saveScene(id, false) },
    ...(assetId ? [{ label: t('씬 에셋 업데이트'), run: () => void saveScene(id, true) }] : []),
    { label: t('씬 영상 내보내기'), run: () => void exportScene(id, 'video') },
    { label: t('씬 VBRV 저장'), run: () => void exportScene(id, 'vbrv') },
    '-',
    { label: t('씬 삭제'), danger: true, run: () => deleteScene(id) },
  ];
}

/** Opens the system's own picker. It tells of no cancelling, so the last one's field goes when the next one comes. */
function pickColor(value: string, take: (color: string) => void): void {
  const page = timelinePage();
  page.querySelector('.scene-picker')?.remove();
  const picker = page.createElement('input');
  Object.assign(picker, {
    type: 'color',
    value,
    className: 'scene-picker',
    tabIndex: -1,
    ariaHidden: 'true',
  });
  // Takes the colour on `change`, not on `input`, so that trying out colours in the picker doesn't
  // make an edit for each.
  picker.addEventListener('change', () => take(picker.value));
  // Being in the page is also what lets the next call find this field and remove it.
  page.body.append(picker);
  picker.click();
}

/** Asks first where clips reach out of the scene. */
async function registerClips(id: string): Promise<void> {
  try {
    const crossing = sceneAreaCandidates(session.state, id).filter((candidate) => candidate.crossing);
    // Where nothing crosses the edges there is no question and the answer is true. Otherwise there
    // are three: true takes all, false only the clips that lie fully inside, and null is a
    // dismissed question. That is why the check below compares with null: false must still
    // register.
    const includeCrossing = crossing.length
      ? await askChoice(
          {
            title: t('씬 경계에 걸친 클립'),
            text: t('경계에 걸친 항목도 포함할까요? 포함하면 경계 넘기가 허용됩니다.'),
            detail: crossing.map(({ root }) => root.name || root.id).join(', '),
            choices: [
              { value: true, label: t('포함해서 등록') },
              { value: false, label: t('완전히 들어온 항목만 등록') },
            ],
          },
          timelinePage(),
        )
      : true;
    // It may be gone by now.
    if (includeCrossing === null || !sceneById(id)) return;
    addToScene(id, { includeCrossing });
  } catch (error) {
    // Also catches what fails before the question, while the candidates are being found.
    showError(error);
  }
}
