/** The web app manifests. Each language is an application of its own, so that an opened file lands on its editor. */
import { isLanguage, type LanguageCode } from '#core/language/locales.ts';
import { langTag, pagePath, sections } from '../addresses.ts';

const NAMES: Readonly<Record<LanguageCode, { name: string; description: string }>> = {
  ko: {
    name: 'VIMBREL 영상편집기',
    description: '전용 창에서 영상을 편집하고 .vbrv 프로젝트를 더블클릭해 엽니다.',
  },
  en: {
    name: 'VIMBREL Video Editor',
    description: 'Edit videos in a window of its own and open .vbrv projects by double-clicking them.',
  },
  ja: {
    name: 'VIMBREL 動画編集',
    description: '専用ウィンドウで動画を編集し、.vbrvプロジェクトをダブルクリックで開きます。',
  },
};

const brand = '/image-effects/assets/brand/';
/**
 * The order matters: the first icon also stands for the project files in `file_handlers`. The
 * service worker stores each `src` for use without a network.
 */
export const icons = [
  { src: `${brand}favicon.png`, sizes: '192x192', type: 'image/png' },
  { src: `${brand}icon-512.png`, sizes: '512x512', type: 'image/png' },
] as const;

/**
 * The service worker passes this function straight to `map`, which also hands over the index. A
 * second parameter added here would receive 0, 1, 2 there.
 */
export function manifestPath(language: string): string {
  return pagePath(language, 'manifest.webmanifest');
}

export function webManifest(language: string): object {
  const { name, description } = NAMES[isLanguage(language) ? language : 'en'];
  // One address serves as the identity, the start and the target for opened files. A browser tells
  // installed applications apart by `id`, so changing this path makes it another application. It
  // has to lie within `scope`.
  const start = pagePath(language, sections.edit);
  return {
    id: start,
    name,
    short_name: 'VIMBREL',
    description,
    lang: langTag(language),
    start_url: start,
    scope: pagePath(language),
    display: 'standalone',
    background_color: '#18211f',
    theme_color: '#18978d',
    icons: icons.map((icon) => ({ ...icon, purpose: 'any' })),
    file_handlers: [
      {
        action: start,
        accept: {
          'application/x-vbrv': ['.vbrv'],
          'application/x-vimbrel': ['.vimbrel'],
          'application/zip': ['.zip'],
        },
        icons: [icons[0]],
      },
    ],
    launch_handler: { client_mode: 'focus-existing' },
  };
}
