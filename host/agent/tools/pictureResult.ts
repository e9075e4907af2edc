import { mkdir, writeFile } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { mediaTypeOf } from "./mediaFiles";
import { type ToolContext, ToolError, type ToolResult } from "./tool";

/**
 * Saves a screenshot in a file, and returns it as the result of a tool call. The model sees the picture once. When it
 * answers later messages, it only gets the path of the file.
 */
export async function pictureResult(
  picture: Buffer,
  caption: string,
  { paths }: Pick<ToolContext, "paths">,
  fileSize = picture.length,
): Promise<ToolResult> {
  const mimeType = mediaTypeOf(picture)?.mimeType;
  if (!mimeType) throw new ToolError("No picture was taken.");
  const name = `screenshot-${crypto.randomUUID().slice(0, 8)}.${mimeType.replace("image/", "")}`;
  const filePath = paths.outputFile(name);
  await mkdir(dirname(filePath), { recursive: true, mode: 0o700 });
  await writeFile(filePath, picture, { mode: 0o600 });
  const data = picture.toString("base64");
  const facts = { mimeType, fileName: basename(filePath), filePath, fileSize, optimizedSize: picture.length };
  return {
    raw: { type: "image", base64Data: data, ...facts, caption },
    forModel: [
      { type: "text", text: caption },
      { type: "image", source: { type: "base64", media_type: mimeType, data } },
    ],
  };
}
