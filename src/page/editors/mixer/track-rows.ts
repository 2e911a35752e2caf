/** The mixer's rows, one for each audio track: role, volume, place, mute and solo. */

import { trackById } from '#core/clips/project-index.ts';
import { trackParentId } from '#core/document/group-model.ts';
import { locale, t } from '#core/language/i18n.ts';
import { trackAudible } from '#core/mix/clip-sound.ts';
import type { Track, TrackRole } from '#core/records/project.ts';
import { panText, signedDb } from '../../inspector/video/level-text.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type Fields, type FieldTable } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { showRefusal } from '../../session/status.ts';
import { audioTracks, setTrackMix } from './mix.ts';

/**
 * One table serves every row: createRow binds it with a prefix that holds the track's id. The
 * defaults in the read functions stand in for neutral values, which setTrackMix deletes from the
 * track.
 */
const FIELDS: FieldTable<Track> = {
  numbers: [
    {
      id: 'gain',
      initial: 0,
      read: ({ gain = 0 }) => gain,
      write: (track, gain) => setTrackMix(track, { gain: gain! }),
      output: { id: 'gainText', text: signedDb },
    },
    {
      id: 'pan',
      initial: 0,
      read: ({ pan = 0 }) => pan,
      write: (track, pan) => setTrackMix(track, { pan: pan! }),
      output: { id: 'panText', text: panText },
    },
  ],
  texts: [
    {
      id: 'role',
      read: ({ role = '' }) => role,
      write: (track, role) => setTrackMix(track, { role: role as TrackRole | '' }),
    },
  ],
};

interface Row {
  element: HTMLElement;
  fields: Fields;
}

let rows = new Map<string, Row>();
/** What the rows were made for, and what they show. */
let madeFor = '';
let shown = '';

/**
 * Rows keep only the id and look the track up at each use, so that they don't write to a record
 * the document no longer holds.
 */
const liveTrack = (id: string) => trackById(session.state.tracks, id);

/** Costs one comparison while nothing changed. */
export function syncTrackRows(): void {
  const { state } = session;
  const tracks = audioTracks(state);
  // Whether a track is heard is worked out from the whole state and its group, so it can change
  // while the track's own fields stay the same. It has to be part of the key for that reason.
  const wanted = tracks.map((track) => {
    const { id, name, gain, pan, solo, role, visible } = track;
    return [id, name, gain, pan, solo, role, visible, isHeard(track)];
  });
  const key = JSON.stringify([locale, wanted]);
  if (key === shown) return;
  shown = key;
  // Only another language, or other tracks or another order of them, calls for new elements. With
  // tracks a and b, a new gain for a keeps both rows and their controls, while the order b, a
  // makes them anew.
  const ids = JSON.stringify([locale, tracks.map(({ id }) => id)]);
  if (ids !== madeFor) {
    madeFor = ids;
    control('mixerTracks').replaceChildren();
    // Each new row is appended as it is made, so the rows follow the order of the tracks. The old
    // ones have to be gone by then, or two elements would share an id.
    rows = new Map(tracks.map(({ id }) => [id, createRow(id)]));
    control('mixerEmpty').hidden = tracks.length > 0;
  }
  for (const track of tracks) showRow(rows.get(track.id)!, track);
}

function isHeard(track: Track): boolean {
  const groupId = trackParentId(session.state, track);
  return trackAudible(session.state, { trackId: track.id, ...(groupId && { groupId }) });
}

const part = (id: string, name: string) => control(`mix-${id}-${name}`);

function createRow(id: string): Row {
  const template = control<HTMLTemplateElement>('mixerRow');
  const element = document.importNode(template.content.firstElementChild as HTMLElement, true);
  for (const field of element.querySelectorAll<HTMLElement>('[data-mix]')) {
    // The ids have to be set before the buttons and fields are looked up by them further down: the
    // gain of track a becomes mix-a-gain.
    field.id = `mix-${id}-${field.dataset.mix}`;
  }
  control('mixerTracks').append(element);
  part(id, 'mute').addEventListener('click', () => {
    const track = liveTrack(id);
    if (!track) return;
    // A track without the value counts as visible: undefined becomes false and mutes it, and false
    // becomes true.
    track.visible = track.visible === false;
    recordEdit();
  });
  part(id, 'solo').addEventListener('click', () => {
    const track = liveTrack(id);
    if (!track) return;
    setTrackMix(track, { solo: !track.solo });
    recordEdit();
  });
  // The record is a function, so the fields read and write the track as it is at that moment, not
  // as it was when the row was made.
  const subject = { record: () => liveTrack(id), preview: draw, commit: recordEdit, refuse: showRefusal };
  return { element, fields: bindFields(subject, FIELDS, `mix-${id}-`) };
}

function showRow({ element, fields }: Row, track: Track): void {
  const { id, name, solo = false, visible } = track;
  // This follows what is really heard, while the mute button below follows the track's own value,
  // so the two can differ.
  element.classList.toggle('silenced', !isHeard(track));
  showControl(part(id, 'name'), { text: name, title: name });
  fields.sync();
  showControl(part(id, 'mute'), { pressed: visible === false });
  showControl(part(id, 'solo'), { pressed: solo });
  const labels = { role: t('역할'), gain: t('볼륨'), pan: t('좌우'), mute: t('소리 끔'), solo: t('솔로') };
  // The track's name goes into each label, as the controls of all rows would otherwise be called
  // the same. Inside this loop the name control hides the imported function, which part still
  // uses.
  for (const [control, label] of Object.entries(labels)) part(id, control).ariaLabel = `${name} ${label}`;
}
