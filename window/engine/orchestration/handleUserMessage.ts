/*
 * Takes a user's message from submission to a finished manual or agentic turn. It registers the
 * turn as preparing, waits for the host to admit it, takes over the chat's history, prepares the
 * input, and then hands over to one of the two runners. A turn sent while another is running
 * leaves the chat's state alone until it is admitted. The token identifies the turn throughout,
 * from its registration and stored message to its end. Titles are handled on the side: a
 * placeholder before the run and a generated title after it.
 */
import { allowsFileWrites, type PermissionMode } from "../../../contract";
import { chatStore, promptInputStore } from "../../chat";
import {
  describeKeptVersions,
  describeReplacedCommands,
  describeReplacedReplies,
  filesOfReplacedReplies,
  prepareChatTurnChecked,
  remindersBefore,
  withReminders,
} from "../../context";
import { getActiveMainPreset, getProjectStoreState, LogCategory, logger, useGlobalStore } from "../../core";
import { failureText } from "../stream/readFailure";
import { addUserTurn } from "./addUserTurn";
import {
  firstWordsOf,
  launchTitleGeneration,
  nameAfterFile,
  nameAfterWords,
  noteChatInUse,
} from "./chatTitles";
import { newsLeaving } from "./leavingNews";
import type { PreparedTurn } from "./preparedTurn";
import { runAgenticTurn } from "./runAgenticTurn";
import { runManualTurn } from "./runManualTurn";
import { type PreparingTurn, preparingTurns } from "./stops";
import { takeOverHistory } from "./takeOverHistory";
import { withTaskNews } from "./taskNotifications";
import { hasPromptInput, readTurnInput, resolveRerunUserInput, type TurnInput } from "./turnInput";
import { markGeneratingWithToken, reportQueuedSubmissionFailure } from "./turnMark";
import type { UserTurnRequest } from "./types";

