/** Puppet pins: they hold a still picture in places and pull it in others. */
import { withPinPreview } from '#core/effects/warp/pin-deform.ts';
import { control, isElement, listen } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { choice, pinsOnStage, selectedPins, wantedPreview } from './edited-pins.ts';
import { grabPin } from './gestures.ts';
import { createPinOverlay } from './overlay.ts';
import { installPinPanel, removePin } from './pin-panel.ts';
import { pinnedPicture } from './pinned-picture.ts';
import { enterKeys } from './poses.ts';
import { forgetStyles } from './style-undo.ts';

/**
 * Connects three parts that show the same selection: the overlay on the stage, the panel in the
 * effect tab and the editor entry that the session calls. A drawn frame runs update, which finds
 * the pins on stage, builds their mesh and hands it first to the overlay and then to the panel.
 * The panel's own sync calls update as well, so a plain refresh only has to clear the overlay when
 * no pins are left.
 */
export function installPinEditor(): void {
  const overlay = createPinOverlay();
  const showPanel = installPinPanel(update);

  function update(): void {
    const pins = pinsOnStage();
    const picture = pins && pinnedPicture(pins);
    overlay.draw(pins, picture);
    showPanel(picture);
  }

  /** Tells whether there are pins to edit. Without any, the mesh of others goes. */
  function hasPins(): boolean {
    const has = pinsOnStage() !== null;
    if (!has) overlay.draw(null, null);
    return has;
  }

  overlay.element.addEventListener('contextmenu', (event) => {
    const pinId = isElement(event.target) && event.target.closest<HTMLElement>('[data-pin]')?.dataset.pin;
    if (!pinId) return;
    // The browser's menu stays shut over a handle even during a drag, though the pin is then kept.
    event.preventDefault();
    event.stopPropagation();
    const pins = pinsOnStage();
    if (session.drag || !pins) return;
    removePin(pins, pinId);
    recordEdit();
  });
  installComparison();

  panels.pinEditor = { enterKeys: ({ effect }) => enterKeys(effect) };
  addEditor({
    overlays: [overlay.element],
    // The panel brings the mesh up to date too.
    refresh: hasPins,
    frameDrawn() {
      if (hasPins()) update();
    },
    projectReplaced() {
      // The pin choice and the kept styles go by ids, which another project may use again.
      choice.pinId = null;
      forgetStyles();
    },
    withPreview(build) {
      // Without a comparison or a running pull the selection isn't even read, and the scene is
      // built plainly.
      const pins = choice.compares || choice.pulls ? selectedPins() : null;
      const preview = pins && wantedPreview(pins);
      return preview ? withPinPreview(preview, build) : build();
    },
    grab: (press, target) => grabPin(press, target, overlay.area),
  });
}

/** The pose before shows while Alt or its button is held. */
function installComparison(): void {
  const compare = (on: boolean) => {
    // Turning on needs pins on stage, but turning off doesn't, so the comparison can't stay on
    // after the pins have gone.
    if (choice.compares === on || (on && !pinsOnStage())) return;
    choice.compares = on;
    draw();
  };
  listen(document, 'keydown', ({ key, repeat }) => key === 'Alt' && !repeat && compare(true), true);
  listen(document, 'keyup', ({ key }) => key === 'Alt' && compare(false), true);
  // When Alt is used to switch windows, its keyup goes elsewhere, and only the blur ends the
  // comparison.
  listen(window, 'blur', () => compare(false));
  const button = control('pinCompare');
  button.addEventListener('pointerdown', () => compare(true));
  for (const end of ['pointerup', 'pointerleave', 'pointercancel'] as const) {
    button.addEventListener(end, () => compare(false));
  }
}
