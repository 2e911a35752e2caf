/** What the home page and the download page share: head, header and footer. */
import { langTag, languageLinks, pagePath, type Section, sections } from '../addresses.ts';
import { html, inlineScript, Markup } from '../markup.ts';
import { seoHead } from '../metadata/head.ts';
import { entryFor, siteTextFor } from '../metadata/page-info.ts';
import { settings } from '../settings.ts';
import { icon } from './icon.ts';
import { languageScript } from './language-redirect.ts';
import { passLaunchedFile } from './launched-files.ts';
import { siteStyles } from './styles.ts';
import { restoreTheme } from './theme.ts';

/**
 * The words of header and footer, which don't depend on the page's own texts. `menu` and
 * `languages` are only read out, as labels of the two navigations.
 */
interface FrameTexts {
  menu: string;
  download: string;
  templates: string;
  guide: string;
  agents: string;
  newProject: string;
  skip: string;
  languages: string;
  /**
   * Shown on the home page only; the footer of the download page leaves this link out.
   */
  agentGuide: string;
  feedback: string;
  maker: string;
}

/**
 * The keys are written out instead of taken from `LanguageCode`, so the compiler doesn't ask for
 * an entry here when a language is added. Both readers go through `entryFor` and don't index the
 * table themselves.
 */
export const frameTexts: Readonly<Record<'ko' | 'en' | 'ja', FrameTexts>> = {
  ko: {
    menu: '메뉴',
    download: '앱 받기',
    templates: '템플릿',
    guide: '사용법',
    agents: 'AI 에이전트',
    newProject: '새 프로젝트',
    skip: '본문으로 건너뛰기',
    languages: '언어',
    agentGuide: '에이전트용 안내',
    feedback: '건의하기',
    maker: '만든 곳',
  },
  en: {
    menu: 'Menu',
    download: 'Get the app',
    templates: 'Templates',
    guide: 'Guide',
    agents: 'AI agents',
    newProject: 'New project',
    skip: 'Skip to content',
    languages: 'Language',
    agentGuide: 'Guide for agents',
    feedback: 'Send feedback',
    maker: 'Made by',
  },
  ja: {
    menu: 'メニュー',
    download: 'アプリを入手',
    templates: 'テンプレート',
    guide: '使い方',
    agents: 'AIエージェント',
    newProject: '新規プロジェクト',
    skip: '本文へ移動',
    languages: '言語',
    agentGuide: 'エージェント向けガイド',
    feedback: 'ご意見・ご要望',
    maker: '制作元',
  },
};

export interface SitePage {
  language: string;
  /**
   * Used as a key of `sections`, so a new value needs an entry there. It also selects the metadata
   * in the head and the variant of the footer.
   */
  page: 'home' | 'download';
  /** Runs before the theme is restored. */
  first?: Markup;
  body: Markup;
  /**
   * Placed at the end of the body, after the elements they look up; moved into the head, they
   * would find nothing.
   */
  scripts: readonly Markup[];
}

/**
 * Puts the whole document together and returns it as a string. The caller supplies the main part,
 * which must contain an element with the id `content`, as the skip link jumps there.
 */
export function sitePage({ language, page, first, body, scripts }: SitePage): string {
  const section = sections[page];
  const links = {
    language,
    section,
    /** On the home page itself its sections are a jump, not a visit. */
    home: page === 'home' ? '' : pagePath(language),
  };
  // The scripts for theme and language stand in the head so that they run before the body is read:
  // a visitor who is sent to another language doesn't first see this one. `seoHead` and
  // `languageScript` return plain strings, which is why they are wrapped in `Markup` here.
  return html`<!doctype html>
<html lang="${langTag(language)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
${first}${inlineScript(restoreTheme)}
${new Markup(seoHead(language, page))}
${new Markup(languageScript(language, section))}
${inlineScript(passLaunchedFile, pagePath(language, sections.edit))}
<link rel="icon" href="/image-effects/assets/brand/favicon.png">
<link rel="stylesheet" href="/image-effects/assets/fonts/site.css">
<style>${new Markup(siteStyles)}</style>
</head>
<body>
<a class="skip" href="#content">${entryFor(frameTexts, language).skip}</a>
${header(links)}
${body}
${footer(language, page)}
${scripts}
</body>
</html>
`.text;
}

/**
 * `home` is put before `#templates` and `#agents`. Empty, it leaves a bare `#templates` that jumps
 * within the page; otherwise the link opens the home page of the same language at that place.
 */
function header({ language, section, home }: { language: string; section: Section; home: string }): Markup {
  const texts = entryFor(frameTexts, language);
  const { brandSub, theme } = siteTextFor(language);
  // Either the attribute or `false`. The download tab is the only one that can be current, as the
  // home page has no tab of its own.
  const current = section === sections.download && html` aria-current="page"`;
  return html`<header class="site-header">
  <a class="brand" href="${pagePath(language)}"><i class="logo" aria-hidden="true"></i><b>VIMBREL</b><span>${brandSub}</span></a>
  <nav class="tabs" aria-label="${texts.menu}">
    <a href="${pagePath(language, sections.download)}"${current}>${texts.download}</a>
    <a href="${home}#templates">${texts.templates}</a>
    <a href="${pagePath(language, sections.guide)}">${texts.guide}</a>
    <a href="${home}#agents">${texts.agents}</a>
  </nav>
  <nav class="languages" aria-label="${texts.languages}">${languageLinks(language, section)}</nav>
  <button type="button" id="themeToggle" class="square" aria-label="${theme}" title="${theme}">${icon('moon')}${icon('sun')}</button>
  <a class="button main small" href="${pagePath(language, sections.edit)}?new">${texts.newProject}</a>
</header>`;
}

/**
 * The links for feedback and maker depend on the settings and are left out when their address
 * isn't set.
 */
function footer(language: string, page: 'home' | 'download'): Markup {
  const texts = entryFor(frameTexts, language);
  const { brandSub } = siteTextFor(language);
  // Both pages link to the same address, but the download page names the product where the home
  // page says who made it.
  const maker = page === 'download' ? `VIMBREL ${brandSub}` : texts.maker;
  return html`<footer class="site-footer">
  <p><i class="logo" aria-hidden="true"></i><b>VIMBREL</b> ${brandSub}</p>
  <nav class="links">
    <a href="${pagePath(language, sections.guide)}">${texts.guide}</a>
    ${page === 'home' && html`<a href="/agents.md">${texts.agentGuide}</a>`}
    <a href="/llms.txt">llms.txt</a>
    ${settings.feedback && html`<a href="${settings.feedback}" target="_blank" rel="noopener noreferrer">${texts.feedback}</a>`}
    ${settings.maker && html`<a href="${settings.maker}">${maker}</a>`}
  </nav>
</footer>`;
}
