/**
 * Requests to the application and to project services. The built-in fetch gives up on an answer after five minutes, and
 * an export takes longer.
 */
import { type ClientRequest, type IncomingMessage, type RequestOptions, request } from 'node:http';
import { dirname } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { afterAwakeTime } from '#core/base/awake-time.ts';
import { decodeText } from './decode-text.ts';
import { errorCode } from './request-error.ts';
import { checkOwnFolder } from './secrets.ts';

export interface Call {
  method?: 'GET' | 'POST' | 'PUT';
  headers?: Record<string, string>;
  body?: string | Uint8Array | Readable;
  /** Sent as the body. */
  json?: unknown;
  /** How long the other side may stay silent, in milliseconds; without it for ever. */
  timeout?: number;
}

export type Address = string | { socketPath: string; path: string };

/** The answer as soon as its head is there. */
export async function ask(
  address: Address,
  { method = 'GET', headers, body, json, timeout }: Call = {},
): Promise<IncomingMessage> {
  if (typeof address !== 'string') await checkOwnFolder(dirname(address.socketPath));
  const content = json === undefined ? body : JSON.stringify(json);
  const isWhole = typeof content === 'string' || content instanceof Uint8Array;
  const options: RequestOptions = {
    method,
    agent: false,
    headers: {
      // Else the other side hangs up with its answer, and one that comes while the body is still sent is lost.
      Connection: 'keep-alive',
      ...(json !== undefined && { 'Content-Type': 'application/json' }),
      ...(isWhole && { 'Content-Length': Buffer.byteLength(content) }),
      ...headers,
    },
  };
  return new Promise((resolve, reject) => {
    const sent =
      typeof address === 'string' ? request(address, options) : request({ ...address, ...options });
    sent.on('error', reject).on('response', (answer) => {
      // What is left of the body means nothing any more.
      answer.on('end', () => sent.destroy());
      resolve(answer);
    });
    if (timeout !== undefined) endWhenSilent(sent, timeout);
    if (isWhole || content === undefined) sent.end(content);
    else pipeline(content, sent).catch(reject);
  });
}

function endWhenSilent(sent: ClientRequest, milliseconds: number): void {
  const giveUp = () => sent.destroy(Object.assign(new Error('No answer in time'), { code: 'ETIMEDOUT' }));
  let callOff = afterAwakeTime(milliseconds, giveUp);
  const goOn = () => {
    callOff();
    callOff = afterAwakeTime(milliseconds, giveUp);
  };
  sent.on('socket', (socket) => socket.on('data', goOn));
  sent.on('close', () => callOff());
}

export async function readText(answer: IncomingMessage): Promise<string> {
  const parts: Buffer[] = [];
  for await (const part of answer) parts.push(part as Buffer);
  return decodeText(Buffer.concat(parts));
}

export const isSuccess = ({ statusCode = 0 }: IncomingMessage) => statusCode >= 200 && statusCode < 300;

/** Whether a request to a socket failed because nobody listens there, or no longer: a program that ends hangs up. */
export const isNobodyThere = (error: unknown) =>
  ['ENOENT', 'ECONNREFUSED', 'ECONNRESET', 'EPIPE'].includes(errorCode(error) ?? '');
