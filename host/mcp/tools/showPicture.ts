import { randomUUID } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { ContentBlock } from "../../../contract";
import { mediaTypeOf } from "../../agent/tools/mediaFiles";
import type { ToolContext } from "../../agent/tools/tool";
import { fileTasks } from "../../files/threadTasks";
import type { Threads } from "../../threads/threads";

/**
 * Converts a picture from an MCP server, so that every model accepts it, and saves it as a file. The returned
 * `line` tells the model where the file is, so that the model can look at the picture again later.
 */
export async function showPicture(
  data: unknown,
  { paths }: Pick<ToolContext, "paths">,
  threads: Pick<Threads, "run">,
): Promise<{ line: string; pictures: ContentBlock[] }> {
  const bytes = Buffer.from(String(data).replace(/^data:[^,]*,/, ""), "base64");
  const prepared = await threads.run(fileTasks.preparePicture, bytes).catch(() => "unreadable" as const);
  if (typeof prepared === "string") return { line: `[A picture that is ${prepared}]`, pictures: [] };
  // If the agent's `Read` tool doesn't know the picture's format, the converted picture is saved instead.
  const known = mediaTypeOf(bytes);
  const type = (known?.mimeType ?? prepared[0].type).replace("image/", "");
  const file = paths.outputFile(`picture-${randomUUID().slice(0, 8)}.${type}`);
  // If the file can't be written, the tool call still succeeds, since the MCP server has done its work.
  const line = await mkdir(dirname(file), { recursive: true })
    .then(() => writeFile(file, known ? bytes : prepared[0].bytes))
    .then(
      () => `[Picture: ${file}]`,
      (error: Error) => `[A picture that can't be kept: ${error.message}]`,
    );
  return {
    line,
    pictures: prepared.map(({ bytes: piece, type: media_type }) => ({
      type: "image",
      source: { type: "base64", media_type, data: Buffer.from(piece).toString("base64") },
    })),
  };
}
