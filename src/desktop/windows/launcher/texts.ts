/*
 * Holds the start window's wording in three languages and puts ages into words. The English table
 * decides which keys the rest of the window may use, and a caller picks one language's table and
 * passes it on. Sizes are kept apart, as they are looked up by preset first and by language
 * second. An age is a rounded number joined to a unit, except for the shortest, which takes its
 * words from the main table.
 */
import type { LanguageCode } from '#core/language/locales.ts';
import type { Texts } from '../desktop.ts';

/**
 * `satisfies` checks the shape but keeps the exact keys, from which `LauncherTexts` is made. The
 * page's elements name these keys in their attributes, so a renamed key has to change there too,
 * or `fillTexts` leaves the element empty.
 */
export const launcherTexts = {
  ko: {
    new: '새 프로젝트',
    open: '열기…',
    templates: '템플릿',
    import: '기존 프로젝트 변환',
    settings: '설정',
    recent: '최근 프로젝트',
    search: '검색',
    emptyTitle: '첫 프로젝트를 시작하세요',
    emptyBody: '새 프로젝트를 만들거나 프로젝트 폴더를 여세요.',
    blank: '빈 프로젝트',
    template: '템플릿',
    name: '이름',
    location: '위치',
    change: '변경…',
    cancel: '취소',
    create: '만들기',
    close: '닫기',
    reveal: '폴더 보기',
    forget: '목록에서 제거',
    locate: '다시 찾기',
    missing: '폴더를 찾을 수 없음',
    untitled: '새 프로젝트',
    cli: 'vimbrel 명령',
    cliOn: '설치됨',
    cliOff: '설치 안 됨',
    cliPath: 'PATH에 없음',
    install: '설치',
    justNow: '방금',
  },
  en: {
    new: 'New project',
    open: 'Open…',
    templates: 'Templates',
    import: 'Convert legacy project',
    settings: 'Settings',
    recent: 'Recent projects',
    search: 'Search',
    emptyTitle: 'Start your first project',
    emptyBody: 'Create or open an .vbrv video project.',
    blank: 'Blank',
    template: 'Template',
    name: 'Name',
    location: 'Location',
    change: 'Change…',
    cancel: 'Cancel',
    create: 'Create',
    close: 'Close',
    reveal: 'Show folder',
    forget: 'Remove from list',
    locate: 'Locate',
    missing: 'Folder not found',
    untitled: 'New project',
    cli: 'vimbrel command',
    cliOn: 'Installed',
    cliOff: 'Not installed',
    cliPath: 'Not on PATH',
    install: 'Install',
    justNow: 'Just now',
  },
  ja: {
    new: '新規プロジェクト',
    open: '開く…',
    templates: 'テンプレート',
    import: '既存プロジェクトを変換',
    settings: '設定',
    recent: '最近のプロジェクト',
    search: '検索',
    emptyTitle: '最初のプロジェクトを始めましょう',
    emptyBody: '新規プロジェクトを作成するか、プロジェクトフォルダーを開いてください。',
    blank: '空のプロジェクト',
    template: 'テンプレート',
    name: '名前',
    location: '場所',
    change: '変更…',
    cancel: 'キャンセル',
    create: '作成',
    close: '閉じる',
    reveal: 'フォルダーを表示',
    forget: '一覧から削除',
    locate: '再指定',
    missing: 'フォルダーが見つかりません',
    untitled: '新規プロジェクト',
    cli: 'vimbrel コマンド',
    cliOn: 'インストール済み',
    cliOff: '未インストール',
    cliPath: 'PATH にありません',
    install: 'インストール',
    justNow: 'たった今',
  },
} satisfies Texts<string>;

/**
 * A key that another language lacks is noticed where its table is assigned to this type.
 */
export type LauncherTexts = Record<keyof (typeof launcherTexts)['en'], string>;

/** A label for each size of a new project, and the size in words. */
export const presetTexts: Readonly<Record<string, { size: string } & Record<LanguageCode, string>>> = {
  '1080p': { size: '1920×1080', ko: '1080p', en: '1080p', ja: '1080p' },
  '720p': { size: '1280×720', ko: '720p', en: '720p', ja: '720p' },
  vertical: { size: '1080×1920', ko: '세로 9:16', en: 'Vertical 9:16', ja: '縦型 9:16' },
  square: { size: '1080×1080', ko: '정사각형', en: 'Square', ja: '正方形' },
  '4k': { size: '3840×2160', ko: '4K', en: '4K', ja: '4K' },
};

/**
 * The number is put straight before the unit, so the English ones bring their own space.
 */
const UNITS: Record<LanguageCode, { minutes: string; hours: string; days: string }> = {
  ko: { minutes: '분 전', hours: '시간 전', days: '일 전' },
  en: { minutes: ' min ago', hours: ' h ago', days: ' d ago' },
  ja: { minutes: '分前', hours: '時間前', days: '日前' },
};

/** How long ago something was, in words. */
export function timeSince(milliseconds: number, language: LanguageCode): string {
  // Rounds to the nearest: 29 seconds give 0 and so "Just now", 30 seconds give 1. A negative age,
  // after the clock was set back, counts as just now too.
  const minutes = Math.round(milliseconds / 60_000);
  const units = UNITS[language];
  if (minutes < 1) return launcherTexts[language].justNow;
  if (minutes < 60) return minutes + units.minutes;
  // Rounded as well, so 89 minutes are 1 hour and 90 are 2. The last step before days, 1439
  // minutes, reads as 24 hours.
  if (minutes < 1440) return Math.round(minutes / 60) + units.hours;
  // Days begin at 1440 minutes, and 36 hours already make 2 of them.
  return Math.round(minutes / 1440) + units.days;
}
