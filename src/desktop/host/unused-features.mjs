/** The switch that spares the browser what the editor never shows. Of several such switches only the last one counts. */
export const withoutUnusedFeatures = `--disable-features=${[
  'MediaRouter',
  'OptimizationHints',
  // The address bar's suggestions: two hidden pages for each window, which take seconds of processor time to load.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
].join(',')}`;
