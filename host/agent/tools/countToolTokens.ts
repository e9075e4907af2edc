/*
 * Counts the tokens that the tools offered to a chat take up. The tools are turned into one text,
 * which is counted in a thread, and the promise of the latest count is kept under that text.
 */
import type { ToolTokensQuery } from "../../../contract";
import type { Chats } from "../../chats/chats";
import { fileTasks } from "../../files/threadTasks";
import type { KnownProjects } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import type { ToolTable } from "./toolTable";

export function countToolTokens(
  tools: ToolTable,
  chats: Chats,
  known: Pick<KnownProjects, "at">,
  threads: Threads,
) {
  const counted = new Map<string, Promise<number>>();
  return async (query: ToolTokensQuery = {}): Promise<number> => {
    const { projectDir, chatId, modelPreset, contextWindow, disableDAGTools, skillSearch } = query;
    const project = projectDir ? known.at(projectDir) : undefined;
    const record = project && chatId ? await chats.record(project, chatId) : null;
    // Without a stored chat, the mode of a new chat decides what is offered.
    const mode = record?.permissionMode ?? chats.newChatMode();
    const offered = await tools.offer({
      project,
      chatId,
      mode: () => mode,
      preset: modelPreset ?? { max_tokens: contextWindow },
      options: { disableDAGTools, skillSearch },
    });
    const text = JSON.stringify(
      offered.map(({ name, description, notes, parameters }) => ({ name, description, notes, parameters })),
    );
    const counting = counted.get(text) ?? threads.run(fileTasks.countTokens, text);
    // The promise was fetched above, so clearing drops only older texts. Calls with the same text
    // share one count, even while it is still running.
    counted.clear();
    counted.set(text, counting);
    // A failed count isn't kept, so the next call tries again. The caller still gets the error.
    counting.catch(() => counted.delete(text));
    return counting;
  };
}
