/** A failure as agents read it: what went wrong, a code to act on, and what else is known about it. */
export class AgentFailure extends Error {
  readonly code: string | undefined;
  readonly details: Readonly<Record<string, unknown>>;

  constructor(message: string, code?: string, details: Readonly<Record<string, unknown>> = {}) {
    super(message);
    this.code = code;
    this.details = details;
  }
}
