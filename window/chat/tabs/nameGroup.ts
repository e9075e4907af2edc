/*
 * Gets a name for a tab group in the background and applies it through the store's renameGroup.
 * The caller gets no promise back. Without titles or in the studio the fallback name is applied at
 * once, otherwise a name follows after the answer, the time limit or a failure.
 */
import { getActiveMergePreset, LogCategory, logger, useGlobalStore } from "../../core";
import { needs } from "../needs";
import { GROUP_NAME_PLACEHOLDER } from "./groupNames";
import type { TabStoreState } from "./types";

const FALLBACK_NAME = "New Group";
const NAMING_LIMIT_MS = 5000;

/** Lets the helper model name a new group after its tabs, unless the user names it meanwhile. */
export function triggerGroupNameGeneration(
  groupId: string,
  titles: string[],
  getState: () => TabStoreState,
): void {
  // Looks the group up again when the name arrives, because by then it may be gone or have a name
  // of its own, and both cases are left alone.
  const rename = (name: string) => {
    const group = getState().tabGroups.find(({ id }) => id === groupId);
    if (group && (!group.name || group.name === GROUP_NAME_PLACEHOLDER))
      getState().renameGroup(groupId, name);
  };
  // The studio shows no tabs, so the group needs no generated name.
  const isShown = useGlobalStore.getState().workspaceMode !== "studio";
  if (titles.length === 0 || !isShown) return rename(FALLBACK_NAME);
  askForName(groupId, titles, getState().currentPath ?? "").then(
    (name) => rename(name?.trim() || FALLBACK_NAME),
    () => {
      logger.warn(LogCategory.CHAT, "Group name generation failed, using fallback");
      rename(FALLBACK_NAME);
    },
  );
}

async function askForName(
  groupId: string,
  tabTitles: string[],
  projectPath: string,
): Promise<string | undefined> {
  const agent = await needs.getGroupNamingAgent();
  if (!agent) return undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Resolves instead of rejecting, so five seconds without an answer lead to the fallback name
  // without the failure warning.
  const limit = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), NAMING_LIMIT_MS);
  });
  const naming = agent.run(
    { groupId, tabTitles },
    {
      sessionId: groupId,
      projectPath,
      chatHistory: [],
      selectedFiles: [],
      modelPresets: { small: getActiveMergePreset(), large: null, custom: null },
      additionalContext: "",
    },
  );
  // Losing the race doesn't stop the agent's run, but its late answer is ignored. The timer is
  // cleared whether the run succeeds or throws.
  const outcome = await Promise.race([naming, limit]).finally(() => clearTimeout(timer));
  return outcome?.data?.name;
}
