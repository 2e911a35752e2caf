/** The effect tab's own controls, and the entrance and exit of a clip that the page keeps hidden. */

import { entrySide } from '#core/effects/effect-defaults.ts';
import { entryMotions, isPreset, presets, transitionDirections } from '#core/effects/effects.ts';
import { LIGHT_LOOKS } from '#core/effects/looks/light.ts';
import { transitionLabel } from '#core/language/editor-copy.ts';
import { t } from '#core/language/i18n.ts';
import type {
  Effect,
  EntryMotion,
  LoopDirection,
  SurfaceMode,
  TransitionMotion,
} from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, isElement } from '../../kit/elements.ts';
import { bindFields, type FieldTable } from '../../kit/fields.ts';
import { effectIcon, icon } from '../../kit/icons.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { editedClip, editedEffect } from '../../session/commands/subjects.ts';
import { tellOfSelection } from '../../session/selection.ts';
import { active } from '../../session/session.ts';
import { presetNotes } from './effect-details.ts';
import { addEffectPanel } from './effect-panels.ts';
import { transitionStates } from './effect-values.ts';
import { editPartsAlone } from './parts-alone.ts';

/**
 * This is also the order of the menu: fade, then the directions as transitionDirections lists
 * them, then pop.
 */
const MOTIONS = ['fade', ...Object.keys(transitionDirections), 'pop'] as readonly TransitionMotion[];

/**
 * Meant to run once, as a second call would add another click listener to the preset buttons and
 * each press would then add two effects. The selects are filled before their fields are bound,
 * because a select can only show a value for which it has an option.
 */
export function installEffectFields(): void {
  // The entrance texts are just a start; labelMotions puts in the right ones at each sync.
  const motions = MOTIONS.map((value) => new Option(transitionLabel(value, true), value));
  control('transitionMotion').replaceChildren(...motions);
  addEffectPanel('transition', {
    element: 'transitionOptions',
    // Entrances and exits share one select, so its texts have to follow the preset of the edited
    // effect.
    sync(effect) {
      labelMotions(effect.preset === 'enter');
      showControls(transitionStates(effect));
    },
  });
  // The ids made from the side, such as startAnimation, are the same that entryStates fills with
  // values.
  for (const side of ['start', 'end'] as const) {
    const texts = entryTexts(side);
    const choices = Object.keys(entryMotions) as EntryMotion[];
    control(`${side}Animation`).replaceChildren(...choices.map((value) => new Option(texts[value], value)));
  }
  bindFields(editedEffect, effectFields);
  bindFields(editedClip, entryFields);
  control('ownEffect').addEventListener('click', editPartsAlone);
  installPresetButtons();
}

/** An entrance or exit names both. */
function setTransition(effect: Effect, patch: Pick<Effect, 'transitionMotion' | 'transitionFade'>): void {
  // Missing values count as a fade with opacity, and the patch comes last so that it wins.
  // Choosing pop on an effect that names neither stores pop together with transitionFade true.
  const { transitionMotion = 'fade', transitionFade = true } = effect;
  Object.assign(effect, { transitionMotion, transitionFade, ...patch });
}

const effectFields: FieldTable<Effect> = {
  texts: [
    {
      id: 'transitionMotion',
      // The cast relies on the select offering nothing but MOTIONS.
      write: (effect, motion) => setTransition(effect, { transitionMotion: motion as TransitionMotion }),
    },
    {
      id: 'surfaceMode',
      write(effect, mode) {
        effect.surfaceMode = mode as SurfaceMode;
      },
    },
    {
      id: 'direction',
      write(effect, direction) {
        effect.direction = direction as LoopDirection;
      },
    },
  ],
  checks: [
    { id: 'transitionFade', write: (effect, transitionFade) => setTransition(effect, { transitionFade }) },
    {
      id: 'randomMotion',
      write(effect, random) {
        effect.random = random;
      },
    },
  ],
};

