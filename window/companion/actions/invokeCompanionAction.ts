/*
 * Takes an action id with unchecked arguments and carries it through validation, the user's
 * consent and the run itself, ending in an `ActionResult`. Tier-2 actions wait here for the
 * answer, whereas tier-3 actions return at once and send their outcome to the host later.
 * Conditions are tested before a question, to spare the user a pointless one, and again after it,
 * because the window can change while the user decides. Refusals are reported to the host only;
 * completed and failed runs also leave a breadcrumb for the user.
 */
import { z } from "zod";
import { type ActionReport, type ActionResult, type CompanionTool, isRecord } from "../../../contract";
import {
  COMPANION_ACTION_IDS,
  COMPANION_ACTION_RULES,
  type CompanionActionId,
  isKnownAction,
} from "../../../contract/companionActions";
import { hostConnected } from "../../bridge";
import { getChatRegistryStore, getMountedTabStoreActions } from "../../chat";
import { getErrorMessage, invokeIpc, useGlobalStore } from "../../core";
import { i18n, type TextKey } from "../../i18n";
import { readSettingsTab, SETTINGS_TAB_LABELS, useSettingsModalStore } from "../../settings";
import {
  ACTION_CHECKS,
  ACTION_RUNS,
  type ActionOutcome,
  activeChatId,
  isDoneToChat,
  isGenerating,
} from "./actionRuns";
import { useCompanionBreadcrumbStore } from "./breadcrumbStore";
import { askToAllow, askToConfirm } from "./confirmationStores";
import { ActionFailure, outcome, shownReason, verbOf } from "./wording";

/**
 * A tier-3 action needs an entry here: `putToUser` refuses one without it as disabled. Where
 * `phrase` is absent, the user confirms without typing anything.
 */
const DESTRUCTIVE: Partial<Record<CompanionActionId, { detail: TextKey; phrase?: string }>> = {
  "companion.auth.signOut": { detail: "common:companion.confirm.signOut", phrase: "SIGN OUT" },
  "companion.chat.delete": { detail: "common:companion.confirm.deleteChat", phrase: "DELETE" },
  "companion.generation.forceStop": { detail: "common:companion.confirm.forceStop" },
  "companion.chat.sendOnBehalf": { detail: "common:companion.confirm.sendOnBehalf", phrase: "SEND" },
};
const BECAME_BUSY = "a generation started while you were deciding — try again once it finishes";

type Arguments = Record<string, unknown>;

/**
 * Read afresh on each call, so a setting changed while a question was open counts from the next
 * check.
 */
const config = () => useGlobalStore.getState().companionConfig;
/** Whether the action must wait, because the active chat or the chat in its arguments is generating. */
const mustWait = (id: CompanionActionId, { chatId }: Arguments) =>
  COMPANION_ACTION_RULES[id].requiresIdle &&
  (isGenerating(activeChatId()) || (typeof chatId === "string" && isGenerating(chatId)));

/**
 * `news` is spread last, so an undo can replace the default `kind`. A failed report is swallowed,
 * because it must not change the result of an action that has already been decided.
 */
function report(
  actionId: CompanionActionId,
  news: Pick<ActionReport, "status"> & Partial<ActionReport>,
): void {
  const tier = COMPANION_ACTION_RULES[actionId].requiresConfirmation;
  const event = {
    kind: "registry-invoke",
    actionId,
    tier,
    source: "companion",
    observedAt: Date.now(),
  } as const;
  invokeIpc("companion:registry-invoke", { ...event, ...news }).catch(() => {});
}

/**
 * The host gets just the code; the message and details go back to the caller.
 */
function refuse(id: CompanionActionId, code: string, message: string, details?: unknown): ActionResult {
  report(id, { status: "rejected", errorCode: code });
  return { ok: false, code, message, details };
}

/** The title of the chat that the action would change. */
function titleOf(id: CompanionActionId, args: Arguments, chatId: string | null): string | undefined {
  // A chat named in the arguments takes precedence over `chatId`, and is looked up in the
  // registry, so it needs no open tab.
  if (typeof args.chatId === "string") return getChatRegistryStore().getState().getChat(args.chatId)?.title;
  const { tabs = [] } = getMountedTabStoreActions()?.getState() ?? {};
  return isDoneToChat(id) ? tabs.find((tab) => tab.id === chatId)?.title : undefined;
}

