/**
 * The editors of effects, lights, texts, shapes and clips, each in a folder of its own. Their order is that in which the
 * page asks them (session/editors.ts).
 */
import { addEditor } from '../session/editors.ts';
import { installAlphaEditor } from './alpha/install.ts';
import { flushStyles } from './appearance/saved-styles.ts';
import { installBrushMaskEditor } from './brush-mask/install.ts';
import { installCameraEditor } from './camera/install.ts';
import { installCropEditor } from './crop/install.ts';
import { installEnvelopeEditor } from './envelope/install.ts';
import { installFocusEditor } from './focus/install.ts';
import { installEffectGuides } from './guides/install.ts';
import { installKeyframeStrip } from './keyframes/install.ts';
import { installLampEditor } from './lamp/install.ts';
import { installLightEditor } from './light/install.ts';
import { installMaskEditor } from './mask/install.ts';
import { installMerge } from './merge/install.ts';
import { installMixer } from './mixer/install.ts';
import { installMotionEditor } from './motion/install.ts';
import { installPinEditor } from './pins/install.ts';
import { installScenes } from './scenes/install.ts';
import { installShadowEditor } from './shadow/install.ts';
import { installShapeEditor } from './shape/install.ts';
import { installSpriteEditor } from './sprite/install.ts';
import { installTextEditor } from './text/install.ts';
import { installTransformEditor } from './transform/install.ts';

export function installEditors(): void {
  // Before the texts and shapes that a saved style changes.
  addEditor({ flush: flushStyles });
  installTextEditor();
  installAlphaEditor();
  installMotionEditor();
  installShapeEditor();
  installKeyframeStrip();
  installEffectGuides();
  installFocusEditor();
  installCameraEditor();
  installLightEditor();
  installLampEditor();
  installEnvelopeEditor();
  installMixer();
  installMerge();
  installCropEditor();
  installBrushMaskEditor();
  installSpriteEditor();
  installScenes();
  // Their lines lie below the corners of the clip.
  installShadowEditor();
  installMaskEditor();
  installTransformEditor();
  // A press on the mesh reaches it before all that lies below.
  installPinEditor();
}
