/** The home page: what the editor is, templates to begin with, and how an AI can help. */
import type { LanguageCode } from '#core/language/locales.ts';
import { templateProject } from '#core/templates/templates.ts';
import { pagePath, sections } from '../addresses.ts';
import { icon } from '../frame/icon.ts';
import { revealOnScroll } from '../frame/reveal.ts';
import { sitePage } from '../frame/site-page.ts';
import { switchThemeOnClick } from '../frame/theme.ts';
import { html, inlineScript, type Markup } from '../markup.ts';
import {
  copyPrompt,
  filterTemplates,
  forwardProjects,
  offerResume,
  playHero,
  playPreviews,
} from './scripts.ts';
import { PREVIEWS, templateAddress, templateCard, templateFilter, templateKeys } from './template-cards.ts';
import { type HomeTexts, homeTexts } from './texts.ts';

/**
 * Paired with the feature cards by position: card 0 gets 'rows-expanded', card 3 gets 'shape'.
 * Moving a card in the texts means moving its icon here, in step for all languages, and there must
 * be at least as many icons as cards.
 */
const featureIcons = ['rows-expanded', 'curve', 'fx-light', 'shape', 'text', 'group', 'audio', 'export'];

/**
 * Joins the sections with the scripts that work on them. The two meet through ids and classes
 * alone, such as heroVideo, copyPrompt, resume and .template. A script that doesn't find its
 * element gives up silently, so a renamed id shows no error.
 */
export function homePage(language: LanguageCode): string {
  const texts = homeTexts[language];
  const editor = pagePath(language, sections.edit);
  // forwardProjects touches no element of the page and can run before the body exists. The others
  // look up their elements as soon as they run, so they need the body first. copyPrompt and
  // offerResume get the same says object and read different words from it.
  return sitePage({
    language,
    page: 'home',
    first: inlineScript(forwardProjects, editor),
    body: html`<main id="content" class="page">
${hero(language, texts)}
${desktopBox(language, texts)}
${templateGallery(language, texts)}
${features(texts)}
${agents(language, texts)}
<section class="panel note">${icon('lock')}<div><h2>${texts.note.title}</h2><p>${texts.note.text}</p></div></section>
</main>`,
    scripts: [
      inlineScript(copyPrompt, texts.says),
      inlineScript(switchThemeOnClick),
      inlineScript(playHero),
      inlineScript(playPreviews),
      inlineScript(filterTemplates),
      inlineScript(revealOnScroll, { group: '.page', items: '.panel:not(.hero)', above: '8%' }),
      inlineScript(offerResume, texts.says),
    ],
  });
}

function hero(language: LanguageCode, texts: HomeTexts): Markup {
  // The three links add ?new, ?open and ?resume to this address. offerResume later replaces the
  // last one's query with the key of the newest work.
  const editor = pagePath(language, sections.edit);
  // The video's label and the caption's link follow the first template, while hero.mp4 and
  // hero.jpg are fixed names. Putting another template first therefore calls for new hero files.
  const first = templateKeys[0]!;
  const [opening, rest] = texts.hero.title;
  // Screenshots are named for Korean and English only. Japanese gets the English ones, for example
  // editor-en-light.jpg.
  const pictures = `${PREVIEWS}editor-${language === 'ko' ? 'ko' : 'en'}`;
  // Both themes go into the page, marked by class, because the theme is known only in the browser
  // and can change there at a click.
  const screenshot = (theme: 'light' | 'dark') =>
    html`<img class="when-${theme}" src="${pictures}-${theme}.jpg" width="1440" height="1000" alt="${texts.screenshot}" loading="lazy">`;
  // The resume strip starts hidden, and offerResume reveals it once it finds work worth going on
  // with. It takes the first link inside the strip, so no other link may come before that one.
  return html`<section class="panel hero">
  <h1>${opening} <span>${rest}</span></h1>
  <p class="lead">${texts.hero.text}</p>
  <ul class="badges">${texts.hero.badges.map((badge) => html`<li>${icon('check')}${badge}</li>`)}</ul>
  <p class="actions">
    <a class="button main" href="${editor}?new">${texts.newProject}</a>
    <a class="button line" href="${editor}?open" title="${texts.openTip}">${texts.openProject}</a>
    <a class="button" href="#templates">${texts.browse}</a>
  </p>
  <div id="resume" class="resume" hidden>
    <div><h2>${texts.resume}</h2><p id="resumeInfo"></p></div>
    <a class="button main small" href="${editor}?resume">${texts.resume}</a>
  </div>
  <figure>
    <div class="screen">
      ${screenshot('light')}${screenshot('dark')}
      <video id="heroVideo" autoplay muted loop playsinline width="960" height="540" poster="${PREVIEWS}hero.jpg" src="${PREVIEWS}hero.mp4" aria-label="${templateProject(first, language).name}"></video>
      <i id="heroPlayhead" aria-hidden="true"></i>
    </div>
    <figcaption>${texts.caption} <a href="${templateAddress(first, language)}">${texts.openScene}</a></figcaption>
  </figure>
</section>`;
}

