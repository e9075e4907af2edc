/*
 * Carries out the actions that the companion requests. ACTION_CHECKS holds the conditions of an
 * action and ACTION_RUNS its work, both by action id. A run gets the arguments and the chat of the
 * request, works on the window's shared stores, and returns a summary, often with an `undo` that
 * restores values read before the change. Failures are thrown as an ActionFailure, whose wording
 * is built like a summary. Switching the project and opening the files panel are handed to
 * afterAnswer, so their outcome is returned first.
 */
import { isRecord, type ModelPreset } from "../../../contract";
import type { ActionArguments, CompanionActionId } from "../../../contract/companionActions";
import { toPreset } from "../../catalogue";
import {
  chatStore,
  getChatRegistryStore,
  getMountedTabStoreActions,
  type PromptInput,
  promptInputStore,
  wasSentInto,
} from "../../chat";
import { abortSessionWorkflow, attachFileWithPendingChip } from "../../composer";
import {
  getHostErrorMessage,
  getProjectStoreState,
  invokeIpc,
  settleProject,
  stripApiKey,
  useAuthStore,
  useGlobalStore,
} from "../../core";
import { deliverUserMessage } from "../../engine";
import { i18n } from "../../i18n";
import { holdUnread } from "../../keyboard";
import { isUserWriting } from "../../kit";
import { selectMainModel } from "../../models";
import { readSettingsTab, useSettingsModalStore } from "../../settings";
import { findTarget, focusCompanionTarget, type UiTargetId } from "../guide/uiTargets";
import { useCompanionTalkStore } from "../panel/talkStore";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { afterAnswer } from "./afterAnswer";
import { ActionFailure, outcome, type Wording } from "./wording";

export interface ActionOutcome {
  /** a text in the past tense that continues a sentence after the word "Companion" */
  summary: Wording;
  /**
   * Absent where the run offers no way back, as after a sent message or a deleted chat.
   */
  undo?(): unknown;
}

/**
 * null stands for no chat, which openChat turns into a failure.
 */
type ChatId = string | null;
/** `chatId` is the chat that the user was in when the action was requested. By now another chat may be active. */
type Runs = {
  /**
   * The mapped type demands an entry for every action id and gives each its own argument type, so
   * a new id doesn't compile until it has a run.
   */
  [Id in CompanionActionId]: (
    args: ActionArguments<Id>,
    chatId: ChatId,
  ) => ActionOutcome | Promise<ActionOutcome>;
};

/**
 * Accepts C:\work, c:/work and /home, but not C:work or work/app, which depend on a current
 * folder.
 */
const ABSOLUTE_PATH = /^(?:[a-z]:)?[\\/]/i;

/**
 * Returning `never` lets a call stand after `??`, `||` or in a conditional without changing the
 * type of the expression.
 */
function fail(...reason: Parameters<typeof outcome>): never {
  throw new ActionFailure(outcome(...reason));
}

/**
 * Looked up at each call and not kept, because the mounted project can change between a request
 * and its run.
 */
const tabs = () => getMountedTabStoreActions() ?? fail("noProject");
const project = () => getProjectStoreState() ?? fail("noProject");

/** The active chat if it's visible, else the only visible chat. */
export function activeChatId(): ChatId {
  // Without a mounted tab store, the defaults leave no chat shown, and the result is null.
  const { tabs = [], activeTabIdByPane = {} } = getMountedTabStoreActions()?.getState() ?? {};
  const shownIds = Object.values(activeTabIdByPane);
  const shown = tabs.filter(({ id, type }) => type === "chat" && shownIds.includes(id));
  const activeId = promptInputStore.getState().getActiveSessionId();
  // With chats A and B in two panes and B active, this gives B. If the active chat is hidden and
  // only A is shown, it gives A. If two are shown and neither is active, there is no clear choice
  // and the result is null.
  const chat = shown.find(({ id }) => id === activeId) ?? (shown.length === 1 ? shown[0] : undefined);
  return chat?.id ?? null;
}
/**
 * Confirms that the chat of the request can still be used. Its tab must exist but needn't be
 * visible, so an action can still reach a chat that the user has switched away from.
 */
function openChat(chatId: ChatId): string {
  if (!chatId) return fail("noActiveChat");
  return tabs()
    .getState()
    .tabs.some(({ id }) => id === chatId)
    ? chatId
    : fail("chatChanged");
}
/**
 * A missing or unknown chat counts as not generating.
 */
