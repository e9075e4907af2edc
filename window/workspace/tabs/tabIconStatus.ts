import type { TabStatus } from "./tabStatusStore";

interface TabActivity {
  isChat: boolean;
  hasError: boolean;
  isGenerating: boolean;
  backgroundStatus?: TabStatus;
}

/** The status that a chat's icon shows. A question for the user comes first, and a running reply before older news. */
export function tabIconStatus(activity: TabActivity): TabStatus | "generating" | undefined {
  const { isChat, hasError, isGenerating, backgroundStatus } = activity;
  if (!isChat) return undefined;
  if (backgroundStatus === "attention") return "attention";
  if (hasError || backgroundStatus === "error") return "error";
  return isGenerating ? "generating" : backgroundStatus;
}
