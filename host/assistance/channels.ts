/*
 * Joins the request handlers for slash commands, suggestions, memories and phone access into one
 * object. The services that a caller passes in go to the first two groups; the small handlers need
 * none of them.
 */
import type { RequestHandlers } from "../channels";
import { ignore } from "../channels/refuse";
import { type CommandServices, commandChannels } from "./commands/commandChannels";
import { editMemory, forgetMemory, listMemories, memoryReminder } from "./memory/memory";
import { phoneAccessStatus } from "./phoneAccess";
import { type SuggestionChannelServices, suggestionChannels } from "./suggestions/suggestionChannels";

/**
 * `smallChannels` stands further down. That works because it's read when this function is called,
 * after the module has loaded.
 */
export const assistanceChannels = (services: CommandServices & SuggestionChannelServices) => ({
  requests: {
    ...commandChannels(services),
    ...suggestionChannels(services),
    ...smallChannels,
  },
  messages: ignore([]),
});

const smallChannels = {
  "memory:getReminderState": (_caller, project) => memoryReminder(project),
  "memory:list": (_caller, project) => listMemories(project),
  "memory:forget": (_caller, project, file) => forgetMemory(project, file),
  "memory:edit": (_caller, project, file, description) => editMemory(project, file, description),
  "remote-access:get-status": phoneAccessStatus,
  "remote-access:set-enabled": phoneAccessStatus,
} satisfies Partial<RequestHandlers>;
