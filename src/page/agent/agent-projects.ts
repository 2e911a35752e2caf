/** Opens projects in the short form, which agents and our templates are written in: from a link, or from a file. */
import { type AgentProject, type MediaRequest, mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject } from '#core/agent/agent-project.ts';
import { pictureSources } from '#core/agent/clip-media.ts';
import { t } from '#core/language/i18n.ts';
import { holdingMedia } from '#core/media/media-holds.ts';
import { isAsOffered } from '#core/templates/templates.ts';
import { openInstead } from '../files/replace-project.ts';
import { type OnProgress, runWork } from '../kit/work-panel.ts';
import { fetchAgentMedia } from '../link/fetch-media.ts';
import { drawTexts, readableFonts, renderAgentText, type TextClip } from '../media/text-pictures.ts';
import { markSaved } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { askAgentMedia, fileFor, type LoadedMedia, takeAgentFiles, takeFile } from './agent-media.ts';

const NAME_LENGTH = 120;

interface OpenOptions {
  /** They may hold what the project names. */
  files: readonly File[];
  /** For a project without a name. */
  fallbackName: string;
  /** Whether the person has not chosen another one meanwhile. */
  isWanted: () => boolean;
}

/** Never rejects: the status line tells how it ended. */
async function openAgentProject(spec: object, { files, fallbackName, isWanted }: OpenOptions): Promise<void> {
  const canceled = t('프로젝트 열기를 취소했습니다.');
  try {
    const media = await gatherMedia(mediaRequests(spec), files, isWanted);
    if (!media) {
      if (isWanted()) status(canceled);
      return;
    }
    const { name: written } = spec as { name?: unknown };
    const name = (typeof written === 'string' && written.trim().slice(0, NAME_LENGTH)) || fallbackName;
    await runWork(t('{0} 여는 중…', name), async (onProgress) => {
      const document = await expand(spec as AgentProject, media, onProgress);
      await onProgress();
      await openInstead(document, null, 0, isWanted);
    });
    nameProject(name);
    // It lives in the browser's backup only, until it is saved. A template is nobody's work before it is edited.
    if (isAsOffered(spec)) markSaved();
    else markSaved(null);
    status(t('"{0}" 프로젝트를 열었습니다. ⌘/Ctrl+S로 .vbrv 파일에 저장하세요.', session.projectName));
  } catch (error) {
    if (!isWanted()) return;
    // The person is asked once more when they went on editing meanwhile.
    const { name, message } = error as Error;
    status(
      name === 'AbortError' || message === canceled
        ? canceled
        : t('프로젝트를 열지 못했습니다: ') + messageForPeople(error),
    );
  }
}

/** Null when the person gives up, or has chosen another project. */
async function gatherMedia(
  requests: readonly MediaRequest[],
  files: readonly File[],
  isWanted: () => boolean,
): Promise<LoadedMedia | null> {
  const media: LoadedMedia = new Map();
  for (const request of requests) {
    if (request.kind === 'file') continue;
    status(t('{0} 불러오는 중…', request.name));
    // The person can still give what can't be fetched.
    const found = await fetchAgentMedia(request).catch(() => null);
    if (!isWanted()) return null;
    if (found) media.set(request.src, found);
  }
  for (const request of requests) {
    const file = media.has(request.src) ? undefined : fileFor(request, files, requests);
    if (file) await takeFile(request, file, media);
  }
  if (requests.every(({ src }) => media.has(src))) return media;
  status(t('프로젝트에 쓸 파일을 연결하세요.'));
  return (await askAgentMedia(requests, media)) ? media : null;
}

async function expand(spec: AgentProject, media: LoadedMedia, onProgress: OnProgress) {
  const resolve = pictureSources(media);
  const readable = await readableFonts(spec.fonts?.map((font) => ({ ...font, src: resolve(font.src) })));
  const draw = (clip: TextClip, width: number) => renderAgentText(readable(clip), width, resolve);
  const texts = await drawTexts(spec, draw, onProgress);
  return expandAgentProject(spec, { media, texts });
}

function nameProject(name: string): void {
  session.projectName = name;
  session.projectNameIsDefault = false;
  panels.library?.showTopLevel();
}

export function installAgentProjects(): void {
  panels.agentProjects = {
    open: (spec, options) => holdingMedia(() => openAgentProject(spec, options)),
    takeFiles: takeAgentFiles,
  };
}
