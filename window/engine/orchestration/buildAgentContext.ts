/*
 * Gathers an agent's context from the chat's state, the global settings, the project's stored
 * description and the contents of the selected files. Callers can override the selection and some
 * settings for one turn. Sources that can fail, such as the host's project list and the file
 * contents, fall back to empty values, so that a turn can start without them.
 */
import { chatStore } from "../../chat";
import { PromptBuilder } from "../../context";
import { getActiveMergePreset, getProjectStorageItem, LogCategory, logger, useGlobalStore } from "../../core";
import { getChatModel } from "../agents/chatModel";
import type { AgentContext } from "../agents/types";
import type { UserTurnRequest } from "./types";

/**
 * The parts of a request that change the context. All can be left out, since the caller may pass
 * nothing at all.
 */
type Shaping = Pick<
  UserTurnRequest,
  "appDescription" | "benchmarkMode" | "selectedPathsOverride" | "disableDAGOrchestration"
>;

/** Collects what the agent needs besides the turn's own values. */
export async function buildAgentContext(
  chatId: string,
  projectPath: string,
  { appDescription, benchmarkMode = false, selectedPathsOverride, disableDAGOrchestration }: Shaping = {},
): Promise<AgentContext> {
  // A chat without state counts as one without selected files.
  const { selectedPaths = [] } = chatStore.getState().getChatStateBySession(chatId) ?? {};
  const { enableGitHubIssueCreation, enableDAGOrchestration, autoCommitEnabled } = useGlobalStore.getState();
  // An empty array as override still counts and means no files, whereas undefined uses the chat's
  // selection. For the description, an empty string counts as missing, so the next source is
  // tried: the request, then the studio project, then the project's storage. Orchestration needs
  // the global setting and can be switched off, but not on, by the request.
  return {
    sessionId: chatId,
    projectPath,
    selectedFileContents: await readSelectedFiles(selectedPathsOverride ?? selectedPaths, projectPath),
    benchmarkMode,
    disableDAGOrchestration,
    modelPresets: { small: getActiveMergePreset(), large: getChatModel(chatId), custom: null },
    settings: {
      enableGitHubIssueCreation,
      enableDAGOrchestration: enableDAGOrchestration && !disableDAGOrchestration,
      autoCommitEnabled,
    },
    additionalContext: {
      projectDescription:
        appDescription ||
        (await readGoal(projectPath)) ||
        getProjectStorageItem<string>(projectPath, "projectDescription") ||
        "",
    },
  };
}

/** Reads the description of a studio project, in which the user says what the project is for. */
const readGoal = (projectPath: string): Promise<string | undefined> =>
  window.hostAPI.studioListProjects().then(
    (projects) => projects.find(({ path }) => path === projectPath)?.description,
    () => undefined,
  );

async function readSelectedFiles(paths: readonly string[], projectPath: string): Promise<string> {
  // Without paths nothing is read, and the agent gets no empty FILE_CONTENTS block.
  if (paths.length === 0) return "";
  try {
    // The agent opens the others with its tools.
    const { text } = await PromptBuilder.readSelectedFiles(paths, projectPath);
    return text ? `<FILE_CONTENTS>\n${text}\n</FILE_CONTENTS>` : "";
  } catch (error) {
    // The turn goes on without the contents, since the agent can open files with its tools.
    logger.warn(LogCategory.CHAT, "The selected files could not be read: {}", String(error));
    return "";
  }
}
