/** What the fields of panels edit (kit/fields.ts): the effect or the clip that is selected, whichever it is by then. */
import type { Layer } from '#core/document/types.ts';
import type { Effect } from '#core/effects/types.ts';
import type { Subject } from '../../kit/fields.ts';
import { editingEffect } from '../live-clips.ts';
import { draw } from '../refresh.ts';
import { active } from '../session.ts';
import { showError } from '../status.ts';
import { recordEdit } from './commands.ts';

function liveRecord<T>(record: () => T | null | undefined): Subject<T> {
  return { record, preview: draw, commit: recordEdit, refuse: showError };
}

export const editedEffect: Subject<Effect> = liveRecord(editingEffect);
export const editedClip: Subject<Layer> = liveRecord(active);
