/**
 * The editors of effects, lights, texts, shapes and clips, each in a folder of its own. Their order is that in which the
 * page asks them (session/editors.ts).
 */
import { installEnvelopeEditor } from './envelope/install.ts';
import { installMerge } from './merge/install.ts';
import { installMixer } from './mixer/install.ts';
import { installMotionEditor } from './motion/install.ts';
import { installScenes } from './scenes/install.ts';
import { installTextEditor } from './text/install.ts';

export function installEditors(): void {
  installTextEditor();
  installMotionEditor();
  installEnvelopeEditor();
  installMixer();
  installMerge();
  installScenes();
}
