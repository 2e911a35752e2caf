/**
 * The made models as AI components that the application can install, from a server on this machine. The search model
 * knows "red", "green", "blue" (a picture's mean colour) and "low", "high" (a sound of 200 or 5000 Hz). The speech
 * models hear two Korean lines in the low tone, two English ones in the high tone, and the same in every window.
 */
import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { AiComponentKey } from '#core/desktop/ai-components.ts';
import {
  AI_COMPONENTS,
  type AiComponent,
  type AiComponents,
  type ModelSources,
} from '#desktop/models/components.ts';
import type { ModelFiles } from '#desktop/models/model-files.ts';
import { searchModel, speechModel } from './models.ts';

export interface ServedModels {
  /** For `startApplication`, or for `createDesk`. */
  readonly models: { components: AiComponents; sources: ModelSources };
  /** The paths that were asked for. */
  readonly requests: string[];
  /** What the server has, by path. A test may change or delete it. */
  readonly files: Map<string, Buffer>;
  close(): void;
}

type Content = Map<string, Buffer>;

function contentOf(made: Record<string, string | Uint8Array>): Content {
  return new Map(Object.entries(made).map(([path, data]) => [path, Buffer.from(data as Uint8Array)]));
}

/** Each type of weights is the same model here, under the name of the real file. */
function speechFiles({ weights }: AiComponent): Content {
  const files = contentOf(speechModel());
  for (const path of Object.values(weights).flatMap((own) => Object.keys(own))) {
    const part = path.includes('encoder_model') ? 'encoder_model' : 'decoder_model_merged';
    files.set(path, files.get(`onnx/${part}_quantized.onnx`)!);
  }
  return files;
}

/** The component's files, by their path in the model's folder. */
export const madeContent = (component: AiComponent): Content =>
  component.key === 'search' ? contentOf(searchModel()) : speechFiles(component);

function madeComponent(component: AiComponent, content: Content): AiComponent {
  const describe = (paths: Iterable<string>): ModelFiles =>
    Object.fromEntries(
      [...paths].map((path) => {
        const data = content.get(path) ?? Buffer.alloc(1);
        return [path, [data.length, createHash('sha256').update(data).digest('hex')]];
      }),
    );
  const weights = Object.entries(component.weights).map(([variant, files]) => [
    variant,
    describe(Object.keys(files)),
  ]);
  return {
    ...component,
    shared: describe([...content.keys()].filter((path) => !path.startsWith('onnx/'))),
    weights: Object.fromEntries(weights),
  };
}

export async function serveMadeModels(): Promise<ServedModels> {
  const files = new Map<string, Buffer>();
  const components = Object.entries(AI_COMPONENTS).map(([key, component]) => {
    const content = madeContent(component);
    const { id, revision } = component.model;
    for (const [path, data] of content) files.set(`/${id}/resolve/${revision}/${path}`, data);
    return [key, madeComponent(component, content)];
  });
  const requests: string[] = [];
  const server = createServer((request, response) => {
    requests.push(request.url!);
    const file = files.get(request.url!);
    response.writeHead(file ? 200 : 404, { 'Content-Length': file?.length ?? 0 }).end(file);
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const hub = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    models: {
      components: Object.fromEntries(components) as Record<AiComponentKey, AiComponent>,
      sources: { hub, mirrors: [] },
    },
    requests,
    files,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}
