/** What coding agents read before they work on a project. English, whatever the interface speaks. */
import { projectAgentsMd } from '#core/agent/documents/guides.ts';
import type { SupportFile } from '../service/project-support.ts';
import workflowGuide from './workflow.md?raw';

export const AGENTS_FILE = 'AGENTS.md';
export const CLAUDE_FILE = 'CLAUDE.md';

/** How to work on an open project through the tool. */
export const vbrvGuide = () => workflowGuide;

/** For a folder with a document and its media; `managed`, for the work copy of an open project. */
export function agentGuideFiles({ managed = false } = {}): SupportFile[] {
  return [
    { name: AGENTS_FILE, data: managed ? workflowGuide : projectAgentsMd() },
    { name: CLAUDE_FILE, data: `@${AGENTS_FILE}\n` },
  ];
}
