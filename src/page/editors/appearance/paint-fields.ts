/** The gradient and the texture that texts and shapes are painted with. Their controls stand in both panels. */
import type { Paint } from '#core/graphics/types.ts';
import { bindFields, type Fields, fieldsOf, type Subject } from '../../kit/fields.ts';

const { number, text, optionalColor } = fieldsOf<Paint>();

const inRange = { ignoresOutside: true, empty: 0 } as const;
const withGradient = { state: ({ colorTo }: Paint) => ({ disabled: colorTo === null }) };
const withTexture = { state: ({ texture }: Paint) => ({ disabled: texture === 'none' }) };
/** The others bring their own colours and sizes. */
const PATTERNS: readonly string[] = ['halftone', 'stripes', 'crosshatch', 'grain', 'grid'];
const withPattern = { state: ({ texture }: Paint) => ({ disabled: !PATTERNS.includes(texture) }) };

/** `prefix` begins the ids of the panel's controls: "text" or "shape". */
export function bindPaintFields(subject: Subject<Paint>, prefix: string): Fields {
  const gradient = optionalColor('Gradient', 'GradientColor', 'colorTo', prefix);
  return bindFields<Paint>(
    subject,
    {
      checks: [gradient.check],
      numbers: [
        number('GradientAngle', 'gradientAngle', { ...inRange, ...withGradient }),
        number('TextureOpacity', 'textureOpacity', { ...inRange, ...withTexture }),
        number('TextureAngle', 'textureAngle', { ...inRange, ...withTexture }),
        number('TextureScale', 'textureScale', { ...inRange, ...withPattern }),
      ],
      texts: [
        gradient.color,
        text('GradientType', 'gradientType', withGradient),
        text('Texture', 'texture'),
        text('TextureColor', 'textureColor', withPattern),
      ],
    },
    prefix,
  );
}
