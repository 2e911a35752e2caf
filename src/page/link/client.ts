/**
 * The page's client of its project service: one operation for each thing that the service offers. It orders nothing and
 * keeps nothing; whoever changes the project does so through the link's queue.
 */
import { AgentFailure } from '#core/agent/failure.ts';
import type {
  AgentLogEntry,
  ConflictChoice,
  ConflictList,
  DeletionRequest,
  FileProbe,
  ListedFile,
  LocalScrubCopy,
  MediaIdentity,
  PreparedMedia,
  ProjectStorage,
  ServiceDescription,
} from '#core/desktop/project-service.ts';
import type { SavedHistory } from '#core/files/package.ts';
import { t } from '#core/language/i18n.ts';
import type {
  FrameRequest,
  FrameStreamRequest,
  LocalProbe,
  SoundRequest,
  WaveformPeaks,
} from '#core/media/types.ts';
import type { OnProgress } from '../kit/work-panel.ts';
import { addToFolder } from './add-media.ts';
import { type WatchHandlers, watchEvents } from './event-stream.ts';
import { reasonForPeople } from './refusals.ts';
import { sameContent } from './same-content.ts';
import { mediaBase } from './service-address.ts';
import { upload } from './upload.ts';

interface BridgeRequest extends RequestInit {
  onProgress?: OnProgress | undefined;
}

interface AddedFile {
  folder?: string;
  reuse?: boolean;
  onProgress?: OnProgress;
}

export interface ClientOptions {
  fetch?: typeof fetch;
  /** What the editor proves itself with. */
  editorAuthorization?: string | undefined;
}

export interface SaveOptions {
  /** Names the save: sent again with its name, as no answer came, it is not written twice. */
  id?: string;
  /** The entity tag of the document that was edited. With it the service merges instead of overwriting. */
  version?: string | null;
  /** The undo history as JSON text; null deletes the saved one, and without it the saved one stays. */
  history?: Blob | null | undefined;
  /**
   * What the service merges with instead of the documents that it knows: the one that was edited, and the one of `version`.
   * Null merges nothing. Either way the save is outdated unless the disk has `version`.
   */
  sides?: { base: Blob; theirs: Blob } | null;
}

export interface SaveAnswer {
  version: string;
  /** The disk has other changes too. */
  merged: boolean;
}

export interface TextRaster {
  blob: Blob;
  dimensions: unknown;
}

interface Query {
  readonly [name: string]: string | number;
}

const JSON_TYPE = { 'Content-Type': 'application/json' };
const BYTES_TYPE = { 'Content-Type': 'application/octet-stream' };

const encodedPath = (path: string) => path.split('/').map(encodeURIComponent).join('/');
const queryText = (query: Query) =>
  Object.entries(query)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&');

/** The failure of a save that can't be merged with what the disk has now. */
export const outdated = () =>
  Object.assign(new Error(t('저장한 뒤 폴더의 프로젝트가 바뀌었습니다.')), { changed: true });
export const isOutdated = (error: unknown) => (error as { changed?: boolean }).changed === true;

/** Whether no answer came. The service may have done what it was asked all the same. */
export const isUnanswered = (error: unknown) => (error as Error).cause instanceof TypeError;

/** Whether a request failed because what it names isn't there. */
export const isNotFound = (error: unknown) => (error as { status?: number }).status === 404;

export type BridgeClient = ReturnType<typeof connectBridge>;

