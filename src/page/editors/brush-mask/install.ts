/** The dialog in which parts of a clip's picture are painted away, or back again. */
import { union } from '#core/base/geometry.ts';
import { letterKey } from '#core/base/letter-key.ts';
import { sameJson } from '#core/document/edit-history.ts';
import { normalizeBrushMask } from '#core/effects/looks/mask.ts';
import { t } from '#core/language/i18n.ts';
import type { BrushStroke, PicturePoint } from '#core/records/effects.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';
import { askConsent } from '../../kit/ask-choice.ts';
import { showControls } from '../../kit/control-states.ts';
import { onDialogClosed } from '../../kit/dialog-closed.ts';
import { type Drag, startDrag } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { showDialog } from '../../kit/windows/show-dialog.ts';
import { setPlaying } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { messageForPeople } from '../../session/refusals.ts';
import { clipById, remainingClip } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { beginDraft } from '../../session/unfinished-work.ts';
import { shownScene, stageSources } from '../../stage/preview.ts';
import { canBrushMask } from '../mask/mask-shapes.ts';
import { clipPicture } from './clip-picture.ts';
import { joinedStrokes } from './join-strokes.ts';
import { createMaskView } from './mask-view.ts';
import { createPainting, inReach, type Painting } from './painting.ts';

/**
 * Runs the dialog from opening to applying. `open` renders the clip's picture and creates a
 * `Painting`; pointer events extend that painting, `changed` gathers the area to redraw, and
 * `paint` shows it once per frame. The document stays untouched until `apply` writes the mask to
 * the live clip and records one edit. `edited` is set only while a clip is being painted on, and
 * `stroke` only while a pointer draws; the other steps check both before they act.
 */
interface Edited {
  /** As it was when the dialog opened. */
  readonly clip: Layer;
  readonly painting: Painting;
}

/** What of a clip the person paints on. The pictures of texts and shapes are drawn from these a little later. */
const paintedOn = ({ text, shape, src, brushMask }: Layer) => [text ?? shape ?? src, brushMask];

/** The live clip, also after an agent has changed the document; null when what was painted on is another picture now. */
function stillPictured(clip: Layer): Layer | null {
  const live = clipById(clip.id);
  return live && sameJson(paintedOn(live), paintedOn(clip)) ? live : null;
}

