/*
 * Brings a model's arguments into the types a tool expects. Missing required ones are refused
 * together, then `read` takes each value as it is if `fits` agrees, or tries to convert it. What
 * can't be converted ends in a ToolError that says what was wanted.
 */
import { parseJson } from "../../../contract";
import { type ArgumentSchema, type ArgumentType, ToolError, type ToolInput } from "./tool";

/** Checks arguments against a tool's schema. Converts numbers and lists that the model has written as text. */
export function checkArguments(schema: ArgumentSchema, input: Record<string, unknown>): ToolInput {
  const missing = (schema.required ?? []).filter((name) => input[name] === undefined || input[name] === null);
  if (missing.length)
    throw new ToolError(
      `The call lacks ${missing.map((name) => `"${name}"`).join(" and ")}. Call the tool again with every required argument.`,
    );
  const checked: ToolInput = {};
  for (const [name, value] of Object.entries(input)) {
    const type = schema.properties[name];
    // Left out rather than passed on, because a default such as `timeout = 120` in a tool's
    // parameters replaces undefined but not null.
    if (value === undefined || value === null) continue;
    // Arguments the schema doesn't name pass unchecked.
    checked[name] = type ? read(name, type, value) : value;
  }
  return checked;
}

function read(name: string, type: ArgumentType, value: unknown): unknown {
  if (type.anyOf) {
    const list = type.anyOf.find((option) => option.type === "array");
    const meant = typeof value === "string" && value.startsWith("[") ? parseJson(value) : undefined;
    // Comes before the search for a fitting option: the text `["a","b"]` would otherwise fit a
    // string option and never become a list.
    if (list && Array.isArray(meant) && meant.every((item) => typeof item === "string")) return meant;
    // If no option fits, the first one decides on conversion and error message.
    return read(name, type.anyOf.find((option) => fits(option, value)) ?? type.anyOf[0], value);
  }
  if (fits(type, value)) return value;
  // Turns the text "30" into 30 for an integer, and the number 5 into "5" for a text.
  const meant =
    typeof value === "string" ? parseJson(value) : typeof value === "number" ? String(value) : undefined;
  if (meant !== undefined && fits(type, meant)) return meant;
  // A single "a" becomes `["a"]` where a list of texts is wanted.
  if (type.type === "array" && type.items && fits(type.items as ArgumentType, value)) return [value];
  const wanted = type.enum ? `one of ${type.enum.join(", ")}` : WORDS[type.type ?? "object"];
  throw new ToolError(`"${name}" must be ${wanted}.`);
}

const WORDS = {
  string: "a text",
  integer: "a whole number",
  number: "a number",
  boolean: "true or false",
  array: "a list",
  object: "an object",
};

function fits({ type, enum: values }: ArgumentType, value: unknown): boolean {
  // An enum decides alone; the type isn't looked at.
  if (values) return values.includes(value as string);
  if (!type) return true;
  if (type === "integer") return Number.isInteger(value);
  if (type === "array") return Array.isArray(value);
  if (type === "object") return typeof value === "object" && value !== null && !Array.isArray(value);
  return typeof value === type;
}
