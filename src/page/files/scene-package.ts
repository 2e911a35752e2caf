/** Scenes as documents of their own: one as a package or a film, several joined into a new project. */
import { normalizeProject } from '#core/document/project.ts';
import { importSceneAsset, resolveSceneProject } from '#core/edits/scenes/scene-library.ts';
import { placeSceneAsset } from '#core/edits/scenes/scene-place.ts';
import { VBRV_MIME } from '#core/files/package.ts';
import type { Mp4Quality } from '#core/formats/mp4-quality.ts';
import { t } from '#core/language/i18n.ts';
import type { SceneAsset } from '#core/library/asset-facts.ts';
import { safeFileName } from '#core/library/asset-names.ts';
import type { Project } from '#core/records/project.ts';
import { unlessCanceled } from '../export/export-cancel.ts';
import { exportProject } from '../export/exporter.ts';
import { openSink, type Sink, type SinkResult } from '../export/file-sink.ts';
import { beginExport, endExport, showFailure, showProgress } from '../export/result-card.ts';
import { control } from '../kit/elements.ts';
import { askText } from '../kit/text-prompt.ts';
import { runWork, unlessGivenUp } from '../kit/work-panel.ts';
import { mediaUrl } from '../media/media-url.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { beginUnfinished } from '../session/unfinished-work.ts';
import { writeVbrv } from './pack-project.ts';
import { latestChoice, mayReplaceProject, openInstead } from './replace-project.ts';
import { download } from './save.ts';

export type SceneDocumentKind = 'vbrv' | 'video';

const FORMS = {
  vbrv: { extension: 'vbrv', type: VBRV_MIME, write: writePackage },
  video: { extension: 'mp4', type: 'video/mp4', write: writeFilm },
} as const;

/**
 * Asks where to save, so it begins in a click or a key press; only then reads the project, which may take long and can be
 * canceled. Tells whether it was saved. Anything but the person's own change of mind is on the status line.
 */
export async function exportSceneDocument(
  read: () => Project | Promise<Project>,
  name: string,
  kind: SceneDocumentKind,
): Promise<boolean> {
  const { extension, type, write } = FORMS[kind];
  let sink: Sink | null = null;
  const finish = beginUnfinished();
  try {
    if (kind === 'video') refuseSecond();
    sink = await openSink(`${safeFileName(name)}.${extension}`, type, extension);
    const saved = await write(async () => normalizeProject(await read()), sink, name);
    if ('url' in saved && saved.url) download(saved.url, saved.name);
    status(t('저장했습니다.'));
    return true;
  } catch (error) {
    await sink?.abort().catch(() => {});
    if ((error as Error).name !== 'AbortError') showError(error);
    return false;
  } finally {
    finish();
  }
}

async function writePackage(read: () => Promise<Project>, sink: Sink): Promise<SinkResult> {
  await runWork(t('저장 중…'), async (onProgress) =>
    writeVbrv(await unlessGivenUp(read(), onProgress), (part) => sink.write(part), { onProgress }),
  );
  return sink.close();
}

/** One export runs at a time. */
function refuseSecond(): void {
  if (session.exporting) throw new Error(t('다른 내보내기가 끝난 뒤에 다시 시도하세요.'));
}

/** As good, and on the same ground, as the export dialog says. It shows on the same card, which can cancel it. */
async function writeFilm(read: () => Promise<Project>, sink: Sink, name: string): Promise<SinkResult> {
  refuseSecond();
  const { signal } = beginExport(name + t(' 만드는 중…'));
  try {
    const saved = await exportProject(await unlessCanceled(read(), signal), {
      format: 'mp4',
      sink,
      mediaUrl,
      signal,
      mp4Quality: control<HTMLSelectElement>('mp4Quality').value as Mp4Quality,
      background: control<HTMLInputElement>('exportBackground').value,
      onProgress(done, total) {
        const percent = Math.round((done / total) * 100);
        showProgress(percent);
        status(`${percent}%`);
      },
    });
    showProgress(100, t('저장했습니다.'));
    return saved;
  } catch (error) {
    showFailure(error as Error);
    throw error;
  } finally {
    endExport();
  }
}

/** Makes a project in which the scenes follow each other, saves it and opens it. */
export async function connectScenes(scenes: readonly SceneAsset[]): Promise<void> {
  const { width, height, fps } = session.state;
  const pane = control('assetPane');
  const form = await askText(
    {
      title: t('새 프로젝트로 연결'),
      label: t('너비 × 높이 / FPS'),
      value: `${width}x${height}/${fps}`,
    },
    pane.ownerDocument,
  );
  if (form === null) return;
  try {
    const project = joined(scenes, form);
    const name = t('연결된 씬');
    const isLatest = latestChoice();
    if (!(await exportSceneDocument(() => project, name, 'vbrv')) || !isLatest()) return;
    const isWanted = await mayLeave(pane.ownerDocument);
    if (!isWanted) return;
    await openInstead(project, null, 0, isWanted);
    Object.assign(session, { projectName: name, projectNameIsDefault: false, savedEntry: null });
    panels.files?.updateTitle();
  } catch (error) {
    if ((error as Error).name !== 'AbortError') showError(error);
  }
}

/** `form` is the new canvas, such as "1280x720/30". */
export function joined(scenes: readonly SceneAsset[], form: string): Project {
  const [, width, height, fps] = /^(\d+)\s*[x×]\s*(\d+)\s*\/\s*(\d+)$/.exec(form.trim()) ?? [];
  if (!fps) throw new Error('Use width x height / FPS');
  const canvas = { width: Number(width), height: Number(height), fps: Number(fps) };
  const empty = {
    version: 2,
    ...canvas,
    durationInFrames: 1,
    layers: [],
    tracks: [],
    assets: [],
    scenes: [],
  };
  const project = normalizeProject(empty);
  let at = 0;
  for (const scene of scenes) {
    const asset = importSceneAsset(project, resolveSceneProject(session.state, scene), scene.name);
    const id = placeSceneAsset(project, asset.id, at);
    at = project.scenes.find((placed) => placed.id === id)!.end;
  }
  return normalizeProject(project);
}

/** A project service keeps the work; elsewhere the person decides. */
async function mayLeave(page: Document): ReturnType<typeof mayReplaceProject> {
  const { link } = panels;
  if (!link?.project) return mayReplaceProject(page);
  const isWanted = latestChoice();
  await link.saveNow();
  if (link.project?.saveError) throw new Error(link.project.saveError);
  return isWanted;
}
