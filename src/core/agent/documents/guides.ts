/** The guides for agents. Their texts are Markdown files; what the editor's tables know is filled in here. */
import { ORIGIN } from '../../base/origin.ts';
import { curves, transitionDirections } from '../../effects/effects.ts';
import { zoomAnchors } from '../../effects/motion/motion.ts';
import { BLEND_MODES } from '../../graphics/blend-mode.ts';
import { SHAPE_TYPES } from '../../graphics/shape/shapes.ts';
import { textFonts } from '../../graphics/text/text-fonts.ts';
import { GENTLER_PRESETS, presetRows } from '../schema/effect-presets.ts';
import applyScript from './apply-example.mjs?raw';
import desktopApp from './desktop-app.md?raw';
import { DOWNLOAD, EDIT, examples, link } from './examples.ts';
import introduction from './introduction.md?raw';
import linkOnly from './link-only.md?raw';
import llms from './llms.md?raw';
import projectFormat from './project-format.md?raw';
import prompt from './prompt.md?raw';
import scenes from './scenes.md?raw';
import skill from './skill.md?raw';
import standingRules from './standing-rules.md?raw';

const code = (names: readonly string[]) => names.map((name) => `\`${name}\``).join(', ');
const exampleFiles = Object.keys(examples).map((key) => `${ORIGIN}/examples/${key}.json`);

/** What `vimbrel state` answers for a project without a window. */
const stateWithoutEditor = {
  ready: false,
  editor: { connected: false, connections: 0, open: 'vimbrel open "/home/me/film.vbrv"' },
  editorRevision: null,
  pendingChanges: true,
  timeline: null,
  recovery: {
    code: 'EDITOR_DISCONNECTED',
    open: 'vimbrel open "/home/me/film.vbrv"',
    keepAppOpen: true,
    steps: ['Open the project in the VIMBREL app (run the open command), then retry state.'],
  },
};

/** By the name under which the texts ask for them, as `{{name}}`. */
const facts = new Map<string, string>([
  ['ORIGIN', ORIGIN],
  ['EDIT', EDIT],
  ['DOWNLOAD', DOWNLOAD],
  ['standingRules', standingRules.trim()],
  [
    'effects',
    presetRows.map(([preset, ...cells]) => `| ${[`\`${preset}\``, ...cells].join(' | ')} |`).join('\n'),
  ],
  ['transitions', code(['fade', 'pop', ...Object.keys(transitionDirections)])],
  ['gentler', GENTLER_PRESETS],
  ['curves', code(Object.keys(curves))],
  ['anchors', code(Object.keys(zoomAnchors))],
  ['fonts', code(textFonts)],
  ['shapes', code(SHAPE_TYPES)],
  ['blendModes', code(['normal', ...BLEND_MODES])],
  ['formatExample', JSON.stringify(examples['shake-and-vanish-ending'], null, 2)],
  ['linkExample', JSON.stringify(examples['fade-float-zoom-out'])],
  ['exampleLink', link(examples['fade-float-zoom-out'])],
  ['applyScript', applyScript.trim()],
  ['stateWithoutEditor', JSON.stringify(stateWithoutEditor, null, 2)],
  [
    'exampleLinks',
    Object.keys(examples)
      .map((key, index) => `[Example: ${key}](${exampleFiles[index]})`)
      .join('\n- '),
  ],
]);

function filled(template: string): string {
  return template.trim().replace(/\{\{(\w+)\}\}/g, (_, name: string) => {
    const fact = facts.get(name);
    if (fact === undefined) throw new Error(`Unknown fact in a guide: ${name}`);
    return fact;
  });
}

const joined = (...pieces: string[]) => `${pieces.join('\n\n')}\n`;

const formatSection = () => filled(projectFormat);

/** Without an address of its own the site is wherever it is served. */
const addressNote = ORIGIN
  ? []
  : ['Addresses that begin with "/" lie on the website on which the person opens the editor.'];

const guideBody = () =>
  [
    filled(introduction),
    ...addressNote,
    ...[desktopApp, scenes, linkOnly].map(filled),
    formatSection(),
    `Link (hand-written form) for the example above: ${link(examples['shake-and-vanish-ending'])}`,
    `More examples: ${exampleFiles.join(', ')}`,
  ].join('\n\n');

/** For agents that fetch it. */
export const agentGuide = () => joined('# VIMBREL Video Editor — guide for AI agents', guideBody());

/** For coding agents that keep skills in a folder. */
export const skillMd = () => joined(filled(skill), guideBody());

/** For chat assistants: the person pastes it, and their own request behind it. */
export const agentPrompt = () => joined(filled(prompt), formatSection(), 'My request:');

/** Where language models find the others. */
export const llmsTxt = () => joined(filled(llms));

/** For coding agents that are started in a project folder. */
export const projectAgentsMd = () =>
  joined(
    '# VIMBREL project — guide for AI agents',
    'This folder is a video project of VIMBREL Video Editor. `project.vimbrel` is its document (JSON), and its media are files in the folder. You work on it through the `vimbrel` command (section A below).',
    filled(standingRules),
    guideBody(),
  );
