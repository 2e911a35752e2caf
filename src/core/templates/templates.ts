/** The projects that a person can start from: finished little scenes with our own sample pictures and films. */
import { type LanguageCode, localeCodes } from '../language/locales.ts';
import type { TemplateProject } from './clips.ts';
import * as photos from './photo-templates.ts';
import * as videos from './video-templates.ts';

export type TemplateTag =
  'photo' | 'video' | 'shorts' | 'light' | 'lamp' | 'shape' | 'text' | 'group' | 'camera' | 'motion';

/**
 * A record over all language codes, so adding a language stops compilation until each template has
 * a name in it.
 */
type Names = Readonly<Record<LanguageCode, string>>;

export interface Template {
  /** What its picture shows, in a word. */
  sample: string;
  /** Where in the video its still picture is taken, from 0 to 1. */
  posterAt?: number;
  /**
   * Either true or absent. It describes the template in the list and is not copied into the
   * project, whose canvas has to come from the content.
   */
  vertical?: true;
  tags: readonly TemplateTag[];
  /** A new record each time, which the caller may change. */
  project(language: LanguageCode): TemplateProject;
}

/**
 * Takes the content as a function and not as a finished value, so that each call of project() can
 * build new layers. The name is left out of the content type because it is added here, in the
 * language asked for.
 */
function template(
  sample: string,
  names: Names,
  tags: readonly TemplateTag[],
  content: () => Omit<TemplateProject, 'name'>,
  more: Pick<Template, 'posterAt' | 'vertical'> = {},
): Template {
  // The name is written before the content, and this key order matters: isAsOffered compares JSON
  // text, in which order counts.
  return { sample, tags, ...more, project: (language) => ({ name: names[language], ...content() }) };
}

/** By key, in the order in which they are offered. */
export const templates = {
  'first-light': template(
    'desert',
    { ko: '첫 빛', en: 'First light', ja: 'ファーストライト' },
    ['light', 'lamp', 'text'],
    photos.firstLight,
  ),
  'northern-signals': template(
    'aurora',
    { ko: '오로라의 신호', en: 'Northern signals', ja: 'ノーザンシグナル' },
    ['video', 'light', 'motion', 'text'],
    videos.northernSignals,
  ),
  'zoom-and-pan': template(
    'ocean',
    { ko: '바다 위 느린 호흡', en: 'Slow drift', ja: 'スロードリフト' },
    ['video', 'camera', 'motion', 'text'],
    videos.slowDrift,
  ),
  'shorts-night-market': template(
    'market',
    { ko: '심야 시장 쇼츠', en: 'Night market shorts', ja: '夜市ショート' },
    ['shorts', 'photo', 'light', 'text'],
    photos.nightMarket,
    { posterAt: 0.92, vertical: true },
  ),
  'form-and-space': template(
    'concrete',
    { ko: '형태와 여백', en: 'Form and space', ja: '形と余白' },
    ['shape', 'motion', 'text'],
    photos.formAndSpace,
  ),
  'slow-morning': template(
    'coffee',
    { ko: '느린 아침', en: 'Slow morning', ja: '静かな朝' },
    ['photo', 'text', 'light'],
    photos.slowMorning,
  ),
  'lake-trail-peak': template(
    'lake',
    { ko: '호수·숲길·봉우리', en: 'Lake, trail, peak', ja: '湖、トレイル、山頂' },
    ['photo', 'group', 'camera', 'text'],
    photos.lakeTrailPeak,
    { posterAt: 0.22 },
  ),
  'forest-shafts': template(
    'forest',
    { ko: '숲의 빛줄기', en: 'Forest shafts', ja: '森の光芒' },
    ['photo', 'lamp', 'text'],
    photos.forestShafts,
  ),
  'deep-field': template(
    'nebula',
    { ko: '깊은 우주', en: 'Deep field', ja: 'ディープフィールド' },
    ['video', 'lamp', 'motion', 'text'],
    videos.deepField,
  ),
  'rain-window': template(
    'rain',
    { ko: '비 오는 창가', en: 'Rain window', ja: '雨の窓' },
    ['photo', 'light', 'text'],
    photos.rainWindow,
  ),
  'winter-weekend': template(
    'snow',
    { ko: '겨울 주말', en: 'Winter weekend', ja: '冬の週末' },
    ['video', 'light', 'text'],
    videos.winterWeekend,
  ),
  'road-trip': template(
    'road',
    { ko: '도로 위로', en: 'Road trip', ja: 'ロードトリップ' },
    ['video', 'motion', 'shape', 'text'],
    videos.roadTrip,
  ),
  'summer-sale': template(
    'beach',
    { ko: '여름 세일', en: 'Summer sale', ja: 'サマーセール' },
    ['video', 'shape', 'text'],
    videos.summerSale,
  ),
  'fade-float-zoom-out': template(
    'reef',
    { ko: '둥실 떠올라 사라지기', en: 'Float and fade', ja: 'ふわりと浮かんで消える' },
    ['video', 'motion', 'lamp', 'shape'],
    videos.floatAndFade,
  ),
  'breaking-live': template(
    'city',
    { ko: '긴급 생중계', en: 'Breaking live', ja: '緊急ライブ' },
    ['video', 'light', 'shape', 'text'],
    videos.breakingLive,
  ),
  'shake-and-vanish-ending': template(
    'cat',
    { ko: '엔딩 · 구독', en: 'Ending with subscribe', ja: '登録ボタンで締めるエンディング' },
    ['motion', 'shape', 'text'],
    photos.ending,
  ),
} as const satisfies Record<string, Template>;

/**
 * Literal keys survive because the table uses `satisfies`; a plain annotation as a string record
 * would widen this to string.
 */
export type TemplateKey = keyof typeof templates;

/**
 * Narrows a value from outside, such as a stored key, before it is given to templateProject.
 * Anything but a string is refused.
 */
export function isTemplate(key: unknown): key is TemplateKey {
  return typeof key === 'string' && Object.hasOwn(templates, key);
}

/**
 * Expects a key of the table: an unknown one throws, because there is no entry to call. Without a
 * language the name is Korean, while the layers are the same in every language.
 */
export function templateProject(key: TemplateKey, language: LanguageCode = 'ko'): TemplateProject {
  return templates[key].project(language);
}

/** Whether a project is a template just as it is offered. Such a project can be opened again at any time. */
export function isAsOffered(project: object): boolean {
  // Written once, before the loops. Since text is compared, a single changed number or a different
  // order of keys is enough to make the answer false.
  const written = JSON.stringify(project);
  // Builds the templates anew in each listed language until one matches, so a project that was
  // edited costs the full round. The language matters because the name is part of the text.
  return Object.values<Template>(templates).some((template) =>
    localeCodes.some((language) => JSON.stringify(template.project(language)) === written),
  );
}
