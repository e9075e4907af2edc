/*
 * Draws one agent call as a row with status, figures and buttons, and unfolds its output on a
 * click. `useSubagentStatus` merges the payload and the ids into one view, from which the rest of
 * the row is derived. A permission store tells whether the agent is asking something; the prompt
 * then appears even while the output is folded. An agent that runs in the foreground can be sent
 * to the background by button or shortcut, which is offered only after a delay.
 */
import { type ReactNode, useEffect, useState } from "react";
import type { ToolPayload } from "../../../contract";
import { localizeModelDisplayName } from "../../catalogue";
import { getCurrentTabStoreActions } from "../../chat";
import { nameOfKey, useTranslation } from "../../i18n";
import { isMac } from "../../keyboard";
import {
  Badge,
  Button,
  CheckIcon,
  ClockIcon,
  CloseIcon,
  ErrorIcon,
  ExternalLinkIcon,
  IconButton,
  LayersIcon,
  Spinner,
} from "../../kit";
import { formatCost, formatSubagentTokens } from "../format/amounts";
import { formatElapsed } from "../format/durations";
import { type ModelSize, modelTextColor } from "../status/modelColors";
import { RowToggle } from "../tools/RowToggle";
import styles from "./SubagentCallDisplay.module.css";
import { SubagentOutput } from "./SubagentOutput";
import { SubagentPermissionPrompt } from "./SubagentPermissionPrompt";
import { sendToBackground, useBackgroundShortcut } from "./sendToBackground";
import { useSubagentPermissionStore } from "./subagentPermissionStore";
import type { SubagentCallView } from "./subagentStatus";
import { useSubagentStatus } from "./useSubagentStatus";

interface SubagentCallDisplayProps {
  payload: ToolPayload;
  toolCallId: string;
  taskId?: string;
  modelType?: ModelSize;
}

/** The button that moves an agent to the background appears after this time. */
const OFFER_BACKGROUND_MS = 3000;

/** The tool call that started an agent, with the agent's progress, questions and result. */
export function SubagentCallDisplay({
  payload,
  toolCallId,
  taskId,
  modelType = "large",
}: SubagentCallDisplayProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  // The prop `taskId` is only an input here. Below, `call.taskId` is used, so that an id found by
  // the hook counts too.
  const call = useSubagentStatus(payload, taskId, toolCallId);
  const { sessionId, status, promoteArgs, modelLabel, activityLabel } = call;
  const asks = useSubagentPermissionStore(({ byAgentSession }) => byAgentSession.has(sessionId ?? ""));
  // Sending to the background needs a running agent that isn't there yet and a known task id.
  const canGoToBackground = status === "running" && !call.background && call.taskId !== undefined;
  // The call registers for the shortcut as soon as it can move, without the delay. Passing
  // `undefined` takes it out of the running. The result tells whether the shortcut would act on
  // this call, so that only then the hint appears.
  const isNextTarget = useBackgroundShortcut(toolCallId, canGoToBackground ? call.taskId : undefined);
  const offersBackground = useDelayed(canGoToBackground, OFFER_BACKGROUND_MS);

  // The store's listener is requested on mount by each call display, hence a method that ensures
  // it instead of adding one.
  useEffect(() => useSubagentPermissionStore.getState().ensureListener(), []);
  // Requests of an agent that isn't running are dropped, so that no prompt remains for a finished
  // agent. Without a session id there is nothing to clear by.
  useEffect(() => {
    if (sessionId && status !== "running") useSubagentPermissionStore.getState().clearForAgent(sessionId);
  }, [sessionId, status]);

  // The row toggles on a click anywhere, so the span around the buttons stops their clicks;
  // otherwise sending an agent to the background would also unfold its output.
  return (
    <div className={styles.call} data-testid="subagent-call" data-task-id={call.taskId}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the button inside can be reached by keyboard */}
      <div className={styles.row} data-status={status} onClick={() => setOpen(!isOpen)}>
        <StatusIcon {...call} />
        <span className={styles.kind} style={{ color: modelTextColor(modelType) }}>
          {t("chat:subagent.agentLabel")}
        </span>
        <span className={styles.name}>{call.name}</span>
        {modelLabel && (
          <span className={styles.model} title={localizeModelDisplayName(modelLabel)}>
            {localizeModelDisplayName(modelLabel)}
          </span>
        )}
        {call.background && <Badge tone="info">{t("chat:subagent.backgroundBadge")}</Badge>}
        <span className={styles.activity}>{activityLabel}</span>
        <Metrics call={call} />
        {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: keeps clicks on the buttons inside from reaching the row */}
        <span className={styles.buttons} onClick={(event) => event.stopPropagation()}>
          {offersBackground && call.taskId && (
            <Button
              small
              className={styles.background}
              title={t("chat:subagent.sendToBackgroundTooltip")}
              onClick={() => call.taskId && void sendToBackground(call.taskId)}
            >
              {t("chat:subagent.sendToBackground")}
            </Button>
          )}
          {promoteArgs && (
            <IconButton
              icon={ExternalLinkIcon}
              iconSize={14}
              label={t("chat:subagent.openInTab")}
              onClick={() => getCurrentTabStoreActions()?.getState().promoteToTab(promoteArgs)}
            />
          )}
        </span>
        <RowToggle isOpen={isOpen} label={`${t("chat:subagent.agentLabel")} ${call.name}`} />
      </div>
      {offersBackground && isNextTarget && <ShortcutHint />}
      {asks && <SubagentPermissionPrompt subagentChatId={sessionId} subagentName={call.name} />}
      {isOpen && <SubagentOutput call={call} />}
    </div>
  );
}

