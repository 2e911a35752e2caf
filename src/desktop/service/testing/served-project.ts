/** For tests: projects on disk, served, and called as the editor or an agent would. */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { type ProjectService, type ServiceOptions, startProjectService } from '../project-service.ts';

/** One transparent pixel. */
export const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
);

/** Pictures that differ in their bytes. */
export const picture = (mark: string | number) => Buffer.concat([PIXEL, Buffer.from(`${mark}`)]);

export interface Call {
  /**
   * Strings and bytes are sent as they are, anything else as JSON.
   */
  body?: unknown;
  headers?: Record<string, string>;
  /** With the editor's proof. */
  editor?: boolean;
}

/** Tests look into answers of every form. */
type Parsed = ReturnType<typeof JSON.parse>;

export interface Answer {
  status: number;
  headers: Headers;
  text: string;
  bytes: Buffer;
  /**
   * Parsed only when the content type begins with `application/json`; otherwise a falsy value, and
   * `text` or `bytes` has the answer.
   */
  json: Parsed;
}

export interface Served extends ProjectService {
  call(method: string, route: string, options?: Call): Promise<Answer>;
  /** The document and its revision. */
  read(): Promise<{ project: Parsed; revision: string }>;
  /** Sends a document back as the editor or as an agent, based on a revision. */
  save(project: unknown, revision: string, options?: Call): Promise<Answer>;
  apply(project: unknown, revision: string, options?: Call): Promise<Answer>;
  /**
   * What the service logs, unless the options bring a `log` of their own.
   */
  lines: string[];
}

/**
 * One temporary folder holds the projects and the cache, which all services started here share by
 * default. Whoever calls this has to call `close`, or the folder and the services remain.
 */
export function createWorkshop() {
  // The temporary directory can itself lead through a link, as on macOS; the real path keeps later
  // comparisons of paths from failing.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'service-')));
  const open: ProjectService[] = [];

  function write(files: Record<string, string | Uint8Array | object>, into = 'project'): string {
    const root = join(folder, into);
    mkdirSync(root, { recursive: true });
    for (const [name, content] of Object.entries(files)) {
      const file = join(root, name);
      // A name may contain folders: `media/a.png` needs `media` first.
      mkdirSync(dirname(file), { recursive: true });
      // An object such as `{ layers: [] }` is stored as the text `{"layers":[]}`, while a string
      // is not quoted, so broken JSON can be written too.
      const isBytes = typeof content === 'string' || content instanceof Uint8Array;
      writeFileSync(file, isBytes ? content : JSON.stringify(content));
    }
    return root;
  }

  async function serve(target: string, options: ServiceOptions = {}): Promise<Served> {
    const lines: string[] = [];
    const cache = join(folder, 'cache');
    // The options come last, so a test can replace the cache, the log or even the target.
    const service = await startProjectService({ target, cache, log: (line) => lines.push(line), ...options });
    open.push(service);

    async function call(
      method: string,
      route: string,
      { body, headers = {}, editor }: Call = {},
    ): Promise<Answer> {
      const isBytes = body === undefined || typeof body === 'string' || body instanceof Uint8Array;
      const response = await fetch(service.base + route, {
        method,
        body: isBytes ? (body as string) : JSON.stringify(body),
        headers: { ...headers, ...(editor && { 'X-Vimbrel-Editor': service.editorAuthorization }) },
      });
      // A response body can be read only once, so text and JSON are both made from these bytes.
      const bytes = Buffer.from(await response.arrayBuffer());
      const isJson = response.headers.get('content-type')?.startsWith('application/json');
      const text = new TextDecoder().decode(bytes);
      return {
        status: response.status,
        headers: response.headers,
        text,
        bytes,
        json: isJson && JSON.parse(text),
      };
    }
    // The methods are added to the service object itself, the same one that `open` holds for
    // closing.
    return Object.assign(service, {
      call,
      lines,
      async read() {
        const { json, headers } = await call('GET', 'project');
        // The quotes of the ETag are taken off here: `"abc"` becomes `abc`, which `save` quotes
        // again and `apply` sends bare. An answer without an ETag makes this throw.
        return { project: json, revision: headers.get('etag')!.replaceAll('"', '') };
      },
      // `editor: false` in the options drops the proof, and their headers win over `If-Match`, so
      // that a test can send a stale or foreign one. The body is always `project`.
      save: (project: unknown, revision: string, options: Call = {}) =>
        call('PUT', 'project', {
          editor: true,
          ...options,
          body: project,
          headers: { 'If-Match': `"${revision}"`, ...options.headers },
        }),
      // Goes without the editor's proof unless the options ask for it, and names the project in a
      // header instead.
      apply: (project: unknown, revision: string, options: Call = {}) =>
        call('POST', 'apply', {
          ...options,
          body: project,
          headers: { 'If-Match': revision, 'X-Vimbrel-Project': service.projectId, ...options.headers },
        }),
    });
  }

  return {
    folder,
    write,
    serve,
    // The services end before their folder is removed; if one fails to close, the folder stays. It
    // uses no `this`, so it can be handed over as a bare function.
    async close() {
      await Promise.all(open.map((service) => service.close()));
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
