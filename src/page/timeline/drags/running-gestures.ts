/**
 * What the pointer is doing on the timeline beside `session.timelineDrag`, for those who wait for it. Each field is set
 * by the module that runs the gesture.
 */
export const runningGestures = {
  /** An asset or a track is being dragged over the page. */
  itemDrag: false,
  /** Tells whether a gesture goes on that scrolls the timeline when the pointer comes near its edge. */
  edgeScroll: (): boolean => false,
  /** The timeline is being zoomed, and lays its panes out itself. */
  zoom: false,
};
