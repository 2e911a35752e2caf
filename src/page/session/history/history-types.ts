/** The entries of the undo history. */
import type { Project } from '#core/records/project.ts';

/** A copy of the document with the selection of that moment. */
export interface Snapshot extends Project {
  selectedEffectId?: string | null;
}

/** An entry of a saved history whose media are loaded when it is first needed. */
export interface LazyHistoryEntry {
  expand(): Promise<Snapshot>;
  promise: Promise<Snapshot> | null;
  /** The files that it needs. */
  sources?: readonly string[];
}

export type HistoryEntry = Snapshot | LazyHistoryEntry;

export interface StepLabel {
  label: string;
  /** The local time of day at which the step was recorded, or an empty text. */
  time: string;
}
