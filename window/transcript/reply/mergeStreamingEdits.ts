import { chatStore } from "../../chat";
import { fileStateStore, type MessageDiffState } from "../../edits";

/** Computes what the edits in a reply's text would change, while the text still arrives. Writes no file. */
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
