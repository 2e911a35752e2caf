/** Explains why a document alone can't be opened, and asks for the folder that it belongs to. */
import { languagePath, locale, t } from '#core/language/i18n.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { messageForPeople } from '../session/refusals.ts';

export interface ProjectOpenGuide {
  fileName: string;
  needsFolder: boolean;
  /** Opens the folder while the person `isWaiting`; tells whether it did. Missing where the browser can't open folders. */
  connectFolder?: (isWaiting: () => boolean) => Promise<boolean>;
}

/**
 * Builds a new dialog for each call and returns without waiting for an answer: what the person
 * does reaches the caller only through `connectFolder`. The node is taken out of the page on its
 * `close` event, so cancelling, the Escape key and a successful connection all clean up the same
 * way.
 */
export function showProjectOpenGuide({ fileName, needsFolder, connectFolder }: ProjectOpenGuide): void {
  const dialog = document.createElement('dialog');
  dialog.className = 'project-open-guide';
  const heading = text('h2', t('프로젝트를 연결해 주세요'));
  heading.id = 'projectOpenGuideHeading';
  dialog.setAttribute('aria-labelledby', heading.id);
  dialog.append(heading);
  if (needsFolder) dialog.append(text('p', explanation(fileName, connectFolder !== undefined)));
  dialog.append(agentHint());
  // Stands empty in the dialog from the start, because a `status` region is announced when its
  // text changes later; a failed try only fills it in.
  const problem = text('p', '');
  problem.className = 'warning';
  problem.role = 'status';
  const actions = document.createElement('div');
  actions.className = 'dialog-actions';
  dialog.append(problem, actions);

  const cancel = text('button', t('취소'));
  cancel.type = 'button';
  cancel.addEventListener('click', () => dialog.close());
  actions.append(cancel);
  if (connectFolder) {
    const connect = text('button', t('프로젝트 연결'));
    connect.type = 'button';
    connect.className = 'main';
    // Before it stands a link, which leads away.
    connect.autofocus = true;
    // A press holds the button until the try ends, so two folder choices can't run at once.
    // Closing the dialog meanwhile turns `dialog.open` false, which tells `connectFolder` to stop.
    // When it gives false with the dialog still open, the guide stays for another try.
    connect.addEventListener('click', async () => {
      connect.disabled = true;
      problem.textContent = '';
      try {
        if (await connectFolder(() => dialog.open)) dialog.close();
      } catch (error) {
        // The person has chosen another project meanwhile.
        if ((error as Error).name === 'AbortError') dialog.close();
        else problem.textContent = messageForPeople(error);
      } finally {
        connect.disabled = false;
      }
    });
    actions.append(connect);
  }
  dialog.addEventListener('close', () => dialog.remove());
  document.body.append(dialog);
  showDialog(dialog);
}

/**
 * The type parameter keeps the element's exact type, so callers may set `type` on a button without
 * a cast. `textContent` keeps a file name such as "a<b>.vimbrel" plain text.
 */
function text<Name extends 'h2' | 'p' | 'button' | 'a'>(name: Name, content: string) {
  const element = document.createElement(name);
  element.textContent = content;
  return element;
}

function explanation(fileName: string, canOpenFolders: boolean): string {
  const reason = t(
    '{0} 파일은 미디어를 옆 폴더에 보관하는 프로젝트입니다. 이 파일이 들어 있는 폴더를 한 번 선택하면 편집을 시작할 수 있습니다.',
    fileName,
  );
  if (canOpenFolders) return reason;
  return (
    reason + t(' 이 브라우저는 폴더 접근을 지원하지 않습니다. Chrome·Edge 또는 데스크톱 앱에서 열어 주세요.')
  );
}

function agentHint(): HTMLElement {
  const hint = text('p', t('AI 에이전트(Claude Code·Codex 등)와 함께 편집하려면 '));
  hint.className = 'hint';
  const link = text('a', t('VIMBREL 데스크톱 앱'));
  Object.assign(link, {
    href: `${languagePath(locale)}download/`,
    target: '_blank',
    rel: 'noopener noreferrer',
  });
  hint.append(link, t('에서 여세요.'));
  return hint;
}
