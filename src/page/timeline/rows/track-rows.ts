/**
 * The rows of one track: its head with its clips, the rows inside its groups, and its effect lanes while they are open.
 */

import { clipStart, clipsByTrack } from '#core/clips/clips.ts';
import { indexed } from '#core/clips/project-index.ts';
import { groupDescendants, isGroup } from '#core/document/group-model.ts';
import { clipsLabel } from '#core/language/editor-copy.ts';
import { t } from '#core/language/i18n.ts';
import { trackAudible } from '#core/mix/clip-sound.ts';
import type { Layer } from '#core/records/project.ts';
import { type View, view } from '../../kit/view.ts';
import type { RowHalves } from '../../session/panels.ts';
import { countSpan } from '../bars/bar-chips.ts';
import { fillBars } from '../bars/clip-bars.ts';
import { percent, shownSpan } from '../bars/range-bar.ts';
import { shownKind } from '../bars/shown-kind.ts';
import { effectCountOf } from '../counts.ts';
import type { TimelineState } from '../timeline-state.ts';
import { laneRows } from './lane-rows.ts';
import { classes, rowBlock, timelineRow, timelineTrack } from './row.ts';
import { curveButton, renameButton, visibilityButton } from './row-buttons.ts';
import type { TrackNode, TrackTree } from './track-tree.ts';

/** What all rows of one drawing share. */
export interface Rows {
  state: TimelineState;
  /**
   * Gives `memberRows` the tracks of a group at any depth, by the group's id.
   */
  tree: TrackTree;
  /** Tracks of the groups around the selected row. */
  members: ReadonlySet<string>;
}

/** `owner`: the group that the track is inside of. */
export function renderTrack(track: TrackNode, rows: Rows, owner: Layer | null = null): RowHalves {
  // Works together with `memberRows` in a recursion: a track draws the groups among its clips, and
  // each group draws its tracks through here again, with itself as `owner`.
  const { state, members } = rows;
  const { id, kind, clips } = track;
  const isSelected = id === state.selectedTrack;
  const isMember = members.has(id);
  const hasBars = clips.length > 0 && state.isNear(id);
  // A sound track can be silent because of another one's solo, so the project is asked. For media
  // only the track's own switch counts, and a missing value means visible.
  const isMuted = kind === 'audio' ? !trackAudible(state.project, { trackId: id }) : track.visible === false;
  // `curves` is null when there are none to show at all, and its result is null for a track that
  // has none chosen.
  const showsCurve = kind === 'audio' && !!state.curves?.(id);
  // Low rows have no room for pictures; those that can't be low get them at once.
  const isTall = !state.compact || isSelected || isMember || owner !== null || showsCurve;

  // Three cases: bars when the row is near, nothing when it has clips but is far, and the hint
  // when it has no clips. A far row must not get the hint, as it would look empty.
  const cell = timelineTrack(
    { 'data-track-id': id },
    ...(clips.length ? (hasBars ? fillBars(clips, state, isTall) : []) : [emptyHint(kind)]),
  );
  const head = classes('layer-head', { 'envelope-on': showsCurve });
  // The prefix keeps this key apart from fixed ones such as `head` and from `group/` blocks, since
  // a group and its track can have the same id.
  return rowBlock(
    `track/${id}`,
    {
      class: classes('timeline-group', {
        selected: isSelected,
        'member-selected': isMember,
        'audio-track': kind === 'audio',
        'muted-track': isMuted,
        'group-child': owner !== null,
      }),
      'data-track-id': id,
      // Its bars are made when the row comes near the view.
      'data-waiting': clips.length > 0 && !hasBars,
    },
    [
      timelineRow('head', head, headLabel(track, state), cell),
      ...clips.filter(isGroup).map((group) => memberRows(group, rows)),
      ...(state.openTracks.has(id) ? laneRows(track, state) : []),
    ],
  );
}

function emptyHint(kind: TrackNode['kind']): View {
  return view(
    'span',
    { class: 'empty-track-hint' },
    kind === 'audio'
      ? t('빈 오디오 트랙 · 음성 에셋을 놓으세요')
      : t('빈 트랙 · 이미지나 영상 에셋을 놓으세요'),
  );
}

