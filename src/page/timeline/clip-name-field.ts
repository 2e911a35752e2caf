/** The field of the clip's name among the hidden commands. What is typed there shows everywhere at once. */
import { setCustomName } from '#core/clips/names.ts';
import { t } from '#core/language/i18n.ts';
import { control } from '../kit/elements.ts';
import { commit } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { refreshNames, renderTimeline } from '../session/refresh.ts';
import { active } from '../session/session.ts';
import { status } from '../session/status.ts';

export function installClipNameField(): void {
  const field = control<HTMLInputElement>('layerName');
  field.addEventListener('input', () => {
    const clip = active();
    const name = field.value.trim();
    // A blank field is passed over while typing, so the clip keeps the last text that wasn't
    // blank.
    if (!clip || !name) return;
    // Relies on the field having a maxlength: without one the property is -1, and the slice would
    // drop the last character.
    clip.name = name.slice(0, field.maxLength);
    panels.library?.render();
    renderTimeline();
  });
  // Comes once when the edit is finished, not at every keystroke, so a whole typed name is
  // committed as one.
  field.addEventListener('change', () => {
    const clip = active();
    if (!clip) return;
    if (!field.value.trim()) {
      field.value = clip.name;
      status(t('레이어 이름을 입력하세요.'));
      return;
    }
    setCustomName(clip, field.value);
    commit();
    refreshNames();
  });
}
