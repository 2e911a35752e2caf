/** Makes one picture of the still clips that are picked together. */
import {
  type MergedPicture,
  mergeClips,
  mergedPicture,
  mergeProblem,
  mergeStage,
} from '#core/edits/merge-clips.ts';
import { encodeBase64 } from '#core/formats/base64.ts';
import { t } from '#core/language/i18n.ts';
import type { Project } from '#core/records/project.ts';
import { renderFrames } from '../../export/frame-renderer.ts';
import { control } from '../../kit/elements.ts';
import { ensureAssets } from '../../library/render.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { shownFrame } from '../../session/clock.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { panels } from '../../session/panels.ts';
import { selectAlone } from '../../session/selection.ts';
import { selectionSet } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';

/** Characters of a picture that a document still takes. */
const MAX_LENGTH = 28 * 1024 * 1024;

/**
 * Both buttons and the panel hook share one function, which shows a failure instead of leaving a
 * rejected promise.
 */
export function installMerge(): void {
  const merge = () => void mergeSelected().catch(showError);
  control('mergeLayers').addEventListener('click', merge);
  control('groupMerge').addEventListener('click', merge);
  panels.clipMerge = { merge };
}

/** Shows why not when it can't. */
export async function mergeSelected(): Promise<void> {
  // A copy, because the selection may change while the picture is being drawn.
  const picked = new Set(selectionSet());
  const { state } = session;
  // Filtering the layers keeps their order in the project, whatever the order in which they were
  // picked.
  const clips = state.layers.filter((clip) => picked.has(clip.id));
  if (clips.length < 2) return;
  const problem = mergeProblem(state, clips);
  if (problem) {
    status(problem);
    return;
  }
  // Taken as text before the wait, so that later edits to the same objects can't alter it.
  const before = JSON.stringify(clips);
  const picture = mergedPicture(state, clips);
  const frame = shownFrame();
  const src = await workOut(() => drawMerged(mergeStage(state, clips, frame), picture));
  const live = session.state.layers.filter((clip) => picked.has(clip.id));
  // An edited, removed or reordered clip makes the texts differ. The picture would then show an
  // old state, so it is dropped and the project stays as it is.
  if (JSON.stringify(live) !== before) {
    status(t('합치는 동안 클립이 바뀌어 그대로 두었습니다. 다시 합치세요.'));
    return;
  }
  ensureAssets();
  const merged = mergeClips(session.state, live, picture, src);
  // Its effects stay where they are, though it may start earlier now.
  session.effectClipTimes.delete(merged.id);
  // Who has turned to another clip while it was drawn stays there.
  if (!session.selectedId || picked.has(session.selectedId)) selectAlone(merged);
  finishEdit(
    t(
      '이미지 {0}개를 한 장으로 합쳤습니다. 맨 위 클립의 효과는 유지되고 보관함에도 추가했습니다. 실행 취소로 되돌릴 수 있습니다.',
      clips.length,
    ),
  );
}

async function drawMerged(stage: Project, picture: MergedPicture): Promise<string> {
  const { width, height, area, density } = picture;
  // Moves the area's top left corner to the canvas's origin: with area.x at -40 and a density of
  // 2, x becomes 80.
  const view = { scale: density, x: -area.x * density, y: -area.y * density };
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const options = { canvas, mediaUrl, view, needsFonts: true };
  // Frame 0 is enough, since the playhead's frame has already gone into the stage.
  const [png] = await renderFrames(stage, [0], options);
  const src = `data:image/png;base64,${encodeBase64(new Uint8Array(await png!.arrayBuffer()))}`;
  // The limit counts characters of the data URL. Base64 takes four for three bytes, so a PNG of
  // about 21 MiB still fits.
  if (src.length <= MAX_LENGTH) return src;
  throw new Error(t('합친 이미지가 너무 큽니다. 크기를 줄여 다시 시도하세요.'));
}