/** How the selected clip itself enters and leaves. */
const entryFields: FieldTable<Layer> = {
  texts: (['start', 'end'] as const).map((side) => ({
    id: `${side}Animation`,
    // This writes to the effect of the clip itself, not to a range on a lane.
    write: ({ effect }, motion) => setEntry(effect, side, { motion: motion as EntryMotion }),
  })),
  checks: (['start', 'end'] as const).map((side) => ({
    id: `${side}Fade`,
    write: ({ effect }, fade) => setEntry(effect, side, { fade }),
  })),
};

function setEntry(
  effect: Effect,
  side: 'start' | 'end',
  patch: { motion?: EntryMotion; fade?: boolean },
): void {
  // The side is read whole before the patch is laid over it, so changing the fade alone keeps the
  // motion, and the other way round.
  const { motion, fade } = { ...entrySide(effect, side), ...patch };
  // For the end side this writes endAnimation and endFade; the start side stays untouched.
  Object.assign(effect, { [`${side}Animation`]: motion, [`${side}Fade`]: fade });
}

/**
 * The keys are the same for both sides, but a slide comes up from below at the start and goes down
 * at the end.
 */
function entryTexts(side: 'start' | 'end'): Readonly<Record<EntryMotion, string>> {
  return side === 'start'
    ? { none: t('없음'), slide: t('아래에서 올라오기'), pop: t('통통 튀어나오기') }
    : { none: t('없음'), slide: t('아래로 내려가기'), pop: t('통통 사라지기') };
}

/** The motions read differently for an entrance and an exit. */
function labelMotions(entering: boolean): void {
  // This runs at each sync of the panel, so options that already read right are left alone.
  for (const option of control<HTMLSelectElement>('transitionMotion').options) {
    const text = transitionLabel(option.value, entering);
    if (option.text !== text) option.text = text;
  }
}

/** Presets that come from older documents, belong to sounds or have looks of their own. */
const WITHOUT_BUTTON: ReadonlySet<string> = new Set([
  'fade',
  'pop',
  'slide',
  'none',
  'light',
  'duck',
  'gate',
  'eq',
  'compressor',
  'reverb',
]);

/** One button for each preset and each light look, for whoever presses them by script. */
function installPresetButtons(): void {
  const holder = control('presets');
  // Object.entries gives the ids as plain strings; isPreset narrows them for the lookup of the
  // note.
  const plain = Object.entries(presets)
    .filter(([id]) => !WITHOUT_BUTTON.has(id))
    .map(([id, label]) => presetButton(id, label, isPreset(id) ? presetNotes[id] : undefined));
  // The prefix keeps a look apart from the presets. It stays in the id that addEffectToClip
  // receives.
  const looks = Object.entries(LIGHT_LOOKS).map(([id, { label, note }]) =>
    presetButton(`light:${id}`, label, note),
  );
  holder.replaceChildren(...plain, ...looks);
  holder.addEventListener('click', ({ target }) => {
    // A click usually lands on the icon or a text inside a button, so the search climbs to the
    // element that carries the id. A click between the buttons finds none and is ignored.
    const preset = isElement(target) && target.closest<HTMLElement>('[data-preset]')?.dataset.preset;
    if (!preset) return;
    // The clip is looked up at the press, so the selection of that moment counts.
    const clip = active();
    if (clip) addEffectToClip(clip, preset as Parameters<typeof addEffectToClip>[1]);
    else {
      tellOfSelection(t('먼저 타임라인에서 클립을 선택하세요. 클립을 우클릭해도 효과를 추가할 수 있습니다.'));
    }
  });
}

function presetButton(id: string, label: string, note = ''): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.draggable = false;
  button.dataset.preset = id;
  // A touch that begins on the button does not make the browser scroll or zoom.
  button.style.touchAction = 'none';
  button.title = label + t(' · 선택한 클립의 재생 위치에 추가 (클립 우클릭으로도 추가)');
  const name = document.createElement('b');
  name.textContent = label;
  const small = document.createElement('small');
  small.textContent = note;
  // All looks share the icon of the light preset: an id that starts with light: is cut to light
  // before the icon is chosen.
  const preset = id.startsWith('light:') ? 'light' : id;
  button.append(icon(isPreset(preset) ? effectIcon(preset) : 'fx-light'), name, small);
  return button;
}
