/** The place tab's fields for size and turn, its aspect lock and flips, and the buttons that align to the canvas. */

import { restoreGroupFrame } from '#core/clips/group-frame.ts';
import { lockAspect, selectionBounds } from '#core/clips/placement.ts';
import { isGroup } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { control, isElement } from '../../kit/elements.ts';
import { bindFields, type Subject } from '../../kit/fields.ts';
import { bulkPeers } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { keepFraming, type ShowPart } from '../../session/commands/group-frame.ts';
import {
  alignClips,
  changedInPlace,
  mirrorPicked,
  resetPlacement,
  setPlacement,
  turnPicked,
} from '../../session/commands/placements.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { askEditors } from '../../session/editors.ts';
import { lastGiven } from '../../session/history/outside-changes.ts';
import { cloneClip } from '../../session/history/snapshot.ts';
import { draw } from '../../session/refresh.ts';
import { active, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';
import { alignEffectTarget } from '../effect/effect-align.ts';
import { placed, type TypedChange, type TypedField, typedChange } from './typed-size.ts';

const FIELDS = { mediaWidth: 'width', mediaHeight: 'height', mediaRotation: 'rotation' } as const;
const OTHER_SIDE = { width: 'mediaHeight', height: 'mediaWidth' } as const;

/**
 * The clip as it was before the first digit, and as the last one left it. Every digit starts from there: on its way to "300" a
 * text's box is too narrow for its padding.
 */
let typing: { before: Layer; after: Layer; showPart: ShowPart; field: TypedField; value: number } | null =
  null;

/** Whatever else has changed the clip meanwhile must stay. */
function beforeTyping(clip: Layer): Layer {
  if (typing?.after.id !== clip.id) return { ...clip };
  const { before, after } = typing;
  if ((['placement', 'text', 'frame'] as const).every((key) => after[key] === clip[key])) return before;
  return cloneClip(lastGiven()?.layers.find(({ id }) => id === clip.id) ?? clip);
}

/** Of several picked clips each gets the typed size, which takes another scale for each picture. */
const typedClip: Subject<Layer> = {
  ...editedClip,
  commit(clip) {
    if (typing) {
      for (const peer of bulkPeers()) {
        const change = changeOf(peer, typing.field, typing.value);
        if (change) applyChange(peer, change);
      }
      session.bulkEdit = null;
    }
    return editedClip.commit(clip);
  },
};

export function installPlacementFields(): void {
  bindFields(typedClip, {
    numbers: Object.entries(FIELDS).map(([id, name]) => ({
      id,
      // The model knows what fits.
      limits: [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
      stored: () => Number.NaN,
      write: (clip, value) => typeValue(clip, name, value!),
    })),
  });

  for (const id of Object.keys(FIELDS)) {
    control(id).addEventListener('change', () => {
      typing = null;
    });
  }

  const lock = control<HTMLInputElement>('mediaAspectLock');
  lock.addEventListener('change', () =>
    edit((clip) => {
      if (!lock.checked) return { ...clip.placement, keepAspect: false };
      return changedInPlace(clip, { ...clip, placement: lockAspect(clip.placement) });
    }),
  );
  for (const key of ['flipX', 'flipY'] as const) {
    control(key).addEventListener('click', () => {
      const flip = !active()?.placement[key] || undefined;
      edit((clip) =>
        changedInPlace(clip, { ...clip, placement: placed(clip, { [key]: flip }, session.state) }),
      );
    });
  }
  control('resetPlacement').addEventListener('click', () => {
    const clip = active();
    if (!clip) return;
    resetPlacement(clip);
    // Those that are picked with it stay where they are.
    for (const peer of bulkPeers()) {
      const { x, y } = peer.placement;
      resetPlacement(peer);
      Object.assign(peer.placement, { x, y });
    }
    session.bulkEdit = null;
    recordEdit();
  });
  control('groupFrameRestore').addEventListener('click', showWholeGroup);
  control('align').addEventListener('click', ({ target }) => {
    // The press may have met the button's icon.
    const button = isElement(target) && target.closest<HTMLElement>('[data-align]');
    if (button) align(button.dataset.align as AlignMode);
  });

  control('groupFlipX').addEventListener('click', () => mirrorPicked('x'));
  control('groupFlipY').addEventListener('click', () => mirrorPicked('y'));
  control('groupControls').addEventListener('click', ({ target }) => {
    const button = isElement(target) && target.closest<HTMLElement>('[data-group-rotate]');
    if (button) turnPicked(Number(button.dataset.groupRotate));
  });
}

/** Null for a value out of range, or none. */
function changeOf(clip: Layer, field: TypedField, value: number): TypedChange | null {
  if (Number.isNaN(value)) return null;
  try {
    const change = typedChange(clip, field, value, session.state);
    return { ...change, placement: changedInPlace(clip, withChange({ ...clip }, change)) };
  } catch {
    return null;
  }
}

function withChange(clip: Layer, { frame, ...change }: TypedChange): Layer {
  Object.assign(clip, change);
  if (frame) clip.frame = frame;
  else if (frame === null) delete clip.frame;
  return clip;
}

function applyChange(clip: Layer, change: TypedChange, showPart: ShowPart = keepFraming(clip)): void {
  const isRedrawn = change.text !== undefined && change.text !== clip.text;
  withChange(clip, change);
  if (isGroup(clip) && change.frame !== undefined) showPart(clip, change.frame);
  if (isRedrawn) drawLater(clip);
}

/** Shows a typed value at once; leaving the field makes it an undo step. */
function typeValue(clip: Layer, field: TypedField, value: number): void {
  const { state } = session;
  const before = beforeTyping(clip);
  const showPart = typing?.before === before ? typing.showPart : keepFraming(clip);
  const change = changeOf(before, field, value);
  // What can't be taken leaves the clip as it was before the first digit, and not as "281" of "28137" had made it.
  const { placement, dimensions, text, frame = null } = before;
  applyChange(clip, change ?? { placement, dimensions, ...(text && { text }), frame }, showPart);
  typing = { before, after: { ...clip }, showPart, field, value: change ? value : Number.NaN };
  if (field !== 'rotation') {
    const { placement } = clip;
    const { width, height } = selectionBounds(clip, placement, state);
    const { scaleX = 1, scaleY = 1 } = placement;
    const size = field === 'width' ? height * scaleY : width * scaleX;
    control<HTMLInputElement>(OTHER_SIDE[field]).value = String(Number(size.toFixed(2)));
  }
  draw();
}

/** Gives the selected clip, and those that are picked with it, another placement, as one undo step. */
function edit(next: (clip: Layer) => Layer['placement']): void {
  const clip = active();
  if (!clip) return;
  for (const each of [clip, ...bulkPeers()]) setPlacement(each, next(each));
  session.bulkEdit = null;
  recordEdit();
}

function showWholeGroup(): void {
  const clip = active();
  if (!clip?.frame || !isGroup(clip)) return;
  const { frame, ...whole } = clip;
  const { placement } = restoreGroupFrame({ placement: clip.placement, frame }, session.state);
  const inPlace = changedInPlace(clip, { ...whole, placement });
  keepFraming(clip)(clip, null);
  setPlacement(clip, inPlace);
  if (recordEdit()) status(t('그룹의 잘린 영역을 모두 되돌렸습니다. 안의 내용은 그대로입니다.'));
}

/** A shadow, a focus area or an effect that is being edited is aligned in place of the clip. */
function align(mode: AlignMode): void {
  if (!active()) return;
  if (askEditors((editor) => editor.align?.(mode)) || alignEffectTarget(mode)) return;
  alignClips(mode);
}