export function installBrushMaskEditor(): void {
  const dialog = control<HTMLDialogElement>('brushMaskDialog');
  const canvas = control<HTMLCanvasElement>('brushMaskCanvas');
  const view = createMaskView(canvas);
  let isOpening = false;
  let edited: Edited | null = null;
  let stroke: Drag | null = null;
  let endDraft = () => {};
  let repaint = 0;
  /** What the next repaint has to draw, in pixels of the canvas. */
  let dirty: Rect | null = null;

  async function open(): Promise<void> {
    const clip = active();
    // A dialog that is open already is only shown again; the next line then returns, so its
    // painting isn't replaced.
    if (dialog.open) showDialog(dialog);
    if (isOpening || dialog.open || !clip || !canBrushMask(clip)) return;
    // The dialog isn't open yet during the awaits below, so this flag is what stops a second click
    // from starting another opening.
    isOpening = true;
    try {
      setPlaying(false);
      await session.graphicsReady;
      const picture = await clipPicture(clip, shownScene(), stageSources());
      // An agent may have changed the document, or deleted the clip.
      const live = remainingClip(clip.id);
      if (!stillPictured(clip)) throw new Error(t('작업이 변경되었습니다. 다시 시도하세요.'));
      // A selection that moved on meanwhile isn't an error: the opening just ends without a
      // message.
      if (active() !== live) return;
      const painting = createPainting(normalizeBrushMask(live.brushMask), (strokes) =>
        joinedStrokes(strokes, canvas),
      );
      // The copy keeps the source, text, shape and mask that the live clip had now, for
      // `stillPictured` to compare when the person applies.
      edited = { clip: { ...live }, painting };
      view.open(picture);
      canvas.style.setProperty('--aspect', String(canvas.width / canvas.height));
      say('');
      // Comes after `edited` and `view.open`: it marks the canvas's whole size, and `paint` does
      // nothing without `edited`.
      changed();
      showDialog(dialog);
    } finally {
      isOpening = false;
    }
  }

  function say(problem: string): void {
    showControls({ brushMaskError: { text: problem, hidden: !problem } });
  }

  /** Shows a change with the next frame: of an area, or of everything. */
  function changed(area: Rect = { x: 0, y: 0, width: canvas.width, height: canvas.height }): void {
    dirty = dirty ? union(dirty, area) : area;
    // Many changes within one frame share one repaint, which draws the rectangle around them all.
    repaint ||= requestAnimationFrame(paint);
  }

  function paint(): void {
    repaint = 0;
    if (!edited || !dirty) return;
    const { painting } = edited;
    view.draw(painting.mask, dirty);
    dirty = null;
    // Ends the last draft before beginning another, so at most one is held, and none once
    // everything is undone.
    endDraft();
    if (painting.canUndo) endDraft = beginDraft();
    showControls({
      brushMaskUndo: { disabled: !painting.canUndo },
      brushMaskRedo: { disabled: !painting.canRedo },
    });
  }

  function startStroke(press: PointerEvent): void {
    // Only the main button draws, and a second finger's press is ignored while a stroke runs.
    if (press.button !== 0 || stroke || !edited) return;
    const brush = readBrush();
    if (!brush) return;
    press.preventDefault();
    const { painting } = edited;
    if (!painting.begin(brush, pointOf(press))) {
      say(limitText());
      return;
    }
    say('');
    changed();
    // Repaints everything, since thinning or dropping a stroke can change pixels far from its last
    // piece.
    const clear = () => {
      stroke = null;
      changed();
    };
    stroke = startDrag(press, {
      follow: extendStroke,
      move() {},
      clear,
      end: () => void painting.thin(canvas),
      restore: () => painting.drop(),
      endings: { cancel: 'restore', blur: 'restore' },
    });
  }

  /** Takes every position of the pointer, also those between two frames. */
  function extendStroke(move: PointerEvent): void {
    if (!edited) return;
    const { painting } = edited;
    const between = move.getCoalescedEvents();
    // An event may carry no coalesced positions, as those made by scripts do; then the event
    // itself is the one position.
    for (const event of between.length ? between : [move]) {
      const point = pointOf(event);
      const { size, points } = painting.mask.strokes.at(-1)!;
      const before = points.at(-1)!;
      const [x, y] = [(point[0] - before[0]) * canvas.width, (point[1] - before[1]) * canvas.height];
      // Measured from the last point kept, so slow moves add up: on a canvas 400 wide, a step of
      // 0.002 is 0.8 pixels and is skipped, but after a second one the distance is 1.6 and the
      // point is taken.
      if (Math.hypot(x, y) < 1) continue;
      if (!painting.extend(point)) {
        // A full stroke is first thinned to make room, and the point tried again. Only if that
        // fails does the person hear of the limit, and the remaining positions are dropped.
        if (!painting.thin(canvas) || !painting.extend(point)) {
          say(limitText());
          break;
        }
        changed();
      }
      changed(segmentArea(before, points.at(-1)!, size, canvas));
    }
  }

  function pointOf({ clientX, clientY }: PointerEvent): PicturePoint {
    // Gives fractions of the canvas as displayed, which hold at any resolution: in a box 200 wide
    // at left 50, clientX 150 is 0.5.
    const { left, top, width, height } = canvas.getBoundingClientRect();
    return inReach([(clientX - left) / width, (clientY - top) / height]);
  }

  /** Runs a step of the dialog's own history, unless somebody draws. */
  function step(run: (painting: Painting) => void): void {
    if (stroke || !edited) return;
    run(edited.painting);
    say('');
    changed();
  }

  function apply(): void {
    if (stroke || !edited) return;
    const { painting } = edited;
    // Looked up anew, because the document's records may have been replaced since the dialog
    // opened; writing to the held copy would change nothing in the project.
    const clip = stillPictured(edited.clip);
    if (!clip) {
      say(t('프로젝트가 변경되었습니다. 창을 닫고 다시 여세요.'));
      return;
    }
    try {
      // Comes before the clip is touched: if it throws, the clip keeps its old mask and the dialog
      // stays open with the message.
      const mask = normalizeBrushMask(painting.mask)!;
      // A full mask without strokes hides nothing, so the clip goes back to having no mask at all.
      if (mask.base === 'full' && !mask.strokes.length) delete clip.brushMask;
      else clip.brushMask = mask;
    } catch (error) {
      say(messageForPeople(error));
      return;
    }
    dialog.close();
    recordEdit();
  }

  /** Escape means many things: one press too many must not cost what took minutes to paint. */
  async function leave(): Promise<void> {
    const text = t('칠한 내용을 적용하지 않고 닫을까요? 닫으면 사라집니다.');
    if (await askConsent({ text }, t('버리기'))) dialog.close();
  }

  function close(): void {
    // Must come first: ending a drag can ask for another repaint through `clear`, which the next
    // line then cancels.
    stroke?.end();
    cancelAnimationFrame(repaint);
    repaint = 0;
    dirty = null;
    edited = null;
    endDraft();
    view.close();
  }

  const undo = () => step((painting) => painting.undo());
  const redo = () => step((painting) => painting.redo());
  canvas.addEventListener('pointerdown', startStroke);
  control('brushMaskUndo').addEventListener('click', undo);
  control('brushMaskRedo').addEventListener('click', redo);
  control('brushMaskFull').addEventListener('click', () => step((painting) => painting.reset('full')));
  control('brushMaskEmpty').addEventListener('click', () => step((painting) => painting.reset('empty')));
  control('brushMaskCancel').addEventListener('click', () => dialog.close());
  control('brushMaskApply').addEventListener('click', apply);
  onDialogClosed(dialog, close);
  dialog.addEventListener('keydown', (event) => {
    // Keeps keys typed in the dialog from handlers further up the page, so Ctrl+Z steps through
    // the painting and not also through the project.
    event.stopPropagation();
    // With nothing to undo, Escape is left to the browser, which closes the dialog itself.
    if (event.key === 'Escape' && edited?.painting.canUndo) {
      event.preventDefault();
      void leave();
    }
    if (!event.ctrlKey && !event.metaKey) return;
    const key = letterKey(event);
    if (key !== 'z' && key !== 'y') return;
    event.preventDefault();
    if (key === 'y' || event.shiftKey) redo();
    else undo();
  });
  control('brushMaskOpen').addEventListener('click', () => void open().catch(showError));
}

