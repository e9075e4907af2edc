/*
 * Builds the tools that the model may call while it talks as the companion. One group is derived
 * from the table of action rules: its tools send the window a request and wait for the reply. The
 * other is a fixed list, answered partly by the host and partly by the window. Conversation runs
 * the tools, and turns an error thrown by one into a failed result that the model can read.
 */
import { z } from "zod";
import {
  type CompanionConfig,
  type CompanionModel,
  type CompanionStart,
  isLocalEndpoint,
  isRecord,
  type ModelPreset,
} from "../../../contract";
import { COMPANION_ACTION_RULES } from "../../../contract/companionActions";
import { DOCS_INDEX, readDocsPage } from "../../application/docs";
import { HOST_OFFERS } from "../../application/offers";
import { askOnce } from "../conversation/askOnce";
import type { Send } from "../conversation/pageConversations";
import { type ConversationTool, objectOf } from "../conversation/types";
import type { VoiceServices } from "../services";

export interface CompanionServices
  extends Pick<VoiceServices, "callModel" | "speech" | "profile" | "chats" | "known" | "docsDir"> {
  config(): CompanionConfig;
  listModels(): CompanionModel[];
}

const text = { type: "string" };
/**
 * Has the same code as a refusal that comes from the window, but is returned without asking the
 * window again.
 */
const REFUSED_ALREADY = {
  ok: false,
  code: "user-denied",
  message: "The user has just refused this. Wait for their next words.",
};

/**
 * The companion is a model with which the user talks. These tools let it do something in Vantre's window, such as
 * opening a tab. Where consent is needed, the window asks the user first. `refused` remembers the actions that the user
 * has refused, so that the model doesn't ask for them over and over.
 */
export function actionTools(
  { tools }: CompanionStart,
  config: CompanionConfig,
  refused: Set<string>,
  send: Send,
): ConversationTool[] {
  return Object.entries(COMPANION_ACTION_RULES).flatMap(
    ([actionId, { requiresConfirmation: tier, verb, schema }]) => {
      if (actionId === "companion.auth.signOut" && !HOST_OFFERS.account) return [];
      // Tier-3 actions depend on the user's setting alone. The others must be among the tools that
      // the window listed at the start.
      if (!(tier === "tier-3" ? config.enableDestructiveActions : tools.some(({ id }) => id === actionId)))
        return [];
      // With "input", the schema describes what the model has to send, so a field with a default
      // value isn't required.
      const { $schema: _, ...parameters } = z.toJSONSchema(schema, { io: "input" });
      const { choices = {} } = tools.find(({ id }) => id === actionId) ?? {};
      // Narrows a parameter to the values that the window named. With choices of { tab: ["a", "b"]
      // }, `tab` becomes a string that must be "a" or "b", and its former definition is replaced
      // entirely.
      for (const [name, values] of Object.entries(choices))
        parameters.properties = { ...parameters.properties, [name]: { type: "string", enum: values } };
      // Common model APIs don't accept dots in tool names, so "companion.auth.signOut" is offered
      // as "companion_auth_signOut"; the window still gets the id with dots. `waitsForUser` makes
      // Conversation finish speaking and hand the turn to the user before the call runs.
      const tool: ConversationTool = {
        name: actionId.replaceAll(".", "_"),
        description: verb,
        parameters,
        waitsForUser: tier === "tier-2" && !config.alwaysAllowedActions.includes(actionId),
        async run(args, { askWindow }) {
          if (refused.has(actionId)) return REFUSED_ALREADY;
          const result = await askWindow((callId) =>
            send("companion:action-requested", { callId, actionId, args }),
          );
          // The refusal holds for the action whatever its arguments, until the user's next words
          // empty the set.
          if (isRecord(result) && result.code === "user-denied") refused.add(actionId);
          return result;
        },
      };
      return tool;
    },
  );
}

/**
 * Returns the companion's other tools. They need no consent, since they neither read the user's files nor run anything.
 */
export function hostTools(
  { chats, known, docsDir, callModel, listModels }: CompanionServices,
  { projectRoot, targets, mainPreset }: CompanionStart,
  talker: ModelPreset,
  send: Send,
  closeAfterAnswer: () => void,
): ConversationTool[] {
  const tools: ConversationTool[] = [
    {
      name: "look_at_window",
      description:
        "What the user sees: the open tabs with their index, or the active chat with its draft and the ids of its last messages. Look before you change any of it.",
      parameters: objectOf({ part: { type: "string", enum: ["tabs", "chat"] } }),
      // Any part other than "tabs" counts as "chat". The window is also told whether the talking
      // model runs at a local endpoint.
      run: ({ part }, { askWindow }) =>
        askWindow((callId) =>
          send("companion:view-requested", {
            callId,
            part: part === "tabs" ? "tabs" : "chat",
            isLocal: isLocalEndpoint(talker.apiEndpoint),
          }),
        ),
    },
    {
      name: "list_models",
      description: "The ids of the user's models.",
      parameters: objectOf({}),
      run: listModels,
    },
    {
      name: "list_chats",
      description: "The ids and titles of this project's chats.",
      parameters: objectOf({}),
      run: async () =>
        (await chats.records(known.at(projectRoot))).slice(0, 50).map(({ id, title }) => ({ id, title })),
    },
    {
      name: "read_docs",
      description: "A page of Vantre's manual; without a page, the list of pages.",
      parameters: objectOf({ page: text }, []),
      // A missing or empty page leads to the index.
      run: ({ page }) => readDocsPage(docsDir, String(page || DOCS_INDEX)),
    },
    {
      name: "show_in_interface",
      description: `Spotlights parts of the window, one after another, with a short text.\n${targets
        .map(({ id, summary }) => `${id}: ${summary}`)
        .join("\n")}`,
      parameters: objectOf(
        {
          targetIds: { type: "array", items: text },
          text,
          explanations: {
            type: "array",
            items: text,
            description: "For each target, in the user's language, what it's good for in one sentence",
          },
        },
        ["targetIds", "text"],
      ),
      run({ targetIds, text, explanations }) {
        const isKnown = (wanted: unknown) => targets.some(({ id }) => id === wanted);
        // A single unknown id rejects the whole call before anything is sent, and the error's text
        // tells the model where the valid ids are.
        if (!Array.isArray(targetIds) || targetIds.length === 0 || !targetIds.every(isKnown))
          throw new Error("targetIds must list ids from this tool's description.");
        // This doesn't wait for the window. As nothing is returned, Conversation reports { ok:
        // true } to the model.
        send("companion:guide-requested", {
          targetIds,
          text: String(text ?? ""),
          explanations: Array.isArray(explanations) ? explanations.map(String) : [],
        });
      },
    },
    {
      name: "close_companion",
      description: "Ends the conversation when the user is done.",
      parameters: objectOf({}),
      isLast: true,
      run: closeAfterAnswer,
    },
  ];
  // Offered only if the main model differs from the one talking, in provider or in model id;
  // otherwise the model would be asking itself.
  if (
    mainPreset &&
    (mainPreset.provider_id !== talker.provider_id || mainPreset.model_id !== talker.model_id)
  )
    tools.push({
      name: "ask_main_model",
      description: "Puts a hard question to the user's stronger model, which sees nothing but the question.",
      parameters: objectOf({ question: text }),
      run({ question }, { signal }) {
        // The window hears of the question before the wait begins. The signal stops the request
        // when the user goes on.
        send("companion:ask-heavy-requested", { question: String(question ?? "") });
        return askOnce(callModel, mainPreset, String(question), signal);
      },
    });
  return tools;
}