/**
 * Returns true once `isWanted` has held for `delayMs` without a break. An agent that finishes
 * after 2 seconds never shows the button that waits for 3.
 */
function useDelayed(isWanted: boolean, delayMs: number): boolean {
  const [hasPassed, setPassed] = useState(false);
  useEffect(() => {
    if (!isWanted) return;
    const timer = setTimeout(() => setPassed(true), delayMs);
    // The cleanup runs when `isWanted` or the delay changes. It resets `hasPassed`, so that the
    // next wait starts from zero.
    return () => {
      clearTimeout(timer);
      setPassed(false);
    };
  }, [isWanted, delayMs]);
  // Checking `isWanted` again hides the button in the very render in which it turns false, before
  // the cleanup has reset the state.
  return isWanted && hasPassed;
}

/**
 * Also used by the group header, which passes no `background` and so gets the spinner for running
 * agents.
 */
export function StatusIcon({
  status,
  background,
}: Pick<SubagentCallView, "status"> & { background?: boolean }) {
  const { t } = useTranslation();
  if (status === "queued")
    return (
      <span role="img" aria-label={t("chat:subagent.queuedAriaLabel")} className={styles.muted}>
        <ClockIcon size={14} />
      </span>
    );
  if (status === "running") return background ? <LayersIcon size={14} /> : <Spinner size={13} />;
  if (status === "completed") return <CheckIcon size={14} className={styles.completed} />;
  // What is left after the checks above is failed or cancelled; the cross stands for cancelled.
  return status === "failed" ? (
    <ErrorIcon size={14} className={styles.failed} />
  ) : (
    <CloseIcon size={14} className={styles.muted} />
  );
}

/** An agent's time, cost and other figures. A narrow row shows fewer of them. */
function Metrics({ call }: { call: SubagentCallView }) {
  const { t } = useTranslation();
  const { metadata } = call;
  // Figures from the metadata win over those of the call. `??` keeps a reported 0, where `||`
  // would fall through to the call's figure.
  const cost = metadata?.cost ?? call.cost ?? 0;
  // There is no fallback to 0 here, because an unknown count is hidden while a known count of 0 is
  // shown.
  const tools = metadata?.toolUseCount ?? call.toolUseCount;
  const tokens = metadata?.tokenCount ?? call.tokenCount ?? 0;
  const toolText =
    tools === 1
      ? t("chat:subagent.oneToolCall")
      : t("chat:subagentCallDisplay.toolCallsCount", { count: tools });
  // Each name serves as React key and as CSS class, so renaming a column means renaming its class
  // in the stylesheet. A column whose text is `false` is left out: a cost of 0 draws nothing.
  const columns: readonly [name: string, text: ReactNode][] = [
    ["cost", cost > 0 && formatCost(cost)],
    ["tools", tools !== undefined && toolText],
    ["tokens", tokens > 0 && formatSubagentTokens(tokens)],
    ["time", formatElapsed(call.elapsedMs)],
  ];
  return (
    <span className={styles.metrics}>
      {columns.map(
        ([name, text]) =>
          text && (
            <span key={name} className={styles[name]}>
              {text}
            </span>
          ),
      )}
    </span>
  );
}

/**
 * Names the key as ⌘ B on a Mac and as Ctrl + B elsewhere, with Ctrl in its localized name.
 */
function ShortcutHint() {
  const { t } = useTranslation();
  return (
    <div className={styles.hint}>
      {t("chat:subagent.pressHint")} <kbd>{isMac() ? "⌘" : nameOfKey("Ctrl")}</kbd>
      {isMac() ? " " : " + "}
      <kbd>B</kbd> {t("chat:subagent.toSendToBackground")}
    </div>
  );
}
