/*
 * Keeps long tool output out of the chat: the whole text goes to a file named after the call, and
 * the result keeps the first 10,000 characters. A note tells the model where to read on. If the
 * file can't be written, the result is cut all the same.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { LONGEST_OUTPUT } from "../commands/collectOutput";
import type { ChatPaths } from "../paths/chatPaths";
import type { ToolContext, ToolResult } from "../tools/tool";

const SHOWN = 10_000;
/** Tools whose text comes from a file, so it needn't be stored again. */
const HAS_SOURCE = new Set(["Read", "ReadRange", "invoke_skill"]);

/** Moves a result's long text to a file and keeps only its beginning, since a chat stores its results permanently. */
export async function moveLongText(
  result: ToolResult,
  toolName: string,
  { paths, callId }: ToolContext,
): Promise<ToolResult> {
  const { raw } = result;
  if (typeof raw !== "string" || raw.length <= LONGEST_OUTPUT || HAS_SOURCE.has(toolName)) return result;
  // A final line break adds no line: "a\nb\n" counts as 2.
  const outputLineCount = raw.replace(/\n$/, "").split("\n").length;
  const content = raw.slice(0, SHOWN);
  let outputFile: string;
  try {
    outputFile = await keepOutput(paths, callId, raw);
  } catch (error) {
    // The tool has already run, so a failed write doesn't fail the call.
    const note = `[Cut here. The rest of ${outputLineCount} lines can't be kept: ${(error as Error).message}]`;
    return { ...result, raw: `${content}\n${note}` };
  }
  const text = `${content}\n[Cut here. The whole text, ${outputLineCount} lines, is in ${outputFile}; read on there.]`;
  // The note replaces the model's text parts, while other parts, such as pictures, still follow
  // it.
  const media = Array.isArray(result.forModel) ? result.forModel.filter(({ type }) => type !== "text") : [];
  return {
    ...result,
    raw: { content, outputFile, outputLineCount },
    forModel: media.length ? [{ type: "text", text }, ...media] : text,
  };
}

export async function keepOutput(paths: ChatPaths, name: string, text: string): Promise<string> {
  const file = paths.outputFile(`${name}.txt`);
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  // The mode applies only to a new file; an existing one is overwritten.
  await writeFile(file, text, { mode: 0o600 });
  return file;
}
