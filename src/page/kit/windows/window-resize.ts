/** Follows a window's size and display scale, and keeps the scroll positions of its panels across a resize. */
import { createResizeSession, type ResizeCallbacks, type ResizeSession } from './resize-session.ts';

/**
 * Elements that may have a scroll position worth keeping. The page's own scrolling element is
 * added in boxes().
 */
const scrollBoxes =
  '.inspector, .inspector-body, .panels, dialog, #assets, #assetFolderTree, #agentLog, #agentView';
/** What a person does to scroll: it wins over the position from before the resize. */
const scrollingInput = ['wheel', 'touchmove', 'pointerdown', 'keydown'];

type Offsets = readonly [left: number, top: number];

/**
 * Ties a resize session to one window, using that window's own frames and timers. Scroll positions
 * are noted while nothing resizes, saved when a burst starts and put back after it ends. The
 * caller must dispose of the result to take the listeners off again.
 */
export function observeWindowResize(win: Window, callbacks: ResizeCallbacks): ResizeSession {
  const page = win.document;
  // Last known position of each box outside a burst. The weak keys let boxes that have left the
  // page be collected.
  const offsets = new WeakMap<Element, Offsets>();
  // Positions to put back when the burst ends; null outside a burst, or once the person has
  // scrolled during it.
  let saved: Map<Element, Offsets> | null = null;
  let scale: MediaQueryList | null = null;

  const boxes = () => {
    const found = Array.from(page.querySelectorAll(scrollBoxes));
    return page.scrollingElement ? [page.scrollingElement, ...found] : found;
  };
  const offsetsOf = (box: Element): Offsets => [box.scrollLeft, box.scrollTop];

  const session = createResizeSession({
    requestFrame: (run) => win.requestAnimationFrame(run),
    cancelFrame: (id) => win.cancelAnimationFrame(id),
    setTimer: (run, milliseconds) => win.setTimeout(run, milliseconds),
    clearTimer: (id) => win.clearTimeout(id),
    onStart() {
      // The remembered offset comes first, because the new layout may already have clamped the
      // current one by the time the burst starts. A box that never scrolled has none, so its
      // present position is read.
      saved = new Map(boxes().map((box) => [box, offsets.get(box) ?? offsetsOf(box)]));
      page.body.classList.add('window-resizing');
      callbacks.onStart?.();
    },
    onFrame: () => callbacks.onFrame?.(),
    onEnd() {
      page.body.classList.remove('window-resizing');
      callbacks.onEnd?.();
      // Runs after the caller's onEnd, so that positions are set on the layout which that leaves
      // behind. If saved was forgotten, nothing is put back.
      for (const [box, [left, top]] of saved ?? []) {
        if (!box.isConnected) continue;
        if (box.scrollLeft !== left) box.scrollLeft = left;
        if (box.scrollTop !== top) box.scrollTop = top;
      }
      // Reads the positions back rather than copying the saved ones: a box that has become shorter
      // may have accepted less than it was given.
      for (const box of boxes()) offsets.set(box, offsetsOf(box));
      saved = null;
    },
  });

  function rememberScroll(event: Event): void {
    // Scroll events during a burst can come from the changing layout, and would overwrite the
    // position that is to be kept.
    if (session.active) return;
    const box = event.target === page ? page.scrollingElement : (event.target as Element);
    if (box) offsets.set(box, offsetsOf(box));
  }
  function forgetSaved(): void {
    saved = null;
  }
  // The query matches just the present pixel ratio, so it reports leaving that ratio and is of no
  // use afterwards. Going from 1 to 1.25 needs a new query for 1.25 to notice the next change.
  function watchScale(): void {
    scale?.removeEventListener('change', scaleChanged);
    scale = win.matchMedia(`(resolution: ${win.devicePixelRatio}dppx)`);
    scale.addEventListener('change', scaleChanged);
  }
  // A new scale may leave the layout's size as it was, and then there is no resize event.
  function scaleChanged(): void {
    watchScale();
    session.notify();
  }

  win.addEventListener('resize', session.notify);
  // Scroll events of elements don't bubble, so one listener on the document hears them only while
  // capturing.
  page.addEventListener('scroll', rememberScroll, true);
  for (const type of scrollingInput) {
    page.addEventListener(type, forgetSaved, { capture: true, passive: true });
  }
  watchScale();

  return {
    get active() {
      return session.active;
    },
    notify: session.notify,
    finish: session.finish,
    dispose() {
      win.removeEventListener('resize', session.notify);
      page.removeEventListener('scroll', rememberScroll, true);
      for (const type of scrollingInput) page.removeEventListener(type, forgetSaved, true);
      scale?.removeEventListener('change', scaleChanged);
      // A disposed session doesn't call onEnd, so a burst cut short would leave the class on the
      // body.
      page.body?.classList.remove('window-resizing');
      saved = null;
      session.dispose();
    },
  };
}
