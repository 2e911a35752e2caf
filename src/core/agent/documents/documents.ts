/** Everything that the website publishes for agents. */
import { projectSchema } from '../schema/project-schema.ts';
import { examples } from './examples.ts';
import { agentGuide, agentPrompt, llmsTxt, skillMd } from './guides.ts';

export interface AgentDocument {
  /** From the root of the site, without a slash at its start. */
  path: string;
  content: string;
}

const jsonFile = (value: object) => `${JSON.stringify(value, null, 2)}\n`;

export function agentDocuments(): AgentDocument[] {
  return [
    { path: 'agents.md', content: agentGuide() },
    { path: 'agent/SKILL.md', content: skillMd() },
    { path: 'agent/prompt.txt', content: agentPrompt() },
    { path: 'llms.txt', content: llmsTxt() },
    { path: 'project.schema.json', content: jsonFile(projectSchema()) },
    ...Object.entries(examples).map(([key, project]) => ({
      path: `examples/${key}.json`,
      content: jsonFile(project),
    })),
  ];
}
