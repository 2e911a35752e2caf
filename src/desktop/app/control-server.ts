/** Answers the command-line tool: what is open, open this, write a copy of that. */
import { createServer, type IncomingMessage } from 'node:http';
import { isAbsolute } from 'node:path';
import { text } from 'node:stream/consumers';
import { isRecord } from '#core/base/checks.ts';
import type { OpenProject, OpenProjects } from '../cli/open-projects.ts';
import { listenAlone } from '../system/listen-alone.ts';
import { errorMessage } from '../system/request-error.ts';
import { type Editor, unsavedWork } from './editor-work.ts';
import type { ProjectWindows } from './project-windows.ts';

export interface ControlServer {
  /** Removes the socket's file, and hangs up on those who wait. */
  close(): void;
}

/**
 * What a route hands back: the HTTP status, and a value that is sent as JSON.
 */
interface Answer {
  status: number;
  value: unknown;
}

/**
 * The server reads `projects` anew at each request, so answers follow what is open at that moment.
 * The returned promise settles only after `listenAlone` has, and rejects if that fails.
 */
export async function startControlServer(
  address: string,
  { projects, version }: { projects: ProjectWindows; version: string },
): Promise<ControlServer> {
  const listed = ({ service, name }: Editor): OpenProject => ({
    projectId: service.projectId,
    root: service.root,
    projectFile: service.sourceFile,
    name,
    base: service.base,
    editorConnected: service.hasEditor(),
  });

  // Answers only after the project is open, and a failure to open it becomes a 422 in the server's
  // handler. A relative path is refused, since it would be taken from this process's folder and
  // not from the caller's.
  async function open({ target }: Record<string, unknown>): Promise<Answer> {
    if (typeof target !== 'string' || !isAbsolute(target)) {
      return { status: 400, value: { error: 'An absolute project path is required' } };
    }
    const { service, place, name } = await projects.open(target);
    return { status: 200, value: { projectId: service.projectId, root: place, name, base: service.base } };
  }

  async function exportProject(body: Record<string, unknown>): Promise<Answer> {
    const { projectId, target, usedOnly, includeHistory } = body;
    // Only a project that is already open can be exported, and it is found by its id, not by its
    // path.
    const editor = [...projects.editors.values()].find(({ service }) => service.projectId === projectId);
    if (!editor) throw new Error('Project is not open');
    if (typeof target !== 'string' || !isAbsolute(target)) throw new Error('Use an absolute export path');
    // Without a connected editor there is no page to ask, so the export gets null here.
    const unsaved = editor.service.hasEditor() ? await unsavedWork(editor) : null;
    const options = { usedOnly: Boolean(usedOnly), includeHistory: Boolean(includeHistory), unsaved };
    const written = await editor.service.exportFile(target, options);
    // `lost` is in the answer only when there is something to tell: spreading null or undefined
    // adds no key.
    return { status: 200, value: { ...written, ...(unsaved?.lost && { lost: unsaved.lost }) } };
  }

  // The whole address is compared, so a query such as `/projects?a` ends in the 404.
  async function answer(request: IncomingMessage): Promise<Answer> {
    const route = `${request.method} ${request.url}`;
    if (route === 'GET /projects') {
      const value: OpenProjects = { app: version, projects: [...projects.editors.values()].map(listed) };
      return { status: 200, value };
    }
    if (route === 'POST /open') return open(await readBody(request));
    if (route === 'POST /export-project') return exportProject(await readBody(request));
    return { status: 404, value: { error: 'Not found' } };
  }

  const server = createServer({ requestTimeout: 0 }, async (request, response) => {
    // Whatever a route throws, malformed JSON included, becomes a 422 with its message, so the
    // caller gets an answer.
    const { status, value } = await answer(request).catch((error) => ({
      status: 422,
      value: { error: errorMessage(error) },
    }));
    response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' });
    response.end(JSON.stringify(value));
  });
  await listenAlone(server, address);
  // `close` alone stops new connections but lets running requests go on, so the open ones are
  // ended as well.
  return { close: () => server.close().closeAllConnections() };
}

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const value: unknown = JSON.parse((await text(request)) || '{}');
  return isRecord(value) ? value : {};
}
