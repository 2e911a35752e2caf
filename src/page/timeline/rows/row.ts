/** A row of the timeline: one half in the names pane, one in the tracks pane, kept at one height by the styles. */
import { keyed, type View, type ViewChild, type ViewProps, view } from '../../kit/view.ts';
import type { RowHalves } from '../../session/panels.ts';

export function timelineRow(key: string, className: string, label: ViewChild, track?: ViewChild): RowHalves {
  return {
    name: keyed(key, view('div', { class: `name-row ${className}` }, label)),
    track: keyed(key, view('div', { class: `track-row ${className}` }, track)),
  };
}

/** The cell in which time runs from left to right. */
export function timelineTrack(
  { class: className, ...props }: ViewProps & { 'data-track-id'?: string },
  ...children: ViewChild[]
): View {
  return view(
    'div',
    { class: className ? `timeline-track ${className}` : 'timeline-track', ...props },
    ...children,
  );
}

/** One element of each pane around rows that belong together. */
export function rowBlock(key: string, props: ViewProps, rows: readonly RowHalves[]): RowHalves {
  return {
    name: keyed(key, view('div', props, ...rows.map((row) => row.name))),
    track: keyed(key, view('div', props, ...rows.map((row) => row.track))),
  };
}

/** Joins class names; those whose condition is false stay out. */
export function classes(always: string, optional: Readonly<Record<string, boolean>>): string {
  let names = always;
  for (const name in optional) if (optional[name]) names += ` ${name}`;
  return names;
}
