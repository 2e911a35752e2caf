/** Writes what a refresh has worked out into controls: only what changed, and never over something being typed. */
import { control } from './elements.ts';
import { isBeingTyped, keepNumberSelected } from './typing.ts';

/** How a control is to look. What is left out stays as it is. */
export interface ControlState {
  value?: string | number;
  checked?: boolean;
  pressed?: boolean;
  /** Of a group of buttons: the `data-value` of the pressed one. */
  choice?: string;
  text?: string;
  hidden?: boolean;
  disabled?: boolean;
  min?: number;
  max?: number;
  step?: number | 'any';
  title?: string;
  placeholder?: string;
}

/** By the controls' ids. */
export type ControlStates = Readonly<Record<string, ControlState>>;

/** Several states of one page. Of a control that comes more than once, a later state adds to the earlier ones. */
export function mergeStates(...states: readonly ControlStates[]): ControlStates {
  const merged: Record<string, ControlState> = {};
  for (const [id, state] of states.flatMap((part) => Object.entries(part))) {
    merged[id] = { ...merged[id], ...state };
  }
  return merged;
}

/** In the order in which they are written: limits come before the value, which a slider keeps within them. */
const PROPERTIES = [
  ['hidden', 'hidden'],
  ['disabled', 'disabled'],
  ['checked', 'checked'],
  ['pressed', 'ariaPressed'],
  ['text', 'textContent'],
  ['title', 'title'],
  ['placeholder', 'placeholder'],
  ['min', 'min'],
  ['max', 'max'],
  ['step', 'step'],
  ['value', 'value'],
] as const;

export function showControls(states: ControlStates): void {
  for (const [id, state] of Object.entries(states)) showControl(control(id), state);
}

export function showControl(element: HTMLElement, state: ControlState): void {
  if (state.choice !== undefined) {
    for (const button of element.querySelectorAll<HTMLElement>('[data-value]')) {
      showControl(button, { pressed: button.dataset.value === state.choice });
    }
  }
  for (const [key, property] of PROPERTIES) {
    const wanted = state[key];
    if (wanted === undefined || (key === 'value' && isBeingTyped(element))) continue;
    const text = key === 'value' ? readable(wanted) : String(wanted);
    const value = typeof wanted === 'boolean' && key !== 'pressed' ? wanted : text;
    if (Reflect.get(element, property) === value) continue;
    Reflect.set(element, property, value);
    if (key === 'value') keepNumberSelected(element);
  }
  if (element.localName === 'output' && state.text !== undefined) speakValue(element);
}

/** A slider whose label shows its value in another unit is read out with that. */
function speakValue(output: HTMLElement): void {
  const slider = output.closest('label')?.querySelector<HTMLInputElement>('input[type="range"]');
  if (slider && slider.ariaValueText !== output.textContent) slider.ariaValueText = output.textContent;
}

/** Whole frames make long numbers of seconds, of which nobody reads more than this. */
const DIGITS = 4;

function readable(value: string | number | boolean): string {
  return String(typeof value === 'number' ? Number(value.toFixed(DIGITS)) : value);
}

/** A list's choices, made anew only when they changed: an open list would close. */
export function showOptions(
  list: HTMLSelectElement,
  choices: readonly { readonly value: string; readonly text: string }[],
): void {
  const isSame =
    list.options.length === choices.length &&
    choices.every(({ value, text }, index) => {
      const option = list.options[index]!;
      return option.value === value && option.text === text;
    });
  if (!isSame) list.replaceChildren(...choices.map(({ value, text }) => new Option(text, value)));
}