function headLabel(track: TrackNode, state: TimelineState): View {
  const { id, name, kind, clips } = track;
  const effects = effectCountOf(track);
  // Also keeps the caret on a track without clips and effects, which could otherwise not be closed
  // again.
  const isOpen = state.openTracks.has(id);
  const isAudio = kind === 'audio';
  const expand = t('트랙 효과 펼침: ') + name;
  // The earliest clip decides the kind that the label shows: of clips at 5 s and 2 s, the one at
  // 2. `toSorted` works on a copy, so the order of `clips` stays. An empty track has no first clip
  // and gets no `data-media`.
  const first = clips.toSorted((a, b) => clipStart(a) - clipStart(b))[0];
  return view(
    'div',
    { class: 'timeline-label layer-label', 'data-media': first && shownKind(first, state.project) },
    view(
      'button',
      {
        type: 'button',
        class: 'track-drag-handle',
        'aria-label': t('트랙 순서 이동: ') + name,
        title: t('끌어서 트랙 순서 변경 · ↑↓ 키로 이동'),
      },
      '⠿',
    ),
    (clips.length > 0 || effects > 0 || isOpen) &&
      view(
        'button',
        {
          type: 'button',
          class: 'caret',
          'data-do': 'toggle-lanes',
          'aria-expanded': String(isOpen),
          'aria-label': effects ? `${expand} · ${effects}` : expand,
        },
        isOpen ? '▾' : '▸',
        effects > 0 && countSpan('effect-count', effects),
      ),
    view(
      'button',
      {
        type: 'button',
        class: 'layer-name',
        'data-do': 'select-track',
        title: t('클릭: 트랙 선택 · 더블클릭: 트랙 이름 변경'),
      },
      view('span', {}, name),
      view('span', { class: 'clip-count' }, ` · ${clipsLabel(clips.length)}`),
    ),
    renameButton('rename-track', name + t(' 트랙')),
    isAudio && state.curves && curveButton(name, state.curves(id)),
    visibilityButton('show-track', name, track.visible !== false, isAudio),
    view(
      'button',
      {
        type: 'button',
        class: 'track-delete',
        'data-do': 'delete-track',
        'data-once': '',
        'aria-label': t('{0} 미디어 트랙 삭제', name),
        title: t('{0} 트랙 삭제 · {1}개 클립과 소속 효과 포함', name, clipsWithin(track, state)),
      },
      '×',
    ),
  );
}

/** What goes with the track, also where a scene is shown alone: a group counts as the clips inside it. */
function clipsWithin({ id, clips }: TrackNode, { project }: TimelineState): number {
  // `clips` holds only what is shown, so the full list comes from the project; it serves as a
  // fallback when the track isn't in the index.
  const all = indexed(project.layers, 'byTrack', clipsByTrack)?.get(id) ?? clips;
  // The group clip itself isn't counted, nor are groups inside it. One plain clip beside a group
  // of two clips makes 3.
  return all.reduce((count, clip) => {
    if (!isGroup(clip)) return count + 1;
    return count + groupDescendants(project, clip.id).filter((member) => !isGroup(member)).length;
  }, 0);
}

/** The rows inside a group clip, right under its track's head. Closed they are hidden, and not made before they open. */
function memberRows(group: Layer, rows: Rows): RowHalves {
  const { state, tree } = rows;
  const { id, name } = group;
  // A group without a timing is treated as starting at 0 with an open end.
  const { start, end } = shownSpan(group.timing ?? { start: 0, end: null }, state.seconds);
  const isOpen = state.openGroups.has(id);
  // Once built, the rows stay in the description while the group is closed, just hidden.
  const isBuilt = isOpen || state.builtGroups.has(id);
  // Empty before the first opening, and also for a group that has no tracks shown. The head and
  // the actions row are made in either case.
  const tracks = (isBuilt && tree.get(id)) || [];
  // A group from 4 to 7 s on a timeline of 20 goes from 20% to 35%, and its clock is 15% wide.
  const from = percent(start / state.seconds);
  const to = percent(end / state.seconds);
  const clock = view('div', {
    class: 'group-ruler-window',
    'data-group-clock': id,
    style: { left: from, width: percent((end - start) / state.seconds) },
  });
  const titleText = view('span', {}, t('↳ {0} 내부 레이어', name));
  const title = view('div', { class: 'timeline-label group-members-title' }, titleText);
  // These rows don't go through `keep`; they are part of the outer track's row. If that one is
  // reused, everything inside its groups is reused with it.
  const ofKind = (kind: TrackNode['kind']) =>
    tracks.filter((track) => track.kind === kind).map((track) => renderTrack(track, rows, group));
  // Drawn ahead of the block, because the heading for sounds is made only if there are any.
  const audio = ofKind('audio');
  const audioTitle = view('div', { class: 'timeline-label group-audio-title' }, t('그룹 오디오'));

  const block = rowBlock(
    `group/${id}`,
    {
      class: classes('group-members', { 'members-compact': !state.tallGroups.has(id) }),
      'data-group-id': id,
      hidden: !isOpen,
    },
    [
      timelineRow('head', 'group-members-head', title, timelineTrack({ class: 'group-members-band' }, clock)),
      ...ofKind('media'),
      ...(audio.length ? [timelineRow('audio', 'group-audio-head', audioTitle, timelineTrack({}))] : []),
      ...audio,
      timelineRow('actions', 'group-actions-row', groupActions(group), timelineTrack({})),
    ],
  );
  // `rowBlock` gives both halves the same props, so the style goes into a copy for the tracks pane
  // and the names pane stays without it.
  const { track } = block;
  // The styles shade the group's time in its members' rows.
  const props = { ...track.props, style: { '--group-a': from, '--group-b': to } };
  return { ...block, track: { ...track, props } };
}

function groupActions({ id, name }: Layer): View {
  // The button names its group and the kind of track itself, so a click needs no selection to tell
  // where the new track belongs.
  const add = (kind: string, label: string) =>
    view(
      'button',
      {
        type: 'button',
        class: 'timeline-add',
        'data-do': 'add-inner-track',
        'data-kind': kind,
        'data-group-id': id,
        title: `${name} · ${label}`,
      },
      label,
    );
  return view(
    'div',
    { class: 'timeline-label group-track-actions' },
    add('media', t('＋ 미디어 트랙')),
    add('audio', t('＋ 오디오 트랙')),
  );
}
