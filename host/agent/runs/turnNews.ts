import { describeReview, describeTaskNews } from "../../../contract";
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
}

/** Answers what has happened beside a running turn since it was last asked: the next request tells it. */
export const createTurnNews =
  ({ notifications, fileChanges }: { notifications: Notifications; fileChanges: FileChanges }) =>
  async ({ chatId, token, page, paths }: Turn): Promise<string> => {
    const reviewed = await fileChanges.takeNews(chatId);
    const tasks = notifications.drain(chatId, token, page);
    return [...tasks.map((task) => describeTaskNews(task, MOST_TOLD)), describeReview(reviewed, paths.label)]
      .filter(Boolean)
      .join("\n\n");
  };
