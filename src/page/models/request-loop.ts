/** The worker's end of the protocol: answers each request with progress and one last message. */
import { buffersIn, type ModelAnswer, type ModelErrorCode, type ModelRequest } from './protocol.ts';

/** An error with the code by which the page tells what failed. */
export function failsWith(code: ModelErrorCode, error: unknown): Error {
  return Object.assign(new Error(error instanceof Error ? error.message : String(error)), { code });
}

export function answerRequests<Request extends ModelRequest, Progress extends object>(
  answer: (request: Request, report: (progress: Progress) => void) => Promise<Omit<ModelAnswer, 'done'>>,
): void {
  addEventListener('message', async ({ data }: MessageEvent<{ id: number; request: Request }>) => {
    const { id, request } = data;
    const post = (message: object) => postMessage({ id, ...message }, { transfer: buffersIn(message) });
    try {
      post({ done: true, ...(await answer(request, post)) });
    } catch (error) {
      const { message = String(error), code = 'run' } = error as { message?: string; code?: string };
      post({ error: message, code, request });
    }
  });
}
