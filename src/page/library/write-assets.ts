/** Writes assets as files: one as it is, several in a ZIP file that has the library's folders. */

import { createZipWriter } from '#core/formats/zip.ts';
import { t } from '#core/language/i18n.ts';
import {
  assetFile,
  exportFileName,
  isDerivedAudioAsset,
  mediaExtension,
  relativeAssetFolder,
  uniqueAssetPath,
} from '#core/library/asset-names.ts';
import { mediaType, sourceBlob } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import type { Bytes, Sink } from '../export/file-sink.ts';
import { runWork, unlessGivenUp } from '../kit/work-panel.ts';
import { loadProresEngine } from '../media/engine.ts';
import { soundToM4a } from '../media/import-sound.ts';
import { fingerprintBlob } from '../media/media-tasks.ts';
import { removeWithMedia } from '../media/private-disk.ts';

export interface ExportEntry {
  asset: Asset;
  /** Of the library. */
  folder: string;
}

export interface WriteOptions {
  /** The library's folder that the ZIP file begins at. */
  root?: string;
  zipName: string;
  /** A ZIP file also for a single asset. */
  forceZip?: boolean;
  openSink(name: string, type: string, extension: string): Promise<Sink>;
  onStatus(text: string): void;
}

export interface WrittenAssets {
  name: string;
  /** Where the file waits to be downloaded; null once it is saved. */
  url: string | null;
  count: number;
  isZip: boolean;
}

export async function writeAssets(
  entries: readonly ExportEntry[],
  { root = '', zipName, forceZip = false, openSink, onStatus: tell }: WriteOptions,
): Promise<WrittenAssets> {
  const [first] = entries;
  if (!first) throw new Error(t('내보낼 에셋이 없습니다.'));
  const isZip = forceZip || entries.length > 1;
  const single = exportFileName(first.asset);
  const name = isZip ? `${zipName.replace(/\.zip$/i, '')}.zip` : single;
  // The browser lets a page ask for a file only right after the person's press: nothing is awaited before this.
  const sink = await (isZip
    ? openSink(name, 'application/zip', 'zip')
    : openSink(name, exportType(first.asset), mediaExtension(single, '') || 'bin'));
  try {
    await runWork(t('에셋 {0}개 내보내는 중…', entries.length), (onProgress, signal) => {
      let part = Number.NaN;
      const onStatus = (text: string, done = part) => {
        part = done;
        if (!signal.aborted) tell(text);
      };
      const writing = isZip
        ? writeZip(sink, entries, root, { onStatus, signal })
        : writeOne(sink, first.asset, { onStatus, signal });
      return unlessGivenUp(writing, () => onProgress(part));
    });
    const result = await sink.close();
    const saved = 'staged' in result ? { name } : result;
    return { name: saved.name, url: saved.url ?? null, count: entries.length, isZip };
  } catch (error) {
    await sink.abort().catch(() => {
      // What went wrong first is what the person must know.
    });
    throw error;
  }
}

function exportType(asset: Asset): string {
  if (isDerivedAudioAsset(asset)) return 'audio/mp4';
  return mediaType(assetFile(asset)) || 'application/octet-stream';
}

interface Writing {
  /** `done` goes from 0 to 1. */
  onStatus(text: string, done?: number): void;
  signal: AbortSignal;
}

async function writeOne(sink: Sink, asset: Asset, writing: Writing): Promise<void> {
  const bytes = await assetBytes(asset, writing);
  writing.onStatus(t('{0} 저장 중…', exportFileName(asset)));
  await sink.write(bytes);
}

async function writeZip(
  sink: Sink,
  entries: readonly ExportEntry[],
  root: string,
  writing: Writing,
): Promise<void> {
  const { onStatus, signal } = writing;
  const zip = createZipWriter((part) => sink.write(part as Bytes));
  const used = new Set<string>();
  for (const [index, { asset, folder }] of entries.entries()) {
    const place = [relativeAssetFolder(folder, root), exportFileName(asset)].filter(Boolean).join('/');
    const path = uniqueAssetPath(place, used);
    onStatus(t('{0} 준비 중… ({1}/{2})', path, index + 1, entries.length), index / entries.length);
    const bytes = await assetBytes(asset, writing);
    signal.throwIfAborted();
    await zip.add(path, bytes, (await fingerprintBlob(bytes)).crc);
  }
  onStatus(t('ZIP 파일을 마무리하는 중…'));
  await zip.finish();
}

/** The file as it is; of a film's sound the sound alone. */
async function assetBytes(asset: Asset, { onStatus, signal }: Writing): Promise<Blob> {
  const file = await sourceBlob(assetFile(asset));
  if (!isDerivedAudioAsset(asset)) return file;
  const { name } = asset;
  onStatus(t('{0} 오디오 준비 중…', name));
  await loadProresEngine((loaded, total) => {
    onStatus(t('변환 엔진 준비 중 {0}% (처음 한 번만)', total ? Math.round((100 * loaded) / total) : 0));
  });
  onStatus(t('{0} 오디오 변환 중…', name));
  const onProgress = (fraction: number) => {
    const percent = Math.round(100 * Math.min(1, Math.max(0, fraction)));
    onStatus(t('{0} 오디오 변환 중 {1}%', name, percent));
  };
  const sound = await soundToM4a(file, mediaExtension(name, file.type) || 'mp4', { onProgress, signal });
  if (!sound)
    throw new Error(t('{0}: 오디오로 변환하지 못했습니다. 원본 영상 에셋을 대신 내보내세요.', name));
  // A download may still be read long after the export, so that its file on the private disk would never go.
  const bytes = new Blob([await sound.arrayBuffer()], { type: sound.type });
  removeWithMedia(sound, []);
  return bytes;
}
