/** Hands the project to a chat with an AI, in the short form that those can write back. */
import { toAgentProject } from '#core/agent/agent-project.ts';
import { t } from '#core/language/i18n.ts';
import { uniqueAssetPath } from '#core/library/asset-names.ts';
import { storedSource } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { copyText } from '../kit/copy-text.ts';
import { panels } from '../session/panels.ts';
import { project } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { projectFileName } from './project-save.ts';
import { download } from './save.ts';

/**
 * Failures end in a message to the person, so callers have nothing to catch. The inner `try` is
 * for the clipboard alone: if it refuses, the same text is downloaded.
 */
export async function copyForAgent(): Promise<void> {
  try {
    const live = await project();
    const nameOf = fileNames(live.assets);
    const text = JSON.stringify(
      toAgentProject(live, {
        name: session.projectName,
        // A file of the linked project goes by its path there; others get a name from the list
        // below.
        nameOf: (source) =>
          storedSource(source, (file) => panels.link?.project?.pathOf(file) ?? nameOf(file)),
      }),
    );
    try {
      await copyText(text);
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

/** By these the files are found again when the project comes back. Cameras and clipboards call many of them alike. */
function fileNames(assets: readonly Asset[] = []): (source: string) => string {
  // Names are compared in lower case, so "Cat.png" and "cat.png" count as the same and the second
  // is renamed. Of several assets with one source, the first gives the name.
  const names = new Map<string, string>();
  const taken = new Set<string>();
  const add = (source: string, name: string) => {
    const isFree = !taken.has(name.toLowerCase());
    taken.add(name.toLowerCase());
    names.set(source, isFree ? name : uniqueAssetPath(name, taken));
  };
  for (const { src, name } of assets) if (!names.has(src)) add(src, name);
  // Sources without an asset are named when first asked for and keep that name, so one function
  // has to serve the whole document.
  return (source) => {
    if (!names.has(source)) add(source, 'media');
    return names.get(source)!;
  };
}
