/*
 * Builds one group of host functions from the channel helpers passed in. Where a channel's
 * arguments suit the callers, the member is the request function itself. The other members turn
 * separate arguments into the single object that their channel takes, or adjust values first.
 * Missing optional arguments are passed on as undefined, so no defaults are chosen here.
 */
import type {
  LogLevel,
  SkillInstallScope,
  SkillScope,
  SkillSource,
  SkillSourceSwitches,
} from "../../../contract";
import { guarded, requireNonBlank } from "../blankGuard";
import type { Channels } from "../channels";

/** The window itself, the log, updates, reports, skills and the built-in documentation. */
export function applicationMembers({ request, subscription }: Channels) {
  // Created once and shared by all calls of the `log` member.
  const log = request("logger:log");
  return {
    // Extra arguments travel as one array, which is empty if there are none.
    log: (level: LogLevel, category: string, message: string, ...args: unknown[]) =>
      log({ level, category, message, args }),
    setLogLevel: (level: number, category: string) => request("logger:setLogLevel")({ level, category }),
    applyBetaUpdatePreference: request("updater:apply-beta-preference"),
    downloadUpdate: request("updater:download"),
    restartToInstallUpdate: request("updater:restart"),
    restartApp: request("error:restartApp"),
    getAppVersion: request("error:getAppVersion"),
    getPlatform: request("error:getPlatform"),
    getRecentLogs: request("error:getRecentLogs"),
    captureScreenshot: request("error:captureScreenshot"),
    sendErrorReport: request("error:sendErrorReport"),
    zipChatFolderAsZip: request("error:zipChatFolderAsZip"),
    // Both arguments are strings, so the compiler doesn't notice when they are swapped.
    showNotification: (title: string, body: string) => request("error:showNotification")({ title, body }),
    // Anything but "light" becomes "dark", including "system" and an empty text.
    setNativeTheme: (theme: string) =>
      request("window:set-native-theme")(theme === "light" ? "light" : "dark"),
    getWindowProject: request("window:get-project"),
    saveWindowProject: guarded(request("window:save-project")),
    // `held` may be of any type and is turned into a boolean: undefined gives false, but the text
    // "false" gives true.
    holdWindowProject: (project: string, held: unknown) =>
      request("window:hold-project")(requireNonBlank(project), Boolean(held)),
    clearWindowProject: request("window:clear-project"),
    isFirstWindow: request("is-first-window"),
    closeWindow: request("close-window"),
    openScreenRecordingSettings: request("system:open-screen-recording-settings"),
    openAccessibilitySettings: request("system:open-accessibility-settings"),
    getEnvVar: request("get-env-var"),
    getUserDataPath: request("get-user-data-path"),
    getTempPath: request("get-temp-path"),

    skills: {
      getAll: request("skill:get-all"),
      get: (name: string, scope?: SkillScope) => request("skill:get")({ name, scope }),
      reload: request("skill:reload"),
      getFailed: request("skill:get-failed"),
      // Passes the wanted state and not a request to flip it, so a repeated call asks for the same
      // state again.
      toggle: (name: string, scope: SkillScope, enabled: boolean) =>
        request("skill:toggle")({ name, scope, enabled }),
      invoke: (name: string, chatId: string, project?: string) =>
        request("skill:invoke")({ name, chatId, project }),
      delete: (name: string) => request("skill:delete")({ name }),
      forkToUser: (name: string) => request("skill:fork-to-user")({ name }),
      // `force` is undefined both without options and with options that don't set it.
      install: (source: SkillSource, scope: SkillInstallScope, options?: { force?: boolean }) =>
        request("skill:install")({ source, scope, force: options?.force }),
      // Unlike `delete`, this uses its own channel and can name a scope.
      uninstall: (name: string, scope?: SkillScope) => request("skill:uninstall")({ name, scope }),
      // Takes the id of the trash entry, as `purgeTrash` does, and not the skill's name.
      restoreUninstalled: (trashId: string) => request("skill:restore-uninstalled")({ trashId }),
      purgeTrash: (trashId: string) => request("skill:purge-trash")({ trashId }),
      // Identifies the skill by its file path, where `uninstall` uses the name. The scope is
      // required here.
      uninstallFailed: (filePath: string, scope: SkillScope) =>
        request("skill:uninstall-failed")({ filePath, scope }),
      searchRegistry: (query: string, limit?: number) => request("skill:search-registry")({ query, limit }),
      getReadmePreview: (ownerRepo: string, slug: string, ref?: string) =>
        request("skill:get-readme-preview")({ ownerRepo, slug, ref }),
      getLockfile: request("skill:get-lockfile"),
      parseSource: (input: string) => request("skill:parse-source")({ input }),
      chooseFolder: request("skill:choose-folder"),
      getSourceEnabled: request("skill:get-source-enabled"),
      // The switches stay together under one key, so the channel gets `{ sourceEnabled: { ... } }`
      // and not the switches themselves.
      setSourceEnabled: (sourceEnabled: SkillSourceSwitches) =>
        request("skill:set-source-enabled")({ sourceEnabled }),
      onUpdated: subscription("skills:updated"),
    },
    vantreDocs: { read: guarded(request("selfdocs:read")) },
  };
}
