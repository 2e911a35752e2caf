/** How folders and assets look in the library, as icons and as rows of a list. What a press on them does is in entry-input.ts. */
import { sceneDisplayName } from '#core/edits/scenes/scene-library.ts';
import { locale, t } from '#core/language/i18n.ts';
import { assetKey, folderKey, folderName } from '#core/library/asset-browsing.ts';
import {
  type AssetKind,
  assetKind,
  assetMeta,
  assetSize,
  formatBytes,
  isSceneAsset,
  kindName,
  useText,
} from '#core/library/asset-facts.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { showsCopy } from '../files/converted-copies.ts';
import { iconView, keyed, type View, type ViewChild, view } from '../kit/view.ts';
import { isCovered } from '../media/kept-files.ts';
import { smallPicture } from '../media/small-pictures.ts';
import { filmStill } from './film-stills.ts';
import type { FolderEntry } from './library-contents.ts';
import type { AssetView } from './library-state.ts';

const KIND_ICONS: Readonly<Record<AssetKind, string>> = {
  scene: 'scene',
  audio: 'audio',
  video: 'video',
  image: 'image',
};

/** How an entry stands among the others. */
export interface EntryState {
  selected: boolean;
  /** Of all entries only one is reached with Tab; from there the arrow keys go on. */
  tabStop: boolean;
}

export interface AssetEntry extends EntryState {
  asset: Asset;
  uses: number;
  /** The folder it was found in; absent without a search. */
  foundIn?: string | undefined;
}

export function shownName(asset: Asset): string {
  return isSceneAsset(asset) ? sceneDisplayName(asset) : asset.name;
}

export function folderLabel(path: string): string {
  return path || t('최상위');
}

/** Empty where an icon stands for the asset, undefined while its picture is awaited. */
function pictureOf(asset: Asset): string | undefined {
  const kind = assetKind(asset);
  if (kind === 'scene' || kind === 'audio') return '';
  return asset.poster ?? (asset.video ? filmStill(asset) : smallPicture(asset));
}

/** Something else shows in the place of its file, until that can be read again or is brought in anew. */
function isMissing({ src }: Asset): boolean {
  const source = fileSource(src);
  return isCovered(source) && !showsCopy(source);
}

function thumbnail(asset: Asset): View {
  const picture = pictureOf(asset);
  if (picture === '') return iconView(KIND_ICONS[assetKind(asset)]);
  // The source comes last: an image that isn't lazy yet would be loaded at once. The browser chooses when to decode it: with
  // `async` an entry would go blank for a moment whenever its picture is replaced.
  const quiet = { alt: '', loading: 'lazy', draggable: 'false' };
  return view('img', { ...quiet, 'data-waiting': !picture, src: picture });
}

function item(
  key: string,
  { selected, tabStop }: EntryState,
  props: Record<string, string>,
  cells: ViewChild[],
  rest: ViewChild,
): View {
  const button = view(
    'button',
    {
      type: 'button',
      ...props,
      'data-asset-key': key,
      'aria-pressed': String(selected),
      tabindex: tabStop ? '0' : '-1',
      draggable: 'true',
    },
    ...cells,
  );
  return keyed(key, view('div', { class: 'asset-item' }, button, rest));
}

/** The last description of each asset: most edits change none of them, and a library can be long. */
const described = new WeakMap<Asset, { facts: readonly unknown[]; view: View }>();

export function assetEntryView(entry: AssetEntry, look: AssetView): View {
  const { asset, uses, foundIn, selected, tabStop } = entry;
  const { name, src } = asset;
  const picture = pictureOf(asset);
  const facts = [
    ...[name, src, picture, assetSize(asset), isMissing(asset)],
    ...[uses, foundIn, selected, tabStop, look, locale],
  ];
  const known = described.get(asset);
  if (known && facts.every((fact, place) => fact === known.facts[place])) return known.view;
  const made = describe(entry, look);
  described.set(asset, { facts, view: made });
  return made;
}

function describe(entry: AssetEntry, look: AssetView): View {
  const { asset, uses, foundIn } = entry;
  const name = shownName(asset);
  const found = foundIn === undefined ? '' : folderLabel(foundIn);
  const isList = look === 'list';
  const hint = found && !isList ? ` · ${found}` : t(' · 타임라인으로 드래그해 배치');
  const props = {
    class: isList ? 'asset-row' : 'asset-tile',
    'data-asset-id': asset.id,
    'data-media': assetKind(asset),
    'aria-label': t('에셋: ') + name,
    'aria-description': [assetMeta(asset), stateText(asset, uses)].join(' · '),
    title: asset.name + hint,
  };
  const cells = isList ? rowCells(asset, name, found) : tileCells(asset, name, found, uses);
  return item(assetKey(asset.id), entry, props, cells, deleteButton(asset, uses));
}

/** A text beside the name. The styles write it: an entry's own text is what its label says. */
function fact(className: string, text: string): View {
  return view('span', { class: className, 'data-text': text });
}

const stateText = (asset: Asset, uses: number) => (isMissing(asset) ? t('파일 없음') : useText(uses));

function tileCells(asset: Asset, name: string, found: string, uses: number): ViewChild[] {
  const isQuiet = !uses && !isMissing(asset);
  const use = fact(isQuiet ? 'asset-use unused' : 'asset-use', stateText(asset, uses));
  const meta = [found, assetMeta(asset)].filter(Boolean).join(' · ');
  return [
    view('span', { class: 'thumb' }, thumbnail(asset), use),
    view('span', { class: 'name' }, name),
    fact('meta', meta),
  ];
}

function rowCells(asset: Asset, name: string, found: string): ViewChild[] {
  return [
    view('span', { class: 'thumb' }, thumbnail(asset)),
    view('span', { class: 'name' }, name, found && view('small', { 'data-text': found })),
    fact('kind', kindName(asset)),
    fact('length', asset.video ? clockTime(asset.video.duration) : '—'),
    fact('size', isMissing(asset) ? t('파일 없음') : formatBytes(assetSize(asset)) || '—'),
  ];
}

/** Minutes and seconds. */
function clockTime(duration: number): string {
  const minutes = Math.floor(duration / 60);
  return `${minutes}:${String(Math.floor(duration % 60)).padStart(2, '0')}`;
}

function deleteButton(asset: Asset, uses: number): View {
  const effect = uses ? t('보관함에서만 삭제') : t('프로젝트에서 제거');
  const label = `${asset.name} · ${effect}`;
  return view(
    'button',
    {
      type: 'button',
      class: 'asset-delete',
      title: label,
      'aria-label': label,
      tabindex: '-1',
      'data-once': '',
    },
    '×',
  );
}

export function folderEntryView(
  { path, count, inner }: FolderEntry,
  state: EntryState,
  look: AssetView,
): View {
  const isList = look === 'list';
  const content = count ? t('{0}개', count) : inner ? t('{0}개 폴더', inner) : t('빈 폴더');
  const props = {
    class: isList ? 'asset-row folder-entry' : 'asset-tile folder-entry',
    'data-asset-folder': path,
    'data-folder-drop': path,
    'aria-label': t('폴더: ') + path,
    'aria-description': content,
    title: `${path} · ${t('더블클릭해서 열기')}`,
  };
  const icon = view('span', { class: 'thumb' }, iconView('folder'));
  const name = view('span', { class: 'name' }, folderName(path));
  const cells = isList
    ? [icon, name, fact('kind', t('폴더')), fact('size', content)]
    : [icon, name, fact('meta', content)];
  return item(folderKey(path), state, props, cells, null);
}
