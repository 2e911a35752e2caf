import { installMixer } from './mixer/install.ts';

/**
 * The editors of effects, lights, texts, shapes and clips, each in a folder of its own. Their order is that in which the
 * page asks them (session/editors.ts).
 */
export function installEditors(): void {
  installMixer();
}
