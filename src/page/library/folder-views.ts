/** The path of the open folder, and the tree of all folders. */
import { t } from '#core/language/i18n.ts';
import { folderName, foldersAbove, visibleAssetFolders } from '#core/library/asset-browsing.ts';
import { iconView, keyed, type View, view } from '../kit/view.ts';
import { folderLabel } from './entry-views.ts';

/** Pixels for each level below the first. */
const INDENT = 12;
/**
 * Deeper rows stop moving right: from level 8 on, the padding stays at 8 × 12 = 96 pixels.
 */
const MOST_LEVELS = 8;

/** A search shows no folder's content, so it has a place of its own in the path. */
export function breadcrumbViews(folder: string, isSearch: boolean): View[] {
  // The empty path is the root and comes first. For 'a/b' the crumbs are the root, 'a' and 'a/b';
  // at the root, or in a search, the root stands alone.
  const paths = isSearch || !folder ? [''] : ['', ...foldersAbove(folder), folder];
  // During a search no folder crumb is current, since the crumb added below takes that mark.
  const crumbs = paths.map((path, place) => crumb(path, !isSearch && place === paths.length - 1));
  if (isSearch) crumbs.push(view('span', { class: 'crumb', 'aria-current': 'page' }, t('검색 결과')));
  const separator = () => view('span', { class: 'crumb-line', 'aria-hidden': 'true' }, '›');
  // Each gap gets a separator view of its own, and none comes before the first crumb: three crumbs
  // make five views.
  return crumbs.flatMap((part, place) => (place ? [separator(), part] : [part]));
}

function crumb(path: string, isCurrent: boolean): View {
  const props = {
    type: 'button',
    class: 'crumb',
    'data-asset-folder': path,
    'data-folder-drop': path,
    title: folderLabel(path),
    'aria-current': isCurrent && 'page',
  };
  return view('button', props, path ? folderName(path) : t('에셋'));
}

export function folderTreeViews(
  folders: readonly string[],
  open: string,
  collapsed: ReadonlySet<string>,
): View[] {
  // Every folder that has another one below it, gathered from the ancestors of all paths. The root
  // is not looked up here; it has inner rows as soon as there is any folder.
  const parents = new Set(folders.flatMap(foldersAbove));
  const row = (path: string) => {
    const hasInner = path ? parents.has(path) : folders.length > 0;
    return folderRow(path, { isOpen: path === open, hasInner, isExpanded: !collapsed.has(path) });
  };
  // The root row is put in front by hand, so it stays whatever is collapsed.
  return [row(''), ...visibleAssetFolders(folders, collapsed).map(row)];
}

function folderRow(
  path: string,
  { isOpen, hasInner, isExpanded }: { isOpen: boolean; hasInner: boolean; isExpanded: boolean },
): View {
  // 'a' is level 0 and 'a/b/c' level 2, which gives 24 pixels. The root is level 0 too, but has no
  // toggle.
  const level = path ? path.split('/').length - 1 : 0;
  const label = isExpanded ? t('{0} 폴더 접기', path) : t('{0} 폴더 펼치기', path);
  const toggle = view(
    'button',
    {
      type: 'button',
      class: 'folder-toggle',
      'data-folder-toggle': path,
      'aria-label': label,
      'aria-expanded': hasInner && String(isExpanded),
      disabled: !hasInner,
      tabindex: '-1',
    },
    isExpanded ? '⌄' : '›',
  );
  const entry = view(
    'button',
    {
      type: 'button',
      class: 'folder-link',
      'data-asset-folder': path,
      title: folderLabel(path),
      'aria-current': isOpen && 'true',
      draggable: path !== '' && 'true',
    },
    iconView(path ? 'folder' : 'image'),
    view('span', {}, path ? folderName(path) : t('에셋')),
  );
  const style = { 'padding-left': `${Math.min(level, MOST_LEVELS) * INDENT}px` };
  // The path is the key of the row, so it has to be unique among the rows.
  return keyed(
    path,
    view('div', { class: 'folder-row', style, 'data-folder-drop': path }, path ? toggle : null, entry),
  );
}
