/** Finding one's way in a frame's tree of nodes. */

import { identity, type Matrix, multiply } from '../base/matrix.ts';
import type { FrameScene, SceneLayer } from './types.ts';

/** Every node, each followed by those inside it. */
export function sceneLayers(scene: FrameScene): SceneLayer[] {
  return scene.layers.flatMap((node) => (node.children ? [node, ...sceneLayers(node.children)] : node));
}

export function findNode(scene: FrameScene, id: string): SceneLayer | undefined {
  for (const node of scene.layers) {
    const found = node.id === id ? node : node.children && findNode(node.children, id);
    if (found) return found;
  }
  return undefined;
}

/** From the pixels of a node's own stage to those of its box: the window stretched over `content`. */
export function windowMatrix({ children, content, uv = [0, 0, 1, 1] }: SceneLayer): Matrix {
  const { width, height } = children!;
  const [u, v, w, h] = uv;
  const x = content.width / w;
  const y = content.height / h;
  return [x / width, 0, 0, y / height, content.x - u * x, content.y - v * y];
}

/** On to the stage it stands on, as if its corners were where they belong. */
export function childSceneMatrix(node: SceneLayer): Matrix {
  return multiply(node.matrix, windowMatrix(node));
}

/** A node with its place on the canvas. */
export interface CanvasNode extends SceneLayer {
  /** From the stage that the node stands on to the canvas. */
  parentMatrix: Matrix;
}

/** A copy of a node whose `matrix` leads from its box to the canvas, through all groups around it. */
export function sceneLayerAt(
  scene: FrameScene,
  id: string,
  parentMatrix: Matrix = identity(),
): CanvasNode | undefined {
  for (const node of scene.layers) {
    if (node.id === id) return { ...node, matrix: multiply(parentMatrix, node.matrix), parentMatrix };
    if (!node.children) continue;
    const found = sceneLayerAt(node.children, id, multiply(parentMatrix, childSceneMatrix(node)));
    if (found) return found;
  }
  return undefined;
}

/** The scene without the nodes that show a clip's picture, at every level. Other nodes are shared. */
export function omitSceneLayer(scene: FrameScene, id: string): FrameScene {
  const layers = scene.layers.flatMap((node) => {
    if ((node.sourceId ?? node.id) === id) return [];
    if (!node.children) return node;
    const children = omitSceneLayer(node.children, id);
    return children === node.children ? node : { ...node, children };
  });
  const same = layers.length === scene.layers.length && layers.every((node, i) => node === scene.layers[i]);
  return same ? scene : { ...scene, layers };
}

/** Every node fully there, without what colours it or lies around it. */
export function plainScene(scene: FrameScene): FrameScene {
  const layers = scene.layers.map((node) => ({
    ...node,
    opacity: 1,
    blur: 0,
    blurs: [],
    grade: undefined,
    blend: undefined,
    shadow: undefined,
    lights: undefined,
    lamp: undefined,
    children: node.children && plainScene(node.children),
  }));
  return { ...scene, layers };
}
