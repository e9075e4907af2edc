import type { HookPayload } from "../../contract";
import type { RequestHandlers } from "../channels";
import type { Hooks } from "./openHooks";

export const hooksChannels = ({ hooks }: { hooks: Hooks }) => ({
  requests: {
    "hooks:run": (_caller, event, payload, project) =>
      hooks.run({ ...payload, event } as HookPayload, project),
    "hooks:test": (_caller, hook, project) => hooks.test(hook, project ?? undefined),
    "hooks:get-project": (_caller, project) => hooks.ofProject(project),
    "hooks:set-project": (_caller, project, list) => hooks.setOfProject(project, list),
  } satisfies Partial<RequestHandlers>,
  messages: {},
});
