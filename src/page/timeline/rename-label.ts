/** Renames a clip, a track or a lane where its name stands. */
import { renameInline } from '../kit/rename-inline.ts';
import { type NamedRecord, setLayerName } from '../session/commands/clip-commands.ts';

/** `kind` names what the record is, in the present language. */
export function renameLabel(label: HTMLElement, record: NamedRecord | undefined, kind: string): void {
  if (!record) return;
  renameInline(label, { name: record.name, kind, rename: (name) => setLayerName(record, name, kind) });
}