export const isGenerating = (chatId: ChatId): boolean =>
  Boolean(chatId && chatStore.getState().getChatStateBySession(chatId)?.isGenerating);

/** The element's name for use within a sentence, so English names are in lower case. */
const nameOf =
  (id: UiTargetId): Wording =>
  (lng) => {
    // `lng` may be missing, in which case the window's current language decides both the text and
    // the lower case.
    const name = i18n.t(`common:companion.targets.${id}`, { lng });
    return (lng ?? i18n.language) === "en" ? name.toLowerCase() : name;
  };

/**
 * The user may be typing to the companion. If the focus moves to the chat, their keystrokes mustn't send a draft that
 * they haven't read.
 */
const holdDraft = () => holdUnread([findTarget("chat-input"), findTarget("send-button")]);

const focus = (id: UiTargetId) => (): ActionOutcome => {
  // Must come before the focus moves, or a keystroke could reach the composer or the send button
  // first.
  holdDraft();
  // If focusing fails, an element that can be found is reported as disabled and a missing one as
  // not mounted.
  return focusCompanionTarget(id)
    ? { summary: outcome("focused", { name: nameOf(id) }) }
    : fail(findTarget(id) ? "disabled" : "notMounted", { name: nameOf(id) });
};

function openSettingsTab(name: string, summary: Wording): ActionOutcome {
  // A known name isn't enough: the tab must also be among those that the settings offer at the
  // moment.
  const tab = readSettingsTab(name);
  if (!tab || !useSettingsModalStore.getState().offeredTabs.includes(tab))
    fail("noSettingsTab", { tab: name });
  useSettingsModalStore.setState({ activeTab: tab, isOpen: true });
  return { summary };
}

function setSettingsOpen(isOpen: boolean, done: Wording, already: Wording): ActionOutcome {
  // Read before setOpen, or the summary couldn't tell a change from a state that was already
  // there.
  const wasOpen = useSettingsModalStore.getState().isOpen;
  useSettingsModalStore.getState().setOpen(isOpen);
  return { summary: wasOpen === isOpen ? already : done };
}

/** Changes a chat's draft, even if the chat is hidden by now. `undo` restores only the fields that changed. */
function changeInput(
  chatId: ChatId,
  summary: Wording,
  changeIn: (input: PromptInput) => Partial<PromptInput> & { text: string },
): ActionOutcome {
  const chat = openChat(chatId);
  const { openInput, setInput, writeText } = promptInputStore.getState();
  const before = openInput(chat);
  // `changeIn` gets the input as it was and returns only the fields to set. The text is required
  // because it's also passed to writeText.
  const change = changeIn(before);
  holdDraft();
  // For a change of just `text`, `old` holds just the earlier text, so undoing it leaves
  // attachments added since then alone. After a clear it holds the text, the images and the
  // attachments.
  const old = Object.fromEntries(Object.entries(before).filter(([field]) => field in change));
  setInput(chat, change);
  writeText(chat, change.text);
  return {
    summary,
    undo() {
      setInput(chat, old);
      writeText(chat, before.text);
      // Comes last, so the saved editor state is the value that remains after the text has been
      // written.
      setInput(chat, { editorStateJSON: before.editorStateJSON });
    },
  };
}

function type(chatId: ChatId, summary: Wording, textOf: (before: string) => string): ActionOutcome {
  changeInput(chatId, summary, ({ text }) => ({ text: textOf(text) }));
  // If the user is writing elsewhere, the focus stays there.
  if (chatId === activeChatId() && !isUserWriting()) focusCompanionTarget("chat-input");
  // Returns only the summary, without the `undo` of changeInput.
  return { summary };
}

interface NamedModel {
  providerId: string;
  modelId: string;
}

/**
 * Tests only for the key `modelId`, to tell a named model from other arguments. Whether the model
 * exists is for findModel to find out.
 */
export const isNamedModel = (value: unknown): value is NamedModel => isRecord(value) && "modelId" in value;

/** Uses only the two ids. Anything else that a model adds, such as an address, must not reach the settings. */
export function findModel({ providerId, modelId }: NamedModel): ModelPreset {
  const { providers } = useGlobalStore.getState();
  const isListed = providers.some(
    ({ id, models }) => id === providerId && models.some(({ id }) => id === modelId),
  );
  // The model must be listed under the named provider. The same model id at another provider
  // doesn't count.
  const preset = isListed && toPreset({ provider_id: providerId, model_id: modelId }, providers);
  return preset || fail("noModel", { modelId, providerId });
}

