/** The animation tab: every effect of the selected clip, and the way to more of them. */
import { clipEnd, clipTrackId } from '#core/document/clips.ts';
import type { Layer, Project } from '#core/document/types.ts';
import { effectLabel } from '#core/effects/effect-defaults.ts';
import type { EffectSegment } from '#core/effects/types.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { effectIcon, icon } from '../../kit/icons.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { chooseEffect } from './choose-effect.ts';

/** A clip's ranges on the lanes of its track, the earliest first. */
export function clipRanges(project: Project, clip: Layer): EffectSegment[] {
  const track = project.tracks?.find(({ id }) => id === clipTrackId(clip));
  const ranges = track?.effectTracks?.flatMap((lane) => lane.effects) ?? [];
  return ranges.filter((range) => range.clipId === clip.id).sort((a, b) => a.start - b.start);
}

export function renderClipEffects(): void {
  const clip = active();
  const ranges = clip ? clipRanges(session.state, clip) : [];
  control('clipEffects').replaceChildren(...ranges.map((range) => effectButton(range, clip!)));
  showControls({ clipEffectsEmpty: { hidden: ranges.length > 0 } });
}

function effectButton(range: EffectSegment, clip: Layer): HTMLButtonElement {
  const { id, start, end, enabled, effect } = range;
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'clip-effect';
  button.classList.toggle('off', !enabled);
  const name = document.createElement('b');
  name.textContent = effectLabel(effect.preset) ?? effect.preset;
  const time = document.createElement('span');
  const last = end ?? clipEnd(clip, sceneSeconds());
  time.textContent = `${start.toFixed(2)}–${last.toFixed(2)}s`;
  button.append(icon(effectIcon(effect.preset)), name, time);
  button.addEventListener('click', () => chooseEffect(id, clip.id));
  return button;
}
