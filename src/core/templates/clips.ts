/** The clips that templates are made of, in the short form of a project. */
import type { AgentClip, AgentRange } from '../agent/agent-form.ts';
import { roundTo } from '../base/checks.ts';
import { LIGHT_LOOKS } from '../effects/looks/light.ts';
import type { ClipLight, Effect, Lamp, LightLook, Shadow, TransitionMotion } from '../records/effects.ts';
import type { ShapeRecord, TextRecord } from '../records/graphics.ts';
import type { Size, Track } from '../records/project.ts';

/** Records that leave out what stays at its default. */
interface ShortRecords {
  text?: Partial<TextRecord>;
  shape?: Partial<ShapeRecord>;
  lamp?: Partial<Lamp>;
  shadow?: Partial<Shadow>;
}
export type TemplateClip = Omit<AgentClip, keyof ShortRecords> & ShortRecords;

export interface TemplateProject extends Partial<Size> {
  name: string;
  duration: number;
  tracks?: Pick<Track, 'id' | 'groupId'>[];
  layers: TemplateClip[];
}

export type Span = readonly [start: number, end: number];
export type Spot = readonly [x: number, y: number];

export const ASSETS = '/image-effects/assets/';
/** The source of clips that draw themselves. */
export const BLANK = `${ASSETS}blank.png`;

export const LANDSCAPE: Readonly<Size> = { width: 1280, height: 720 };
export const PORTRAIT: Readonly<Size> = { width: 720, height: 1280 };

/** Seconds. A file may be shorter: a new project takes what its file has. */
const VIDEO_SECONDS = {
  'aurora-timelapse': 6,
  'ocean-waves': 6.966667,
  'snow-evergreens': 7,
  'city-night': 7,
  'reef-fish': 7,
  'desert-road': 7,
  'beach-sunset': 5.133333,
  galaxy: 7,
} as const;

const round = (value: number) => roundTo(value, 10_000);

/** The part of the canvas that a clip of scale 1 fills. */
const FITTED = 0.8;
/** Covers the canvas with a little to spare, so that no edge shows while the picture moves. */
const OVERLAP = 1.01;

function coverScale(picture: Size, canvas: Size): number {
  const x = canvas.width / picture.width;
  const y = canvas.height / picture.height;
  return round((OVERLAP * Math.max(x, y)) / (FITTED * Math.min(x, y)));
}

export function range(start: number, end: number, effect: Partial<Effect>): AgentRange {
  return { start, end, effect };
}

export function enter(motion: TransitionMotion, start: number, end: number, more: Partial<Effect> = {}) {
  return range(start, end, { preset: 'enter', transitionMotion: motion, ...more });
}

export const fadeIn = (start: number, end: number) => enter('fade', start, end);

export function fadeOut(start: number, end: number, more: Partial<Effect> = {}) {
  return range(start, end, { preset: 'exit', transitionMotion: 'fade', ...more });
}

export function zoom(from: number, to: number, start: number, end: number, more: Partial<Effect> = {}) {
  return range(start, end, { preset: 'zoom', zoomFrom: from, zoomTo: to, curve: 'smooth', ...more });
}

/** Degrees, 0 to the right; canvas pixels. */
export function move(angle: number, distance: number, start: number, end: number) {
  return range(start, end, {
    preset: 'move',
    moveAngle: angle,
    moveDistance: distance,
    curve: 'smooth',
  });
}

export function rotate(
  from: number,
  to: number,
  start: number,
  end: number,
  curve: Effect['curve'] = 'smooth',
) {
  return range(start, end, { preset: 'rotate', rotateFrom: from, rotateTo: to, curve });
}

export function sway(preset: 'float' | 'shake', strength: number, speed: number, start: number, end: number) {
  return range(start, end, { preset, strength, speed });
}

/** A ready-made light with some of its values changed, and others added. */
export function light(
  name: LightLook,
  changes: Partial<ClipLight>,
  start: number,
  end: number,
  more: Partial<Effect> = {},
) {
  const look = LIGHT_LOOKS[name].effect;
  return range(start, end, {
    preset: 'light',
    ...look,
    lightLook: name,
    light: { ...look.light!, ...changes },
    ...more,
  });
}

