/** The settings of a lamp clip, and the tiles of the library that add one. */

import { identity } from '#core/base/matrix.ts';
import { withinReach } from '#core/clips/placement.ts';
import { DEFAULT_LAMP, LAMP_PRESETS, type LampPresetId, normalizeLamp } from '#core/effects/looks/lamp.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import type { Lamp, LampKind } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type CheckField, type NumberField, type Subject } from '../../kit/fields.ts';
import { icon } from '../../kit/icons.ts';
import { recordEdit, selectedClipIds } from '../../session/commands/commands.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import { draw } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { showRefusal } from '../../session/status.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';
import { spaceOf } from '../../stage/clip-space.ts';
import { stageUnder } from '../guides/guided-range.ts';
import { addLamp, PLACES, PRESETS, placeAt, presetLamp } from './lamp-clips.ts';

const ICONS: Readonly<Record<LampPresetId, string>> = {
  glow: 'sun',
  sunburst: 'lamp-sunburst',
  sparkle: 'fx-light',
  godrays: 'lamp-godrays',
  flare: 'focus',
};

/**
 * The lamps selected besides the one in the panel; clips without a lamp are passed over. Each is
 * the clip's own object, not a copy, so what is written into it is in the project at once. The
 * wrapper gives it the shape that `drawLater` takes.
 */
const otherLamps = () =>
  selectedClipIds().flatMap((id) => {
    const { lamp } = clipById(id)!;
    return lamp && id !== session.selectedId ? [{ lamp }] : [];
  });

/**
 * Puts the written copy in place of the selected clip's lamp and queues its still picture. It
 * needs a selected clip, which `record` has made sure of by returning a lamp.
 */
function setLamp(lamp: Lamp): void {
  active()!.lamp = lamp;
  drawLater({ lamp });
}

/** A copy to write into. The clip's still picture follows only with an undo step. */
const editedLamp: Subject<Lamp> = {
  // Gives nothing when no lamp clip is selected. Values that a saved lamp lacks are filled in from
  // the usual ones, so every field has something to read.
  record() {
    const lamp = active()?.lamp;
    return lamp && { ...DEFAULT_LAMP, ...lamp };
  },
  others: () => otherLamps().map(({ lamp }) => lamp),
  preview(lamp) {
    setLamp(lamp);
    draw();
  },
  // The other lamps are written in place and only have to be queued. All queueing comes before
  // `recordEdit`, because the still pictures are made with the undo step and would otherwise miss
  // it.
  commit(lamp) {
    otherLamps().forEach(drawLater);
    setLamp(lamp);
    return recordEdit();
  },
  refuse: showRefusal,
};

const lampClip: Subject<Layer> = {
  ...editedClip,
  // Stands after the spread to replace its `record`. This one returns the clip itself, so writing
  // a placement changes the project directly.
  record: () => (active()?.lamp ? active() : null),
};

/** Returns what fills the panel from the selected lamp. */
export function installLampPanel(): () => void {
  const looks = control('lampLooks');
  looks.replaceChildren(...PRESETS.map(button));
  control('lampPlaces').replaceChildren(...Object.keys(PLACES).map(button));
  const tiles = PRESETS.map((id) => {
    const tile = button(id);
    tile.append(icon(ICONS[id]));
    tile.addEventListener('click', () => addLamp(id));
    return tile;
  });
  control('lampTools').replaceChildren(...tiles);
  // Has to follow the three `replaceChildren` calls, since it finds the buttons through their
  // containers. A change of language runs it again on the same buttons, so listeners and icons
  // stay.
  nameButtons();
  onLocaleChange(nameButtons);

  const fields = bindFields(editedLamp, {
    numbers: [
      lampNumber('lampIntensity', 'intensity', 100),
      {
        ...lampNumber('lampRays', 'rays', 1),
        // Rays are whole: 12.6 becomes 13 before the lamp checks it. This replaces the `write`
        // that comes with the spread above.
        write: (lamp, count) => change(lamp, { rays: Math.round(count!) }),
      },
      lampNumber('lampRayLength', 'rayLength', 100),
      lampNumber('lampRayWidth', 'rayWidth', 100),
      lampNumber('lampSpin', 'spin', 1),
      lampNumber('lampBeams', 'beams', 100),
      lampNumber('lampBeamLength', 'beamLength', 100),
    ],
    texts: [{ id: 'lampColor', read: ({ color }) => color, write: (lamp, color) => change(lamp, { color }) }],
    checks: [lampCheck('lampGhosts', 'ghosts'), lampCheck('lampShow', 'show')],
    buttons: [
      { id: 'lampLooks', write: (lamp, id) => change(lamp, presetLamp(id as LampPresetId)) },
      {
        id: 'lampKind',
        read: ({ kind }) => kind,
        write: (lamp, kind) => change(lamp, { kind: kind as LampKind }),
      },
      {
        id: 'lampClockwise',
        read: ({ clockwise }) => (clockwise ? 'cw' : 'ccw'),
        write: (lamp, way) => change(lamp, { clockwise: way === 'cw' }),
      },
    ],
  });
  bindFields(lampClip, {
    buttons: [
      {
        id: 'lampPlaces',
        write(clip, id) {
          const { width, height } = session.state;
          const { x, y } = placeAt(id, session.state);
          // Places are meant on the canvas, but a placement is counted inside the clip's group.
          // The offset from the middle becomes a canvas point, goes through the group's space, and
          // becomes an offset again below. For 'off-tl' on 1280 × 720 the canvas point is 640 -
          // 896 = -256 and 360 - 504 = -144.
          const at = stageOf(clip).fromCanvas({ x: width / 2 + x, y: height / 2 + y });
          const place = withinReach({ x: at.x - width / 2, y: at.y - height / 2 }, session.state);
          // Only x and y are replaced; scale and the rest of the placement stay.
          clip.placement = { ...clip.placement, ...place };
        },
      },
    ],
  });

  return () => {
    const clip = lampClip.record();
    const lamp = editedLamp.record();
    // Without a selected lamp the panel keeps what it last showed.
    if (!clip || !lamp) return;
    showControls({
      lampRayFields: { hidden: lamp.kind === 'glow' },
      lampGhostsField: { hidden: lamp.kind !== 'flare' },
      lampPlaceHint: { text: isOffCanvas(clip) ? offCanvasHint() : '' },
    });
    fields.sync();
  };
}

