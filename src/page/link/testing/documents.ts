/** For tests: documents as they lie on the disk and as the editor opens them, without a service. */
import { mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject, textsToDraw } from '#core/agent/agent-project.ts';
import { type ImportedSource, playingFile, writeOutPlayback } from '#core/agent/clip-media.ts';
import { withEffectIds } from '#core/agent/patch-records.ts';
import { registerStoredMedia } from '#core/agent/stored-documents.ts';
import { clone } from '#core/base/clone.ts';
import { MP4, PNG, WAV } from '#core/document/testing.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import { mapSources, type StoredProject } from '#core/files/package.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { withoutDrawn, withoutSelection } from '../exchanged-document.ts';
import { completeProject } from '../load-project.ts';

const dimensions = { width: 1024, height: 576 };
const film = { duration: 60, fps: 30, hasAudio: false };
const talk = registerMedia(new Blob(['mp4'], { type: 'video/mp4' }));
/** The files of the project's folder, and the drawn pictures. */
const media = new Map<string, ImportedSource>([
  ['a.png', { src: PNG, dimensions }],
  ['a.mp4', { src: MP4, dimensions, video: film }],
  ['b.png', { src: 'data:image/png;base64,BBBB', dimensions: { width: 800, height: 800 } }],
  ['b.mp4', { src: 'data:video/mp4;base64,BBBB', dimensions, video: film }],
  ['a.wav', { src: WAV, dimensions: { width: 16, height: 16 }, video: { ...film, hasAudio: true } }],
  ['talk.mp4', { src: talk, dimensions, video: { ...film, hasAudio: true } }],
]);
/** What the agent's tool finds out about those that play. */
export const measuredFiles = new Map(
  [...media].flatMap(([path, { dimensions, video }]) =>
    video ? [[path, playingFile(path, { ...video, dimensions } as never)] as const] : [],
  ),
);
const drawnText = { src: PNG, dimensions: { width: 100, height: 50 } };
const paths = new Map([...media].map(([path, { src }]) => [src, path]));

/** The document as it lies on the disk. */
export function written(project: Project): StoredProject {
  const pathOf = (source: string) => {
    const path = paths.get(source) ?? `drawn-${paths.size}.png`;
    paths.set(source, path);
    if (!media.has(path)) media.set(path, { src: source });
    return path;
  };
  return JSON.parse(
    JSON.stringify(mapSources(withOpenEnds(withoutSelection(withoutDrawn(project))), pathOf)),
  );
}

/** As the agent's tool edits it. */
export function measured(document: StoredProject): StoredProject {
  const copy = withEffectIds(clone(document));
  registerStoredMedia(copy);
  writeOutPlayback({ ...copy, layers: copy.layers! }, measuredFiles);
  return copy;
}

/** With what the editor would have loaded for it. */
export function expanded(document: StoredProject) {
  const own = new Map(mediaRequests(document).map(({ src }) => [src, media.get(src) ?? { src }]));
  const texts = new Map(textsToDraw(document).map(({ clip }) => [clip.id, drawnText]));
  return expandAgentProject(clone(document), { media: own, texts });
}

export const opened = (document: StoredProject): Project => completeProject(expanded(document));
