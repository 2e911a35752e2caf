/** Strokes a line in dashes, whose number may be anything that a document holds. */
import { type RasterContext, withState } from './canvas.ts';

export interface Dashes {
  /** Of dashes and gaps by turns, as a canvas takes them. Without any the line is solid. */
  lengths: readonly number[];
  offset?: number | undefined;
  /** Pixels of the canvas for a unit of the lengths. */
  density: number;
}

export function strokeDashed(
  context: RasterContext,
  line: Path2D,
  { lengths, offset, density }: Dashes,
): void {
  withState(context, () => {
    const tone = lengths.length ? toneOf(lengths, context) : null;
    // Dashes finer than a pixel are one even tone, but a million of them take minutes.
    if (tone && tone.length * density < 1) {
      context.globalAlpha *= tone.share;
    } else {
      context.setLineDash([...lengths]);
      context.lineDashOffset = offset ?? 0;
    }
    context.stroke(line);
  });
}

/** How long the pattern is until it begins anew, and how much of that the dashes and their caps cover. */
function toneOf(lengths: readonly number[], { lineCap, lineWidth }: RasterContext) {
  // An odd number of lengths changes places: what was a dash is a gap the next time.
  const pattern = lengths.length % 2 ? [...lengths, ...lengths] : lengths;
  const length = pattern.reduce((sum, each) => sum + each, 0);
  const cap = lineCap === 'butt' ? 0 : lineWidth;
  const covered = pattern.reduce((sum, each, index) => (index % 2 ? sum : sum + each + cap), 0);
  return { length, share: Math.min(1, covered / length) };
}
