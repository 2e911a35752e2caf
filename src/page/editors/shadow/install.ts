/**
 * Drop shadows: their settings in the transform tab, and a mode in which the stage belongs to the shadow of the selected
 * clip, which is then moved, resized and aligned like a clip of its own.
 */
import { CORNER_KEYS } from '#core/effects/warp/corner-pin.ts';
import { t } from '#core/language/i18n.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, forEachDocument, listen, qs, qsa, selectedTab } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import { draw } from '../../session/refresh.ts';
import { active } from '../../session/session.ts';
import { announceValue, createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { type ShownClip, transformedClip } from '../transform/shown-clip.ts';
import { alignShadow, dragShadow } from './shadow-drags.ts';
import { installShadowFields } from './shadow-fields.ts';
import { shadowGeometry } from './shadow-geometry.ts';

/** The clip whose shadow is edited on the stage. */
let editedId: string | null = null;

/**
 * Builds the overlay once and registers the hooks that keep it current. Whether the mode is on is
 * held in `editedId` alone, which `edit` sets.
 */
export function installShadowEditor(): void {
  const overlay = createCanvasOverlay('shadow-overlay');
  const link = [overlay.line('shadow-link below'), overlay.line('shadow-link')];
  const outline = [overlay.line('shadow-outline below'), overlay.line('shadow-outline')];
  const handles = CORNER_KEYS.map((_, index) =>
    overlay.handle('shadow-handle', t('끌어서 그림자 크기 조절 (Alt: 세밀하게)'), {
      shadowCorner: String(index),
    }),
  );
  for (const handle of handles) handle.ariaLabel = t('그림자 크기');
  const badge = overlay.label('shadow-badge');
  badge.textContent = t('그림자 · 끌어서 이동 (Shift: 가로·세로, Alt: 스냅 끄기) · 정렬 버튼은 원본 기준');

  // Switching the shadow on in the fields also starts editing on the stage, and switching it off
  // ends it.
  const syncFields = installShadowFields((isOn) => edit(isOn));
  control('shadowEdit').addEventListener('click', () => {
    edit(editedId === null);
    draw();
  });
  listen(document, 'keydown', endByKey, true);

  function drawShadow(): void {
    const shown = transformedClip();
    // The mode belongs to one clip: it ends when another clip or none is shown, or when the shadow
    // is gone.
    if (editedId !== null && (shown?.clip.id !== editedId || !shown.clip.shadow)) edit(false);
    drawLines(shown);
  }

  // Not tied to the mode: the lines appear for any shown clip with a shadow and hide when there is
  // no geometry.
  function drawLines(shown: ShownClip | null): void {
    const geometry = shown && shadowGeometry(shown);
    overlay.show(geometry !== null);
    if (!geometry) return;
    const { shadow, clipCentre, centre, corners } = geometry;
    for (const line of link) line.draw([clipCentre, centre]);
    for (const line of outline) line.draw(corners, true);
    const size = Math.round(shadow.size * 100);
    // A handle's index is both its corner in `corners` and its `shadowCorner`, so the orders must
    // agree.
    for (const [index, handle] of handles.entries()) {
      placeOnCanvas(handle, corners[index]!);
      announceValue(handle, size, `${size}%`);
    }
    // The top left of the box around all corners, which also holds for a turned shadow.
    placeOnCanvas(badge, {
      x: Math.min(...corners.map(({ x }) => x)),
      y: Math.min(...corners.map(({ y }) => y)),
    });
  }

  addEditor({
    overlays: [overlay.element],
    projectReplaced: () => edit(false),
    frameDrawn: drawShadow,
    refresh() {
      drawShadow();
      // The fields are synced only while their tab is open; `frameDrawn` leaves them out.
      if (selectedTab() === 'transform') syncFields();
    },
    holdsStage: () => editedId !== null,
    grab(press, { dataset: { shadowCorner } }) {
      if (editedId === null) return null;
      // A press off the handles has no `shadowCorner` and moves the shadow, while "2" resizes it
      // by corner 2.
      return dragShadow(press, shadowCorner === undefined ? null : Number(shadowCorner), syncFields);
    },
    align: (mode) => editedId !== null && alignShadow(mode),
  });
}

/**
 * Asking for the mode without a shadow on the selected clip turns it off instead.
 */
function edit(isOn: boolean): void {
  const clip = active();
  editedId = isOn && clip?.shadow ? clip.id : null;
  const isEdited = editedId !== null;
  forEachDocument(({ body }) => body.classList.toggle('shadow-editing', isEdited));
  for (const button of qsa('#align > [data-align]')) {
    // Built from `ariaLabel` each time, so the suffix never piles up.
    button.title = button.ariaLabel + (isEdited ? t(' · 그림자를 원본 기준으로') : '');
  }
  showControls({
    shadowEdit: {
      pressed: isEdited,
      text: isEdited ? t('그림자 조절 끝내기') : t('뷰포트에서 그림자 조절'),
    },
  });
}

/** Ahead of the page, whose Escape would clear the selection. A dialog that is open takes the key itself. */
function endByKey(event: KeyboardEvent): void {
  if (editedId === null || event.key !== 'Escape' || event.defaultPrevented || qs('dialog[open]')) return;
  // Marks the key as used for handlers that check `defaultPrevented`, as this one does.
  event.preventDefault();
  edit(false);
  draw();
}
