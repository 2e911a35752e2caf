/** The dialog in which parts of a clip's picture are painted away, or back again. */

import type { Layer, Project } from '#core/document/types.ts';
import { normalizeBrushMask } from '#core/effects/looks/mask.ts';
import type { BrushMask, BrushStroke, PicturePoint } from '#core/effects/types.ts';
import { t } from '#core/language/i18n.ts';
import { addBrushStrokes, drawCanvasBrushMask } from '../../draw/brush-mask.ts';
import { blankCanvas, contextOf } from '../../draw/canvas.ts';
import { showControls } from '../../kit/control-states.ts';
import { type Drag, startDrag } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { setPlaying } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { addEditor } from '../../session/editors.ts';
import { active, session } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { shownScene, stageSources } from '../../stage/preview.ts';
import { canBrushMask } from '../mask/mask-shapes.ts';
import { type ClipPicture, clipPicture } from './clip-picture.ts';
import { createPainting, type Painting } from './painting.ts';

/** How strongly hidden parts of the picture show. */
const FAINT = 0.15;

/** What the dialog was opened for. */
interface Edited {
  readonly project: Project;
  readonly clip: Layer;
  readonly picture: ClipPicture;
  readonly painting: Painting;
}

export function installBrushMaskEditor(): void {
  const dialog = control<HTMLDialogElement>('brushMaskDialog');
  const canvas = control<HTMLCanvasElement>('brushMaskCanvas');
  const ink = blankCanvas();
  /** The mask without its last stroke, which is the only one that changes while somebody draws. */
  const settled = blankCanvas();
  let settledFor: BrushMask['strokes'] | null = null;
  let isOpening = false;
  let edited: Edited | null = null;
  let stroke: Drag | null = null;
  let repaint = 0;

  async function open(): Promise<void> {
    const clip = active();
    if (isOpening || dialog.open || !clip || !canBrushMask(clip)) return;
    isOpening = true;
    try {
      setPlaying(false);
      const project = session.state;
      await session.graphicsReady;
      const picture = await clipPicture(clip, shownScene(), stageSources());
      // An undo, an agent or the person was faster.
      if (session.state !== project || active() !== clip) return;
      edited = { project, clip, picture, painting: createPainting(normalizeBrushMask(clip.brushMask)) };
      const { width, height } = picture.whole;
      for (const sized of [canvas, ink, settled]) Object.assign(sized, { width, height });
      canvas.style.setProperty('--aspect', String(width / height));
      say('');
      paint();
      dialog.showModal();
    } finally {
      isOpening = false;
    }
  }

  function say(problem: string): void {
    showControls({ brushMaskError: { text: problem, hidden: !problem } });
  }

  /** Shows a change with the next frame. */
  function changed(): void {
    repaint ||= requestAnimationFrame(paint);
  }

  function paint(): void {
    repaint = 0;
    if (!edited) return;
    const { picture, painting } = edited;
    drawInk(painting.mask);
    const inked = contextOf(ink);
    inked.globalCompositeOperation = 'source-in';
    inked.drawImage(picture.masked, 0, 0);
    inked.globalCompositeOperation = 'source-over';
    const context = canvas.getContext('2d')!;
    context.clearRect(0, 0, canvas.width, canvas.height);
    context.globalAlpha = FAINT;
    context.drawImage(picture.whole, 0, 0);
    context.globalAlpha = 1;
    context.drawImage(ink, 0, 0);
    showControls({
      brushMaskUndo: { disabled: !painting.canUndo },
      brushMaskRedo: { disabled: !painting.canRedo },
    });
  }

  function drawInk(mask: BrushMask): void {
    if (settledFor !== mask.strokes) {
      drawCanvasBrushMask(settled, { ...mask, strokes: mask.strokes.slice(0, -1) });
      settledFor = mask.strokes;
    }
    const context = contextOf(ink);
    context.clearRect(0, 0, ink.width, ink.height);
    context.drawImage(settled, 0, 0);
    addBrushStrokes(context, mask.strokes.slice(-1));
  }

  function startStroke(press: PointerEvent): void {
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
    const clear = () => {
      stroke = null;
      changed();
    };
    stroke = startDrag(press, {
      move: changed,
      clear,
      restore: () => painting.drop(),
      endings: { cancel: 'restore', blur: 'restore' },
    });
  }

  /** Takes every position of the pointer, also those between two frames. */
  function extendStroke(move: PointerEvent): void {
    if (!stroke || !edited || !move.buttons) return;
    const { painting } = edited;
    const between = move.getCoalescedEvents();
    for (const event of between.length ? between : [move]) {
      const point = pointOf(event);
      const [u, v] = painting.mask.strokes.at(-1)!.points.at(-1)!;
      if (Math.hypot((point[0] - u) * canvas.width, (point[1] - v) * canvas.height) < 1) continue;
      if (painting.extend(point)) continue;
      say(limitText());
      break;
    }
    changed();
  }

  function pointOf({ clientX, clientY }: PointerEvent): PicturePoint {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    return [(clientX - left) / width, (clientY - top) / height];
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
    const { project, clip, painting } = edited;
    if (session.state !== project || !project.layers.includes(clip)) {
      say(t('프로젝트가 변경되었습니다. 창을 닫고 다시 여세요.'));
      return;
    }
    try {
      const mask = normalizeBrushMask(painting.mask)!;
      if (mask.base === 'full' && !mask.strokes.length) delete clip.brushMask;
      else clip.brushMask = mask;
    } catch (error) {
      say((error as Error).message);
      return;
    }
    dialog.close();
    recordEdit();
  }

  function close(): void {
    stroke?.end();
    cancelAnimationFrame(repaint);
    repaint = 0;
    edited = null;
    settledFor = null;
    for (const sized of [canvas, ink, settled]) Object.assign(sized, { width: 1, height: 1 });
  }

  const undo = () => step((painting) => painting.undo());
  const redo = () => step((painting) => painting.redo());
  canvas.addEventListener('pointerdown', startStroke);
  canvas.addEventListener('pointermove', extendStroke);
  control('brushMaskUndo').addEventListener('click', undo);
  control('brushMaskRedo').addEventListener('click', redo);
  control('brushMaskFull').addEventListener('click', () => step((painting) => painting.reset('full')));
  control('brushMaskEmpty').addEventListener('click', () => step((painting) => painting.reset('empty')));
  control('brushMaskCancel').addEventListener('click', () => dialog.close());
  control('brushMaskApply').addEventListener('click', apply);
  dialog.addEventListener('close', close);
  dialog.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (!event.ctrlKey && !event.metaKey) return;
    const key = event.key.toLowerCase();
    if (key !== 'z' && key !== 'y') return;
    event.preventDefault();
    if (key === 'y' || event.shiftKey) redo();
    else undo();
  });
  control('brushMaskOpen').addEventListener('click', () => void open().catch(showError));
  addEditor({ name: 'brushMaskEditor' });
}

const limitText = () => t('붓 마스크 한도에 도달했습니다. 획을 실행 취소하거나 초기화하세요.');

/** Null when a field is wrong, which then says so. */
function readBrush(): Omit<BrushStroke, 'points'> | null {
  const [size, opacity] = ['brushMaskSize', 'brushMaskOpacity'].map((id) => control<HTMLInputElement>(id));
  if (!size!.reportValidity() || !opacity!.reportValidity()) return null;
  const { value: mode } = control<HTMLSelectElement>('brushMaskMode');
  return {
    mode: mode as BrushStroke['mode'],
    size: size!.valueAsNumber / 100,
    ...(opacity!.valueAsNumber < 100 && { opacity: opacity!.valueAsNumber / 100 }),
  };
}
