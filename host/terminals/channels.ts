import type { RequestHandlers } from "../channels";
import { ignore, refuse } from "../refuse";
import type { WindowProjects } from "../windows/windowProjects";
import { checkSafety } from "./checkSafety";

export function terminalsChannels({ projects }: { projects: WindowProjects }) {
  const requests = {
    "terminal:check-safety": ({ windowId }, command) => checkSafety(command, projects.of(windowId)),
    ...refuse("The terminal", [
      "terminal:create",
      "terminal:detect-profiles",
      "terminal:list",
      "terminal:close-missing-projects",
    ]),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: ignore(["terminal:write", "terminal:resize", "terminal:dispose"]) };
}
