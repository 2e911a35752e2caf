/** What a blur goes by where its effect doesn't say it. */
export const BLUR_DEFAULTS = {
  blurFrom: 10,
  blurAngle: 0,
  motionStrength: 1,
  motionMax: 40,
  focusX: 0.5,
  focusY: 0.5,
  focusRadius: 160,
  focusFeather: 80,
} as const;
