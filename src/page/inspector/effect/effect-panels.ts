/**
 * The option panels of the effect tab. Each comes from the part of the page that builds it; until then its place stays
 * empty. A panel shows while the edited effect's preset has its option.
 */
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import type { EffectOption } from './effect-details.ts';

export interface EffectPanel {
  /** The id of the panel's element in the page. */
  readonly element: string;
  /** Shows the effect's values. Called in every refresh while the panel can be seen. */
  sync(effect: Effect, range: EffectSegment): void;
}

const effectPanels = new Map<EffectOption, EffectPanel>();

export function addEffectPanel(option: EffectOption, panel: EffectPanel): void {
  effectPanels.set(option, panel);
}

/** Shows the panels of these options and hides the others. */
export function showEffectPanels(options: readonly EffectOption[], range: EffectSegment | null): void {
  for (const [option, { element, sync }] of effectPanels) {
    const shown = range !== null && options.includes(option);
    showControl(control(element), { hidden: !shown });
    if (shown) sync(range.effect, range);
  }
}
