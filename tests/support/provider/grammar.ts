/*
 * Walks a JSON value depth first and returns the message for the first part that can't be turned
 * into a grammar, or undefined if nothing is refused.
 */
import { isRecord } from "../../../contract";

const LONGEST_REPETITION = 2000;
const TYPES = ["string", "number", "integer", "boolean", "object", "array", "null"];

/** Why llama.cpp can't make a grammar of the arguments that these schemas describe. It never says whose they are. */
export function grammarRefusal(schema: unknown): string | undefined {
  if (Array.isArray(schema)) return schema.map(grammarRefusal).find(Boolean);
  if (!isRecord(schema)) return undefined;
  const { type, pattern } = schema;
  if (typeof type === "string" && !TYPES.includes(type))
    return `JSON schema conversion failed:\nUnrecognized schema: ${JSON.stringify(schema)}`;
  if (typeof pattern === "string" && !/^\^.*\$$/.test(pattern))
    return "JSON schema conversion failed:\nPattern must start with '^' and end with '$'";
  // A missing limit becomes NaN and fails the comparison; 1999 passes, 2000 doesn't.
  const isTooLong = ["minLength", "maxLength", "minItems", "maxItems"].some(
    (limit) => Number(schema[limit]) >= LONGEST_REPETITION,
  );
  if (isTooLong || (typeof pattern === "string" && /\\[dws]/i.test(pattern)))
    return "Failed to initialize samplers: failed to parse grammar";
  // The map under `properties` is tested like a schema too. A property named "type" passes there,
  // because its value is no string.
  return grammarRefusal(Object.values(schema));
}