function button(value: string): HTMLButtonElement {
  const element = document.createElement('button');
  // A button without a type would submit a form around it.
  element.type = 'button';
  // The value is the id of a preset or place, by which `nameButtons` finds the label.
  element.dataset.value = value;
  return element;
}

function nameButtons(): void {
  const buttons = (id: string) => control(id).querySelectorAll('button');
  for (const look of buttons('lampLooks')) {
    const { label, note } = LAMP_PRESETS[look.dataset.value as LampPresetId];
    Object.assign(look, { textContent: label, title: note });
  }
  for (const tile of buttons('lampTools')) {
    const { label, note } = LAMP_PRESETS[tile.dataset.value as LampPresetId];
    // Tiles hold an icon as a child. Setting `textContent`, as for the looks, would remove it, so
    // the name goes into the label and the tooltip.
    Object.assign(tile, { ariaLabel: label, title: `${label}\n${note}` });
  }
  for (const place of buttons('lampPlaces')) place.textContent = PLACES[place.dataset.value!]!.label;
}

/** Throws for a value that no lamp can have. */
function change(lamp: Lamp, patch: Partial<Lamp>): void {
  // The check runs on a merged copy before anything is assigned, so a refused value leaves the
  // lamp as it was. Assigning into the same object is what lets one write serve both the edited
  // copy and the other selected lamps.
  Object.assign(lamp, normalizeLamp({ ...lamp, ...patch }));
}

/**
 * The field shows the saved value times `factor`: 200 typed at a factor of 100 is saved as 2.
 */
function lampNumber(
  id: string,
  key: 'intensity' | 'rays' | 'rayLength' | 'rayWidth' | 'spin' | 'beams' | 'beamLength',
  factor: number,
): NumberField<Lamp> {
  return {
    id,
    slider: `${id}Range`,
    factor,
    digits: 2,
    // The lamp itself says what a value may be.
    limits: [-Infinity, Infinity],
    read: (lamp) => lamp[key],
    write: (lamp, value) => change(lamp, { [key]: value }),
  };
}

function lampCheck(id: string, key: 'ghosts' | 'show'): CheckField<Lamp> {
  return { id, read: (lamp) => lamp[key], write: (lamp, isOn) => change(lamp, { [key]: isOn }) };
}

/** Lamps are placed on the canvas, wherever their group has been moved. */
const stageOf = (clip: Layer) => stageUnder(clip) ?? spaceOf(identity());

/**
 * Goes by the lamp's middle alone, after its group's move, turn and scale. A middle exactly on the
 * edge still counts as on the canvas: ungrouped on a width of 1280, x = -640 is on it and -641 is
 * off.
 */
function isOffCanvas(clip: Layer): boolean {
  const { width, height } = session.state;
  const { x, y } = clip.placement;
  const at = stageOf(clip).toCanvas({ x: width / 2 + x, y: height / 2 + y });
  return at.x < 0 || at.x > width || at.y < 0 || at.y > height;
}

/**
 * A function, so that the text is looked up in the current language each time it is shown.
 */
const offCanvasHint = () =>
  t('지금 화면 밖에 있습니다. 캔버스 가장자리의 화살표 표시를 끌어 옮길 수 있습니다.');
