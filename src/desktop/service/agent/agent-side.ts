/** What the service of a project and the relay of agent commands offer each other. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AgentContext, AgentOp, CommandArgs, MediaSource, ServiceInfo } from '#core/agent/types.ts';
import type { RenewedMedium } from '#core/desktop/project-service.ts';
import type { ValidationResult } from '#core/records/project.ts';
import type { EventStream } from '../http/event-stream.ts';

/** What the service lends to the relay and its comparisons. */
export interface AgentHost {
  root: string;
  projectPath: string;
  projectId: string;
  serviceInfo(): ServiceInfo;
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
  /** Takes in what was written in the project's folder since it was opened. */
  renewMedia(): Promise<RenewedMedium[]>;
  log(line: string): void;
}

export interface AgentAnswer {
  status: number;
  result: Record<string, unknown>;
}

export interface AgentSide {
  /** Answers a request under `agent` or `agent-output`; false when it is none of its own. */
  handle(request: IncomingMessage, response: ServerResponse, route: string[]): Promise<boolean>;
  context(): AgentContext;
  /** Relays a command to the connected editor. `response` belongs to the client that waits for it. */
  request(op: AgentOp, args?: CommandArgs, response?: ServerResponse): Promise<AgentAnswer>;
  /** Fails unless the compared document may be applied now. Runs while nothing else changes the project. */
  verify(comparison: string, apply: { data: Buffer; baseRevision: string }): Promise<void>;
  /** An event stream closed. */
  disconnected(): void;
  close(): Promise<void>;
}
