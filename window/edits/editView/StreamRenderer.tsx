import type { ReviewSession } from "../review/ReviewSession";
import { ReviewFileList, type ReviewFileListProps } from "../reviewViews/ReviewFileList";
import { EditFileList, type EditFileListProps } from "./EditFileList";

/** The edits of a reply, over the file-diff store, or the changes of a chat, over its review session. */
export type StreamRendererProps =
  | ({ isReviewMode?: false } & EditFileListProps)
  | ({ isReviewMode: true; fileSaveManager: ReviewSession } & Omit<ReviewFileListProps, "session">);

/** Takes the user through file edits, file by file and change by change. */
export const StreamRenderer = (props: StreamRendererProps) =>
  props.isReviewMode ? (
    <ReviewFileList {...props} session={props.fileSaveManager} />
  ) : (
    <EditFileList {...props} />
  );
