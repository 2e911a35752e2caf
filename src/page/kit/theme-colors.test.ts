/*
 * Checks the colour table by calculation and the style sheet as text, without a browser. Weak
 * pairs are gathered as messages before one assertion, so a failure names them all.
 */
import { expect, test } from 'vitest';
import { type ColorName, themeColors, themeStyles } from './theme-colors.ts';
import { THEMES } from './themes.ts';

/** The contrast of two colours as the accessibility guidelines count it, from 1 to 21. */
function contrast(first: string, second: string): number {
  const luminance = (color: string) => {
    // Takes two hex digits each after the "#", so colours must be written as #rrggbb.
    const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) => {
      const value = Number.parseInt(color.slice(start, start + 2), 16) / 255;
      return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
    });
    // The weights add up to 1: white gives 1, black 0.
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  };
  // Sorted, so the order of the arguments doesn't matter. White and black give 1.05 / 0.05 = 21.
  const [light = 0, dark = 0] = [luminance(first), luminance(second)].sort((a, b) => b - a);
  return (light + 0.05) / (dark + 0.05);
}

const textOn: readonly [text: readonly ColorName[], grounds: readonly ColorName[]][] = [
  [
    ['text', 'soft', 'faint'],
    ['page', 'panel', 'raised', 'well', 'canvas'],
  ],
  [
    ['accent', 'danger', 'warm', 'good'],
    ['panel', 'raised'],
  ],
  [['on-accent'], ['accent']],
];

test.each(THEMES)('$id can be read: text has a contrast of 4.5 on its grounds', ({ id }) => {
  const colors = themeColors(id);
  const weak = textOn.flatMap(([texts, grounds]) =>
    texts.flatMap((text) =>
      grounds
        .filter((ground) => contrast(colors[text], colors[ground]) < 4.5)
        .map((ground) => `${text} on ${ground}: ${contrast(colors[text], colors[ground]).toFixed(2)}`),
    ),
  );
  // Found by prefix: a new clip colour is checked without being listed here.
  const clips = Object.entries(colors).filter(([name]) => name.startsWith('clip-'));
  weak.push(
    ...clips.filter(([, color]) => contrast('#ffffff', color) < 4.5).map(([name]) => `white on ${name}`),
  );
  expect(weak).toEqual([]);
});

test('each theme has a rule of its own in the page', () => {
  const styles = themeStyles();
  for (const { id } of THEMES) expect(styles).toContain(`--panel:${themeColors(id).panel}`);
});

test('where the system forces its colours, every ground, line and text has one of them', () => {
  // The dot stops at a line break, so the forced rule has to stay on one line.
  const [forced = ''] = /@media\(forced-colors:active\).*/.exec(themeStyles()) ?? [];
  // The colon keeps "--line-strong:" from passing for "line". A name added to colorTable needs an
  // entry in SYSTEM_COLORS, unless exempted below.
  const own = Object.keys(themeColors('slate')).filter((name) => !forced.includes(`--${name}:`));
  expect(own.filter((name) => name !== 'brand' && !name.startsWith('clip-'))).toEqual([]);
});
