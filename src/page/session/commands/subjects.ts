/** What the fields of panels edit (kit/fields.ts): the effect or the clip that is selected, whichever it is by then. */

import type { Effect } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { Subject } from '../../kit/fields.ts';
import { commitLater } from '../history/history.ts';
import { currentEntry } from '../history/history-list.ts';
import { followOutsideChanges, withChanges } from '../history/outside-changes.ts';
import { keepClips } from '../keep-clips.ts';
import { editingEffect } from '../live-clips.ts';
import { draw, syncControls } from '../refresh.ts';
import { clipById } from '../selection-sets.ts';
import { active, session } from '../session.ts';
import { showRefusal } from '../status.ts';
import { drawLater } from '../undrawn-pictures.ts';
import { recordEdit } from './commands.ts';

function liveRecord<T>(record: () => T | null | undefined): Subject<T> {
  return { record, preview: draw, commit: recordEdit, refuse: showRefusal };
}

export const editedEffect: Subject<Effect> = liveRecord(editingEffect);
export const editedClip: Subject<Layer> = liveRecord(active);
export const editedProject: Subject<Project> = liveRecord(() => session.state);

/** A text or a shape: a change of it is drawn anew, and may reach other clips too. */
export interface DrawnRecord<T> {
  /** Also what isn't live yet, so that quick changes add up. */
  record(): T | null | undefined;
  /**
   * Shows the change as soon as it can be drawn. A burst of changes becomes one undo step a little later. A given one may
   * end the burst.
   */
  change(patch: Partial<T>, isGiven: boolean): void;
  /** The clips that a change reaches. */
  clips(): readonly Layer[];
  /** Gives one of them another record. */
  replace(id: string, record: T): void;
  /** Throws what the person should read of a change that the record can't take. */
  check?(patch: Partial<T>): void;
  refuse(reason: unknown): void;
}

/**
 * Fields of a drawn record write into a draft: it reads like the record, and what was written becomes the patch. Lists and
 * records inside it are never changed, only replaced.
 */
export function drawnSubject<T extends object>({
  record,
  change,
  clips,
  replace,
  check,
  refuse,
}: DrawnRecord<T>): Subject<T> {
  return {
    record() {
      const current = record();
      return current && (Object.create(current) as T);
    },
    preview: (draft) => change({ ...draft }, false),
    commit(draft) {
      check?.({ ...draft });
      change({ ...draft }, true);
      return true;
    },
    refuse,
    keep() {
      const recordOf = ({ text, shape }: Layer) => (text ?? shape) as T | undefined;
      const kept = clips().map((clip) => ({ id: clip.id, own: recordOf(clip)! }));
      // While words are typed on the stage, or a font loads, the clip has less than the record.
      const isLive = () => clips().some((clip) => recordOf(clip) === record());
      const isAlone = kept.length === 1;
      if (isAlone && !isLive()) return null;
      const step = currentEntry();
      const bringBack = keepDrawn(kept.map(({ id }) => id));
      const changesSince = followOutsideChanges();
      return () => {
        // What an agent has written since stays.
        if (isAlone && (step !== currentEntry() || !isLive())) return false;
        const changes = changesSince();
        if (!changes.length) bringBack();
        else {
          for (const { id, own } of kept) {
            const partOf = ({ layers }: Project) => layers.filter((clip) => clip.id === id).map(recordOf)[0];
            replace(id, withChanges(own, changes, partOf));
          }
        }
        // Other fields show what follows from the value, such as its size on the canvas.
        syncControls();
        return true;
      };
    },
  };
}

/** Remembers clips whose pictures follow from their records. What it returns brings them back. */
export function keepDrawn(ids: readonly string[]): () => void {
  const bringBack = keepClips(ids);
  return () => {
    bringBack();
    for (const id of ids) drawLater(clipById(id) ?? {});
    commitLater();
    draw();
  };
}
