/** The media library of a document: its assets, their virtual folders and the project's own fonts. */

import { isId, isRecord } from '../base/checks.ts';
import { clone, definedOnly } from '../base/clone.ts';
import { isBase64Url } from '../base/data-url.ts';
import { USER_FONT, withoutFonts } from '../graphics/text/text-fonts.ts';
import { t } from '../language/i18n.ts';
import { isKnownMedia } from '../media/media-store.ts';
import type { Asset, Layer, Project, ProjectFont } from '../records/project.ts';
import type { Fields } from './layer-record.ts';
import { isRectangle } from './scene-model.ts';

export const MAX_ASSET_FOLDERS = 256;
export const MAX_FONTS = 32;

const MAX_FOLDER_LENGTH = 160;
const FONT_URL = /^data:font\/(?:ttf|otf|woff2?);base64,/;

/** A clean folder path such as "Logos/2024", or null for the top level of the library. */
export function normalizeAssetFolder(value: unknown): string | null {
  const path = folderPath(value);
  if (path === undefined) throw new Error(t('에셋 폴더 정보 오류'));
  return path;
}

/** The same, but undefined for what is no folder path. */
export function folderPath(value: unknown): string | null | undefined {
  if (value === undefined || value === null || value === '') return null;
  if (typeof value !== 'string') return undefined;
  const segments = value.trim().split('/');
  const path = segments.slice(segments.findIndex(Boolean), segments.findLastIndex(Boolean) + 1).join('/');
  if (!path) return null;
  const misnamed = path.split('/').some((segment) => segment === '' || segment === '.' || segment === '..');
  return path.length > MAX_FOLDER_LENGTH || misnamed || /[\\\x00-\x1f]/.test(path) ? undefined : path;
}

/** The listed folders of a document, without repeats. */
export function listedFolders(value: unknown): string[] {
  if (!Array.isArray(value) || value.length > MAX_ASSET_FOLDERS) throw new Error(t('에셋 폴더 목록 오류'));
  return [...new Set(value.map(normalizeAssetFolder).filter((folder) => folder !== null))];
}

/**
 * The folders to write: the listed ones and those in which assets lie, with the folders above them. Where
 * these would be more than a document may list, the latter are left out, since reading finds them again.
 */
export function assetFolders(listed: readonly string[], assets: readonly Asset[] = []): string[] {
  const used = new Set<string>();
  for (const { folder } of assets) {
    const segments = folder?.split('/') ?? [];
    segments.forEach((_, depth) => {
      used.add(segments.slice(0, depth + 1).join('/'));
    });
  }
  const all = new Set([...listed, ...used]);
  const folders = all.size > MAX_ASSET_FOLDERS ? listed.filter((folder) => !used.has(folder)) : [...all];
  return folders.sort();
}

/** Turns the entries of the library, already checked as clips, into assets. */
export function libraryAssets(
  entries: readonly unknown[],
  clips: readonly Layer[],
  normalizeScene: (value: Fields) => Project,
): Asset[] {
  const assets = clips.map((clip, position) =>
    assetRecord(entries[position] as Fields, clip, normalizeScene),
  );
  const paths = new Set<string>();
  for (const { scenePath, bounds } of assets) {
    if (scenePath === undefined) continue;
    if (paths.has(scenePath)) throw new Error('Duplicate scene path');
    paths.add(scenePath);
    if (!isRectangle(bounds)) throw new Error('Invalid scene asset rectangle');
  }
  return assets;
}

function assetRecord(value: Fields, clip: Layer, normalizeScene: (value: Fields) => Project): Asset {
  if (value.id === undefined || value.id === null) throw new Error('Missing asset ID');
  const folder = normalizeAssetFolder(value.folder);
  const { audioAssetId } = value;
  if (audioAssetId !== undefined && !isId(audioAssetId)) throw new Error(t('음성 연결 ID 오류'));
  const scene = value.scene === undefined ? undefined : sceneAsset(value, normalizeScene);
  return definedOnly<Asset>({
    id: clip.id,
    ...scene,
    folder: folder ?? undefined,
    alphaSelection: clip.alphaSelection,
    audioAssetId,
    name: clip.name,
    nameCustom: clip.nameCustom,
    autoName: clip.autoName,
    src: clip.src,
    dimensions: clip.dimensions,
    video: clip.video,
    poster: clip.poster,
    originalSrc: clip.originalSrc,
  });
}

function sceneAsset(
  { scene: value, scenePath, bounds }: Fields,
  normalizeScene: (value: Fields) => Project,
): Pick<Asset, 'kind' | 'scene' | 'scenePath' | 'bounds'> {
  const own = isRecord(value) && Array.isArray(value.assets) ? (value.assets as unknown[]) : [];
  if (!isRecord(value) || own.some((asset) => isRecord(asset) && asset.scene !== undefined)) {
    throw new Error('Nested scene assets are not supported');
  }
  const scene = normalizeScene({ ...value, scenes: [] });
  if (!isScenePath(scenePath)) throw new Error('Invalid scene path');
  const whole = { x: 0, y: 0, width: scene.width, height: scene.height };
  return {
    kind: 'scene',
    scene,
    scenePath,
    bounds: bounds === undefined ? whole : (clone(bounds) as Asset['bounds']),
  };
}

function isScenePath(value: unknown): value is string {
  if (typeof value !== 'string' || value.includes('\\')) return false;
  const [root, ...segments] = value.split('/');
  return (
    root === 'scene' &&
    segments.length > 0 &&
    segments.every((segment) => segment !== '' && segment !== '.' && segment !== '..')
  );
}

export function normalizeFonts(value: unknown): ProjectFont[] {
  if (!Array.isArray(value) || value.length > MAX_FONTS) throw new Error(t('글꼴은 최대 32개입니다.'));
  const taken = new Set<string>();
  return (value as unknown[]).map((entry) => {
    const font = fontRecord(entry);
    if (!font || taken.has(font.id)) throw new Error(t('글꼴 정보 오류'));
    taken.add(font.id);
    return font;
  });
}

function fontRecord(value: unknown): ProjectFont | null {
  if (!isRecord(value)) return null;
  const { id, name, src } = value;
  if (typeof id !== 'string' || !USER_FONT.test(id)) return null;
  if (typeof name !== 'string' || !name.trim() || name.length > 120) return null;
  if (typeof src !== 'string' || !(isKnownMedia(src) || isBase64Url(src, FONT_URL))) return null;
  return { id, name, src };
}

/**
 * Gives the texts of a stored document the usual font in place of those that the document lacks: nobody could open it
 * otherwise.
 */
export function replaceLostFonts({ layers, fonts, assets }: Fields): void {
  const records = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);
  const own = new Set(records(fonts).map(({ id }) => id));
  for (const clip of records(layers)) {
    if (isRecord(clip.text)) clip.text = withoutFonts(clip.text, (id) => USER_FONT.test(id) && !own.has(id));
  }
  for (const { scene } of records(assets)) if (isRecord(scene)) replaceLostFonts(scene);
}
