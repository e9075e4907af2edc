import type { Caller, MessageHandlers, RequestHandlers } from "../channels";
import { ignore } from "../channels/refuse";
import type { Ending } from "./ending";
import type { Targets } from "./openTargets";
import type { QuitExchange } from "./quit";
import type { WindowProjects } from "./windowProjects";
import type { Windows } from "./windows";

interface WindowServices {
  windows: Windows;
  projects: WindowProjects;
  targets: Targets;
  quit: QuitExchange;
  ending: Ending;
  turns: { countOf(page: Caller): number };
}

export function windowsChannels({ windows, projects, targets, quit, ending, turns }: WindowServices) {
  /**
   * Stores which project a window of Vantre shows, so that the window opens with it after a restart. Nothing is stored
   * for hidden pages, since they would then open as windows after a restart.
   */
  const bind = async (windowId: string, project: string | null) => {
    if (windows.isOpen(windowId)) await projects.bind(windowId, project);
  };
  const requests = {
    "window:get-project": ({ windowId }) => projects.of(windowId)?.folder ?? null,
    "window:save-project": ({ windowId }, project) => bind(windowId, project),
    "window:clear-project": ({ windowId }) => bind(windowId, null),
    "window:hold-project": (_caller, project, held) => {
      if (held) projects.hold(project);
    },
    "is-first-window": ({ windowId }) => windows.isFirst(windowId),
    "get-last-closed-project": () => projects.lastClosed(),
    // Closes the page a moment later, so that it still gets the answer to this request.
    "close-window": (caller) => void setImmediate(() => windows.close(caller)),
    "error:restartApp": async (caller) => {
      if (await quit.mayRestart(caller, turns.countOf(caller))) setImmediate(() => windows.reload(caller));
    },
  } satisfies Partial<RequestHandlers>;
  const messages = {
    "app:quit": () => void ending.request(),
    "file-association-renderer-ready": (caller) => targets.readyForFiles(caller),
    "page:listens": (caller, channel) => windows.listens(caller, channel),
    "unsaved-files-response": (caller, answer) => quit.unsavedFiles(caller, answer),
    "discard-all-unsaved-files-complete": (_caller, answer) => quit.discarded(answer),
    "save-all-unsaved-files-complete": (_caller, answer) => quit.saved(answer),
    "app-close-response": (_caller, choice) => quit.chosen(choice),
    // Nothing to do: each page zooms itself.
    ...ignore(["zoom-in", "zoom-out", "reset-zoom"]),
  } satisfies Partial<MessageHandlers>;
  return { requests, messages };
}
