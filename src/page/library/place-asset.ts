/** Puts assets of the library onto the timeline. */

import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import {
  autoTrackFor,
  extendTimelineForClips,
  planAssetPlacement,
  trackWithRoom,
} from '#core/edits/asset-placement.ts';
import { placeSceneAsset } from '#core/edits/scenes/scene-place.ts';
import { setSprite } from '#core/edits/sprite-sheet.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { t } from '#core/language/i18n.ts';
import { draggedAssetIds } from '#core/library/asset-browsing.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import type { Asset, Layer } from '#core/records/project.ts';
import { activeElement, isElement } from '../kit/elements.ts';
import { goesByKeys } from '../kit/keep-focus.ts';
import { setPlaying } from '../session/clock.ts';
import { finishEdit } from '../session/commands/commands.ts';
import { keepNewClipsInView } from '../session/commands/shown-scene.ts';
import { prepareGraphics } from '../session/history/apply.ts';
import { panels, type TimelinePlace } from '../session/panels.ts';
import { selectAlone } from '../session/selection.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { showRefusal, status } from '../session/status.ts';
import { library } from './library-state.ts';

/** The new clips, none where the asset can't be placed. Why not is on the status line then. */
export function placeAsset(id: string, place: TimelinePlace): Layer[] {
  const asset = session.state.assets?.find((record) => record.id === id);
  if (!asset) return [];
  try {
    if (isSceneAsset(asset)) return placeScene(asset, place.at);
    const clips = addMedia(asset, place);
    return finishMedia(asset, clips) ? clips : [];
  } catch (error) {
    showRefusal(error);
    return [];
  }
}

/**
 * One after another, until one can't be placed: one undo step, however many they are. Gives the new clips, none unless all
 * were placed. Where nobody chose a track, each follows the one before on its track: pictures that come in together are cut
 * together. With `turnsToIt` the person goes on with the last one.
 */
export function placeInTurn(
  assets: readonly Asset[],
  placement: TimelinePlace,
  turnsToIt: boolean,
): readonly Layer[] {
  let { at } = placement;
  /** Those that took the last ones, the newest first. Sounds have a track of their own. */
  let tracks: string[] = [];
  const added: Layer[] = [];
  const scenes: Layer[] = [];
  let finish = () => true;
  try {
    for (const [index, asset] of assets.entries()) {
      if (isSceneAsset(asset)) {
        finish();
        finish = () => true;
        const clips = placeScene(asset, at, turnsToIt);
        if (!clips.length) return [];
        scenes.push(...clips);
        at = session.state.scenes.at(-1)?.end ?? at;
        continue;
      }
      const { state } = session;
      // The person may have taken it back while the files came in.
      const chosen = state.tracks?.find(({ id }) => id === placement.trackId)?.id;
      const trackId = chosen ?? trackWithRoom(state, asset, at, tracks) ?? undefined;
      const clips = addMedia(asset, { ...placement, at, trackId });
      const track = clipTrackId(clips.at(-1)!);
      tracks = [track, ...tracks.filter((id) => id !== track)];
      at = clips[0]!.timing?.end ?? at;
      added.push(...clips);
      finish = () => finishMedia(asset, added, { count: index + 1, turnsToIt });
    }
    return finish() ? [...scenes, ...added] : [];
  } catch (error) {
    finish();
    showRefusal(error);
    return [];
  }
}

/** Places the asset that was dragged or pasted. Others that are selected with it stay in the library. */
export function placeOneAsset(id: string, place: TimelinePlace): void {
  const { assets = [] } = session.state;
  const count = draggedAssetIds(id, library.selection, assets).length;
  const name = assets.find((asset) => asset.id === id)?.name ?? '';
  if (!placeAsset(id, place).length) return;
  turnFromLibrary();
  if (count < 2) return;
  status(
    t(
      '선택한 에셋 {0}개 중 “{1}”만 놓았습니다. 여러 개를 차례로 놓으려면 폴더에서 파일을 타임라인으로 끌어 오세요.',
      count,
      name,
    ),
  );
}

/** The keys mean the new clip: an asset that was dragged still has the focus, and Delete would take that. */
function turnFromLibrary(): void {
  const focused = activeElement();
  if (!goesByKeys() && isElement(focused) && focused.closest('#assetPane')) focused.blur();
}

function placeScene(asset: Asset, at: number, turnsToIt = true): Layer[] {
  const { state } = session;
  const known = new Set(state.layers.map((clip) => clip.id));
  placeSceneAsset(state, asset.id, at);
  keepNewClipsInView(turnsToIt);
  session.demo = false;
  finishEdit();
  // Its fonts and fills are new to the page.
  prepareGraphics(session.state);
  const clips = session.state.layers.filter((clip) => !known.has(clip.id));
  if (turnsToIt) panels.timeline?.turnToNew(clips);
  return clips;
}

/** Adds the clips, of a film with its sound the group last. No undo step is made yet. */
function addMedia(asset: Asset, { at, trackId, auto = false, sprite }: TimelinePlace): Layer[] {
  const { state } = session;
  const track = trackId ?? (auto ? autoTrackFor(state, asset, at) : null);
  const { layers, tracks } = planAssetPlacement(state, asset, at, track, { effect: defaultEffect() });
  for (const clip of layers) {
    if (sprite) setSprite(clip, sprite);
    else if (isStaticPng(clip)) clip.alphaSelection ??= { mode: 'image', threshold: 8, padding: 0 };
  }
  state.layers.push(...layers);
  state.tracks = tracks;
  extendTimelineForClips(state, layers);
  return layers;
}

/**
 * Records what was added of some assets, and turns to the last clip, which is the last asset's. Tells whether it stands.
 */
function finishMedia(asset: Asset, clips: readonly Layer[], { count = 1, turnsToIt = true } = {}): boolean {
  const placed = clips.at(-1)!;
  if (session.playing && turnsToIt) setPlaying(false);
  keepNewClipsInView(turnsToIt);
  if (turnsToIt) selectAlone(placed);
  session.demo = false;
  const message = placed.group
    ? t('영상과 음성을 그룹 클립으로 배치했습니다.')
    : asset.name + t(' 에셋을 타임라인에 추가했습니다.');
  const tab = placed.group ? 'timing' : asset.video ? 'video' : 'effect';
  finishEdit(
    count > 1 ? t('에셋 {0}개를 타임라인에 추가했습니다.', count) : message,
    turnsToIt ? { tab } : {},
  );
  if (turnsToIt) panels.timeline?.turnToNew(clips);
  return clipById(placed.id) !== undefined;
}
