import { fromExactJson, toExactJson } from "../../../contract/exactJson";
import { createPause } from "../../async/createPause";

/**
 * Writes JSON with one field on each line. A large record can then be read and written field by field, and the program
 * can do other work in between.
 */
export async function toSteppedJson(value: unknown): Promise<string> {
  const isList = Array.isArray(value);
  if (isList || typeof value !== "object" || value === null || Object.keys(value).length < 2)
    return toExactJson(value);
  const pause = createPause();
  const lines: string[] = [];
  for (const [name, field] of Object.entries(value)) {
    if (field !== undefined) lines.push(toExactJson({ [name]: field }).slice(1, -1));
    await pause();
  }
  return `{\n${lines.join(",\n")}\n}`;
}

export async function fromSteppedJson(text: string): Promise<unknown> {
  // Lists, small values and files that a formatter has changed don't have one field on each line. They are read in one
  // step.
  if (!text.startsWith('{\n"') || !text.endsWith("\n}")) return fromExactJson(text);
  const pause = createPause();
  const fields: [string, unknown][] = [];
  for (const line of text.slice(2, -2).split("\n")) {
    fields.push(...Object.entries(fromExactJson(`{${line.replace(/,$/, "")}}`) as object));
    await pause();
  }
  return Object.fromEntries(fields);
}
