/** The application's settings: what they are at the start, which changes are taken, and the language of a run. */
import { join } from 'node:path';
import { isRecord } from '#core/base/checks.ts';
import type { AiSearchSettings, DesktopSettings, LanguageTable, ThemeChoice } from '#core/desktop/bridge.ts';
import { fallbackLocale, isLanguage, localeCodes, locales, pickLocale } from '#core/language/locales.ts';
import { readRecord, writeRecord } from './stored-record.ts';

const MAX_BATCH = 16;
const USUAL_BATCH = 4;

export interface SettingsOptions {
  /** The folder that holds `settings.json`. */
  folder: string;
  /** The person's documents folder. */
  documents: string;
  /** The system's languages, the preferred one first. */
  languages(): readonly string[];
}

export interface Settings {
  readonly current: DesktopSettings;
  /** Chooses the language of this run. */
  resolveLanguage(): void;
  /** Checks a whole change before it takes any of it. Writes the file. */
  change(patch: Record<string, unknown>): DesktopSettings;
  languageTable(): LanguageTable;
}

const isTheme = (value: unknown): value is ThemeChoice =>
  value === 'system' || value === 'light' || value === 'dark';

export function normalizeAiSearch(value: unknown): AiSearchSettings {
  const { enabled, batch } = isRecord(value) ? value : {};
  const asked = batch === undefined || batch === '' ? USUAL_BATCH : Number(batch);
  const whole = Number.isFinite(asked) ? Math.round(asked) : USUAL_BATCH;
  return { enabled: enabled === true, batch: Math.min(MAX_BATCH, Math.max(1, whole)) };
}

export function openSettings({ folder, documents, languages }: SettingsOptions): Settings {
  const file = join(folder, 'settings.json');
  let current = withSaved(readRecord(file), {
    lang: fallbackLocale,
    langNext: fallbackLocale,
    langAuto: true,
    theme: 'system',
    projectsFolder: join(documents, 'VIMBREL'),
    startup: 'launcher',
    agentGuide: false,
    aiSearch: { enabled: false, batch: USUAL_BATCH },
  });
  const systemLanguage = () => pickLocale(languages());

  /** What a change of the language keys comes to; nothing when it names no language that we have. */
  function languageChange(patch: Record<string, unknown>): Partial<DesktopSettings> {
    const asked = patch.lang ?? patch.langNext;
    if (asked === 'auto') return { langAuto: true, langNext: systemLanguage() };
    if (isLanguage(asked)) return { langAuto: false, langNext: asked };
    if (!('langAuto' in patch)) return {};
    return patch.langAuto ? { langAuto: true, langNext: systemLanguage() } : { langAuto: false };
  }

  return {
    get current() {
      return current;
    },
    resolveLanguage() {
      if (current.langAuto) current.langNext = systemLanguage();
      else if (!isLanguage(current.langNext)) {
        current.langNext = isLanguage(current.lang) ? current.lang : systemLanguage();
      }
      current.lang = current.langNext;
    },
    change(patch) {
      const { lang: _, langNext, langAuto, theme, aiSearch, ...others } = patch;
      if ('theme' in patch && !isTheme(theme)) throw new Error('Invalid theme');
      if ('aiSearch' in patch && !isRecord(aiSearch)) throw new Error('Invalid AI search settings');
      current = {
        ...current,
        ...others,
        ...languageChange(patch),
        ...(isTheme(theme) && { theme }),
        ...(isRecord(aiSearch) && { aiSearch: normalizeAiSearch({ ...current.aiSearch, ...aiSearch }) }),
      };
      writeRecord(file, current);
      return current;
    },
    languageTable: () => ({
      languages: localeCodes.map((code) => ({ code, name: locales[code].name })),
      next: current.langNext,
      current: current.lang,
      auto: Boolean(current.langAuto),
      system: systemLanguage(),
    }),
  };
}

function withSaved(saved: unknown, defaults: DesktopSettings): DesktopSettings {
  if (!isRecord(saved)) return defaults;
  const settings: DesktopSettings = {
    ...defaults,
    ...saved,
    aiSearch: normalizeAiSearch(saved.aiSearch),
  };
  // Files of older versions lack both: whoever had them keeps the language that they saw.
  if (!('langAuto' in saved)) settings.langAuto = false;
  if (!('langNext' in saved)) {
    settings.langNext = isLanguage(saved.lang) ? saved.lang : settings.lang;
  }
  if (!isTheme(settings.theme)) settings.theme = 'system';
  return settings;
}
