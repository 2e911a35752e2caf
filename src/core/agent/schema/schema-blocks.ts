/** The pieces that the schema for agents is written with. Callers only read what they get: some are shared. */
import { ID_FORM } from '../../base/limits.ts';
import { curves } from '../../effects/effects.ts';

/** A schema of the dialect 2020-12, with the keywords that ours uses. */
export interface Schema {
  readonly type?: string | readonly string[];
  readonly enum?: readonly string[];
  readonly const?: unknown;
  readonly minimum?: number;
  readonly maximum?: number;
  readonly exclusiveMinimum?: number;
  readonly minLength?: number;
  readonly maxLength?: number;
  readonly pattern?: string;
  readonly minItems?: number;
  readonly maxItems?: number;
  readonly contains?: Schema;
  readonly required?: readonly string[];
  readonly properties?: Schemas;
  readonly additionalProperties?: false;
  readonly items?: Schema;
  readonly oneOf?: readonly Schema[];
  readonly anyOf?: readonly Schema[];
  readonly allOf?: readonly Schema[];
  readonly if?: Schema;
  readonly then?: Schema;
  readonly else?: Schema;
  readonly default?: unknown;
  readonly description?: string;
}
export type Schemas = Readonly<Record<string, Schema>>;

type Details = Omit<Schema, 'type' | 'properties' | 'items' | 'enum'>;

export function number(minimum?: number, maximum?: number, description = ''): Schema {
  return {
    type: 'number',
    ...(minimum !== undefined && { minimum }),
    ...(maximum !== undefined && { maximum }),
    ...(description && { description }),
  };
}

export function integer(minimum: number, maximum?: number, details: Details = {}): Schema {
  return { ...number(minimum, maximum), type: 'integer', ...details };
}

export function choice(values: readonly string[], description = ''): Schema {
  return { enum: values, ...(description && { description }) };
}

export function flag(description = '', details: Details = {}): Schema {
  return { type: 'boolean', ...details, ...(description && { description }) };
}

export function text(details: Details = {}): Schema {
  return { type: 'string', ...details };
}

export function record(properties: Schemas, details: Details = {}): Schema {
  return { type: 'object', ...details, properties };
}

/** A record that may hold nothing else. */
export function closedRecord(properties: Schemas, details: Details = {}): Schema {
  return record(properties, { additionalProperties: false, ...details });
}

export function list(items: Schema, details: Details = {}): Schema {
  return { type: 'array', ...details, items };
}

/** A list of exactly two numbers. */
export function pair(minimum?: number, maximum?: number): Schema {
  return list(number(minimum, maximum), { minItems: 2, maxItems: 2 });
}

export function orNull(schema: Schema, description = ''): Schema {
  return { oneOf: [{ type: 'null' }, schema], ...(description && { description }) };
}

/** What holds for values that pass `condition`, and what for the others. */
export function when(condition: Schema, consequence: Schema, otherwise?: Schema): Schema {
  // biome-ignore lint/suspicious/noThenProperty: the keyword's name.
  return { if: condition, then: consequence, ...(otherwise && { else: otherwise }) };
}

/** A condition: the field is there and has this value. */
export function has(field: string, value: unknown): Schema {
  return { properties: { [field]: { const: value } }, required: [field] };
}

export const id: Schema = text({ pattern: ID_FORM.source });
export const color: Schema = text({ pattern: '^#[0-9a-fA-F]{6}$' });

export function described(schema: Schema, description: string): Schema {
  return { ...schema, description };
}

/** The way from one moment to the next, where every curve may be chosen. */
export const timingCurve = (description = '') => choice(Object.keys(curves), description);

export const volumeCurve: Schema = {
  ...choice(['linear', 'smooth'], 'Shape of the way to the next point: straight (bent by bend) or S-shaped.'),
  default: 'linear',
};

export const bend: Schema = {
  ...number(-1, 1, 'Bows the way to the next point: positive above the straight line, negative below it.'),
  default: 0,
};

/** When a clip or an effect range lasts. */
export const timeRange: Schema = record(
  {
    start: number(undefined, undefined, 'Main-timeline seconds; negative only for a kept pre-roll.'),
    end: {
      type: ['number', 'null'],
      description: 'Main-timeline seconds; null for the end of the clip.',
    },
    preRoll: {
      const: true,
      description: 'Source kept before main time zero; valid only inside a group.',
    },
  },
  {
    allOf: [when(has('preRoll', true), {}, { properties: { start: { minimum: 0 }, end: { minimum: 0 } } })],
  },
);
