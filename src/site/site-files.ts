/** Every text file of the site besides the editor's own build, by its path. */
import { agentDocuments } from '#core/agent/documents/documents.ts';
import { languages, pagePath, sections } from './addresses.ts';
import { downloadPage } from './download/download-page.ts';
import { renderPage } from './editor-page.ts';
import { guidePage } from './guide/guide-page.ts';
import { homePage } from './home/home-page.ts';
import { robots, sitemap } from './metadata/sitemap.ts';
import notFound from './not-found.html?raw';
import { headerRules, redirectRules } from './offline/host-rules.ts';
import { manifestPath, webManifest } from './offline/manifest.ts';
import { serviceWorker } from './offline/service-worker.ts';

/** `editor` is the Korean editor page, `version` the folder of its build. */
export function siteFiles(editor: string, version: string): Map<string, string> {
  // A path set twice keeps its last content, so an agent document at the path of one of these
  // entries would take its place. `version` has to be one that `serviceWorker` accepts, or no map
  // is made at all.
  const files = new Map<string, string>([
    ['/404.html', notFound],
    ['/sitemap.xml', sitemap()],
    ['/robots.txt', robots],
    ['/sw.js', serviceWorker(version)],
    ['/_headers', headerRules],
    ['/_redirects', redirectRules],
    ['/image-effects/index.html', renderPage(editor, 'ko')],
  ]);
  // The documents name their paths without a slash in front, while each key of the map begins with
  // one.
  for (const { path, content } of agentDocuments()) files.set(`/${path}`, content);
  for (const language of languages) {
    // `pagePath` has to end with a slash, since the file name follows it directly: `en` with the
    // download section gives `/en/download/index.html`.
    const page = (section: string) => `${pagePath(language, section)}index.html`;
    files.set(page(sections.home), homePage(language));
    files.set(page(sections.download), downloadPage(language));
    files.set(page(sections.guide), guidePage(language));
    // Each language starts from the same Korean page, which `renderPage` rewrites.
    files.set(page(sections.edit), renderPage(editor, language));
    files.set(manifestPath(language), `${JSON.stringify(webManifest(language), null, 1)}\n`);
  }
  return files;
}