/**
 * Runs an action. Every action must go through here: the arguments are checked, and the user is asked if the action's
 * tier requires it. The action applies to `chatId`, even if another chat is active by then.
 */
export async function invokeCompanionAction(
  id: string,
  given: unknown,
  chatId = activeChatId(),
): Promise<ActionResult> {
  // An unknown id has no rule and thus no tier to report, so this refusal skips `refuse`.
  if (!isKnownAction(id)) return { ok: false, code: "unknown-action-id" };
  const { schema, requiresConfirmation: tier } = COMPANION_ACTION_RULES[id];
  // Anything but a record counts as no arguments: `null` passes for an action that requires none
  // and fails the schema of one that does. From here on, the parsed `args` are used, not `given`.
  const { data: args, error } = (schema as z.ZodType<Arguments>).safeParse(isRecord(given) ? given : {});
  if (error)
    return refuse(id, "schema-validation-failed", "args did not match action schema", z.flattenError(error));
  if (mustWait(id, args))
    return refuse(
      id,
      "generation-in-flight",
      "action requires the chat to be idle — retry once the response is complete",
    );
  // Branches off before the obstacle check, which `putToUser` makes itself once it knows that
  // destructive actions are enabled.
  if (tier === "tier-3") return putToUser(id, args, chatId);
  const obstacle = obstacleTo(id, args, chatId);
  if (obstacle) return tellFailure(id, obstacle);
  if (tier === "tier-2" && !config().alwaysAllowedActions.includes(id)) {
    const chatTitle = titleOf(id, args, chatId);
    const answer = await askToAllow({ actionId: id, verb: verbOf(id), args, chatTitle });
    // No answer means that the question was never shown, because three were already open. It is
    // not a denial.
    if (!answer)
      return refuse(id, "confirmation-queue-full", "too many confirmations pending — please clear one first");
    if (answer === "deny") return refuse(id, "user-denied", "user denied the action");
    // If storing the permission fails, this run still goes ahead, and the user is asked again next
    // time.
    if (answer === "always") await invokeIpc("companion:always-allow:add", id).catch(() => {});
    if (mustWait(id, args)) return refuse(id, "generation-in-flight", BECAME_BUSY);
  }
  return runCompanionAction(id, args, chatId);
}

/** Checked before the question, so that the user isn't asked to confirm something impossible. */
function obstacleTo(id: CompanionActionId, args: Arguments, chatId: string | null): Error | undefined {
  try {
    // An action may have no check, and then nothing stands in its way. A check must throw
    // synchronously, since its return value is ignored and not awaited.
    (ACTION_CHECKS[id] as undefined | ((...given: [Arguments, string | null]) => unknown))?.(args, chatId);
    return undefined;
  } catch (error) {
    return error as Error;
  }
}

/** Asks the user, but returns at once. The result is reported to the host later. */
function putToUser(actionId: CompanionActionId, args: Arguments, chatId: string | null): ActionResult {
  const wording = DESTRUCTIVE[actionId];
  if (!wording || !config().enableDestructiveActions)
    return refuse(
      actionId,
      "tier-3-disabled",
      "tier-3 destructive actions are disabled in this build (Companion Settings → Destructive actions)",
    );
  const obstacle = obstacleTo(actionId, args, chatId);
  if (obstacle) return tellFailure(actionId, obstacle);
  const asked = askToConfirm({
    actionId,
    verb: verbOf(actionId),
    chatTitle: titleOf(actionId, args, chatId),
    destructiveDetail: i18n.t(wording.detail),
    confirmationText: wording.phrase,
    bodyPreview: typeof args.text === "string" ? args.text : undefined,
  });
  // One destructive question can be open at a time; a second is refused instead of queued.
  if (!asked)
    return refuse(
      actionId,
      "t3-confirmation-pending",
      "a destructive confirmation is already pending — resolve it first",
    );
  // Comes after the question has been accepted, so that a refused one is never reported as
  // awaiting.
  report(actionId, { status: "awaiting" });
  // If the user switches to another chat before answering, the action is dropped: the question names its chat
  // only by the title, which two chats can share.
  const shownChat = activeChatId();
  // Actions that aren't done to a chat are unaffected by switching.
  const isStillShown = () => !isDoneToChat(actionId) || activeChatId() === shownChat;
  asked
    .then(async (answer) => {
      // The order matters: a declined action is recorded as declined even if the chat has become
      // busy or another chat is in front.
      const result = await (answer === "decline"
        ? refuse(actionId, "user-denied", "")
        : mustWait(actionId, args)
          ? refuse(actionId, "generation-in-flight", BECAME_BUSY)
          : isStillShown()
            ? runCompanionAction(actionId, args, chatId)
            : tellFailure(actionId, new ActionFailure(outcome("chatChanged"))));
      // For example, a confirmed deletion that throws gives `T3_FAILED` with its message, while a
      // declined one gives `T3_DECLINED` with an empty message.
      const status = result.ok ? "T3_CONFIRMED" : answer === "decline" ? "T3_DECLINED" : "T3_FAILED";
      const errorMessage = result.ok ? undefined : result.message;
      await invokeIpc("companion:t3-status", { status, actionId, errorMessage, observedAt: Date.now() });
    })
    .catch(() => {});
  return {
    ok: false,
    code: "awaiting-confirmation",
    message:
      "Companion is asking the user to confirm a destructive action — wait for the outcome before continuing",
  };
}

