/**
 * Shows in a corner of the window which values the person and somebody else have changed at once. Work goes on
 * meanwhile: what the person had stays until they choose.
 */
import { isRecord } from '#core/base/checks.ts';
import type { ConflictChoice, StoredConflict } from '#core/desktop/project-service.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { chosenValue } from '#core/merge/kept-clips.ts';
import { enable } from '../kit/keep-focus.ts';

/** One frame with either value. */
export interface ConflictPreview {
  mine: Blob;
  theirs: Blob;
  /** Which frame it is. */
  at: string;
}

export interface ConflictTrayOptions {
  label(conflict: StoredConflict): string;
  /** Both values in words, the person's first. */
  values(conflict: StoredConflict): string[];
  preview(conflict: StoredConflict): Promise<ConflictPreview>;
  /** Rejects when the decision could not be carried out. */
  resolve(conflict: StoredConflict, choice: ConflictChoice): Promise<void>;
}

export interface ConflictTray {
  update(conflicts: readonly StoredConflict[]): void;
  close(): void;
}

const LONGEST_VALUE = 200;

export function createConflictTray({ label, values, preview, resolve }: ConflictTrayOptions): ConflictTray {
  let conflicts: readonly StoredConflict[] = [];
  let isOpen = false;
  /** Rendering two frames takes its time: once for each pair of values is enough. */
  const previews = new Map<string, Promise<ConflictPreview | null>>();

  const tray = element('section', 'conflict-tray');
  tray.hidden = true;
  const panel = element('div', 'conflict-panel');
  const badge = element('button', 'conflict-badge');
  badge.type = 'button';
  badge.ariaLive = 'polite';
  badge.addEventListener('click', () => {
    isOpen = !isOpen;
    render();
  });
  // Who opens the panel by keys comes into it next.
  tray.append(badge, panel);
  document.body.append(tray);

  function render(): void {
    tray.hidden = !conflicts.length;
    isOpen &&= conflicts.length > 0;
    panel.hidden = !isOpen;
    badge.ariaExpanded = String(isOpen);
    const count = t('⚠\uFE0E 충돌 {0}개', conflicts.length);
    // Screen readers speak it once.
    if (badge.textContent !== count) badge.textContent = count;
    if (!isOpen) return;
    const hint = element(
      'p',
      'hint',
      conflicts.every(({ mineByAgent }) => mineByAgent)
        ? t('같은 값을 두 AI가 따로 바꿨어요. 지금 값과 비교해 보고 고르세요.')
        : t('같은 값을 나와 AI가 동시에 바꿨어요. 지금은 내 편집이 적용돼 있어요. 비교해 보고 고르세요.'),
    );
    panel.replaceChildren(hint, ...conflicts.map(card));
  }

  function card(conflict: StoredConflict): HTMLElement {
    const { path, mine, theirs, source, mineByAgent } = conflict;
    const other = source === 'agent' ? t('AI 변경') : t('외부 변경');
    const box = element('article', 'conflict-card');
    const frames = element('div', 'conflict-frames');
    const pictures = [mineByAgent ? t('지금 값 (적용 중)') : t('내 편집 (적용 중)'), other].map((caption) => {
      const figure = element('figure');
      const image = Object.assign(element('img'), { alt: '' });
      const text = element('figcaption', '', caption);
      const area = element('div', 'conflict-frame');
      area.append(image);
      figure.append(area, text);
      frames.append(figure);
      return { image, text };
    });
    const texts = values(conflict).map((text) => text.slice(0, LONGEST_VALUE));
    // Without a value of its own a field is only as usual.
    const isDeletion = chosenValue(path, theirs) === undefined && isRecord(mine) && mine.id !== undefined;
    const heading = label(conflict);
    const actions = element('div', 'row');
    // All cards have the same buttons.
    Object.assign(actions, { role: 'group', ariaLabel: heading });
    actions.dataset.once = '';
    const choices: [ConflictChoice, string, string][] = [
      ['mine', mineByAgent ? t('지금 값 유지') : t('내 편집 유지'), t('현재 항목과 편집 내용을 유지합니다.')],
      [
        'theirs',
        isDeletion ? t('이 항목 삭제 적용') : t('{0} 적용', other),
        isDeletion ? t('현재 항목을 삭제합니다.') : t('이 항목에 제안된 변경을 적용합니다.'),
      ],
    ];
    const buttons = choices.map(([choice, text, title]) => {
      const button = element('button', 'line', text);
      button.type = 'button';
      button.title = title;
      button.addEventListener('click', () => void decide(choice));
      return button;
    });
    async function decide(choice: ConflictChoice): Promise<void> {
      // The pressed one keeps the focus, so that the same choice of the next card has it when this one goes.
      for (const button of buttons) enable(button, false);
      try {
        await resolve(conflict, choice);
      } catch {
        // Why is on the status line.
        for (const button of buttons) enable(button, true);
      }
    }
    actions.append(...buttons);
    box.append(
      element('h3', '', heading),
      frames,
      element('p', 'conflict-values', texts.join('  →  ')),
      actions,
    );
    void showPreview(conflict, frames, pictures);
    return box;
  }

  async function showPreview(
    conflict: StoredConflict,
    frames: HTMLElement,
    [mine, theirs]: { image: HTMLImageElement; text: HTMLElement }[],
  ): Promise<void> {
    const id = previewId(conflict);
    let rendered = previews.get(id);
    if (!rendered) {
      rendered = preview(conflict).catch(() => null);
      previews.set(id, rendered);
    }
    const result = await rendered;
    frames.hidden = !result;
    if (!result) return;
    for (const [{ image, text }, picture] of [
      [mine!, result.mine],
      [theirs!, result.theirs],
    ] as const) {
      const address = URL.createObjectURL(picture);
      image.onload = () => URL.revokeObjectURL(address);
      image.src = address;
      text.append(` · ${result.at}`);
    }
  }

  const stopFollowing = onLocaleChange(render);
  return {
    update(next) {
      // Each outside change asks again: the button that a person is about to press stays the same one.
      if (projectEqual(next, conflicts)) return;
      conflicts = next;
      const listed = new Set(next.map(previewId));
      for (const id of previews.keys()) if (!listed.has(id)) previews.delete(id);
      render();
    },
    close() {
      stopFollowing();
      tray.remove();
    },
  };
}

const previewId = ({ key, mine, theirs }: StoredConflict) =>
  [key, ...[mine, theirs].map((value) => JSON.stringify(value) ?? 'deleted')].join('\n');

function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className = '',
  text = '',
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name);
  if (className) made.className = className;
  if (text) made.textContent = text;
  return made;
}
