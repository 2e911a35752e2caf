/** All texts, joined from the areas that own them. */

import { agent } from './agent.ts';
import { appearance } from './appearance.ts';
import { audio } from './audio.ts';
import { clipLooks } from './clip-looks.ts';
import { cropping } from './cropping.ts';
import { curves } from './curves.ts';
import { desktop } from './desktop.ts';
import { document } from './document.ts';
import { draw } from './draw.ts';
import { editors } from './editors.ts';
import { effects } from './effects.ts';
import { exporting } from './exporting.ts';
import { files } from './files.ts';
import { focus } from './focus.ts';
import { formats } from './formats.ts';
import { gpu } from './gpu.ts';
import { graphics } from './graphics.ts';
import { guides } from './guides.ts';
import { importing } from './importing.ts';
import { inspector } from './inspector.ts';
import { keyframes } from './keyframes.ts';
import { kit } from './kit.ts';
import { language } from './language.ts';
import { library } from './library.ts';
import { lights } from './lights.ts';
import { link } from './link.ts';
import { looks } from './looks.ts';
import { media } from './media.ts';
import { menus } from './menus.ts';
import { merging } from './merging.ts';
import { mixer } from './mixer.ts';
import { names } from './names.ts';
import { outlines } from './outlines.ts';
import { panels } from './panels.ts';
import { pictureTools } from './picture-tools.ts';
import { scene } from './scene.ts';
import { sceneLane } from './scene-lane.ts';
import { search } from './search.ts';
import { service } from './service.ts';
import { session } from './session.ts';
import { settings } from './settings.ts';
import { shapeEditor } from './shape-editor.ts';
import { sound } from './sound.ts';
import { speech } from './speech.ts';
import { stage } from './stage.ts';
import { textEditor } from './text-editor.ts';
import type { Texts } from './texts.ts';
import { timeline } from './timeline.ts';
import { windows } from './windows.ts';

/**
 * Gathers the catalogs under the names of their imports, so clip-looks.ts appears as clipLooks.
 * The order matters if two areas ever share a Korean key: the one listed later wins in the joined
 * maps. A new catalog has to be both imported and listed here, or its texts never reach the maps.
 */
export const areas: Readonly<Record<string, Texts>> = {
  language,
  document,
  names,
  effects,
  looks,
  clipLooks,
  graphics,
  sound,
  pictureTools,
  scene,
  sceneLane,
  media,
  mixer,
  cropping,
  outlines,
  curves,
  merging,
  formats,
  agent,
  kit,
  session,
  draw,
  gpu,
  audio,
  exporting,
  importing,
  files,
  link,
  stage,
  timeline,
  library,
  inspector,
  textEditor,
  shapeEditor,
  keyframes,
  appearance,
  guides,
  focus,
  settings,
  menus,
  editors,
  lights,
  speech,
  panels,
  desktop,
  search,
  service,
  windows,
};

/**
 * Flattens the areas into one list of [Korean, [English, Japanese]] items, in the order listed
 * above. The area names are dropped here, so a key has to mean the same thing in every area. An
 * empty catalog adds nothing.
 */
const entries = Object.values(areas).flatMap((texts) => Object.entries(texts));

/**
 * Both maps are built once, when the module loads, from the same list, so they have the same keys.
 * For example, the item for '회전 중심' puts "Pivot" into en and "回転の中心" into ja. There is no map for
 * Korean, since the key is itself the Korean text. A key that no catalog holds gives undefined
 * from get.
 */
export const catalogs: {
  readonly en: ReadonlyMap<string, string>;
  readonly ja: ReadonlyMap<string, string>;
} = {
  en: new Map(entries.map(([key, [en]]) => [key, en])),
  ja: new Map(entries.map(([key, [, ja]]) => [key, ja])),
};
