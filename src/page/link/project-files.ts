/** The files of the linked project as the library uses them: its folders, and the ways in which media get there. */

import { extensionOf, isPackable } from '#core/files/package.ts';
import { fileExtension } from '#core/formats/medium-extension.ts';
import { t } from '#core/language/i18n.ts';
import { mediaExtension, stripExtension } from '#core/library/asset-names.ts';
import { type ImportedFile, importedAssets } from '#core/library/asset-records.ts';
import { fileSource, isRemote, releaseMedia, sourceBlob } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { runWithin, unlessGivenUp, type Work } from '../kit/work-panel.ts';
import { assetFolderOf } from '../library/library-folders.ts';
import { readFile } from '../library/read-file.ts';
import { refuseUnusableFile } from '../media/unusable-files.ts';
import { type ProjectFiles, panels } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { status } from '../session/status.ts';
import { assetFileName } from './add-media.ts';
import { type Bridge, bridge } from './bridge.ts';
import { followMove, syncBridgeFilesNow } from './folder-sync.ts';
import { notePaths } from './load-project.ts';
import { bridgeMedia } from './media.ts';
import { enqueueBridge } from './queue.ts';
import { saveToBridgeNow } from './save.ts';
import { isNamedByContent } from './service-address.ts';

/** Null for a package, whose media have no places of their own. */
export function projectFolder(b: Bridge): ProjectFiles | null {
  if (b.info.storage !== 'folder') return null;
  const { client } = b;
  return {
    get folders() {
      return b.folders;
    },
    pathOf: (source) => b.paths.get(source) ?? null,
    change: (edit) =>
      enqueueBridge(async () => {
        let hasMoved = false;
        try {
          return await edit({
            async createFolder(path) {
              await client.createFolder(path);
            },
            async move(from, to) {
              await client.move(from, to);
              followMove(b, from, to);
              hasMoved = true;
            },
            remove: (path) => removeFile(b, path),
          });
        } finally {
          try {
            await syncBridgeFilesNow();
          } finally {
            // What has moved between known folders is no news to the look at the disk.
            panels.library?.render();
            // Nothing was edited, but the document on the disk names files that aren't there.
            if (hasMoved) await saveToBridgeNow();
          }
        }
      }),
  };
}

async function removeFile(b: Bridge, path: string): Promise<void> {
  await b.client.remove(path);
  // An undo brings the asset back. What the page has the bytes of is then written again; the rest keeps its place.
  for (const [source, place] of b.paths) if (place === path && !isRemote(source)) b.paths.delete(source);
  b.saved.delete(path);
  b.known.delete(path);
}

function connected(): Bridge {
  if (!bridge)
    throw new Error(t('프로젝트 폴더에 연결하지 못했습니다. 프로젝트 창을 닫았다가 다시 열어 주세요.'));
  return bridge;
}

/** Writes a file into the project and makes it ready to play. Gives the assets for it. */
export async function importIntoProject(chosen: File, folder: string, work?: Work): Promise<Asset[]> {
  const b = connected();
  await refuseUnusableFile(chosen);
  const isTaken = b.info.storage === 'folder' || (await goesIntoPackages(chosen));
  const path = await runWithin(work, t('{0} 불러오는 중…', chosen.name), (writing) => {
    const { onProgress } = writing;
    const add = (file: File) => b.client.addMedia(file.name, file, { folder, onProgress });
    return isTaken ? add(chosen) : withPackableCopy(chosen, add, writing);
  });
  b.saved.add(path);
  b.progress.setName(path, chosen.name);
  try {
    const loading = bridgeMedia(b.client, { src: path, type: chosen.type }, { cache: b, work });
    const media = await unlessGivenUp(loading, work?.onProgress);
    const assets = importedAssets(chosen.name, media as ImportedFile, folder);
    notePaths(b, media, path);
    b.referenced.add(path);
    return assets;
  } catch (error) {
    if (work?.signal.aborted) await b.client.cancel().catch(() => {});
    // A folder would offer the copy again whenever it is opened. A package may hold the same bytes for another asset.
    if (b.info.storage === 'folder') await removeFile(b, path).catch(() => {});
    throw error;
  }
}

async function goesIntoPackages(file: File): Promise<boolean> {
  const named = extensionOf(file.name);
  return isPackable(named) && (await fileExtension(file, named)) !== null;
}

/** Packages hold the usual kinds of files only. A phone's photo or an old film is converted first, as on the web. */
async function withPackableCopy<T>(file: File, use: (copy: File) => Promise<T>, work: Work): Promise<T> {
  const { src, originalSrc } = await readFile(file, work);
  try {
    const bytes = await sourceBlob(src);
    return await use(new File([bytes], `${stripExtension(file.name)}.${mediaExtension('', bytes.type)}`));
  } finally {
    // A long film lies on the private disk, and goes from there with its source.
    for (const source of [src, originalSrc]) if (source) releaseMedia(source);
  }
}

/** Writes the media of assets that only the page has. Says what it wrote, or why it couldn't; never rejects. */
export async function addAssetsToBridge(assets: readonly Asset[]): Promise<void> {
  const b = connected();
  const written = new Set<string>();
  try {
    for (const asset of assets) {
      const { name, src, originalSrc, scene } = asset;
      // Its media are assets of their own.
      if (scene) continue;
      for (const source of [src, originalSrc]) {
        // The sound of a film lies in the film's own file.
        if (!source || b.paths.has(source) || fileSource(source) !== source) continue;
        const bytes = await sourceBlob(source);
        const folder = assetFolderOf(asset);
        const path = await b.client.addMedia(assetFileName(name, bytes), bytes, { folder });
        b.paths.set(source, path);
        b.saved.add(path);
        written.add(isNamedByContent(path) ? name : path);
      }
    }
  } catch (error) {
    status(t('작업 폴더에 파일을 넣지 못했습니다: ') + messageForPeople(error));
    return;
  }
  if (written.size) {
    const names = [...written].join(', ');
    status(t('작업 폴더에 {0}을(를) 넣었습니다. 저장하면 프로젝트에도 반영됩니다.', names));
  }
}
