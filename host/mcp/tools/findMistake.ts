import { isRecord } from "../../../contract";

const TYPES: Record<string, (value: unknown) => boolean> = {
  string: (value) => typeof value === "string",
  number: (value) => typeof value === "number",
  integer: (value) => Number.isInteger(value),
  boolean: (value) => typeof value === "boolean",
  array: Array.isArray,
  object: isRecord,
  null: (value) => value === null,
};

/**
 * Returns what is wrong with a call's arguments according to the tool's schema. Only the top level is checked, since
 * the server checks the rest.
 */
export function findMistake(schema: unknown, input: Record<string, unknown>): string | undefined {
  if (!isRecord(schema)) return undefined;
  const properties = isRecord(schema.properties) ? schema.properties : {};
  // A required argument with a default may be left out, since the server fills it in.
  const isMissing = (name: unknown) => {
    const wanted = properties[String(name)];
    return name && input[String(name)] === undefined && !(isRecord(wanted) && "default" in wanted);
  };
  const missing = [schema.required].flat().find(isMissing);
  if (missing) return `The call lacks "${missing}".`;
  const isClosed =
    schema.additionalProperties === false &&
    !["patternProperties", "anyOf", "oneOf", "allOf", "$ref"].some((part) => part in schema);
  for (const [name, value] of Object.entries(input)) {
    const wanted = properties[name];
    if (wanted === undefined && isClosed)
      return `The tool takes no "${name}", only ${Object.keys(properties).join(", ") || "a call without arguments"}.`;
    if (!isRecord(wanted)) continue;
    const types = [wanted.type].flat().filter((type): type is string => String(type) in TYPES);
    if (types.length && !types.some((type) => TYPES[type](value)))
      return `"${name}" must be of the type ${types.join(" or ")}.`;
    if (Array.isArray(wanted.enum) && !isRecord(value) && !wanted.enum.includes(value))
      return `"${name}" must be one of ${wanted.enum.map((one) => JSON.stringify(one)).join(", ")}.`;
  }
  return undefined;
}
