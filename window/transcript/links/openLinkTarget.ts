import { raise } from "../../bridge";
import { type LinkTarget, linkTargetUrl, localFileUrl } from "./classifyMarkdownLink";
import { findExisting, type OpenRequest, openInEditorOrTell } from "./openInEditor";

/** Opens what a link leads to: beside the chat, or with Ctrl or ⌘ in the user's own browser. */
export function openLinkTarget(
  target: LinkTarget,
  { ctrlKey, metaKey }: { ctrlKey: boolean; metaKey: boolean },
  request: OpenRequest,
): void {
  const url = linkTargetUrl(target);
  if (ctrlKey || metaKey) {
    if (url) void window.hostAPI.ipc.invoke("browser:open-external", url).catch(() => {});
  } else if (target.kind === "web") openTab(target.url);
  else if (target.kind === "browser-viewable-file") void openViewable(pathsOf(target));
  else if (target.kind === "editor-file")
    void openInEditorOrTell(pathsOf(target), { line: target.line, part: target.part, ...request });
}

const pathsOf = ({ filePath, otherPaths = [] }: { filePath: string; otherPaths?: string[] }) => [
  filePath,
  ...otherPaths,
];

const openTab = (url: string) => raise("vantre-open-browser-tab", { url });

async function openViewable(paths: readonly string[]): Promise<void> {
  const path = await findExisting(paths);
  if (path) openTab(localFileUrl(path));
}
