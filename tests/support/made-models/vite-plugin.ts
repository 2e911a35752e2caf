import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { AI_COMPONENTS } from '#desktop/models/components.ts';
import { aiRuntimeFiles } from '../../../tools/ai-runtime.mjs';
import { madeContent } from './served.ts';

/** Serves what the workers of AI models load, at the application's addresses: its runtime and every made component. */
export function serveInstalledModels(): Plugin {
  const models = new Map<string, Buffer>();
  return {
    name: 'serve-installed-models',
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const path = (request.url ?? '').replace(/\?.*$/, '');
        const shipped = aiRuntimeFiles.find((file) => path === `/ai-runtime/${file.replace(/^.*\//, '')}`);
        if (!shipped && !path.startsWith('/ai/')) return next();
        if (!models.size) {
          for (const component of Object.values(AI_COMPONENTS)) {
            const folder = join('/ai', component.name, component.modelPath);
            for (const [file, data] of madeContent(component)) models.set(join(folder, file), data);
          }
        }
        const body = shipped ? await readFile(shipped) : models.get(path);
        response.setHeader('Content-Type', path.endsWith('js') ? 'text/javascript' : 'application/wasm');
        response.writeHead(body ? 200 : 404, { 'Content-Length': body?.length ?? 0 }).end(body);
      });
    },
  };
}
