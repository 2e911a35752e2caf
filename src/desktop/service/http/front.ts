/** What every request to a project service passes: its origin, the secret in its path, and the list of routes. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { safeEqual } from '../../system/digest.ts';
import { errorMessage, isMissing, type RequestError } from '../../system/request-error.ts';
import type { Service } from '../service.ts';
import { send } from './http.ts';

export interface RouteRequest {
  service: Service;
  request: IncomingMessage;
  response: ServerResponse;
  query: URLSearchParams;
  /** The route's parts as they were sent. */
  segments: string[];
  /** What stands for `:name` in the pattern, decoded; for `*`, everything from there on as one path. */
  params: string[];
  /** The request comes from this project's own editor window. */
  isEditor: boolean;
}

/** A handler that answers false leaves the request to the routes behind it. */
export type Handler = (context: RouteRequest) => unknown;
export type Route = readonly [method: string, pattern: string, handler: Handler];

export interface FrontOptions {
  service: Service;
  routes: readonly Route[];
  /** The browser origins that may call. */
  origins: readonly string[];
  /** The secret part of every address. */
  token: string;
  editorAuthorization: string;
}

const EXPOSED =
  'ETag, Content-Range, Accept-Ranges, Content-Length, X-Vimbrel-Merged, X-Vimbrel-Wait-Revision, X-Vimbrel-Dimensions';
const PREFLIGHT = {
  'Access-Control-Allow-Methods': 'GET, PUT, POST, DELETE, OPTIONS',
  'Access-Control-Allow-Headers':
    'Content-Type, If-Match, If-None-Match, X-Vimbrel-Project, X-Vimbrel-Comparison, X-Vimbrel-Editor, X-Vimbrel-Dimensions, Range',
  'Access-Control-Allow-Private-Network': 'true',
  'Access-Control-Max-Age': '600',
};

function matches(pattern: string, segments: readonly string[]): boolean {
  const parts = pattern.split('/');
  const open = parts.at(-1) === '*';
  if (open ? segments.length < parts.length : segments.length !== parts.length) return false;
  return parts.every((part, index) => part === '*' || part.startsWith(':') || part === segments[index]);
}

function parametersOf(pattern: string, segments: readonly string[]): string[] {
  return pattern.split('/').flatMap((part, index) => {
    if (part === '*') return [segments.slice(index).map(decodeURIComponent).join('/')];
    return part.startsWith(':') ? [decodeURIComponent(segments[index]!)] : [];
  });
}

export function createFront({ service, routes, origins, token, editorAuthorization }: FrontOptions) {
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { origin } = request.headers;
    // Players ask without one. What the browser keeps of their answers isn't for the page's own requests.
    response.setHeader('Vary', 'Origin');
    if (origin !== undefined) {
      if (!origins.includes(origin)) return send(response, 403, 'Origin not allowed');
      response.setHeader('Access-Control-Allow-Origin', origin);
      response.setHeader('Access-Control-Expose-Headers', EXPOSED);
    }
    // Taken apart by hand: a URL parser would resolve ".." before anybody could refuse it.
    const [path = '', search] = (request.url ?? '').split('?', 2);
    const [, given = '', ...segments] = path.split('/');
    if (!safeEqual(given, token)) return send(response, 404, 'Not found');
    if (request.method === 'OPTIONS') {
      response.writeHead(204, PREFLIGHT).end();
      return;
    }
    const proof = request.headers['x-vimbrel-editor'];
    const isEditor = typeof proof === 'string' && safeEqual(proof, editorAuthorization);
    const query = new URLSearchParams(search);
    for (const [method, pattern, handler] of routes) {
      if ((method !== '*' && method !== request.method) || !matches(pattern, segments)) continue;
      const params = parametersOf(pattern, segments);
      const context = { service, request, response, query, segments, params, isEditor };
      if ((await handler(context)) !== false) return;
    }
    send(response, 404, 'Not found');
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    try {
      await answer(request, response);
    } catch (error) {
      const status = (error as RequestError).status ?? (isMissing(error) ? 404 : 500);
      send(response, status, errorMessage(error));
    }
  };
}
