/** Makes a new project: a single file with an empty canvas of a chosen size, or what a template holds. */
import { mkdir, mkdtemp, readdir, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileNameStart } from '#core/base/text-start.ts';
import type { NewProject, TemplateEntry } from '#core/desktop/bridge.ts';
import { PROJECT_FILE } from '#core/files/package.ts';
import { translate } from '#core/language/i18n.ts';
import type { LanguageCode } from '#core/language/locales.ts';
import { ASSETS } from '#core/templates/clips.ts';
import { isTemplate, type Template, templateProject, templates } from '#core/templates/templates.ts';
import { packFolder } from '../service/packages/packing.ts';
import { ifThere } from '../system/stored-file.ts';
import { copySamples, fitVideoRanges, localizeMedia, type SampleMedia } from './template-media.ts';

export const PRESETS = {
  '1080p': { width: 1920, height: 1080, fps: 30 },
  '720p': { width: 1280, height: 720, fps: 30 },
  vertical: { width: 1080, height: 1920, fps: 30 },
  square: { width: 1080, height: 1080, fps: 30 },
  '4k': { width: 3840, height: 2160, fps: 30 },
} as const;

const SECONDS = 5;
const LONGEST_NAME = 120;

/** A name as file systems take it. Nothing may be left of it. */
export function projectFolderName(name: unknown): string {
  const cleaned = String(name ?? '')
    .replace(/[\\/:*?"<>|\0-\x1f]+/g, '_')
    .replace(/^[\s.]+/, '')
    .trim();
  return fileNameStart([...cleaned].slice(0, LONGEST_NAME).join(''));
}

export interface NewProjectOptions extends NewProject {
  parent: string;
  /** The language of the project's content and of messages. */
  lang?: LanguageCode;
  /** The folder of the sample media, which only templates need. */
  assetsRoot?: string;
}

interface NewDocument {
  project: object;
  media: SampleMedia;
}

/** What the start window shows of each template. `origin` is where that window finds the editor's files. */
export function templateList(lang: LanguageCode = 'ko', origin = 'app://vimbrel'): TemplateEntry[] {
  return Object.entries<Template>(templates).map(([key, { project, vertical = false, tags }]) => ({
    key,
    name: project(lang).name,
    vertical,
    tags: [...tags],
    preview: `${origin}${ASSETS}previews/${key}.jpg`,
  }));
}

async function fromTemplate(
  key: string,
  name: string,
  { lang, assetsRoot = '' }: NewProjectOptions,
): Promise<NewDocument> {
  if (!isTemplate(key)) throw new Error(`Unknown template: ${key}`);
  const { project, media } = localizeMedia({ ...templateProject(key, lang), name });
  await fitVideoRanges(project.layers, media, assetsRoot);
  return { project, media };
}

function fromPreset(key: string, name: string): NewDocument {
  if (!Object.hasOwn(PRESETS, key)) throw new Error(`Unknown preset: ${key}`);
  const size = PRESETS[key as keyof typeof PRESETS];
  return { project: { name, ...size, duration: SECONDS, layers: [] }, media: new Map() };
}

/** Writes a project as a folder below `parent`, and gives that folder's path. */
export async function createProject(options: NewProjectOptions): Promise<string> {
  const { parent, preset = '1080p', template, lang = 'ko', assetsRoot = '' } = options;
  const folderName = projectFolderName(options.name);
  if (!folderName) throw new Error(translate('프로젝트 이름을 입력하세요', [], lang));
  const folder = join(parent, folderName);
  if ((await ifThere(readdir(folder)))?.length) {
    const message = translate('같은 이름의 폴더에 이미 파일이 있습니다', [], lang);
    throw Object.assign(new Error(message), { code: 'FOLDER_EXISTS' });
  }
  const name = options.name.trim();
  const { project, media } = template
    ? await fromTemplate(template, name, options)
    : fromPreset(preset, name);
  await mkdir(join(folder, 'media'), { recursive: true });
  await copySamples(media, assetsRoot, folder);
  await writeFile(join(folder, PROJECT_FILE), `${JSON.stringify(project, null, 1)}\n`, { flag: 'wx' });
  return folder;
}

/** Writes a project as a single file, and gives that file's path. */
export async function createVideoProject(options: NewProjectOptions): Promise<string> {
  const { parent, name, lang = 'ko' } = options;
  await mkdir(parent, { recursive: true });
  const fileName = projectFolderName(name);
  if (!fileName) throw new Error(translate('프로젝트 이름을 입력하세요', [], lang));
  const target = join(parent, `${fileName}.vbrv`);
  if (await ifThere(stat(target))) {
    throw new Error(translate('같은 이름의 프로젝트가 이미 있습니다', [], lang));
  }
  const draft = await mkdtemp(join(tmpdir(), 'vbrv-new-'));
  try {
    const folder = await createProject({ ...options, parent: draft });
    await packFolder(await realpath(folder), target, { contentAddressed: true });
    return target;
  } finally {
    await rm(draft, { recursive: true, force: true });
  }
}
