/** What a static host is told about the site: the files `_headers` and `_redirects` at its root. */
import { languages, pagePath, sections } from '../addresses.ts';
import { manifestPath } from './manifest.ts';

const type = (value: string) => `Content-Type: ${value}; charset=utf-8`;
const forEveryone = 'Access-Control-Allow-Origin: *';

/** A request gets the headers of every pattern that it matches. */
const headers: readonly (readonly [pattern: string, ...lines: string[]])[] = [
  [
    '/*',
    // Pages and pictures keep their addresses, so a browser has to ask whether they changed.
    'Cache-Control: no-cache',
    'X-Content-Type-Options: nosniff',
    'Referrer-Policy: strict-origin-when-cross-origin',
  ],
  ['/llms.txt', type('text/plain'), forEveryone],
  ['/agents.md', type('text/markdown'), forEveryone],
  ['/project.schema.json', type('application/schema+json'), forEveryone],
  ['/examples/*', type('application/json'), forEveryone],
  ['/agent/*', forEveryone],
  ['/agent/SKILL.md', type('text/markdown')],
  ['/agent/prompt.txt', type('text/plain')],
  ...languages.map((language) => [manifestPath(language), type('application/manifest+json')] as const),
  ['/sw.js', type('text/javascript')],
];

export const headerRules = `${headers.map(([pattern, ...lines]) => [pattern, ...lines.map((line) => `  ${line}`)].join('\n')).join('\n\n')}\n`;

/**
 * Korean lives at the root, but who knows "/en/" may try "/ko/". Each page by its name: a pattern for all of them would
 * send "/ko//example.org" to that host.
 */
export const redirectRules = Object.values(sections)
  .map((section) => `/ko/${section} ${pagePath('ko', section)} 301\n`)
  .join('');
