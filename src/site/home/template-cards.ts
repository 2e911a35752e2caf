/** The gallery of templates: each card plays a preview and opens its project in the editor. */
import type { LanguageCode } from '#core/language/locales.ts';
import { type Template, type TemplateKey, templateProject, templates } from '#core/templates/templates.ts';
import { pagePath, sections } from '../addresses.ts';
import { html, type Markup } from '../markup.ts';
import { tagNames, templateTexts } from './template-texts.ts';
import type { HomeTexts } from './texts.ts';

/**
 * Ends with a slash, as file names are appended directly. A template needs two files here, named
 * by its key: first-light.jpg and first-light.mp4.
 */
export const PREVIEWS = '/image-effects/assets/previews/';
/**
 * The order of the entries in templateTexts becomes the order of the gallery, and its first key
 * also supplies the hero's template.
 */
export const templateKeys = Object.keys(templateTexts) as TemplateKey[];

/** The editor's address with the whole project in it, so that opening needs no file. */
export function templateAddress(key: TemplateKey, language: LanguageCode): string {
  // Encoded because JSON is full of quotes and braces, and its texts may hold a # or %. After the
  // # the project stays in the browser and isn't sent with the request.
  const project = JSON.stringify(templateProject(key, language));
  return `${pagePath(language, sections.edit)}#json=${encodeURIComponent(project)}`;
}

export function templateFilter(language: LanguageCode, { kinds, all }: HomeTexts['templates']): Markup {
  // The empty tag stands for all templates, so its button alone starts out pressed.
  // filterTemplates treats it the same way.
  const chip = (tag: string, name: string) =>
    html`<li><button type="button" data-filter="${tag}" aria-pressed="${String(!tag)}">${name}</button></li>`;
  return html`<ul class="chips" aria-label="${kinds}">${chip('', all)}${Object.entries(
    tagNames[language],
  ).map(([tag, name]) => chip(tag, name))}</ul>`;
}

export function templateCard(
  key: TemplateKey,
  language: LanguageCode,
  { open, vertical }: HomeTexts['templates'],
): Markup {
  // Renamed, since vertical is already the label's text here.
  const { tags, vertical: isVertical }: Template = templates[key];
  const title = templateProject(key, language).name;
  const address = templateAddress(key, language);
  const [width, height] = isVertical ? [360, 640] : [640, 360];
  const poster = `${PREVIEWS}${key}.jpg`;
  // Tags are joined by spaces and split again by filterTemplates, so no tag may contain one. The
  // preview link is kept from the keyboard and screen readers because the button below leads to
  // the same address.
  return html`<li class="template${isVertical && ' is-vertical'}" data-tags="${tags.join(' ')}">
  <a class="preview" href="${address}" aria-hidden="true" tabindex="-1" style="--poster:url(${poster})"><video muted loop playsinline preload="none" width="${width}" height="${height}" poster="${poster}" src="${PREVIEWS}${key}.mp4"></video>${isVertical && html`<span class="ratio">${vertical}</span>`}</a>
  <p class="tags">${tags.map((tag) => html`<span>${tagNames[language][tag]}</span>`)}</p>
  <h3>${title}</h3>
  <p>${templateTexts[key][language]}</p>
  <a class="button small" href="${address}" aria-label="${title} — ${open}">${open}</a>
</li>`;
}
