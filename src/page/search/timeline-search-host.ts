import type { Layer, Project, Size } from '#core/records/project.ts';
import type { TimelineResult } from '#core/search/matches.ts';
import type { Vector } from '#core/search/ranking.ts';
import type { View } from '../gpu/scene-painter.ts';
import type { EmbeddingPicture } from '../models/protocol.ts';
import type { IndexOptions, PictureItem } from './picture-index.ts';
import type { SaveVectors } from './record-writer.ts';
import type { RunStats } from './run-stats.ts';
import type { Report, Snapshot, SoundIndex } from './sound-index.ts';

/** What the search of one project's timeline needs of the editor. */
export interface TimelineSearchHost {
  /** The live document, with the revision as which it was last loaded or saved. */
  snapshot(): Promise<Snapshot>;
  /** The revision on the disk now; another text while the page has something else. */
  revision(): Promise<string>;
  identity(source: string): Promise<string>;
  assetKey(identity: string, time: number | null): string;
  assetVectors(keys: Iterable<string>): Promise<ReadonlyMap<string, Vector>>;
  indexAssets(items: readonly PictureItem[], options: IndexOptions): Promise<unknown>;
  /** Stores what is still in memory only. */
  flushAssets(): Promise<void>;
  stills(clip: Layer, times: readonly (number | null)[], stats: RunStats): Promise<(ImageBitmap | null)[]>;
  prepareModel(report: Report, signal: AbortSignal): Promise<unknown>;
  renderer(project: Project, request: RenderRequest): Promise<FramePainter>;
  savePreview(key: string, picture: EmbeddingPicture): Promise<unknown>;
  picture(canvas: HTMLCanvasElement | OffscreenCanvas, side: number): EmbeddingPicture;
  embed(picture: EmbeddingPicture, report: Report, signal: AbortSignal): Promise<Vector>;
  query(text: string): Promise<Vector>;
  load(): Promise<object | null>;
  save(index: object): Promise<unknown>;
  vectors(recipe: string): Promise<Uint8Array>;
  saveVectors: SaveVectors;
  /** Shows a hit in the editor. */
  locate(hit: TimelineResult): void | Promise<void>;
  sound: SoundIndex;
}

export interface RenderRequest {
  size: Size;
  view: View;
  signal: AbortSignal;
  stats?: RunStats;
}

export interface FramePainter {
  render(frame: number): Promise<HTMLCanvasElement | OffscreenCanvas>;
  dispose(): Promise<void>;
}
