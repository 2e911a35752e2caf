/** The camera's settings in the effect tab. */
import { t } from '#core/language/i18n.ts';
import type { FrameZoomView } from '#core/records/effects.ts';
import { addEffectPanel } from '../../inspector/effect/effect-panels.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { pickedWith } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { seekSide } from '../../session/commands/live-edits.ts';
import { session } from '../../session/session.ts';
import { editedCamera, editedSide, editSide, selectedCamera } from './edited-camera.ts';
import {
  animate,
  type CameraRange,
  cameraRange,
  enterKeys,
  isKeyed,
  resetKey,
  type Side,
  standsStill,
  viewsOf,
  writeView,
} from './views.ts';

const SIDES: readonly Side[] = ['from', 'to'];
const AXES = ['zoom', 'x', 'y'] as const;

/** Returns what fills the panel from the selected range. */
export function installViewPanel(): () => void {
  const fields = bindFields(editedCamera, {
    numbers: SIDES.flatMap((side) => AXES.map((axis) => viewField(side, axis))),
    checks: [
      {
        id: 'viewAnimate',
        // The box is the reverse of what is stored: a range without viewInstant counts as moving,
        // which is why animate deletes the flag instead of setting it to false.
        read: ({ range }) => !range.effect.viewInstant,
        write(camera, moves) {
          animate(camera, moves);
          // Switching movement on also writes a start, so the playhead goes there to show it.
          // Switching it off leaves one view to edit, the end, and the playhead stays where it is.
          if (moves) showSide(camera, 'from');
          else editSide('to');
        },
      },
    ],
    buttons: [
      {
        id: 'viewControl',
        read: modeOf,
        // Going back to simple keeps viewKeys in the effect. Choosing keys again brings the same
        // ones back, because enterKeys builds new keys only when the list is empty.
        write(camera, mode) {
          for (const each of pickedCameras(camera)) {
            if (mode === modeOf(each)) continue;
            if (mode === 'keys') enterKeys(each.range);
            else each.range.effect.viewControl = 'simple';
          }
          session.bulkEdit = null;
        },
      },
    ],
  });
  onClick('viewKeyReset', resetKey);
  // Only the end is returned, so a start that is still taken from the ranges before stays
  // unwritten and goes on following them.
  onClick('viewSame', (camera) => {
    changeOwnViews(camera, ({ from }) => ({ to: from }));
  });
  // Both ends come from one reading made before anything is written, so zooms of 1 and 2 become 2
  // and 1 and neither end is lost.
  onClick('viewSwap', (camera) => {
    changeOwnViews(camera, ({ from, to }) => ({ from: to, to: from }));
  });
  for (const side of SIDES) {
    // Choosing a side changes no effect and records no edit, so this doesn't go through onClick
    // and refreshes the panel itself.
    control(side === 'from' ? 'viewSideFrom' : 'viewSideTo').addEventListener('click', () => {
      const camera = selectedCamera();
      if (!camera) return;
      showSide(camera, side);
      sync();
    });
  }

  function sync(): void {
    const camera = selectedCamera();
    if (!camera) return;
    showLayout(camera);
    fields.sync();
  }
  addEffectPanel('frameZoom', { element: 'frameZoomOptions', sync });
  return sync;
}

const modeOf = (camera: CameraRange) => (isKeyed(camera) ? 'keys' : 'simple');

/**
 * The edit comes first and is then recorded, so the callbacks, such as resetKey, must not record
 * anything themselves. Without a selected camera the click does nothing.
 */
function onClick(id: string, edit: (camera: CameraRange) => void): void {
  control(id).addEventListener('click', () => {
    const camera = selectedCamera();
    if (!camera) return;
    edit(camera);
    recordEdit();
  });
}

/** The camera, and those that are picked with it. */
const pickedCameras = ({ range }: CameraRange) =>
  pickedWith(range).flatMap((picked) => cameraRange(picked) ?? []);

/** Each camera that is picked gets other views made of its own. */
function changeOwnViews(
  edited: CameraRange,
  change: (views: Record<Side, FrameZoomView>) => Partial<Record<Side, FrameZoomView>>,
): void {
  for (const camera of pickedCameras(edited)) {
    // On a keyed range writeView would set a key at the playhead whichever side it is given, so
    // such ranges are left out.
    if (isKeyed(camera)) continue;
    const views = change(viewsOf(camera));
    for (const side of SIDES) if (views[side]) writeView(camera, side, views[side]);
  }
  session.bulkEdit = null;
}

/** Edits one end of the range, at the frame that shows it. */
function showSide({ range }: CameraRange, side: Side): void {
  editSide(side);
  seekSide(range, side);
}

/**
 * The id is put together from side and axis: 'from' and 'x' give viewFromX, 'to' and 'zoom' give
 * viewToZoom.
 */
function viewField(side: Side, axis: (typeof AXES)[number]): NumberField<CameraRange> {
  return {
    id: `view${side === 'from' ? 'From' : 'To'}${axis === 'zoom' ? 'Zoom' : axis.toUpperCase()}`,
    factor: 100,
    digits: 0,
    live: false,
    read: (camera) => viewsOf(camera)[side][axis],
    write(camera, value) {
      // All three values of the side are written, not just the one typed. Changing the zoom of an
      // inherited start therefore fixes its x and y too.
      writeView(camera, side, { ...viewsOf(camera)[side], [axis]: value });
      if (!camera.range.effect.viewInstant) showSide(camera, side);
    },
  };
}

function showLayout(camera: CameraRange): void {
  const keyed = isKeyed(camera);
  const moves = !camera.range.effect.viewInstant;
  const isStart = editedSide() === 'from';
  const { from, to } = viewsOf(camera);
  const percent = (zoom: number) => Math.round(zoom * 100);
  // A range that changes at once shows the end block whichever side was edited last. One that
  // moves between equal views gets the same hint as an instant one, as nothing is seen to move.
  showControls({
    viewKeyed: { hidden: !keyed },
    viewSimple: { hidden: keyed },
    viewSides: { hidden: !moves },
    viewSideFrom: { pressed: isStart },
    viewSideTo: { pressed: !isStart },
    viewHint: {
      text:
        moves && !standsStill(camera)
          ? t('{0}% → {1}% 로 화면 안쪽만 천천히 확대·이동합니다.', percent(from.zoom), percent(to.zoom))
          : t('구간이 시작되면 화면이 바로 {0}%로 바뀝니다.', percent(to.zoom)),
    },
    viewFromBlock: { hidden: !moves || !isStart },
    viewToBlock: { hidden: moves && isStart },
    viewToTitle: { text: moves ? t('끝 화면') : t('화면') },
    viewCurveRow: { hidden: !moves },
    viewEnds: { hidden: !moves },
  });
}
