import { planSeedOf, planSeedOfFile } from "../../contract";
import type { RequestHandlers } from "../channels";
import { ignore, refuse } from "../refuse";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import { findEditorFile } from "./findEditorFile";
import { openExternal } from "./openExternal";

export function browserChannels({ windows, projects }: { windows: Windows; projects: WindowProjects }) {
  const requests = {
    "browser:open-external": (_caller, address) => openExternal(address),
    "browser:detect-plan-seed": (_caller, address) => planSeedOf(address),
    "file:open-in-editor": async (caller, path, sourceChatId, startLine, endLine, fromInlineFileLink) => {
      const found = await findEditorFile(projects.of(caller.windowId), path);
      if (!found.success) return found;
      windows.send(caller, "file:open-in-editor", {
        filePath: found.filePath,
        sourceChatId,
        planSeed: planSeedOfFile(found.filePath),
        startLine,
        endLine,
        fromInlineFileLink,
      });
      return { success: true };
    },
    ...refuse("Browser tabs", ["browser:viewport:get"]),
  } satisfies Partial<RequestHandlers>;
  const messages = ignore([
    "browser:viewport:set",
    "browser:bridge:response",
    "browser:bridge:console",
    "browser:bridge:webcontents-ready",
    "browser:bridge:navigation",
    "browser:bridge:tab-closed",
    "browser:bridge:tab-crashed",
    "browser:bridge:open-devtools",
  ]);
  return { requests, messages };
}
