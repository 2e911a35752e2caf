/** The command that exports assets of the library. Saved scenes leave as packages of their own. */
import { resolveSceneProject } from '#core/edits/scenes/scene-library.ts';
import { t } from '#core/language/i18n.ts';
import { folderName } from '#core/library/asset-browsing.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { safeFileName } from '#core/library/asset-names.ts';
import type { Asset } from '#core/records/project.ts';
import { openSink } from '../export/file-sink.ts';
import { download } from '../files/save.ts';
import { exportSceneDocument } from '../files/scene-package.ts';
import { control } from '../kit/elements.ts';
import { enable } from '../kit/keep-focus.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { beginUnfinished } from '../session/unfinished-work.ts';
import { selectedEntries } from './entry-selection.ts';
import { assetFolderOf, assetsInFolder } from './library-folders.ts';
import { library } from './library-state.ts';
import { writeAssets } from './write-assets.ts';

export interface ExportRequest {
  /** By default the selection, or else the open folder. */
  assets?: readonly Asset[];
  /** The whole library. */
  all?: boolean;
  /** A ZIP file also for a single asset. */
  forceZip?: boolean;
}

let exporting = false;

export async function exportAssets(request: ExportRequest = {}): Promise<void> {
  const { assets, isZip } = requested(request);
  // Saving the scenes takes a while, in which the person may open another folder or project.
  const media = assets
    .filter((asset) => !isSceneAsset(asset))
    .map((asset) => ({ asset, folder: assetFolderOf(asset) }));
  const place = { root: request.all ? '' : library.folder, zipName: zipName(request.all) };
  const { state } = session;
  const scenes = assets.filter(isSceneAsset);
  for (const scene of scenes) {
    await exportSceneDocument(() => resolveSceneProject(state, scene), scene.name, 'vbrv');
  }
  if (exporting || (scenes.length && !media.length)) return;
  if (!media.length) {
    status(t('내보낼 에셋이 없습니다.'));
    return;
  }
  setExporting(true);
  const finish = beginUnfinished();
  status(t('에셋 {0}개 내보내는 중…', media.length));
  try {
    const written = await writeAssets(media, { ...place, forceZip: isZip, openSink, onStatus: status });
    if (written.url) download(written.url, written.name);
    const note = written.isZip ? t(' ZIP 파일 안에 원본 파일이 들어 있습니다.') : '';
    status(t('에셋 {0}개를 내보냈습니다.', written.count) + note);
  } catch (error) {
    if ((error as Error).name === 'AbortError') status(t('내보내기를 취소했습니다.'));
    else showError(error);
  } finally {
    setExporting(false);
    finish();
  }
}

/** Folders always leave as a ZIP file, even with a single asset in them. */
function requested({ assets, all, forceZip = false }: ExportRequest): {
  assets: readonly Asset[];
  isZip: boolean;
} {
  if (assets) return { assets, isZip: forceZip };
  if (all) return { assets: session.state.assets ?? [], isZip: true };
  const selected = selectedEntries();
  if (selected.count) return { assets: selected.assets, isZip: selected.folders.length > 0 };
  return { assets: assetsInFolder(library.folder), isZip: true };
}

function setExporting(on: boolean): void {
  exporting = on;
  for (const id of ['assetExport', 'assetExportSelected']) enable(control<HTMLButtonElement>(id), !on);
}

function zipName(isAll = false): string {
  const project = session.projectName.trim() || t('프로젝트');
  const part = isAll ? t('전체') : folderName(library.folder) || t('에셋');
  return `${safeFileName(`${project}-${part}`)}.zip`;
}
