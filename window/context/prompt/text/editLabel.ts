import type { FileEditContent } from "../../../../contract";
import { isLegacyToolCallId } from "../../../chat";
import { type EditOutcome, needs } from "../../needs";
import { fileEditLabel } from "./messageText";

const PROPOSAL_LABELS: Record<EditOutcome, string> = {
  made: "File edited",
  madeInPart: "File edited, but only in the parts that the user accepted",
  proposed: "Edit proposed, but the user hasn't accepted it, so the file is unchanged",
  failed: "Edit proposed, but it couldn't be applied, so the file is unchanged",
};

/** The reply holds the edit as text, and the user decides on it. Others are made by tools. */
export const isProposal = ({ toolCallId }: FileEditContent): boolean =>
  !toolCallId || isLegacyToolCallId(toolCallId);

/** An edit in its short form, with what became of it. Whoever reads of an edit takes it for made. */
export function editLabel(replyId: string, edit: FileEditContent): string {
  const outcome = isProposal(edit) ? needs.editOutcome(replyId, edit.filepath) : undefined;
  return outcome ? `[${PROPOSAL_LABELS[outcome]}: ${edit.filepath || "unknown"}]` : fileEditLabel(edit);
}
