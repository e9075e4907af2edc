import { ignore, refuse } from "../refuse";

export const assistanceChannels = () => ({
  requests: refuse("This part of Vantre", [
    "slashcommand:get-commands",
    "slashcommand:reload-commands",
    "slashcommand:get-command",
    "slashcommand:get-commands-directory",
    "slashcommand:execute-builtin",
    "shortcuts:get-project",
    "shortcuts:refresh-project",
    "shortcuts:consume-slot",
    "memory:getReminderState",
    "memory:list",
    "memory:forget",
    "memory:edit",
    "remote-access:get-status",
    "remote-access:set-enabled",
  ]),
  messages: ignore([]),
});
