/**
 * Speaks a browser's debugging protocol over two pipes. No other program can reach them, unlike a port. Each message is
 * JSON and ends with a zero byte.
 */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

export type DevToolsEvent = {
  [Method in keyof Events]: {
    method: Method;
    params: Events[Method] extends [infer Params] ? Params : object;
  };
}[keyof Events];

export interface DevToolsSession {
  /** Rejects with the browser's reason, also when it ends or the page closes before it has answered. */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>;
  on(listener: (event: DevToolsEvent) => void): void;
}

export interface DevTools extends DevToolsSession {
  /** What is sent to one page, and what it tells. */
  session(id: string): DevToolsSession;
}

interface Message {
  id?: number;
  sessionId?: string;
  result?: object;
  error?: { message: string };
  method?: string;
  params?: Record<string, unknown>;
}

interface Waiting {
  readonly sessionId: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, ((event: DevToolsEvent) => void)[]>();
  let lastId = 0;
  let isClosed = false;

  function take(text: string): void {
    const { id, sessionId = '', result, error, method, params = {} } = JSON.parse(text) as Message;
    if (id === undefined) {
      const event = { method, params } as DevToolsEvent;
      for (const listener of listeners.get(sessionId) ?? []) listener(event);
      if (event.method === 'Target.detachedFromTarget') endSession(event.params.sessionId);
      return;
    }
    const asked = waiting.get(id);
    waiting.delete(id);
    if (error) asked?.reject(new Error(error.message));
    else asked?.resolve(result as never);
  }

  /** The browser answers nothing more for a page that has closed. */
  function endSession(ended: string): void {
    listeners.delete(ended);
    for (const [id, { sessionId, reject }] of waiting) {
      if (sessionId !== ended) continue;
      waiting.delete(id);
      reject(new Error('The page has closed'));
    }
  }

  const parts: Buffer[] = [];
  fromBrowser.on('data', (data: Buffer) => {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      parts.push(data.subarray(start, end));
      take(Buffer.concat(parts.splice(0)).toString());
      start = end + 1;
    }
    if (start < data.length) parts.push(data.subarray(start));
  });
  fromBrowser.on('close', () => {
    isClosed = true;
    for (const { reject } of waiting.values()) reject(new Error('The browser has ended'));
    waiting.clear();
  });
  // A browser that ends closes the pipe while something is being written. What waits is told above.
  toBrowser.on('error', () => {});

  const session = (sessionId?: string): DevToolsSession => ({
    send(method, params: object = {}) {
      if (isClosed) return Promise.reject(new Error('The browser has ended'));
      const id = ++lastId;
      toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      return new Promise((resolve, reject) => {
        waiting.set(id, { sessionId, resolve, reject });
      });
    },
    on(listener) {
      const key = sessionId ?? '';
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  });
  return { ...session(), session };
}
