/**
 * Shows every effect, look, lamp, transition, word art and shape at three moments, for people to look at.
 * `npm run gallery` serves it; `?only=Lamps` shows one section.
 */
import '#page/draw/fonts.css';
import { alphaChannel, alphaGeometry, rememberContour } from '#core/clips/alpha-geometry.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { loadTextFonts } from '#page/draw/fonts.ts';
import { drawTextCanvas } from '#page/draw/text-canvas.ts';
import { createCompositor } from '#page/gpu/compositor.ts';
import type { FrameSource } from '#page/gpu/frame-source.ts';
import { type Card, FIGURE, PICTURES, STAGE, sections } from './cards.ts';

/**
 * Shares of the way from the first frame to the last. With 60 frames the last index is 59, which
 * gives frames 6, 30 and 53.
 */
const MOMENTS = [0.1, 0.5, 0.9];
/**
 * Sizes the compositor's canvas and its view together, so a larger value renders finer pictures
 * without changing what is in them.
 */
const SCALE = 1;

function painted(
  { width, height }: typeof STAGE,
  paint: (context: OffscreenCanvasRenderingContext2D) => void,
) {
  const canvas = new OffscreenCanvas(width, height);
  paint(canvas.getContext('2d')!);
  return canvas;
}

/** A figure with a face, arms and a hole, so that turns, outlines and light show. */
const figure = painted(FIGURE, (context) => {
  // The order of painting matters: the face covers the body, and the hole is cleared last, since a
  // later fill could close it. The cleared square is transparent, so it counts in the traced
  // outline. The arc's end of 7 is just over a full turn of about 6.28, which closes the circle.
  context.fillStyle = '#e2574c';
  context.beginPath();
  context.roundRect(110, 150, 140, 170, 40);
  context.roundRect(30, 170, 300, 44, 22);
  context.fill();
  context.fillStyle = '#f4c542';
  context.beginPath();
  context.arc(180, 90, 70, 0, 7);
  context.fill();
  context.fillStyle = '#2b2d42';
  for (const x of [155, 205]) context.fillRect(x - 6, 70, 12, 22);
  context.fillRect(150, 112, 60, 8);
  context.clearRect(165, 240, 30, 30);
});

const scenery = painted(STAGE, (context) => {
  const sky = context.createLinearGradient(0, 0, 0, 360);
  sky.addColorStop(0, '#3d7bd9');
  sky.addColorStop(1, '#cfe3f7');
  context.fillStyle = sky;
  context.fillRect(0, 0, 640, 360);
  context.fillStyle = '#3f7d4e';
  context.beginPath();
  // Both centres lie below the lower edge at 360, so only the tops show, at heights 260 and 230.
  context.ellipse(160, 380, 320, 120, 0, 0, 7);
  context.ellipse(540, 390, 260, 160, 0, 0, 7);
  context.fill();
});

const pictures = new Map<string, OffscreenCanvas>([
  [PICTURES.figure, figure],
  [PICTURES.scenery, scenery],
  [PICTURES.film, figure],
]);

/** Pins need the picture's exact outline, shapes that follow it a simpler one. */
function traceFigure(): void {
  const { width, height } = FIGURE;
  const pixels = figure.getContext('2d')!.getImageData(0, 0, width, height).data;
  for (const tolerance of [0, 1]) {
    // Threshold and tolerance are part of what the outline is remembered under, so they have to
    // equal those in a clip's `followContour`.
    const outline = alphaGeometry(alphaChannel(pixels), width, height, 8, tolerance);
    rememberContour(PICTURES.figure, 8, tolerance, { ...outline, width, height });
  }
}

/**
 * One compositor serves all cards, so each picture has to be copied away before the next render.
 */
const compositor = createCompositor(new OffscreenCanvas(STAGE.width * SCALE, STAGE.height * SCALE));

/** Texts are as large as they are drawn. */
function measureTexts({ project }: Card): void {
  for (const layer of project.layers) {
    // Writes into the card's project, so it has to run before `sceneFrame` reads the layers, and
    // after the fonts have loaded, or the size would come from a fallback font.
    if (layer.text) layer.dimensions = drawTextCanvas(new OffscreenCanvas(1, 1), layer.text, project.width);
  }
}

function draw(card: Card, strip: HTMLCanvasElement): void {
  const { project } = card;
  measureTexts(card);
  const sources = new Map<string, FrameSource>();
  for (const { id, src } of project.layers) {
    const element = pictures.get(src);
    if (element) sources.set(id, { element, video: src === PICTURES.film });
  }
  const context = strip.getContext('2d')!;
  // Three panes of 504 by 282, close to the shape of the stage.
  const width = strip.width / MOMENTS.length;
  for (const [index, moment] of MOMENTS.entries()) {
    const scene = sceneFrame(project, Math.round(moment * (project.durationInFrames - 1)));
    compositor.render(scene, sources, { view: { scale: SCALE, x: 0, y: 0 } });
    context.drawImage(compositor.canvas, index * width, 0, width, strip.height);
  }
  compositor.forget(new Set());
}

function show(card: Card, into: HTMLElement): void {
  const strip = document.createElement('canvas');
  strip.width = 1512;
  strip.height = 282;
  const caption = document.createElement('figcaption');
  caption.textContent = card.name;
  const element = document.createElement('figure');
  element.append(strip, caption);
  into.append(element);
  // A card that fails shows its error in the caption and keeps the moments drawn so far; the cards
  // after it still run.
  try {
    draw(card, strip);
  } catch (error) {
    caption.className = 'failed';
    caption.textContent += `: ${error}`;
  }
}

traceFigure();
const main = document.querySelector('main')!;
const only = new URLSearchParams(location.search).get('only');
for (const { name, cards } of sections) {
  // A missing or empty `only` shows everything, and a name that matches no section shows nothing.
  if (only && only !== name) continue;
  const heading = document.createElement('h2');
  heading.textContent = name;
  const grid = document.createElement('div');
  grid.className = 'cards';
  main.append(heading, grid);
  const list = cards();
  // Waits for the fonts of the whole section before its first card is drawn. Layers without text
  // drop out through the empty array.
  await loadTextFonts(list.flatMap(({ project }) => project.layers.flatMap(({ text }) => text ?? [])));
  for (const card of list) {
    show(card, grid);
    // Let the page show what is done.
    await new Promise((resolve) => setTimeout(resolve));
  }
}
// Set once the last card is through, even if some of them failed, so a script can wait for it.
document.body.dataset.done = '';
