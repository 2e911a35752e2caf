/** The guide: a page to read, with a plain style of its own. */
import type { LanguageCode } from '#core/language/locales.ts';
import { langTag, languageLinks, pagePath, pageUrl, sections } from '../addresses.ts';
import { languageScript } from '../frame/language-redirect.ts';
import { passLaunchedFile } from '../frame/launched-files.ts';
import { compactStyles } from '../frame/styles.ts';
import type { Card } from '../home/texts.ts';
import { html, inlineScript, Markup } from '../markup.ts';
import { seoHead } from '../metadata/head.ts';
import { settings } from '../settings.ts';
import styles from './guide.css?raw';
import { guideTexts } from './texts.ts';

/**
 * Builds the whole page as one string: the texts of one language go into the html template, and
 * the Markup it yields is unwrapped by .text at the end. The pieces used more than once, or chosen
 * by the settings, are made first.
 */
export function guidePage(language: LanguageCode): string {
  const texts = guideTexts[language];
  // The brand leads to the maker's address if the settings have one, otherwise to the home page in
  // the reader's language.
  const home = settings.maker || pagePath(language);
  // Made once and placed twice, under the lead and after the questions, so both links stay alike.
  const start = html`<p><a class="start" href="${pageUrl(language, sections.edit)}">${texts.open}</a></p>`;
  // Without an address in the settings this holds that falsy value instead of a link. The header
  // and the footer both use it.
  const feedback =
    settings.feedback &&
    html`<a href="${settings.feedback}" target="_blank" rel="noopener noreferrer">${texts.feedback}</a>`;
  // Takes just a title and a text, so the agents' section, which also has a link, is written out
  // by hand below.
  const card = ({ title, text }: Card) => html`<section><h3>${title}</h3><p>${text}</p></section>`;
  // Works by position: the last question must be the one about suggestions, as its answer points
  // to the feedback link. Without that link the last card, index 5 of 6, is copied with the
  // noFeedback answer, and the shared texts stay unchanged.
  const questions = texts.questions.cards.map((question, index, { length }) =>
    index === length - 1 && !settings.feedback ? { ...question, text: texts.noFeedback } : question,
  );
  return html`<!doctype html>
<html lang="${langTag(language)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
${new Markup(seoHead(language, 'guide'))}
${new Markup(languageScript(language, sections.guide))}
${inlineScript(passLaunchedFile, pagePath(language, sections.edit))}
<link rel="icon" href="/image-effects/assets/brand/favicon.png">
<style>${new Markup(compactStyles(styles))}</style>
</head>
<body>
<header>
  <a class="brand" href="${home}"><img src="/image-effects/assets/brand/favicon.png" width="28" height="28" alt="">VIMBREL</a>
  <nav aria-label="${texts.label}">${languageLinks(language, sections.guide)}${feedback}</nav>
</header>
<main>
  <h1>${texts.title}</h1>
  <p class="lead">${texts.text}</p>
  ${start}
  <h2>${texts.steps.title}</h2>
  <div class="steps">${texts.steps.cards.map(card)}</div>
  <h2>${texts.formats.title}</h2>
  <div class="formats">${texts.formats.cards.map(card)}</div>
  <h2>${texts.agents.title}</h2>
  <p>${texts.agents.text}</p>
  <p><a href="/agents.md" type="text/markdown">${texts.agents.link}</a></p>
  <h2>${texts.questions.title}</h2>
  <div class="questions">${questions.map(card)}</div>
  ${start}
</main>
${(settings.maker || settings.feedback) && html`<footer>${settings.maker && html`<a href="${settings.maker}">${texts.maker}</a>`}${feedback}</footer>`}
</body>
</html>
`.text;
}