export async function handleUserMessage(request: UserTurnRequest): Promise<string> {
  const { sessionId: chatId, admission } = request;
  const { getChatStateBySession, getSessionProject, beginTurn, endTurn } = chatStore.getState();
  // The first path that isn't empty wins: the request's, the chat's, then that of the open
  // project.
  const projectPath =
    request.currentPath || getSessionProject(chatId) || getProjectStoreState()?.currentProjectPath;
  if (!projectPath) throw new Error("No project path available. Please open a project first.");
  const { hasInput, settleIn } = promptInputStore.getState();
  if (!request.isHidden && hasInput(chatId)) settleIn(chatId, useGlobalStore.getState().workspaceMode);

  // While another turn is running, this one must not change the chat's state.
  const isQueued = getChatStateBySession(chatId)?.isGenerating === true;
  // This object is shared through preparingTurns, so a stop request can set its flag while this
  // function is waiting.
  const preparing: PreparingTurn = { sessionId: chatId, isStopRequested: false };
  let turnToken: string | undefined;
  // Tells whether a failure may end the chat's turn. It stays false for a queued turn until the
  // host has admitted it.
  let ownsChat = false;
  // Can be called more than once: it is passed on with the prepared turn and runs again in the
  // finally block. The comparison keeps it from removing an entry that another preparation has put
  // under the same token.
  const endPreparation = () => {
    if (turnToken && preparingTurns.get(turnToken) === preparing) preparingTurns.delete(turnToken);
  };
  try {
    const claimed = admission?.claim();
    turnToken = claimed?.token ?? crypto.randomUUID();
    // Registered before the first await, so the turn can already be found by its token while it
    // waits.
    preparingTurns.set(turnToken, preparing);
    if (!isQueued) {
      beginTurn(chatId, { autoSelectRunning: false, openedFileDiff: null }, turnToken);
      ownsChat = true;
    }

    // Hidden messages and those with an agent role don't count as sent by the user.
    const reservation = {
      chatId,
      token: turnToken,
      prompt: request.userText,
      cwd: projectPath,
      sentByUser: !request.isHidden && !request.agentRole,
    };
    // For a queued turn this is where it waits. Everything below may change the chat's state.
    const snapshot = await (claimed?.snapshot ?? prepareChatTurnChecked(window.hostAPI, reservation));
    // The chat must count as busy from here on, or another turn could begin.
    markGeneratingWithToken(chatId, turnToken, {
      autoSelectRunning: false,
      openedFileDiff: null,
      hasError: false,
    });
    // From here on a queued turn owns the chat too, so a failure must end it like any other.
    ownsChat = true;
    // The model chosen at submission is applied only now, since an earlier turn may have been
    // using the chat's state until then.
    if (request.submittedModelState)
      chatStore.getState().updateChatState(request.submittedModelState, chatId);
    await takeOverHistory(projectPath, chatId, snapshot);

    // Has to come before the title steps, which read the user's first message from the branch. In
    // a new chat that message is added in here.
    const turn = await prepareTurn(request, { projectPath, turnToken, preparing, endPreparation });
    const needsTitle = noteChatInUse(projectPath, chatId);
    const [file] = turn.input.fileAttachments;
    // A message that has only attachments is named after the first file.
    if (needsTitle && !turn.input.text.trim() && file) nameAfterFile(chatId, file.name, projectPath);
    const words = firstWordsOf(chatId);
    const placeholder = needsTitle ? nameAfterWords(chatId, words, projectPath) : "";
    const id = await (request.workflowMode === "manual" ? runManualTurn(turn) : runAgenticTurn(turn));
    // No title is generated if the turn was stopped during preparation or if there are no words to
    // base it on.
    if (needsTitle && !preparing.isStopRequested && words.trim())
      launchTitleGeneration(chatId, words, projectPath, placeholder);
    return id;
  } catch (error) {
    const text = failureText(error, "Unknown error");
    logger.error(LogCategory.CHAT, "❌ handleUserMessage error: {}", text);
    // A queued turn that fails before its admission must not end the turn that is still running,
    // so its failure is reported separately.
    if (ownsChat && turnToken) endTurn(chatId, turnToken, { autoSelectRunning: false });
    else reportQueuedSubmissionFailure(chatId, error);
    throw error;
  } finally {
    endPreparation();
  }
}

/**
 * Turns a request into everything the runners need. Input and permissions are settled first, then
 * the chat's state and model, and the message is added last. An empty input or a missing chat
 * state therefore throws before a message is stored.
 */
async function prepareTurn(
  request: UserTurnRequest,
  place: Pick<PreparedTurn, "projectPath" | "turnToken" | "preparing" | "endPreparation">,
): Promise<PreparedTurn> {
  const { sessionId: chatId, parentUserMessageId } = request;
  const given = readTurnInput(request);
  const permissionMode = await clampToStoredMode(chatId, request.permissionMode);
  if (!hasPromptInput(given)) throw new Error("No input");
  const { getChatStateBySession, updateChatState, _restoreChatState } = chatStore.getState();
  // Restoring is skipped if the chat already has a model, since its state is then loaded.
  if (!request.skipChatStateRestore && !getChatStateBySession(chatId)?.mainModelPreset)
    await _restoreChatState(chatId);
  if (!getChatStateBySession(chatId)) throw new Error("This chat is missing a chatState");
  // The model that is stored with an old chat may no longer exist.
  if (!getChatStateBySession(chatId)?.mainModelPreset)
    updateChatState({ mainModelPreset: getActiveMainPreset() }, chatId);

  // Manual turns get no mode for their reminders, although the prepared turn still carries the
  // permission mode.
  const mode = request.workflowMode === "manual" ? undefined : permissionMode;
  // With a parent message the turn answers that message again, so its text is rebuilt and no
  // second message is added.
  const input = parentUserMessageId ? await readRerun(request, given, place, mode) : given;
  const { messageId, modelText } = parentUserMessageId
    ? { messageId: parentUserMessageId, modelText: input.llmTextOverride || input.text }
    : await addUserTurn(request, input, { ...place, mode });
  // If no permission mode is known, editing files is allowed only if the request says so with
  // exactly true.
  return {
    ...place,
    request,
    chatId,
    input,
    userMessageId: messageId,
    modelText,
    permissionMode,
    fileEditingAllowed:
      permissionMode === undefined ? request.fileEditingAllowed === true : allowsFileWrites(permissionMode),
    endStopped: (replyId) => endStoppedPreparation(chatId, place.turnToken, replyId),
  };
}

