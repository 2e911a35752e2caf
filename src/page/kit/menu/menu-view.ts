/** How the entries of the popup menu look, and what each of its buttons does. */
import { effectIcon } from '../icons.ts';
import { iconView, type View, view } from '../view.ts';
import type { MenuCommand, MenuEffects, MenuEntry } from './menu-entry.ts';

export function menuView(entries: readonly MenuEntry[]): View[] {
  // The separator is sorted out first, because `in` throws on a string. A heading is known by its
  // title, which commands don't have.
  return entries.map((entry) => {
    if (entry === '-') return view('hr', {});
    if ('title' in entry) {
      return view('div', { class: entry.accent ? 'menu-title accent' : 'menu-title' }, entry.title);
    }
    return 'effects' in entry ? effectsView(entry) : commandView(entry);
  });
}

/** What the buttons of the menu do, in their order. */
export function menuActions(entries: readonly MenuEntry[]): (() => void)[] {
  // Must give one action for each button that menuView draws, in the same order. A heading, three
  // effects and a command make four actions, the command's at index 3. Disabled commands keep
  // their place, or all later ones would shift.
  return entries.flatMap((entry) => {
    if (entry === '-' || 'title' in entry) return [];
    if ('effects' in entry)
      return entry.effects.map(
        ([preset]) =>
          () =>
            entry.pick(preset),
      );
    return [() => entry.run()];
  });
}

function effectsView({ effects }: MenuEffects): View {
  const cells = effects.map(([preset, label]) =>
    view('button', { type: 'button', role: 'menuitem' }, iconView(effectIcon(preset)), label),
  );
  return view('div', { class: 'menu-effects', role: 'group' }, ...cells);
}

/**
 * A text in disabled does two things: it switches the button off and is shown as the reason. An
 * undefined checked makes a plain entry, while false still draws an empty mark and the checkbox
 * role.
 */
function commandView({ label, keys, description, checked, danger, disabled }: MenuCommand): View {
  const reason = typeof disabled === 'string' ? disabled : undefined;
  return view(
    'button',
    {
      type: 'button',
      class: danger ? 'menu-command danger' : 'menu-command',
      role: checked === undefined ? 'menuitem' : 'menuitemcheckbox',
      'aria-checked': checked === undefined ? undefined : String(checked),
      'aria-description': reason,
      title: reason,
      disabled: !!disabled,
    },
    checked !== undefined && view('span', { class: 'menu-mark', 'aria-hidden': 'true' }, checked ? '✓' : ''),
    view('span', { class: 'menu-label' }, label, description && view('small', {}, description)),
    keys && view('kbd', {}, keys),
  );
}
