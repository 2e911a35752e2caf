/** Ready-made looks as buttons, each with a small picture of itself. */
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { blankCanvas, contextOf } from '../../draw/canvas.ts';
import { control } from '../../kit/elements.ts';

/** Alpha below which a shadow or glow may be cut off. */
const FAINT = 48;

export interface ReadyLook {
  readonly id: string;
  /** Korean source text. */
  readonly label: string;
}

/**
 * Returns what the panel calls with each refresh. The pictures come one after another once the panel is seen, so that it is
 * there at once.
 */
export function bindLookGrid<L extends ReadyLook>(
  id: string,
  looks: readonly L[],
  draw: (canvas: HTMLCanvasElement, look: L) => void,
  choose: (look: L) => void,
): () => void {
  const names = new Map<L, HTMLElement>();
  function showNames(): void {
    for (const [{ label }, name] of names) {
      name.textContent = t(label);
      name.parentElement!.title = name.textContent;
    }
  }
  onLocaleChange(showNames);

  const undrawn: (() => void)[] = [];
  let isDrawing = false;
  function drawNext(): void {
    isDrawing = undrawn.length > 0 && !control(id).closest('[hidden]');
    if (!isDrawing) return;
    undrawn.shift()!();
    setTimeout(drawNext);
  }

  function build(): void {
    const buttons = looks.map((look) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.dataset.look = look.id;
      const picture = new Image();
      picture.alt = '';
      const name = document.createElement('span');
      names.set(look, name);
      button.append(picture, name);
      button.addEventListener('click', () => choose(look));
      undrawn.push(() => {
        const canvas = blankCanvas();
        draw(canvas, look);
        cropToInk(canvas);
        // Each canvas that shows is a layer of its own to the browser, which every frame of the page would put together.
        picture.src = canvas.toDataURL();
      });
      return button;
    });
    control(id).replaceChildren(...buttons);
    showNames();
  }

  return () => {
    if (!names.size) build();
    if (isDrawing || !undrawn.length) return;
    isDrawing = true;
    // The inspector refreshes its panels before it shows the one of the selected tab.
    setTimeout(drawNext);
  };
}

/** Outlines and glows leave room around a text that would make the picture small. */
function cropToInk(canvas: HTMLCanvasElement): void {
  const context = contextOf(canvas);
  const { width, height } = canvas;
  const { data } = context.getImageData(0, 0, width, height);
  let [left, top, right, bottom] = [width, height, 0, 0];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (data[(y * width + x) * 4 + 3]! < FAINT) continue;
      left = Math.min(left, x);
      top = Math.min(top, y);
      right = Math.max(right, x + 1);
      bottom = Math.max(bottom, y + 1);
    }
  }
  if (right <= left) return;
  const ink = context.getImageData(left, top, right - left, bottom - top);
  canvas.width = ink.width;
  canvas.height = ink.height;
  context.putImageData(ink, 0, 0);
}
