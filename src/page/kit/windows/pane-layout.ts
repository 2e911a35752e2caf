/** The sizes of the workspace's panes: the dividers between them, and what a person wished remembered. */
import { clamp } from '#core/base/checks.ts';
import { type Drag, startDrag } from '../drag.ts';
import { byId as findElement, isElement } from '../elements.ts';

const storageKey = 'vimbrel.editor-layout';
/** The workspace's inner margin and the width of a divider, in pixels. */
const margin = 8;

/**
 * Widths are in pixels. The two asset layouts keep a width each, so changing one leaves the other
 * alone. The values stay as wished, even beyond the limits: these apply only when the panes are
 * laid out, so a wish cut short in a small window returns in a larger one.
 */
interface PaneWishes {
  sidebar: number;
  assets: number;
  explorerAssets: number;
  /** A fraction of the workspace's inner height. */
  timeline: number;
  /** Absent: the width that the styles give. */
  names?: number;
}

const defaults: Readonly<PaneWishes> = { sidebar: 310, assets: 280, explorerAssets: 600, timeline: 0.43 };

/**
 * From the id of a divider's element to the wish that it changes.
 */
const dividers = {
  assetDivider: 'assets',
  sidebarDivider: 'sidebar',
  timelineDivider: 'timeline',
  namesDivider: 'names',
} as const;
type Axis = (typeof dividers)[keyof typeof dividers];

export interface EditorLayout {
  setAssetMode(mode: string): void;
  /** Gives every pane its first size again. */
  reset(): void;
}

export interface EditorLayoutOptions {
  /** Runs after every layout. */
  onResize?: () => void;
  byId?: (id: string) => HTMLElement | null;
}

/**
 * Converts nothing: the string '90' gives the fallback just as NaN does.
 */
const finite = (value: unknown, otherwise: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

/** The sidebar's width and the timeline's height, in whole pixels, in a workspace of an inner size. */
export function paneLayout(
  width: number,
  height: number,
  value: { sidebar?: unknown; timeline?: unknown } = {},
): { sidebar: number; timeline: number } {
  // An inner width of 1184 lets the sidebar take 260 to 924 pixels, one of 400 only 168 to 200.
  // The outer Math.max matters when a workspace without size leaves -16 after its margins: the
  // upper limit would be -8, below the lower one of -6.72.
  const lowSidebar = Math.min(260, 0.42 * width);
  const highSidebar = Math.max(lowSidebar, width - Math.min(260, 0.5 * width));
  const lowTimeline = Math.min(190, 0.45 * height);
  const highTimeline = Math.max(lowTimeline, height - Math.min(180, 0.5 * height));
  return {
    sidebar: Math.round(clamp(finite(value.sidebar, 360), lowSidebar, highSidebar)),
    timeline: Math.round(clamp(height * finite(value.timeline, 0.43), lowTimeline, highTimeline)),
  };
}

function storedWishes(): PaneWishes {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? 'null');
    if (typeof stored === 'object' && stored !== null) {
      // Drops bad values one by one, so that each falls back to its default while the good ones
      // stay.
      const numbers = Object.entries(stored).filter(([, value]) => Number.isFinite(value));
      return { ...defaults, ...Object.fromEntries(numbers) };
    }
  } catch {
    // Unreadable wishes count as none.
  }
  // A copy, because drags and keys change the wishes in place and the defaults must stay as they
  // are for a reset.
  return { ...defaults };
}

/**
 * Connects the dividers to the workspace and throws when the page has none. Drags, keys and double
 * clicks change the wishes, and apply() turns these into CSS properties and ARIA values; the
 * wishes are stored after a key, a double click, a reset or the end of a drag.
 */
