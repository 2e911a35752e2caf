/**
 * Whole paragraphs of the editor's page, translated as units: emphasised words and keys stand where each
 * language's sentence needs them. The Korean page holds its own between `<!--copy:key-->` and `<!--/copy-->`.
 */
import { fallbackLocale } from './locales.ts';

/**
 * Builds the sample project JSON that both languages show, so that only the visible words differ.
 * The words go into JSON and HTML unescaped: a double quote, a backslash or a tag in them would
 * break the example. It has to stand above the maps, which call it while the module loads.
 */
const agentExample = (words: string) =>
  `<code>{"layers":[{"text":{"content":"${words}"},"timing":{"start":0,"end":3}}]}</code>`;

/**
 * The values are HTML, so they must be inserted as markup, not as plain text. The keys are the
 * ones that mark the paragraphs on the Korean page.
 */
const en: ReadonlyMap<string, string> = new Map([
  [
    'about.agents',
    `<p class="hint">AI agents such as Claude Code or Codex can write a project as JSON and hand it over as a link. Guide: <a href="/agents.md" target="_blank" rel="noopener">/agents.md</a>. The link is the editor's address followed by <code>#json=</code> and the URL-encoded project JSON. Example: ${agentExample('Hello')}</p>`,
  ],
  [
    'effect.add',
    '<p class="hint">To add an effect, <b>pick a clip, then click an effect card</b>; it lands on an effect track at the playhead. Copy effects between clips with <kbd>⌘/Ctrl+C</kbd> and <kbd>⌘/Ctrl+V</kbd>. Entrances and exits stay at the clip’s start and end, and effects on one effect track never overlap.</p>',
  ],
  [
    'frame-zoom.hint',
    '<p class="hint"><b>Drag</b> the preview to move the picture inside the frame; zoom with the <b>wheel</b> or the corner handle. What lies outside the frame shows dimmed. It snaps to edges and center: <kbd>Alt</kbd> turns that off, <kbd>Shift</kbd> keeps one direction. The view changes as soon as the range starts; with the animation on it moves slowly from the start view to the end view. While this effect is selected, the preview edits nothing else.</p>',
  ],
  [
    'rotation.pivot',
    '<p class="hint">Drag the <b>pivot</b> in the preview to put it anywhere. It snaps to the center and the corners; hold <kbd>Alt</kbd> to move it freely.</p>',
  ],
]);

/**
 * Has the same keys as the English map, which the type does not enforce. The fallback works by
 * language, not by paragraph, so a key left out here is not filled in from English.
 */
const ja: ReadonlyMap<string, string> = new Map([
  [
    'about.agents',
    `<p class="hint">Claude CodeやCodexなどのAIエージェントは、プロジェクトをJSONで書いてリンクで渡せます。案内: <a href="/agents.md" target="_blank" rel="noopener">/agents.md</a>。リンクは、エディターのアドレスに<code>#json=</code>とURLエンコードしたプロジェクトJSONを続けたものです。例: ${agentExample('こんにちは')}</p>`,
  ],
  [
    'effect.add',
    '<p class="hint">エフェクトは、<b>クリップを選んでからエフェクトのカードを押す</b>と、再生位置のエフェクトトラックに入ります。ほかのクリップへは<kbd>⌘/Ctrl+C</kbd>と<kbd>⌘/Ctrl+V</kbd>で移せます。登場・退場はクリップの始まりと終わりに付き、同じエフェクトトラックでは重なりません。</p>',
  ],
  [
    'frame-zoom.hint',
    '<p class="hint">プレビューを<b>ドラッグ</b>すると枠の中の画面が動き、<b>ホイール</b>や角のハンドルで拡大します。枠の外の画面は薄く見えます。端と中央に吸着し、<kbd>Alt</kbd>で解除、<kbd>Shift</kbd>で一方向だけに動きます。範囲が始まると画面がすぐに変わり、アニメーションをオンにすると開始の画面から終了の画面へゆっくり移ります。このエフェクトを選んでいる間、プレビューはこのエフェクトだけを編集します。</p>',
  ],
  [
    'rotation.pivot',
    '<p class="hint">プレビューの<b>回転の中心</b>の点は、ドラッグしてどこへでも動かせます。中央と角に吸着し、<kbd>Alt</kbd>を押すと自由に動きます。</p>',
  ],
]);

/**
 * Korean has no entry because its paragraphs stand in the page itself.
 */
export const copyBlocks: Readonly<Record<string, ReadonlyMap<string, string>>> = { en, ja };

/** The paragraphs of a language, else the English ones. */
export function copyBlocksFor(language: string): ReadonlyMap<string, string> | null {
  // The own-property check keeps a name such as "constructor" from finding a member that every
  // object inherits. A language without a map, Korean included, gets the one of the fallback.
  const own = Object.hasOwn(copyBlocks, language) ? copyBlocks[language] : copyBlocks[fallbackLocale];
  // Null comes out only if the fallback language has no map either.
  return own ?? null;
}
