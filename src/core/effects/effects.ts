/** The presets, the choices their parameters offer, and the one check of an effect record. */
import { givenFields, isId, isNumberIn, isRecord } from '../base/checks.ts';
import { type CurveName, ease } from '../base/easing.ts';
import { SPRITE_MODES } from '../graphics/sprite.ts';
import { isColor } from '../graphics/value-forms.ts';
import { localized, t } from '../language/i18n.ts';
import type {
  AudioPresetId,
  Effect,
  EntryAnimation,
  EntryMotion,
  MovePath,
  Point,
  PresetId,
  SlideDirection,
  ViewKey,
} from '../records/effects.ts';
import { FX_LIMITS, FX_TYPES } from '../sound/audio-fx.ts';
import { normalizeLightEffect, wholeTurn } from './looks/light.ts';
import { MAX_KEY_TIME, MAX_VIEW_KEYS, normalizeAnimation } from './motion/animation.ts';
import { normalizeExtended } from './motion/extended-motion.ts';
import { normalizePins } from './warp/pin-deform.ts';

export { ease as applyCurve };

/**
 * Labels come from a function, so they follow a later change of locale instead of keeping the
 * language at load time. The keys are also the list of valid ids that isPreset consults, so an id
 * added here becomes acceptable in a record.
 */
export const presets: Readonly<Record<PresetId, string>> = localized(() => ({
  duck: t('덕킹 (말할 때 줄이기)'),
  gate: t('노이즈 게이트 (잡음 줄이기)'),
  eq: t('이퀄라이저 (저음·중음·고음)'),
  compressor: t('컴프레서 (소리 고르게)'),
  reverb: t('리버브 (울림)'),
  enter: t('트랜지션 인'),
  exit: t('트랜지션 아웃'),
  pop: t('팝 인'),
  fade: t('페이드'),
  slide: t('슬라이드 인'),
  wobble: t('스쿼시·스트레치'),
  'wobble-v2': t('웨이브 왜곡'),
  float: t('플로트'),
  shake: t('셰이크'),
  zoom: t('스케일'),
  rotate: t('회전'),
  move: t('위치 이동'),
  pin: t('퍼펫 핀'),
  blur: t('블러'),
  color: t('컬러 보정'),
  key: t('크로마 키'),
  shapeStyle: t('색상·불투명도'),
  textStyle: t('텍스트 스타일'),
  trail: t('에코'),
  frameZoom: t('켄 번즈 (줌·팬)'),
  sprite: t('스프라이트'),
  light: t('라이트'),
  none: t('없음'),
}));

/**
 * Ducking is not among the sound effect types, so it is put in front of them.
 */
export const AUDIO_PRESETS: readonly AudioPresetId[] = ['duck', ...FX_TYPES];

export function isAudioPreset(id: string): id is AudioPresetId {
  return (AUDIO_PRESETS as readonly string[]).includes(id);
}

export function isPreset(id: unknown): id is PresetId {
  // Object.hasOwn keeps inherited names out; with the `in` operator, 'toString' would pass as a
  // preset.
  return typeof id === 'string' && Object.hasOwn(presets, id);
}

/**
 * The keys double as the values that startAnimation and endAnimation accept.
 */
export const animations: Readonly<Record<EntryAnimation, string>> = localized(() => ({
  none: t('없음'),
  fade: t('페이드'),
  slide: t('아래 방향'),
  pop: t('통통'),
}));

/** What an editor offers for a start or end, where the fade is a switch of its own. */
export const entryMotions: Readonly<Record<EntryMotion, string>> = localized(() => ({
  none: t('없음'),
  slide: t('아래 방향'),
  pop: t('통통'),
}));

/**
 * The keys are also the accepted values of the general, start, end and light curve fields.
 */
export const curves: Readonly<Record<CurveName, string>> = localized(() => ({
  linear: t('직선'),
  smooth: t('부드럽게'),
  easeIn: t('천천히 시작'),
  easeOut: t('빠르게 시작'),
}));

