import { expect, test } from 'vitest';
import { languageLinks, languages, pageUrl } from './addresses.ts';
import { renderPage } from './editor-page.ts';
import { seoHead } from './metadata/head.ts';
import { sitemap } from './metadata/sitemap.ts';
import { serviceWorker } from './offline/service-worker.ts';
import { siteFiles } from './site-files.ts';

/**
 * Holds just what `renderPage` has to change: the language and class of the root, the title, the
 * home and guide links and the two language links.
 */
const editor = `<!doctype html><html lang="ko" class="x"><head><title>편집기</title></head><body>
<a class="brand" href="/" title="영상편집기 홈">VIMBREL</a>
<a href="/edit/" data-language="ko">한국어</a><a href="/en/edit/" data-language="en">English</a>
<a class="guide-link" href="/guide/">영상 편집 사용법</a></body></html>`;
const files = siteFiles(editor, 'v-0123456789abcdef');

test('the editor has its language, its own head and links that stay in the language', () => {
  const page = renderPage(editor, 'en');
  // The class of the root element has to go too, since the pattern allows nothing after `lang`.
  expect(page).toMatch(/^<!doctype html><html lang="en"><head><!--seo:start-->/);
  expect(page).toContain('<title>Editor - VIMBREL Video Editor</title>');
  expect(page).toContain('<link rel="manifest" href="/en/manifest.webmanifest">');
  expect(page).toContain('class="brand" href="/en/" title="Video editor home"');
  expect(page).toContain('class="guide-link" href="/en/guide/"');
  expect(page).toContain('data-language="ko">한국어</a>');
  // Compares the full list, so a second marked link would fail as well as a missing one.
  expect(page.match(/<a[^>]*aria-current="page"[^>]*>/g)).toEqual([
    '<a href="/en/edit/" data-language="en" aria-current="page">',
  ]);
  // Its own head is replaced as a whole when it is written again.
  expect(renderPage(renderPage(editor, 'ko'), 'ja').match(/<title>/g)).toHaveLength(1);
});

test.each(['/en/', '/ja/'])('the links of %s stay in its language', (path) => {
  // Addresses without a language in them, which a page in any language may link to: places on the
  // same page and the documents for agents.
  const shared = /^(?:#|\/agents\.md|\/llms\.txt|\/agent\/)/;
  for (const section of ['', 'download/']) {
    const page = files.get(`${path}${section}index.html`)!;
    // The language links are cut out first, because they lead to other languages on purpose.
    const body = page.slice(page.indexOf('<body>')).replaceAll(/<a [^>]*data-language.*?<\/a>/g, '');
    const links = [...body.matchAll(/<a [^>]*href="([^"]*)"/g)].map(([, address]) => address!);
    // Without this, a page whose links the pattern no longer finds would pass with an empty list.
    expect(links.length).toBeGreaterThan(5);
    expect(links.filter((address) => !address.startsWith(path) && !shared.test(address))).toEqual([]);
  }
});

test('pages in all languages have the same elements', () => {
  // Reduces a body to its opening tags and ids in their order, so texts and other attributes may
  // differ between languages but the structure may not.
  const shape = (page: string) =>
    [...page.slice(page.indexOf('<body>')).matchAll(/<([a-z0-9]+)|\sid="([^"]*)"/g)].map(([part]) => part);
  for (const section of ['', 'download/', 'guide/']) {
    const [korean, ...others] = languages.map((code) =>
      shape(files.get(`${code === 'ko' ? '/' : `/${code}/`}${section}index.html`)!),
    );
    for (const other of others) expect(other).toEqual(korean);
  }
});

test('search engines find each page in each language, and not the editor', () => {
  const map = sitemap();
  // Three languages with three pages each make 9 addresses. Each lists the three languages and
  // `x-default`, so there are 9 × 4 = 36 links.
  expect(map.match(/<loc>/g)).toHaveLength(9);
  expect(map.match(/<xhtml:link /g)).toHaveLength(36);
  expect(map).not.toContain('edit/');
  expect(map).toContain('hreflang="x-default" href="/guide/"');
  const head = seoHead('en', 'download');
  expect(head).toContain(`<link rel="canonical" href="${pageUrl('en', 'download/')}">`);
  expect(head).toContain('content="ko_KR"');
  // The dot doesn't match a line break, so the data has to stand on one line.
  const [, data = ''] = /ld\+json">(.*)<\/script>/.exec(head)!;
  expect(JSON.parse(data)).toMatchObject({
    '@type': 'WebPage',
    about: { operatingSystem: 'macOS, Windows' },
  });
  // A section that isn't known gets the head of the home page.
  expect(seoHead('ko', 'nowhere')).toBe(seoHead('ko'));
});

test('each language keeps its name, and the page marks its own', () => {
  expect(String(languageLinks('ja', 'guide/'))).toBe(
    '<a href="/guide/" data-language="ko" lang="ko" hreflang="ko">한국어</a>' +
      '<a href="/en/guide/" data-language="en" lang="en" hreflang="en">English</a>' +
      '<a href="/ja/guide/" data-language="ja" lang="ja" hreflang="ja" aria-current="page">日本語</a>',
  );
});

test('a service worker belongs to one build', () => {
  expect(serviceWorker('v-00ff')).toContain('const VERSION = "v-00ff"');
  // Each value breaks the form in its own way: no `v-`, capital letters, letters that aren't
  // hexadecimal, and nothing at all.
  for (const version of ['00ff', 'v-00FF', 'v-xyz', '']) {
    expect(() => serviceWorker(version)).toThrow('serviceWorker needs the runtime version');
  }
});
