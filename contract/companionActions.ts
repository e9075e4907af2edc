// The contract's index doesn't export this file, so that zod is loaded only with the companion.
import { z } from "zod";
import { inPlainSight } from "./profile";
import type { ActionTier } from "./voice";

// Otherwise zod generates code, which the page's security policy forbids.
z.config({ jitless: true });

interface CompanionActionRule<Schema extends z.ZodType = z.ZodType> {
  /**
   * Holds a tier, not a yes or no. Even "tier-1" is truthy, so compare the value.
   */
  requiresConfirmation: ActionTier;
  /** read by the model; the user sees the window's own texts */
  verb: string;
  schema: Schema;
  /** the action is refused while the active chat is getting a reply */
  requiresIdle?: boolean;
}

/**
 * Takes the tier first and the rest in a second call, where the schema's exact type is inferred
 * for each action. That type survives in the table below, and ActionArguments depends on it. For
 * example, `asked("open a project", schema, IDLE)` yields "tier-2" with `requiresIdle` true;
 * without the third argument it is false.
 */
const ofTier =
  (requiresConfirmation: ActionTier) =>
  <Schema extends z.ZodType>(
    verb: string,
    schema: Schema,
    requiresIdle = false,
  ): CompanionActionRule<Schema> => ({
    requiresConfirmation,
    verb,
    schema,
    requiresIdle,
  });
const [harmless, asked, destructive] = [ofTier("tier-1"), ofTier("tier-2"), ofTier("tier-3")];

/**
 * Names the third argument in the table, where a bare `true` would say nothing.
 */
const IDLE = true;
/**
 * Strict, so an argument that the model makes up is an error. The plain objects below drop unknown
 * fields silently instead.
 */
const none = z.strictObject({});
/**
 * Rejects "" but accepts a single blank, which is why sending a message has a further check of its
 * own.
 */
const word = z.string().min(1);
/**
 * The transform runs during parsing, so use the parsed result and not the raw arguments. Empty
 * text is allowed here.
 */
const anyText = z.object({ text: z.string().transform(inPlainSight) });
const onOrOff = z.object({ enabled: z.boolean() });
/**
 * The loose inner object keeps further fields of the preset, while the outer one drops anything
 * beside `preset`.
 */
const model = z.object({ preset: z.looseObject({ providerId: word, modelId: word }) });

/** What the companion can do in a window. The host offers these as tools; the window checks and runs them. */
export const COMPANION_ACTION_RULES = {
  "companion.focus.chatInput": harmless("focus the chat input", none),
  "companion.scroll.toMessage": harmless("scroll to a message", z.object({ messageId: word })),
  "companion.settings.open": harmless("open settings", none),
  "companion.settings.close": harmless("close settings", none),
  "companion.settings.openTab": harmless("open a settings tab", z.object({ tab: word })),
  "companion.tab.switchByIndex": harmless("switch tab", z.object({ index: z.number().int().min(0) })),
  "companion.input.appendSlash": harmless(
    "insert a slash command",
    z.object({ command: word.transform(inPlainSight) }),
  ),
  "companion.input.appendText": harmless("append text", anyText),
  "companion.mcp.openSettings": harmless("open MCP settings", none),
  "companion.models.openSettings": harmless("open Models settings", none),
  "companion.focus.sendButton": harmless("focus the send button", none),
  "companion.focus.modelSelector": harmless("focus the model selector", none),
  "companion.focus.newTabButton": harmless("focus the new tab button", none),
  "companion.model.setMain": asked("set the main model", model),
  "companion.model.setHelper": asked("set the helper model", model),
  "companion.mute": asked("change Companion mute", onOrOff),
  "companion.proactive.toggle": asked("change proactive nudges", onOrOff),
  "companion.input.setText": asked("rewrite the chat input", anyText),
  "companion.input.attach": asked(
    "attach files to the chat input",
    z.object({ attachments: z.array(z.looseObject({ file_path: word })) }),
  ),
  "companion.input.clear": asked("clear the chat input", none),
  "companion.workflowMode.set": asked(
    "change the workflow mode",
    z.object({ mode: z.enum(["agentic", "manual"]) }),
  ),
  "companion.project.open": asked("open a project", z.object({ path: word }), IDLE),
  "companion.auth.signOut": destructive("sign out of this account", none),
  "companion.chat.delete": destructive("delete a chat", z.object({ chatId: word }), IDLE),
  "companion.generation.forceStop": destructive("stop the running generation", none),
  "companion.chat.sendOnBehalf": destructive(
    "send a message on your behalf",
    z.object({
      text: word
        .max(10_000)
        .transform(inPlainSight)
        .refine((text) => text.trim() !== "", "text must contain non-whitespace characters"),
    }),
  ),
  "companion.sidebar.openFiles": harmless("open the files panel", none),
};

export type CompanionActionId = keyof typeof COMPANION_ACTION_RULES;
/**
 * The output type describes arguments after the schema's transforms, which is what parsing
 * returns.
 */
export type ActionArguments<Id extends CompanionActionId> = z.output<
  (typeof COMPANION_ACTION_RULES)[Id]["schema"]
>;

/**
 * Object.keys is typed as plain strings, hence the cast. The ids come in the order of the table.
 */
export const COMPANION_ACTION_IDS = Object.keys(COMPANION_ACTION_RULES) as CompanionActionId[];
/**
 * Looks at own fields only. With `in`, inherited names such as "toString" would pass as actions.
 */
export const isKnownAction = (id: string): id is CompanionActionId =>
  Object.hasOwn(COMPANION_ACTION_RULES, id);
