/** The whole timeline as a description: the rows of its two panes, from the ruler to the docked section. */

import { withProjectIndex } from '#core/clips/project-index.ts';
import { t } from '#core/language/i18n.ts';
import type { Marker } from '#core/records/project.ts';
import { keyed, type View, view } from '../../kit/view.ts';
import type { RowHalves } from '../../session/panels.ts';
import { formatTime } from '../../session/time-format.ts';
import { percent } from '../bars/range-bar.ts';
import type { TimelineState } from '../timeline-state.ts';
import type { KeepRow } from './kept-rows.ts';
import { classes, rowBlock, timelineRow, timelineTrack } from './row.ts';
import { type Rows, renderTrack } from './track-rows.ts';
import { memberTracks, type TrackNode, trackTree } from './track-tree.ts';

type Kind = TrackNode['kind'];

/** `keep` may know a track's row from before. */
export function timelineRows(state: TimelineState, keep: KeepRow = (_, make) => make()): RowHalves[] {
  // The whole drawing runs inside this callback, so that lookups through `indexed` further down
  // share one index of the project.
  return withProjectIndex(() => {
    const tree = trackTree(state);
    // The tree holds the tracks that are shown, whereas the groups around the selected track are
    // looked up in the whole project.
    const rows: Rows = { state, tree, members: memberTracks(state.project, state.selectedTrack) };
    // Only the tracks outside of groups; those inside are reached from their group's clip in
    // `memberRows`. Without such tracks the tree has no entry for null.
    const tracks = tree.get(null) ?? [];
    const docked: Kind = state.audioOnTop ? 'media' : 'audio';
    const section = (kind: Kind) => {
      const own = tracks.filter((track) => track.kind === kind);
      const dock = kind === docked;
      // The other section ignores `state.collapsed`. Collapsing changes the class and the grip but
      // not which rows are made.
      const collapsed = dock && state.collapsed;
      const className = classes(`timeline-section ${kind}`, {
        dock,
        collapsed,
        'no-tracks': dock && !own.length,
      });
      // The limit counts the tracks of one section, not of both: with a limit of 10, up to 20 can
      // be drawn. `renderTrack` runs only when `keep` calls the function it is given.
      return rowBlock(kind, { class: className }, [
        ...(dock ? [sectionHead(kind, !collapsed)] : []),
        newTrackRow(kind),
        ...own.slice(0, state.rowLimit).map((track) => keep(track, () => renderTrack(track, rows))),
      ]);
    };
    const top = state.sceneRow ? [rulerRow(state), state.sceneRow] : [rulerRow(state)];
    // The docked section comes last, whichever kind it holds.
    return [...top, section(docked === 'audio' ? 'media' : 'audio'), section(docked)];
  });
}

function rulerRow({ project, seconds }: TimelineState): RowHalves {
  const add = view(
    'button',
    {
      type: 'button',
      class: 'timeline-add timeline-add-menu',
      'data-do': 'add-menu',
      'aria-haspopup': 'menu',
      title: t('트랙·그룹·씬 추가'),
    },
    t('＋ 추가'),
  );
  // All three share `data-range-edge`, which tells a drag whether it moves the whole range or one
  // end.
  const edge = (side: 'move' | 'start' | 'end', title: string) =>
    view('span', {
      class: side === 'move' ? 'range-bar' : `range-edge ${side}`,
      'data-range-edge': side,
      title,
    });
  // Only the markers get a position here. The playhead and the output range have none in this
  // description, so moving them doesn't change it.
  const ruler = timelineTrack(
    { class: 'timeline-ruler', title: t('클릭하거나 끌어서 재생 위치 이동') },
    view('div', { class: 'ruler-ticks' }),
    view('span', { class: 'ruler-head' }),
    ...(project.markers ?? []).map((marker) => rulerMarker(marker, seconds)),
    view('span', { class: 'range-track' }),
    edge('move', t('출력 구간 · 끌어서 구간 전체 이동')),
    edge('start', t('출력 시작 · 끌어서 조절 (I: 재생 위치로)')),
    edge('end', t('출력 끝 · 끌어서 조절 (O: 재생 위치로)')),
  );
  return timelineRow('ruler', 'ruler-row', view('div', { class: 'timeline-label ruler-label' }, add), ruler);
}

function rulerMarker({ id, time, name, color }: Marker, seconds: number): View {
  const hint = t(' (클릭: 이동 · 우클릭: 메뉴)');
  // The key is the marker's id, not its place in the list. A marker at 5 s of 20 stands at 25%;
  // without a colour of its own it sets no `--marker`, which leaves the choice to the styles.
  return keyed(
    id,
    view('span', {
      class: 'ruler-marker',
      role: 'button',
      tabindex: 0,
      'data-marker-id': id,
      'data-name': name,
      title: `${name ? `${name} · ` : ''}${formatTime(time)}${hint}`,
      style: { left: percent(time / seconds), ...(color && { '--marker': color }) },
    }),
  );
}

function sectionHead(kind: Kind, isOpen: boolean): RowHalves {
  const isAudio = kind === 'audio';
  const add = isAudio ? t('새 오디오 트랙 추가') : t('새 미디어 트랙 추가');
  const swap = t('오디오 영역 위·아래 전환');
  const hint = t('끌어서 오디오 영역 높이 조절 · 바닥까지 내리면 접힘 · 더블클릭으로 접기·펼치기');
  // The visible text is a mere symbol, so the label is given to screen readers and as a tooltip.
  const button = (action: string, className: string, label: string, text: string) =>
    view(
      'button',
      { type: 'button', class: className, 'data-do': action, 'aria-label': label, title: label },
      text,
    );
  // The action's name is built from the kind: `add-audio-track` or `add-media-track`.
  const label = view(
    'div',
    { class: 'timeline-label section-label', title: hint },
    view('span', { class: 'section-title' }, isAudio ? t('메인 오디오') : t('미디어')),
    button(`add-${kind}-track`, 'timeline-add', add, '＋'),
    button('swap-sections', 'timeline-add audio-flip', swap, '⇅'),
  );
  // A div has no keyboard access or role by itself, hence `tabindex`, `role` and `aria-expanded`.
  const grip = view('div', {
    class: 'section-grip',
    role: 'button',
    tabindex: 0,
    'aria-expanded': String(isOpen),
    'aria-label': t('오디오 영역 높이 · ↑↓: 조절 · Enter: 접기·펼치기'),
    title: hint,
  });
  return timelineRow('head', 'section-head', label, grip);
}

/** Shows only while something is being dragged that could make a track. */
function newTrackRow(kind: Kind): RowHalves {
  // The key `new` is the same in both sections, which works because each row sits in the block of
  // its own section.
  const isAudio = kind === 'audio';
  const label = isAudio ? t('새 오디오 트랙에 놓기') : t('새 트랙에 놓기');
  const text = isAudio ? t('음성을 여기에 놓으면 새 오디오 트랙') : t('이미지·영상을 여기에 놓으면 새 트랙');
  return timelineRow(
    'new',
    isAudio ? 'new-track-row audio-new' : 'new-track-row',
    view('div', { class: 'timeline-label' }, label),
    timelineTrack({ class: 'asset-drop-new' }, view('span', {}, text)),
  );
}
