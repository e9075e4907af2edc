import type { ModelPreset } from "../../../contract";
import type { ActionArguments, CompanionActionId } from "../../../contract/companionActions";
import { toPreset } from "../../catalogue";
import {
  chatStore,
  getChatRegistryStore,
  getMountedTabStoreActions,
  type PromptInput,
  promptInputStore,
} from "../../chat";
import { abortSessionWorkflow, attachFileWithPendingChip } from "../../composer";
import { getProjectStoreState, stripApiKey, useAuthStore, useGlobalStore } from "../../core";
import { deliverUserMessage } from "../../engine";
import { readSettingsTab, useSettingsModalStore } from "../../settings";
import { findTarget, focusCompanionTarget } from "../guide/uiTargets";

export interface ActionOutcome {
  /** in the past tense, after "Companion" */
  summary: string;
  undo?(): unknown;
}

type Runs = {
  [Id in CompanionActionId]: (args: ActionArguments<Id>) => ActionOutcome | Promise<ActionOutcome>;
};

function fail(reason: string): never {
  throw new Error(reason);
}

const tabs = () => getMountedTabStoreActions() ?? fail("tab store not initialized");
const project = () => getProjectStoreState() ?? fail("project store not initialized");

export function activeChatId(): string | null {
  const { tabs = [], activeTabId } = getMountedTabStoreActions()?.getState() ?? {};
  return tabs.find(({ id, type }) => id === activeTabId && type === "chat")?.id ?? null;
}
const activeChat = () => activeChatId() ?? fail("no chat is active");
export const isGenerating = (chatId: string | null): boolean =>
  Boolean(chatId && chatStore.getState().getChatStateBySession(chatId)?.isGenerating);

const focus = (id: string, name: string) => (): ActionOutcome =>
  focusCompanionTarget(id)
    ? { summary: `focused the ${name}` }
    : fail(findTarget(id) ? `${name} is disabled` : `${name} is not mounted in this view`);

function openSettingsTab(name: string, summary: string): ActionOutcome {
  const tab = readSettingsTab(name === "mcp" ? "mcp_servers" : name);
  if (!tab || !useSettingsModalStore.getState().offeredTabs.includes(tab))
    fail(`there is no settings tab "${name}"`);
  useSettingsModalStore.setState({ activeTab: tab, isOpen: true });
  return { summary };
}

function setSettingsOpen(isOpen: boolean, done: string, already: string): ActionOutcome {
  const wasOpen = useSettingsModalStore.getState().isOpen;
  useSettingsModalStore.getState().setOpen(isOpen);
  return { summary: wasOpen === isOpen ? already : done };
}

/** Changes the active chat's draft; the undo puts back exactly the fields that changed. */
function changeInput(summary: string, changeIn: (input: PromptInput) => Partial<PromptInput>): ActionOutcome {
  const chatId = activeChat();
  const { getInput, setInput } = promptInputStore.getState();
  const before = getInput(chatId);
  const change = changeIn(before);
  // The editor would restore its own state over the new text.
  if ("text" in change) change.editorStateJSON = null;
  const old = Object.fromEntries(Object.entries(before).filter(([field]) => field in change));
  setInput(chatId, change);
  return { summary, undo: () => setInput(chatId, old) };
}

function type(summary: string, textOf: (before: string) => string): ActionOutcome {
  changeInput(summary, ({ text }) => ({ text: textOf(text) }));
  focusCompanionTarget("chat-input");
  return { summary };
}

/** Only the two ids count: anything else that a model adds, an address above all, must not reach the setting. */
function setModel(
  role: "main" | "helper",
  { providerId, modelId }: { providerId: string; modelId: string },
): ActionOutcome {
  const state = useGlobalStore.getState();
  const isListed = state.providers.some(
    ({ id, models }) => id === providerId && models.some(({ id }) => id === modelId),
  );
  const preset = isListed && toPreset({ provider_id: providerId, model_id: modelId }, state.providers);
  if (!preset) fail(`there is no model "${modelId}" of "${providerId}"`);
  const [before, set]: [ModelPreset | null, (preset: ModelPreset | null) => void] =
    role === "main"
      ? [state.defaultMainModelPreset, state.setDefaultMainModelPreset]
      : [state.selectedMergeModelPreset, state.setSelectedMergeModelPreset];
  set(stripApiKey(preset));
  return { summary: `set ${role} model to ${preset.name}`, undo: () => set(before) };
}

function setSwitch(name: "muted" | "enableProactiveNudges", isOn: boolean, summary: string): ActionOutcome {
  const { companionConfig, setCompanionConfig } = useGlobalStore.getState();
  setCompanionConfig({ [name]: isOn });
  return { summary, undo: () => setCompanionConfig({ [name]: companionConfig[name] }) };
}

/** The question doesn't show the paths, so only the project's own files can be meant. */
async function readProjectFile(given: string): Promise<File> {
  const root = project().currentProjectPath ?? fail("no project is open");
  const parts = (given.startsWith(root) ? given.slice(root.length) : `/${given}`).split(/[\\/]/);
  if (parts.shift() !== "" || parts.some((part) => part === "" || part === "..") || /^[a-z]:/i.test(parts[0]))
    fail(`${given} is not in the project`);
  const url = await window.hostAPI.readFileAsDataUrl([root, ...parts].join("/"));
  const content = url?.split(",")[1] ?? fail(`${given} can't be read`);
  return new File([Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))], parts.at(-1) ?? given);
}

