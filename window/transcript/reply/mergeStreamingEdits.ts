import { chatStore } from "../../chat";
import { fileStateStore, type MessageDiffState } from "../../edits";

/** Applies a reply's edits to their files' contents, one by one, while they are still being written. */
export async function mergeStreamingEdits(state: MessageDiffState | undefined): Promise<void> {
  for (const diff of [...(state?.fileDiffs ?? [])]) {
    const { diffId, status, rawSearchReplaceText: textToMerge, fileEditDescription, diffMergeResults } = diff;
    if (status !== "streaming" || diffMergeResults?.diffPartsList || !textToMerge.trim()) continue;
    const { currentPath, getChatStateBySession } = chatStore.getState();
    const { selectedPaths = [] } = getChatStateBySession(diffId.chatId) ?? {};
    await fileStateStore
      .getState()
      .mergeFileDiff(
        diffId,
        { textToMerge, fileEditDescription },
        { projectPath: currentPath, selectedPaths },
      )
      .catch(() => {});
  }
}
