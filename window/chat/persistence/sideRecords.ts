/*
 * Passes a chat's additional data between the window and the host, one host call for each load or
 * save. The host's methods are optional: when one is missing, loads give an empty list, an empty
 * object or null, and saves that reach the host give false. Several saves first ask whether the
 * chat is ephemeral and then skip the host. Approved plans instead make sure that the chat exists
 * before they are stored.
 */
import type { ApprovedPlanRecord, ApprovedTestPlanRecord } from "../../../contract";
import { hostAPI } from "../hostAPI";
import { isEphemeralChat } from "./ephemeralChats";
import { ensureChatExists } from "./materialize";
import type { SideRecords } from "./types";

/**
 * Anything that isn't an array becomes an empty list, so callers can iterate without a check.
 */
const asList = <T>(answer: T[] | null | undefined): T[] => (Array.isArray(answer) ? answer : []);

/** Skips saving for chats that exist only in this window, and returns true as if the data was stored. */
const unlessEphemeral = async (
  projectPath: string,
  chatId: string,
  save: () => Promise<boolean> | undefined,
): Promise<boolean> => isEphemeralChat(projectPath, chatId) || Boolean(await save());

/**
 * Test plans are read through the same host call as plans, so the suffix keeps the two apart: chat
 * `a` has its test plan under `a__test_plan`.
 */
const testPlanKey = (chatId: string): string => `${chatId}__test_plan`;

function approval(): Record<string, unknown> {
  // Read once, so that both timestamps are equal.
  const now = new Date().toISOString();
  return { status: "approved", createdAt: now, approvedAt: now, version: 1 };
}

/** Earlier versions stored only the plan itself, without the object around it. */
async function loadPlan<Record extends object>(
  projectPath: string,
  key: string,
  field: "plan" | "testPlan",
): Promise<Record | null> {
  const stored = await hostAPI().chatGetApprovedPlan?.(projectPath, key);
  if (!stored) return null;
  // The type check must come first, because `in` throws on a string. A stored string "Do it" with
  // the field `plan` becomes `{ plan: "Do it", metadata: null }`, while an object that has the
  // field is returned unchanged.
  const isRecord = typeof stored === "object" && field in stored;
  return (isRecord ? stored : { [field]: stored, metadata: null }) as Record;
}

export const sideRecords: SideRecords = {
  loadSelectedPathsForPath: async (projectPath, chatId) =>
    asList(await hostAPI().chatGetSelectedPaths?.(projectPath, chatId)),
  saveSelectedPathsForPath: (projectPath, chatId, paths) =>
    unlessEphemeral(projectPath, chatId, () => hostAPI().chatSaveSelectedPaths?.(projectPath, chatId, paths)),

  loadFileDiffsForPath: async (projectPath, chatId) =>
    (await hostAPI().chatGetChatFileDiffs?.(projectPath, chatId)) ?? {},
  saveFileDiffsForPath: (projectPath, chatId, diffs) =>
    unlessEphemeral(projectPath, chatId, () => hostAPI().chatSaveChatFileDiffs?.(projectPath, chatId, diffs)),

  loadBranchSelectionsForPath: async (projectPath, chatId) =>
    (await hostAPI().chatGetBranchSelections?.(projectPath, chatId)) ?? {},
  saveBranchSelectionsForPath: async (projectPath, chatId, selections) =>
    Boolean(await hostAPI().chatSaveBranchSelections?.(projectPath, chatId, selections)),
  loadActiveBranchPathForPath: async (projectPath, chatId) =>
    asList(await hostAPI().chatGetActiveBranchPath?.(projectPath, chatId)),
  buildActiveBranchPathForPath: async (projectPath, chatId, selections) =>
    asList(await hostAPI().chatBuildActiveBranchPath?.(projectPath, chatId, selections)),

  loadApprovedPlanForPath: (projectPath, chatId) => loadPlan<ApprovedPlanRecord>(projectPath, chatId, "plan"),
  // The default metadata is created anew for each call that passes none. A null plan is handed to
  // the host as null, without metadata around it.
  saveApprovedPlanForPath: async (projectPath, chatId, plan, metadata = approval()) => {
    await ensureChatExists(projectPath, chatId);
    return Boolean(await hostAPI().chatSaveApprovedPlan?.(projectPath, chatId, plan && { plan, metadata }));
  },
  loadApprovedTestPlanForPath: (projectPath, chatId) =>
    loadPlan<ApprovedTestPlanRecord>(projectPath, testPlanKey(chatId), "testPlan"),

  loadWorkflowStateForPath: async (projectPath, chatId, messageId) =>
    (await hostAPI().chatGetWorkflowState?.(projectPath, chatId, messageId)) ?? null,
  saveWorkflowStateForPath: (projectPath, chatId, messageId, state) =>
    unlessEphemeral(projectPath, chatId, () =>
      hostAPI().chatSaveWorkflowState?.(projectPath, chatId, messageId, state),
    ),

  loadDAGStateForPath: async (projectPath, chatId) =>
    (await hostAPI().chatGetDAGState?.(projectPath, chatId)) ?? null,
  saveDAGStateForPath: (projectPath, chatId, state) =>
    unlessEphemeral(projectPath, chatId, () => hostAPI().chatSaveDAGState?.(projectPath, chatId, state)),
};
