/** The application's menu inside a page: its shortcuts, and a sheet of its commands that Alt shows and hides. */
import type { PressedLetter } from '#core/base/letter-key.ts';
import type { Wire } from './page-side.ts';

export interface MenuEntries {
  label: string;
  /** Null is a line between commands. */
  items: ({ label: string; key?: { letter: string; shift?: boolean } } | null)[];
}

/** Travels to the page as text, like the functions beside it. */
export function showMenu(
  wire: Wire,
  menus: MenuEntries[],
  letterKey: (pressed: PressedLetter) => string,
): void {
  const isMac = navigator.platform.startsWith('Mac');
  let sheet: HTMLElement | null = null;
  /** Who had the focus before the sheet took it. */
  let focused: HTMLElement | null = null;
  let isButtonHeld = false;
  /** Alt is down, and no key, button or wheel came with it. */
  let isAltAlone = false;

  // `menu` and `item` are positions in `menus`, by which the host finds the command. The sheet
  // goes first, so the focus is back in the page before the host hears of it.
  const run = (menu: number, item: number) => {
    hide();
    wire.tell('command', { menu, item });
  };
  const hide = () => {
    // Focus inside a shadow tree shows on the document as focus on its host, the sheet. This has
    // to be read before `remove`, which drops the focus. If the person has already moved the focus
    // elsewhere, it stays there.
    const hadFocus = sheet !== null && document.activeElement === sheet;
    sheet?.remove();
    sheet = null;
    if (hadFocus) focused?.focus({ preventScroll: true });
  };

  addEventListener(
    'keydown',
    (event) => {
      const isAlt = event.key === 'Alt' && !event.ctrlKey && !event.metaKey && !event.shiftKey;
      // The first press of Alt sets this, and its repeats only keep what it was. So after Alt with
      // the wheel, the repeats of the held key don't set it again, while any other key clears it.
      isAltAlone = isAlt && !isButtonHeld && (isAltAlone || !event.repeat);
      const isHeld = isMac ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
      // AltGr can report itself as Ctrl with Alt, so a letter typed with it must not run a
      // command.
      if (!isHeld || event.altKey) return;
      const letter = letterKey(event);
      menus.forEach(({ items }, menu) => {
        // Lines and commands without a key never match. Shift has to agree exactly, so that the
        // same letter with and without it can belong to two commands.
        const item = items.findIndex(
          (entry) => entry?.key?.letter === letter && (entry.key.shift ?? false) === event.shiftKey,
        );
        if (item < 0) return;
        event.preventDefault();
        // This listener runs in the capture phase on the window, so the page's elements don't see
        // a key that was a shortcut.
        event.stopImmediatePropagation();
        run(menu, item);
      });
    },
    true,
  );
  for (const other of ['pointerdown', 'pointerup', 'pointercancel', 'wheel', 'blur']) {
    addEventListener(
      other,
      (event) => {
        // Each control that loses the focus tells it, too.
        if (event.type === 'blur' && event.target !== window) return;
        // Leaving by Alt+Tab blurs the window, and the release of Alt may then never arrive here,
        // so the blur has to cancel it.
        isAltAlone = false;
        isButtonHeld = event.type === 'pointerdown';
        // Events inside the closed shadow tree still name the sheet in their path, so a click on a
        // command doesn't hide it before `click` arrives. A blur of the window names only the
        // window, and hides it.
        if (sheet && !event.composedPath().includes(sheet)) hide();
      },
      { capture: true, passive: true },
    );
  }
  addEventListener(
    'keyup',
    (event) => {
      const opens = event.key === 'Alt' && isAltAlone;
      isAltAlone = false;
      if (!opens) return;
      // Otherwise the browser may answer a lone Alt by moving the focus to its own menu.
      event.preventDefault();
      if (sheet) hide();
      else show();
    },
    true,
  );

  const shortcut = ({ letter, shift }: { letter: string; shift?: boolean }) => {
    const name = letter.toUpperCase();
    return isMac ? `${shift ? '⇧' : ''}⌘${name}` : `Ctrl+${shift ? 'Shift+' : ''}${name}`;
  };

  function show(): void {
    // This must come before the first button takes the focus, as `hide` gives it back to this
    // element.
    focused = document.activeElement as HTMLElement | null;
    sheet = document.createElement('div');
    // Above dialogs too, and out of reach of the page's styles.
    sheet.popover = 'manual';
    sheet.style.cssText = 'all: initial; position: fixed; inset: 8px auto auto 8px;';
    // A closed root can't be reached through the element, so the key listener below keeps `root`
    // to learn which button has the focus.
    const root = sheet.attachShadow({ mode: 'closed' });
    const style = document.createElement('style');
    style.textContent = `
      nav { display: flex; gap: 4px; padding: 8px; border-radius: 10px; color-scheme: light dark;
        font: 12.5px/1.4 Pretendard, "Noto Sans KR", "Noto Sans CJK KR", system-ui, sans-serif;
        color: light-dark(#1a1d24, #e8eaef); background: light-dark(#fff, #20232a);
        box-shadow: 0 0 0 1px #8884, 0 12px 32px #0005; }
      section { min-width: 190px; }
      h2 { margin: 0; padding: 4px 8px; font: inherit; color: light-dark(#5e6470, #868d9a); }
      hr { margin: 4px 8px; border: 0; border-top: 1px solid #8884; }
      button { display: flex; justify-content: space-between; gap: 24px; width: 100%; padding: 5px 8px; border: 0;
        border-radius: 6px; font: inherit; color: inherit; background: none; }
      button:is(:hover, :focus) { outline: 0; background: light-dark(#2860ea22, #6a96ff33); }
      kbd { font: inherit; color: light-dark(#5e6470, #868d9a); }`;
    const panel = document.createElement('nav');
    menus.forEach(({ label, items }, menu) => {
      const section = document.createElement('section');
      const title = document.createElement('h2');
      title.textContent = label;
      section.append(title);
      // Lines count in `item` as well, so the positions agree with those that the shortcuts send.
      items.forEach((entry, item) => {
        const line = document.createElement(entry ? 'button' : 'hr');
        line.textContent = entry?.label ?? '';
        if (entry?.key) {
          const keys = document.createElement('kbd');
          keys.textContent = shortcut(entry.key);
          line.append(keys);
        }
        if (entry) line.addEventListener('click', () => run(menu, item));
        section.append(line);
      });
      panel.append(section);
    });
    const buttons = [...panel.querySelectorAll('button')];
    panel.addEventListener('keydown', (event) => {
      // Keys pressed in the sheet don't bubble on to the page. The shortcuts still work, since
      // their listener on the window has run by then.
      event.stopPropagation();
      const step = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key];
      if (event.key === 'Escape') hide();
      if (step === undefined) return;
      event.preventDefault();
      const at = buttons.indexOf(root.activeElement as HTMLButtonElement);
      // Adding the length keeps the remainder from going negative: of five buttons, up from 0
      // gives (0 - 1 + 5) % 5 = 4, and down from 4 gives 0.
      buttons[(at + step + buttons.length) % buttons.length]!.focus();
    });
    root.append(style, panel);
    document.documentElement.append(sheet);
    // A popover can be shown only once it is in the document, and its buttons take the focus only
    // once it shows.
    sheet.showPopover();
    buttons[0]?.focus();
  }
}