function setModel(
  named: NamedModel,
  name: "mainModel" | "helperModel",
  select: (preset: ModelPreset) => () => void,
): ActionOutcome {
  // Throws before `select` is called, so an unknown model changes no setting. `select` then makes
  // the change and returns its `undo`.
  const preset = findModel(named);
  return { summary: outcome(name, { name: preset.name }), undo: select(preset) };
}

/** Sets the main model like the chat's own menu does. The returned function restores the previous one. */
function setMainModel(preset: ModelPreset, chatId: ChatId): () => void {
  // Both the default and the chat's own presets are read before selectMainModel, because the
  // returned function needs the earlier values.
  const { defaultMainModelPreset: before, setDefaultMainModelPreset } = useGlobalStore.getState();
  const { getChatStateBySession, setSessionModelPresets } = chatStore.getState();
  const chat = chatId && getChatStateBySession(chatId);
  selectMainModel(preset, chatId);
  return () => {
    // The chat's presets are restored only if the chat had a state at the time; the default is
    // restored in either case.
    if (chat) void setSessionModelPresets(chatId, chat.mainModelPreset, chat.mergeModelPreset);
    setDefaultMainModelPreset(before);
  };
}

function setHelperModel(preset: ModelPreset): () => void {
  const { selectedMergeModelPreset: before, setSelectedMergeModelPreset: set } = useGlobalStore.getState();
  set(stripApiKey(preset));
  return () => set(before);
}

function setSwitch(name: "muted" | "enableProactiveNudges", isOn: boolean, summary: Wording): ActionOutcome {
  const { companionConfig, setCompanionConfig } = useGlobalStore.getState();
  setCompanionConfig({ [name]: isOn });
  // Passes back only this switch, so the undo doesn't bring along older values of other companion
  // settings.
  return { summary, undo: () => setCompanionConfig({ [name]: companionConfig[name] }) };
}

/** Reads only files of the project: a prompt injection may have made the model name any path. */
async function readProjectFile(path: string): Promise<File> {
  const projectRoot = project().currentProjectPath ?? fail("noProject");
  const { data } = await invokeIpc("companion:locate-file", { projectRoot, path });
  if (!data) fail("outsideProject", { path });
  // Uses the path that the host gave back for this project, not the one that was requested.
  const url = await window.hostAPI.readFileAsDataUrl(data.path);
  // A data URL has its content after the comma, in base64. atob yields one character per byte,
  // which the next line turns into bytes. An empty file gives an empty string, and `??` lets that
  // through, so only a missing content fails.
  const content = url?.split(",")[1] ?? fail("unreadable", { path });
  return new File([Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))], data.name);
}

async function attach(paths: string[], chatId: string): Promise<ActionOutcome> {
  const { getInput, setInput } = promptInputStore.getState();
  const before = getInput(chatId).attachments;
  // Promise.all reads every file before the first is attached, so one unreadable path fails the
  // action while the composer is still unchanged. The attaching itself goes one by one, in the
  // order of the paths.
  for (const file of await Promise.all(paths.map(readProjectFile)))
    await attachFileWithPendingChip(chatId, file);
  // Counted in the composer itself: with 1 attachment before, 3 paths and 3 attachments
  // afterwards, `added` is 2 and the action fails with 2 of 3.
  const added = getInput(chatId).attachments.length - before.length;
  if (added < paths.length) fail("partlyAttached", { number: added, total: paths.length });
  return {
    summary: outcome("attached", { number: added }),
    undo: () => setInput(chatId, { attachments: before }),
  };
}

/** Sends a message and waits until it's in the chat. If that fails, the text goes into the composer. */
async function sendInto(chatId: string, text: string): Promise<void> {
  // Chosen here, so that this very message can be recognized in the chat, even if another has the
  // same text.
  const id = crypto.randomUUID();
  const messages = () => chatStore.getState()._messagesBySession.get(chatId) ?? [];
  // Replaced by the real function as soon as the promise is created, because its callback runs at
  // once.
  let unfollow = () => {};
  const arrival = new Promise<void>((resolve) => {
    unfollow = chatStore.subscribe(messages, (now) => wasSentInto(now, id) && resolve());
  });
  // Turns a rejection into a value, so the race doesn't throw. A delivery that fails after the
  // message has arrived doesn't become an unhandled rejection either.
  const delivery = deliverUserMessage(chatId, text, id).catch((error: unknown) => ({ error }));
  const failure = await Promise.race([arrival, delivery]);
  unfollow();
  // The chat's messages decide, not the winner of the race: delivery can end without the message
  // being there, or fail although it is. The listener has been removed by now in each case.
  if (wasSentInto(messages(), id)) return;
  promptInputStore.getState().giveBack(chatId, [{ id, text }]);
  // If the delivery reported no error, there is only the general text that the message wasn't
  // sent.
  throw failure
    ? new Error(getHostErrorMessage(failure.error))
    : new ActionFailure((lng) => i18n.t("chat:errors.notSent", { lng }));
}

