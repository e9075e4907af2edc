/**
 * Vantre's windows call the host through channels, such as "git:head" and "git:stage". Here, the code for a family of
 * channels ("git:") is loaded when a window first calls one of them. Some calls are made by every window at its start.
 * They are answered without loading this code.
 */

import { existsSync } from "node:fs";
import { join } from "node:path";
import { normalizeVoiceConfig } from "../contract";
import { onFirstUse } from "./agent/tools/toolTable";
import type { Caller } from "./channels";
import { familyOnFirstUse, firstUse } from "./channels/firstUse";
import { ignore } from "./channels/refuse";
import type { ProjectFolders } from "./files/project/projectFolders";
import { openLocalModels, STOPPED } from "./localEngine/localModels";
import type { HostModels } from "./models/hostModels";
import type { Services } from "./services";
import type { AutoCommits } from "./sourceControl/autoCommit";
import { mayPlan } from "./taskGraph/tools/mayPlan";

type Needs = Services & { hostModels: HostModels; folders: ProjectFolders; autoCommits: AutoCommits };

export function laterFamilies(needs: Needs) {
  const withProfile = async () => ({ ...needs, profile: await needs.profile() });
  return [
    familyOnFirstUse(["apps:"], async () =>
      (await import("./apps/channels")).appsChannels({ ...needs, apps: await needs.apps() }),
    ),
    familyOnFirstUse(
      ["automation:", "benchmark:", "bgcmd:", "builder:", "swe-bench:"],
      async () => (await import("./benchmarks/openBenchmarks")).openBenchmarks(needs),
      // Every window sends "swe-bench:listening" at its start. If no benchmark was ever run, this message is ignored,
      // so that it doesn't load the code.
      {
        requests: {},
        messages: ignore(
          existsSync(join(needs.dataDir, "benchmarks", "runs")) ? [] : ["swe-bench:listening"],
        ),
      },
    ),
    familyOnFirstUse(["browser:"], async () =>
      (await import("./browser/channels")).browserChannels(await needs.browserTabs()),
    ),
    familyOnFirstUse(["code-map:"], async () => ({
      requests: await (await import("./codeMap/openMaps")).openMaps(needs),
      messages: {},
    })),
    familyOnFirstUse(["companion:"], async () =>
      (await import("./voice/companion/channels")).companionChannels(await withProfile()),
    ),
    familyOnFirstUse(["db:", "get-database-structure"], async () =>
      (await import("./databases/channels")).databasesChannels(needs),
    ),
    dictation(needs),
    familyOnFirstUse(["git:"], async () =>
      (await import("./sourceControl/gitChannels")).gitChannels(
        needs.callModel,
        needs.fileChanges.presentPath,
      ),
    ),
    localEngine(needs),
    mcp(needs),
    familyOnFirstUse(["profile:"], async () => {
      const services = await withProfile();
      const facts = (await import("./voice/profile/channels")).profileChannels(services);
      const firstRun = (await import("./voice/onboarding/channels")).onboardingChannels(services);
      return { requests: { ...facts.requests, ...firstRun.requests }, messages: {} };
    }),
    skills(needs),
    familyOnFirstUse(["studio:"], async () => (await import("./studio/channels")).studioChannels(needs), {
      requests: { "studio:list-projects": () => needs.studio.list() },
      messages: {},
    }),
    taskGraph(needs),
    familyOnFirstUse(["terminal:"], async () =>
      (await import("./terminals/channels")).terminalsChannels(needs),
    ),
  ] as const;
}

function dictation(needs: Needs) {
  const open = firstUse(async () => (await import("./voice/channels")).dictationChannels(needs));
  const { globalDictation } = normalizeVoiceConfig(
    needs.settings.get("voiceConfig"),
    process.platform === "darwin",
  );
  // The code is loaded at once in two cases: if a keyboard shortcut for dictating into other programs is
  // switched on, or if stored recordings still have to be turned into text.
  if (globalDictation.enabled || existsSync(join(needs.dataDir, "dictation"))) void open();
  return familyOnFirstUse(["dictation:", "global-dictation:", "realtime-"], open);
}

function localEngine(needs: Needs) {
  const localModels = openLocalModels(needs.dataDir);
  return familyOnFirstUse(
    ["local-llm:"],
    async () => (await import("./localEngine/channels")).localEngineChannels({ ...needs, localModels }),
    {
      requests: {
        "local-llm:get-state": () => localModels.getState(),
        "local-llm:get-engine-state": () => STOPPED,
        "local-llm:get-profile": localModels.getProfile,
        "local-llm:get-catalog": localModels.getSelection,
      },
      messages: {},
    },
  );
}

function mcp(needs: Needs) {
  const { agent, mcp, threads, windows } = needs;
  agent.tools.addSource(
    onFirstUse(async () =>
      (await import("./mcp/tools/mcpToolSource")).createMcpToolSource(mcp, agent.mcpRules, threads),
    ),
  );
  agent.addFilesThatRun(mcp.filesThatRun);
  agent.mcpRules.onChange(() => windows.broadcast("mcp:tools-changed"));
  return familyOnFirstUse(["mcp:"], async () => (await import("./mcp/channels")).mcpChannels(needs));
}

function skills(needs: Needs) {
  const { agent, skills, projects } = needs;
  agent.tools.addSource(
    onFirstUse(async () => (await import("./skills/skillTools")).createSkillToolSource(skills)),
  );
  return familyOnFirstUse(["skill:"], async () => (await import("./skills/channels")).skillsChannels(needs), {
    requests: {
      "skill:get-all": ({ windowId }: Caller, project?: string) =>
        skills.list(project ?? projects.of(windowId)?.folder ?? null),
      "skill:get-failed": ({ windowId }: Caller) => skills.failed(projects.of(windowId)?.folder ?? null),
      "skill:get-lockfile": ({ windowId }: Caller) => skills.lockfile(projects.of(windowId)?.folder ?? null),
      "skill:get-source-enabled": () => skills.records.sourceEnabled,
    },
    messages: {},
  });
}

function taskGraph(needs: Needs) {
  const open = firstUse(async () => (await import("./taskGraph/channels")).taskGraphChannels(needs));
  // Some chats plan tasks, and others carry them out. Both need these tools. But before this code is loaded, no chat
  // can carry out a task, so it's only loaded for a chat that may plan.
  needs.agent.tools.addSource(async (user) => (open.now || mayPlan(user) ? (await open()).tools(user) : []));
  return familyOnFirstUse(["dag:", "tdd:"], open);
}
