/*
 * Shows the next step of a chat as a banner with an action button and a dismiss button. Messages,
 * tabs, the approved plan and the running state are condensed into a state and then into a model.
 * The banner appears if there is a model and its key isn't among the chat's dismissed ones. The
 * action either shows the plan in a tab or sends a slash command to the chat as a user message.
 * Dismissals live in a shared store and must be loaded before anything is shown.
 */
import { useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { type TabActions, useChatStore, useTabActions, useTabStore, useTabStoreContext } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { deliverUserMessage } from "../../../engine";
import { i18n, useTranslation } from "../../../i18n";
import { Button, CloseIcon, IconButton } from "../../../kit";
import { useChatId, useSessionIsGeneratingSelector, useSessionMessagesSelector } from "../../../transcript";
import { needs } from "../../needs";
import { buildResumeBannerModel, type ResumeBannerModel, type ResumeOffer } from "./buildResumeBannerModel";
import { deriveResumeState, type PlanRef } from "./deriveResumeState";
import styles from "./ResumeBanner.module.css";
import { useResumeBannerStore } from "./resumeBannerStore";

/** Offers the next step in a chat that works on a plan. */
export function ResumeBanner() {
  const chatId = useChatId();
  // The key gives each chat its own instance, so a command still being sent in one chat doesn't
  // disable the button in another.
  return chatId && <ResumeBannerOfChat key={chatId} chatId={chatId} />;
}

function ResumeBannerOfChat({ chatId }: { chatId: string }) {
  const { t } = useTranslation();
  const model = useResumeBannerModel(chatId);
  const { hydrate, dismiss } = useResumeBannerStore.getState();
  const dismissals = useResumeBannerStore(({ byChat }) => byChat[chatId]);
  const { isSending, act } = useOfferAction(chatId);
  useEffect(() => hydrate(chatId), [chatId, hydrate]);

  // The record is undefined until the effect has run, and its status is "loading" until the stored
  // keys arrive. Waiting for "loaded" keeps an offer that was dismissed earlier from flashing up.
  if (!model || dismissals?.status !== "loaded" || dismissals.dismissedKeys.includes(model.dismissKey))
    return null;
  return (
    <div className={styles.banner} data-testid="resume-banner" data-resume-state={model.state.kind}>
      <span className={styles.label}>{t(model.labelKey)}</span>
      <Button
        variant="primary"
        data-testid={model.actionTestId}
        disabled={isSending}
        aria-disabled={isSending}
        onClick={() => act(model.state)}
      >
        {t(model.actionLabelKey)}
      </Button>
      <IconButton
        icon={CloseIcon}
        iconSize={16}
        label={t("common:buttons.dismiss")}
        data-testid="resume-banner-dismiss"
        onClick={() => dismiss(chatId, model.dismissKey)}
      />
    </div>
  );
}

function useResumeBannerModel(chatId: string): ResumeBannerModel | null {
  const isGenerating = useSessionIsGeneratingSelector();
  // Deferred, since searching the messages of a long chat takes time.
  const messages = useDeferredValue(useSessionMessagesSelector(), []);
  const approvedPlan = useChatStore((state) => state._stateBySession.get(chatId)?.approvedPlan ?? null);
  const hasActiveDagSession = needs.useHasTaskGraph(chatId);
  const planTab = useTabStore(({ tabs }) =>
    tabs.find((tab) => tab.kind === "plan" && tab.sourceChatId === chatId && tab.planUrl),
  );
  // Taken out as plain values for the memo below, so that a replaced tab object with the same plan
  // doesn't cause another search of the messages.
  const { planUrl, planIssueNumber } = planTab ?? {};
  return useMemo(() => {
    const planTabInfo = planUrl ? { planUrl, planIssueNumber: planIssueNumber ?? null } : null;
    return buildResumeBannerModel(
      deriveResumeState({ isGenerating, approvedPlan, messages, planTabInfo, hasActiveDagSession }),
    );
  }, [isGenerating, approvedPlan, messages, planUrl, planIssueNumber, hasActiveDagSession]);
}

function useOfferAction(chatId: string) {
  const tabs = useTabStoreContext();
  const actions = useTabActions();
  const [isSending, setSending] = useState(false);
  // Changes at once, whereas a second click before the next render would still see the old state.
  // This keeps a double click from sending the command twice.
  const isRunning = useRef(false);

  const send = async (command: string) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setSending(true);
    try {
      await deliverUserMessage(chatId, command);
    } catch (error) {
      logger.error(LogCategory.CHAT, "[ResumeBanner] command dispatch failed: {}", String(error));
    }
    // Reached after a failure too, since the error is caught and logged, so the user can press the
    // button again.
    isRunning.current = false;
    setSending(false);
  };

  const act = (offer: ResumeOffer): void => {
    // This offer sends nothing to the chat. It selects the tab in which the chat already shows
    // this plan, or opens a new one.
    if (offer.kind === "awaiting_plan_approval") {
      const open = tabs
        .getState()
        .tabs.find(
          ({ kind, sourceChatId, planUrl }) =>
            kind === "plan" && sourceChatId === chatId && planUrl === offer.planUrl,
        );
      if (open) actions.handleSelectTab(open.id, { moveToActivePane: true });
      else void openPlan(actions, chatId, offer);
    } else void send(commandOf(offer));
  };
  return { isSending, act };
}

/**
 * Interrupted work is resumed by repeating the first line of its command, such as "/fix 12". The
 * other two offers put their link behind a command.
 */
function commandOf(offer: Exclude<ResumeOffer, { kind: "awaiting_plan_approval" }>): string {
  if (offer.kind === "ready_to_implement") return `/implement ${offer.planUrl}`;
  if (offer.kind === "ready_to_review") return `/review ${offer.prUrl}`;
  return offer.resumeCommand ?? "/implement";
}

const openPlan = (
  { handleOpenBrowserTab }: TabActions,
  chatId: string,
  { planUrl, issueNumber }: PlanRef,
): Promise<unknown> =>
  handleOpenBrowserTab(planUrl, planTabTitle({ planUrl, issueNumber }), chatId, null, {
    kind: "plan",
    planUrl,
    planIssueNumber: issueNumber,
  });

function planTabTitle({ planUrl, issueNumber }: PlanRef): string {
  if (issueNumber !== null) return i18n.t("chat:resumeBanner.planTabTitle", { issueNumber });
  // Takes the last part of the path that isn't empty, without its ending: "plans/add-search/"
  // gives "add-search" and "docs/plan.md" gives "plan".
  const name = planUrl.split("/").filter(Boolean).at(-1)?.replace(/\.md$/, "");
  // An empty name also leads to the fallback, as when the last part is just ".md".
  return name || i18n.t("chat:resumeBanner.planTabFallback");
}
