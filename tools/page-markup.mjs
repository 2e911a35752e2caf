/**
 * Joins the editor's page from the markup that each panel's folder brings:
 * `<!--join stage/stage.html-->` stands for that file, `<!--join *.dialog.html-->` for every file of such a name. Markup that
 * stands on the page twice has `%panel%` in its ids, and `<!--join texture.html panel=text-->` says what stands for it.
 */
import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

const place = /([ \t]*)<!--join (\S+?)((?: \w+=[^\s=>]+?)*)-->/g;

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
  /** @param {string} name @param {Record<string, string>} own @returns {Promise<string>} */
  const read = async (name, own) => {
    const markup = fill((await readFile(join(folder, name), 'utf8')).trimEnd(), own);
    const parts = await Promise.all(
      [...markup.matchAll(place)].map(async ([, indent, other, given]) => {
        const inner = Object.fromEntries(
          given
            .split(' ')
            .slice(1)
            .map((pair) => pair.split('=')),
        );
        const texts = await Promise.all(named(other).map((file) => read(file, inner)));
        return texts.join('\n').replace(/^(?=.)/gm, indent);
      }),
    );
    return markup.replace(place, () => parts.shift() ?? '');
  };
  return `${fill(await read(file.slice(folder.length + 1), {}), values)}\n`;
}

/** @param {string} markup @param {Record<string, string>} values */
function fill(markup, values) {
  return markup.replace(/%(\w+)%/g, (text, name) => values[name] ?? text);
}
