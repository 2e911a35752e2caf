/** Finds an installed Chromium-like browser, and names the switches that our tests and tools start it with. */
import { withoutUnusedFeatures } from '../src/desktop/host/unused-features.mjs';

export { findChromium, findProgram } from '../src/desktop/host/find-chromium.mjs';

export const browserArguments = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  // That one draws WebGL. Panels and windows are put together several times faster without it.
  '--disable-gpu-rasterization',
  '--disable-gpu-compositing',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // Each test's pages go before any other could use the process that the browser keeps ready.
  `${withoutUnusedFeatures},SpareRendererForSitePerProcess`,
];
