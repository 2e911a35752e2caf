/** Films as recorders write them, made by the FFmpeg program. */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Plugin } from 'vite';
import { RECORDED, type RecordedFilm, recording } from '#core/media/testing/recorded-card.ts';

/**
 * A film with an angle takes two runs: the first encodes the pictures as they lie, the second
 * copies those streams and only adds the rotation tag. The file in between stays beside `path`, so
 * the caller's folder has to be one it clears.
 */
export async function recordFilm(film: RecordedFilm, path: string): Promise<void> {
  const run = (...args: string[]) => promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args]);
  if (!film.angle) return void (await run(...recording(film), path));
  const lying = `${path}.lying.mp4`;
  await run(...recording(film), lying);
  await run('-i', lying, '-c', 'copy', '-metadata:s:v', `rotate=${film.angle}`, path);
}

/** Serves them to tests in a browser, below `/recorded/`. */
export function serveRecordedFilms(): Plugin {
  return {
    name: 'serve-recorded-films',
    configureServer(server) {
      server.middlewares.use('/recorded', async (request, response) => {
        // The server takes `/recorded` off the address before this runs, so what is compared is
        // just "/" and the film's name.
        const [, film] = RECORDED.find(([, { name }]) => `/${name}` === request.url) ?? [];
        if (!film) return void response.writeHead(404).end();
        // Each request records anew in a folder of its own, so requests at the same time don't
        // overwrite each other's files.
        const folder = await mkdtemp(join(tmpdir(), 'recorded-'));
        try {
          const path = join(folder, film.name);
          await recordFilm(film, path);
          response.end(await readFile(path));
        } catch (error) {
          response.writeHead(500).end(String(error));
        } finally {
          await rm(folder, { recursive: true });
        }
      });
    },
  };
}
