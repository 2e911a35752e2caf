/*
 * Puts the markup of the dialog into a loose element, lets linkToWebsite rewrite its links for a
 * website or for none, and checks which stay visible, where they lead and what they say.
 */
import { expect, test } from 'vitest';
import markup from './about.dialog.html?raw';
import { linkToWebsite } from './about-dialog.ts';

test.each([
  {
    site: 'https://example.org',
    guide: 'https://example.org/guide/',
    agents: 'https://example.org/agents.md',
  },
  { site: '', guide: null, agents: null },
])('help of the website "$site" never takes the place of the editor', ({ site, guide, agents }) => {
  const page = document.createElement('div');
  page.innerHTML = markup;
  linkToWebsite(page, site);
  const links = Array.from(page.querySelectorAll('a')).filter((link) => !link.hidden);
  const find = (end: string) => links.find(({ href }) => href.endsWith(end)) ?? null;
  expect(find('/guide/')?.href ?? null).toBe(guide);
  expect(find('/agents.md')?.textContent ?? null).toBe(agents);
  expect(links.every(({ target }) => target === '_blank')).toBe(true);
  // With an empty site the link has become plain text, so the sentence still reads "안내:
  // /agents.md." without an address in front.
  expect(page.textContent).toContain(`안내: ${site}/agents.md.`);
});
