/**
 * Listens on one port of both loopback addresses. Browsers try the IPv6 one first for every name below `localhost`: a
 * program that listened there would be asked for the application's pages, and be told the tokens of its projects.
 */
import { once } from 'node:events';
import type { Server } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { errorCode } from './request-error.ts';

const ATTEMPTS = 10;

/** Gives the port; 0 takes a free one. Fails with `EADDRINUSE` when another program has it on either address. */
export async function listenOnLoopback(server: Server, wanted = 0): Promise<number> {
  for (let attempt = 1; ; attempt++) {
    await once(server.listen(wanted, '127.0.0.1'), 'listening');
    const { port } = server.address() as AddressInfo;
    const twin = createServer({ allowHalfOpen: true, noDelay: true }, (socket) => {
      server.emit('connection', socket);
    });
    try {
      await once(twin.listen(port, '::1'), 'listening');
      server.once('close', () => twin.close());
      return port;
    } catch (error) {
      // On a machine without IPv6 nobody else can listen there either.
      if (errorCode(error) !== 'EADDRINUSE') return port;
      await once(server.close(), 'close');
      if (wanted !== 0 || attempt === ATTEMPTS) throw error;
    }
  }
}