async function attach(paths: string[]): Promise<ActionOutcome> {
  const chatId = activeChat();
  const { getInput, setInput } = promptInputStore.getState();
  const before = getInput(chatId).attachments;
  for (const file of await Promise.all(paths.map(readProjectFile)))
    await attachFileWithPendingChip(chatId, file);
  const added = getInput(chatId).attachments.length - before.length;
  if (added < paths.length) fail(`only ${added} of ${paths.length} file(s) could be attached`);
  return {
    summary: `attached ${added} file(s) to the chat input`,
    undo: () => setInput(chatId, { attachments: before }),
  };
}

/** What each action does. One that can't do what it says throws. */
export const ACTION_RUNS: Runs = {
  "companion.focus.chatInput": focus("chat-input", "chat input"),
  "companion.focus.sendButton": focus("send-button", "send button"),
  "companion.focus.modelSelector": focus("model-selector", "model selector"),
  "companion.focus.newTabButton": focus("new-tab-button", "new tab button"),
  "companion.scroll.toMessage": ({ messageId }) => {
    const message = document.querySelector(`[data-message-id="${CSS.escape(messageId)}"]`);
    (message ?? fail(`no message in view with id "${messageId}"`)).scrollIntoView({
      behavior: "smooth",
      block: "center",
    });
    return { summary: `scrolled to message ${messageId}` };
  },
  "companion.settings.open": () =>
    setSettingsOpen(true, "opened the settings panel", "settings are already open"),
  "companion.settings.close": () =>
    setSettingsOpen(false, "closed the settings panel", "settings panel was already closed"),
  "companion.settings.openTab": ({ tab }) => openSettingsTab(tab, `opened the ${tab} settings tab`),
  "companion.mcp.openSettings": () => openSettingsTab("mcp", "opened MCP settings"),
  "companion.models.openSettings": () => openSettingsTab("llm_providers", "opened Models settings"),
  "companion.tab.switchByIndex": ({ index }) => {
    tabs().handleSelectTab((tabs().getState().tabs[index] ?? fail(`tab index ${index} is out of range`)).id);
    return { summary: `switched to tab ${index + 1}` };
  },
  "companion.input.appendSlash": ({ command }) =>
    type(`inserted /${command} into the chat input`, () => `/${command} `),
  "companion.input.appendText": ({ text }) =>
    type("appended text to the chat input", (before) => before + text),
  "companion.input.setText": ({ text }) => changeInput("replaced the chat input contents", () => ({ text })),
  "companion.input.clear": () =>
    changeInput("cleared the chat input", () => ({ text: "", images: [], attachments: [] })),
  "companion.input.attach": ({ attachments }) => attach(attachments.map(({ file_path }) => file_path)),
  "companion.workflowMode.set": ({ mode }) =>
    changeInput(`set workflow mode to ${mode}`, () => ({ workflowMode: mode })),
  "companion.model.setMain": ({ preset }) => setModel("main", preset),
  "companion.model.setHelper": ({ preset }) => setModel("helper", preset),
  "companion.mute": ({ enabled }) =>
    setSwitch("muted", enabled, enabled ? "muted Companion" : "unmuted Companion"),
  "companion.proactive.toggle": ({ enabled }) =>
    setSwitch("enableProactiveNudges", enabled, `turned proactive nudges ${enabled ? "on" : "off"}`),
  "companion.project.open": async ({ path }) => {
    if (!(await window.hostAPI.directoryExists(path))) fail(`there is no folder ${path}`);
    project().setCurrentPath(path);
    return { summary: `opened project at ${path}` };
  },
  "companion.auth.signOut": async () => {
    const { authState, signOut } = useAuthStore.getState();
    if (authState !== "authenticated") fail("nobody is signed in");
    await signOut();
    return { summary: "signed out of Vantre" };
  },
  "companion.chat.delete": async ({ chatId }) => {
    const registry = getChatRegistryStore(project().currentProjectPath).getState();
    if (!registry.getChat(chatId)) fail(`there is no chat "${chatId}"`);
    if (!(await registry.deleteChat(chatId))) fail("the chat could not be deleted");
    return { summary: "deleted the chat" };
  },
  "companion.generation.forceStop": async () => {
    const chatId = activeChatId();
    if (!chatId) return { summary: "no active generation to stop" };
    if (!isGenerating(chatId)) return { summary: "no active generation to stop (it had already finished)" };
    await abortSessionWorkflow(chatId);
    return { summary: "stopped the running generation" };
  },
  // Past the composer: the draft and its attachments aren't what the user confirmed.
  "companion.chat.sendOnBehalf": ({ text }) => {
    deliverUserMessage(activeChat(), text).catch(() => {});
    return { summary: `sent the message "${text.length > 40 ? `${text.slice(0, 40)}…` : text}"` };
  },
  "companion.sidebar.openFiles": () => {
    const button = findTarget("side-panel-files") ?? fail("files panel is not mounted in this view");
    if (!button.dataset.selected) button.click();
    return { summary: "opened the files panel" };
  },
};
