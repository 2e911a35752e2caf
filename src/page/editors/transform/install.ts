/**
 * The inspector's transform tab: what a clip looks like apart from its motion. Masks and shadows are editors of their own,
 * which draw around the same clip (shown-clip.ts).
 */
import { isAudioSource } from '#core/clips/playback.ts';
import { showControls } from '../../kit/control-states.ts';
import { forEachDocument, qs, selectedTab } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { active } from '../../session/session.ts';
import { createCornerHandles } from './corner-handles.ts';
import { transformedClip } from './shown-clip.ts';
import { installTransformFields } from './transform-fields.ts';

export function installTransformEditor(): void {
  const panel = qs<HTMLFieldSetElement>('[data-panel="transform"]')!;
  const syncFields = installTransformFields();
  const { overlays, draw, grab } = createCornerHandles(syncFields);

  function drawOverlay(): void {
    const shown = transformedClip();
    // The clip's own handles and the canvas's would lie on the corners.
    forEachDocument(({ body }) => body.classList.toggle('transform-mode', shown !== null));
    draw(shown);
  }

  addEditor({
    tab: { name: 'transform' },
    overlays,
    grab,
    frameDrawn: drawOverlay,
    refresh() {
      const clip = active();
      panel.disabled = !clip || Boolean(clip.focus) || isAudioSource(clip.src);
      drawOverlay();
      if (selectedTab() !== 'transform') return;
      showControls({
        transformNoGl: { hidden: panels.stage?.hasGpu ?? false },
        cropOpen: { disabled: Boolean(clip?.text) },
      });
      syncFields();
    },
  });
}
