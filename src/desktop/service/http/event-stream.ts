/** What the service tells its editors as it happens, as server-sent events. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AgentCommand } from '#core/agent/types.ts';

/**
 * The keys are the event names on the wire, the values their data. Events typed `Record<string,
 * never>` carry an empty object: they only say that something changed, and the client has to ask
 * for the rest.
 */
export interface ServiceEvents {
  change: { diskRevision: string };
  files: Record<string, never>;
  renamed: { name: string };
  'media-status': object;
  'asset-deletions': Record<string, never>;
  conflicts: { count: number };
  command: AgentCommand;
  'command-cancel': { id: string };
}

export type Announce = <Name extends keyof ServiceEvents>(name: Name, data: ServiceEvents[Name]) => void;

export function createEventStream() {
  const clients = new Set<ServerResponse>();
  const write = (text: string) => {
    for (const client of clients) client.write(text);
  };
  // `JSON.stringify` escapes line breaks, so the data stays on one line; the blank line ends the
  // event.
  const announce: Announce = (name, data) => write(`event: ${name}\ndata: ${JSON.stringify(data)}\n\n`);

  return {
    /** The open streams, each of them a connected editor. */
    clients: clients as ReadonlySet<ServerResponse>,
    announce,
    // A line that begins with a colon is a comment in this format, so it keeps traffic flowing
    // without raising an event in the client.
    ping: () => write(': ping\n\n'),

    open(request: IncomingMessage, response: ServerResponse, onClose: () => void): void {
      response.writeHead(200, {
        'Content-Type': 'text/event-stream',
        'Cache-Control': 'no-cache',
        Connection: 'keep-alive',
      });
      // Sends the headers at once, instead of with the first event.
      response.write(': connected\n\n');
      clients.add(response);
      request.on('close', () => {
        // After `close()` the set is empty and `delete` returns false, so `onClose` runs for
        // editors that leave, not for streams the service ends itself.
        if (clients.delete(response)) onClose();
      });
    },

    close(): void {
      for (const client of clients) client.end();
      clients.clear();
    },
  };
}

export type EventStream = ReturnType<typeof createEventStream>;