export function installEditorLayout({
  onResize = () => {},
  byId = findElement,
}: EditorLayoutOptions = {}): EditorLayout {
  const workspace = document.querySelector<HTMLElement>('.workspace');
  if (!workspace) throw new Error('The page has no workspace');
  let wishes = storedWishes();
  // Measured again when the workspace changes its size and when a drag starts; apply() works from
  // this copy.
  let box = workspace.getBoundingClientRect();
  let drag: Drag | null = null;

  const isExplorer = () => workspace.dataset.assetLayout === 'explorer';
  const assetKey = () => (isExplorer() ? 'explorerAssets' : 'assets');
  const split = () => byId('namesDivider')?.closest<HTMLElement>('.timeline-split') ?? null;

  function store(): void {
    try {
      localStorage.setItem(storageKey, JSON.stringify(wishes));
    } catch {
      // Without storage the sizes last as long as the page.
    }
  }

  // Leaves the limit to CSS, which follows the container without a new layout: a wish of 300
  // pixels in a container 600 wide shows as 270, its 45 percent.
  function applyNames(): void {
    const element = split();
    if (!element) return;
    const { names } = wishes;
    const width = element.clientWidth || box.width;
    if (names === undefined) element.style.removeProperty('--names');
    // A window of its own may get smaller later: the clips keep their part of it.
    else
      element.style.setProperty('--names', `min(${Math.round(clamp(names, 96, 420))}px, max(96px, 45cqw))`);
    describe(
      'namesDivider',
      Math.max(96, Math.min(420, 0.45 * width)),
      names ?? byId('timelineNames')?.offsetWidth ?? 0,
    );
  }

  function apply(): void {
    applyNames();
    const { width, height } = box;
    const size = paneLayout(width - 2 * margin, height - 2 * margin, wishes);
    // In a workspace 800 wide the usual 280 for compact assets become 256, which leaves the
    // sidebar 264 of its 310.
    const assets = isExplorer()
      ? clamp(wishes.explorerAssets, Math.min(340, 0.28 * width), 0.5 * width)
      : clamp(wishes.assets, Math.min(180, 0.28 * width), 0.32 * width);
    // The sidebar gives way, so that the stage keeps 280 pixels.
    const sidebar = Math.min(size.sidebar, Math.max(180, width - assets - 280));
    const { style } = workspace as HTMLElement;
    style.setProperty('--asset-width', `${Math.round(assets)}px`);
    style.setProperty('--sidebar-width', `${Math.round(sidebar)}px`);
    style.setProperty('--timeline-height', `${size.timeline}px`);
    describe('assetDivider', width, assets);
    describe('sidebarDivider', width, size.sidebar);
    describe('timelineDivider', height, size.timeline);
    onResize();
  }

  function describe(id: string, most: number, now: number): void {
    const divider = byId(id);
    if (!divider) return;
    divider.ariaValueMin = '0';
    divider.ariaValueMax = String(Math.round(most));
    divider.ariaValueNow = String(Math.round(now));
  }

  function startResize(handle: HTMLElement, axis: Axis, press: PointerEvent): void {
    if (press.button !== 0) return;
    press.preventDefault();
    drag?.end();
    // The split's left edge is taken once, at the press, and serves the whole drag.
    const splitLeft = split()?.getBoundingClientRect().left ?? 0;
    box = (workspace as HTMLElement).getBoundingClientRect();
    handle.classList.add('resizing');
    drag = startDrag(press, {
      passesKeys: true,
      endings: { escape: 'keep' },
      // Sets each wish from the pointer's place, not from the distance moved, so going past a
      // limit and back adds up no error. In a workspace 800 high with its top at 0, a pointer at
      // 455 gives (800 - 455 - 8) / 784, about 0.43.
      move({ clientX, clientY }) {
        if (axis === 'assets') wishes[assetKey()] = clientX - box.left - margin;
        else if (axis === 'sidebar') wishes.sidebar = box.right - clientX - margin;
        else if (axis === 'names') wishes.names = clientX - splitLeft;
        else wishes.timeline = (box.bottom - clientY - margin) / Math.max(1, box.height - 2 * margin);
        apply();
      },
      // Stores once here, not with each move of the pointer.
      end() {
        drag = null;
        handle.classList.remove('resizing');
        onResize();
        store();
      },
    });
  }

  /** Moves a divider by a key; false when the key is none of its own. */
  function move(axis: Axis, key: string): boolean {
    // The right arrow widens the assets and the names but narrows the sidebar, whose divider is on
    // its left. One step of the timeline is 0.025 of the inner height, about 20 pixels of 784.
    const across = key === 'ArrowRight' ? 16 : key === 'ArrowLeft' ? -16 : 0;
    if (axis === 'timeline') {
      const up = key === 'ArrowUp' ? 0.025 : key === 'ArrowDown' ? -0.025 : 0;
      wishes.timeline += up;
      return up !== 0;
    }
    if (!across) return false;
    if (axis === 'assets') wishes[assetKey()] += across;
    else if (axis === 'sidebar') wishes.sidebar -= across;
    else wishes.names = (wishes.names ?? byId('timelineNames')?.getBoundingClientRect().width ?? 0) + across;
    return true;
  }

  function resetAxis(axis: Axis): void {
    // Without a wish applyNames() removes the property, and the styles decide the width again.
    if (axis === 'names') delete wishes.names;
    else if (axis === 'assets') wishes[assetKey()] = defaults[assetKey()];
    else wishes[axis] = defaults[axis];
  }

  for (const [id, axis] of Object.entries(dividers)) {
    const handle = byId(id);
    if (!isElement(handle)) continue;
    handle.addEventListener('pointerdown', (event) => startResize(handle, axis, event));
    handle.addEventListener('keydown', (event) => {
      // Other keys, such as Tab, keep what the browser does with them.
      if (!move(axis, event.key)) return;
      event.preventDefault();
      apply();
      store();
    });
    handle.addEventListener('dblclick', () => {
      resetAxis(axis);
      apply();
      store();
    });
  }

  // Writes the sizes in the next frame, outside the observer's own callback, where changing the
  // layout could set off another round of reports.
  new ResizeObserver(() => {
    box = workspace.getBoundingClientRect();
    requestAnimationFrame(apply);
  }).observe(workspace);
  apply();

  return {
    // Any mode but 'explorer' counts as compact. The new layout brings its own asset width, so the
    // panes are laid out again.
    setAssetMode(mode) {
      workspace.dataset.assetLayout = mode === 'explorer' ? 'explorer' : 'compact';
      apply();
    },
    reset() {
      wishes = { ...defaults };
      apply();
      store();
    },
  };
}
