/** Giving assets another name. The folder of a saved scene is named after it and follows. */
import { freeSceneFolder, sceneAssetName } from '#core/document/scenes/scene-folder.ts';
import { isSceneAsset } from '#core/document/scenes/scene-library.ts';
import type { Asset } from '#core/document/types.ts';
import { t } from '#core/language/i18n.ts';
import { remapAssetFolder } from '#core/media/asset-browsing.ts';
import { control } from '../kit/elements.ts';
import { askText } from '../kit/text-prompt.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { finishLibraryEdit } from './library-edit.ts';

const MAX_NAME = 150;

export async function renameAsset({ id, name }: Asset): Promise<void> {
  const text = await askText(
    {
      title: t('이름 바꾸기'),
      label: t('에셋 이름'),
      value: name,
      validate: (typed) => (typed.trim() ? undefined : t('이름을 입력하세요.')),
    },
    control('assetPane').ownerDocument,
  );
  if (text && setAssetName(id, text)) status(t('{0}(으)로 이름을 바꿨습니다.', cleanName(text)));
}

function cleanName(text: string): string {
  return text.trim().slice(0, MAX_NAME);
}

/** Tells whether the name is another one now. */
export function setAssetName(id: string, text: string): boolean {
  const { assets = [] } = session.state;
  const asset = assets.find((record) => record.id === id);
  const name = cleanName(text);
  if (!asset || !name || name === asset.name) return false;
  if (isSceneAsset(asset)) renameScene(asset, name, assets);
  else asset.name = name;
  return finishLibraryEdit();
}

function renameScene(scene: Asset, text: string, assets: readonly Asset[]): void {
  const name = sceneAssetName(text);
  const others = assets.filter((asset) => asset !== scene);
  const { scenePath: from } = scene;
  const to = freeSceneFolder(name, others);
  scene.name = name;
  scene.scenePath = to;
  if (!from) return;
  const follow = (path: string) => remapAssetFolder(path, from, to);
  for (const asset of assets) if (asset.folder) asset.folder = follow(asset.folder);
  const { state } = session;
  if (state.assetFolders) state.assetFolders = state.assetFolders.map(follow);
}
