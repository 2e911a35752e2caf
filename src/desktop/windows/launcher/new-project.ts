/** The sheet that makes a new project: an empty one of a chosen size, or a template. */
import type { LauncherState } from '#core/desktop/bridge.ts';
import type { LanguageCode } from '#core/language/locales.ts';
import { desktop, element, isCanceled, showPath } from '../desktop.ts';
import { type LauncherTexts, presetTexts } from './texts.ts';

export type Tab = 'blank' | 'template';

/**
 * Functions and not values, as the launcher replaces all three while the sheet lives on.
 */
export interface SheetSurroundings {
  state(): LauncherState;
  texts(): LauncherTexts;
  language(): LanguageCode;
}

export interface NewProjectSheet {
  open(tab: Tab): void;
  /** Draws it anew, in another language say. */
  refresh(): void;
}

/**
 * Attaches the listeners once and keeps the person's choices in the variables below. Switching
 * tabs or the folder goes through `draw`, while a press on a size or template only changes its
 * variable and the pressed marks.
 */
export function installNewProject(around: SheetSurroundings): NewProjectSheet {
  const sheet = element<HTMLDialogElement>('sheet');
  const name = element<HTMLInputElement>('name');
  const create = element<HTMLButtonElement>('create');
  const error = element('error');
  let tab: Tab = 'blank';
  let preset = '1080p';
  // Undefined until the template tab is first shown. After that it outlasts closing the sheet, as
  // `preset` does.
  let template: string | undefined;
  /** The folder that the person chose for this project. */
  let chosenFolder: string | null = null;

  // A folder chosen in the sheet wins over the one from the settings until `open` clears it.
  const parent = () => chosenFolder ?? around.state().settings.projectsFolder;

  const templateName = (key = template) =>
    around.state().templates.find((entry) => entry.key === key)?.name ?? '';

  function chooseTab(next: Tab): void {
    tab = next;
    // Takes the first template only when none was taken before. With an empty list it stays
    // undefined, and `templateName` gives an empty text.
    if (tab === 'template') template ??= around.state().templates[0]?.key;
  }

  // Builds both grids anew, the hidden one too, and takes the pressed marks from `preset` and
  // `template`.
  function draw(): void {
    const { templates, presets } = around.state();
    for (const button of sheet.querySelectorAll<HTMLElement>('[role="tab"]')) {
      button.ariaSelected = String(button.dataset.tab === tab);
    }
    element('presets').hidden = tab !== 'blank';
    element('templateGrid').hidden = tab !== 'template';
    showPath('location', parent());
    element('presets').replaceChildren(...presets.map(presetButton));
    element('templateGrid').replaceChildren(
      ...templates.map(({ key, name: label, preview, vertical }) => {
        const picture = document.createElement('img');
        Object.assign(picture, { src: preview, alt: '', loading: 'lazy' });
        picture.classList.toggle('vertical', vertical);
        return choice(picture, [label], key === template, () => {
          // Has to come before `template` changes, because `templateName` still gives the previous
          // template's name here. A field that is empty or holds that name follows the new choice;
          // a typed "Trip" stays.
          if (!name.value || name.value === templateName()) name.value = label;
          template = key;
        });
      }),
    );
  }

  function presetButton(key: string): HTMLElement {
    const outline = document.createElement('i');
    outline.className = key;
    // Picks the label by the current language. A key without an entry in the table is shown as its
    // own label, with no size.
    const { size = '', [around.language()]: label = key } = presetTexts[key] ?? {};
    return choice(outline, [label, size], key === preset, () => {
      preset = key;
    });
  }

  // Makes one button of a grid. A press runs `choose` and moves the mark among the siblings
  // without a redraw, so the button stays in the page and keeps its focus.
  function choice(picture: HTMLElement, words: string[], isChosen: boolean, choose: () => void) {
    const button = document.createElement('button');
    button.type = 'button';
    button.ariaPressed = String(isChosen);
    button.append(
      picture,
      ...words.map((text) => {
        const line = document.createElement('span');
        line.textContent = text;
        return line;
      }),
    );
    button.addEventListener('click', () => {
      choose();
      for (const other of button.parentElement!.children) other.ariaPressed = String(other === button);
    });
    return button;
  }

  for (const button of sheet.querySelectorAll<HTMLElement>('[role="tab"]')) {
    button.addEventListener('click', () => {
      // Has to be read before `chooseTab`, which may fill `template`.
      const isFirst = template === undefined;
      chooseTab(button.dataset.tab as Tab);
      // Only the untouched default name gives way to the template's. On later visits the name
      // stays as it is.
      if (tab === 'template' && isFirst && name.value === around.texts().untitled)
        name.value = templateName();
      draw();
    });
  }
  element('change').addEventListener('click', async () => {
    // A null answer or a failure keeps the folder that was chosen before.
    chosenFolder = (await desktop.chooseFolder(parent()).catch(() => null)) ?? chosenFolder;
    draw();
  });
  for (const id of ['closeSheet', 'cancel']) element(id).addEventListener('click', () => sheet.close());
  element('form').addEventListener('submit', async (event) => {
    event.preventDefault();
    error.textContent = '';
    // Off until the request has settled, so another press sends no second one.
    create.disabled = true;
    try {
      // Only the choice of the shown tab is sent, though the other one is still remembered.
      const chosen = tab === 'template' ? { template } : { preset };
      await desktop.create({ name: name.value, parent: parent(), ...chosen });
      sheet.close();
    } catch (failure) {
      // The project is there all the same, and its name is taken.
      if (isCanceled(failure)) sheet.close();
      else {
        error.textContent = (failure as Error).message;
        // Mostly another project has the name.
        name.select();
      }
    }
    create.disabled = false;
  });

  return {
    open(next) {
      // Comes before the name is set, since that depends on the template picked here.
      chooseTab(next);
      chosenFolder = null;
      name.value = tab === 'template' ? templateName() : around.texts().untitled;
      error.textContent = '';
      draw();
      sheet.showModal();
      name.select();
    },
    refresh() {
      // A closed sheet can wait, as `open` draws it anyway.
      if (sheet.open) draw();
    },
  };
}
