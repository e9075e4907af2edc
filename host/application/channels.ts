/*
 * Answers the window's requests that concern the program as a whole: its log, version, folders,
 * documentation and problem reports. Most handlers pass the call straight on to a service or a
 * helper in this folder. Requests for which the host has nothing to do get an empty handler, and
 * features it doesn't offer go through `refuse`.
 */
import { release, tmpdir } from "node:os";
import { join } from "node:path";
import { version } from "../../package.json";
import type { RequestHandlers } from "../channels";
import { refuse } from "../channels/refuse";
import type { Chats } from "../chats/chats";
import type { KnownProjects } from "../storage/knownProjects";
import type { Log } from "../storage/log";
import { readDocsPage } from "./docs";
import { saveReport } from "./saveReport";
import { zipChat } from "./zipChat";

interface ApplicationServices {
  dataDir: string;
  docsDir: string;
  /**
   * Its `withoutSecrets` is handed on as a bare function to `zipChat` and `saveReport`, so it must
   * work without `this`.
   */
  log: Log;
  chats: Chats;
  /**
   * Turns the project named in a request into what `chats.folder` needs to find a chat.
   */
  known: KnownProjects;
}

export function applicationChannels({ dataDir, docsDir, log, chats, known }: ApplicationServices) {
  // `satisfies` checks each handler against its channel's types, while `Partial` lets this object
  // cover just some of the channels.
  const requests = {
    "logger:log": (_caller, { level, category, message, args }) => log.write(level, category, message, args),
    // Vantre's window itself drops messages below this level, so the host has nothing to do.
    "logger:setLogLevel": () => {},
    "error:getRecentLogs": (_caller, lines) => log.recent(lines),
    "error:getAppVersion": () => version,
    "error:getPlatform": () => `${process.platform} ${release()}`,
    "error:captureScreenshot": () => ({ success: false, error: "Vantre can't take pictures of its window." }),
    "error:zipChatFolderAsZip": (_caller, project, chatId) =>
      zipChat(chats.folder(known.at(project), chatId).path, log.withoutSecrets),
    "error:sendErrorReport": async (_caller, report) => ({
      success: true,
      savedIn: await saveReport(join(dataDir, "reports"), report, log.withoutSecrets),
    }),
    "selfdocs:read": (_caller, name) => readDocsPage(docsDir, name),
    "window:set-native-theme": () => {},
    "get-user-data-path": () => dataDir,
    "get-temp-path": () => tmpdir(),
    // There are no beta versions.
    "updater:apply-beta-preference": () => {},
    ...refuse("Updating from within the program", ["updater:download", "updater:restart"]),
    ...refuse("A notification of the system", ["error:showNotification"]),
    ...refuse("Opening the system's settings", [
      "system:open-screen-recording-settings",
      "system:open-accessibility-settings",
    ]),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
