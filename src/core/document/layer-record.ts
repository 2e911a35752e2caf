/** Checks one clip of a document and writes its record anew, with its keys in their fixed order. */

import { isFiniteNumber, isId, isIntegerIn, isNumberIn, isRecord } from '../base/checks.ts';
import { definedOnly } from '../base/clone.ts';
import { isBase64Url } from '../base/data-url.ts';
import { normalizeAlpha } from '../clips/alpha-geometry.ts';
import type { CanvasConfig } from '../clips/canvas.ts';
import { isFullFrame, validFrame } from '../clips/group-frame.ts';
import { nameFields } from '../clips/names.ts';
import { normalizePlacement } from '../clips/placement.ts';
import { isAudioSource, isTimedSource, normalizeVideo } from '../clips/playback.ts';
import {
  normalizeEffectSegments,
  normalizeMotion,
  normalizeTrimmedEffects,
} from '../effects/effect-segments.ts';
import { normalizeEffect } from '../effects/effects.ts';
import { FOCUS_PLACEHOLDER, normalizeFocus } from '../effects/looks/focus-clip.ts';
import { normalizeLamp } from '../effects/looks/lamp.ts';
import { normalizeLight } from '../effects/looks/light.ts';
import { normalizeBrushMask, normalizeMask } from '../effects/looks/mask.ts';
import { normalizeShadow } from '../effects/looks/shadow.ts';
import { normalizeTimeRange } from '../effects/time-range.ts';
import { normalizeTransition } from '../effects/transition.ts';
import { normalizeCorners } from '../effects/warp/corner-pin.ts';
import { normalizeBlend } from '../graphics/blend-mode.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import { normalizeSprite } from '../graphics/sprite.ts';
import { normalizeText } from '../graphics/text/text.ts';
import { t } from '../language/i18n.ts';
import { isKnownMedia } from '../media/media-store.ts';
import type { Effect } from '../records/effects.ts';
import type { ShapeRecord } from '../records/graphics.ts';
import type { FollowContour, Layer, Placement, Size, VideoSettings } from '../records/project.ts';

/** A record from outside, of which nothing is known yet. */
export type Fields = Record<string, unknown>;

/**
 * The part of a data URL up to its comma, for the kinds of picture, video and sound that a clip
 * may embed. A type that is not listed, such as image/gif, does not match.
 */
const MEDIA_URL =
  /^data:(?:image\/(?:png|jpeg|webp|svg\+xml)|video\/(?:mp4|webm|quicktime)|audio\/(?:mpeg|mp3|wav|x-wav|wave|mp4|x-m4a|aac|ogg|flac|x-flac|webm));base64,/;
/**
 * Posters are plain pictures: SVG, video and sound, which a clip's own source may hold, do not
 * match here.
 */
const POSTER_URL = /^data:image\/(?:png|jpeg|webp);base64,/;
/**
 * Counted in characters of the whole data URL, not in bytes of the picture it encodes.
 */
const POSTER_LENGTH = 1048576;
const MAX_PICTURE_SIDE = 32768;

/**
 * `video` is left out, not set to undefined, when the source has no playback.
 */
export interface MediaFields {
  src: string;
  effect: Effect;
  placement: Placement;
  video?: VideoSettings;
}

/**
 * Takes either a source that the media store knows or an embedded data URL of a listed type.
 * Everything else throws, a missing `src` included.
 */
export function mediaSource({ src }: Fields): string {
  if (typeof src === 'string' && (isKnownMedia(src) || isBase64Url(src, MEDIA_URL))) return src;
  throw new Error(t('PNG · JPG · WebP, 지원하는 영상 또는 음성이 포함된 프로젝트가 필요합니다'));
}

/** The fields that every clip shares with the oldest documents, which held a single picture, video or sound. */
export function mediaFields(value: Fields, canvas: CanvasConfig): MediaFields {
  const src = mediaSource(value);
  // The checked source decides whether playback settings are read at all. A picture that carries a
  // `video` field loses it here without an error.
  const video = isTimedSource(src) ? normalizeVideo(value.video) : undefined;
  const effect = normalizeEffect(value.effect);
  const placement = normalizePlacement(value.placement, canvas);
  return { src, effect, placement, ...(video && { video }) };
}

