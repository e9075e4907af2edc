/*
 * Offers the hooks to callers as requests: run the hooks for an event, test a single hook, and
 * read or replace a project's own list. For a run or a test, the project is optional; without one,
 * the hooks service works with the global hooks or the given hook alone.
 */
import { type HookPayload, PermissionMode } from "../../contract";
import type { Agent } from "../agent/openAgent";
import type { RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import type { KnownProjects } from "../storage/knownProjects";
import type { Hooks } from "./openHooks";

interface HookServices {
  hooks: Hooks;
  agent: Agent;
  known: KnownProjects;
}

export const hooksChannels = ({ hooks, agent, known }: HookServices) => ({
  requests: {
    "hooks:run": (_caller, event, payload, project) =>
      hooks.run({ ...payload, event } as HookPayload, project ? known.at(project) : undefined),
    "hooks:test": async (_caller, hook, path) => {
      const mode = () => PermissionMode.EverythingYes;
      const project = path ? known.at(path) : undefined;
      // The test reads just the names and parameters of these tools to make up a sample call. It
      // doesn't run the tools themselves.
      return hooks.test(hook, project, await agent.tools.offer({ mode, preset: {}, project }));
    },
    ...inProject(known, {
      "hooks:get-project": (_caller, project) => hooks.ofProject(project),
      "hooks:set-project": (_caller, project, list) => hooks.setOfProject(project, list),
    }),
  } satisfies Partial<RequestHandlers>,
  messages: {},
});