function desktopBox(language: LanguageCode, { desktop }: HomeTexts): Markup {
  return html`<section id="desktop" class="panel desktop-box">
  <div><h2 id="download">${desktop.title}</h2><p>${desktop.text}</p></div>
  <a class="button line" href="${pagePath(language, sections.download)}">${desktop.button}</a>
</section>`;
}

/**
 * The cards come in the order of templateKeys, and filterTemplates hides them in place. The hover
 * hint stands between two texts without spaces in the markup, so the texts must bring their own.
 */
function templateGallery(language: LanguageCode, { templates }: HomeTexts): Markup {
  return html`<section class="panel">
  <h2 id="templates">${templates.title}</h2>
  <p class="lead">${templates.text}<span class="for-mouse">${templates.hover}</span>${templates.opening}</p>
  ${templateFilter(language, templates)}
  <ul class="gallery">
${templateKeys.map((key) => templateCard(key, language, templates))}
  </ul>
</section>`;
}

/**
 * Takes the card's index from map to find its icon in featureIcons.
 */
function features({ features: { title, text, cards } }: HomeTexts): Markup {
  return html`<section class="panel">
  <h2 id="features">${title}</h2>
  <p class="lead">${text}</p>
  <ul class="cards">${cards.map(
    (card, index) => html`<li>${icon(featureIcons[index]!)}<h3>${card.title}</h3><p>${card.text}</p></li>`,
  )}</ul>
</section>`;
}

/**
 * The button does nothing without the copyPrompt script, which fetches the same /agent/prompt.txt
 * that the link beside it opens. The script reports success or failure in copyStatus.
 */
function agents(language: LanguageCode, { agents: texts }: HomeTexts): Markup {
  const { chat, app } = texts;
  return html`<section class="panel">
  <h2 id="agents">${texts.title}</h2>
  <p class="lead">${texts.text}</p>
  <div class="boxes">
    <div class="box">
      <h3>${chat.title}</h3>
      <p>${chat.text}</p>
      <p class="actions">
        <button type="button" id="copyPrompt" class="button main">${icon('duplicate')}${texts.copy}</button>
        <a class="button" href="/agent/prompt.txt">${texts.view}</a>
        <span id="copyStatus" role="status"></span>
      </p>
    </div>
    <div class="box" id="agent-app">
      <h3>${app.title}</h3>
      <p>${app.text}</p>
      <p class="actions"><a class="button line" href="${pagePath(language, sections.download)}">${app.button}</a></p>
    </div>
  </div>
  <ol class="steps">${texts.steps.map((step) => html`<li><h3>${step.title}</h3><p>${step.text}</p></li>`)}</ol>
</section>`;
}
