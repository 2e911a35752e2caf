/** How long an undo and a redo take until they are drawn, among few clips and among thousands. */
import { registerMedia } from '#core/media/media-store.ts';
import { installInspector } from '#page/inspector/install.ts';
import { setProxyUrl } from '#page/media/proxy.ts';
import { finishEdit } from '#page/session/commands/commands.ts';
import { stepHistory } from '#page/session/history/history.ts';
import { clipById } from '#page/session/selection-sets.ts';
import { session } from '#page/session/session.ts';
import { installStage } from '#page/stage/install.ts';
import { stagePreview } from '#page/stage/preview.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { type Measurement, measureAsync, ratio } from './measure.ts';
import { buildPage, openClips } from './support/whole-page.ts';

await buildPage();
installStage();
installInspector();
installTimeline();

/** Until the GPU has drawn it. */
async function drawn(): Promise<void> {
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const { gl } = stagePreview()!.compositor;
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
}

async function measureUndo(name: string, clips: number, more: readonly object[] = []): Promise<Measurement> {
  openClips(clips, more);
  // Between all clips, or the drawing of 167 pictures would hide the rest.
  session.frame = 75;
  clipById('clip-5')!.placement.x = 50;
  finishEdit();
  await drawn();
  let delta: 1 | -1 = 1;
  return measureAsync(
    name,
    async () => {
      delta = delta === 1 ? -1 : 1;
      stepHistory(delta);
      await drawn();
    },
    { times: 11 },
  );
}

/** Behind the others, each of a film that has a copy to drag through. */
function filmClips(count: number): object[] {
  const src = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  setProxyUrl(src, 'copy.mp4');
  return Array.from({ length: count }, (_, index) => {
    const timing = { start: 91 + index / 1000, end: 91 + (index + 1) / 1000 };
    return { id: `film-${index}`, trackId: 'films', src, timing, video: { duration: 2 } };
  });
}

const few = await measureUndo('an undo among 10 clips', 10);
const many = await measureUndo('an undo among 5,000 clips', 5000);
ratio('five hundred times the clips', many, few);
const films = await measureUndo('an undo among 1,000 clips of films', 10, filmClips(1000));
const pictures = await measureUndo('an undo among 1,000 of pictures', 1010);
ratio('films against pictures', films, pictures);
