/** The media library of the open project. Only the person can delete from it. */
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { tmpdir, userInfo } from 'node:os';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { AgentFailure } from '#core/agent/failure.ts';
import { storedKind } from '#core/agent/stored-documents.ts';
import { extensionOf, isPackable } from '#core/files/package.ts';
import { assetMatchesQuery } from '#core/library/asset-browsing.ts';
import type { Asset, Diagnostic, ValidationResult } from '#core/records/project.ts';
import { ensureOwnFolder } from '../system/secrets.ts';
import { deletionStatus, listDeletions, removeAsset } from './asset-deletions.ts';
import type { AssetRequest } from './asset-request.ts';
import { chosenProject, type OpenProject } from './open-projects.ts';
import { optionValue, PROJECT_OPTIONS, readOptions, WrongArguments } from './options.ts';
import { callService, readJson, sendCommand, waitForEditor } from './service-client.ts';
import type { Command } from './surroundings.ts';

type Operation = (request: AssetRequest, ...words: string[]) => Promise<object>;

/**
 * The words of the command line become the arguments after the request. `replace` is typed as id
 * and then file, while `upload` takes the file first, so the two are swapped here.
 */
const OPERATIONS = new Map<string, Operation>([
  ['list', list],
  ['search', search],
  ['inspect', async ({ project }, id) => findAsset(project, id)],
  ['preview', preview],
  ['export', exportAsset],
  ['import', (request, file) => upload(request, 'import', file)],
  ['replace', (request, id, file) => upload(request, 'replace', file, id)],
  ['remove', removeAsset],
  ['deletion-requests', listDeletions],
  ['deletion-status', deletionStatus],
]);

/** What changes the library takes one file or asset at a time. How many words each operation has. */
const CHANGES = new Map([
  ['import', 1],
  ['replace', 2],
  ['remove', 1],
]);

/**
 * The first word picks the operation and the rest are read as options and words. Name and number
 * of words are checked before the project is chosen; each operation checks its own words after
 * that.
 */
export const assetsCommand: Command = async ([name = '', ...args], around) => {
  const options = readOptions(args, {
    switches: ['--wait', '--unused', '--brief'],
    values: [...PROJECT_OPTIONS, '--output', '--name', '--limit', '--kind'],
  });
  const operation = OPERATIONS.get(name);
  if (!operation) {
    throw new WrongArguments(
      'Choose assets list, search, inspect, preview, export, import, replace or remove',
    );
  }
  // The number of words allowed is also the index of the first one too many: `import a.png b.png`
  // has 1, so `words[1]`, `b.png`, is refused. For other operations the index is `Infinity`, which
  // finds nothing, so extra words pass.
  const unexpected = options.words[CHANGES.get(name) ?? Infinity];
  if (unexpected !== undefined) {
    throw new WrongArguments(
      `Unexpected argument: ${unexpected}. Nothing is done yet: run assets ${name} once for each`,
    );
  }
  return operation({ options, project: await chosenProject(options), around }, ...options.words);
};

type ListedAsset = Asset & { used: boolean };

const KINDS = ['image', 'video', 'audio', 'font'];

async function list({ options, project }: AssetRequest): Promise<object> {
  const kind = optionValue(options, '--kind');
  if (kind !== undefined && !KINDS.includes(kind)) {
    throw new WrongArguments('--kind must be image, video, audio or font');
  }
  const answer = await callService(project, 'assets');
  const library = await readJson<{ assets: ListedAsset[] }>(answer);
  // The filters add up: an asset has to pass the kind, `--unused` and `--name`. All of it happens
  // here, after the whole library has been fetched.
  const assets = library.assets.filter((asset) => {
    // A file that is named after its content has every short number in its name.
    const file = asset.src.replace(/[0-9a-f]{64}/, '');
    const called = { name: `${asset.name} ${file}`, folder: asset.folder };
    const isWanted = kind === undefined || assetKind(asset) === kind;
    return (
      isWanted &&
      !(asset.used && options.switches.has('--unused')) &&
      assetMatchesQuery(called, optionValue(options, '--name'))
    );
  });
  // The full count is given only when something was filtered out: 3 of 12 assets come with `total:
  // 12`. No `total` means that the list is complete.
  const total = library.assets.length;
  return {
    ...library,
    assets: options.switches.has('--brief') ? assets.map(briefAsset) : assets,
    ...(assets.length < total && { total }),
  };
}

/**
 * The order matters: a scene is one whatever its file is called, and a font is known by its ending
 * alone. A query or fragment is cut first, so `a.woff2?v=3` counts as a font. The rest is left to
 * `storedKind`.
 */
