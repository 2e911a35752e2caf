/**
 * Every colour of the page, a column for each theme. The build writes them into the page as custom properties
 * (`--panel`, `--clip-video`); styles and drawing code read them from there and name no colour of their own.
 */
const columns = [
  'slate',
  'carbon',
  'solarized-light',
  'rose-pine-dawn',
  'catppuccin-latte',
  'tokyo-night',
  'dracula',
];

type Row = readonly [string, string, string, string, string, string, string];

// biome-ignore format: a table is read by its columns
export const colorTable = {
  // Grounds, from the window's to what floats over the panels.
  page:          ['#e4e6eb', '#0b0c0f', '#e9e2cd', '#ebe3de', '#dce0e8', '#101016', '#191a21'],
  panel:         ['#fafbfc', '#15171b', '#fdf6e3', '#fffaf3', '#eff1f5', '#1a1b26', '#282a36'],
  raised:        ['#ffffff', '#20232a', '#fffbf0', '#fffdfa', '#f9fafc', '#24283b', '#343746'],
  well:          ['#eef0f4', '#0e1013', '#f3ebd5', '#f4ede8', '#e4e7ed', '#14151d', '#20212b'],
  stage:         ['#d3d6dd', '#08090b', '#ded6bf', '#e0d7d2', '#ccd0da', '#0c0c12', '#15161c'],
  // Where the canvas shows nothing.
  canvas:        ['#ffffff', '#1a1c21', '#ffffff', '#ffffff', '#ffffff', '#1d1f2b', '#2b2d3a'],
  line:          ['#dfe2e8', '#23262d', '#ebe2ca', '#efe6df', '#dadee6', '#262838', '#383b4b'],
  'line-strong': ['#c3c8d2', '#3a3f4a', '#d3c9ac', '#d9cdc6', '#bcc0cc', '#3b4261', '#4f5368'],

  text:          ['#1a1d24', '#e8eaef', '#073642', '#3e3a55', '#37394c', '#c8d1f8', '#f8f8f2'],
  soft:          ['#505665', '#a4abb8', '#3e5a63', '#57526f', '#4e5169', '#a9b1d6', '#c3c6d8'],
  faint:         ['#5e6470', '#868d9a', '#4b666c', '#67627c', '#5c5f77', '#858eb9', '#97a1bf'],

  accent:        ['#2860ea', '#6a96ff', '#1c6ba3', '#745a9c', '#7a30dd', '#7aa2f7', '#ff79c6'],
  'on-accent':   ['#ffffff', '#0a0d16', '#ffffff', '#ffffff', '#ffffff', '#11131c', '#21222c'],
  // The logo's.
  brand:         ['#18978d', '#35bbb0', '#18978d', '#18978d', '#18978d', '#35bbb0', '#35bbb0'],
  danger:        ['#c4303a', '#ff7377', '#bd2a26', '#a1435f', '#c30e35', '#f7768e', '#ff7a7a'],
  warm:          ['#925800', '#f5b45a', '#7d5f00', '#865a1c', '#88560f', '#e0af68', '#f1fa8c'],
  good:          ['#23774b', '#4cc38a', '#5b6900', '#286983', '#2d701e', '#9ece6a', '#50fa7b'],

  // What a clip is. White text stands on each of them.
  'clip-video':  ['#3b68dc', '#3760c4', '#2075b0', '#467881', '#1e66f5', '#4468a6', '#477781'],
  'clip-image':  ['#157d72', '#1a776d', '#207c75', '#286983', '#147c82', '#117a66', '#297f3f'],
  'clip-text':   ['#7d54d6', '#6e4cc2', '#6469b6', '#7a6890', '#8839ef', '#78629f', '#7f62a7'],
  'clip-shape':  ['#a85c1b', '#a4591c', '#c04512', '#9d5f5c', '#b94807', '#9a603c', '#8f673c'],
  'clip-audio':  ['#3b7d2c', '#3a762d', '#667600', '#52795a', '#338022', '#587439', '#3a7a33'],
  'clip-lamp':   ['#866c06', '#85690a', '#8a6900', '#986622', '#9a6111', '#84673c', '#6f7340'],
  'clip-group':  ['#5f697b', '#4f5869', '#5a6f76', '#6d6985', '#64677d', '#535c87', '#5a6998'],
  'clip-focus':  ['#b84268', '#a83c60', '#bf3076', '#a05869', '#a04f89', '#ab5063', '#a84f83'],
} as const satisfies Record<string, Row>;

export type ColorName = keyof typeof colorTable;

/** The colours of one theme by their names. */
export function themeColors(theme: string): Record<ColorName, string> {
  const column = columns.indexOf(theme);
  if (column < 0) throw new Error(`No theme "${theme}"`);
  return Object.fromEntries(Object.entries(colorTable).map(([name, row]) => [name, row[column]])) as Record<
    ColorName,
    string
  >;
}

const rule = (selector: string, theme: string, scheme: 'light' | 'dark' | '') => {
  const properties = Object.entries(themeColors(theme)).map(([name, value]) => `--${name}:${value}`);
  return `${selector}{${[scheme && `color-scheme:${scheme}`, ...properties].filter(Boolean).join(';')}}`;
};

/** The light and the dark colours: those that the person chose, else the system's. */
export function systemThemeStyles(): string {
  return [
    rule(':root', 'slate', 'light'),
    `@media(prefers-color-scheme:dark){${rule(':root:not([data-theme="light"])', 'carbon', 'dark')}}`,
    rule(':root[data-theme="dark"]', 'carbon', 'dark'),
  ].join('\n');
}

/** The system's colours by the names of ours. White text stands on clips also there. */
const SYSTEM_COLORS: Readonly<Record<string, readonly ColorName[]>> = {
  Canvas: ['page', 'panel', 'raised', 'stage', 'canvas'],
  'color-mix(in srgb,CanvasText 15%,Canvas)': ['well'],
  CanvasText: ['line', 'line-strong', 'text', 'soft', 'faint', 'danger', 'warm', 'good'],
  Highlight: ['accent'],
  HighlightText: ['on-accent'],
};

/**
 * For people who have the system force its colours on pages. The browser would take away every ground and shadow, and with
 * them what is selected and switched on: with the system's colours as a theme it has nothing to force.
 */
function forcedColorStyles(): string {
  const colors = Object.entries(SYSTEM_COLORS).flatMap(([color, names]) =>
    names.map((name) => `--${name}:${color}`),
  );
  const states = [
    ...['--on:Highlight', '--on-text:HighlightText', '--edge:CanvasText'],
    '--accent-soft:color-mix(in srgb,Highlight 40%,Canvas)',
    // The part of a slider that is left of its thumb.
    '--filled:Highlight',
  ];
  const properties = ['forced-color-adjust:none', ...colors, ...states].join(';');
  // Stronger than the rule of any theme.
  return `@media(forced-colors:active){:root:root:root{${properties}}}`;
}

/** The style sheet that gives the page its colours, in all themes. */
export function themeStyles(): string {
  const palettes = columns.filter((theme) => theme !== 'slate' && theme !== 'carbon');
  return [
    systemThemeStyles(),
    ...palettes.map((theme) => rule(`:root[data-palette="${theme}"]`, theme, '')),
    forcedColorStyles(),
  ].join('\n');
}
