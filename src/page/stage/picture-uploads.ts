/**
 * Puts pictures on the GPU ahead of the frame that shows them. They are decoded off the main thread and uploaded
 * piece by piece, since large pictures and many that appear together would otherwise freeze that frame.
 */
import { isAudioSource } from '#core/clips/playback.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { mediaBlob } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import type { Compositor } from '../gpu/compositor.ts';
import { type FrameSources, isLoaded } from '../gpu/frame-source.ts';
import { duePicture, uploadPicture } from '../gpu/large-pictures.ts';
import { schedulePreview } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import type { StageView } from '../session/stage-view.ts';

/** How many pictures are decoded ahead at the same time. */
const MAX_JOBS = 8;
/** Clips that start within this many seconds are prepared. */
const AHEAD = 1;
/** An element holds the whole file, and loading that keeps the page busy for a moment. More bytes of photos wait for the playhead. */
const LOADED_AT_ONCE = 256 * 2 ** 20;

/** While a project opens, only the pictures at the playhead load; the others follow once it is on screen. */
export function loadPicture({ image, mediaSrc }: StageView): void {
  if (mediaSrc && 'naturalWidth' in image && !image.hasAttribute('src')) image.src = mediaSrc;
}

/** Loads the pictures of all clips, as long as there aren't hundreds of photos. */
export function loadPictures(): void {
  const files = new Set<string>();
  let bytes = 0;
  for (const clip of session.state.layers) {
    const view = session.views.get(clip.id);
    if (!view) continue;
    if (isStill(clip)) {
      if (!files.has(clip.src)) bytes += mediaBlob(clip.src)?.size ?? 0;
      files.add(clip.src);
      if (bytes > LOADED_AT_ONCE) continue;
    }
    loadPicture(view);
  }
}

let isUploading = false;
/** Whether the scene shows a large picture that isn't on the GPU yet. It is on its way then, and the preview drawn again. */
export function awaitsPicture(
  compositor: Compositor,
  nodes: readonly SceneLayer[],
  sources: FrameSources,
): boolean {
  for (const node of nodes) {
    const id = node.sourceId ?? node.id;
    const image = duePicture(compositor, node, sources.get(id));
    if (!image) continue;
    // One at a time, also while the playhead is dragged across many: a large one takes a hundred megabytes.
    if (!isUploading) void upload(compositor, id, image);
    return true;
  }
  return false;
}

async function upload(compositor: Compositor, id: string, image: HTMLImageElement): Promise<void> {
  isUploading = true;
  await uploadPicture(compositor, id, image);
  isUploading = false;
  schedulePreview();
}

/** The clips whose pictures are on their way. */
const jobs = new Set<string>();

/** While playing: prepares the pictures of clips that start soon. */
export function uploadUpcoming(compositor: Compositor, frame: number): void {
  const now = frame / session.state.fps;
  for (const clip of session.state.layers) {
    if (jobs.size >= MAX_JOBS) return;
    const start = clip.timing?.start ?? 0;
    if (start <= now || start > now + AHEAD || !isStill(clip)) continue;
    if (jobs.has(clip.id) || compositor.preloaded(clip.id)) continue;
    const view = session.views.get(clip.id);
    if (view) loadPicture(view);
    const image = imageOf(clip.id);
    if (image && isLoaded(image)) void prepare(compositor, clip.id, image);
  }
}

function isStill(clip: Layer): boolean {
  return !clip.video && !clip.text && !clip.shape && !clip.group && !isAudioSource(clip.src);
}

function imageOf(id: string): HTMLImageElement | null {
  const element = session.views.get(id)?.image;
  return element && 'naturalWidth' in element ? element : null;
}

async function prepare(compositor: Compositor, id: string, image: HTMLImageElement): Promise<void> {
  jobs.add(id);
  await uploadPicture(compositor, id, image);
  jobs.delete(id);
}
