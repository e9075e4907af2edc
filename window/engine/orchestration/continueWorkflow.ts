/*
 * Feeds a new user message into a workflow run that is waiting for one. The turn is first admitted
 * by the host, and the chat takes over the returned history. Then the message and an empty reply
 * are added, and the run gets a fresh context that points to both. Only after that does the engine
 * continue the run. If any step after the start of the turn fails, the turn is ended here and the
 * error goes to the caller.
 */
import { allowsFileWrites, type PermissionMode } from "../../../contract";
import { chatStore } from "../../chat";
import { modelLabelForSession, prepareChatTurnChecked, withReminders } from "../../context";
import { clearCompletedReviewSnapshots } from "../../edits";
import type { AgentContext } from "../agents/types";
import { addReply } from "../reply/addReply";
import { noteUnanswered } from "../reply/noteUnanswered";
import { orchestratorEngine } from "../workflow/orchestratorEngine";
import { buildAgentContext } from "./buildAgentContext";
import { runPreTurnContextHousekeeping } from "./housekeeping";
import { takeOverHistory } from "./takeOverHistory";
import { withTaskNews } from "./taskNotifications";
import { markGeneratingWithToken } from "./turnMark";
import type { ContinueOptions } from "./types";

/** Continues a paused run with the user's next message, and waits until the run pauses or ends. */
export async function continueWorkflow(
  runId: string,
  text: string,
  options: ContinueOptions = {},
): Promise<void> {
  const run = orchestratorEngine.getWorkflow(runId);
  // Checked before anything changes, so an unknown run leaves the chat as it was.
  if (!run) throw new Error(`Workflow ${runId} not found`);
  const { chatId } = run;
  const { projectPath } = run.context;
  const { beginTurn, endTurn, updateChatState } = chatStore.getState();
  const { llmTextOverride, images = [], fileAttachments = [], isHidden = false } = options;

  // Set before the turn is prepared. Later, this mode would replace one that the user has chosen meanwhile.
  Object.assign(run.context.additionalContext, permissionsFor(options.permissionMode));
  const claimed = options.admission?.claim();
  // An admission brings its own token, and a new turn begins only without one.
  const turnToken = claimed?.token ?? beginTurn(chatId);
  run.turnToken = turnToken;
  if (!isHidden) updateChatState({ pendingUserTurn: { text } }, chatId);
  void clearCompletedReviewSnapshots(chatId);
  try {
    const reservation = { chatId, token: turnToken, prompt: text, cwd: projectPath, sentByUser: !isHidden };
    // A claimed admission may already hold the snapshot. Otherwise the host is asked for it here.
    const snapshot = await (claimed?.snapshot ?? prepareChatTurnChecked(window.hostAPI, reservation));
    markGeneratingWithToken(chatId, turnToken, { hasError: false });
    // Comes before the new message is added, so that the message follows the history in the
    // snapshot.
    await takeOverHistory(projectPath, chatId, snapshot);
    if (!isHidden) await noteUnanswered(chatId, turnToken);
    await runPreTurnContextHousekeeping(chatId, projectPath);
    const { addUserMessage, getBranchMessages } = chatStore.getState();
    const given = llmTextOverride || text;
    // The news is supplied by withTaskNews, so the message is built and stored inside the
    // callback. Hidden messages get the news in front of their text but no reminders.
    const { message, modelText } = await withTaskNews(chatId, turnToken, async (news) => {
      const modelText = isHidden
        ? [...news, given].join("\n\n")
        : await withReminders(
            { chatId, turnToken },
            projectPath,
            given,
            getBranchMessages(chatId),
            run.context.additionalContext.permissionMode,
            news,
          );
      // The override is left out if the model's text equals the visible one.
      const message = await addUserMessage(chatId, {
        text,
        llmTextOverride: modelText === text ? undefined : modelText,
        images,
        fileAttachments,
        isHidden,
        modelLabel: modelLabelForSession(chatId),
        turnToken,
        sentAs: options.sentAs,
      });
      return { message, modelText };
    });
    // The reply must exist before the context is built, since the context refers to it by its id.
    const replyId = await addReply(
      chatId,
      { turnToken, parentId: message.id },
      options.inlineSkillActivations,
    );
    // The settings are read again, since they may have changed since the last turn. The files selected for the last turn
    // belonged to its message, so they aren't sent again.
    const { benchmarkMode, disableDAGOrchestration, additionalContext } = run.context;
    const context = await buildAgentContext(chatId, projectPath, {
      appDescription: additionalContext.projectDescription,
      benchmarkMode,
      disableDAGOrchestration,
      selectedPathsOverride: [],
    });
    // The run may have been removed, replaced or cancelled during the awaits above. Comparing the
    // objects also catches another run under the same id. The empty reply is closed first, or it
    // would stay unfinished in the chat.
    if (orchestratorEngine.getWorkflow(runId) !== run || run.status === "cancelled") {
      await chatStore.getState().finalizeAssistantMessage(chatId, replyId, { stopReason: "user_stop" });
      throw new Error(`Workflow ${runId} not found - may have been completed or cancelled`);
    }
    // The order of the spreads matters. The fresh context replaces the settings and files, but
    // additionalContext as a whole comes from the run, so the permission mode set at the start
    // survives. The fields after that spread belong to the new message.
    run.context = {
      ...context,
      assistantMessageId: replyId,
      parentUserMessageId: message.id,
      images,
      fileAttachments,
      additionalContext: {
        ...run.context.additionalContext,
        preparationToken: turnToken,
        userMessage: modelText,
        isAutoContinuation: false,
      },
    };
    await orchestratorEngine.continueWorkflow(run, text);
  } catch (error) {
    // Only failures end the turn here. After a normal return, this function leaves the turn's
    // state alone.
    endTurn(chatId, turnToken);
    throw error;
  }
}

/**
 * Without a mode the result is empty, not a pair of undefined values, because Object.assign would
 * copy those over the run's current permissions.
 */
export const permissionsFor = (
  permissionMode: PermissionMode | undefined,
): Pick<AgentContext["additionalContext"], "permissionMode" | "fileEditingAllowed"> =>
  permissionMode === undefined
    ? {}
    : { permissionMode, fileEditingAllowed: allowsFileWrites(permissionMode) };
