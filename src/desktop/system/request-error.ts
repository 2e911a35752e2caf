/** An error that tells the answer of the request it ends: its HTTP status and, where clients act on it, a code. */
export class RequestError extends Error {
  readonly status: number;
  readonly code?: string;

  constructor(status: number, message: string, code?: string) {
    super(message);
    this.status = status;
    if (code) this.code = code;
  }
}

/** The code of a system error, such as `ENOENT`, or of one of our own. */
export function errorCode(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null)?.code;
  return typeof code === 'string' ? code : undefined;
}

/** Whether the disk or the network failed, and not what was read from it. */
export const isSystemError = (error: unknown) => /^E[A-Z0-9]+$/.test(errorCode(error) ?? '');

export const isDiskFull = (error: unknown) => ['ENOSPC', 'EDQUOT'].includes(errorCode(error) ?? '');

/** Whether somebody lacks the permission for what they have tried. */
export const isForbidden = (error: unknown) => ['EACCES', 'EPERM'].includes(errorCode(error) ?? '');

export const isMissing = (error: unknown) => errorCode(error) === 'ENOENT';

export const errorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Whether a disk has failed at reading. Errors that come from other threads have nothing but their message and code. */
export const isReadError = (error: unknown) =>
  errorCode(error) === 'EIO' && /\b(?:read$|copyfile\b)/.test(errorMessage(error));
