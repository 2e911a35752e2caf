/** Names that the editor gives by itself. They remember where they came from and so follow the language. */

import { isNumberIn, isRecord } from '../base/checks.ts';
import { textStart } from '../base/text-start.ts';
import { names as texts } from '../language/catalogs/names.ts';
import { locale } from '../language/i18n.ts';
import type { LanguageCode } from '../language/locales.ts';
import type { NameFields, NameOrigin } from '../records/names.ts';
import type { Project } from '../records/project.ts';

/** Where a label takes its argument; none takes more than one. */
const ARGUMENT = '{0}';

/** What each label says in Korean. */
const LABELS = {
  audioFrom: '{0} · 음성',
  text: '텍스트',
  subtitles: '자막',
  subtitleLane: '자막 {0}',
  project: '새 프로젝트',
  track: '트랙 {0}',
  audioTrack: '오디오 트랙 {0}',
  effects: '효과 트랙 {0}',
  image: '이미지 {0}',
  'sample.cat': '좌옹이',
  'sample.dog': '우댕이',
  entrance: '등장',
  exit: '퇴장',
  loop: '반복 효과',
  transitions: '등장·퇴장 효과',
  copy: '{0} 복사',
  cropped: '{0} (자름)',
  part2: '{0} (뒤)',
  merged: '합친 이미지 ({0})',
  'preset.enter': '트랜지션 인',
  'preset.exit': '트랜지션 아웃',
  'preset.pop': '팝 인',
  'preset.fade': '페이드',
  'preset.slide': '슬라이드 인',
  'preset.duck': '덕킹 (말할 때 줄이기)',
  'preset.gate': '노이즈 게이트 (잡음 줄이기)',
  'preset.eq': '이퀄라이저 (저음·중음·고음)',
  'preset.compressor': '컴프레서 (소리 고르게)',
  'preset.reverb': '리버브 (울림)',
  'preset.wobble': '스쿼시·스트레치',
  'preset.wobble-v2': '웨이브 왜곡',
  'preset.float': '플로트',
  'preset.shake': '셰이크',
  'preset.zoom': '스케일',
  'preset.rotate': '회전',
  'preset.move': '위치 이동',
  'preset.pin': '퍼펫 핀',
  'preset.trail': '에코',
  'preset.blur': '블러',
  'preset.color': '컬러 보정',
  'preset.key': '크로마 키',
  'preset.textStyle': '텍스트 스타일',
  'preset.shapeStyle': '색상·불투명도',
  'preset.frameZoom': '켄 번즈 (줌·팬)',
  'preset.sprite': '스프라이트',
  'preset.light': '라이트',
  'preset.none': '없음',
} as const;

export type LabelKey = keyof typeof LABELS;
export type NamedKind = 'clip' | 'asset' | 'track' | 'lane';
type NameArgument = NameOrigin['args'][number];

/** What of a clip, asset, track or lane tells how its name came about. Read from files, so nothing is sure. */
interface NamedEntity {
  id?: unknown;
  name?: unknown;
  nameCustom?: unknown;
  autoName?: unknown;
  effects?: unknown;
}

const LANGUAGES: readonly LanguageCode[] = ['ko', 'en', 'ja'];
const NAME_LENGTH = 150;
const LANE_NAME_LENGTH = 100;
const MAX_NESTING = 5;
const MAX_RECOGNISED_NESTING = 4;

const labels: ReadonlyMap<unknown, string> = new Map(Object.entries(LABELS));

/** Earlier texts of some labels, under which stored names are still recognised. */
const OLDER_TEXTS: ReadonlyMap<string, readonly string[]> = new Map([
  ['sample.cat', ['Cat']],
  ['sample.dog', ['Dog']],
  ['loop', ['Loop effect']],
  ['project', ['New project']],
  ['preset.wobble', ['Wobble']],
  ['preset.wobble-v2', ['Wobble v2']],
  ['part2', ['{0} (second part)']],
]);

/** Labels that count: without a name or origin, an entity gets them with its number. */
const NUMBERED: ReadonlySet<LabelKey> = new Set(['track', 'audioTrack', 'effects', 'image']);