/**
 * Reads the registry of the project that is open at the time of the call.
 */
const chatRegistry = () => getChatRegistryStore(project().currentProjectPath).getState();

/** Conditions that must hold before the user is asked, and again after they have agreed. */
export const ACTION_CHECKS: {
  /**
   * A check reports a problem by throwing, and what it returns has no meaning. An action without
   * an entry has no condition here.
   */
  [Id in CompanionActionId]?: (args: ActionArguments<Id>, chatId: ChatId) => unknown;
} = {
  "companion.auth.signOut": () =>
    useAuthStore.getState().authState === "authenticated" || fail("notSignedIn"),
  "companion.chat.delete": ({ chatId }) => chatRegistry().getChat(chatId) ?? fail("noChat", { id: chatId }),
  "companion.generation.forceStop": (_, chatId) => isGenerating(openChat(chatId)) || fail("nothingToStop"),
  "companion.chat.sendOnBehalf": (_, chatId) => openChat(chatId),
  "companion.input.setText": (_, chatId) => openChat(chatId),
  "companion.input.attach": (_, chatId) => openChat(chatId),
  "companion.input.clear": (_, chatId) => openChat(chatId),
  "companion.workflowMode.set": (_, chatId) => openChat(chatId),
  "companion.model.setMain": ({ preset }) => findModel(preset),
  "companion.model.setHelper": ({ preset }) => findModel(preset),
};

/**
 * Setting the helper model is absent because it changes only the global selection. Deleting a chat
 * is absent too, as it names its chat in its arguments and ignores the active one.
 */
const DONE_TO_CHAT: ReadonlySet<CompanionActionId> = new Set<CompanionActionId>([
  "companion.input.appendSlash",
  "companion.input.appendText",
  "companion.input.setText",
  "companion.input.attach",
  "companion.input.clear",
  "companion.model.setMain",
  "companion.workflowMode.set",
  "companion.generation.forceStop",
  "companion.chat.sendOnBehalf",
]);
/** Whether the action changes the user's chat, so that the question must name it. */
export const isDoneToChat = (id: CompanionActionId): boolean => DONE_TO_CHAT.has(id);

