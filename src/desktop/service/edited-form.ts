/**
 * Projects that nobody has edited yet, as templates and agents write them: clips have no sizes, and films no lengths. The editor
 * fills that in when it opens a project, but takes the scenes in a library as they are.
 */
import { mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject, textsToDraw } from '#core/agent/agent-project.ts';
import { type ImportedSource, playingFile } from '#core/agent/clip-media.ts';
import { registerStoredMedia } from '#core/agent/stored-documents.ts';
import { GROUP_SOURCE } from '#core/document/group-model.ts';
import { normalizeProject } from '#core/document/project.ts';
import { mediaKindOf } from '#core/files/media-index.ts';
import { isForeignSource, type StoredProject } from '#core/files/package.ts';
import { displaySize } from '#core/media/display-size.ts';
import { forgetMedia } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import type { LocalMedia } from '../media/local-media.ts';
import { mapMedia } from '../system/media-tasks.ts';
import { errorMessage, RequestError } from '../system/request-error.ts';

const SOUND_SIZE = [16, 16] as const;
const TEXT_SIZE = { width: 100, height: 100 };

/** `probe` finds the media by the names that the document has for them. A complete document comes back itself. */
export async function editedForm(
  document: StoredProject,
  probe: LocalMedia['probe'],
): Promise<StoredProject> {
  if (document.durationInFrames !== undefined) return document;
  const files = mediaRequests(document).filter(({ font }) => !font);
  const media = await mapMedia(files, async ({ src }) => [src, await importedFile(src, probe)] as const);
  const texts = textsToDraw(document).map(
    ({ clip }) => [clip.id, { src: GROUP_SOURCE, dimensions: TEXT_SIZE }] as const,
  );
  registerStoredMedia(document);
  try {
    const expanded = expandAgentProject(document, { media: new Map(media), texts: new Map(texts) });
    const { layers, ...project } = normalizeProject(expanded);
    return { ...project, layers: layers.map((clip) => withoutPicture(clip, document)) } as StoredProject;
  } finally {
    // This process has no other media.
    forgetMedia([]);
  }
}

/** What the editor finds out about a file as it opens a project. */
export async function importedFile(src: string, probe: LocalMedia['probe']): Promise<ImportedSource> {
  const { duration, video, audio, alpha } = await probe(src).catch((error) => {
    throw new RequestError(422, `Cannot inspect media: ${errorMessage(error)}`);
  });
  const [width, height] = video ? displaySize(video) : SOUND_SIZE;
  const dimensions = { width, height };
  if (mediaKindOf(src) === 'image') return { src, dimensions };
  const facts = { duration, fps: video?.fps || 30, hasAudio: audio !== null, dimensions };
  return playingFile(src, { ...facts, ...(alpha && { alpha }) });
}

/** What has no file is drawn by whoever opens it. A text gets its place by its size then. */
function withoutPicture(clip: Layer, { layers = [] }: StoredProject): Partial<Layer> {
  const { src, ...undrawn } = clip;
  if (!isForeignSource(src)) return clip;
  if (!clip.text) return undrawn;
  const { dimensions: _dimensions, placement: _placement, ...rest } = undrawn;
  const written = layers.find(({ id }, index) => (id ?? `layer-${index + 1}`) === clip.id);
  const { dimensions, placement } = written ?? {};
  return { ...rest, ...(dimensions && { dimensions }), ...(placement && { placement }) };
}
