/** Checking a project file or package without the application. */
import { existsSync, statSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { unknownDocumentFields } from '#core/agent/unknown-fields.ts';
import { isRecord } from '#core/base/checks.ts';
import { isVimbrelFile, PROJECT_FILE, type StoredProject } from '#core/files/package.ts';
import type { Diagnostic, ValidationResult } from '#core/records/project.ts';
import { unpackPackage } from '../service/packages/unpacking.ts';
import { isDocument, projectFileIn, resolveTarget } from '../service/targets.ts';
import { type ValidationOptions, validateProjectFile } from '../service/validate-project.ts';
import { decodeText } from '../system/decode-text.ts';
import { readOptions } from './options.ts';
import type { Command } from './surroundings.ts';

/**
 * Only the first word counts, and without one the current folder is checked.
 */
export const validateCommand: Command = async (args) => {
  const [typed] = readOptions(args, {}).words;
  return validateFile(resolve(typed ?? '.'), { previous: {} });
};

const SHORT_FORMS =
  'the short forms "rect" and "text":"Words" are for patches: leave those clips out of the document, open it, and add them with vimbrel patch';

interface Checked extends Omit<ValidationResult, 'warnings'> {
  warnings: (Diagnostic | string)[];
  next?: string;
}

/** The options are for a document: the editor has saved a package, with texts that it draws in part. */
export async function validateFile(target: string, options?: ValidationOptions): Promise<Checked> {
  // A path that doesn't exist gives undefined here instead of throwing, and goes on as a file.
  const isFolder = statSync(target, { throwIfNoEntry: false })?.isDirectory();
  // A folder without a project gets the usual file name, so that the next line finds it missing.
  const file = isFolder ? ((await projectFileIn(target)) ?? join(target, PROJECT_FILE)) : target;
  // The result is dropped: the call matters for the error it may throw about a missing target.
  if (!existsSync(file)) await resolveTarget(file);
  // Under the older endings the application opens documents, too.
  const isPackage = /\.vbrv$/i.test(file) || (isVimbrelFile({ name: file }) && !(await isDocument(file)));
  if (!isPackage) return check(file, options);
  // A package is unpacked into a new temporary folder, so nothing is written beside it.
  const folder = await mkdtemp(join(tmpdir(), 'vbrv-validate-'));
  try {
    await unpackPackage(file, folder);
    // The `await` is needed: without it `finally` would remove the folder while the check still
    // reads from it.
    return await check(join(folder, PROJECT_FILE));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function readDocument(file: string): Promise<StoredProject> {
  try {
    return JSON.parse(decodeText(await readFile(file)));
  } catch (error) {
    // Only a parse error is reworded to name the file. A failed read keeps its own error.
    throw error instanceof SyntaxError ? new Error(`${file} is not valid JSON: ${error.message}`) : error;
  }
}

async function check(file: string, options?: ValidationOptions): Promise<Checked> {
  const document = await readDocument(file);
  const result = await validateProjectFile(document, dirname(file), options);
  // Unknown fields are looked for only in a document that passed, and they take the place of the
  // validator's warnings.
  if (result.ok) return { ...result, warnings: unknownDocumentFields(document) };
  // Matches `{ rect: … }` and `{ text: 'Words' }`, but not a `text` that is an object.
  const isShort = (clip: unknown) => isRecord(clip) && ('rect' in clip || typeof clip.text === 'string');
  // A failed document may have `layers: {}`, which has no `some`, hence the check for a list.
  const hasShort = Array.isArray(document.layers) && document.layers.some(isShort);
  return { ...result, ...(hasShort && { next: SHORT_FORMS }) };
}
