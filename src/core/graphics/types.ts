/** The records of texts, shapes, paints and sprites. */
export interface AlphaSelection {
  mode: 'image' | 'frame';
  threshold: number;
  padding: number;
}
