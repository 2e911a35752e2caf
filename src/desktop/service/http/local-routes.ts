/** The routes through which the editor reaches the project's media without decoding them itself. */
import type { SoundRequest } from '#core/media/types.ts';
import type { Route, RouteRequest } from './front.ts';
import { jsonBody, send, sendJson, serveFile } from './http.ts';

const path = ({ query }: RouteRequest) => query.get('path') ?? '';
/**
 * `missing` counts only where the parameter is absent: `pitch=` gives 0, and `pitch=x` gives NaN,
 * which goes on to the media service as it is.
 */
const number = ({ query }: RouteRequest, name: string, missing = 0) =>
  query.has(name) ? Number(query.get(name)) : missing;

/** Answers with whatever an operation finds out about the file. */
const facts =
  (ask: (context: RouteRequest) => Promise<unknown>) =>
  async (context: RouteRequest): Promise<void> =>
    sendJson(context.response, 200, await ask(context));

/** Answers with the file that an operation makes. */
const file =
  (make: (context: RouteRequest) => string | Promise<string>) =>
  async (context: RouteRequest): Promise<void> =>
    serveFile(context.request, context.response, await make(context));

/**
 * The status goes out before anybody knows whether the decoder will reach the end, so a later
 * failure can only be told by breaking the connection.
 */
async function streamFrames(context: RouteRequest): Promise<void> {
  const { service, response } = context;
  const controller = new AbortController();
  // `close` also comes after a complete answer; the abort then finds the stream already finished.
  // Its real use is a client that hangs up early.
  response.on('close', () => controller.abort());
  const { stream, stop, isWhole } = await service.media.frames(path(context), {
    start: number(context, 'start'),
    width: number(context, 'width'),
    height: number(context, 'height'),
    ...(context.query.has('fps') && { fps: number(context, 'fps') }),
    signal: controller.signal,
  });
  response.writeHead(200, { 'Content-Type': 'application/octet-stream', 'Cache-Control': 'no-store' });
  // With `end: false` the pipe leaves the response open after the last frame. Otherwise a decoder
  // that stopped early would end the answer normally, before `isWhole` is known.
  stream.on('error', stop).pipe(response, { end: false });
  // Whoever exports the film takes the end of the answer for that of the film, and a broken one for a reason to ask again.
  if (await isWhole) response.end();
  else response.destroy();
}

/**
 * The wanted range comes in the body and the file in the query, which is why this is a POST
 * although it changes nothing in the project.
 */
async function sound(context: RouteRequest): Promise<void> {
  const { service, request, response } = context;
  const range = await jsonBody<Partial<SoundRequest>>(request);
  const samples = await service.media.audio(path(context), range);
  // The request is replaced by a bare one, so a `Range` header or a `v` parameter has no effect:
  // the samples go out whole, with status 200 and `no-store`.
  await serveFile({ headers: {}, url: '' }, response, samples);
}

function cancel({ service, response }: RouteRequest): void {
  service.media.cancel();
  send(response, 204);
}

/**
 * The front tries these from top to bottom and compares whole segments, so `local/frame` never
 * catches `local/frames`. The handlers here don't return false, so the first match settles the
 * request.
 */
export const localRoutes: readonly Route[] = [
  ['POST', 'local/cancel', cancel],
  [
    'GET',
    'local/cache/:key/:name',
    file(({ service, params }) => service.media.cacheFile(params[0]!, params[1]!)),
  ],
  [
    'GET',
    'local/prepare',
    facts((context) =>
      context.service.media.prepare(path(context), { forceProxy: context.query.get('proxy') === '1' }),
    ),
  ],
  ['GET', 'local/scrub', facts((context) => context.service.media.scrub(path(context)))],
  ['GET', 'local/probe', facts((context) => context.service.media.probe(path(context)))],
  [
    'GET',
    'local/identity',
    facts(async (context) => {
      // Picks the two fields by name, so that whatever else the identity holds stays out of the
      // answer.
      const { id, size } = await context.service.media.identity(path(context));
      return { id, size };
    }),
  ],
  [
    'GET',
    'local/frame',
    file((context) =>
      context.service.media.frame(path(context), {
        time: number(context, 'time'),
        width: number(context, 'width'),
        height: number(context, 'height'),
        raw: context.query.get('raw') === '1',
      }),
    ),
  ],
  ['GET', 'local/frames', streamFrames],
  [
    'GET',
    'local/waveform',
    facts((context) => context.service.media.waveform(path(context), number(context, 'buckets', 2000))),
  ],
  [
    'GET',
    'local/pitched',
    file((context) => context.service.media.pitched(path(context), number(context, 'pitch'))),
  ],
  ['POST', 'local/audio', sound],
];
