/** The licences of a component's files, which lie beside them. */
import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { AI_RUNTIME, type AiComponent } from './components.ts';

const APACHE = 'Apache License 2.0 (Apache-2.0.txt)';

/** A list item, whose first line is the name. */
const credit = (...lines: string[]) => `- ${lines.join('\n  ')}`;

/**
 * The key chooses the wording: `search` has a credit of its own, and any other component is
 * credited as a Whisper model.
 */
function modelCredit({ key, model }: AiComponent): string {
  const build = `ONNX build: https://huggingface.co/${model.id}, revision ${model.revision}`;
  const page = `Model: https://huggingface.co/${model.base}`;
  const affiliation = (owner: string) =>
    `The names are trademarks of ${owner}. VIMBREL is not affiliated with or endorsed by ${owner}.`;
  if (key === 'search') {
    return credit('EmbeddingGemma 2 by Google DeepMind', page, build, APACHE, affiliation('Google'));
  }
  // The greedy pattern cuts everything up to the last "whisper-", so an id that ends in
  // "whisper-small" leaves "small". An id without that part stays whole.
  const size = model.id.replace(/^.*whisper-/, '');
  // Under MIT one licence text is enough. Otherwise the credit names Apache as well as the MIT
  // text, so the component's list of licences has to bring both files.
  const license =
    model.license === 'MIT'
      ? 'MIT (whisper-MIT.txt)'
      : `${APACHE}, as the model card says. OpenAI releases the Whisper code and weights under MIT (whisper-MIT.txt).`;
  return credit(
    `Whisper ${size} by OpenAI`,
    page,
    'Code: https://github.com/openai/whisper',
    `${build}. The build states no licence of its own.`,
    license,
    affiliation('OpenAI'),
  );
}

/**
 * Builds Markdown in which `credit` indents the later lines of an item by two spaces, which keeps
 * them inside the item.
 */
export function notice(component: AiComponent): string {
  return `# VIMBREL ${component.title} (${component.name})

These files are the publishers' own. The desktop application's component table pins each by its SHA-256.

${modelCredit(component)}
${credit(
  `Transformers.js ${AI_RUNTIME.transformers}, which runs the model`,
  'https://github.com/huggingface/transformers.js',
  APACHE,
)}
${credit(
  `ONNX Runtime Web ${AI_RUNTIME.onnxruntimeWeb}`,
  'https://onnxruntime.ai',
  'MIT (onnxruntime-web-MIT.txt)',
)}
`;
}

/** `texts` is the folder of licence texts that the application ships. */
export async function writeLicenses(component: AiComponent, folder: string, texts: string): Promise<void> {
  // Comes first because copying and writing need the folder; with `recursive`, one that exists
  // already is no error.
  await mkdir(folder, { recursive: true });
  // The texts are copied side by side. If one is missing, the whole call fails before NOTICE.md is
  // written.
  await Promise.all(component.licenses.map((name) => copyFile(join(texts, name), join(folder, name))));
  await writeFile(join(folder, 'NOTICE.md'), notice(component));
}
