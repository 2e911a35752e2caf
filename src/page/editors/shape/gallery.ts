/** The tiles of the library that add a text box or a shape. */
import { shapeVertices } from '#core/graphics/shape/shape-geometry.ts';
import {
  normalizeShape,
  patchShape,
  REGULAR_SHAPES,
  SHAPE_PRESETS,
  shapePreset,
} from '#core/graphics/shape/shapes.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { control } from '../../kit/elements.ts';
import { icon } from '../../kit/icons.ts';
import { panels } from '../../session/panels.ts';
import { showError } from '../../session/status.ts';
import { svgElement } from '../../stage/svg-element.ts';
import { addShape } from './add-shape.ts';

/** Polygons of other numbers of sides are one change in the panel away. */
const LEFT_OUT: ReadonlySet<string> = new Set(['pentagon', 'hexagon', 'heptagon', 'octagon', 'decagon']);
/**
 * `nameTiles` relies on the buttons being made from this list in the same order.
 */
const TILES = SHAPE_PRESETS.filter(({ id }) => !LEFT_OUT.has(id));
/**
 * The view box of the icons adds a margin of 2 on each side to this: 2 + 24 + 2 = 28.
 */
const ICON_SIZE = 24;

export function installGallery(): void {
  // The text editor is looked up at the click, so it needn't be there when the gallery is
  // installed.
  const text = tile(icon('text'), () => panels.textEditor?.add());
  const shapes = TILES.map(({ id }) => tile(shapeIcon(id), () => addPreset(id)));
  control('shapePresetGallery').replaceChildren(text, ...shapes);

  // Only titles and labels are set again when the language changes; the buttons stay, and with
  // them their listeners.
  function nameTiles(): void {
    const add = t('텍스트 박스 추가');
    Object.assign(text, { title: `${add}\n${t('뷰포트에 텍스트를 입력합니다.')}`, ariaLabel: add });
    for (const [index, { label }] of TILES.entries()) {
      const name = t(label);
      Object.assign(shapes[index]!, {
        title: `${name}\n${t('이 도형을 캔버스에 추가합니다.')}`,
        ariaLabel: t('{0} 추가', name),
      });
    }
  }
  nameTiles();
  onLocaleChange(nameTiles);
}

/**
 * An error that `add` throws ends here and is shown, so one tile that fails doesn't affect the
 * others.
 */
function tile(picture: SVGElement, add: () => void): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.append(picture);
  button.addEventListener('click', () => {
    try {
      add();
    } catch (error) {
      showError(error);
    }
  });
  return button;
}

/**
 * The preset gives the form; its colours are overridden by a white fill without an outline. It is
 * normalized first because the type, which decides on `regular`, is read from the complete record.
 */
function addPreset(id: string): void {
  const shape = normalizeShape(shapePreset(id));
  addShape(
    patchShape(shape, {
      regular: REGULAR_SHAPES.includes(shape.type),
      fill: '#ffffff',
      fillEnabled: true,
      strokeEnabled: false,
    }),
  );
}

/**
 * The size comes after the preset's own, so each icon is drawn in the same square. A rounded
 * rectangle gets a fixed radius of 3, since the real one is meant for a shape of full size.
 */
function shapeIcon(id: string): SVGSVGElement {
  const shape = normalizeShape({ ...shapePreset(id), width: ICON_SIZE, height: ICON_SIZE });
  const picture = svgElement('svg', { class: 'shape-icon', viewBox: '-2 -2 28 28', 'aria-hidden': 'true' });
  const half = ICON_SIZE / 2;
  const size = { width: ICON_SIZE, height: ICON_SIZE };
  picture.append(
    shape.type === 'ellipse'
      ? svgElement('ellipse', { cx: half, cy: half, rx: half, ry: half })
      : shape.type === 'rectangle'
        ? svgElement('rect', { ...size, rx: shape.outerRadius ? 3 : 0 })
        : svgElement('polygon', { points: shapeVertices(shape).join(' ') }),
  );
  return picture;
}
