/** Renames a clip, a track or a lane where its name stands. */
import { renameInline } from '../kit/rename-inline.ts';
import { type NamedRecord, setLayerName } from '../session/commands/clip-commands.ts';

/** As `setLayerName` takes them. */
export function renameLabel(
  label: HTMLElement,
  record: NamedRecord | undefined,
  kind: string,
  trackId?: string,
): void {
  if (!record) return;
  renameInline(label, {
    name: record.name,
    kind,
    rename: (name) => setLayerName(record, name, kind, trackId),
  });
}
