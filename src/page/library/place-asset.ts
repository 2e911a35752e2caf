/** Puts assets of the library onto the timeline. */

import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { autoTrackFor, extendTimelineForClips, planAssetPlacement } from '#core/edits/asset-placement.ts';
import { placeSceneAsset } from '#core/edits/scenes/scene-place.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { t } from '#core/language/i18n.ts';
import { draggedAssetIds } from '#core/library/asset-browsing.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import type { Asset, Layer } from '#core/records/project.ts';
import { setPlaying } from '../session/clock.ts';
import { finishEdit } from '../session/commands/commands.ts';
import { keepNewClipsInView } from '../session/commands/shown-scene.ts';
import { prepareGraphics } from '../session/history/apply.ts';
import { panels, type TimelinePlace } from '../session/panels.ts';
import { selectAlone } from '../session/selection.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { library } from './library-state.ts';

/** The new clips, none where the asset can't be placed. Why not is on the status line then. */
export function placeAsset(id: string, place: TimelinePlace): Layer[] {
  const asset = session.state.assets?.find((record) => record.id === id);
  if (!asset) return [];
  try {
    return isSceneAsset(asset) ? placeScene(asset, place.at) : placeMedia(asset, place);
  } catch (error) {
    showError(error);
    return [];
  }
}

/** Places the asset that was dragged or pasted. Others that are selected with it stay in the library. */
export function placeOneAsset(id: string, place: TimelinePlace): void {
  const { assets = [] } = session.state;
  const count = draggedAssetIds(id, library.selection, assets).length;
  const name = assets.find((asset) => asset.id === id)?.name ?? '';
  if (!placeAsset(id, place).length || count < 2) return;
  status(t('선택한 에셋 {0}개 중 “{1}”만 놓았습니다. 타임라인에는 하나씩 놓습니다.', count, name));
}

function placeScene(asset: Asset, at: number): Layer[] {
  const { state } = session;
  const known = new Set(state.layers.map((clip) => clip.id));
  placeSceneAsset(state, asset.id, at);
  keepNewClipsInView();
  session.demo = false;
  finishEdit();
  // Its fonts and fills are new to the page.
  prepareGraphics(session.state);
  return session.state.layers.filter((clip) => !known.has(clip.id));
}

function placeMedia(asset: Asset, { at, trackId, auto = false }: TimelinePlace): Layer[] {
  const { state } = session;
  const track = trackId ?? (auto ? autoTrackFor(state, asset, at) : null);
  const { layers, tracks, selectedId } = planAssetPlacement(state, asset, at, track, {
    effect: defaultEffect(),
  });
  for (const clip of layers) {
    if (isStaticPng(clip)) clip.alphaSelection ??= { mode: 'image', threshold: 8, padding: 0 };
  }
  if (session.playing) setPlaying(false);
  state.layers.push(...layers);
  state.tracks = tracks;
  extendTimelineForClips(state, layers);
  keepNewClipsInView();
  const placed = clipById(selectedId)!;
  selectAlone(placed);
  session.demo = false;
  finishEdit(
    placed.group
      ? t('영상과 음성을 그룹 클립으로 배치했습니다.')
      : asset.name + t(' 에셋을 타임라인에 추가했습니다.'),
    { tab: placed.group ? 'timing' : asset.video ? 'video' : 'effect' },
  );
  panels.timeline?.turnToNew();
  return clipById(selectedId) ? layers : [];
}
