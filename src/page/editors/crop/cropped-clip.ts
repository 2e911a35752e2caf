/** Puts a cut-out in the place of a clip's picture, and everything that lay on the picture where it was seen. */
import { clone } from '#core/base/clone.ts';
import { derivedName } from '#core/clips/names.ts';
import { isAudioSource, isVideoSource } from '#core/clips/playback.ts';
import { clipRanges } from '#core/edits/clip-shift.ts';
import { t } from '#core/language/i18n.ts';
import { soundAsset } from '#core/library/asset-records.ts';
import { registerMedia, releaseMedia } from '#core/media/media-store.ts';
import type { Asset, Layer, Rect } from '#core/records/project.ts';
import { ensureAssets } from '../../library/render.ts';
import { posterOf } from '../../media/decode.ts';
import { soundsOnlyOf } from '../../session/commands/clip-parts.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { remainingClip } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import type { CutOut } from './cut.ts';
import { keptInPlace } from './keep-in-place.ts';
import { keptContour } from './kept-contour.ts';
import { keptEffect } from './kept-effects.ts';

/** A clip that is being cropped, with its whole picture. */
export interface Cropped {
  readonly clip: Layer;
  readonly picture: HTMLCanvasElement;
}

/** Why a clip can't be cropped, for the person to read; null when it can. */
export function cropRefusal(clip: Layer | undefined): string | null {
  const isPicture =
    clip && !clip.text && !clip.shape && !clip.group && !clip.lamp && !clip.focus && !isAudioSource(clip.src);
  if (!isPicture) return t('이미지나 영상 클립을 선택하세요.');
  // Its cells would lie elsewhere in a part of it.
  if (clip.sprite) return t('스프라이트 시트는 자를 수 없습니다. 먼저 “스프라이트 시트로 쓰기”를 끄세요.');
  return clip.video?.alpha ? t('투명 영상은 아직 자를 수 없습니다.') : null;
}

/** The clip as it is now; null when an undo, a reload or an agent has given it another picture. */
export function stillCropped(clip: Layer): Layer | null {
  const live = remainingClip(clip.id);
  return live.src === clip.src && !cropRefusal(live) ? live : null;
}

/** What makes the cut-out an asset and the clip's picture, and tells whether that stands. */
export function replacedPicture({ clip, picture }: Cropped, region: Rect, cut: CutOut) {
  const live = stillCropped(clip);
  if (!live) throw new Error(t('프로젝트가 변경되었습니다. 창을 닫고 다시 여세요.'));
  const { state } = session;
  const { file, width, height, hasSound } = cut;
  const part = { ...region, width, height };
  const assets = ensureAssets();
  const isFilm = isVideoSource(clip.src);
  const video = isFilm && (assets.find(({ src }) => src === clip.src)?.video ?? live.video);
  // A better copy of the old picture, which exports would read, doesn't show the part.
  const { poster: _, originalSrc: __, assetId: ___, ...rest } = live;
  const kept = keptInPlace(live, picture, part, state);
  const poster = isFilm && { poster: posterOf(picture, part) };
  // Only a sound of the same file is cut, and moves on, with its picture.
  const sounds = hasSound ? soundsOnlyOf(live) : [];

  return (): boolean => {
    const src = registerMedia(file);
    const look = { src, dimensions: { width, height }, ...poster };
    const asset: Asset = {
      id: `asset-${crypto.randomUUID()}`,
      ...derivedName(live, 'cropped'),
      ...look,
      ...(video && { video: { ...clone(video), hasAudio: hasSound } }),
    };
    const sound = soundAsset(asset);
    for (const range of clipRanges(state, [live]))
      range.effect = keptEffect(range.effect, live, picture, part);
    const effect = keptEffect(live.effect, live, picture, part);
    state.layers = state.layers.map((other) => {
      if (other === live) return { ...rest, ...kept, ...look, effect };
      if (sound && sounds.includes(other)) return heardFrom(other, sound);
      return other.followContour?.sourceId === live.id ? keptContour(other, picture, part) : other;
    });
    const made = sound ? [sound, asset] : [asset];
    state.assets = [...assets, ...made];
    const stands = finishEdit(t('자른 결과를 새 에셋으로 저장하고 클립을 바꿨습니다.'));
    if (!stands) for (const { src } of made) releaseMedia(src);
    return stands;
  };
}

function heardFrom({ assetId: _, ...clip }: Layer, { src }: Asset): Layer {
  return { ...clip, src };
}
