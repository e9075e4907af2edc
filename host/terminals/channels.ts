/*
 * Connects the requests and messages that come from windows to one `Terminals`, which is created
 * here and shared by the handlers that deal with running terminals. The caller is passed on with
 * each terminal id, because `Terminals` acts on an id only if the terminal belongs to the caller's
 * window. The same instance is registered with `ending`, which gets one function to close the
 * terminals and one to count the busy ones.
 */
import type { MessageHandlers, RequestHandlers } from "../channels";
import type { KnownProjects } from "../storage/knownProjects";
import type { Ending } from "../windows/ending";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import { checkSafety } from "./checkSafety";
import { detectProfiles } from "./profiles";
import { Terminals } from "./Terminals";

interface TerminalServices {
  known: Pick<KnownProjects, "at" | "look">;
  projects: WindowProjects;
  windows: Windows;
  ending: Ending;
}

export function terminalsChannels({ known, projects, windows, ending }: TerminalServices) {
  const terminals = new Terminals(windows);
  // `close` waits until the shells have exited, and kills those that still run after two seconds.
  ending.before(() => terminals.close());
  ending.breaksOff("terminals", () => terminals.countBusy());
  const requests = {
    "terminal:check-safety": ({ windowId }, command) =>
      checkSafety(command, projects.of(windowId)?.folder ?? null),
    "terminal:reader": (caller, id) => terminals.readerOf(caller, id),
    "terminal:create": (caller, shell, args, options) => {
      // Without a project, `readerOf` never answers "elsewhere", and `closeMissingProjects` leaves
      // the terminal alone.
      const project = options.projectPath ? known.at(options.projectPath) : undefined;
      return terminals.create(caller, shell, args, options, project);
    },
    "terminal:detect-profiles": () => detectProfiles(),
    "terminal:list": (caller) => terminals.list(caller),
    "terminal:close-missing-projects": (caller) => terminals.closeMissingProjects(caller, known.look),
  } satisfies Partial<RequestHandlers>;
  const messages = {
    "terminal:write": (caller, { id, data }) => terminals.write(caller, id, data),
    "terminal:resize": (caller, { id, cols, rows }) => terminals.resize(caller, id, cols, rows),
    "terminal:ack": (caller, { id, chars }) => terminals.acknowledge(caller, id, chars),
    "terminal:dispose": (caller, { id }) => terminals.dispose(caller, id),
  } satisfies Partial<MessageHandlers>;
  return { requests, messages };
}
