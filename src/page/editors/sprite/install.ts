/** The editor of sprite sheets: their grid and their named actions in the transform tab, and which action an effect plays. */
import { changedSheet, setSprite } from '#core/edits/sprite-sheet.ts';
import { t } from '#core/language/i18n.ts';
import type { Sprite, SpriteAction } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { selectedTab } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { bindRowList } from '../../kit/row-list/row-list.ts';
import { type RowField, rowFieldsOf } from '../../kit/row-list/rows.ts';
import { canSprite } from '../../session/commands/live-edits.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { active } from '../../session/session.ts';
import { installFrameChooser } from './import-frames.ts';
import { installRangePanel } from './range-panel.ts';
import { firstSprite } from './sheet.ts';

/**
 * Connects the sprite controls to the edited clip: a switch, four numbers for the sheet and a list
 * of named actions. Their writes all go through `setSprite`, which is given a whole sprite, or
 * null to switch it off. The editor registered at the end shows or hides the section for the
 * active clip and then syncs both groups of controls.
 */
const MAX_ACTIONS = 32;
const NAME_LENGTH = 40;

export function installSpriteEditor(): void {
  const fields = bindFields<Layer>(editedClip, {
    checks: [
      {
        id: 'spriteOn',
        // Switching on starts from what `firstSprite` gives for the clip; switching off passes
        // null.
        read: ({ sprite }) => Boolean(sprite),
        write: (clip, on) => setSprite(clip, on ? firstSprite(clip) : null),
      },
    ],
    numbers: [
      sheetField('spriteColumns', 'columns'),
      sheetField('spriteRows', 'rows'),
      {
        ...sheetField('spriteCount', 'count'),
        // The count can't exceed the cells of the grid: 4 columns and 3 rows allow 12. Without a
        // sprite no maximum is given.
        state: ({ sprite }) => (sprite ? { max: sprite.columns * sprite.rows } : {}),
      },
      sheetField('spriteFps', 'fps'),
    ],
  });
  const actions = bindRowList<Layer, SpriteAction>(editedClip, {
    id: 'spriteActions',
    limit: MAX_ACTIONS,
    // A number on its way to another one may name cells that the sheet doesn't have.
    isLive: false,
    fields: actionFields,
    adders: { spriteActionAdd: newAction },
    read: ({ sprite }) => sprite?.actions ?? [],
    write(clip, rows) {
      // The rows are copied into a new array and a new sprite, so the present sprite isn't changed
      // in place here. A clip without a sprite is left alone.
      if (clip.sprite) setSprite(clip, { ...clip.sprite, actions: [...rows] });
    },
  });

  installRangePanel();
  // Publishes the opener of the file picker, so that code outside this editor can start an import.
  panels.spriteEditor = { chooseFrames: installFrameChooser() };
  addEditor({
    refresh() {
      // While another tab is selected nothing is brought up to date, so the controls may be stale
      // until a refresh with this tab selected.
      if (selectedTab() !== 'transform') return;
      const clip = active();
      showControls({
        spriteSection: { hidden: !clip || !canSprite(clip) },
        spriteFields: { hidden: !clip?.sprite },
      });
      fields.sync();
      actions.sync();
    },
  });
}

function sheetField(id: string, key: 'columns' | 'rows' | 'count' | 'fps'): NumberField<Layer> {
  return {
    id,
    live: false,
    refusal: () => t('스프라이트 설정을 확인하세요.'),
    read: ({ sprite }) => sprite?.[key] ?? null,
    write(clip, value) {
      // One changed number goes through `changedSheet` with the present sprite, so the result is a
      // full sprite again. Without a sprite there is nothing to change.
      if (clip.sprite) setSprite(clip, changedSheet(clip.sprite, { [key]: value } as Partial<Sprite>));
    },
  };
}

function actionFields(): RowField<SpriteAction>[] {
  const { text } = rowFieldsOf<SpriteAction>();
  return [
    text('name', t('동작 이름'), NAME_LENGTH),
    cellField('from', t('시작 프레임')),
    cellField('to', t('끝 프레임')),
  ];
}

/** People count cells from 1. */
function cellField(key: 'from' | 'to', label: string): RowField<SpriteAction> {
  // Stored indexes start at 0: a stored 0 is shown as 1, and an entered 8 is stored as 7. The
  // upper limit is the active clip's count at the moment the field is built.
  return {
    id: key,
    label,
    input: { min: 1, max: active()?.sprite?.count ?? 1, step: 1 },
    read: (action) => action[key] + 1,
    write(action, number) {
      action[key] = Number(number) - 1;
    },
  };
}

/**
 * A new action spans the whole sheet: with 12 frames it runs from 0 to 11. Its name follows the
 * number of rows and may repeat after a deletion, so the random id tells actions apart.
 */
function newAction(rows: readonly SpriteAction[]): SpriteAction {
  const { count = 1 } = active()?.sprite ?? {};
  const id = `action-${crypto.randomUUID().slice(0, 8)}`;
  return { id, name: t('동작 {0}', rows.length + 1), from: 0, to: count - 1 };
}
