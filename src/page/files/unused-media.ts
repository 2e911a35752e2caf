/** Lets go of media once nothing can show them any more: each holds its copy on the browser's private disk. */
import { sourcesOf } from '#core/files/package.ts';
import { whenMediaRest } from '#core/media/media-holds.ts';
import { forgetMedia } from '#core/media/media-store.ts';
import { desktop } from '../kit/desktop.ts';
import { playedCopies } from '../media/kept-files.ts';
import { copiedMedia } from '../session/commands/clipboard.ts';
import { isLazy } from '../session/history/history-list.ts';
import { session } from '../session/session.ts';

/** Drops those of the sources that neither the live project with its undo steps nor what was copied needs. */
export function forgetUnused(sources: Iterable<string>): void {
  // A desktop window reads its media from the project's folder, and remembers where.
  if (!desktop) whenMediaRest(() => forgetMedia(usedMedia(), sources));
}

function usedMedia(): Set<string> {
  const steps = session.history.map((entry) => (isLazy(entry) ? (entry.sources ?? []) : sourcesOf(entry)));
  const own = [...sourcesOf(session.state), ...sourcesOf(copiedMedia()), ...steps.flat()];
  return new Set([...own, ...playedCopies()]);
}
