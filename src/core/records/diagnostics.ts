/** Errors that name the place of a fault in a document. */
import type { Diagnostic } from './project.ts';

export type ProjectError = Error & { code: string; diagnostic: Diagnostic };

/** An id from outside as a message can hold it: an object may not even turn into text. */
export function idText(id: unknown): string {
  return typeof id === 'string' ? id : JSON.stringify(id);
}

/** An error about one field. `details.field` is its path inside the item that is being checked. */
export function projectError(message: string, details: Partial<Diagnostic> = {}): ProjectError {
  const field = details.field ?? 'project';
  const diagnostic: Diagnostic = {
    code: 'VALIDATION_ERROR',
    path: field,
    field,
    value: null,
    allowed: null,
    ...details,
    message,
  };
  return Object.assign(new Error(message), { code: details.code ?? 'VALIDATION_ERROR', diagnostic });
}

/** What is wrong with a document, in one line. */
export function refusalText([first, ...others]: readonly Diagnostic[]): string {
  if (!first) return 'The project is not valid';
  const { path, value, message } = first;
  const more = others.length ? ` (and ${others.length} more)` : '';
  // A file's path is its value.
  const wrong = value === null || value === path ? '' : ` is ${JSON.stringify(value)}`;
  return `${path}${wrong}: ${message}${more}`;
}

/**
 * The diagnostic of any error. What the error says about itself is completed by `context`, whose `path`
 * leads to the item in which the error's own field lies.
 */
export function errorDiagnostic(error: unknown, context: Partial<Diagnostic> = {}): Diagnostic {
  const source = (error ?? {}) as Partial<ProjectError>;
  const own = source.diagnostic;
  const diagnostic: Diagnostic = {
    code: source.code ?? 'VALIDATION_ERROR',
    path: 'project',
    field: 'project',
    value: null,
    allowed: null,
    ...own,
    ...context,
    message: source.message ?? String(error),
  };
  if (context.path && own?.field) diagnostic.path = `${context.path}.${own.field}`;
  return diagnostic;
}

/** What `read` makes of a clip. Its errors say which clip that is. */
export const readClip = <T>(position: number, layerId: string, read: () => T): T =>
  readEntry({ path: `layers.${position}`, layerId }, read);

/** The same for a track. */
export const readTrack = <T>(position: number, trackId: string, read: () => T): T =>
  readEntry({ path: `tracks.${position}`, trackId }, read);

function readEntry<T>(entry: Partial<Diagnostic>, read: () => T): T {
  try {
    return read();
  } catch (error) {
    throw Object.assign(error as Error, { diagnostic: errorDiagnostic(error, entry) });
  }
}
