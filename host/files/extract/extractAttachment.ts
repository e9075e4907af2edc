import { extname } from "node:path";
import type { ExtractedImageRef, ExtractionRequest, ExtractionResult } from "../../../contract";
import type { KnownProjects } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import type { Media } from "../media/media";
import { fileTasks } from "../threadTasks";

/** Reads an attached document and stores its text with the chat. It returns failures instead of throwing them. */
export async function extractAttachment(
  { data, sourcePath, ext, fileName, renderPdfPages, save }: ExtractionRequest,
  { threads, media, known }: { threads: Threads; media: Media; known: Pick<KnownProjects, "at"> },
): Promise<ExtractionResult> {
  const source = sourcePath ?? data;
  if (!source) return { ok: false, code: "NO_FILE", message: `${fileName} came without its content.` };
  const extension = (ext || extname(fileName)).replace(/^\./, "").toLowerCase();
  try {
    const { text, pageCount, warnings } = await threads.run(fileTasks.readDocument, source, extension);
    // The text of old PowerPoint files can't be read. Without this error, the model would get an empty text.
    if (extension === "ppt") return { ok: false, code: "OLD_FORMAT", message: `${fileName}: ${warnings[0]}` };
    const textRef =
      save && text
        ? (
            await media.saveBytes(
              known.at(save.projectPath),
              save.chatId,
              Buffer.from(text),
              `${fileName}.txt`,
              "text/plain",
            )
          ).mediaRef
        : undefined;
    const imageRefs: ExtractedImageRef[] = [];
    if (save && renderPdfPages && extension === "pdf") {
      // If the pages can't be drawn, the text is still useful.
      const pictures = await threads.run(fileTasks.renderPdfPages, source).catch(() => []);
      for (const [place, picture] of pictures.entries()) {
        const index = place + 1;
        const mime = "image/jpeg";
        const { mediaRef } = await media.saveBytes(
          known.at(save.projectPath),
          save.chatId,
          picture,
          `${fileName}-page-${index}.jpg`,
          mime,
        );
        imageRefs.push({ mediaRef, mime, index, source: `page-${index}` });
      }
      if (pictures.length < (pageCount ?? 0))
        warnings.push(`Only the first ${pictures.length} of ${pageCount} pages were made into pictures.`);
    }
    return {
      ok: true,
      text,
      textChars: text.length,
      ...(pageCount === undefined ? {} : { pageCount }),
      warnings,
      saved: { ...(textRef ? { textRef } : {}), imageRefs },
    };
  } catch (error) {
    const { message } = error as Error;
    // The host has no access to the file. After this answer, Vantre's window sends the file's content instead of its
    // path.
    if (sourcePath && /EACCES|EPERM/.test(message)) return { ok: false, code: "FORBIDDEN", message };
    return {
      ok: false,
      code: "UNREADABLE",
      message: `${fileName} can't be read. It may be damaged or protected by a password.`,
    };
  }
}
