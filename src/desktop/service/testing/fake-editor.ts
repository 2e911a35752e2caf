/** For tests: an editor that listens to a project service and answers its commands as it is told. */
import { get } from 'node:http';
import type { AgentCommand, AgentReply } from '#core/agent/types.ts';
import type { Answer, Served } from './served-project.ts';

export interface FakeEditor {
  commands: AgentCommand[];
  /** The ids of commands that the service took back. */
  cancelled: string[];
  /** Answers a command as `answer` didn't. */
  reply(command: AgentCommand, reply: AgentReply): Promise<Answer>;
  /** An editor that shows what is on the disk. */
  current(): Promise<AgentReply>;
  /** Sends a whole export, and the reply. */
  export(command: AgentCommand, bytes: Uint8Array, settings?: object): Promise<Answer>;
  close(): void;
}

type Result = AgentReply | undefined;

/** `answer` gives a command's result; with nothing the command stays open. */
export async function connectEditor(
  service: Served,
  answer: (command: AgentCommand, editor: FakeEditor) => Result | Promise<Result> = () => ({}),
): Promise<FakeEditor> {
  const editor: FakeEditor = {
    commands: [],
    cancelled: [],
    reply: (command, reply) => service.call('POST', `agent/${command.id}`, { body: reply }),
    async current() {
      const { revision } = await service.read();
      return { editorRevision: revision, appliedRevision: revision, pendingChanges: false, unsaved: false };
    },
    async export(command, bytes, settings = {}) {
      const { format } = command.args;
      const current = await editor.current();
      const start = {
        ...current,
        projectId: service.projectId,
        settings: { format, ...settings },
        rendererBuild: '/image-effects/v-0a1b/exporter.js',
      };
      const output = (operation: string, body: unknown) =>
        service.call('POST', `agent-output/${command.id}/${operation}`, { body });
      for (const [operation, body] of [
        ['start', start],
        ['chunk', bytes],
        ['finish', {}],
      ] as const) {
        const { status, json } = await output(operation, body);
        if (status !== 200) return editor.reply(command, { error: json.error });
      }
      return editor.reply(command, { exported: true, ...current });
    },
    close: () => request.destroy(),
  };
  const take = async (event: string, data: unknown) => {
    if (event === 'command-cancel') editor.cancelled.push((data as { id: string }).id);
    if (event !== 'command') return;
    const command = data as AgentCommand;
    editor.commands.push(command);
    const result = await answer(command, editor);
    if (result) await editor.reply(command, { ...(await editor.current()), ...result });
  };
  const request = get(`${service.base}events`);
  await new Promise<void>((resolve, reject) => {
    request.on('error', reject);
    request.on('response', (response) => {
      let text = '';
      response.setEncoding('utf8').on('data', (part: string) => {
        text += part;
        const messages = text.split('\n\n');
        text = messages.pop()!;
        for (const message of messages) {
          const [, event, data] = /^event: (.*)\ndata: (.*)$/s.exec(message) ?? [];
          if (event) void take(event, JSON.parse(data!));
        }
        resolve();
      });
      response.on('error', () => {});
    });
  });
  return editor;
}