/** Sends nothing until an operation is called. */
export function connectBridge(base: string, options: ClientOptions = {}) {
  const { editorAuthorization } = options;
  const send = options.fetch ?? globalThis.fetch.bind(globalThis);
  let storage: ProjectStorage = 'folder';

  /** Any answer, a refusal too. Fails with the network's own error when none comes. */
  function ask(
    address: string,
    { headers: own, onProgress, ...init }: BridgeRequest = {},
  ): Promise<Response> {
    const headers = {
      ...(own as Record<string, string>),
      ...(editorAuthorization && address.startsWith(base) && { 'X-Vimbrel-Editor': editorAuthorization }),
    };
    const { method, body } = init;
    if (onProgress && method && body instanceof Blob) {
      return upload(address, { method, headers, body }, onProgress);
    }
    return send(address, { cache: 'no-store', ...init, headers });
  }

  async function reach(address: string, init?: BridgeRequest): Promise<Response> {
    try {
      return await ask(address, init);
    } catch (error) {
      if ((error as Error).name === 'AbortError') throw error;
      throw new Error(t('프로젝트 폴더에 연결하지 못했습니다. 프로젝트 창을 닫았다가 다시 열어 주세요.'), {
        cause: error,
      });
    }
  }

  async function refusal(response: Response): Promise<Error> {
    const text = await response.text().catch(() => '');
    const { status } = response;
    const message = reasonForPeople(text) ?? `${t('프로젝트 요청 실패: ')}${status} ${text}`;
    return Object.assign(new Error(message), { status, reason: text });
  }

  async function request(address: string, init?: BridgeRequest): Promise<Response> {
    const response = await reach(address, init);
    if (!response.ok) throw await refusal(response);
    return response;
  }

  const read = async <T>(address: string): Promise<T> => (await request(address)).json();
  const post = async <T>(route: string, value: unknown, init?: RequestInit): Promise<T> =>
    (
      await request(base + route, {
        method: 'POST',
        headers: JSON_TYPE,
        body: JSON.stringify(value),
        ...init,
      })
    ).json();

  /** A route for one medium. */
  const local = (route: string, path: string, query: Query = {}) =>
    `${mediaBase(base, path)}local/${route}?${queryText({ path, ...query })}`;
  const fileUrl = (path: string) => `${mediaBase(base, path)}files/${encodedPath(path)}`;
  const media = async (path: string) => (await request(fileUrl(path))).blob();

  async function saveProject(
    data: Blob,
    { id, version, history, sides }: SaveOptions = {},
  ): Promise<SaveAnswer> {
    const envelope = [
      '{"format":"vimbrel-save","project":',
      data,
      ...(history === undefined ? [] : [',"history":', history ?? 'null']),
      ...(sides === null ? [',"sides":null'] : []),
      ...(sides ? [',"sides":{"base":', sides.base, ',"theirs":', sides.theirs, '}'] : []),
      '}',
    ];
    const response = await reach(`${base}project${id ? `?${queryText({ save: id })}` : ''}`, {
      method: 'PUT',
      headers: { ...JSON_TYPE, ...(version && { 'If-Match': version }) },
      body: new Blob(envelope, { type: 'application/json' }),
    });
    if (response.status === 412) throw outdated();
    if (!response.ok) throw await refusal(response);
    return {
      version: response.headers.get('ETag') ?? '',
      merged: response.headers.get('X-Vimbrel-Merged') === '1',
    };
  }

  /** Writes a file that may not exist yet; tells whether it was free. */
  async function createFile(path: string, blob: Blob, onProgress?: OnProgress): Promise<boolean> {
    const response = await reach(`${base}files/${encodedPath(path)}`, {
      method: 'PUT',
      headers: { 'If-None-Match': '*' },
      body: blob,
      onProgress,
    });
    if (response.status === 412) return false;
    if (!response.ok) throw await refusal(response);
    return true;
  }

  async function frame(path: string, request: FrameRequest & { raw: true }): Promise<ArrayBuffer>;
  async function frame(path: string, request: FrameRequest & { raw?: false }): Promise<Blob>;
  async function frame(
    path: string,
    { time = 0, width = 0, height = 0, raw = false }: FrameRequest & { raw?: boolean },
  ): Promise<ArrayBuffer | Blob> {
    const response = await request(local('frame', path, { time, width, height, raw: raw ? 1 : 0 }));
    return raw ? response.arrayBuffer() : response.blob();
  }

  /** Vectors of the search, kept for one recipe. */
  const vectors = (route: string) => ({
    read: async (recipe: string) =>
      new Uint8Array(await (await request(`${base}${route}?${queryText({ recipe })}`)).arrayBuffer()),
    write: async (
      recipe: string,
      bytes: Uint8Array<ArrayBuffer>,
    ): Promise<{ stored: number; project: number }> =>
      (
        await request(`${base}${route}?${queryText({ recipe })}`, {
          method: 'POST',
          headers: BYTES_TYPE,
          body: bytes,
        })
      ).json(),
  });
  const index = (route: string) => ({
    read: () => read<object | null>(base + route),
    write: (manifest: object) => post<unknown>(route, manifest),
  });
  const [embeddings, timeline, timelineAudio, assetAudio] = [
    vectors('embeddings'),
    vectors('timeline-vectors'),
    vectors('timeline-audio-vectors'),
    vectors('asset-audio-vectors'),
  ];
  const [timelineIndex, timelineAudioIndex, assetAudioIndex] = [
    index('timeline-index'),
    index('timeline-audio-index'),
    index('asset-audio-index'),
  ];

  return {
    base,

    // The document.
    async info(): Promise<ServiceDescription> {
      const description = await read<ServiceDescription>(`${base}info`);
      storage = description.storage;
      return description;
    },
    async project(): Promise<{ blob: Blob; version: string }> {
      const response = await request(`${base}project`);
      return { blob: await response.blob(), version: response.headers.get('ETag') ?? '' };
    },
    revision: () => read<{ projectId: string; diskRevision: string }>(`${base}revision`),
    /** Null without a saved undo history. */
    async history(): Promise<SavedHistory | null> {
      const response = await ask(`${base}history`);
      if (response.status === 404) return null;
      const text = await response.text();
      if (!response.ok) throw new Error(text);
      try {
        return JSON.parse(text);
      } catch {
        // A damaged history keeps nobody from their project.
        return null;
      }
    },
    saveProject,
    conflicts: () => read<ConflictList>(`${base}conflicts`),
    resolveConflict: (key: string, choice: ConflictChoice) =>
      post<ConflictList>('conflicts', { key, choice }),
    assetDeletions: () => read<{ requests: DeletionRequest[] }>(`${base}asset-deletions`),

    // The project's files.
    files: () => read<ListedFile[]>(`${base}files`),
    tree: () => read<{ files: ListedFile[]; folders: { path: string }[] }>(`${base}tree`),
    media,
    /** For elements, which read a file in pieces. */
    url: fileUrl,
    probe: (path: string) => read<FileProbe>(`${mediaBase(base, path)}probe/${encodedPath(path)}`),
    async saveMedia(path: string, blob: Blob): Promise<void> {
      await request(`${base}files/${encodedPath(path)}`, { method: 'PUT', body: blob });
    },
    /**
     * Adds a file under a name that is free, and returns its path. Only folders keep the name. With `reuse` a file of that
     * name and the same bytes will do.
     */
    async addMedia(
      name: string,
      blob: Blob,
      { folder = 'media', reuse = false, onProgress }: AddedFile = {},
    ): Promise<string> {
      const holds = async (path: string) =>
        (await createFile(path, blob, onProgress)) || (reuse && sameContent(blob, await media(path)));
      if (storage === 'folder') return addToFolder(name, folder, holds);
      const address = `${base}media/import?${queryText({ name })}`;
      const { src } = await (await request(address, { method: 'POST', body: blob, onProgress })).json();
      return src;
    },
    createFolder: (path: string) => post<{ path: string }>('folder', { path }),
    move: (from: string, to: string) => post<{ from: string; to: string }>('move', { from, to }),
    /** One file, or an empty folder. */
    async remove(path: string): Promise<void> {
      await request(`${base}files/${encodedPath(path)}`, { method: 'DELETE' });
    },

    // Media as the desktop reads them.
    identity: (path: string) => read<MediaIdentity>(local('identity', path)),
    prepare: (path: string, { proxy = false } = {}) =>
      read<PreparedMedia>(local('prepare', path, proxy ? { proxy: 1 } : {})),
    inspect: (path: string) => read<LocalProbe>(local('probe', path)),
    scrub: (path: string) => read<LocalScrubCopy>(local('scrub', path)),
    frame,
    /** Raw RGBA frames one after another, until the signal ends them. */
    async frames(path: string, { signal, ...query }: FrameStreamRequest): Promise<Response> {
      const response = await ask(local('frames', path, { ...query }), signal ? { signal } : {});
      if (!response.ok) throw new Error(t('프로젝트 요청 실패: ') + response.status);
      return response;
    },
    waveform: (path: string, buckets = 2000) =>
      read<WaveformPeaks | null>(local('waveform', path, { buckets })),
    async audio(path: string, range: SoundRequest): Promise<ArrayBuffer> {
      const init = { method: 'POST', headers: JSON_TYPE, body: JSON.stringify(range) };
      return (await request(local('audio', path), init)).arrayBuffer();
    },
    pitchedUrl: (path: string, pitch: number) => local('pitched', path, { pitch }),
    cacheUrl: (key: string, name: string) => `${mediaBase(base, key)}local/cache/${key}/${name}`,
    async cancel(): Promise<void> {
      await request(`${base}local/cancel`, { method: 'POST' });
    },

    // What the search has found out.
    embeddings: embeddings.read,
    saveEmbeddings: embeddings.write,
    timelineIndex: timelineIndex.read,
    saveTimelineIndex: timelineIndex.write,
    timelineVectors: timeline.read,
    saveTimelineVectors: timeline.write,
    timelineAudioIndex: timelineAudioIndex.read,
    saveTimelineAudioIndex: timelineAudioIndex.write,
    timelineAudioVectors: timelineAudio.read,
    saveTimelineAudioVectors: timelineAudio.write,
    assetAudioIndex: assetAudioIndex.read,
    saveAssetAudioIndex: assetAudioIndex.write,
    assetAudioVectors: assetAudio.read,
    saveAssetAudioVectors: assetAudio.write,

    // Captions, which every project of this computer shares.
    async textRaster(key: string): Promise<TextRaster | null> {
      const response = await ask(`${mediaBase(base, 'text-raster')}text-raster?key=${key}`);
      if (!response.ok) return null;
      const dimensions = JSON.parse(response.headers.get('X-Vimbrel-Dimensions') ?? 'null');
      return { blob: await response.blob(), dimensions };
    },
    async saveTextRaster(key: string, blob: Blob, dimensions: object): Promise<void> {
      const headers = { 'Content-Type': 'image/png', 'X-Vimbrel-Dimensions': JSON.stringify(dimensions) };
      await request(`${base}text-raster?key=${key}`, { method: 'PUT', headers, body: blob });
    },

    // Agents.
    /** Null when the service has nothing to say to it. */
    async reply(id: string, result: object): Promise<Record<string, unknown> | null> {
      const init = { method: 'POST', headers: JSON_TYPE, body: JSON.stringify(result) };
      const response = await request(`${base}agent/${encodeURIComponent(id)}`, init);
      return response.status === 204 ? null : response.json();
    },
    async exportOutput(
      id: string,
      operation: 'start' | 'chunk' | 'finish' | 'abort',
      data: Uint8Array<ArrayBuffer> | object = {},
      { signal }: { signal?: AbortSignal | undefined } = {},
    ): Promise<void> {
      const isBytes = operation === 'chunk';
      const response = await reach(`${base}agent-output/${encodeURIComponent(id)}/${operation}`, {
        method: 'POST',
        headers: isBytes ? BYTES_TYPE : JSON_TYPE,
        body: isBytes ? (data as Uint8Array<ArrayBuffer>) : JSON.stringify(data),
        ...(signal && { signal }),
      });
      if (response.ok) return;
      // The service words its reason for the agent, who gets it as it is.
      const { error, code } = await response
        .clone()
        .json()
        .catch(() => ({}));
      throw typeof error === 'string' ? new AgentFailure(error, code) : await refusal(response);
    },
    /** Newest first. */
    agentLog: ({ offset = 0, count = 30 } = {}) =>
      read<{ entries: AgentLogEntry[]; more: boolean }>(`${base}agent-log?${queryText({ offset, count })}`),
    addAgentLog: (entry: AgentLogEntry) => post<AgentLogEntry>('agent-log', entry),
    /** The name under which entries show the picture. */
    async saveAgentImage(blob: Blob): Promise<string> {
      const headers = { 'Content-Type': blob.type || 'image/png' };
      const response = await request(`${base}agent-log/images`, { method: 'PUT', headers, body: blob });
      return (await response.json()).name;
    },
    agentImageUrl: (name: string) => `${base}agent-log/images/${encodeURIComponent(name)}`,

    /** Listens to what the service tells unasked. Returns how to stop. */
    watch: (handlers: WatchHandlers): (() => void) => watchEvents(`${base}events`, handlers),
  };
}
