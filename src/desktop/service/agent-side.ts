/** Where the relay of agent commands joins the service. The service runs without one, for tests and for the page. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AgentContext, MediaSource, ServiceInfo } from '#core/agent/types.ts';
import type { ValidationResult } from '#core/document/types.ts';
import type { EventStream } from './event-stream.ts';
import { RequestError } from './request-error.ts';

/** What the service lends to the relay, the comparisons and the log of agents. */
export interface AgentHost {
  root: string;
  projectPath: string;
  projectId: string;
  /** The cache root. */
  cache: string;
  serviceInfo: ServiceInfo;
  clients: EventStream['clients'];
  announce: EventStream['announce'];
  /** The command line that opens this project again. */
  reopen(): string;
  revision(): Promise<string>;
  readProject(): Promise<Buffer>;
  /** The text of a revision that the service still remembers. */
  revisionText(revision: string): string | null;
  validate(document: unknown): Promise<ValidationResult>;
  sources(documents: readonly object[]): Promise<MediaSource[]>;
  log(line: string): void;
}

export interface AgentAnswer {
  status: number;
  result: Record<string, unknown>;
}

export interface AgentSide {
  /** Answers a request under `agent`, `agent-output` or `agent-log`; false when it is none of its own. */
  handle(request: IncomingMessage, response: ServerResponse, route: string[]): Promise<boolean>;
  /** The fields that every answer to an agent carries. */
  context(): AgentContext;
  request(op: string, args?: object): Promise<AgentAnswer>;
  /** Fails unless the compared document may be applied now. */
  verify(comparison: string, apply: { data: Buffer; baseRevision: string }): Promise<void>;
  disconnected(): void;
  close(): void | Promise<void>;
}

export type CreateAgentSide = (host: AgentHost) => AgentSide;

export function agentContext(host: AgentHost): AgentContext {
  const { root, projectId, projectPath, clients, serviceInfo } = host;
  return {
    projectId,
    workdir: root,
    projectFile: projectPath.slice(root.length + 1),
    app: serviceInfo,
    editor: { connected: clients.size === 1, connections: clients.size, open: host.reopen() },
  };
}

/** A service that no agent can reach. */
export const withoutAgents: CreateAgentSide = (host) => ({
  handle: async () => false,
  context: () => agentContext(host),
  request: async () => ({
    status: 503,
    result: { error: 'This service relays no commands', ...agentContext(host) },
  }),
  async verify() {
    const message = 'Comparison expired or the project was reopened; compare again';
    throw new RequestError(412, message, 'COMPARISON_STALE');
  },
  disconnected() {},
  close() {},
});
