import { join } from "node:path";
import { openAgent } from "./agent/openAgent";
import { onFirstUse } from "./agent/tools/toolTable";
import { openAppStore } from "./apps/appStore";
import { appsOnFirstUse } from "./apps/appsOnFirstUse";
import { appBuildingVariables } from "./apps/shippedFiles";
import { firstUse } from "./channels/firstUse";
import { clearLeftovers } from "./clearLeftovers";
import { withCallers } from "./codeMap/withCallers";
import { staysInside } from "./disk/followLinks";
import { createFolderPicker } from "./files/folderPicker/folderPicker";
import { openHooks } from "./hooks/openHooks";
import { openMcp } from "./mcp/openMcp";
import { expectModelCall } from "./models/answerFromThread";
import { createLocalServers } from "./models/localServers";
import { createLocalTurns } from "./models/localTurns";
import { openModelNotes } from "./models/openModelNotes";
import type { Ground } from "./openGround";
import { openRoutines } from "./routines/openRoutines";
import type { ContentServer } from "./server/contentServer";
import type { WindowAddresses } from "./server/windowAddresses";
import type { Services } from "./services";
import { openSkills } from "./skills/openSkills";
import { openStudioProjects } from "./studio/studioProjects";
import { createSpeech } from "./voice/speech/createSpeech";
import { createEnding } from "./windows/ending";
import { createTargets } from "./windows/openTargets";
import { createQuitExchange } from "./windows/quit";

interface Doors {
  content: ContentServer;
  addresses: WindowAddresses;
  /** opens the Vantre window with this id, or prints its address if the host was started with --no-window */
  showWindow(windowId: string): Promise<void>;
}

/** Opens the parts of the host and connects them. Parts that take long to load are opened when they are first used. */
export async function openServices(ground: Ground, { content, addresses, showWindow }: Doors) {
  const { dataDir, windows, tellUser, vault, settings, known, log, chats, turns } = ground;
  const modelNotes = openModelNotes(join(dataDir, "models.json"), console.error);
  const localServers = createLocalServers(modelNotes);
  const models = firstUse(async () =>
    (await import("./models/callModel")).createCallModel(
      localServers,
      (path, chatId) => chats.folder(known.at(path), chatId).media,
      (providerId) => (vault.failure ? undefined : vault.providerKey(providerId)),
    ),
  );
  const localTurns = createLocalTurns(async function* (call) {
    yield* (await models())(call);
  });
  const { callModel } = localTurns;
  // When the work on a message begins, Vantre's window first builds the request to the model. Meanwhile, the thread for
  // model calls starts.
  turns.onTurn({ admitted: expectModelCall, ended: () => {} });
  const [skills, hooks] = await Promise.all([openSkills(ground), openHooks(ground)]);
  const agent = await openAgent({
    ...ground,
    unsent: chats.unsent,
    hooks,
    // The agent's instructions refer to the documentation, so the agent may read it without asking.
    isOpenToRead: async (place, project) =>
      (await staysInside(place, ground.docsDir)) || skills.isOpenToRead(place, project),
    shellVariables: await appBuildingVariables(dataDir),
    callModel,
    beginAt: localTurns.begin,
  });
  clearLeftovers({ ...ground, agent });
  // Notifications tell a chat's model that a background task has ended. A turn takes them and adds them to its first
  // message. Once this is stored, the model needn't be told again.
  chats.onChange(({ chatId, turnToken }) => turnToken && agent.notifications.told(chatId, turnToken));
  const quit = createQuitExchange(windows);
  const ending = createEnding(quit, log);
  ending.breaksOff("generations", () => turns.runningCount);
  ending.breaksOff("backgroundTasks", () => agent.tasks.countInBackground());
  ending.before(agent.close);
  ending.before(hooks.close);
  const [studio, appStore] = await Promise.all([
    openStudioProjects(dataDir, ground.studioRoot, known, tellUser),
    openAppStore(dataDir, tellUser),
  ]);
  chats.onChange(({ project, historyRevision }) => historyRevision !== undefined && studio.touch(project));
  const routines = await openRoutines({
    ...ground,
    agent,
    owners: {
      studioState: (project) => {
        const record = studio.get(known.at(project));
        return record ? (record.archivedAt ? "archived" : "active") : null;
      },
      appState: appStore.appState,
    },
  });
  ending.before(routines.close);
  const mcp = await openMcp({
    ...ground,
    localServers,
    projectGrants: agent.projectGrants,
    mcpRules: agent.mcpRules,
    sourceOf: routines.sourceOf,
  });
  ending.before(mcp.close);
  const targets = createTargets({
    ...ground,
    async leaveStudioFor(folder) {
      // In studio mode, the window shows only studio projects and would close this folder.
      if (settings.preferences().workspaceMode !== "studio" || studio.find(known.at(folder))) return;
      await settings.set("preferences", {
        ...(settings.get("preferences") as object),
        workspaceMode: "code",
      });
    },
  });
  const { apps, gateway } = appsOnFirstUse(
    {
      ...ground,
      store: appStore,
      windowPort: addresses.port,
      contentPort: Number(new URL(content.origin).port),
      routines,
      agent,
    },
    ending,
  );
  const browserTabs = firstUse(async () => {
    const tabs = (await import("./browser/openBrowserTabs")).openBrowserTabs({ ...ground, content });
    ending.before(tabs.close);
    return tabs;
  });
  agent.tools.addSource(
    onFirstUse(async () => (await import("./browser/tools/browserTools")).browserTools(await browserTabs())),
  );
  agent.tools.addSource(onFirstUse(async () => (await import("./screen/screenTools")).screenTools()));
  agent.tools.addRule(withCallers(ground));
  const services: Services = {
    ...ground,
    browserTabs,
    startCommand: [process.execPath, process.argv[1], "--data-dir", dataDir],
    windowAddress: () => addresses.whole,
    showWindow,
    targets,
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
      return openProfile(join(dataDir, "profile.json"), tellUser, talks);
    }),
    quit,
    ending,
  };
  return { services, gateway };
}
