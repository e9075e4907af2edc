import {
  chatStore,
  type FileBlockData,
  isLegacyToolCallId,
  legacyToolCallId,
  type StreamBlock,
} from "../../../chat";
import { fileStateStore } from "../../../edits";
import type { StreamProcessorContext } from "../types";

/** Files that the answer's text proposes. Each becomes a diff that the user can accept or reject. */
export class ProposedFiles {
  private count = 0;
  /** the text from which each edit's diff was made, by the edit's id */
  private readonly merged = new Map<string, string>();

  constructor(private readonly context: StreamProcessorContext) {}

  /** Returns the edit's id. */
  begin({ filepath, description }: FileBlockData): string | undefined {
    if (!filepath) return undefined;
    const id = this.nextId(filepath);
    void fileStateStore
      .getState()
      .streamNewFileDiff(this.keyOf(filepath, id), { editDescription: description ?? "" });
    return id;
  }

  end({ filepath, toolCallId, description, changeExplanation }: FileBlockData, text: string): void {
    if (!filepath || !toolCallId) return;
    this.merged.set(toolCallId, text);
    const { chatId } = this.context;
    const { getSessionProject, getChatStateBySession } = chatStore.getState();
    void fileStateStore.getState().mergeFileDiff(
      this.keyOf(filepath, toolCallId),
      { textToMerge: text, fileEditDescription: description ?? "", changeExplanation },
      {
        projectPath: getSessionProject(chatId) ?? "",
        selectedPaths: getChatStateBySession(chatId)?.selectedPaths ?? [],
      },
    );
  }

  /** Proposes files that are still incomplete, with the text received so far. */
  endAll(blocks: readonly StreamBlock[]): void {
    for (const block of blocks) {
      if (block.type !== "file" || !isLegacyToolCallId(block.data.toolCallId)) continue;
      const known = this.merged.get(block.data.toolCallId ?? "");
      if (known?.trim() !== block.content.trim()) this.end(block.data, block.content);
    }
  }

  /** Adds the files that an earlier request proposed. They already have their diffs. */
  takeOver(blocks: readonly StreamBlock[]): void {
    for (const block of blocks) {
      if (block.type !== "file") continue;
      this.count++;
      if (block.data.toolCallId) this.merged.set(block.data.toolCallId, block.content);
    }
  }

  private nextId = (filepath: string): string =>
    legacyToolCallId(this.context.assistantMsgId, filepath, this.count++);

  private keyOf(filepath: string, toolCallId: string) {
    const { chatId, assistantMsgId: messageId } = this.context;
    return { chatId, messageId, filepath, toolCallId };
  }
}
