/**
 * Shows where something that is dragged over the timeline would land: a line at a time, and a bar on a row. They lie in
 * a layer of their own over the visible part of the timeline, so that showing them never lays out what scrolls beneath.
 */
import type { Span } from '#core/clips/time-span.ts';
import { windowOf } from '../../kit/elements.ts';

export interface DropPreview extends Span {
  row: HTMLElement;
  blocked: boolean;
  name: string;
}

export interface OverlayFlags {
  preview: boolean;
  snap: boolean;
}

export interface DropOverlayOptions extends Partial<OverlayFlags> {
  root: () => HTMLElement;
  /** The time that the ruler spans. */
  seconds: () => number;
  record?: (name: string, milliseconds: number) => void;
}

export interface DropOverlay {
  configure(flags: Partial<OverlayFlags>): void;
  /** A time to show in the next frame, or null to hide the line now. */
  snap(at: number | null): void;
  preview(value: DropPreview | null): void;
  /** Paints now. */
  flush(): void;
  clear(): void;
  dispose(): void;
}

/** Pixels between the bar and its row's edges. */
const INSET = 3;

interface Parts {
  host: HTMLElement;
  line: HTMLElement;
  bar: HTMLElement;
}

export function createTimelineDropOverlay({
  root,
  seconds,
  record,
  preview = true,
  snap = true,
}: DropOverlayOptions): DropOverlay {
  const flags: OverlayFlags = { preview, snap };
  let parts: Parts | null = null;
  let wanted: { at: number | null; landing: DropPreview | null } = { at: null, landing: null };
  let pending: { readonly win: Window; readonly id: number } | null = null;
  let covered: HTMLElement | null = null;

  function cancel(): void {
    pending?.win.cancelAnimationFrame(pending.id);
    pending = null;
  }

  function schedule(): void {
    const win = windowOf(root());
    if (pending?.win === win) return;
    cancel();
    pending = { win, id: win.requestAnimationFrame(flush) };
  }

  function hide(part: 'line' | 'bar'): void {
    if (parts) parts[part].hidden = true;
    if (part === 'bar') cover(null);
  }

  /** The row under the bar has a class, so that no words stick out there. */
  function cover(row: HTMLElement | null): void {
    if (row === covered) return;
    covered?.classList.remove('under-preview');
    row?.classList.add('under-preview');
    covered = row;
  }

  function partsIn(page: Document): Parts {
    if (parts?.host.ownerDocument === page && parts.host.isConnected) return parts;
    parts?.host.remove();
    const make = (className: string) => {
      const part = page.createElement('div');
      part.className = className;
      return part;
    };
    const [host, line, bar] = [
      make('timeline-drag-overlay'),
      make('timeline-snap'),
      make('timeline-drop-preview'),
    ];
    host.ariaHidden = 'true';
    host.append(bar, line);
    page.body.append(host);
    parts = { host, line, bar };
    return parts;
  }

  function flush(): void {
    cancel();
    const at = flags.snap ? wanted.at : null;
    const landing = flags.preview ? wanted.landing : null;
    const timeline = root();
    const ruler = timeline.querySelector('.timeline-ruler');
    if ((at === null && !landing) || !timeline.isConnected || !ruler) {
      hide('line');
      hide('bar');
      return;
    }
    const began = performance.now();
    const box = timeline.getBoundingClientRect();
    const view = {
      left: box.left + timeline.clientLeft,
      top: box.top + timeline.clientTop,
      width: timeline.clientWidth,
      height: timeline.clientHeight,
    };
    const axis = ruler.getBoundingClientRect();
    const place = landing && landingBox(landing, timeline, view);

    const { host, line, bar } = partsIn(timeline.ownerDocument);
    const scale = axis.width / seconds();
    const toX = (time: number) => axis.left - view.left + time * scale;
    for (const side of ['left', 'top', 'width', 'height'] as const) host.style[side] = `${view[side]}px`;
    line.hidden = at === null;
    // The line is two pixels wide.
    if (at !== null) line.style.transform = `translateX(${toX(at) - 1}px)`;
    bar.hidden = !place;
    cover(landing && place ? landing.row : null);
    if (landing && place) {
      bar.classList.toggle('blocked', landing.blocked);
      if (bar.textContent !== landing.name) bar.textContent = landing.name;
      bar.style.transform = `translate(${toX(landing.start)}px, ${place.top}px)`;
      bar.style.width = `${Math.max(2, (landing.end - landing.start) * scale)}px`;
      bar.style.height = `${place.height}px`;
    }
    record?.('dragOverlay', performance.now() - began);
  }

  return {
    configure(changed) {
      Object.assign(flags, { preview: changed.preview ?? flags.preview, snap: changed.snap ?? flags.snap });
      schedule();
    },
    snap(time) {
      wanted.at = time;
      if (time === null) hide('line');
      schedule();
    },
    preview(value) {
      wanted.landing = value;
      if (!value) hide('bar');
      schedule();
    },
    flush,
    clear() {
      cancel();
      wanted = { at: null, landing: null };
      hide('line');
      hide('bar');
    },
    dispose() {
      cancel();
      wanted = { at: null, landing: null };
      parts?.host.remove();
      parts = null;
    },
  };
}

/** The part of a row that can be seen: the heads of the timeline and the docked section lie over the others. */
function landingBox({ row }: DropPreview, timeline: HTMLElement, view: { top: number; height: number }) {
  if (!row.isConnected) return null;
  const own = row.getBoundingClientRect();
  const dock = timeline.querySelector('.timeline-body > .dock');
  const isDocked = dock?.contains(row) ?? false;
  const heads = isDocked ? '.dock > .section-head' : ':is(.ruler-row, .scene-row)';
  const covered = Array.from(
    timeline.querySelectorAll(`.timeline-body > ${heads}`),
    (head) => head.getBoundingClientRect().bottom,
  );
  const end = view.top + view.height;
  const floor = isDocked ? end : Math.min(end, dock?.getBoundingClientRect().top ?? end);
  const top = Math.max(own.top + INSET, view.top, ...covered);
  const bottom = Math.min(own.bottom - INSET, floor);
  return bottom > top ? { top: top - view.top, height: bottom - top } : null;
}
