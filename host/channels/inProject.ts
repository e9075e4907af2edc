import type { RequestChannel } from "../../contract";
import type { KnownProjects, Project } from "../storage/knownProjects";
import type { Caller, RequestHandlers } from ".";

type WithProject<Handler> = Handler extends (
  caller: Caller,
  path: string,
  ...others: infer Others
) => infer Result
  ? (caller: Caller, project: Project, ...others: Others) => Result
  : never;

type ProjectHandlers = { [C in RequestChannel]: WithProject<RequestHandlers[C]> };

/**
 * Vantre's windows name a project by its path. This function wraps the handlers of requests, so that each handler gets
 * a `Project` instead of the path.
 */
export function inProject<Handlers extends Partial<ProjectHandlers>>(
  known: Pick<KnownProjects, "at">,
  handlers: Handlers,
): Pick<RequestHandlers, keyof Handlers & RequestChannel> {
  const fromPaths = Object.entries(handlers).map(([channel, handler]) => [
    channel,
    (caller: Caller, path: string, ...others: unknown[]) =>
      (handler as (...args: unknown[]) => unknown)(caller, known.at(path), ...others),
  ]);
  return Object.fromEntries(fromPaths);
}
