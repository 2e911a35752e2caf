/** Renames a clip on its bar, or with a question where the bar is too narrow to type on. */
import { isGroup } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { qsa } from '../kit/elements.ts';
import { askOtherName } from '../kit/text-prompt.ts';
import { setLayerName } from '../session/commands/clip-commands.ts';
import { CLIP_RANGE } from '../timeline/bars/range-bar.ts';
import { renameLabel } from '../timeline/rename-label.ts';

/** In pixels. */
const NARROWEST_BAR = 110;

export async function renameClip(clip: Layer): Promise<void> {
  const bar = qsa(`.timeline-bar[data-range-id="${CLIP_RANGE}"]`).find(
    ({ dataset }) => dataset.layerId === clip.id,
  );
  const label = bar?.querySelector<HTMLElement>('.bar-text');
  if (label && bar!.getBoundingClientRect().width >= NARROWEST_BAR) {
    renameLabel(label, clip, isGroup(clip) ? t('그룹') : t('클립'));
    return;
  }
  const name = await askOtherName({ title: t('클립 이름'), value: clip.name }, bar?.ownerDocument);
  if (name !== null) setLayerName(clip, name, t('클립'));
}
