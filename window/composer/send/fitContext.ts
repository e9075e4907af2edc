/*
 * Measures the text and its context together against one limit and swaps terminal outputs and
 * resource contents for short notes until they fit or none is left. Each swap writes a note into a
 * local copy, and the next build reads it from there. `preparePrompt` appends the returned context
 * to the text and adds the files to the attachments.
 */
import type { FileAttachment } from "../../../contract";
import { ingestionContextFor } from "../attachments/attachmentList";
import { ingestAttachmentFile } from "../attachments/ingestAttachmentFile";
import { LARGE_TEXT_NOTE } from "../attachments/moveLargeTextToAttachment";
import { LARGE_TEXT_ATTACHMENT_CHARS } from "../attachments/uploadLimits";
import { buildContextBlocks } from "./contextBlocks";
import type { Submission } from "./submission";

/**
 * Builds the sections after the user's text. If the message is too long, its longest outputs and resources
 * are moved into files. The user's own text always stays.
 */
export async function fitContext(
  submission: Submission,
  wordsLength: number,
): Promise<{ context: string; files: FileAttachment[] }> {
  const place = ingestionContextFor(submission.chatId);
  const files: FileAttachment[] = [];
  // Copied one by one, since `replace` overwrites the text, and the submission needs the full
  // output if it goes back to the composer.
  const terminalCaptures = submission.input.terminalCaptures.map((capture) => ({ ...capture }));
  const mcpResourceMentions = submission.input.mcpResourceMentions.map((mention) => ({ ...mention }));
  const build = () =>
    buildContextBlocks({
      ...submission,
      input: { ...submission.input, terminalCaptures, mcpResourceMentions },
    });
  const parts = [
    ...terminalCaptures.map((capture) => ({
      name: "terminal-output",
      text: capture.text,
      replace: (note: string) => {
        capture.text = note;
      },
    })),
    ...mcpResourceMentions.map((mention) => ({
      name: "resource",
      text: mention.contents,
      replace: (note: string) => {
        mention.contents = note;
      },
    })),
  ].sort((a, b) => b.text.length - a.text.length);

  let context = build();
  for (const { name, text, replace } of parts) {
    // Checked again before each part, so shorter ones stay once the total is within the limit.
    // Without a media place nothing is moved, even if the context is too long.
    if (wordsLength + context.length <= LARGE_TEXT_ATTACHMENT_CHARS || !place?.media) break;
    const file = new File([text], `${name}-${files.length + 1}.txt`, { type: "text/plain" });
    const attachment = await ingestAttachmentFile(file, place);
    // Without an attachment the text stays in the context and the next longest is tried. The file
    // number is then used again.
    if (!attachment) continue;
    files.push(attachment);
    replace(`${LARGE_TEXT_NOTE} (${file.name})`);
    context = build();
  }
  return { context, files };
}
