/*
 * Keeps English message templates under short keys, and fills their `{{name}}` places on request.
 * The order of the entries matters where one template also fits another's text: "Command not
 * found: {{command}}" would take in the whole longer message about a blank, so the longer template
 * stands before it. `keysUnreadable` gets its opening words once, when the module loads; its
 * `{{…}}` places stay open until `hostText` is called.
 */
import { KEYS_UNREADABLE } from "./settings";

/**
 * What the host itself says to the user. It speaks English, as its log does; the window knows each of these texts
 * again and tells it in the user's language.
 * Of two that fit, the first counts.
 */
export const HOST_TEXTS = {
  filesNotSaved: "These files couldn't be saved: {{files}}. Vantre goes on running, so that nothing is lost.",
  projectGone:
    "The project's folder {{folder}} is gone. If it was moved or renamed, open it where it is now.",
  newMcpServers:
    "This project's .mcp.json names MCP servers ({{names}}). They stay off until you enable them in Settings → MCP.",
  fileSetAside: "{{path}} couldn't be read ({{reason}}). It was moved to {{aside}}.",
  partsLeftOut: "Parts of {{path}} couldn't be read and were left out. A copy is kept as {{aside}}.",
  chatDamaged: "A part of the chat “{{title}}” is damaged and can't be shown. A copy of its file was kept.",
  chatNotSaved:
    "A chat can't be saved in {{folder}} ({{reason}}). Its newest part will be saved as soon as that works again, and is lost if Vantre ends before.",
  linkRemoved: "{{path}} was a link to {{target}}. Chats stay inside their project, so the link was removed.",
  keysUnreadable: `${KEYS_UNREADABLE} ({{reason}}). They lie in {{path}} and are unlocked by {{keyPath}}. Restore both files and start Vantre again, or enter a key in the settings to begin anew.`,
  mcpNeedsSignIn: "This server needs you to sign in. Click Connect.",
  mcpConnectionLost: "The connection to the server was lost.",
  mcpEndedBecause: "The server ended with exit code {{code}}. {{reason}}",
  mcpEnded: "The server ended with exit code {{code}}.",
  mcpCommandHasBlank:
    "Command not found: {{command}}. What follows the program's name belongs into its arguments.",
  mcpCommandMissing: "Command not found: {{command}}",
  noSpeechService: "No speech service is set up. Choose one in Settings → Voice.",
  noAddress: "This provider has no address yet.",
  noModelList: "The server answers, but with no list of models.",
  keyCharacter: "A key can't hold the character “{{character}}”.",
} as const;

/**
 * Derived from the object's keys, so a renamed or removed text makes calls with its old name fail
 * to compile.
 */
export type HostText = keyof typeof HOST_TEXTS;

/**
 * A place without a value becomes empty: `mcpEnded` with `{ code: "1" }` ends in "exit code 1.",
 * without values in "exit code .". The replacer is a function, so `$&` in a value stays literal.
 */
export const hostText = (name: HostText, values: Record<string, string> = {}): string =>
  HOST_TEXTS[name].replace(/\{\{(\w+)\}\}/g, (_, value) => values[value] ?? "");
