/** The service's event stream. After a drop it connects again by itself. */
import type { AgentCommand } from '#core/agent/types.ts';
import type { MediaJobStatus } from '#core/desktop/project-service.ts';

export interface WatchHandlers {
  /** The document on the disk is another one. */
  change?(change: { diskRevision: string }): void;
  /** Files of the folder came, went or changed. */
  files?(): void;
  /** The project is called after its file, which has another name now. */
  renamed?(project: { name: string }): void;
  command?(command: AgentCommand): void;
  'command-cancel'?(command: { id: string }): void;
  'media-status'?(status: MediaJobStatus): void;
  conflicts?(): void;
  'asset-deletions'?(): void;
  /** Also after each drop. */
  connect?(): void;
  disconnect?(): void;
}

const PLAIN = ['files', 'conflicts', 'asset-deletions'] as const;
const WITH_DATA = ['change', 'renamed', 'command', 'command-cancel', 'media-status'] as const;

export function watchEvents(
  address: string,
  handlers: WatchHandlers,
  Stream: typeof EventSource | undefined = globalThis.EventSource,
): () => void {
  if (!Stream) return () => {};
  const stream = new Stream(address);
  for (const name of PLAIN) stream.addEventListener(name, () => handlers[name]?.());
  for (const name of WITH_DATA) {
    stream.addEventListener(name, ({ data }: MessageEvent<string>) => {
      let value: never;
      try {
        value = JSON.parse(data) as never;
      } catch {
        // Whatever was meant, nobody can answer it.
        return;
      }
      handlers[name]?.(value);
    });
  }
  stream.addEventListener('open', () => handlers.connect?.());
  stream.addEventListener('error', () => handlers.disconnect?.());
  return () => stream.close();
}
