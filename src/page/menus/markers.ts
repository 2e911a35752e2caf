/** Markers: notes on the ruler. Their menus, and the key that sets and takes them. */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { textStart } from '#core/base/text-start.ts';
import { clipEnd, clipStart, clipTrackId, moveVideoClip } from '#core/clips/clips.ts';
import { frameTime, nearestFrame } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { addMarker, editMarker, MAX_MARKER_NAME, removeMarker } from '#core/document/markers.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import { t } from '#core/language/i18n.ts';
import type { Marker } from '#core/records/project.ts';
import { isElement } from '../kit/elements.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { openMenu } from '../kit/menu/popup-menu.ts';
import { askOtherName } from '../kit/text-prompt.ts';
import { jumpToMarker } from '../session/commands/clip-commands.ts';
import { markerEdit } from '../session/commands/commands.ts';
import { active, playheadTime, sceneSeconds, session } from '../session/session.ts';
import { formatTime } from '../session/time-format.ts';
import { timelineSeconds } from '../timeline/space.ts';

export function toggleMarkerAtPlayhead(): void {
  const { markers, fps } = session.state;
  const time = playheadTime();
  const here = markers?.find((marker) => nearestFrame(marker.time, fps) === nearestFrame(time, fps));
  if (here) deleteMarker(here.id);
  else {
    markerEdit(
      () => addMarker(session.state, { time }),
      t('마커를 추가했습니다. 우클릭으로 이름을 붙일 수 있습니다.'),
    );
  }
}

function deleteMarker(id: string): void {
  markerEdit(() => removeMarker(session.state, id), t('마커를 지웠습니다.'));
}

/** The menu of the ruler at a time, in seconds. */
export function rulerMenu(time: number): MenuEntry[] {
  const add = () => addMarker(session.state, { time });
  return [{ label: t('여기에 마커 추가'), run: () => markerEdit(add, t('마커를 추가했습니다.')) }];
}

/** The menu of a marker. A question that it leads to opens in the window that shows `page`. */
export function markerMenu({ id, name, time }: Marker, page?: Document): MenuEntry[] {
  const clip = active();
  const edit = (change: Partial<Marker>, message: string) =>
    markerEdit(() => editMarker(session.state, id, change), message);
  return [
    { title: name || formatTime(time) },
    { label: t('여기로 이동'), run: () => jumpToMarker(id) },
    {
      label: t('재생 위치로 옮기기'),
      run: () => edit({ time: playheadTime() }, t('마커를 옮겼습니다.')),
    },
    { label: t('이름 변경'), run: () => void renameMarker(id, page) },
    {
      label: t('선택한 클립을 이 마커로 옮기기'),
      disabled: !clip ? t('클립을 먼저 선택하세요.') : isGroup(clip) && t('그룹은 마커로 옮길 수 없습니다.'),
      run: () => markerEdit(() => moveClipTo(time), t('클립을 마커로 옮겼습니다.')),
    },
    '-',
    { label: t('마커 삭제'), danger: true, run: () => deleteMarker(id) },
  ];
}

async function renameMarker(id: string, page?: Document): Promise<void> {
  const marker = session.state.markers?.find((candidate) => candidate.id === id);
  const name = await askOtherName(
    { title: t('마커 이름'), label: t('이름'), value: marker?.name ?? '' },
    page,
  );
  if (name === null) return;
  markerEdit(
    () => editMarker(session.state, id, { name: textStart(name.trim(), MAX_MARKER_NAME) || null }),
    t('마커 이름을 바꿨습니다.'),
  );
}

/** Lets the selected clip start at a time, whatever lies between here and there. */
function moveClipTo(time: number): void {
  const clip = active();
  if (!clip) throw new Error(t('클립을 먼저 선택하세요.'));
  if (isGroup(clip)) throw new Error(t('그룹은 마커로 옮길 수 없습니다.'));
  const { state } = session;
  const seconds = sceneSeconds();
  const start = frameTime(time, state.fps);
  const end = start + clipEnd(clip, seconds) - clipStart(clip);
  const isFree = trackIsFree(state, clipTrackId(clip), { start, end }, [clip.id]);
  if (!isFree || end > MAX_SECONDS) throw new Error(t('그 자리에 다른 클립이 있어 옮길 수 없습니다.'));
  const closed = { ...clip, timing: { start: clipStart(clip), end: clipEnd(clip, seconds) } };
  Object.assign(clip, moveVideoClip(closed, start));
}

/** The time on the ruler under a pointer, on a whole frame. */
function rulerTime(ruler: Element, clientX: number): number {
  const { left, width } = ruler.getBoundingClientRect();
  const { fps } = session.state;
  return Math.max(0, frameTime(((clientX - left) / width) * timelineSeconds(), fps));
}

/** What a marker does with the keys while it has the focus. Its menu opens as any other's. */
export function pressMarkerKey(event: KeyboardEvent): void {
  const { key, target } = event;
  const marker = isElement(target) && target.closest<HTMLElement>('[data-marker-id]');
  if (!marker) return;
  const isDelete = key === 'Delete' || key === 'Backspace';
  if (key !== 'Enter' && !isDelete) return;
  // A clip that is selected meanwhile stays as it is.
  event.preventDefault();
  const id = marker.dataset.markerId!;
  if (isDelete) deleteMarker(id);
  else jumpToMarker(id);
}

/** Takes right-clicks on the ruler and its markers before the timeline's own menu does. */
export function openMarkerMenu(event: MouseEvent): void {
  const { target, clientX, clientY } = event;
  if (!isElement(target)) return;
  const markerId = target.closest<HTMLElement>('[data-marker-id]')?.dataset.markerId;
  const ruler = target.closest('.ruler-row')?.querySelector('.timeline-ruler');
  if (!markerId && !ruler) return;
  event.preventDefault();
  event.stopPropagation();
  const page = target.ownerDocument;
  const marker = session.state.markers?.find(({ id }) => id === markerId);
  const entries = marker ? markerMenu(marker, page) : ruler ? rulerMenu(rulerTime(ruler, clientX)) : [];
  openMenu(clientX, clientY, entries, page);
}
