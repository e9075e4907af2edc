import { isAbsolute, join } from "node:path";
import {
  type ChatModelConfig,
  type ChatModes,
  type DecisionMaps,
  isRecord,
  type PersistedWorkflowState,
  type SavedDagState,
  type SavedTabState,
} from "../../contract";
import type { RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import { staysInside } from "../disk/followLinks";
import type { KnownProjects, Project } from "../storage/knownProjects";
import type { Seal } from "../storage/seals";
import { type Fields, soundFields } from "../storage/shapes";
import { isFileName } from "./chatFolder";
import { keepEdits, readEdits } from "./decidedEdits";
import { inPlaceOf } from "./movedProjects";
import type { OpenChats } from "./openChats";

const TEST_PLAN = "__test_plan";

const MODEL_CONFIG: Fields = {
  "mainModel?": { "provider_id?": "string", "model_id?": "string" },
  "mainModelName?": "string",
  "mainModelFile?": "string",
  "reasoningEffort?": "string",
};
const MODES: Fields = { "workflowMode?": "string", "studioMode?": "string", "workspaceMode?": "string" };
const TAB: Fields = {
  id: "string",
  type: "string",
  "title?": "string",
  "chatId?": "string",
  "paneId?": "string",
  "filePath?": "string",
  "url?": "string",
};
const LAYOUT: Fields = {
  tabs: [TAB],
  groups: [{ id: "string", "name?": "string", "color?": "string" }],
  "activeTabId?": "string",
  activePaneId: "string",
  activeTabIdByPane: {},
  dockedBrowserTabs: { "*": "string" },
  closedTabStack: [{}],
};

const isPaneTree = (node: unknown): boolean =>
  isRecord(node) &&
  typeof node.id === "string" &&
  (node.type === "leaf" || (node.type === "split" && isPaneTree(node.first) && isPaneTree(node.second)));

/**
 * Returns the stored layout of the Vantre windows that show a project, but leaves out its damaged parts. If a window
 * got these, it couldn't start.
 */
function soundLayout(stored: unknown): Partial<SavedTabState> | null {
  if (!isRecord(stored)) return null;
  const { paneTree, ...others } = soundFields(stored, LAYOUT);
  return (isPaneTree(paneTree) ? { ...others, paneTree } : others) as Partial<SavedTabState>;
}

/** The keys are message ids. */
type WorkflowStates = Record<string, PersistedWorkflowState>;
/**
 * The state of the agent's work is stored for this many messages of a chat. Older states aren't needed, since the agent
 * only continues from the latest.
 */
const KEPT_WORKFLOWS = 10;

async function isHarmlessTab(tab: unknown, projectDir: string): Promise<boolean> {
  if (!isRecord(tab)) return false;
  const { type, filePath } = tab;
  if (type !== "file") return type === "chat";
  return typeof filePath === "string" && isAbsolute(filePath) && staysInside(filePath, projectDir);
}

/**
 * Answers the requests with which Vantre's windows store and read what belongs to a chat or project but isn't a
 * message, such as plans and layouts.
 */
export function sideRecordChannels(chats: OpenChats, known: KnownProjects) {
  const records = chats.sideRecords;
  const at = (project: Project, chatId: string, ...names: string[]) => {
    if (!names.every(isFileName)) throw new Error(`"${names.join("/")}" can't name a record.`);
    return join(chats.folder(project, chatId).path, "records", ...names);
  };
  const readOr =
    <Empty>(name: string, empty: Empty, shape?: Fields) =>
    async (_caller: unknown, project: Project, chatId: string) =>
      ((await records.read(at(project, chatId, `${name}.json`), shape)) ?? empty) as Empty;
  /**
   * Runs `store`, which writes a file in the chat's folder. If the chat has been deleted meanwhile, `store` has made
   * the folder anew, so the folder is removed again.
   */
  const storeFor = async (project: Project, chatId: string, store: () => Promise<true>): Promise<true> => {
    await store();
    if ((await chats.of(project)).isDeleted(chatId)) await chats.clearRemains(project, chatId);
    return true;
  };
  const save = (name: string) => (_caller: unknown, project: Project, chatId: string, value: unknown) =>
    storeFor(project, chatId, () => records.write(at(project, chatId, `${name}.json`), value));
  const clear = (name: string) => (_caller: unknown, project: Project, chatId: string) =>
    records.write(at(project, chatId, `${name}.json`), null);

  /**
   * Some records could do harm if they came from somebody else, for example with a cloned project. So Vantre stores
   * them with a seal that nobody else can make. If a record has no valid seal, `harmless` gets it, and returns only
   * what can do no harm.
   */
  const sealed = <Value>(path: string, seal: Seal, harmless: (value: unknown) => Value | Promise<Value>) => ({
    save: (value: unknown) => records.write(path, value, seal),
    read: async () => {
      const { value, isOwn } = await records.readSealed(path, seal);
      return isOwn ? (value as Value) : harmless(value);
    },
  });
  /**
   * The tasks that a chat has planned for other agents. These agents may do everything without asking. So a forged plan
   * could run any command.
   */
  const taskGraph = (project: Project, chatId: string) =>
    sealed<SavedDagState | null>(at(project, chatId, "task-graph.json"), chats.seal(project), () => null);

  /**
   * Returns the path of the file with an approved plan. `key` is the chat's id. For a test plan, `TEST_PLAN` follows
   * the id.
   */
  const plan = (project: Project, key: string) =>
    key.endsWith(TEST_PLAN)
      ? at(project, key.slice(0, -TEST_PLAN.length), "test-plan.json")
      : at(project, key, "plan.json");
  const workflows = (project: Project, chatId: string) => at(project, chatId, "workflows.json");
  /** The files that the user selected for the chat. A forged list could send private files to the model. */
  const selectedPaths = (project: Project, chatId: string) =>
    sealed(at(project, chatId, "selected-paths.json"), chats.seal(project), async (stored) => {
      const paths = Array.isArray(stored) ? stored.map(String).filter(isAbsolute) : [];
      const inside = await Promise.all(paths.map((path) => staysInside(path, project.folder)));
      return paths.filter((_path, index) => inside[index]);
    });
  /** The tabs of the project's windows. A forged tab could run scripts or read a file as soon as it's restored. */
  const layout = (project: Project, mode = "code") =>
    sealed<Partial<SavedTabState> | null>(
      join(chats.projectFolder(project), mode === "studio" ? "layout-studio.json" : "layout.json"),
      chats.seal(project),
      async (stored) => {
        if (!isRecord(stored) || !Array.isArray(stored.tabs)) return null;
        const harmless = await Promise.all(stored.tabs.map((tab) => isHarmlessTab(tab, project.folder)));
        return {
          ...stored,
          tabs: stored.tabs.filter((_tab, index) => harmless[index]),
          dockedBrowserTabs: {},
          closedTabStack: [],
        };
      },
    );

  /**
   * If a project's folder has been renamed, its windows use the old path until they are reloaded. This replaces the old
   * path in what such a window sends.
   */
  const withPresentNames = <Value>(value: Value, given: string): Value => {
    const { folder } = known.at(given);
    return folder === given ? value : JSON.parse(inPlaceOf(given, folder)(JSON.stringify(value)));
  };

  const requests = inProject(known, {
    "chat:save-branch-selections": save("branch-selections"),
    "chat:get-branch-selections": readOr("branch-selections", {}),
    "chat:get-selected-paths": async (_caller, project, chatId) => {
      await chats.of(project);
      return (await selectedPaths(project, chatId).read()) ?? [];
    },
    "chat:save-chat-file-diffs": (_caller, project, chatId, changes) =>
      keepEdits(chats, project, chatId, changes),
    "chat:get-chat-file-diffs": (_caller, project, chatId) => readEdits(chats, project, chatId),
    "chat:clear-chat-file-diffs": clear("file-diffs"),
    "chat:save-dag-state": async (caller, project, chatId, state) => {
      if (chats.plans.isElsewhere(caller, chatId) || !(await chats.record(project, chatId))) return false;
      await taskGraph(project, chatId).save(state);
      chats.plans.noteChange(chatId, caller);
      return true;
    },
    "chat:get-dag-state": async (_caller, project, chatId) => {
      // If the project was moved to another folder, `chats.of` first corrects the paths in this record.
      await chats.of(project);
      return taskGraph(project, chatId).read();
    },
    "chat:save-model-config": save("model-config"),
    "chat:get-model-config": readOr<ChatModelConfig | null>("model-config", null, MODEL_CONFIG),
    "chat:save-modes": save("modes"),
    "chat:get-modes": readOr<ChatModes>("modes", {}, MODES),
    "chat:save-save-state": save("save-state"),
    "chat:get-save-state": readOr<DecisionMaps | null>("save-state", null),
    "chat:save-chat-blocks": save("blocks"),
    "chat:get-chat-blocks": readOr("blocks", {}),
    "chat:clear-chat-blocks": clear("blocks"),
    "chat:save-ui-state": (_caller, project, chatId, state) =>
      storeFor(project, chatId, () => records.merge(at(project, chatId, "ui-state.json"), state)),
    "chat:get-ui-state": readOr("ui-state", {}),
    "chat:save-approved-plan": (_caller, project, key, value) => records.write(plan(project, key), value),
    "chat:get-approved-plan": (_caller, project, key) => records.read(plan(project, key)),
    "chat:save-workflow-state": (_caller, project, chatId, messageId, state) =>
      storeFor(project, chatId, () =>
        records.change(workflows(project, chatId), (stored) => {
          const { [messageId]: _, ...others } = (stored ?? {}) as WorkflowStates;
          const states = [...Object.entries(others), ...(state ? [[messageId, state] as const] : [])];
          return Object.fromEntries(states.slice(-KEPT_WORKFLOWS));
        }),
      ),
    "chat:get-workflow-state": async (_caller, project, chatId, messageId) =>
      ((await records.read(workflows(project, chatId))) as WorkflowStates | null)?.[messageId] ?? null,
    "chat:get-tab-state": async (_caller, project, mode) => {
      // If the project's folder is a copy of another project, `settle` first gives its chats new ids, also in the
      // layout.
      await chats.settle(project);
      const stored = soundLayout(await layout(project, mode).read());
      if (!stored?.tabs) return stored;
      const started = await chats.startedWithout(
        project,
        stored.tabs.map(({ id }) => id),
      );
      const tabs = started.map(({ id, title, createdAt, updatedAt }) => ({
        id,
        chatId: id,
        type: "chat" as const,
        title,
        createdAt,
        updatedAt,
        isActive: true,
      }));
      return { ...stored, tabs: [...stored.tabs, ...tabs] };
    },
    "chat:save-chat-file": (_caller, project, chatId, fileName, content) =>
      records.writeFile(at(project, chatId, "files", fileName), content),
  });
  return {
    ...requests,
    "chat:save-selected-paths": (_caller, given, chatId, paths) =>
      selectedPaths(known.at(given), chatId).save(withPresentNames(paths, given)),
    "chat:save-tab-state": (_caller, given, state, mode) =>
      layout(known.at(given), mode).save(withPresentNames(state, given)),
  } satisfies Partial<RequestHandlers>;
}
