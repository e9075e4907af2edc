import { describeMode, describeReview, describeTaskNews, PermissionMode } from "../../../contract";
import type { Caller } from "../../channels";
import type { FileChanges } from "../../fileChanges/fileChanges";
import type { ChatPaths } from "../paths/chatPaths";
import type { Notifications } from "../tasks/notifications";

/** The model gets at most this many characters of a background task's result. The whole result is in a file. */
const MOST_TOLD = 6000;

interface Turn {
  chatId: string;
  token: string;
  page: Caller;
  paths: Pick<ChatPaths, "label">;
  mode(): PermissionMode;
}

/**
 * While the model writes a reply in a chat, the user can accept or revert its changes to files, or change the chat's
 * permission mode. Background tasks can end, too. This creates a function that describes such news for the model. Each
 * call returns what has happened since the call before.
 */
export const createTurnNews =
  ({ notifications, fileChanges }: { notifications: Notifications; fileChanges: FileChanges }) =>
  ({ chatId, token, page, paths, mode }: Turn) => {
    const onlyReads = () => mode() === PermissionMode.ReadOnly;
    let told = onlyReads();
    return async (): Promise<string> => {
      const reviewed = await fileChanges.takeNews(chatId);
      const tasks = notifications.drain(chatId, token, page);
      // These become part of a tool's result, which is recorded at once.
      notifications.told(chatId, token);
      const isNewMode = told !== onlyReads();
      told = onlyReads();
      return [
        isNewMode ? describeMode(told) : "",
        ...tasks.map((task) => describeTaskNews(task, MOST_TOLD)),
        describeReview(reviewed, paths.label),
      ]
        .filter(Boolean)
        .join("\n\n");
    };
  };
