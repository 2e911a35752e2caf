/** What the commands are tried on: clips of every kind with effects, a transition, a sprite, a scene and a marker. */
import { join } from 'node:path';
import type { AgentClip, AgentProject } from '#core/agent/agent-form.ts';
import type { PresetId } from '#core/records/effects.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import type { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { everyClip } from '../support/every-clip.ts';

const scene = { id: 'scene', name: 'Scene', start: 0, end: 2 };

/** Every kind of effect, on clips that can have it. */
const PRESETS: Record<string, readonly PresetId[]> = {
  film: ['frameZoom', 'color', 'key', 'blur'],
  clear: ['shake', 'wobble', 'float'],
  sound: ['eq', 'compressor', 'reverb', 'gate', 'duck'],
  picture: ['move', 'rotate', 'zoom', 'pin'],
  gif: ['trail', 'enter'],
  text: ['textStyle', 'light'],
  shape: ['shapeStyle', 'wobble-v2', 'exit'],
  light: ['float'],
  focus: ['zoom'],
  group: ['rotate', 'light'],
  sprite: ['sprite'],
};
const EFFECT_SECONDS = 0.4;

function withMore(clip: AgentClip): AgentClip {
  const presets = PRESETS[clip.id!] ?? [];
  return {
    ...clip,
    ...(!clip.groupId && { sceneId: scene.id }),
    effects: presets.map((preset, index) => ({
      ...{ id: `${preset}-${clip.id}`, at: index * EFFECT_SECONDS, duration: EFFECT_SECONDS },
      effect: { preset },
    })),
  };
}

/** Gives the path of the package. */
export async function firstProject({ folder, write }: ReturnType<typeof createWorkshop>): Promise<string> {
  const files = everyClip();
  const document = files['project.vimbrel'] as AgentProject;
  const sprite = { columns: 4, rows: 2, count: 8, fps: 8, actions: [] };
  const layers: AgentClip[] = [
    ...document.layers.map(withMore),
    withMore({ id: 'sprite', src: 'media/card.png', timing: { start: 0, end: 2 }, sprite }),
    {
      ...{ id: 'next', src: 'media/card.png', trackId: 'picture', timing: { start: 1.5, end: 3 } },
      transitionIn: { from: 'picture', type: 'dissolve' },
    },
  ];
  const project = {
    ...document,
    ...{ layers, scenes: [scene], durationInFrames: 150, output: { start: 0, end: 3 } },
    markers: [{ id: 'marker', name: 'Marker', time: 1 }],
  };
  const target = join(folder, 'First.vbrv');
  const source = write({ ...files, 'project.vimbrel': project }, 'first');
  await packFolder(source, target, { contentAddressed: true });
  return target;
}
