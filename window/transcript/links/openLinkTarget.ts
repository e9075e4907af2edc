import { type LinkTarget, linkTargetUrl } from "./classifyMarkdownLink";
import { type OpenRequest, openInEditor } from "./openInEditor";

/** Opens what a link of a reply leads to: beside the chat, or with Ctrl or ⌘ in the user's own browser. */
export function openLinkTarget(
  target: LinkTarget,
  { ctrlKey, metaKey }: { ctrlKey: boolean; metaKey: boolean },
  request: OpenRequest,
): void {
  const url = linkTargetUrl(target);
  if (ctrlKey || metaKey) {
    if (url) void window.hostAPI.ipc.invoke("browser:open-external", url).catch(() => {});
  } else if (url) {
    window.dispatchEvent(new CustomEvent("vantre-open-browser-tab", { detail: { url } }));
  } else if (target.kind === "editor-file") openInEditor(target.filePath, request);
}
