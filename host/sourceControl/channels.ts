import type { RequestHandlers } from "../channels";
import { refuse } from "../refuse";
import type { Settings } from "../settings/openSettings";
import { readGitStatus } from "./readGitStatus";

export function sourceControlChannels({ settings }: { settings: Settings }) {
  const requests = {
    "project:getGitStatus": (_caller, project) => readGitStatus(project),
    // The preferences hold both switches; these calls come beside a change of them.
    "auto-commit:get-enabled": () => settings.preferences().autoCommitEnabled,
    "auto-push:get-enabled": () => settings.preferences().autoPushEnabled,
    "auto-commit:set-enabled": () => {},
    "auto-push:set-enabled": () => {},
    ...refuse("Source control", [
      "git:repo-info",
      "git:discover-repos",
      "git:head",
      "git:working-changes",
      "git:commits",
      "git:commit-files",
      "git:file-patch",
      "git:commit-patch",
      "git:stage",
      "git:unstage",
      "git:stash",
      "git:discard",
      "git:commit",
      "git:push",
      "git:pull",
      "git:fetch",
      "git:suggest-commit-message",
    ]),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
