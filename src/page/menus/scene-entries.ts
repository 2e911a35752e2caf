/** The entries of a clip's menu that put it into a scene and take it out. */

import { clipSpan, leastOverlap, spansOverlap } from '#core/clips/time-span.ts';
import { sceneOverflow, sceneOwner } from '#core/document/scene-model.ts';
import { setSceneMembership } from '#core/edits/scenes/scene-edit.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { addToScene } from '../editors/scenes/scene-menu.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { markerEdit } from '../session/commands/commands.ts';
import { selectNothing } from '../session/selection.ts';
import { sceneSeconds, session } from '../session/session.ts';
import { namesakeTimes } from '../session/time-format.ts';

/** `picked`: the clips that the menu acts on. */
export function sceneEntries(clip: Layer, picked: readonly Layer[]): MenuEntry[] {
  const { state } = session;
  const own = sceneOwner(state, clip);
  // Clips without an owner add nothing, and clips with the same owner count once. Two picked clips
  // of one group that is in a scene, plus a free clip, give a set of one.
  const owners = new Set(picked.flatMap((other) => sceneOwner(state, other) ?? []));
  // The scene that the clip already belongs to is left out. Without an owner `own?.sceneId` is
  // undefined, so each scene that overlaps enough is offered.
  const crossing = state.scenes.filter(
    (scene) =>
      spansOverlap(clipSpan(clip, sceneSeconds()), scene, leastOverlap(state)) && own?.sceneId !== scene.id,
  );
  const entries: MenuEntry[] = crossing.map((scene) => ({
    label: t('현재 영역 {0} 씬에 넣기', scene.name),
    ...namesakeTimes(scene, crossing),
    // Puts in just the clip the menu was opened for, even when several are picked; taking out
    // works on the owners of all picked clips.
    run: () => addToScene(scene.id, { ids: [clip.id] }),
  }));
  if (owners.size) entries.push(leaveEntry(clip, picked, owners));
  if (own) {
    const mayCross = sceneOverflow(state, clip);
    entries.push({
      label: t('경계 넘기 허용'),
      checked: mayCross,
      run: () =>
        markerEdit(() => {
          clip.sceneOverflow = !mayCross;
        }),
    });
  }
  return entries;
}

/**
 * The label tells what will leave: the selection, this clip, or the group through which the clip
 * belongs to a scene.
 */
function leaveEntry(clip: Layer, picked: readonly Layer[], owners: ReadonlySet<Layer>): MenuEntry {
  const several = picked.length > 1;
  // True if a picked clip has an owner but isn't one of the owners itself. Its membership comes
  // from a group, and the description warns that the whole group leaves.
  const isInherited = picked.some((other) => !owners.has(other) && sceneOwner(session.state, other));
  return {
    label: several
      ? t('선택 항목을 씬에서 제외')
      : owners.has(clip)
        ? t('씬에서 제외')
        : t('그룹을 씬에서 제외'),
    ...(isInherited && { description: t('그룹 소속을 상속한 항목은 그룹 전체가 제외됩니다.') }),
    run: () =>
      markerEdit(() => {
        // Hands over the owners' ids and not those of the picked clips, because the membership is
        // held by the owner. `null` stands for no scene.
        setSceneMembership(
          session.state,
          Array.from(owners, ({ id }) => id),
          null,
        );
        selectNothing();
      }),
  };
}
