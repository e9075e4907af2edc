import { describeMode, describeReview, describeTaskNews, PermissionMode } from "../../../contract";
import type { Caller } from "../../channels";
import type { FileChanges } from "../../fileChanges/fileChanges";
import type { ChatPaths } from "../paths/chatPaths";
import type { Notifications } from "../tasks/notifications";

/** in characters, for each task; the whole report lies in its file */
const MOST_TOLD = 6000;

interface Turn {
  chatId: string;
  token: string;
  page: Caller;
  paths: Pick<ChatPaths, "label">;
  mode(): PermissionMode;
}

/** Begins a turn's news. The returned function tells what has happened beside the turn since its last call. */
export const createTurnNews =
  ({ notifications, fileChanges }: { notifications: Notifications; fileChanges: FileChanges }) =>
  ({ chatId, token, page, paths, mode }: Turn) => {
    const onlyReads = () => mode() === PermissionMode.ReadOnly;
    let told = onlyReads();
    return async (): Promise<string> => {
      const reviewed = await fileChanges.takeNews(chatId);
      const tasks = notifications.drain(chatId, token, page);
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
