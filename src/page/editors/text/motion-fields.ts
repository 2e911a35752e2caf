/** How the panel's fields show and change what appears little by little: the words of a text, or a counting number. */
import { normalizeTextCount } from '#core/graphics/text/text.ts';
import { numberInWords, USUAL_COUNT } from '#core/graphics/text/text-reveal.ts';
import type { TextCounter, TextRecord } from '#core/records/graphics.ts';
import { type FieldTable, fieldsOf, type NumberField, type TextField } from '../../kit/fields.ts';

const { text } = fieldsOf<TextRecord>();

/**
 * Seconds. Shorter times that people enter are raised to this.
 */
const SHORTEST = 0.05;
/**
 * Seconds that stand in for an empty field or zero.
 */
const USUAL_SECONDS = 1.5;

/**
 * A text that doesn't count yet reads as one with the usual counter, so the fields have values to
 * show. Reading stores nothing in the record.
 */
const countOf = ({ count }: TextRecord): TextCounter => count ?? normalizeTextCount({ to: USUAL_COUNT })!;

/**
 * Normalizes the whole counter, not just the changed part: with 5 to 80, a new end of 90 passes on
 * 5 to 90 and the other settings. In a text without a counter, any such write creates one.
 */
function writeCount(record: TextRecord, change: Partial<TextCounter>): void {
  record.count = normalizeTextCount({ ...countOf(record), ...change })!;
}

function countNumber(id: string, key: 'from' | 'to' | 'decimals'): NumberField<TextRecord> {
  return {
    id,
    refusesOutside: true,
    empty: 0,
    digits: 6,
    read: (record) => countOf(record)[key],
    write: (record, value) => writeCount(record, { [key]: value }),
  };
}

function countChoice(id: string, key: 'curve' | 'timing'): TextField<TextRecord> {
  return {
    id,
    read: (record) => countOf(record)[key],
    write: (record, value) => writeCount(record, { [key]: value }),
  };
}

/** An empty field and zero take the usual time. */
function secondsField(
  id: string,
  read: (record: TextRecord) => number,
  write: (record: TextRecord, seconds: number) => void,
): NumberField<TextRecord> {
  // Zero is within the limits so that it gets through to `write`, which replaces it.
  return {
    id,
    limits: [0, 3600],
    refusesOutside: true,
    empty: 0,
    read,
    // 0 becomes 1.5, 0.01 becomes 0.05, and 2 stays 2.
    write: (record, seconds) => write(record, Math.max(SHORTEST, seconds || USUAL_SECONDS)),
  };
}

export const motionFields: FieldTable<TextRecord> = {
  numbers: [
    secondsField(
      'textRevealDuration',
      ({ revealDuration }) => revealDuration,
      (record, seconds) => void Object.assign(record, { revealDuration: seconds }),
    ),
    countNumber('textCountFrom', 'from'),
    countNumber('textCountTo', 'to'),
    countNumber('textCountDecimals', 'decimals'),
    secondsField(
      'textCountDuration',
      (record) => countOf(record).duration,
      (record, duration) => writeCount(record, { duration }),
    ),
  ],
  texts: [
    text('textReveal', 'reveal'),
    text('textRevealTiming', 'revealTiming'),
    countChoice('textCountCurve', 'curve'),
    countChoice('textCountTiming', 'timing'),
  ],
  checks: [
    {
      id: 'textCount',
      read: ({ count }) => count !== undefined,
      // Words without a number change nothing in the counter, so it starts as the usual one. A
      // number found in them overrides just the settings it brings.
      write(record, isOn) {
        // The last frame shows what was typed.
        if (isOn) writeCount(record, numberInWords(record.content) ?? {});
        else Object.assign(record, { count: null });
      },
    },
    {
      id: 'textCountGrouping',
      read: (record) => countOf(record).grouping,
      write: (record, grouping) => writeCount(record, { grouping }),
    },
  ],
};
