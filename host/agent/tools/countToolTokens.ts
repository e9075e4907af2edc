import type { ToolTokensQuery } from "../../../contract";
import type { Chats } from "../../chats/chats";
import { fileTasks } from "../../files/threadTasks";
import type { Threads } from "../../threads/threads";
import type { ToolTable } from "./toolTable";

/** Tells what the tools of a request would take in the model's window. */
export function countToolTokens(tools: ToolTable, chats: Chats, threads: Threads) {
  const counted = new Map<string, Promise<number>>();
  return async (query: ToolTokensQuery = {}): Promise<number> => {
    const { projectDir, chatId, modelPreset, contextWindow, disableDAGTools, skillSearch } = query;
    const record = projectDir && chatId ? await chats.record(projectDir, chatId) : null;
    const mode = record?.permissionMode ?? chats.newChatMode();
    const offered = await tools.offer({
      projectDir,
      chatId,
      mode: () => mode,
      preset: modelPreset ?? { max_tokens: contextWindow },
      options: { disableDAGTools, skillSearch },
    });
    const text = JSON.stringify(
      offered.map(({ name, description, notes, parameters }) => ({ name, description, notes, parameters })),
    );
    const known = counted.get(text) ?? threads.run(fileTasks.countTokens, text);
    counted.clear();
    counted.set(text, known);
    known.catch(() => counted.delete(text));
    return known;
  };
}
