/** Light and dark, and five palettes over them: two attributes of the page's root, which the styles read. */
import { t } from '#core/language/i18n.ts';
import { control } from './elements.ts';

export interface Theme {
  readonly id: string;
  readonly base: 'light' | 'dark';
  /** A Korean source text, translated when it is shown. */
  readonly label: string;
}

export const THEMES: readonly Theme[] = [
  { id: 'slate', base: 'light', label: '클린 슬레이트 (기본 라이트)' },
  { id: 'carbon', base: 'dark', label: '카본 다크 (기본 다크)' },
  { id: 'solarized-light', base: 'light', label: '솔라라이즈드 라이트 (웜샌드/블루)' },
  { id: 'rose-pine-dawn', base: 'light', label: '로즈 파인 던 (로즈/아이리스)' },
  { id: 'catppuccin-latte', base: 'light', label: '캣푸친 라떼 (라벤더/모브)' },
  { id: 'tokyo-night', base: 'dark', label: '도쿄 나이트 (인디고/네온)' },
  { id: 'dracula', base: 'dark', label: '드라큘라 (다크플럼/핑크)' },
];

export interface ThemeOptions {
  /** Stores the choice in the desktop's settings; left out in a browser. */
  saveSetting?: (base: Theme['base']) => void;
  /** Redraws what took its colours from the styles. */
  onChange?: (theme: Theme) => void;
}

let options: ThemeOptions = {};

const isDefault = (id: string) => id === 'slate' || id === 'carbon';
const systemIsDark = () => matchMedia('(prefers-color-scheme: dark)');

export function currentTheme(): Theme['base'] {
  const chosen = document.documentElement.dataset.theme;
  if (chosen) return chosen === 'dark' ? 'dark' : 'light';
  return systemIsDark().matches ? 'dark' : 'light';
}

export function currentPalette(): string {
  const palette = document.documentElement.dataset.palette;
  if (THEMES.some(({ id }) => id === palette)) return palette as string;
  return currentTheme() === 'dark' ? 'carbon' : 'slate';
}

export function setPalette(id: string): void {
  const theme = THEMES.find((known) => known.id === id);
  if (!theme) return;
  const root = document.documentElement;
  root.dataset.theme = theme.base;
  if (isDefault(id)) delete root.dataset.palette;
  else root.dataset.palette = id;
  remember(theme);
  options.saveSetting?.(theme.base);
  updateThemeButton();
  options.onChange?.(theme);
}

function remember({ id, base }: Theme): void {
  try {
    localStorage.setItem('vimbrel.theme', base);
    if (isDefault(id)) localStorage.removeItem('vimbrel.palette');
    else localStorage.setItem('vimbrel.palette', id);
  } catch {
    // Without storage the theme lasts as long as the page.
  }
}

export function updateThemeButton(): void {
  const button = control('themeToggle');
  const dark = currentTheme() === 'dark';
  button.title = dark ? t('라이트 모드') : t('다크 모드');
  button.ariaLabel = dark ? t('라이트 모드로 전환') : t('다크 모드로 전환');
  button.ariaChecked = String(dark);
}

export function installThemes(given: ThemeOptions = {}): void {
  options = given;
  control('themeToggle').addEventListener('click', () =>
    setPalette(currentTheme() === 'dark' ? 'slate' : 'carbon'),
  );
  systemIsDark().addEventListener('change', updateThemeButton);
  updateThemeButton();
}