/** The clip at `position`, counted from 0. `taken` holds the ids of the clips before it and gains this one's. */
export function normalizeLayer(
  entry: unknown,
  position: number,
  canvas: CanvasConfig,
  taken: Set<unknown>,
): Layer {
  // An entry that is no record is read as an empty one, so it fails in mediaSource with the
  // message about missing media instead of a TypeError.
  const value: Fields = isRecord(entry) ? entry : {};
  // A focus clip always gets the placeholder as its source, so it needs no `src` of its own, and
  // one that is stored with it is replaced.
  const media = mediaFields(value.focus ? { ...value, src: FOCUS_PLACEHOLDER } : value, canvas);

  // The third clip, at position 2, becomes "layer-3" when it has no id. If an earlier clip already
  // bears that id, the next check refuses the document.
  const id = value.id ?? `layer-${position + 1}`;
  if (taken.has(id)) {
    throw new Error(t('클립 id "{0}"가 두 번 쓰였습니다. 클립마다 다른 id가 필요합니다.', id));
  }
  if (!isId(id)) throw new Error(t('이미지 레이어 ID 오류'));
  // Added before the remaining checks, so a clip that fails further down has still claimed its id.
  // Use a new set for every pass over a document.
  taken.add(id);

  // Clips without a size count as 1024 × 576. Whether fractions of a pixel are allowed depends on
  // the raw `sprite` field, which is itself checked further down.
  const dimensions = pictureSize(value.dimensions ?? { width: 1024, height: 576 }, {
    isCell: isRecord(value.sprite),
  });
  const { visible = true } = value;
  if (typeof visible !== 'boolean') throw new Error(t('이미지 표시 설정 오류'));
  // `freeze` is compared with undefined because a freeze at 0 is falsy and must be caught too.
  if ((media.video?.reverse || media.video?.freeze !== undefined) && isAudioSource(media.src)) {
    throw new Error(t('역재생·프리즈는 영상 클립에만 쓸 수 있습니다.'));
  }
  const assetId = optionalId(value.assetId, 'Invalid asset ID');
  const trackId = optionalId(value.trackId, t('영상 트랙 ID 오류'));
  const groupId = optionalId(value.groupId, t('그룹 ID 오류'));
  const group = groupFields(value, canvas);

  const focus = value.focus === undefined ? undefined : focusRecord(value);
  const shape = value.shape === undefined ? undefined : shapeRecord(value);
  // A lamp stands alone. Its clash with a focus clip is found earlier, in focusRecord.
  if (value.lamp && (value.text || value.video || value.group || value.shape)) {
    throw new Error(t('광원 설정 오류'));
  }
  const lamp = normalizeLamp(value.lamp);
  // The clip and its shape must agree exactly in size. A shape of 200 × 100 on a clip without
  // dimensions throws, since the clip then counts as 1024 × 576.
  if (shape && (shape.width !== dimensions.width || shape.height !== dimensions.height)) {
    throw new Error(t('도형 설정 오류'));
  }
  // Needs the checked id and shape from above: the link may not point to its own clip and is valid
  // on a path only.
  const followContour =
    value.followContour === undefined ? undefined : contourLink(value.followContour, id, shape);

  const corners = normalizeCorners(value.corners);
  const shadow = normalizeShadow(value.shadow);
  const light = normalizeLight(value.light);
  const blend = normalizeBlend(value.blend);
  const mask = normalizeMask(value.mask);
  const brushMask = normalizeBrushMask(value.brushMask);
  const sprite = normalizeSprite(value.sprite);
  const transitionIn = value.transitionIn === undefined ? undefined : normalizeTransition(value.transitionIn);
  // Looks mostly at the raw fields, so a `video` field that was dropped from a picture above still
  // rules out a sprite.
  const still = value.text === undefined && !shape && !value.group && !value.video && !lamp && !focus;
  if (sprite && !still) throw new Error(t('스프라이트는 정지 이미지 클립에만 쓸 수 있습니다.'));

  const { originalSrc } = value;
  // An original source must be a non-empty string on a clip with playback settings; on a picture
  // it throws.
  if (originalSrc !== undefined && !(typeof originalSrc === 'string' && originalSrc && media.video)) {
    throw new Error(t('원본 미디어 정보 오류'));
  }

  const alphaSelection = normalizeAlpha(value.alphaSelection);
  const text = value.text === undefined ? undefined : normalizeText(value.text);
  // A clip's way never stands still.
  const motion = normalizeMotion(
    isRecord(value.motion) ? { ...value.motion, until: undefined } : value.motion,
  );
  // Numbers count from 1, as in the default ids.
  const name = nameFields(value, { kind: 'clip', fallback: 'image', number: position + 1 });
  const timing = value.timing === undefined ? undefined : normalizeTimeRange(value.timing);
  const effects = value.effects === undefined ? undefined : normalizeEffectSegments(value.effects);

  // Only the fields named here survive, so a new field of a clip must be added to this literal or
  // it is lost on reading. Their order here is the order of the record.
  return definedOnly<Layer>({
    id,
    assetId,
    // The rules of scenes test both once all clips are known.
    sceneId: value.sceneId as string | undefined,
    sceneOverflow: value.sceneOverflow as boolean | undefined,
    focus,
    followContour,
    alphaSelection,
    shape,
    lamp,
    ...group,
    corners,
    shadow,
    blend,
    mask,
    brushMask,
    sprite: sprite ?? undefined,
    transitionIn,
    light,
    originalSrc,
    text,
    motion,
    partOf: partOf(value.partOf),
    trackId,
    groupId,
    ...name,
    src: media.src,
    effect: media.effect,
    placement: media.placement,
    dimensions,
    visible,
    timing,
    effects,
    trimmedEffects: normalizeTrimmedEffects(value.trimmedEffects),
    video: media.video,
    poster: isPoster(value.poster) ? value.poster : undefined,
  });
}

