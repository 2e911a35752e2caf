/**
 * Sentences whose grammar differs so much between languages that a catalog with placeholders can't hold them. A
 * language without sentences of its own gets the English ones.
 */
import { locale, translate } from './i18n.ts';
import { fallbackLocale } from './locales.ts';

export interface RotationText {
  /** The name of the pivot, in the sentence's language. */
  pivot: string;
  clockwise: boolean;
  /** Not negative. */
  turns: number;
  degrees: number;
  /** Seconds with two decimals. */
  duration: string;
  /** The clip keeps the final angle. */
  hold: boolean;
}

export interface MovementText {
  /** The name of the direction, in the sentence's language. */
  direction: string;
  angle: number;
  distance: number;
  duration: string;
  hold: boolean;
}

interface Sentences {
  transition(motion: string, entering: boolean): string;
  rotation(options: RotationText): string;
  movement(options: MovementText): string;
}

/** Where a sliding picture comes from or goes to, for each language in the order of `LANGUAGES`. */
const directions: ReadonlyMap<string, readonly [ko: string, en: string, ja: string]> = new Map([
  ['slide', ['아래', 'bottom', '下']],
  ['slide-top', ['위', 'top', '上']],
  ['slide-left', ['왼쪽', 'left', '左']],
  ['slide-right', ['오른쪽', 'right', '右']],
  ['slide-top-left', ['왼쪽 위', 'top left', '左上']],
  ['slide-top-right', ['오른쪽 위', 'top right', '右上']],
  ['slide-bottom-left', ['왼쪽 아래', 'bottom left', '左下']],
  ['slide-bottom-right', ['오른쪽 아래', 'bottom right', '右下']],
]);
const LANGUAGES = { ko: 0, en: 1, ja: 2 } as const;

function directionOf(motion: string, language: keyof typeof LANGUAGES): string {
  return (directions.get(motion) ?? directions.get('slide')!)[LANGUAGES[language]];
}

/** Whether a Korean word ends in a consonant, on which the particle after it depends. */
function endsInConsonant(word: string): boolean {
  const syllable = (word.at(-1)?.charCodeAt(0) ?? 0) - 0xac00;
  return syllable >= 0 && syllable < 11172 && syllable % 28 !== 0;
}

const ko: Sentences = {
  transition(motion, entering) {
    if (motion === 'fade') return entering ? '서서히 나타나기' : '서서히 사라지기';
    if (motion === 'pop') return entering ? '통통 튀며 나타나기' : '통통 줄며 사라지기';
    const name = directionOf(motion, 'ko');
    return entering ? `${name}에서 나타나기` : `${name}${name.endsWith('쪽') ? '으로' : '로'} 사라지기`;
  },
  rotation({ pivot, clockwise, turns, degrees, duration, hold }) {
    const around = `${pivot}${endsInConsonant(pivot) ? '을' : '를'} 중심으로`;
    const way = clockwise ? '시계 방향' : '반시계 방향';
    const after = hold ? '다 돈 뒤 그 각도로 멈춰 있어요.' : '끝나면 원래 각도로 돌아가요.';
    return `${around} ${way} ${turns}바퀴(${degrees}°)를 ${duration}초 동안 돕니다. ${after}`;
  },
  movement({ direction, angle, distance, duration, hold }) {
    const after = hold ? '끝난 뒤에도 그 자리에 머물러요.' : '끝나면 원래 자리로 돌아가요.';
    return `${direction} 방향(${angle}°)으로 ${distance}px를 ${duration}초 동안 움직입니다. ${after}`;
  },
};

const en: Sentences = {
  transition(motion, entering) {
    if (motion === 'fade') return entering ? 'Fade in' : 'Fade out';
    if (motion === 'pop') return entering ? 'Pop in' : 'Pop out';
    return `${entering ? 'Slide in from' : 'Slide out to'} the ${directionOf(motion, 'en')}`;
  },
  rotation({ pivot, clockwise, turns, degrees, duration, hold }) {
    const amount = `${turns} ${turns === 1 ? 'turn' : 'turns'}`;
    const way = clockwise ? 'clockwise' : 'counterclockwise';
    const after = hold
      ? 'Keep the final angle after the effect ends.'
      : 'Return to the previous angle when the effect ends.';
    return `Rotate ${amount} ${way} (${degrees}°) around the ${pivot.toLowerCase()} over ${duration} s. ${after}`;
  },
  movement({ direction, angle, distance, duration, hold }) {
    const after = hold
      ? 'Keep the final position after the effect ends.'
      : 'Return to the previous position when the effect ends.';
    return `Move ${distance} px to the ${direction.toLowerCase()} (${angle}°) over ${duration} s. ${after}`;
  },
};

const ja: Sentences = {
  transition(motion, entering) {
    if (motion === 'fade') return entering ? 'フェードイン' : 'フェードアウト';
    if (motion === 'pop') return entering ? 'ポップイン' : 'ポップアウト';
    return `${directionOf(motion, 'ja')}${entering ? 'からスライドイン' : 'へスライドアウト'}`;
  },
  rotation({ pivot, clockwise, turns, degrees, duration, hold }) {
    const way = clockwise ? '時計回り' : '反時計回り';
    const after = hold
      ? 'エフェクト終了後もその角度を保ちます。'
      : 'エフェクトが終わると元の角度に戻ります。';
    return `${pivot}を中心に${way}に${turns}回転（${degrees}°）を${duration}秒かけて回します。${after}`;
  },
  movement({ direction, angle, distance, duration, hold }) {
    const after = hold
      ? 'エフェクト終了後もその位置に留まります。'
      : 'エフェクトが終わると元の位置に戻ります。';
    return `${direction}方向（${angle}°）へ${distance}pxを${duration}秒かけて移動します。${after}`;
  },
};

const languages: ReadonlyMap<string, Sentences> = new Map(Object.entries({ ko, en, ja }));

function sentences(language: string): Sentences {
  return languages.get(language) ?? languages.get(fallbackLocale)!;
}

/** The name of an entrance or exit motion. */
export function transitionLabel(motion: string, entering: boolean, language: string = locale): string {
  return sentences(language).transition(motion, entering);
}

/** What a rotation does, as one or two sentences. */
export function rotationSummary(options: RotationText, language: string = locale): string {
  return sentences(language).rotation(options);
}

/** What a move does, as one or two sentences. */
export function movementSummary(options: MovementText, language: string = locale): string {
  return sentences(language).movement(options);
}

/** "3클립": how many clips a track holds. */
export function clipsLabel(count: number, language: string = locale): string {
  return translate('{0}클립', [count], language);
}