/** Without the host, a change would exist only in this window and be lost with it. */
async function requireHost(): Promise<void> {
  if (!(await hostConnected()))
    throw new ActionFailure((lng) => i18n.t("common:messages.connectionLost", { lng }));
}

async function runCompanionAction(
  id: CompanionActionId,
  args: Arguments,
  chatId: string | null,
): Promise<ActionResult> {
  const { append } = useCompanionBreadcrumbStore.getState();
  try {
    await requireHost();
    // Repeated because the target may have changed during the question or the wait for the host.
    // Throwing it leads to the same failure path as an error in the run.
    const obstacle = obstacleTo(id, args, chatId);
    if (obstacle) throw obstacle;
    const run = ACTION_RUNS[id] as (
      ...given: [Arguments, string | null]
    ) => ActionOutcome | Promise<ActionOutcome>;
    const { summary, undo } = await run(args, chatId);
    // An undo needs the host as much as the action did, so it rejects without changing anything
    // when the connection is lost.
    const undoAndReport = async () => {
      await requireHost();
      report(id, { kind: "registry-invoke-undo", status: "done" });
      return undo?.();
    };
    // The breadcrumb of a chat action goes to the chat that was changed, even if the user has
    // moved on to another.
    append(isDoneToChat(id) ? chatId : activeChatId(), {
      kind: "info",
      text: i18n.t("common:companion.actions.done", { summary: summary() }),
      undo: undo && undoAndReport,
    });
    report(id, { status: "done" });
    // The user's breadcrumb is in their own language; the caller gets the English summary.
    return { ok: true, summary: summary("en") };
  } catch (error) {
    return tellFailure(id, error);
  }
}

/**
 * The breadcrumb goes to the chat now in front, where the user will see it. For an
 * `ActionFailure`, `message` is English while `shownReason` uses the user's language.
 */
function tellFailure(id: CompanionActionId, error: unknown): ActionResult {
  const message = getErrorMessage(error);
  useCompanionBreadcrumbStore.getState().append(activeChatId(), {
    kind: "error",
    text: i18n.t("common:companion.actions.failed", { verb: verbOf(id), message: shownReason(error) }),
  });
  report(id, { status: "run-error", errorCode: "run-error" });
  return { ok: false, code: "run-error", message };
}

const settingsPages = () =>
  useSettingsModalStore.getState().offeredTabs.flatMap((tab) => {
    // A tab that `readSettingsTab` doesn't recognize is left out of the choices.
    const known = readSettingsTab(tab);
    return known ? SETTINGS_TAB_LABELS[known] : [];
  });

/**
 * Tier-3 actions aren't listed, though `invokeCompanionAction` still accepts their ids. The
 * settings choices reflect the tabs offered at the time of the call.
 */
export const buildCompanionToolList = (): CompanionTool[] =>
  COMPANION_ACTION_IDS.flatMap((id) => {
    const { requiresConfirmation: tier, verb } = COMPANION_ACTION_RULES[id];
    if (tier === "tier-3") return [];
    const choices = id === "companion.settings.openTab" ? { tab: settingsPages() } : undefined;
    return { id, name: id, summary: verb, tier, choices };
  });
