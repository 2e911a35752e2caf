/** Names an undo step by what changed, so that no command has to say it. */

import { isRecord } from '../base/checks.ts';
import { t } from '../language/i18n.ts';
import type { Project } from '../records/project.ts';

/** Whether two values have the same JSON text, the order of keys included. Stops at the first difference. */
export function sameJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((value, index) => sameJson(value, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  const mine = presentKeys(a);
  const theirs = presentKeys(b);
  return (
    mine.length === theirs.length &&
    mine.every((key, index) => key === theirs[index] && sameJson(a[key], b[key]))
  );
}

function presentKeys(record: Readonly<Record<string, unknown>>): string[] {
  const keys = Object.keys(record);
  return keys.some((key) => record[key] === undefined)
    ? keys.filter((key) => record[key] !== undefined)
    : keys;
}

/** The label of the step from one state of the project to the next; the first state has none before it. */
export function historyLabel(before: Project | null | undefined, after: Project): string {
  if (!before) return t('시작 상태');
  /** Whether what is read from both states differs. */
  const differs = (read: (project: Project) => unknown) => !sameJson(read(before), read(after));
  /** A label for growth, one for loss, nothing for the same count. */
  const counted = (
    read: (project: Project) => readonly unknown[] | undefined,
    more: string,
    fewer: string,
  ) => {
    const growth = (read(after)?.length ?? 0) - (read(before)?.length ?? 0);
    return growth > 0 ? more : growth < 0 ? fewer : '';
  };
  const tracks = (project: Project) => project.tracks ?? [];
  const lanes = (project: Project) => tracks(project).flatMap((track) => track.effectTracks ?? []);
  const ranges = (project: Project) => lanes(project).flatMap((lane) => lane.effects);
  const visibility = (list: readonly { visible?: boolean }[]) => list.map((item) => item.visible !== false);
  const names = (list: readonly { name: string }[]) => list.map((item) => item.name);
  const folders = ({ assets = [], assetFolders = [] }: Project) => [
    assets.map(({ id, folder = null }) => [id, folder]),
    assetFolders,
  ];
  const countedClips = () => counted((project) => project.layers, t('클립 추가·분할'), t('클립 삭제'));
  /** A group's own tracks come and go with its clip, as when a film with its sound is split or deleted. */
  const countedTracks = () => {
    const labels = [t('미디어 트랙 추가'), t('미디어 트랙 삭제')] as const;
    const step = counted(tracks, ...labels);
    const outside = counted((project) => tracks(project).filter((track) => !track.groupId), ...labels);
    return step === outside ? step : step && (countedClips() || step);
  };
  const { width, height, fps } = after;

  if (differs((project) => project.scenes ?? [])) return t('씬 편집');
  if (differs((project) => [project.width, project.height, project.fps])) {
    return t`캔버스 ${width}×${height} · ${fps}fps`;
  }
  return (
    counted((project) => project.assets, t('에셋 가져오기'), t('에셋 삭제')) ||
    (differs(folders) && t('에셋 폴더 정리')) ||
    counted((project) => project.luts, t('LUT 추가'), t('LUT 삭제')) ||
    counted((project) => project.fonts, t('글꼴 추가'), t('글꼴 삭제')) ||
    countedTracks() ||
    (differs((project) => visibility(tracks(project))) && t('트랙 표시 변경')) ||
    (differs((project) => names(tracks(project))) &&
      !differs((project) => tracks(project).map((track) => track.id)) &&
      // The name may follow an agent's new words.
      !differs((project) => project.layers) &&
      t('트랙 이름 변경')) ||
    counted(lanes, t('효과 트랙 추가'), t('효과 트랙 삭제')) ||
    countedClips() ||
    (differs((project) => visibility(lanes(project))) && t('효과 트랙 표시 변경')) ||
    (differs((project) => names(lanes(project))) && t('효과 트랙 이름 변경')) ||
    counted(ranges, t('효과 추가'), t('효과 삭제')) ||
    (differs(lanes) && t('효과 설정·구간 편집')) ||
    (differs((project) => project.layers.map((layer) => layer.shape ?? null)) && t('도형 편집')) ||
    (differs((project) => project.layers.map((layer) => layer.text ?? null)) && t('텍스트 박스 편집')) ||
    (before.durationInFrames !== after.durationInFrames && t('장면 길이 변경')) ||
    (differs((project) => project.layers) && t('클립 배치·속성 편집')) ||
    t('트랙 순서·이름 편집')
  );
}
