import type { FileEditContent, ResponseContentItem } from "../../../../contract";
import { isLegacyToolCallId } from "../../../chat";
import { type EditOutcome, needs } from "../../needs";

/** Files that a model without tools proposes in its answer. The user accepts or rejects each. */

const OUTCOMES: Record<EditOutcome, string> = {
  made: "accepted, so the file holds it",
  madeInPart: "accepted in part, so the file holds only those changes",
  proposed: "not accepted yet, so the file is unchanged",
  failed: "couldn't be applied, so the file is unchanged",
};

/** Whether the model proposed the edit as text. Any other edit belongs to a tool call. */
const isProposal = ({ toolCallId }: FileEditContent): boolean =>
  !toolCallId || isLegacyToolCallId(toolCallId);

export const proposalsIn = (segments: readonly ResponseContentItem[] = []): FileEditContent[] =>
  segments.flatMap((segment) =>
    segment.type === "file_edit" && isProposal(segment.content) ? segment.content : [],
  );

/** A proposed file in the form in which the model wrote it. */
export const proposalText = ({ filepath, editContent }: FileEditContent): string =>
  `<file name="${filepath || "unknown"}">${editContent ?? ""}</file>`;

/** Tells the model what the user did with its proposed files. Returns "" if nothing is known. */
export function describeOutcomes(replyId: string, proposals: readonly FileEditContent[]): string {
  const lines = proposals.flatMap(({ filepath }) => {
    const outcome = needs.editOutcome(replyId, filepath);
    return outcome ? `- \`${filepath}\`: ${OUTCOMES[outcome]}` : [];
  });
  return lines.length
    ? ["<system-reminder>", "What became of the files in that answer:", ...lines, "</system-reminder>"].join(
        "\n",
      )
    : "";
}
