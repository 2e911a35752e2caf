/** One part of the schema of the projects that agents write. */
import { AgentFailure } from '#core/agent/failure.ts';
import { projectSchema, SCHEMA_PARTS } from '#core/agent/schema/project-schema.ts';
import type { Command } from './surroundings.ts';

export const schemaCommand: Command = async ([part = 'project']) => {
  const schema = SCHEMA_PARTS.get(part)?.(projectSchema());
  if (schema) return { part, schema };
  const names = [...SCHEMA_PARTS.keys()].join(', ');
  throw new AgentFailure(`No schema part ${JSON.stringify(part)}. Parts: ${names}`, 'UNKNOWN_SCHEMA_PART');
};
