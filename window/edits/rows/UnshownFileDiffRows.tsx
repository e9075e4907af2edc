import { dedupeFileDiffs, fileDiffKey } from "../../chat";
import type { FileDiff } from "../fileDiffs/types";
import { FileDiffRowEntry, type FileDiffRowsProps } from "./FileDiffRowEntry";

interface UnshownProps extends FileDiffRowsProps {
  fileDiffs: readonly FileDiff[] | null | undefined;
  /** keys of the edits whose rows are already shown within the reply's text */
  inlineRenderedDiffKeys: ReadonlySet<string>;
  contentToolCallIds: ReadonlySet<string>;
  sessionId?: string;
}

/** The edits that aren't shown within the reply's text. */
export const unshownFileDiffs = ({
  fileDiffs,
  inlineRenderedDiffKeys,
  contentToolCallIds,
  isLatestMessage,
}: Pick<
  UnshownProps,
  "fileDiffs" | "inlineRenderedDiffKeys" | "contentToolCallIds" | "isLatestMessage"
>): FileDiff[] =>
  dedupeFileDiffs(fileDiffs, inlineRenderedDiffKeys, contentToolCallIds).filter(
    ({ status }) => !isLatestMessage || (status !== "streaming" && status !== "merging"),
  );

export function UnshownFileDiffRows(props: UnshownProps) {
  return unshownFileDiffs(props).map((diff) => (
    <FileDiffRowEntry
      key={fileDiffKey(diff.diffId.filepath, diff.diffId.toolCallId)}
      {...props}
      diff={diff}
    />
  ));
}
