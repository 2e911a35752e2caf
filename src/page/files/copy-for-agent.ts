/** Hands the project to a chat with an AI, in the short form that those can write back. */
import { toAgentProject } from '#core/agent/agent-project.ts';
import { t } from '#core/language/i18n.ts';
import { storedSource } from '#core/media/media-store.ts';
import { panels } from '../session/panels.ts';
import { project } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { projectFileName } from './project-save.ts';
import { download } from './save.ts';

export async function copyForAgent(): Promise<void> {
  try {
    const live = await project();
    const names = new Map(live.assets?.map(({ src, name }) => [src, name]));
    const text = JSON.stringify(
      toAgentProject(live, {
        name: session.projectName,
        nameOf: (source) =>
          storedSource(source, (file) => panels.link?.project?.pathOf(file) ?? names.get(file) ?? 'media'),
      }),
    );
    try {
      await navigator.clipboard.writeText(text);
      status(t('AI용 프로젝트 JSON을 복사했습니다. 채팅에 붙여 넣고 바꿀 내용을 적으세요.'));
    } catch {
      const file = new Blob([text], { type: 'application/json' });
      const name = projectFileName(session.projectName).replace(/\.vbrv$/, '.json');
      download(URL.createObjectURL(file), name);
      status(t('클립보드를 쓸 수 없어 JSON 파일로 내려받았습니다. 채팅에 첨부하거나 내용을 붙여 넣으세요.'));
    }
  } catch (error) {
    showError(error);
  }
}
