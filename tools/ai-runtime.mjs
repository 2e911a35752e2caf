/**
 * The code that runs the AI models of the desktop application, with its licences. It is shipped as its publishers built
 * it, and never bundled: workers load it by its address.
 */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const packages = resolve(dirname(fileURLToPath(import.meta.url)), '../node_modules');
/** The library, and its runtime for the CPU and for GPUs. */
export const aiRuntimeFiles = [
  '@huggingface/transformers/dist/transformers.min.js',
  'onnxruntime-web/dist/ort-wasm-simd-threaded.mjs',
  'onnxruntime-web/dist/ort-wasm-simd-threaded.wasm',
  'onnxruntime-web/dist/ort-wasm-simd-threaded.asyncify.mjs',
  'onnxruntime-web/dist/ort-wasm-simd-threaded.asyncify.wasm',
].map((path) => join(packages, path));

/** @param {string} holder */
const mitLicence = (holder) => `MIT License

Copyright (c) ${holder}

Permission is hereby granted, free of charge, to any person obtaining a copy
of this software and associated documentation files (the "Software"), to deal
in the Software without restriction, including without limitation the rights
to use, copy, modify, merge, publish, distribute, sublicense, and/or sell
copies of the Software, and to permit persons to whom the Software is
furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all
copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR
IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY,
FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE
AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER
LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM,
OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE
SOFTWARE.
`;

/** The licence texts, which also go beside each installed model. @param {string} folder */
export async function writeAiLicences(folder) {
  await mkdir(folder, { recursive: true });
  await cp(join(packages, '@huggingface/transformers/LICENSE'), join(folder, 'Apache-2.0.txt'));
  await writeFile(join(folder, 'onnxruntime-web-MIT.txt'), mitLicence('Microsoft Corporation'));
  await writeFile(join(folder, 'whisper-MIT.txt'), mitLicence('2022 OpenAI'));
}

/** @param {string} folder */
export async function writeAiRuntime(folder) {
  await mkdir(folder, { recursive: true });
  await Promise.all(aiRuntimeFiles.map((path) => cp(path, join(folder, basename(path)))));
  const versions = ['@huggingface/transformers', 'onnxruntime-web'].map(async (name) => {
    const { version, license } = JSON.parse(await readFile(join(packages, name, 'package.json'), 'utf8'));
    return `${name} ${version} (${license})\n`;
  });
  await writeFile(
    join(folder, 'NOTICE.txt'),
    `${(await Promise.all(versions)).join('')}The licence texts are in ai-licenses.\n`,
  );
}
