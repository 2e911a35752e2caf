/** The fields of one effect preset, as `vimbrel help effects <preset>` prints them. */
import { AgentFailure } from '#core/agent/failure.ts';
import { namedFields, presetRows } from '#core/agent/schema/effect-presets.ts';
import { effectSchema } from '#core/agent/schema/effect-schema.ts';
import type { Schema } from '#core/agent/schema/schema-blocks.ts';
import { soundFields, soundPresetRows } from '#core/agent/schema/sound-effects.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { isPreset, presets } from '#core/effects/effects.ts';

/**
 * An unknown name is refused first, with the names there are, so everything below works on a real
 * preset. Which fields are listed depends on the documentation row: one with a field list decides
 * them, otherwise they are the keys of the preset's defaults.
 */
export function presetHelp(preset: string): string {
  if (!isPreset(preset)) {
    const names = Object.keys(presets).join(', ');
    throw new AgentFailure(`No effect preset ${JSON.stringify(preset)}. Presets: ${names}`, 'UNKNOWN_PRESET');
  }
  // Without a matching row both parts stay undefined: the heading then loses its text and the
  // fields come from the defaults.
  const [, effect, named] = [...presetRows, ...soundPresetRows].find(([name]) => name === preset) ?? [];
  const { preset: _, ...defaults } = presetEffect(preset);
  const fields = named === undefined ? Object.keys(defaults) : namedFields(named);
  return [
    `effect preset ${preset}${effect === undefined ? '' : `: ${effect}`}`,
    `{"effect":{"preset":"${preset}", …}} fields:`,
    ...fields.map((field) => fieldLine(field, Reflect.get(defaults, field))),
    ...(named?.includes('[') ? [`As documented: ${named}`] : []),
    'Ranges: {"at":seconds from the clip start,"duration":seconds,"effect":{…}}; vimbrel help effects for the rules.',
  ].join('\n');
}

/**
 * Follows a dotted name through nested `properties`. Once a step is missing, the schema stays
 * undefined for the rest, and the line falls back on the type of the default.
 */
function fieldLine(field: string, initial: unknown): string {
  let schema: Schema | undefined = { properties: { ...effectSchema.properties, ...soundFields } };
  for (const key of field.split('.')) {
    const { properties = {} }: Schema = schema ?? {};
    schema = Object.hasOwn(properties, key) ? properties[key] : undefined;
  }
  const { description } = schema ?? {};
  // Such a description tells the default itself, or what the editor does in its place.
  const isTold = description !== undefined && /default|editor/i.test(description);
  const shown = initial === undefined || isTold ? '' : ` (default ${JSON.stringify(initial)})`;
  return `  ${field}: ${kindOf(schema, initial)}${shown}${description === undefined ? '' : ` — ${description}`}`;
}

/**
 * The order matters: listed values say more than the type beside them. A number from 0.1 to 10
 * becomes `number 0.1…10`, and a missing bound leaves its side of the … blank.
 */
function kindOf(schema: Schema | undefined, initial: unknown): string {
  if (schema?.enum) return schema.enum.join(' | ');
  if (schema?.type === 'number') return `number ${schema.minimum ?? ''}…${schema.maximum ?? ''}`;
  if (schema?.type !== undefined) return `${schema.type}`;
  if (Array.isArray(initial)) return 'array';
  return initial === undefined ? '' : typeof initial;
}
