import { type HookPayload, PermissionMode } from "../../contract";
import type { Agent } from "../agent/openAgent";
import type { RequestHandlers } from "../channels";
import type { Hooks } from "./openHooks";

export const hooksChannels = ({ hooks, agent }: { hooks: Hooks; agent: Agent }) => ({
  requests: {
    "hooks:run": (_caller, event, payload, project) =>
      hooks.run({ ...payload, event } as HookPayload, project),
    "hooks:test": async (_caller, hook, projectDir = undefined) => {
      const mode = () => PermissionMode.EverythingYes;
      return hooks.test(hook, projectDir, await agent.tools.offer({ mode, preset: {}, projectDir }));
    },
    "hooks:get-project": (_caller, project) => hooks.ofProject(project),
    "hooks:set-project": (_caller, project, list) => hooks.setOfProject(project, list),
  } satisfies Partial<RequestHandlers>,
  messages: {},
});