/** Where a sliding picture lies, away from its place, at the hidden end of its transition; y points down. */
export const transitionDirections: Readonly<Record<SlideDirection, Readonly<Point & { name: string }>>> =
  localized(() => {
    // About 0.707 on each axis gives a diagonal the length 1, the same distance as the straight
    // directions.
    const diagonal = Math.SQRT1_2;
    return {
      slide: { name: t('아래'), x: 0, y: 1 },
      'slide-top': { name: t('위'), x: 0, y: -1 },
      'slide-left': { name: t('왼쪽'), x: -1, y: 0 },
      'slide-right': { name: t('오른쪽'), x: 1, y: 0 },
      'slide-top-left': { name: t('왼쪽 위'), x: -diagonal, y: -diagonal },
      'slide-top-right': { name: t('오른쪽 위'), x: diagonal, y: -diagonal },
      'slide-bottom-left': { name: t('왼쪽 아래'), x: -diagonal, y: diagonal },
      'slide-bottom-right': { name: t('오른쪽 아래'), x: diagonal, y: diagonal },
    };
  });

/** The test of one field, the error when it fails, and how the value is stored when not as it came. */
interface Rule {
  /**
   * The preset is passed along because some fields are allowed on certain presets only; other
   * rules ignore it.
   */
  accepts(value: unknown, preset: PresetId): boolean;
  /**
   * Kept untranslated and passed through t when thrown, so the error is in the language of that
   * moment.
   */
  message: string;
  /**
   * Runs only after accepts has returned true, which is what makes the casts in the
   * implementations hold.
   */
  store?(value: unknown): unknown;
}

function choice(values: readonly string[], message: string): Rule {
  return { accepts: (value) => typeof value === 'string' && values.includes(value), message };
}

function range(min: number, max: number, message: string): Rule {
  // Both ends belong to the range: a camera key may lie at 0 or at 1. NaN is refused.
  return { accepts: (value) => isNumberIn(value, min, max), message };
}

function flag(message: string): Rule {
  return { accepts: (value) => typeof value === 'boolean', message };
}

/** Narrows a rule to some presets; on every other preset the field is refused. */
function only(on: readonly PresetId[], rule: Rule): Rule {
  // The spread keeps the rule's message and store, so a field on the wrong preset gives the same
  // error as a bad value: spriteFps 24 on float is an 'Invalid sprite rate'.
  return { ...rule, accepts: (value, preset) => on.includes(preset) && rule.accepts(value, preset) };
}

const entryAnimation = choice(Object.keys(animations), '시작·끝 애니메이션 오류');
const entryFade = flag('페이드 설정 오류');
const entryDuration = range(0, 5, '시작·끝 애니메이션 시간 오류');
const curve = choice(Object.keys(curves), '곡선 설정 오류');
/**
 * Sizes are factors while the message speaks of percent: 0.1 is 10% and 10 is 1000%.
 */
const zoomSize = range(0.1, 10, '확대·축소 크기는 10~1000%입니다');
const duckTime = range(0, 10, '덕킹 설정 오류');
/**
 * Unlike moveAngle, these angles are not wrapped, so 720 stays two full turns and differs from 0.
 */
const turn = range(-10000, 10000, '회전 각도는 -10000~10000도입니다');
const pivot = range(-20, 20, '회전 중심점이 너무 멉니다');
const squarePivot = range(-0.5, 0.5, '회전 중심점은 정사각형 안이어야 합니다');
const viewZoom = range(0.1, 20, '화면 확대는 10~2000%입니다');
const viewPlace = range(-1, 2, '화면 확대 위치 오류');
const opacity = range(0, 1, 'Invalid shape opacity');
/**
 * Refused even on textStyle, which shares only the gradient fill with shapeStyle.
 */
const dashOffset = only(['shapeStyle'], range(-200, 200, 'Invalid dash offset'));
const blurAmount = range(0, 100, 'Invalid blur');
const color: Rule = {
  accepts: isColor,
  message: 'Invalid shape colour',
  // One spelling for each colour: '#ABCDEF' is stored as '#abcdef', so equal colours compare equal
  // as text.
  store: (value) => (value as string).toLowerCase(),
};

