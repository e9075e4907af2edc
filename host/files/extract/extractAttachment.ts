import { extname } from "node:path";
import type { ExtractionRequest, ExtractionResult } from "../../../contract";
import type { Threads } from "../../threads/threads";
import type { Media } from "../media/media";

/** Reads an attached document and keeps its text with the chat. A failure is an answer, for the user to read. */
export async function extractAttachment(
  { data, sourcePath, ext, fileName, save }: ExtractionRequest,
  { threads, media }: { threads: Threads; media: Media },
): Promise<ExtractionResult> {
  const source = sourcePath ?? data;
  if (!source) return { ok: false, code: "NO_FILE", message: `${fileName} came without its content.` };
  const extension = (ext || extname(fileName)).replace(/^\./, "").toLowerCase();
  try {
    const { text, pageCount, warnings } = await threads.run("readDocument", source, extension);
    const textRef =
      save && text
        ? (
            await media.saveBytes(
              save.projectPath,
              save.chatId,
              Buffer.from(text),
              `${fileName}.txt`,
              "text/plain",
            )
          ).mediaRef
        : undefined;
    return {
      ok: true,
      text,
      textChars: text.length,
      ...(pageCount === undefined ? {} : { pageCount }),
      warnings,
      saved: { ...(textRef ? { textRef } : {}), imageRefs: [] },
    };
  } catch (error) {
    const { message } = error as Error;
    // The window then sends the file's bytes.
    if (sourcePath && /EACCES|EPERM/.test(message)) return { ok: false, code: "FORBIDDEN", message };
    return {
      ok: false,
      code: "UNREADABLE",
      message: `${fileName} can't be read. It may be damaged or protected by a password.`,
    };
  }
}
