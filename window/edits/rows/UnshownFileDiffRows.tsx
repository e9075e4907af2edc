import { dedupeFileDiffs, fileDiffKey } from "../../chat";
import type { FileDiff } from "../fileDiffs/types";
import { FileDiffRowEntry, type FileDiffRowsProps } from "./FileDiffRowEntry";

interface UnshownProps extends FileDiffRowsProps {
  fileDiffs: readonly FileDiff[] | null | undefined;
  /** keys of the rows that stand among the reply's segments */
  inlineRenderedDiffKeys: ReadonlySet<string>;
  contentToolCallIds: ReadonlySet<string>;
  sessionId?: string;
}

/** The edits that no segment of the reply shows. */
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