/** In the order in which fields are checked and stored. */
const RULES: readonly (readonly [keyof Effect, Rule])[] = [
  ['startAnimation', entryAnimation],
  ['endAnimation', entryAnimation],
  ['startFade', entryFade],
  ['endFade', entryFade],
  ['startDuration', entryDuration],
  ['endDuration', entryDuration],
  [
    'transitionMotion',
    choice(['fade', 'pop', ...Object.keys(transitionDirections)], '등장·퇴장 움직임 오류'),
  ],
  ['transitionFade', flag('등장·퇴장 페이드 오류')],
  ['surfaceMode', choice(['wave', 'symmetric'], '표면 변형 방식 오류')],
  ['direction', choice(['both', 'horizontal', 'vertical'], '효과 방향 오류')],
  ['fadeMode', choice(['both', 'in', 'out', 'none'], '페이드 적용 위치 오류')],
  ['curve', curve],
  ['startCurve', curve],
  ['endCurve', curve],
  ['lightAngleCurve', curve],
  ['lightLevelCurve', curve],
  ['lightColorCurve', curve],
  ['zoomFrom', zoomSize],
  ['zoomTo', zoomSize],
  ['duckAmount', range(-40, 0, '덕킹 설정 오류')],
  ['duckAttack', duckTime],
  ['duckRelease', duckTime],
  ...Object.entries(FX_LIMITS).map(
    ([key, [min, max]]) => [key as keyof typeof FX_LIMITS, range(min, max, '소리 효과 설정 오류')] as const,
  ),
  [
    'zoomAnchor',
    choice(
      ['top-left', 'top', 'top-right', 'left', 'center', 'right', 'bottom-left', 'bottom', 'bottom-right'],
      '확대 방향 오류',
    ),
  ],
  ['rotateFrom', turn],
  ['rotateTo', turn],
  ['rotatePivotX', pivot],
  ['rotatePivotY', pivot],
  ['rotateOriginX', squarePivot],
  ['rotateOriginY', squarePivot],
  [
    'moveAngle',
    {
      accepts: Number.isFinite,
      message: '이동 방향 오류',
      // Brings the angle into one turn, for example -90 to 270 and 720 to 0.
      store: (angle) => wholeTurn(angle as number),
    },
  ],
  ['moveDistance', range(0, 10000, '이동 거리는 0~10000px입니다')],
  ['moveHold', flag('이동 유지 설정 오류')],
  ['spriteAction', only(['sprite'], { accepts: isId, message: 'Invalid sprite action' })],
  ['spriteFps', only(['sprite'], range(Number.MIN_VALUE, 60, 'Invalid sprite rate'))],
  ['spriteMode', only(['sprite'], choice(SPRITE_MODES, 'Invalid sprite mode'))],
  ['moveOrient', flag('Invalid move orientation')],
  ['rotateHold', flag('회전 유지 설정 오류')],
  ['zoomHold', flag('크기 유지 설정 오류')],
  ['zoomDirection', choice(['in', 'out'], '확대·축소 방향 오류')],
  ['viewFromZoom', viewZoom],
  ['viewToZoom', viewZoom],
  ['viewFromX', viewPlace],
  ['viewFromY', viewPlace],
  ['viewToX', viewPlace],
  ['viewToY', viewPlace],
  ['viewControl', choice(['simple', 'keys'], 'Invalid camera mode')],
  [
    'viewKeys',
    {
      // Tests only the list and its length. The keys themselves are checked while they are copied,
      // because each one depends on the time of the one before.
      accepts: (value) => Array.isArray(value) && value.length <= MAX_VIEW_KEYS,
      message: 'Invalid camera keyframes',
      // Can still throw, with the message for a single keyframe.
      store: (value) => normalizeViewKeys(value as unknown[]),
    },
  ],
  ['viewInstant', flag('화면 확대 전환 설정 오류')],
  ['viewHold', flag('화면 확대 유지 설정 오류')],
  ['random', flag('랜덤 움직임 설정 오류')],
  ['shapeFillFrom', color],
  ['shapeFillTo', color],
  ['shapeStrokeFrom', color],
  ['shapeStrokeTo', color],
  ['shapeFillOpacityFrom', opacity],
  ['shapeFillOpacityTo', opacity],
  ['shapeStrokeOpacityFrom', opacity],
  ['shapeStrokeOpacityTo', opacity],
  ['shapeDashOffsetFrom', dashOffset],
  ['shapeDashOffsetTo', dashOffset],
  ['shapeHold', flag('Invalid shape hold')],
  [
    'gradientFillId',
    only(['shapeStyle', 'textStyle'], { accepts: isId, message: 'Invalid gradient fill id' }),
  ],
  ['blurFrom', blurAmount],
  ['blurTo', blurAmount],
  [
    'movePath',
    {
      accepts: isMovePath,
      message: 'Invalid motion path',
      // Builds new points with x and y alone, so the result shares nothing with the input and
      // extra fields are lost.
      store: (path): MovePath => ({
        type: 'bezier',
        controls: (path as MovePath).controls.map(({ x, y }) => ({ x, y })),
      }),
    },
  ],
];

/**
 * Null counts as a given field here: startAnimation null is refused, whereas a null strength falls
 * back to its default.
 */
const givenRules = givenFields(RULES);

/**
 * Valid numbers of controls are 2, 5, 8 and so on up to 95. An empty list fails, since 0 leaves no
 * remainder of 2.
 */