/** What each action does. An action that fails throws. */
export const ACTION_RUNS: Runs = {
  "companion.focus.chatInput": focus("chat-input"),
  "companion.focus.sendButton": focus("send-button"),
  "companion.focus.modelSelector": focus("model-selector"),
  "companion.focus.newTabButton": focus("new-tab-button"),
  "companion.scroll.toMessage": ({ messageId }) => {
    // CSS.escape keeps quotes or brackets in the id from ending the selector early.
    const message = document.querySelector(`[data-message-id="${CSS.escape(messageId)}"]`);
    (message ?? fail("noMessage", { id: messageId })).scrollIntoView({
      behavior: "smooth",
      block: "center",
    });
    return { summary: outcome("scrolled", { id: messageId }) };
  },
  "companion.settings.open": () =>
    setSettingsOpen(true, outcome("settingsOpened"), outcome("settingsWereOpen")),
  "companion.settings.close": () =>
    setSettingsOpen(false, outcome("settingsClosed"), outcome("settingsWereClosed")),
  "companion.settings.openTab": ({ tab }) => openSettingsTab(tab, outcome("settingsTab", { tab })),
  "companion.mcp.openSettings": () => openSettingsTab("mcp", outcome("mcpSettings")),
  "companion.models.openSettings": () => openSettingsTab("models", outcome("modelsSettings")),
  "companion.tab.switchByIndex": ({ index }) => {
    // The index counts from 0 and the summary from 1, so index 2 is reported as tab 3. A negative
    // index or one past the end finds no tab and fails.
    tabs().handleSelectTab((tabs().getState().tabs[index] ?? fail("noTab", { index })).id);
    return { summary: outcome("switchedTab", { number: index + 1 }) };
  },
  // The user isn't asked first, so the draft is kept and follows the command.
  "companion.input.appendSlash": ({ command }, chatId) =>
    type(
      chatId,
      outcome("inserted", { command }),
      (before) => `/${command} ${before.replace(/^\/[\w:-]+ $/, "")}`,
    ),
  "companion.input.appendText": ({ text }, chatId) =>
    type(chatId, outcome("appended"), (before) => before + text),
  "companion.input.setText": ({ text }, chatId) => changeInput(chatId, outcome("replaced"), () => ({ text })),
  "companion.input.clear": (_, chatId) =>
    changeInput(chatId, outcome("cleared"), () => ({ text: "", images: [], attachments: [] })),
  "companion.input.attach": ({ attachments }, chatId) =>
    attach(
      attachments.map(({ file_path }) => file_path),
      openChat(chatId),
    ),
  "companion.workflowMode.set": ({ mode }, chatId) => {
    const chat = openChat(chatId);
    const { openInput, setWorkflowMode } = promptInputStore.getState();
    // Read before the mode is set, because the undo sets it again.
    const { workflowMode: before } = openInput(chat);
    setWorkflowMode(mode, chat);
    // Some chats support only one mode.
    if (openInput(chat).workflowMode !== mode) fail("disabled", { name: mode });
    return { summary: outcome("workflowMode", { mode }), undo: () => setWorkflowMode(before, chat) };
  },
  "companion.model.setMain": ({ preset }, chatId) =>
    setModel(preset, "mainModel", (chosen) => setMainModel(chosen, chatId && openChat(chatId))),
  "companion.model.setHelper": ({ preset }) => setModel(preset, "helperModel", setHelperModel),
  "companion.mute": ({ enabled }) => setSwitch("muted", enabled, outcome(enabled ? "muted" : "unmuted")),
  "companion.proactive.toggle": ({ enabled }) =>
    setSwitch("enableProactiveNudges", enabled, outcome(enabled ? "nudgesOn" : "nudgesOff")),
  "companion.project.open": async ({ path }) => {
    // The host would resolve a relative path against its own working directory.
    if (!ABSOLUTE_PATH.test(path) || !(await window.hostAPI.directoryExists(path)))
      fail("noFolder", { path });
    // Not awaited, so the outcome doesn't wait for the switch. If settling yields no root, the
    // current project stays open.
    afterAnswer(async () => {
      const root = await settleProject(path);
      if (!root) return;
      // The companion's session gets the new root before the window switches to it.
      getCompanionSessionController().takeAlong(root);
      getProjectStoreState()?.setCurrentPath(root);
    });
    return { summary: outcome("projectOpened", { path }) };
  },
  "companion.auth.signOut": async () => {
    await useAuthStore.getState().signOut();
    return { summary: outcome("signedOut") };
  },
  "companion.chat.delete": async ({ chatId }) => {
    if (!(await chatRegistry().deleteChat(chatId))) fail("notDeleted");
    return { summary: outcome("chatDeleted") };
  },
  "companion.generation.forceStop": async (_, chatId) => {
    await abortSessionWorkflow(openChat(chatId));
    return { summary: outcome("stopped") };
  },
  // Doesn't use the composer: its draft and attachments aren't part of what the user confirmed. But a draft that is
  // just the sent text is done with.
  "companion.chat.sendOnBehalf": async ({ text }, chatId) => {
    const chat = openChat(chatId);
    await sendInto(chat, text);
    const { openInput, writeText } = promptInputStore.getState();
    // Read after the sending, so whatever the user typed in the meantime counts as their draft.
    const { text: draft, images, attachments } = openInput(chat);
    // A draft that differs from the sent text only by spaces around it is emptied. A draft with an
    // image or an attachment stays, even if its text is the same.
    if (draft.trim() === text.trim() && images.length + attachments.length === 0) writeText(chat, "");
    // A text of 40 characters is shown whole; one of 41 is cut to 40 and gets an ellipsis.
    return { summary: outcome("sent", { text: text.length > 40 ? `${text.slice(0, 40)}…` : text }) };
  },
  "companion.sidebar.openFiles": () => {
    // Looked up before anything is put off, so a missing button still fails the action.
    const button = findTarget("side-panel-files") ?? fail("notMounted", { name: nameOf("side-panel-files") });
    afterAnswer(() => {
      // Tested just before the click, since the user may have opened the panel by then.
      if (button.dataset.selected) return;
      useCompanionTalkStore.setState(({ hears }) => ({ hearsOnBehind: hears }));
      button.click();
    });
    return { summary: outcome("filesOpened") };
  },
};
