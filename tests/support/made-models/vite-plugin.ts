import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Plugin } from 'vite';
import { AI_COMPONENTS } from '#desktop/models/components.ts';
import { aiRuntimeFiles } from '../../../tools/ai-runtime.mjs';
import { madeContent } from './served.ts';

/**
 * Serves what the workers of AI models load, at the application's addresses: the shipped runtime, and installed files by
 * their path below the folder of all components.
 */
export function serveModels(find: (path: string) => Promise<Buffer | undefined>): Plugin {
  return {
    name: 'serve-models',
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const [path = ''] = (request.url ?? '').split('?');
        const [, place, name = ''] = /^\/(ai|ai-runtime)\/(.*)$/.exec(path) ?? [];
        if (!place) return next();
        const shipped = place === 'ai-runtime' && aiRuntimeFiles.find((file) => basename(file) === name);
        const body = await (shipped ? readFile(shipped) : find(name));
        response.setHeader('Content-Type', path.endsWith('js') ? 'text/javascript' : 'application/wasm');
        response.writeHead(body ? 200 : 404, { 'Content-Length': body?.length ?? 0 }).end(body);
      });
    },
  };
}

/** The made models, as if every component were installed. */
export function serveMadeInstalls(): Plugin {
  const files = new Map<string, Buffer>();
  return serveModels(async (path) => {
    if (!files.size) {
      for (const component of Object.values(AI_COMPONENTS)) {
        const folder = join(component.name, component.modelPath);
        for (const [file, data] of madeContent(component)) files.set(join(folder, file), data);
      }
    }
    return files.get(path);
  });
}
