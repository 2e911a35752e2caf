/** For tests: the tool beside an application that serves some projects. */
import { createServer } from 'node:http';
import { basename, join } from 'node:path';
import { jsonBody, sendJson } from '../../service/http/http.ts';
import type { ServiceOptions } from '../../service/project-service.ts';
import { createWorkshop, type Served } from '../../service/testing/served-project.ts';
import type { OpenProject } from '../open-projects.ts';
import { runTool } from '../run-tool.ts';

/**
 * Stands for `any`, since that is what `JSON.parse` returns, so tests can read fields of a result
 * without casts.
 */
type Parsed = ReturnType<typeof JSON.parse>;

export interface ToolRun {
  /** What was printed. */
  result: Parsed;
  text: string;
  /** What went to standard error. */
  notes: string[];
  exitCode: number;
  error?: string;
}

/**
 * Sets the socket path for the whole process, so of two benches made in one process the later one
 * decides where the tool looks.
 */
export function createToolbench() {
  const workshop = createWorkshop();
  const socketPath = join(workshop.folder, 'app.sock');
  process.env.VIMBREL_SOCKET = socketPath;
  const services: Served[] = [];
  const others: OpenProject[] = [];
  /** What the application was asked for beside its projects. */
  const requests: { url: string; body: Parsed }[] = [];

  // Built anew for each request, so a project opened after `listen` and an editor connected since
  // then both show up.
  const listed = (): OpenProject[] => [
    ...others,
    ...services.map((service) => ({
      projectId: service.projectId,
      root: service.root,
      projectFile: service.sourceFile,
      name: basename(service.root),
      base: service.base,
      editorConnected: service.hasEditor(),
    })),
  ];
  // `/projects` is answered without reading a body. Any other address must bring JSON, which is
  // recorded and acted on before the answer goes out, so a test finds its effects in place once
  // the tool has returned.
  const application = createServer(async (request, response) => {
    const url = request.url!;
    if (url === '/projects') return sendJson(response, 200, { app: '1', projects: listed() });
    const body = await jsonBody<Parsed>(request);
    requests.push({ url, body });
    // Looked up on `bench` at each request, so a test can replace `carryOut` at any time.
    bench.carryOut(body);
    sendJson(response, 200, { done: url });
  });

  // The workshop is spread first, so that `close` below replaces its own.
  const bench = {
    ...workshop,
    requests,
    /** What the application does then. */
    carryOut: (_body: Parsed): void => {},
    /** Lists a project whose service the test plays itself. */
    list: (project: OpenProject) => others.push(project),
    listen: () => new Promise<void>((resolve) => application.listen(socketPath, resolve)),

    async open(
      files: Parameters<typeof workshop.write>[0],
      name: string,
      options?: ServiceOptions,
    ): Promise<Served> {
      const service = await workshop.serve(workshop.write(files, name), options);
      services.push(service);
      return service;
    },

    async run(args: string[], { input = '', launch = () => {} } = {}): Promise<ToolRun> {
      const printed: string[] = [];
      const notes: string[] = [];
      const outcome = await runTool(args, {
        print: (text) => printed.push(text),
        note: (text) => notes.push(text),
        readInput: async () => input,
        launch,
      });
      const text = printed.join('\n');
      // With nothing printed, `result` is the empty text instead of a parse error. Two printed
      // objects would not parse together, which holds the tool to one result.
      return { ...outcome, text, notes, result: text && JSON.parse(text) };
    },

    // Uses no `this`, so it can be handed to `afterAll` as it is. Kept-alive connections are cut
    // before the workshop goes.
    async close() {
      application.close();
      application.closeAllConnections();
      await workshop.close();
    },
  };
  return bench;
}
