/** Giving assets another name. The folder of a saved scene is named after it and follows. */
import { textStart } from '#core/base/text-start.ts';
import { freeSceneFolder, sceneAssetName } from '#core/files/scene-folder.ts';
import { t } from '#core/language/i18n.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import type { Asset } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import { askOtherName } from '../kit/text-prompt.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { finishLibraryEdit } from './library-edit.ts';
import { moveContents } from './library-folders.ts';

const MAX_NAME = 150;

export async function renameAsset({ id, name }: Asset): Promise<void> {
  const text = await askOtherName(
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
  return textStart(text.trim(), MAX_NAME);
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
  scene.name = sceneAssetName(text);
  const { scenePath: from } = scene;
  const others = assets.filter((asset) => asset !== scene);
  const to = freeSceneFolder(scene.name, others);
  try {
    if (from) moveContents(from, to);
    scene.scenePath = to;
  } catch {
    // Paths have a greatest length. What lies deep below the folder would pass it, so the folder keeps its name.
  }
}
