/** Scenes that leave the timeline: into the library, as a film or as a project of their own. */
import { clone } from '#core/base/clone.ts';
import { normalizeProject } from '#core/document/project.ts';
import { findScene } from '#core/edits/scenes/scene-edit.ts';
import { extractScene, importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import { t } from '#core/language/i18n.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import type { Project } from '#core/records/project.ts';
import { exportSceneDocument, type SceneDocumentKind } from '../../files/scene-package.ts';
import { renderLibrary } from '../../library/render.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { panels } from '../../session/panels.ts';
import { settledProject } from '../../session/ready.ts';
import { session } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';
import { replaceDocument, sceneById } from './lane-state.ts';

export async function exportScene(id: string, kind: SceneDocumentKind): Promise<void> {
  const read = async () => sceneDocument(await settledProject(), id, kind);
  await exportSceneDocument(read, sceneById(id)!.name, kind);
}

/** The scene by itself, as loud as it is in the whole film. */
export function sceneDocument(project: Project, id: string, kind: SceneDocumentKind): Project {
  const scene = extractScene(project, id, { cropCanvas: kind === 'vbrv' });
  return { ...scene, ...(project.master && { master: project.master }) };
}

/** Saves a scene in the library; `update` replaces the one that it was saved as before. One undo step. */
export async function saveScene(id: string, update: boolean): Promise<void> {
  try {
    replaceDocument(withSavedScene(session.state, id, update));
    if (!recordEdit()) return;
    renderLibrary();
    status(t`“${sceneById(id)!.name}” 씬을 보관함에 저장했습니다.`);
    const { link } = panels;
    if (link?.project) await link.enqueue(() => link.addMedia(session.state.assets ?? []));
  } catch (error) {
    showError(error);
  }
}

/** An updated scene keeps its id, its folder and its place in the library. */
export function withSavedScene(project: Project, id: string, update: boolean): Project {
  const copy = clone(project);
  const scene = findScene(copy, id);
  const assets = copy.assets ?? [];
  const place = update ? assets.findIndex((asset) => asset.id === scene.assetId && isSceneAsset(asset)) : -1;
  const old = assets[place];
  if (update && !old) throw new Error('Scene asset is missing');
  // Its folder is free for the new one.
  copy.assets = assets.filter((asset) => asset !== old);
  const asset = importSceneAsset(copy, extractScene(copy, id), scene.name, old && { id: old.id });
  if (old) {
    const folder = `${asset.scenePath}/assets`;
    for (const item of copy.assets) if (item.folder === folder) item.folder = `${old.scenePath}/assets`;
    Object.assign(asset, { scenePath: old.scenePath, ...(old.folder && { folder: old.folder }) });
    copy.assets.pop();
    copy.assets.splice(place, 0, asset);
  }
  findScene(copy, id).assetId = asset.id;
  return normalizeProject(copy);
}