function isMovePath(value: unknown): boolean {
  if (!isRecord(value) || value.type !== 'bezier' || !Array.isArray(value.controls)) return false;
  const controls: unknown[] = value.controls;
  return (
    controls.length % 3 === 2 &&
    controls.length <= 95 &&
    controls.every(
      (point) => isRecord(point) && isNumberIn(point.x, -20000, 20000) && isNumberIn(point.y, -20000, 20000),
    )
  );
}

/**
 * Checks and copies in one pass. Times must rise strictly, so 0, 0.5, 0.5 throws at the third key;
 * an empty list gives an empty list.
 */
function normalizeViewKeys(keys: readonly unknown[]): ViewKey[] {
  // Below the lowest valid time, so that a first key at 0 passes the comparison.
  let last = -1;
  // Array.from also visits the holes of a sparse array, which map would skip and leave unchecked.
  return Array.from(keys, (key) => {
    // The time is renamed because `t` is the translation function in this module. A key that is no
    // record becomes an empty one and fails the first test below.
    const { t: position, zoom, x, y } = isRecord(key) ? key : {};
    if (
      !isNumberIn(position, 0, 1) ||
      position <= last ||
      !isNumberIn(zoom, 0.1, 20) ||
      !isNumberIn(x, -1, 2) ||
      !isNumberIn(y, -1, 2)
    ) {
      throw new Error('Invalid camera keyframe');
    }
    last = position;
    return { t: position, zoom, x, y };
  });
}

/**
 * A checked and completed copy of an effect. Takes a record, or only the id of a preset. Fields that no
 * effect has are dropped.
 */
export function normalizeEffect(value: unknown = {}): Effect {
  // A bare id is treated as a record with only a preset. An absent value became an empty record
  // through the default parameter, while null or a number ends in the unknown effect error.
  const source = typeof value === 'string' ? { preset: value } : value;
  const raw = typeof source === 'object' ? (source as Record<string, unknown> | null) : null;
  // A missing or null preset means 'none', so a record of other fields alone is valid.
  const preset = raw?.preset ?? 'none';
  if (!raw || !isPreset(preset)) throw new Error(t('알 수 없는 이미지 효과'));
  // Creation order fixes the key order of the stored record, and these four come first. The casts
  // only quiet the types: strength, speed and fade are still unchecked here.
  const result: Effect = {
    preset,
    // These three are checked last, so that a fault of any other field is reported before theirs.
    strength: (raw.strength ?? 1) as number,
    speed: (raw.speed ?? 1) as number,
    fade: (raw.fade ?? 0.35) as number,
  };
  // Follows the order of RULES and not of the input, so equal effects serialize alike, and with
  // several faults the earliest rule decides the message.
  for (const [key, rule] of givenRules(raw)) {
    const field = raw[key];
    if (!rule.accepts(field, preset)) throw new Error(t(rule.message));
    // Reflect.set is used since the types can't link a key from the table with the type of its
    // value.
    Reflect.set(result, key, rule.store ? rule.store(field) : field);
  }
  // The key is left out altogether when there is no animation to store.
  const animation = normalizeAnimation(raw.animation, preset);
  if (animation) result.animation = animation;
  if (raw.animationDuration !== undefined) {
    // Number.MIN_VALUE as the lower bound refuses 0 but allows any positive number up to the
    // maximum. Null is not skipped by the test above, so it is refused too.
    if (!isNumberIn(raw.animationDuration, Number.MIN_VALUE, MAX_KEY_TIME)) {
      throw new Error('Invalid animation duration');
    }
    result.animationDuration = raw.animationDuration;
  }
  // These three read further fields from the raw record and work on the result. Their order is
  // part of the stored key order: repeat has to come before lightFade.
  normalizePins(raw, result);
  normalizeExtended(raw, result);
  normalizeLightEffect(raw, result);
  // Strength and fade may be 0, but speed has to be at least 0.1. Strength 11 together with blurTo
  // 101 reports the blur, because the loop above has already thrown.
  checkScale(result, 'strength', 0, 10);
  checkScale(result, 'speed', 0.1, 10);
  checkScale(result, 'fade', 0, 2);
  return result;
}

function checkScale(effect: Effect, key: 'strength' | 'speed' | 'fade', min: number, max: number): void {
  // The field name is added after translation, so it reads the same in each language.
  if (!isNumberIn(effect[key], min, max)) throw new Error(t('이미지 효과 범위 오류: ') + key);
}
