/** The download page: what the desktop application adds, and how to get it. */
import type { LanguageCode } from '#core/language/locales.ts';
import { pagePath, sections } from '../addresses.ts';
import { icon } from '../frame/icon.ts';
import { revealOnScroll } from '../frame/reveal.ts';
import { sitePage } from '../frame/site-page.ts';
import { switchThemeOnClick } from '../frame/theme.ts';
import type { Card } from '../home/texts.ts';
import { html, inlineScript, type Markup } from '../markup.ts';
import { settings } from '../settings.ts';
import { offerInstaller } from './scripts.ts';
import { type DownloadTexts, downloadTexts } from './texts.ts';

/**
 * Matched by position with `texts.screens.cards`, so the order here is the order of the cards in
 * each language. Index 0 gives `ai-search`: the id `feature-ai-search` and the picture
 * `ai-search.jpg`.
 */
const screens = ['ai-search', 'build-scene', 'review-frame', 'direct-look', 'subtitles'];
/**
 * Matched by position with `texts.changes.cards`; the fourth card gets `sparkle`. A card beyond
 * these four would hand `icon` an undefined name, and `icon` throws when it finds no symbol.
 */
const changeIcons = ['video', 'save', 'folder', 'sparkle'];

export function downloadPage(language: LanguageCode): string {
  const texts = downloadTexts[language];
  // The same setting picks the box in the hero, so the two must switch together: installers go
  // with `install`, commands with `start`. Both have a title and cards, so one template serves
  // either.
  const first = settings.downloads ? texts.install : texts.start;
  // `downloadMobile` lies beside `downloadRow`, not inside it, because `offerInstaller` hides the
  // row and shows the notice on a phone.
  return sitePage({
    language,
    page: 'download',
    body: html`<main id="content" class="page">
<section class="panel hero with-box">
  <div>
    <h1>${texts.hero.title}</h1>
    <p class="lead">${texts.hero.text}</p>
    <ul class="badges">${texts.hero.badges.map((badge) => html`<li>${icon('check')}${badge}</li>`)}</ul>
  </div>
  <div id="download" class="box">${settings.downloads ? installers(texts) : commands(texts)}
    <p id="downloadMobile" class="notice" hidden>${texts.phone}</p>
  </div>
</section>
<section id="screens" class="panel" aria-labelledby="screensTitle">
  <h2 id="screensTitle">${texts.screens.title}</h2>
  <p class="lead">${texts.screens.text}</p>
  <ul class="feature-gallery">${texts.screens.cards.map((card, index) => screen(card, index))}</ul>
</section>
<section class="panel">
  <h2 id="changes">${texts.changes.title}</h2>
  <ul class="cards">${texts.changes.cards.map(
    (card, index) => html`<li>${icon(changeIcons[index]!)}<h3>${card.title}</h3><p>${card.text}</p></li>`,
  )}</ul>
</section>
<section class="panel">
  <h2 id="agents">${texts.agents.title}</h2>
  <p class="lead">${texts.agents.text}</p>
  <ol class="steps">${texts.agents.steps.map((step) => html`<li><b>${step.title}</b><p>${step.text}</p></li>`)}</ol>
</section>
<section class="panel">
  <h2 id="install">${first.title}</h2>
  <div class="boxes">${first.cards.map((card) => html`<div class="box"><h3>${card.title}</h3><p>${card.text}</p></div>`)}</div>
</section>
<section class="panel note">
  <div><h2>${texts.note.title}</h2><p>${texts.note.text}</p></div>
  <a class="button main" href="${pagePath(language, sections.edit)}?new">${texts.note.button}</a>
</section>
</main>`,
    scripts: [
      inlineScript(offerInstaller),
      inlineScript(switchThemeOnClick),
      inlineScript(revealOnScroll, { group: '.feature-gallery', items: '.feature-card', above: '12%' }),
    ],
  });
}

function installers({ installers: texts }: DownloadTexts): Markup {
  // The setting is joined without a slash, so its value has to end in one.
  const folder = `${settings.downloads}desktop/`;
  // `offerInstaller` finds the links by `data-os` and looks the same keys up in `latest.json`,
  // except that `win` becomes `win-x64` there. The address under `latest/` stays in use when that
  // file can't be read.
  const link = (os: string, file: string, name: string) =>
    html`<a class="button" data-os="${os}" href="${folder}latest/${file}">${name}</a>`;
  // The script cuts `latest.json` off `data-latest` to get the folder that new addresses must
  // start with, so the file's name has to stay the same in both places.
  return html`
    <h2>${texts.title}</h2>
    <p>${texts.text}</p>
    <p id="downloadRow" class="downloads" data-latest="${folder}latest.json">${[
      link('win', 'VIMBREL-win-x64.exe', texts.windows),
      link('mac-arm64', 'VIMBREL-mac-arm64.dmg', texts.mac),
      link('mac-x64', 'VIMBREL-mac-x64.dmg', texts.intelMac),
    ]}</p>
    <p id="downloadVersion" class="hint" data-template="${texts.newest}">${texts.version}</p>`;
}

/** Without a download network the application starts from its source. */
function commands({ commands: texts }: DownloadTexts): Markup {
  // Keeps the id `downloadRow` so that a phone hides the commands too. Without `data-latest` the
  // script stops after that check and fetches nothing.
  return html`
    <h2>${texts.title}</h2>
    <div id="downloadRow">
      <p>${texts.text}</p>
      <pre class="commands"><code>npm ci
npm start</code></pre>
    </div>`;
}

/**
 * The id comes from the picture's name, not from the title, so it is the same in each language.
 * The number has a fixed leading zero and suits up to nine cards: index 4 gives 05.
 */
function screen(card: Card, index: number): Markup {
  const name = screens[index]!;
  return html`<li class="feature-card" id="feature-${name}">
  <img src="/image-effects/assets/features/${name}.jpg" width="1920" height="1080" alt="" loading="lazy">
  <span class="number">0${index + 1}</span>
  <h3>${card.title}</h3>
  <p>${card.text}</p>
</li>`;
}
