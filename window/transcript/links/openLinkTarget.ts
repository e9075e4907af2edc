import { raise } from "../../bridge";
import { openClickedFile } from "../../files";
import { type LinkTarget, linkTargetUrl } from "./classifyMarkdownLink";

/** Opens a link's target in this window, or with Ctrl or ⌘ in the user's own browser. */
export function openLinkTarget(
  target: LinkTarget,
  { ctrlKey, metaKey }: { ctrlKey: boolean; metaKey: boolean },
  chatId: string | null,
): void {
  const url = linkTargetUrl(target);
  if (ctrlKey || metaKey) {
    if (url) void window.hostAPI.ipc.invoke("browser:open-external", url).catch(() => {});
  } else if (target.kind === "web") raise("vantre-open-browser-tab", { url: target.url });
  else if ("filePath" in target) {
    const { filePath, otherPaths = [], ...place } = target;
    void openClickedFile([filePath, ...otherPaths], { ...place, chatId, isInText: true });
  }
}
