/** The whole check of a document that an agent proposes: its structure, its media on disk, and a trial opening. */
import { realpath } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject, type TextPicture, textsToDraw } from '#core/agent/agent-project.ts';
import type { ImportedSource } from '#core/agent/clip-media.ts';
import { oversizedTexts } from '#core/agent/oversized-texts.ts';
import { refusedValue } from '#core/agent/schema/refused-values.ts';
import { normalizeProject } from '#core/document/project.ts';
import { type MediaFacts, validateProjectStructure } from '#core/document/project-validation.ts';
import { soundId } from '#core/edits/split-sound.ts';
import { describedMedium } from '#core/files/described-medium.ts';
import { mediaKindOf, mediaTypeOf } from '#core/files/media-index.ts';
import { isForeignSource, localSources, type StoredProject, sourcesOf } from '#core/files/package.ts';
import { inLanguage } from '#core/language/i18n.ts';
import { playedKind } from '#core/media/import-kinds.ts';
import { fileSource, forgetMedia, registerMedia } from '#core/media/media-store.ts';
import { errorDiagnostic } from '#core/records/diagnostics.ts';
import type { Diagnostic, Size, ValidationResult } from '#core/records/project.ts';
import { createLocalMedia, type LocalMedia } from '../media/local-media.ts';
import { mapMedia } from '../system/media-tasks.ts';
import { errorMessage, isReadError } from '../system/request-error.ts';
import { type MediaFileFacts, type MovieFacts, probeMedia } from './movie-probe.ts';
import { resolveProjectPath } from './project-paths.ts';

export interface ValidationOptions {
  /** Inspects media whose header tells too little; without one a short-lived service is made. */
  mediaService?: Pick<LocalMedia, 'probe' | 'close'>;
  /** The document whose place it takes. What only draws badly is refused where it is new. */
  previous?: StoredProject;
  /** A document that opens as it is, by default the previous one: media that are damaged there may stay. */
  present?: StoredProject;
}

export async function validateProjectFile(
  document: unknown,
  folder: string,
  options: ValidationOptions = {},
): Promise<ValidationResult> {
  const result = await inspectProject(document, folder, options);
  return { ...result, errors: result.errors.map(shortened) };
}

const SHOWN_VALUE = 200;

/** Agents pay for every word they read, and know what they wrote. A picture that a document carries inside is long. */
function shortened(error: Diagnostic): Diagnostic {
  const places = ['path', 'source', 'value'] as const;
  const cut = places.flatMap((place) => {
    const value = (error as Partial<MediaIssue>)[place];
    const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
    return text.length > SHOWN_VALUE ? [[place, `${text.slice(0, SHOWN_VALUE)}…`]] : [];
  });
  return { ...error, ...Object.fromEntries(cut) };
}

async function inspectProject(
  document: unknown,
  folder: string,
  { mediaService, previous, present = previous ?? {} }: ValidationOptions,
): Promise<ValidationResult> {
  const structure = validateProjectStructure(document);
  if (!structure.ok) return structure;
  const project = document as StoredProject;
  let sources: Set<string>;
  try {
    sources = new Set(sourcesOf(project));
  } catch (error) {
    // A record of a wrong kind where media are named.
    return { ...structure, ok: false, errors: [errorDiagnostic(error, { path: 'layers', field: 'layers' })] };
  }
  const root = await realpath(folder);
  const media = mediaService ?? createLocalMedia({ root, inside: resolveProjectPath });
  try {
    const facts = new Map<string, MediaFileFacts>();
    const known = localSources(present);
    const issues = (
      await mapMedia(sources, (source) => inspect(source, { project, root, media, facts, known }))
    ).filter((issue) => issue !== null);
    const result = validateProjectStructure(document, { media: structureFacts(facts) });
    const errors = [...result.errors, ...issues];
    if (!errors.length) errors.push(...trialErrors(project, { facts, accepted: present }));
    if (!errors.length && previous) errors.push(...oversizedTexts(previous, project));
    return { ...result, ok: errors.length === 0, errors };
  } finally {
    if (!mediaService) media.close();
  }
}

interface Inspection {
  project: StoredProject;
  root: string;
  media: Pick<LocalMedia, 'probe'>;
  facts: Map<string, MediaFileFacts>;
  /** The media that may be damaged. */
  known: ReadonlySet<string>;
}

async function inspect(
  source: string,
  { project, root, media, facts, known }: Inspection,
): Promise<Diagnostic | null> {
  const issue = (message: string) => mediaIssue(project, source, message);
  if (isForeignSource(source) || isAbsolute(source)) return issue('Use a folder-relative media file');
  let found: MediaFileFacts;
  try {
    found = await probeMedia(await resolveProjectPath(root, source));
  } catch (error) {
    if (!known.has(source) || !isReadError(error)) return issue(errorMessage(error));
    facts.set(source, { size: 0, type: mediaTypeOf(source), ...describedFacts(source, project) });
    return null;
  }
  facts.set(source, found);
  const kind = playedKind({ name: source, type: found.type });
  if (!kind || (kind === 'video' && found.video && found.duration)) return null;
  try {
    const { duration, video, audio } = await media.probe(source);
    facts.set(source, { ...found, duration, video: video && { ...video, depth: 0 }, audio });
    return null;
  } catch (error) {
    if (!known.has(source)) return issue(`Cannot inspect media: ${errorMessage(error)}`);
    facts.set(source, { ...found, ...describedFacts(source, project) });
    return null;
  }
}

