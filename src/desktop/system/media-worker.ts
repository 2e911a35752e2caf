/** A thread that hashes and extracts files for the media tasks, one at a time. */
import { parentPort } from 'node:worker_threads';
import type { MediaReply, MediaTask } from './media-tasks.ts';
import { extractEntry, hashFile } from './media-work.ts';
import { errorCode, errorMessage } from './request-error.ts';

const reply = (message: MediaReply) => parentPort?.postMessage(message);

parentPort?.on('message', async ({ op, args }: MediaTask) => {
  try {
    const result =
      op === 'fingerprint'
        ? await hashFile(args.file)
        : await extractEntry(args.file, args.entry, args.target, {
            onProgress: (progress) => reply({ progress }),
          });
    reply({ result });
  } catch (error) {
    reply({ error: { message: errorMessage(error), code: errorCode(error) } });
  }
});
