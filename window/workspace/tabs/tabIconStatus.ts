import type { TabStatus } from "./tabStatusStore";

interface TabActivity {
  isChat: boolean;
  hasError: boolean;
  isGenerating: boolean;
  backgroundStatus?: TabStatus;
}

/** What a chat's icon tells. What waits for the user comes first, and work in progress before old news. */
export function tabIconStatus(activity: TabActivity): TabStatus | "generating" | undefined {
  const { isChat, hasError, isGenerating, backgroundStatus } = activity;
  if (!isChat) return undefined;
  if (backgroundStatus === "attention") return "attention";
  if (hasError || backgroundStatus === "error") return "error";
  return isGenerating ? "generating" : backgroundStatus;
}
