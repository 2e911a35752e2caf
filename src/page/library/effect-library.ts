/** The effects tab of the library: a card for each effect. A press puts the effect on the selected clip. */

import type { EffectId } from '#core/effects/effect-defaults.ts';
import { t } from '#core/language/i18n.ts';
import type { Effect, PresetId, TransitionMotion } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';

/**
 * Builds the grouped effect cards inside the host's root and passes a press on one back to the
 * host. Each render makes the card descriptions anew, turns them into buttons and replaces all
 * that root held. The clip is not part of a card: a press asks the host for the active one, so a
 * change of selection needs no new render. Installing renders once and returns the same render for
 * later calls.
 */
export interface EffectLibraryHost {
  root: HTMLElement;
  presets: Readonly<Partial<Record<string, string>>>;
  notes: Readonly<Partial<Record<string, string>>>;
  lights: Readonly<Record<string, { label: string; note: string }>>;
  active(): Layer | undefined;
  status(text: string): void;
  /** Adds the effect at the playhead. */
  add(clip: Layer, preset: EffectId, initial?: Partial<Effect>): void;
}

interface Card {
  preset: EffectId;
  /** The motion of the card's picture, by which effect-library.css animates it. */
  motion: string;
  /**
   * Without it the card takes the name from `presets`, and failing that the preset's id.
   */
  label?: string;
  note?: string;
  /**
   * Handed to `add` as it is, for cards that share a preset and differ only in its settings.
   */
  initial?: Partial<Effect>;
}

/**
 * All entering cards share one preset and all leaving ones another, so `to` is what tells their
 * effects apart. `motion` only picks the picture: the card drawn as 'slide-up' adds an effect with
 * the motion 'slide'.
 */
function transition(preset: 'enter' | 'exit', motion: string, label: string, to: TransitionMotion): Card {
  return { preset, motion, label, initial: { transitionMotion: to } };
}

/**
 * Keys are presets and values the motions of their pictures: `{ rotate: 'spin' }` gives one card
 * with preset 'rotate' and motion 'spin'. Cards come in the order in which the keys are written.
 */
function plain(motions: Readonly<Partial<Record<PresetId, string>>>): Card[] {
  return Object.entries(motions).map(([preset, motion]) => ({ preset: preset as PresetId, motion }));
}

/**
 * Called at each render rather than once, so that the titles and labels go through `t` again.
 */
function groupsOf(lights: EffectLibraryHost['lights']): [title: string, cards: Card[]][] {
  return [
    [
      t('인'),
      [
        transition('enter', 'fade-in', t('페이드 인'), 'fade'),
        transition('enter', 'pop-in', t('팝 인'), 'pop'),
        transition('enter', 'slide-up', t('슬라이드 인 (아래)'), 'slide'),
        transition('enter', 'slide-right', t('슬라이드 인 (왼쪽)'), 'slide-left'),
      ],
    ],
    [
      t('아웃'),
      [
        transition('exit', 'fade-out', t('페이드 아웃'), 'fade'),
        transition('exit', 'slide-down', t('슬라이드 아웃'), 'slide'),
      ],
    ],
    [
      t('반복'),
      plain({ float: 'float', shake: 'shake', wobble: 'squash', 'wobble-v2': 'wave', rotate: 'spin' }),
    ],
    [t('모션'), plain({ move: 'move', zoom: 'scale', frameZoom: 'panzoom', pin: 'pin', sprite: 'sprite' })],
    [
      t('스타일'),
      plain({
        blur: 'blur',
        color: 'color',
        key: 'key',
        shapeStyle: 'tint',
        textStyle: 'tint',
        trail: 'echo',
      }),
    ],
    [
      t('라이트\u2060'),
      Object.entries(lights).map(([look, { label, note }]) => ({
        preset: `light:${look}`,
        motion: 'light',
        label,
        note,
      })),
    ],
  ];
}

export function installEffectLibrary(host: EffectLibraryHost): { render(): void } {
  const { root, presets, notes, lights } = host;

  function createCard({
    preset,
    motion,
    label = presets[preset] ?? preset,
    note,
    initial,
  }: Card): HTMLElement {
    const page = root.ownerDocument;
    const card = page.createElement('button');
    card.type = 'button';
    card.className = 'effect-card';
    card.dataset.preset = preset;
    card.dataset.motion = motion;
    // A card's own note goes before the one for its preset. With neither, the filter leaves the
    // label alone, without a separator.
    card.title = [label, note ?? notes[preset]].filter(Boolean).join(' · ');
    const picture = page.createElement('span');
    picture.className = 'effect-sample';
    picture.ariaHidden = 'true';
    picture.append(page.createElement('i'));
    const name = page.createElement('b');
    name.textContent = label;
    card.append(picture, name);
    card.addEventListener('click', () => {
      // Read at the press, since the selection may have changed after the card was made.
      const clip = host.active();
      if (clip) host.add(clip, preset, initial);
      else host.status(t('먼저 타임라인에서 클립을 선택하세요.'));
    });
    return card;
  }

  function render(): void {
    const page = root.ownerDocument;
    // The old buttons go with their listeners, so repeated renders don't add an effect twice; a
    // card that had the focus loses it.
    root.replaceChildren(
      ...groupsOf(lights).map(([title, cards]) => {
        const section = page.createElement('section');
        const heading = page.createElement('h2');
        heading.textContent = title;
        const grid = page.createElement('div');
        grid.className = 'effect-cards';
        grid.append(...cards.map(createCard));
        section.append(heading, grid);
        return section;
      }),
    );
  }

  render();
  return { render };
}
