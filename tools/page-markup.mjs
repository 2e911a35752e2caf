/**
 * Joins the editor's page from the markup that each panel's folder brings:
 * `<!--join stage/stage.html-->` stands for that file, `<!--join *.dialog.html-->` for every file of such a name.
 */
import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

const place = /([ \t]*)<!--join (\S+?)-->/g;

/**
 * @param {string} file the page that names the others, beside their folders
 * @param {Record<string, string>} values what stands for `%name%` in the markup
 * @returns {Promise<string>}
 */
export async function joinPage(file, values) {
  const folder = dirname(file);
  const names = (await readdir(folder, { recursive: true })).map((name) => name.replaceAll('\\', '/')).sort();
  /** @param {string} name */
  const named = (name) =>
    name.startsWith('*') ? names.filter((other) => other.endsWith(name.slice(1))) : [name];
  /** @param {string} name @returns {Promise<string>} */
  const read = async (name) => {
    const markup = (await readFile(join(folder, name), 'utf8')).trimEnd();
    const parts = await Promise.all(
      [...markup.matchAll(place)].map(async ([, indent, other]) => {
        const texts = await Promise.all(named(other).map(read));
        return texts.join('\n').replace(/^(?=.)/gm, indent);
      }),
    );
    return markup.replace(place, () => parts.shift() ?? '');
  };
  const page = await read(file.slice(folder.length + 1));
  return `${page.replace(/%(\w+)%/g, (text, name) => values[name] ?? text)}\n`;
}