/** What the editor takes a damaged film or sound for. */
function describedFacts(source: string, project: StoredProject): MovieFacts {
  const { dimensions = UNKNOWN_SIZE, duration } = describedMedium(source, [project]);
  const isSound = mediaKindOf(source) === 'audio';
  const video = isSound ? null : { ...dimensions, codec: '', fps: 0, depth: 0 };
  return { duration, video, audio: { codec: '' } };
}

/** A medium that can't be used, with everything that names it. */
interface MediaIssue extends Diagnostic {
  source: string;
  layerIds?: string[];
}

function mediaIssue(project: StoredProject, source: string, message: string): MediaIssue {
  const names = (item: { src?: string; originalSrc?: string }) =>
    [item.src, item.originalSrc].some((src) => fileSource(src) === source);
  const layerIds = (project.layers ?? []).flatMap((clip, index) =>
    sourcesOf({ layers: [clip] }).includes(source) ? [clip.id ?? `layer-${index + 1}`] : [],
  );
  const asset = project.assets?.find(names);
  return {
    code: 'MEDIA_INVALID',
    path: source,
    source,
    field: 'src',
    value: source,
    allowed: 'existing folder-relative media file that can be inspected',
    ...(layerIds[0] && { layerId: layerIds[0], layerIds }),
    ...(asset && { assetId: asset.id }),
    message,
  };
}

/** Sounds count as such under the name of their video too. */
function structureFacts(facts: ReadonlyMap<string, MediaFileFacts>): Map<string, MediaFacts> {
  const entries = [...facts].map(([source, { video, audio }]) => [source, { video, audio }] as const);
  return new Map(entries);
}

const UNKNOWN_SIZE: Size = { width: 1024, height: 576 };
const TEXT_SIZE: Size = { width: 100, height: 100 };

interface Trial {
  facts: ReadonlyMap<string, MediaFileFacts>;
  /** A document that opens. */
  accepted: StoredProject;
}

function trialErrors(project: StoredProject, { facts, accepted }: Trial): Diagnostic[] {
  const error = openingError(project, facts);
  if (!error) return [];
  // The editor opens without a wrong value, too. One that stands in both documents is still to blame.
  const isOld = openingError(accepted, facts)?.message === error.message;
  return [explained(error, project, isOld ? {} : accepted)];
}

/** Opens a document with tokens in place of its media, as the editor would with the real ones. */
function openingError(project: StoredProject, facts: Trial['facts']): Error | null {
  const token = (type: string) => registerMedia(new Blob([], { type }));
  try {
    // Those alone that the editor would load.
    const media = new Map<string, ImportedSource>();
    for (const { src } of mediaRequests(project)) {
      const found = facts.get(src);
      if (found) media.set(src, placeholder(src, found, token));
    }
    const texts = new Map<string, TextPicture>();
    for (const { clip } of textsToDraw(project)) {
      texts.set(clip.id, { src: token('image/png'), dimensions: clip.dimensions ?? TEXT_SIZE });
    }
    inLanguage('en', () => normalizeProject(expandAgentProject(project, { media, texts })));
    return null;
  } catch (error) {
    return error as Error;
  } finally {
    // This process has no other media than these tokens and the sounds made of them.
    forgetMedia([]);
  }
}

/** Most errors know neither the place nor what is allowed there; the schema does. */
function explained(error: unknown, project: StoredProject, accepted: StoredProject): Diagnostic {
  const own = errorDiagnostic(error);
  const found = own.code === 'VALIDATION_ERROR' && refusedValue(project, { suspect: own.layerId, accepted });
  if (found) return { ...found, message: own.message };
  // The editor has more clips than the document, so that its paths lead elsewhere: it splits off the sounds of films.
  const ids = (project.layers ?? []).map((clip, position) => clip.id ?? `layer-${position + 1}`);
  const layerId = ids.find((id) => id === own.layerId) ?? ids.find((id) => soundId(id) === own.layerId);
  if (layerId === undefined) return own;
  return { ...own, layerId, path: own.path.replace(/^layers\.\d+/, `layers.${ids.indexOf(layerId)}`) };
}

function placeholder(
  name: string,
  { type, duration = 0, video, audio }: MediaFileFacts,
  token: (type: string) => string,
): ImportedSource {
  const kind = playedKind({ name, type });
  const { width, height } = video ?? UNKNOWN_SIZE;
  return {
    src: token(kind ? `${kind}/mp4` : type),
    dimensions: { width, height },
    ...(kind && {
      video: {
        ...{ duration, fps: video?.fps || 30, start: 0, end: duration, speed: 1, loop: false },
        ...{ muted: kind === 'video', volume: 1, hasAudio: Boolean(audio) },
      },
    }),
  };
}
