import { statSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { LogCategory } from "../contract";
import { openAgent } from "./agent/openAgent";
import { onFirstUse } from "./agent/tools/toolTable";
import { openAppStore } from "./apps/appStore";
import { appsOnFirstUse } from "./apps/appsOnFirstUse";
import { appBuildingVariables } from "./apps/shippedFiles";
import { firstUse } from "./channels/firstUse";
import { OpenChats } from "./chats/openChats";
import { UnsentMessages } from "./chats/unsentMessages";
import { withCallers } from "./codeMap/withCallers";
import { createHandlers } from "./families";
import { createFileChanges } from "./fileChanges/fileChanges";
import { createFolderPicker } from "./files/folderPicker/folderPicker";
import { createMedia } from "./files/media/media";
import { openHooks } from "./hooks/openHooks";
import { announce, type OpenRequest } from "./instance";
import { openMcp } from "./mcp/openMcp";
import { expectModelCall } from "./models/answerFromThread";
import { createLocalServers } from "./models/localServers";
import type { CallModel } from "./models/modelCall";
import { openModelNotes } from "./models/openModelNotes";
import type { Options } from "./options";
import { openRoutines } from "./routines/openRoutines";
import { startContentServer } from "./server/contentServer";
import { createDispatch } from "./server/dispatch";
import { startWindowServer } from "./server/windowServer";
import { openSettings } from "./settings/openSettings";
import { openVault } from "./settings/openVault";
import { renameRecentProject } from "./settings/recentProjects";
import { openSkills } from "./skills/openSkills";
import { readStart } from "./startReads";
import { bringUpToDate } from "./storage/formats";
import { openKnownProjects } from "./storage/knownProjects";
import { type Log, openLog } from "./storage/log";
import { realFolder } from "./storage/realFolder";
import { openSeals } from "./storage/seals";
import { openStudioProjects } from "./studio/studioProjects";
import { createThreads } from "./threads/threads";
import { OpenTurns } from "./turns/openTurns";
import { createSpeech } from "./voice/speech/createSpeech";
import type { EarlyWindow } from "./windows/earlyWindow";
import { createEnding } from "./windows/ending";
import { prepareAppWindow } from "./windows/openBrowser";
import { createTargets } from "./windows/openTargets";
import { createQuitExchange } from "./windows/quit";
import { createTellUser } from "./windows/tellUser";
import { FIRST_WINDOW, openWindowProjects } from "./windows/windowProjects";
import { Windows } from "./windows/windows";

/** The folder of the program itself: this file is built into its dist/host/. */
const PROGRAM = join(dirname(fileURLToPath(import.meta.url)), "..", "..");

/** Puts the program together behind a server that has its port already. */
export async function openHost(
  { dataDir, target, openWindow }: Options,
  server: Server,
  earlyWindow: EarlyWindow | null,
): Promise<void> {
  const folders = {
    dataDir,
    docsDir: join(PROGRAM, "docs"),
    skillsDir: join(dataDir, "skills"),
    commandsDir: join(dataDir, "commands"),
    shippedSkillsDir: join(PROGRAM, "skills"),
    shippedCommandsDir: join(PROGRAM, "commands"),
  };
  const windows = new Windows();
  const tellUser = createTellUser(windows);
  await bringUpToDate(dataDir);
  const [vault, seals, settings] = await Promise.all([
    openVault(join(dataDir, "keys")),
    openSeals(dataDir),
    openSettings(join(dataDir, "settings.json"), tellUser),
    mkdir(folders.skillsDir, { recursive: true }),
    mkdir(folders.commandsDir, { recursive: true }),
  ]);
  if (vault.failure) tellUser(vault.failure);
  const known = await openKnownProjects({
    dataDir,
    seals,
    reportDamage: tellUser,
  });
  known.onLeft(({ folder }, left) => {
    renameRecentProject(settings, left, folder).catch((error: Error) => tellUser(error.message));
  });
  const projects = await openWindowProjects(join(dataDir, "windows.json"), {
    windows,
    known,
    reportDamage: tellUser,
  });
  const log = openLog(join(dataDir, "logs", "vantre.log"), vault.secrets);
  const chats = new OpenChats({
    profile: "default",
    newChatMode: () => settings.preferences().lastChosenPermissionMode,
    unsent: new UnsentMessages(join(dataDir, "unsent-messages"), windows, tellUser),
    seals,
    homes: {
      path: join(dataDir, "chat-homes.json"),
      known,
      moved: (...chats) => fileChanges.follow(...chats),
    },
    reportDamage: tellUser,
  });
  const threads = createThreads();
  const media = createMedia(chats, threads);
  const turns = new OpenTurns(windows);

  const fileChanges = createFileChanges({
    dataDir,
    windows,
    threads,
    commitsByHand: () => !settings.preferences().autoCommitEnabled,
    reportDamage: tellUser,
  });
  turns.onTurn({
    admitted: ({ chatId, userPrompt }) => {
      if (userPrompt !== undefined) fileChanges.beginReply(chatId);
    },
    ended: () => {},
  });
  chats.onChange(({ chatId, isRemoved, isMoved }) => {
    if (isRemoved && !isMoved) fileChanges.forget(chatId).catch((error: Error) => tellUser(error.message));
  });
  const modelNotes = openModelNotes(join(dataDir, "models.json"), console.error);
  const localServers = createLocalServers(modelNotes);
  const models = firstUse(async () =>
    (await import("./models/callModel")).createCallModel(
      localServers,
      (project, chatId) => chats.folder(project, chatId).media,
      (providerId) => (vault.failure ? undefined : vault.providerKey(providerId)),
    ),
  );
  const callModel: CallModel = async function* (call) {
    yield* (await models())(call);
  };
  // The window still has to write the request, and meanwhile the thread loads.
  turns.onTurn({ admitted: expectModelCall, ended: () => {} });
  const [skills, hooks] = await Promise.all([
    openSkills({ ...folders, known, windows, threads, projects, reportDamage: tellUser }),
    openHooks({ dataDir, known, settings, log, reportDamage: tellUser }),
  ]);
  const agent = await openAgent({
    hooks,
    isOpenToRead: skills.isOpenToRead,
    shellVariables: await appBuildingVariables(dataDir),
    dataDir,
    known,
    windows,
    settings,
    vault,
    threads,
    chats,
    turns,
    fileChanges,
    callModel,
    reportDamage: tellUser,
  });
  const mcp = await openMcp({
    dataDir,
    known,
    localServers,
    windows,
    projects,
    vault,
    projectGrants: agent.projectGrants,
    mcpRules: agent.mcpRules,
    reportDamage: tellUser,
  });
  turns.onTurn({
    admitted: () => {},
    ended: ({ chatId, token, page }) => windows.has(page.pageId) && agent.notifications.heard(chatId, token),
  });
  const quit = createQuitExchange(windows);
  const ending = createEnding(quit, log);
  ending.breaksOff("generations", () => turns.runningCount);
  ending.breaksOff("backgroundTasks", () => agent.tasks.countInBackground());
  ending.before(agent.close);
  ending.before(mcp.close);
  ending.before(hooks.close);
  const studioRoot = process.env.VANTRE_STUDIO_ROOT || join(homedir(), "Vantre Studio");
  const [studio, appStore] = await Promise.all([
    openStudioProjects(dataDir, studioRoot, known, tellUser),
    openAppStore(dataDir, tellUser),
  ]);
  chats.onChange(({ project, historyRevision }) => historyRevision !== undefined && studio.touch(project));
  const routines = await openRoutines({
    dataDir,
    known,
    windows,
    projects,
    chats,
    turns,
    agent,
    vault,
    log,
    owners: {
      studioState: (project) => {
        const record = studio.get(project);
        return record ? (record.archivedAt ? "archived" : "active") : null;
      },
      appState: appStore.appState,
    },
    tellUser,
  });
  ending.before(routines.close);
  const targets = createTargets({
    windows,
    projects,
    known,
    turns,
    async makeRoomFor(folder) {
      // The studio shows its own projects only, and would close any other.
      if (settings.preferences().workspaceMode !== "studio" || studio.find(folder)) return;
      await settings.set("preferences", {
        ...(settings.get("preferences") as object),
        workspaceMode: "code",
      });
    },
  });
  const content = await startContentServer(projects.opened);
  const { apps, gateway } = appsOnFirstUse(
    {
      dataDir,
      store: appStore,
      windowPort: (server.address() as AddressInfo).port,
      contentPort: Number(new URL(content.origin).port),
      windows,
      threads,
      vault,
      routines,
      agent,
    },
    ending,
  );
  const browserTabs = firstUse(async () => {
    const tabs = (await import("./browser/openBrowserTabs")).openBrowserTabs({
      dataDir,
      windows,
      projects,
      content,
      settings,
    });
    ending.before(tabs.close);
    return tabs;
  });
  agent.tools.addSource(
    onFirstUse(async () => (await import("./browser/tools/browserTools")).browserTools(await browserTabs())),
  );
  agent.tools.addSource(onFirstUse(async () => (await import("./screen/screenTools")).screenTools()));
  agent.tools.addRule(withCallers({ dataDir, known, threads }));
  const findHandler = createHandlers({
    ...folders,
    browserTabs,
    startCommand: [process.execPath, process.argv[1], "--data-dir", dataDir],
    windows,
    windowAddress: () => address,
    known,
    showWindow: async (id) => (openWindow ? show(id) : console.log(`Open: ${address}?window=${id}`)),
    projects,
    targets,
    settings,
    vault,
    chats,
    media,
    turns,
    agent,
    skills,
    mcp,
    hooks,
    picker: createFolderPicker(windows),
    routines,
    callModel,
    modelNotes,
    localServers,
    studio,
    apps,
    speech: createSpeech(settings, vault, localServers),
    profile: firstUse(async () => {
      const { openTalks } = await import("./voice/profile/openTalks");
      const talks = openTalks(join(dataDir, "companion-talks"), settings, known);
      const { openProfile } = await import("./voice/profile/openProfile");
      return openProfile(join(dataDir, "profile.json"), tellUser, talks, known);
    }),
    log,
    quit,
    ending,
    threads,
    fileChanges,
  });

  const hostKey = seals(realFolder(dataDir)).make("host", "");
  const windowServer = startWindowServer({
    server,
    earlyWindow,
    hostKey,
    gateway,
    root: join(PROGRAM, "dist", "window"),
    windows,
    content,
    reportFailure: (error) => log.error(LogCategory.MAIN, "A page couldn't be served: {}", error),
    startReads: () => readStart({ ...folders, hasTarget: Boolean(target), settings, vault }),
    receive: createDispatch(
      findHandler,
      (to, frame) => windows.answer(to, frame),
      (channel, error) => log.error(LogCategory.IPC, "{} failed: {}", channel, error),
    ),
    saveMedia: media.attach,
    open: async (request) => {
      const { target, openWindow } = JSON.parse(request) as OpenRequest;
      const windowId = await targets.open(target);
      if (windowId && openWindow) show(windowId);
      return windowId ? `${address}?window=${windowId}` : address;
    },
  });
  const { address } = windowServer;
  for (const opened of [address, content.address]) log.hide(opened);
  const show = (windowId: string) =>
    prepareAppWindow(windowServer.addressForOnce(windowId), join(dataDir, "browser"), windowId)
      .then((open) => open())
      .catch(() =>
        console.error(
          "No window could be opened. Install Chromium or a browser of its kind, or open the address above.",
        ),
      );

  windows.onWindowClosed(() => {
    if (!openWindow || !windows.areAllClosed()) return;
    if (!settings.appBehavior().minimizeToTray) return void ending.whenDone(() => windows.areAllClosed());
    console.error("Every window is closed. Vantre goes on running; start it again to get a window back.");
  });
  ending.before(await announce(dataDir, { address, hostKey }));
  ending.before(windowServer.close);
  ending.before(content.close);
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
    process.on(signal, () => void ending.request(signal));
  keepRunningAfterErrors(log);

  if (target && statSync(target).isDirectory()) await targets.startWith(target);
  else if (target) targets.openFile(target);
  routines.start(address);
  console.log(`Ready: ${address}`);
  if (openWindow) void showWindows(projects.windows());

  /** The others follow when the first is there: browsers that start at the same time get into a tangle. */
  async function showWindows([first = FIRST_WINDOW, ...others]: string[]): Promise<void> {
    let hasCome = false;
    const stop = windows.onPageReady(({ role }) => {
      if (role !== "main") return;
      hasCome = true;
      stop();
      others.forEach(show);
    });
    if (!(await earlyWindow?.becomes(first))) return show(first);
    await earlyWindow?.closed;
    // Nothing else tells of a window that was closed while it was empty.
    if (!hasCome) windows.noteBrowserEnd(first);
  }
}

/** A fault in one corner must not end the commands and agents that work elsewhere. */
function keepRunningAfterErrors(log: Log): void {
  // A terminal that was closed can't show anything any more.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
  for (const kind of ["uncaughtException", "unhandledRejection"] as const)
    process.on(kind, (error: unknown) => {
      log.error(LogCategory.MAIN, "Unexpected: {}", error);
      console.error(error);
    });
}
