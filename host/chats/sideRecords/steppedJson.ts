import { fromExactJson, toExactJson } from "../../../contract/exactJson";
import { createPause } from "../../async/createPause";

/**
 * Side records can hold the text of many files. Each field of such a record gets a line of its own, so
 * that writing and reading it can stop between the fields and let other work in. It's plain JSON still.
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
  // A file that was cut off, or that a formatter has indented, can't be read in steps.
  if (!text.startsWith('{\n"') || !text.endsWith("\n}")) return fromExactJson(text);
  const pause = createPause();
  const fields: [string, unknown][] = [];
  for (const line of text.slice(2, -2).split("\n")) {
    fields.push(...Object.entries(fromExactJson(`{${line.replace(/,$/, "")}}`) as object));
    await pause();
  }
  return Object.fromEntries(fields);
}