/** Reads a message that is answered again, and adds new reminders, since the project may have changed. */
async function readRerun(
  request: UserTurnRequest,
  given: TurnInput,
  { projectPath, turnToken }: Pick<PreparedTurn, "projectPath" | "turnToken">,
  mode: PermissionMode | undefined,
): Promise<TurnInput> {
  const { sessionId: chatId, parentUserMessageId = "" } = request;
  const input = resolveRerunUserInput(request, given);
  // These messages are sent without reminders, so there are none to renew.
  if (request.sendsTextAlone || request.isHidden) return input;
  const branch = chatStore.getState().getBranchMessages(chatId);
  const found = branch.findIndex(({ id }) => id === parentUserMessageId);
  // If the message isn't in the branch, the whole branch counts as what came before it.
  const place = found < 0 ? branch.length : found;
  const sent = input.llmTextOverride || input.text;
  // Cuts off the reminders of the earlier attempt, which stand in front of the text. If they take
  // up 200 characters, the question starts at index 200. Otherwise old and new reminders would
  // pile up with each rerun.
  const asking = sent.slice(remindersBefore(input.text, sent).length);
  // Besides task news, the model learns what the replaced replies have left behind, such as
  // changed files and commands, because those replies are no longer part of the history it gets.
  const tell = (news: string[]) =>
    withReminders({ chatId, turnToken }, projectPath, asking, branch.slice(0, place), mode, [
      ...newsLeaving(branch, place),
      ...news,
      describeReplacedReplies(
        request.filesLeft ?? filesOfReplacedReplies(chatId, parentUserMessageId, projectPath),
      ),
      describeReplacedCommands(chatId, parentUserMessageId),
      describeKeptVersions(request.keptVersions ?? []),
    ]);
  const text = await (request.workflowMode === "manual" ? tell([]) : withTaskNews(chatId, turnToken, tell));
  return { ...input, llmTextOverride: text === input.text ? undefined : text };
}

/** Reads the chat's stored permission mode if the window doesn't know it yet, and limits the turn to it. */
async function clampToStoredMode(
  chatId: string,
  requested: PermissionMode | undefined,
): Promise<PermissionMode | undefined> {
  const stored = await chatStore.getState().ensureChatPermissionsHydrated(chatId);
  // If one of the two modes is unknown, the other one applies.
  if (stored === undefined || requested === undefined) return requested ?? stored;
  // Modes are ordered numbers, and the lower one wins. With 1 stored and 2 requested the turn gets
  // 1, and the other way round it gets 1 as well. A request can thus lower the chat's mode but not
  // raise it.
  return Math.min(stored, requested) as PermissionMode;
}

/**
 * Ends a turn that was stopped before a runner sent its request. A reply is closed only if one was
 * already created.
 */
async function endStoppedPreparation(
  chatId: string,
  turnToken: string,
  replyId: string | undefined,
): Promise<string> {
  const { finalizeAssistantMessage, endTurn } = chatStore.getState();
  try {
    if (replyId) await finalizeAssistantMessage(chatId, replyId, { stopReason: "user_stop" });
  } finally {
    // The turn ends even if closing the reply fails, or the chat would stay busy.
    endTurn(chatId, turnToken, { autoSelectRunning: false });
  }
  logger.info(LogCategory.CHAT, "🛑 Turn stopped before its request was sent (session {})", chatId);
  // The caller expects an id, so a stopped turn gets one made from the chat and the current time.
  return `stopped-${chatId}-${Date.now()}`;
}