export function photo(
  id: string,
  name: string,
  [start, end]: Span,
  effects: AgentRange[],
  canvas: Size = LANDSCAPE,
): TemplateClip {
  return {
    id,
    src: `${ASSETS}photos/${name}.jpg`,
    // Every photo has the shape of the canvas that it is for.
    placement: { x: 0, y: 0, scale: coverScale(canvas, canvas) },
    timing: { start, end },
    effects,
  };
}

/** A silent film in the background, which begins anew for as long as it is seen. */
export function video(
  id: string,
  name: keyof typeof VIDEO_SECONDS,
  [start, end]: Span,
  effects: AgentRange[],
): TemplateClip {
  return {
    id,
    src: `${ASSETS}videos/${name}.mp4`,
    placement: { x: 0, y: 0, scale: coverScale({ width: 960, height: 540 }, LANDSCAPE) },
    video: { start: 0, end: VIDEO_SECONDS[name], speed: 1, loop: true, muted: true },
    timing: { start, end },
    effects,
  };
}

export function glow(
  id: string,
  color: string,
  [x, y]: Spot,
  scale: number,
  intensity: number,
  end: number,
): TemplateClip {
  return {
    id,
    name: 'Glow',
    lamp: { kind: 'glow', color, intensity },
    placement: { x, y, scale },
    timing: { start: 0, end },
  };
}

interface Specks {
  color?: string;
  scale?: number;
  intensity?: number;
  end?: number;
  spread?: Spot;
  strength?: number;
  speed?: number;
}

/** Small lights that float in a loose ring: stars, drops, bubbles. */
export function specks(
  prefix: string,
  count: number,
  {
    color = '#ffffff',
    scale = 0.06,
    intensity = 1,
    end = 6,
    spread = [520, 300],
    strength = 0.6,
    speed = 0.8,
  }: Specks,
): TemplateClip[] {
  return Array.from({ length: count }, (_, index) => {
    const angle = (index / count) * 2 * Math.PI;
    const radius = 0.35 + (0.65 * ((37 * index) % 100)) / 100;
    const size = scale * (0.7 + (0.8 * ((53 * index) % 100)) / 100);
    const start = round(0.15 + 0.04 * index);
    const shown = round(start + 0.5);
    return {
      id: `${prefix}${index + 1}`,
      name: 'Glow',
      lamp: { kind: 'glow', color, intensity },
      placement: {
        x: Math.round(Math.cos(angle) * spread[0] * radius),
        y: Math.round(Math.sin(angle) * spread[1] * radius),
        scale: Math.max(0.05, round(size)),
      },
      timing: { start, end },
      effects: [fadeIn(start, shown), sway('float', strength, round(speed + 0.08 * index), shown, end)],
    };
  });
}

/** A shadow that lifts a clip off its background. */
export function softShadow(opacity: number, blur: number, distance: number): Partial<Shadow> {
  return { color: '#000000', opacity, blur, distance, angle: -90 };
}

/**
 * The spot is the text's middle. Lines that belong together share their left edge, which lies 80 pixels inside the canvas,
 * so their spots follow from how wide they are.
 */
export function text(
  id: string,
  content: string,
  style: Partial<TextRecord>,
  [x, y]: Spot,
  [start, end]: Span,
  effects: AgentRange[],
  shadow?: Partial<Shadow>,
): TemplateClip {
  return {
    id,
    text: { content, outlineWidth: 0, ...style },
    placement: { x, y } as TemplateClip['placement'] & object,
    timing: { start, end },
    effects,
    ...(shadow && { shadow }),
  };
}

/** A shape drawn at `size` times its own pixels. */
export function shape(
  id: string,
  name: string,
  style: Partial<ShapeRecord> & Size,
  [x, y]: Spot,
  size: number,
  [start, end]: Span,
  effects: AgentRange[],
  canvas: Size = LANDSCAPE,
): TemplateClip {
  const { width, height } = style;
  const fitted = FITTED * Math.min(canvas.width / width, canvas.height / height);
  return {
    id,
    name,
    shape: { strokeEnabled: false, ...style },
    src: BLANK,
    dimensions: { width, height },
    placement: { x, y, scale: round(size / fitted) },
    timing: { start, end },
    effects,
  };
}
