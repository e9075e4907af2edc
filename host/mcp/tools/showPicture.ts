import { randomUUID } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { ContentBlock } from "../../../contract";
import { mediaTypeOf } from "../../agent/tools/mediaFiles";
import type { ToolContext } from "../../agent/tools/tool";
import { fileTasks } from "../../files/threadTasks";
import type { Threads } from "../../threads/threads";

/**
 * Converts a picture from an MCP server into a form that every model accepts. It's also saved as a file, which `line`
 * names for later turns.
 */
export async function showPicture(
  data: unknown,
  { paths }: Pick<ToolContext, "paths">,
  threads: Pick<Threads, "run">,
): Promise<{ line: string; pictures: ContentBlock[] }> {
  const bytes = Buffer.from(String(data).replace(/^data:[^,]*,/, ""), "base64");
  const prepared = await threads.run(fileTasks.preparePicture, bytes).catch(() => "unreadable" as const);
  if (typeof prepared === "string") return { line: `[A picture that is ${prepared}]`, pictures: [] };
  // A picture in a format that the agent's `Read` tool doesn't know is saved in its converted form.
  const known = mediaTypeOf(bytes);
  const type = (known?.mimeType ?? prepared[0].type).replace("image/", "");
  const file = paths.outputFile(`picture-${randomUUID().slice(0, 8)}.${type}`);
  // A file that can't be written doesn't fail the call, since the server has done its work.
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
