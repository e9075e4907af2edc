import { ignore, refuse } from "../refuse";

export const sourceControlChannels = () => ({
  requests: refuse("This part of Vantre", [
    "project:getGitStatus",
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
    "auto-commit:set-enabled",
    "auto-commit:get-enabled",
    "auto-push:set-enabled",
    "auto-push:get-enabled",
  ]),
  messages: ignore([]),
});