/** The whole pixels that one piece of a stroke may change. */
function segmentArea(
  [u, v]: PicturePoint,
  [toU, toV]: PicturePoint,
  size: number,
  { width, height }: Size,
): Rect {
  // Half the brush and two pixels to spare for soft edges. On 400 by 200 with size 0.08 that is
  // 10, so a piece from u = 0.25 to 0.5 covers x from 90 to 210.
  const reach = (size * Math.min(width, height)) / 2 + 2;
  const x = Math.floor(Math.min(u, toU) * width - reach);
  const y = Math.floor(Math.min(v, toV) * height - reach);
  return {
    x,
    y,
    width: Math.ceil(Math.max(u, toU) * width + reach) - x,
    height: Math.ceil(Math.max(v, toV) * height + reach) - y,
  };
}

const limitText = () => t('붓 마스크 한도에 도달했습니다. 획을 실행 취소하거나 초기화하세요.');

/** Null when a field is wrong, which then says so. */
function readBrush(): Omit<BrushStroke, 'points'> | null {
  const [size, opacity] = ['brushMaskSize', 'brushMaskOpacity'].map((id) => control<HTMLInputElement>(id));
  // Stops at the first wrong field, so only one message is shown at a time.
  if (!size!.reportValidity() || !opacity!.reportValidity()) return null;
  const { value: mode } = control<HTMLSelectElement>('brushMaskMode');
  // Percentages become fractions: 8 is 0.08 of the shorter side. Full opacity is left out rather
  // than stored as 1, because `joinedStrokes` joins only strokes without an opacity.
  return {
    mode: mode as BrushStroke['mode'],
    size: size!.valueAsNumber / 100,
    ...(opacity!.valueAsNumber < 100 && { opacity: opacity!.valueAsNumber / 100 }),
  };
}
