/*
 * Decides what a click on a plan's button does and keeps the button busy meanwhile. A plan tab's
 * fields arrive as props, and each render looks through the open tabs for the chat that wrote the
 * plan. If it is found, the click brings that chat forward and sends it an approval; otherwise it
 * raises an event that asks for a new chat. Both ways end by clearing the busy state, one after
 * the delivery and the other after a timer.
 */
import { useEffect, useRef, useState } from "react";
import { raise } from "../../bridge";
import { activateSessionInStores, type Tab, useTabActions, useTabs } from "../../chat";
import { LogCategory, logger } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, PlayIcon, Tooltip } from "../../kit";
import { deliverUserMessage } from "./deliverUserMessage";

const LOCAL_PLAN = /^(file:\/\/|vantre-file:\/\/local\/|\/|~|\.\.?\/|[a-z]:[\\/])/i;
const NEW_CHAT_PAUSE_MS = 1500;

interface BuildPlanProps {
  planTabId: string;
  sourceChatId?: string;
  planUrl: string;
  issueNumber: number | null;
}

/**
 * Without an issue number, "/work/plans/login.md" gives "login". Empty segments are dropped, so a
 * slash at the end does no harm, and "/" alone gives "plan".
 */
const labelOf = ({ issueNumber, planUrl }: BuildPlanProps): string =>
  issueNumber !== null
    ? `issue #${issueNumber}`
    : (planUrl.split("/").filter(Boolean).at(-1)?.replace(/\.md$/, "") ?? "plan");

/** Starts carrying out a plan, in the chat that wrote it if that is open, or else in a new one. */
function BuildPlanButton(plan: BuildPlanProps) {
  const { planTabId, sourceChatId, planUrl } = plan;
  const { t } = useTranslation();
  const tabs = useTabs();
  const { handleSelectTab } = useTabActions();
  const [isBusy, setBusy] = useState(false);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Leaving the tab cancels the timer, so it can't set the state of a removed button. Before the
  // first click there is no timer, and clearing undefined does nothing.
  useEffect(() => () => clearTimeout(pause.current), []);

  // A plan at a web address gets no author even if its chat is open, so it goes to a new chat.
  const author = LOCAL_PLAN.test(planUrl)
    ? tabs.find(({ type, id }) => type === "chat" && id === sourceChatId)
    : undefined;

  async function approve(chatId: string): Promise<void> {
    handleSelectTab(chatId, { moveToActivePane: true });
    activateSessionInStores(chatId);
    // The click handler doesn't wait for this promise, so a failure is caught here. That also lets
    // the busy state be cleared.
    try {
      await deliverUserMessage(chatId, "Approved");
    } catch (error) {
      logger.error(LogCategory.CHAT, "[BuildPlanButton] approval delivery failed: {}", String(error));
    }
    setBusy(false);
  }

  function implementInNewChat(): void {
    // The new chat joins the group of the plan's tab. If the tab is gone or has no group, the
    // request says so with "ungrouped".
    const groupId = tabs.find(({ id }) => id === planTabId)?.groupId;
    const detail = {
      title: `Implement ${labelOf(plan)}`,
      prompt: `/implement ${planUrl}`,
      autoSend: true,
      mode: "agentic" as const,
      ...(sourceChatId && { sourceChatId }),
      ...(groupId ? { groupId } : { ungrouped: true }),
    };
    raise("chat:start-new", detail);
    // Raising the event gives nothing to wait for here, so a fixed pause keeps a quick second
    // click from asking for another chat.
    pause.current = setTimeout(() => setBusy(false), NEW_CHAT_PAUSE_MS);
  }

  return (
    <Tooltip
      direction="bottom"
      content={author ? t("chat:buildPlan.approveTooltip") : t("chat:buildPlan.implementTooltip")}
    >
      <Button
        variant="primary"
        data-testid="plan-build-button"
        busy={isBusy}
        onClick={() => {
          setBusy(true);
          if (author) void approve(author.id);
          else implementInNewChat();
        }}
      >
        <PlayIcon size={12} />
        {t("chat:buildPlan.label")}
      </Button>
    </Tooltip>
  );
}

/** The button in the header of a plan's tab. Other tabs get none. */
export const planTabHeaderAction = ({ tab }: { tab: Tab }) =>
  tab.kind === "plan" && tab.planUrl ? (
    <BuildPlanButton
      planTabId={tab.id}
      sourceChatId={tab.sourceChatId}
      planUrl={tab.planUrl}
      issueNumber={tab.planIssueNumber ?? null}
    />
  ) : null;