/**
 * A malformed link is dropped in silence, where most fields would throw. Whether the named clip
 * exists is not tested here.
 */
function partOf(value: unknown): Layer['partOf'] {
  if (!isRecord(value) || !isId(value.clip) || !isFiniteNumber(value.from)) return undefined;
  return { clip: value.clip, from: value.from };
}

/**
 * A poster that fails is left out and the clip stays valid. The length is tested first, so an
 * oversized string is never matched; one of exactly POSTER_LENGTH characters is already too long.
 */
function isPoster(value: unknown): value is string {
  return typeof value === 'string' && value.length < POSTER_LENGTH && isBase64Url(value, POSTER_URL);
}

/**
 * Only undefined counts as absent: null or an empty field goes through isId like any other value.
 */
function optionalId(value: unknown, message: string): string | undefined {
  if (value !== undefined && !isId(value)) throw new Error(message);
  return value;
}

/** A cell of a sprite sheet is a fraction of its picture, which the grid need not divide into whole pixels. */
function pictureSize(value: unknown, { isCell }: { isCell: boolean }): Size {
  // Number.MIN_VALUE is the smallest number above 0, so a cell may have any positive fraction. A
  // picture 100 wide in three columns has cells of about 33.33, which a clip without a sprite
  // could not have.
  const isSide = (side: unknown): side is number =>
    isCell ? isNumberIn(side, Number.MIN_VALUE, MAX_PICTURE_SIDE) : isIntegerIn(side, 1, MAX_PICTURE_SIDE);
  if (!isRecord(value) || !isSide(value.width) || !isSide(value.height)) {
    throw new Error(t('이미지 크기 정보 오류'));
  }
  return { width: value.width, height: value.height };
}

type GroupFields = Pick<
  Layer,
  'group' | 'audioMuted' | 'groupSpeed' | 'groupOrigin' | 'groupTrimmed' | 'frame'
>;

/** Tests the fields of a group on every clip and returns those of a group. */
function groupFields(value: Fields, canvas: CanvasConfig): GroupFields {
  // These tests run before the clip is known to be a group, so a bad value throws on any clip.
  const { group, groupSpeed, groupOrigin, audioMuted } = value;
  if (group !== undefined && typeof group !== 'boolean') throw new Error('Invalid group flag');
  if (
    (groupSpeed !== undefined && !isNumberIn(groupSpeed, 0.25, 8)) ||
    (groupOrigin !== undefined && !isFiniteNumber(groupOrigin)) ||
    (audioMuted !== undefined && typeof audioMuted !== 'boolean')
  ) {
    throw new Error('Invalid group playback');
  }
  const frame = value.frame === undefined ? null : validFrame(value.frame, canvas);
  // A frame is refused on a clip that is no group, and also when validFrame returns nothing for
  // it.
  if (value.frame !== undefined && !(group && frame)) throw new Error('Invalid group frame');
  // Valid group fields on another clip vanish here: `groupSpeed: 2` without `group` is dropped,
  // while `groupSpeed: 9` has already thrown.
  if (!group) return {};
  // States that equal the default become undefined: sound that is not muted, a group that is not
  // trimmed and a frame that fills the canvas. `groupTrimmed` counts only as a literal true and
  // never throws.
  return {
    group,
    audioMuted: audioMuted || undefined,
    groupSpeed,
    groupOrigin,
    groupTrimmed: value.groupTrimmed === true || undefined,
    frame: frame && !isFullFrame(frame, canvas) ? frame : undefined,
  };
}

/**
 * Runs before the shape and the lamp are read, so a clip that mixes them with a focus fails here
 * first.
 */
function focusRecord(value: Fields) {
  if (value.text || value.video || value.group || value.shape || value.lamp || value.followContour) {
    throw new Error('Invalid focus clip');
  }
  return normalizeFocus(value.focus);
}

/**
 * The size of the result is compared with the clip's dimensions by normalizeLayer.
 */
function shapeRecord(value: Fields): ShapeRecord {
  if (value.text || value.video || value.group) throw new Error(t('도형 설정 오류'));
  return normalizeShape(value.shape);
}

/**
 * Every failed condition ends in the one error at the bottom. The defaults 8 and 1 stand in for
 * undefined only; null throws. The threshold must be a whole number, the tolerance may be a
 * fraction. That the source clip exists is not tested here.
 */
function contourLink(value: unknown, clipId: string, shape: ShapeRecord | undefined): FollowContour {
  if (isRecord(value) && shape?.type === 'path') {
    const { sourceId, threshold = 8, tolerance = 1 } = value;
    if (
      isId(sourceId) &&
      sourceId !== clipId &&
      isIntegerIn(threshold, 1, 255) &&
      isNumberIn(tolerance, 0, 32)
    ) {
      return { sourceId, threshold, tolerance };
    }
  }
  throw new Error('Invalid contour link');
}
