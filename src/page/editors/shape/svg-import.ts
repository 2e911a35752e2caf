/** Brings the outlines of an SVG file in as a shape clip. */
import { LARGEST_SVG, shapeFromSvg } from '#core/graphics/svg/svg-shape.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { session } from '../../session/session.ts';
import { addShape } from './add-shape.ts';

/** The largest an imported drawing gets, in canvas pixels. */
const ROOM = { width: 800, height: 600 };

/** What the file doesn't say. */
const USUAL: Partial<ShapeRecord> = { fill: '#76a9ff', stroke: '#ffffff', strokeEnabled: false };

export async function importSvg(file: File): Promise<void> {
  if (file.size > LARGEST_SVG) throw new Error(t('SVG 파일은 4MB 이하만 가져올 수 있습니다.'));
  const text = decodeAnyText(new Uint8Array(await workOut(() => file.arrayBuffer())));
  const { width, height } = session.state;
  const { vimbrelShape, aspect, ...shape } = shapeFromSvg(text, {
    maxWidth: Math.min(ROOM.width, width),
    maxHeight: Math.min(ROOM.height, height),
  });
  addShape(vimbrelShape ?? { ...USUAL, ...shape, type: 'path' });
}
