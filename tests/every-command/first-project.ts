/** What the commands are tried on: clips of every kind with effects, a transition, a sprite, a scene and a marker. */
import { join } from 'node:path';
import type { AgentClip, AgentProject } from '#core/agent/agent-form.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import type { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { everyClip } from '../support/every-clip.ts';

const scene = { id: 'scene', name: 'Scene', start: 0, end: 2 };

function withMore(clip: AgentClip): AgentClip {
  const preset = clip.id === 'sound' ? 'reverb' : 'float';
  return {
    ...clip,
    ...(!clip.groupId && { sceneId: scene.id }),
    effects: [{ id: `effect-${clip.id}`, at: 0, duration: 1, effect: { preset } }],
  };
}

/** Gives the path of the package. */
export async function firstProject({ folder, write }: ReturnType<typeof createWorkshop>): Promise<string> {
  const files = everyClip();
  const document = files['project.vimbrel'] as AgentProject;
  const sprite = { columns: 4, rows: 2, count: 8, fps: 8, actions: [] };
  const layers: AgentClip[] = [
    ...document.layers.map(withMore),
    { id: 'sprite', src: 'media/card.png', timing: { start: 0, end: 2 }, sceneId: scene.id, sprite },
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
