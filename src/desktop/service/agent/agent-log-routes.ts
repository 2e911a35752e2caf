/** The routes through which the editor shows and fills the log of what agents did. */
import type { RouteRequest } from '../http/front.ts';
import { jsonBody, sendJson, serveFile } from '../http/http.ts';

/**
 * The name goes back to the editor, which can put it into the `image` field of a later entry.
 */
export async function saveLogImage({ service, request, response }: RouteRequest): Promise<void> {
  const name = await service.agentLog.saveImage(request, request.headers['content-type']);
  sendJson(response, 200, { name });
}

/**
 * `imageFile` refuses a malformed name before any path is made from it.
 */
export async function readLogImage({ service, request, response, params }: RouteRequest): Promise<void> {
  await serveFile(request, response, service.agentLog.imageFile(params[0]!));
}

/**
 * A missing or non-numeric value becomes NaN or 0 and so takes the default; `count=0` therefore
 * means 30.
 */
export async function readLog({ service, response, query }: RouteRequest): Promise<void> {
  const offset = Number(query.get('offset')) || 0;
  const count = Number(query.get('count')) || 30;
  sendJson(response, 200, await service.agentLog.list({ offset, count }));
}

/**
 * Answers with the entry as stored, which may differ from the one sent.
 */
export async function addLogEntry({ service, request, response }: RouteRequest): Promise<void> {
  const entry = await jsonBody<Record<string, unknown>>(request);
  sendJson(response, 200, await service.agentLog.add(entry));
}
