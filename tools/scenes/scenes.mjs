/** The scenes that are drawn: one shader of the same name each. */

const wide = { width: 1600, height: 900 };

/** @type {Record<string, { width: number, height: number, samples: number, moment?: number, quality?: number }>} */
export const photos = {
  'desert-dunes': { ...wide, samples: 16 },
  'night-market': { width: 900, height: 1600, samples: 40 },
  'concrete-curve': { ...wide, samples: 32 },
  'coffee-table': { ...wide, samples: 40 },
  'mountain-lake': { ...wide, samples: 8 },
  'misty-road': { ...wide, samples: 12 },
  'bay-beach': { ...wide, samples: 8 },
  'forest-rays': { ...wide, samples: 24 },
  'rain-window': { ...wide, samples: 12 },
  'desert-stars': { ...wide, samples: 12 },
};

/**
 * Frames come 30 a second. A scene without fine detail may be drawn smaller than the film is.
 * @type {Record<string, { frames: number, samples: number, quality: number, width?: number }>}
 */
export const videos = {
  'aurora-timelapse': { frames: 180, samples: 2, quality: 21, width: 800 },
  'ocean-waves': { frames: 209, samples: 3, quality: 25 },
  'snow-evergreens': { frames: 210, samples: 2, quality: 23, width: 800 },
  'city-night': { frames: 210, samples: 2, quality: 31 },
  'reef-fish': { frames: 210, samples: 2, quality: 21, width: 640 },
  'desert-road': { frames: 210, samples: 4, quality: 23 },
  'beach-sunset': { frames: 155, samples: 3, quality: 22 },
  galaxy: { frames: 210, samples: 2, quality: 22 },
};