export function automaticName(key: LabelKey, ...args: NameArgument[]): NameFields {
  const name = namedText(key, args);
  return { name, autoName: { key, args, rendered: name } };
}

export function namedText(
  key: LabelKey,
  args: readonly NameArgument[] = [],
  language: LanguageCode = locale,
): string {
  const origin = { key, args: [...args] };
  if (!isOrigin(origin)) throw new Error('Invalid generated name');
  return textStart(render(origin, language), NAME_LENGTH);
}

function isOrigin(value: unknown, depth = 0): value is NameOrigin {
  if (depth > MAX_NESTING || !isRecord(value) || !Array.isArray(value.args)) return false;
  const label = labels.get(value.key);
  if (label === undefined || value.args.length !== (label.includes(ARGUMENT) ? 1 : 0)) return false;
  return value.args.every((argument: unknown) =>
    typeof argument === 'string'
      ? argument.length <= 300
      : isNumberIn(argument, 0, 100000) || isOrigin(argument, depth + 1),
  );
}

function render({ key, args }: NameOrigin, language: LanguageCode): string {
  return labelText(key, language).replace(ARGUMENT, () => {
    const [argument] = args;
    return typeof argument === 'object' ? render(argument, language) : String(argument);
  });
}

function labelText(key: string, language: LanguageCode): string {
  const korean = labels.get(key)!;
  if (language === 'ko') return korean;
  return texts[korean]![language === 'en' ? 0 : 1];
}

/** The name of an entity in a language, with what is known about where it came from. */
export function nameFields(
  entity: NamedEntity,
  options: { kind?: NamedKind; language?: LanguageCode; fallback?: LabelKey; number?: number } = {},
): NameFields {
  const { kind = 'clip', language = locale, fallback = 'image', number = 1 } = options;
  const limit = kind === 'lane' ? LANE_NAME_LENGTH : NAME_LENGTH;
  const name = typeof entity.name === 'string' ? textStart(entity.name, limit) : undefined;
  if (entity.nameCustom === true) return { name: name ?? '', nameCustom: true };

  let origin = isOrigin(entity.autoName) ? entity.autoName : null;
  // A name that is none of the origin's texts was changed by something that knows nothing of origins.
  if (origin && name !== undefined && !isTextOf(origin, name, limit)) return { name, nameCustom: true };
  if (!origin && name !== undefined) {
    const recognised = recognise(name, entity, kind);
    if (isOrigin(recognised)) origin = recognised;
    else return { name };
  }
  origin ??= { key: fallback, args: NUMBERED.has(fallback) ? [number] : [] };
  const rendered = textStart(render(origin, language), limit);
  return { name: rendered, autoName: { ...copyOrigin(origin), rendered } };
}

function isTextOf(origin: NameOrigin, name: string, limit: number): boolean {
  return (
    name === origin.rendered ||
    OLDER_TEXTS.get(origin.key)?.includes(name) ||
    LANGUAGES.some((language) => name === textStart(render(origin, language), limit))
  );
}

function copyOrigin({ key, args, rendered }: NameOrigin): NameOrigin {
  return {
    key,
    args: args.map((argument) => (typeof argument === 'object' ? copyOrigin(argument) : argument)),
    ...(typeof rendered === 'string' && { rendered }),
  };
}

/** The origin of a default name from a document that was written before origins were stored. */
function recognise(name: string, entity: NamedEntity, kind: NamedKind, depth = 0): NameOrigin | null {
  if (depth > MAX_RECOGNISED_NESTING) return null;
  const id = typeof entity.id === 'string' ? entity.id : '';
  const sample = /^(?:asset-)?demo-(cat|dog)$/.exec(id)?.[1];
  if (sample && isLabelText(`sample.${sample}`, name)) return { key: `sample.${sample}`, args: [] };

  const isOwn = id.startsWith('layer-') || id.startsWith('track-');
  if ((kind === 'clip' || kind === 'track') && isOwn) {
    for (const key of ['copy', 'part2']) {
      const ending = labelTexts(key)
        .map((text) => text.replace(ARGUMENT, ''))
        .find((end) => name.endsWith(end));
      if (ending === undefined) continue;
      const stem = name.slice(0, -ending.length);
      return { key, args: [recognise(stem, entity, kind, depth + 1) ?? sampleOrigin(stem) ?? stem] };
    }
  }
  if (kind === 'lane') return numberedOrigin('effects', name) ?? laneOrigin(name, entity.effects);
  if (kind === 'track' && id.startsWith('track-')) return numberedOrigin('track', name);
  if (kind === 'clip' && id.startsWith('layer-')) return numberedOrigin('image', name);
  return null;
}

