/** Puts the panel on the left into the page. */
import { presets } from '#core/effects/effects.ts';
import { LIGHT_LOOKS } from '#core/effects/looks/light.ts';
import { onLocaleChange } from '#core/language/i18n.ts';
import { presetNotes } from '../inspector/effect/effect-details.ts';
import { activeElement, control, qs, qsa } from '../kit/elements.ts';
import { addEffectToClip } from '../session/commands/add-effect.ts';
import { panels } from '../session/panels.ts';
import { tellOfSelection } from '../session/selection.ts';
import { active, playheadTime, session } from '../session/session.ts';
import { installAssetDrag } from '../timeline/drags/asset-drag.ts';
import { cancelItemDrag } from '../timeline/drags/item-drag.ts';
import { installAssetInfo } from './asset-info.ts';
import { installAssetPreview, previewAsset, previewMoved, takeStage } from './asset-preview.ts';
import { installAssetTabs, showAssetTab } from './asset-tabs.ts';
import { deleteSelection } from './delete-assets.ts';
import { installEffectLibrary } from './effect-library.ts';
import { installEntryDrags } from './entry-drags.ts';
import { assetOf, entryUnder, installEntryInput, keyOf } from './entry-input.ts';
import { clearSelection } from './entry-selection.ts';
import { exportAssets } from './export-assets.ts';
import { createFolder } from './folder-commands.ts';
import { installImport } from './import-doors.ts';
import { abandonImport, importFiles, isImporting } from './import-job.ts';
import { withRealFolders } from './library-folders.ts';
import { installLibraryMenus } from './library-menus.ts';
import {
  type AssetFilter,
  type AssetSort,
  choose,
  library,
  readLibraryPreferences,
} from './library-state.ts';
import { openMoveMenu } from './move-assets.ts';
import { chooseLayout, enterParent, forgetVisited, search, stepVisited } from './navigation.ts';
import { placeOneAsset } from './place-asset.ts';
import { renderLibrary, revealEntry, scheduleLibrary, showSelection } from './render.ts';
import { restoreMissing } from './upkeep.ts';

/**
 * Preferences are read first because the layout copied into the workspace comes from them. Other
 * modules then reach the library through `panels.library`, as `finishLibraryEdit` does when it
 * calls `render`, so they need no import from here.
 */
export function installLibrary(): void {
  readLibraryPreferences();
  // The panes, which come later, read it there.
  qs('.workspace')!.dataset.assetLayout = library.layout;
  installControls();
  installEntryInput();
  installEntryDrags();
  installAssetDrag();
  installAssetPreview();
  installAssetInfo();
  installLibraryMenus();
  installImport();
  panels.library = {
    render: renderLibrary,
    scheduleRefresh: scheduleLibrary,
    cancelItemDrag,
    takeStage,
    previewMoved,
    previewSelected,
    withRealFolders,
    // `void` drops the promise, so a caller has nothing to await; it can read `isImporting`
    // instead.
    importFiles: (files, target) => void importFiles(files, target),
    // A getter, so that each read asks anew. A plain property would keep the answer from the
    // moment of installation.
    get isImporting() {
      return isImporting();
    },
    placeAsset: placeOneAsset,
    showTopLevel() {
      abandonImport();
      forgetVisited();
    },
    showTab: showAssetTab,
  };
  installAssetTabs();

  const effects = installEffectLibrary({
    root: control('effectLibrary'),
    presets,
    notes: presetNotes,
    lights: LIGHT_LOOKS,
    active,
    status: tellOfSelection,
    // The playhead is read when an effect is added, not when the library is installed.
    add: (clip, preset, initial) => addEffectToClip(clip, preset, playheadTime(), initial),
  });
  // Texts are looked up while rendering, so what is already on the page keeps the old language
  // until both parts are drawn again.
  onLocaleChange(() => {
    effects.render();
    renderLibrary();
  });
}

/** The one that has the focus, or else the one selected last. */
function previewSelected(): void {
  // The focused entry may be a folder or there may be none; when no asset comes of it, `??` falls
  // back to the selected one. That can be undefined too, so `previewAsset` has to take undefined.
  const entry = entryUnder(activeElement());
  const selected = session.state.assets?.find(({ id }) => id === session.selectedAssetId);
  previewAsset((entry && assetOf(keyOf(entry))) ?? selected);
}

function installControls(): void {
  const press = (id: string, act: () => void) => control(id).addEventListener('click', act);
  // Stores the choice before rendering, since the render reads it from `library`. The cast checks
  // nothing at run time: the option values in the page must be those of the type.
  const pick = <Value extends string>(id: string, act: (value: Value) => void) => {
    const list = control<HTMLSelectElement>(id);
    list.addEventListener('change', () => {
      act(list.value as Value);
      renderLibrary();
    });
  };
  const sortBy = (sort: AssetSort) => choose('sort', sort);

  press('newAssetFolder', () => void createFolder());
  press('assetExport', () => void exportAssets());
  press('assetExportSelected', () => void exportAssets());
  press('assetDeleteSelected', () => void deleteSelection());
  press('assetMoveSelected', () => openMoveMenu(control('assetMoveSelected')));
  press('assetClearSelection', () => {
    // The selection is changed first and then shown. The contents stay the same, so no full render
    // is needed.
    clearSelection();
    showSelection();
  });
  press('assetRestore', restoreMissing);
  press('assetBack', () => stepVisited(-1));
  press('assetForward', () => stepVisited(1));
  press('assetUp', enterParent);
  press('assetLayoutToggle', () => chooseLayout(library.layout === 'explorer' ? 'compact' : 'explorer'));
  press('assetUnusedToggle', () => {
    choose('unusedOnly', !library.unusedOnly);
    renderLibrary();
  });
  for (const [id, view] of [
    ['assetViewGrid', 'icons'],
    ['assetViewList', 'list'],
  ] as const) {
    press(id, () => {
      choose('view', view);
      renderLibrary();
      // Comes after the render, so that it works on the entries as the new view lays them out.
      revealEntry();
    });
  }
  pick<AssetFilter>('assetFilterSelect', (filter) => {
    // Set directly and not through `choose`: the filter is not among the stored choices, so it
    // starts as `all` when the page is opened again.
    library.filter = filter;
  });
  pick<AssetSort>('assetSortSelect', sortBy);
  for (const button of qsa('[data-asset-sort]')) {
    button.addEventListener('click', () => {
      // The attribute must hold one of the `AssetSort` names, as with the select above; both ways
      // end in the same stored choice.
      sortBy(button.dataset.assetSort as AssetSort);
      renderLibrary();
    });
  }
  const field = control<HTMLInputElement>('assetSearch');
  field.addEventListener('input', () => search(field.value));
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    // Keeps this Escape from handlers further up the page, which could take it for their own.
    event.stopPropagation();
    field.value = '';
    // Setting `value` from a script fires no `input` event, so the search has to be cleared by
    // hand.
    search('');
  });
  press('assetSearchToggle', () => field.focus());
}
