/** What of a stored document opens, where an agent or another program has written something wrong into it. */

import { type Salvaged, salvageProject } from '../document/salvage.ts';
import { editorForm } from '../edits/editor-form.ts';
import { mediaTypeOf } from '../files/media-index.ts';
import type { StoredProject } from '../files/package.ts';
import { forgetMedia, registerMedia } from '../media/media-store.ts';
import { type AgentProject, mediaRequests } from './agent-form.ts';
import { expandAgentProject, textsToDraw } from './agent-project.ts';
import { type ImportedSource, playingFile } from './clip-media.ts';

const SIZE = { width: 100, height: 100 };
/** Whatever clips play lies within a day. */
const SECONDS = 24 * 3600;

type SalvagedForm = Pick<Salvaged, 'damaged'> & { document: StoredProject };
/** What was loaded of a file, by the source that the document names. */
type Loaded = (source: string) => ImportedSource | undefined;

interface OpenedForm<Opened> extends SalvagedForm {
  opened: Opened;
  /** What is wrong in the document as it was written. */
  faults: string[];
}

/** What somebody has written wrong keeps nobody from all the rest. `open` rejects while anything is wrong. */
export async function openSoundForm<Opened>(
  written: StoredProject,
  open: (document: StoredProject) => Promise<Opened>,
  loaded?: Loaded,
): Promise<OpenedForm<Opened>> {
  const faults: string[] = [];
  const damaged: string[] = [];
  for (let document = written; ; ) {
    try {
      return { document, opened: await open(document), damaged, faults };
    } catch (error) {
      // Some is wrong only for what the files turn out to be, once they are loaded.
      const salvaged = salvageForm(document, loaded);
      if (!salvaged) throw error;
      document = salvaged.document;
      damaged.push(...salvaged.damaged);
      faults.push((error as Error).message);
    }
  }
}

/** Null when the document is sound, or nothing of it. Empty files stand for the media that aren't `loaded` yet. */
export function salvageForm(written: StoredProject, loaded: Loaded = () => undefined): SalvagedForm | null {
  const standIns = new Map<string, ImportedSource>();
  const standIn = (path: string): ImportedSource => {
    const known = standIns.get(path);
    if (known) return known;
    const type = mediaTypeOf(path);
    const src = registerMedia(new Blob([], { type }));
    const isPlayed = /^(video|audio)\//.test(type);
    const facts = { duration: SECONDS, fps: 30, hasAudio: true, dimensions: SIZE };
    const medium = isPlayed ? playingFile(src, facts) : { src, dimensions: SIZE };
    standIns.set(path, medium);
    return medium;
  };
  const { src: drawn } = standIn('text.png');
  try {
    const { document, damaged } = salvageProject(written, (form) => {
      const media = new Map(mediaRequests(form).map(({ src }) => [src, loaded(src) ?? standIn(src)]));
      const texts = new Map(
        textsToDraw(form as AgentProject).map(({ clip: { id, dimensions = SIZE } }) => [
          id,
          { src: drawn, dimensions },
        ]),
      );
      return editorForm(expandAgentProject(form, { media, texts }));
    });
    return document === written ? null : { document: document as StoredProject, damaged };
  } catch {
    return null;
  } finally {
    forgetMedia(
      [],
      Array.from(standIns.values(), ({ src }) => src),
    );
  }
}