function assetKind(asset: Asset): string {
  if (asset.kind === 'scene' || asset.scene) return 'scene';
  if (/\.(ttf|otf|woff2?)$/i.test(asset.src.replace(/[?#].*$/s, ''))) return 'font';
  return storedKind(asset);
}

/**
 * Fields without a value are left out instead of being given as null, and so is a duration of 0.
 */
function briefAsset(asset: ListedAsset): object {
  const { id, name, src, used, folder, video, dimensions } = asset;
  return {
    ...{ id, name, kind: assetKind(asset), src, used },
    ...(folder && { folder }),
    ...(video?.duration && { duration: video.duration }),
    ...(dimensions && { width: dimensions.width, height: dimensions.height }),
  };
}

/**
 * The words are joined with spaces, so a query works with or without quotes. The editor is checked
 * before the command is sent, because the search runs in its window.
 */
async function search({ options, project }: AssetRequest, ...words: string[]): Promise<object> {
  if (!words.length) {
    const message = 'Give the words to search for: vimbrel assets search "sunset at the beach"';
    throw new AgentFailure(message, 'QUERY_REQUIRED');
  }
  if (!project.editorConnected) {
    const message = 'AI search runs in the editor window; open the project in VIMBREL first';
    throw new AgentFailure(message, 'EDITOR_NOT_CONNECTED');
  }
  const limit = optionValue(options, '--limit');
  // Refuses `0`, negative numbers, `Infinity` and text, as `Number('abc')` is NaN and NaN is not
  // above 0. A fraction such as `2.5` passes.
  if (limit !== undefined && !(Number(limit) > 0 && Number.isFinite(Number(limit)))) {
    throw new WrongArguments('--limit needs a positive number');
  }
  const kind = optionValue(options, '--kind');
  return sendCommand(project, 'search', {
    query: words.join(' '),
    ...(limit !== undefined && { limit: Number(limit) }),
    ...(kind !== undefined && { kind }),
  });
}

/**
 * The id is encoded because it becomes one part of a path; a slash in it would otherwise name
 * another route.
 */
async function findAsset(project: OpenProject, id: string | undefined): Promise<ListedAsset> {
  if (id === undefined) throw new WrongArguments('An asset id is required');
  return readJson(await callService(project, `assets/${encodeURIComponent(id)}`));
}

/**
 * The ending has to be the very last thing in `src`. `film.mp4#audio` therefore doesn't match, and
 * `preview` fetches its content instead of a still.
 */
const VIDEO_FILE = /\.(mp4|mov|webm|mkv|m4v)$/i;

/** Where an asset's file can be read, and what it is then called. */
function contentOf(asset: Asset): { route: string; extension: string } {
  const route = `assets/${encodeURIComponent(asset.id)}/content`;
  if (asset.scene) return { route, extension: '.vbrv' };
  // Without cutting the mark, `film.mp4#audio` would get the extension `.mp4#audio`.
  return { route, extension: extname(asset.src.replace(/#audio$/, '')) };
}

async function preview(request: AssetRequest, id?: string): Promise<object> {
  const { options, project } = request;
  const asset = await findAsset(project, id);
  const still = new URLSearchParams({ path: asset.src, time: '0', width: '960' });
  // A video is shown by one PNG still from its start, 960 wide; anything else is fetched as its
  // own content. The extension goes with the route, so the file's name fits what arrives.
  const { route, extension } = VIDEO_FILE.test(asset.src)
    ? { route: `local/frame?${still}`, extension: '.png' }
    : contentOf(asset);
  const output = optionValue(options, '--output');
  // With `--output` the file goes just where the caller said, under that very name: the extension
  // found above is not added.
  if (output !== undefined) return fetchFile(request, asset, route, output);
  // All users of the machine can look into the temporary folder.
  const folder = join(tmpdir(), `vbrv-previews-${userInfo().uid}`);
  // Has to come before `fetchFile`, whose recursive `mkdir` would otherwise create this folder
  // with ordinary permissions.
  await ensureOwnFolder(folder);
  // The time gives each preview a name of its own. `fetchFile` refuses to write over a file, so a
  // second preview of the same asset would fail without it.
  const file = join(folder, project.projectId, `${asset.id}-${Date.now()}${extension}`);
  return fetchFile(request, asset, route, file);
}

async function exportAsset(request: AssetRequest, id?: string): Promise<object> {
  const asset = await findAsset(request.project, id);
  const target = optionValue(request.options, '--output');
  if (target === undefined) throw new WrongArguments('assets export requires --output <file>');
  return fetchFile(request, asset, `${contentOf(asset).route}?original=1`, target);
}

async function fetchFile(
  { project, around }: AssetRequest,
  asset: Asset,
  route: string,
  target: string,
): Promise<object> {
  const path = resolve(target);
  // Asked for before any folder is made, so a refused request leaves nothing on the disk.
  const content: IncomingMessage = await callService(project, route);
  await mkdir(dirname(path), { recursive: true });
  // `wx` fails when the file exists, so nothing is overwritten. In that case the file was there
  // before and must stay; after any other error it may be half written and is removed. The error
  // goes on to the caller either way.
  await pipeline(content, createWriteStream(path, { flags: 'wx' })).catch(async (error) => {
    if (error.code !== 'EEXIST') await rm(path, { force: true });
    throw error;
  });
  around.note(path);
  return { assetId: asset.id, path, name: asset.name };
}

const SUBTITLES = /\.(srt|vtt|ass|ssa|sbv)$/i;

/** The service goes by the ending. In a name like "Act 1.5" the dot begins none. */
function withEnding(name: string, file: string): string {
  // `Act 1.5` for `clip.mp4` becomes `Act 1.5.mp4`, while `Act.mp4` stays as it is. A name that
  // already has the file's own ending is kept too, even when no project can hold that kind, so the
  // ending isn't doubled; `upload` refuses it later.
  const ending = extensionOf(name);
  return isPackable(ending) || ending === extensionOf(file) ? name : name + extname(file);
}

/** What is wrong with an uploaded file. The service knows it only by the name that it has given it. */
function brokenMedium(error: unknown): Diagnostic | undefined {
  const { errors = [] } = error instanceof AgentFailure ? (error.details as Partial<ValidationResult>) : {};
  // Any error without such an entry gives undefined, and `upload` then throws it on unchanged.
  return errors.find(({ code }) => code === 'MEDIA_INVALID');
}

async function upload(
  { options, project }: AssetRequest,
  change: 'import' | 'replace',
  typed: string | undefined,
  id?: string,
): Promise<object> {
  const file = resolve(typed ?? '');
  // The missing word is tested first, as the empty path above resolves to the working folder. A
  // folder gets this message too, but a path that doesn't exist fails with the error of `stat`
  // itself.
  if (typed === undefined || !(await stat(file)).isFile()) throw new WrongArguments('Choose an asset file');
  // Comes before the general check of the kind, so that subtitles get advice on how to add them
  // instead of the hint to convert the file.
  if (SUBTITLES.test(file)) {
    const text = { content: 'Words', role: 'subtitle' };
    const clip = { trackId: 'captions', text, timing: { start: 1, end: 3 } };
    throw new AgentFailure(
      'Subtitles are no assets: each is a text clip with the role "subtitle"',
      'NO_ASSET',
      {
        next: `make a patch with one for each line of the file, all on one track: ${JSON.stringify([{ op: 'add', clip }])}`,
      },
    );
  }
  const displayName = optionValue(options, '--name');
  const name = displayName ? withEnding(displayName, file) : basename(file);
  const convert = 'convert it first, a picture to PNG, a film to MP4 or a sound to WAV';
  // The service refuses it before it has read a large one to its end, and nobody would hear why.
  const isScene = change === 'import' && extensionOf(name) === 'vbrv';
  // A `.vbrv` file is let through for `import` only; for `replace` it has to pass `isPackable`
  // like any other.
  if (!isScene && !isPackable(extensionOf(name))) {
    throw new AgentFailure(`No project can hold this kind of file: ${name}`, 'NO_ASSET', { next: convert });
  }
  // `name` always carries an ending for the service to go by. For `replace`, `displayName` is sent
  // as it was typed, and only when `--name` was given.
  const query = new URLSearchParams({
    name,
    ...(change === 'replace' && { id: id!, ...(displayName !== undefined && { displayName }) }),
  });
  const answer = await callService(project, `assets/${change}?${query}`, {
    method: 'POST',
    // The person may go on editing: a long film arrives between two edits.
    headers: { 'If-Match': '*' },
    body: createReadStream(file),
  }).catch((error) => {
    // The message is built anew with the name known here, since the service's own name for the
    // file would mean nothing to the caller.
    const fault = brokenMedium(error);
    if (!fault) throw error;
    throw new AgentFailure(`${name}: ${fault.message}`, fault.code, { next: convert });
  });
  const result = await readJson<{ revision: string }>(answer);
  // With no editor connected there is nobody to wait for, and the result has no `ready` field.
  // Otherwise a `waitError` is given beside the result, because the upload itself is already done.
  if (!project.editorConnected) return result;
  const { ready, waitError } = await waitForEditor(project, result.revision);
  return { ...result, ready, ...(waitError !== undefined && { waitError }) };
}
