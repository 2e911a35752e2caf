/** What the editor's one popup menu shows. Open it with `panels.menu?.open(x, y, entries, page, trigger)`. */
import type { PresetId } from '#core/records/effects.ts';

/** A thin line. */
export type MenuSeparator = '-';

export interface MenuHeading {
  title: string;
  /** In the accent colour, and broken anywhere: for names that can be long. */
  accent?: boolean;
}

export interface MenuEffects {
  effects: readonly (readonly [preset: PresetId, label: string])[];
  pick(preset: PresetId): void;
}

export interface MenuCommand {
  label: string;
  /** The shortcut's text. */
  keys?: string;
  description?: string;
  /** Present on entries that are switched on and off. */
  checked?: boolean;
  danger?: boolean;
  /** A text says why the entry can't be chosen. */
  disabled?: boolean | string;
  run(): void;
}

export type MenuEntry = MenuSeparator | MenuHeading | MenuEffects | MenuCommand;