/** The Korean, the English and the earlier texts of a label: those that older documents may hold. */
function labelTexts(key: string): string[] {
  return [labelText(key, 'ko'), labelText(key, 'en'), ...(OLDER_TEXTS.get(key) ?? [])];
}

function isLabelText(key: string, name: string): boolean {
  return labelTexts(key).includes(name);
}

function sampleOrigin(name: string): NameOrigin | null {
  const key = ['sample.cat', 'sample.dog'].find((sample) => isLabelText(sample, name));
  return key ? { key, args: [] } : null;
}

/** "Track 3" and the like. */
function numberedOrigin(key: LabelKey, name: string): NameOrigin | null {
  for (const text of labelTexts(key)) {
    const start = text.replace(ARGUMENT, '');
    const digits = name.startsWith(start) ? name.slice(start.length) : '';
    if (/^\d+$/.test(digits)) return { key, args: [Number(digits)] };
  }
  return null;
}

/** A lane named after what it does or after the preset of one of its ranges. */
function laneOrigin(name: string, effects: unknown): NameOrigin | null {
  const ranges = Array.isArray(effects) ? (effects as unknown[]) : [];
  const presets = ranges.map((range) =>
    isRecord(range) && isRecord(range.effect) ? `preset.${range.effect.preset}` : '',
  );
  const key = ['entrance', 'exit', 'loop', 'transitions', ...presets].find(
    (candidate) =>
      labels.has(candidate) && (isLabelText(candidate, name) || labelText(candidate, 'ja') === name),
  );
  return key ? { key, args: [] } : null;
}

/** The name of a copy, a second part or a cropped copy, derived from the entity's own name. */
export function derivedName(
  entity: NamedEntity,
  key: 'copy' | 'part2' | 'cropped',
  { kind = 'clip' }: { kind?: NamedKind } = {},
): NameFields {
  const fields = nameFields(entity, { kind });
  if (key === 'copy' && fields.autoName?.key === 'copy') return fields;
  const argument = fields.autoName ?? fields.name;
  return automaticName(key, isOrigin({ key, args: [argument] }) ? argument : fields.name);
}

/** Makes the name a person's own: it stays as it is in every language. Changes the entity. */
export function setCustomName<T extends NameFields>(entity: T, text: string): T {
  entity.name = textStart(text.trim(), NAME_LENGTH);
  delete entity.autoName;
  entity.nameCustom = true;
  return entity;
}

/** The project with every generated name in the given language. */
export function localizeProjectNames(project: Project, language: LanguageCode = locale): Project {
  const named = <T extends NameFields>(entity: T, kind: NamedKind): T =>
    withName(entity, nameFields(entity, { kind, language }));
  const localized: Project = { ...project };
  if (project.layers) localized.layers = project.layers.map((layer) => named(layer, 'clip'));
  if (project.assets) localized.assets = project.assets.map((asset) => named(asset, 'asset'));
  if (project.tracks) {
    localized.tracks = project.tracks.map((track) => {
      const copy = named(track, 'track');
      if (track.effectTracks) copy.effectTracks = track.effectTracks.map((lane) => named(lane, 'lane'));
      return copy;
    });
  }
  return localized;
}

/** A copy with other name fields in the place of its own, so that the order of its keys stays. */
export function withName<T extends NameFields>(entity: T, fields: Partial<NameFields>): T {
  const copy: Partial<T> = {};
  for (const key of Object.keys(entity) as (keyof T)[]) {
    if (key === 'name') Object.assign(copy, fields);
    else if (key !== 'nameCustom' && key !== 'autoName') copy[key] = entity[key];
  }
  return (copy.name === undefined ? { ...copy, ...fields } : copy) as T;
}
