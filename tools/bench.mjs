/** Runs the measurements of `bench/NAME.ts`: bundled first, as what ships is. */
import { readdir } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'vite';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const output = join(root, 'node_modules/.cache/bench');
const all = (await readdir(join(root, 'bench')))
  .filter((file) => file.endsWith('.ts') && file !== 'measure.ts')
  .map((file) => file.slice(0, -3));
const wanted = process.argv.slice(2);
const unknown = wanted.filter((name) => !all.includes(name));
if (unknown.length) {
  console.error(`No such benchmark: ${unknown.join(', ')}. There are: ${all.join(', ')}`);
  process.exit(1);
}

for (const name of wanted.length ? wanted : all) {
  console.log(`\n${name}`);
  await build({
    configFile: false,
    root,
    logLevel: 'warn',
    publicDir: false,
    ssr: { noExternal: true, target: 'node' },
    build: {
      outDir: output,
      emptyOutDir: false,
      ssr: true,
      target: 'node20',
      minify: false,
      rolldownOptions: {
        input: { [name]: join(root, 'bench', `${name}.ts`) },
        output: { entryFileNames: '[name].js', codeSplitting: false },
      },
    },
  });
  await import(pathToFileURL(join(output, `${name}.js`)).href);
}
