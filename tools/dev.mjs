/**
 * `npm run dev`: the editor in a browser, compiled file by file as the page asks for them. A changed style shows without a
 * reload, everything else reloads the page. `--port N` takes another port.
 */
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { createServer } from 'vite';
import { projectRoot } from './build.mjs';
import { serveEngine } from './engine.mjs';
import { joinPage } from './page-markup.mjs';
import { feedback, maker, settingsInSources } from './settings.mjs';

/** Beside that of `npm start`, so that both can run. */
const usualPort = 4824;
const { values: options } = parseArgs({ options: { port: { type: 'string' } } });

/** The page, joined anew for every request, and the pictures that it names by their address on the site. */
function servePage() {
  return /** @type {import('vite').Plugin} */ ({
    name: 'serve-page',
    configureServer(server) {
      server.watcher.on('all', (_, file) => {
        if (file.endsWith('.html')) server.ws.send({ type: 'full-reload' });
      });
      server.middlewares.use(async (request, response, next) => {
        const { pathname } = new URL(request.url ?? '/', 'http://localhost');
        request.url = request.url?.replace(/^\/image-effects\/assets\//, '/src/page/assets/');
        const language = /^\/(?:(en|ja)\/)?edit\/$/.exec(pathname);
        if (!language) return next();
        try {
          const page = await editorPage(server, language[1] ?? 'ko');
          response.setHeader('Content-Type', 'text/html; charset=utf-8');
          response.end(await server.transformIndexHtml(pathname, page));
        } catch (error) {
          next(error);
        }
      });
    },
  });
}

/** @param {import('vite').ViteDevServer} server @param {string} language */
async function editorPage(server, language) {
  const { themeStyles } = await server.ssrLoadModule('/src/page/kit/theme-colors.ts');
  const { renderPage } = await server.ssrLoadModule('/src/site/editor-page.ts');
  const colors = `<style>${themeStyles()}</style>`;
  const page = await joinPage(join(projectRoot, 'src/page/page.html'), {
    build: '',
    colors,
    feedback,
    maker,
  });
  // The scripts bring the styles themselves here.
  const own = page
    .replace('<link rel="stylesheet" href="/style.css">', '')
    .replace('<link rel="modulepreload" href="/exporter.js">', '')
    .replace('src="/editor.js"', 'src="/src/page/main.ts"');
  return renderPage(own, language);
}

const server = await createServer({
  configFile: false,
  root: projectRoot,
  appType: 'custom',
  publicDir: false,
  define: settingsInSources,
  worker: { format: 'es' },
  server: { port: Number(options.port ?? usualPort) },
  optimizeDeps: { entries: ['src/page/main.ts'] },
  plugins: [serveEngine(), servePage()],
});
await server.listen();
console.log(`The editor is at ${server.resolvedUrls?.local[0]}edit/`);
