/** The long jobs of agents, of which one of each kind runs at a time. The service can take them back. */

export interface AgentJob {
  /** Of the command. */
  id: string;
  abort: AbortController;
}

export const agentJobs: { export: AgentJob | null; comparison: AgentJob | null } = {
  export: null,
  comparison: null,
};

export function cancelAgentJob(id: string): void {
  for (const job of Object.values(agentJobs)) if (job?.id === id) job.abort.abort();
}
