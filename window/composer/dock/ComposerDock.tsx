/*
 * Gathers a chat's queued messages and active background tasks, splits the tasks into agents and
 * others, and shows one of the three lists under a tab bar. `useDockTabs` tells which list is
 * open, and `useTaskStops` gives the ids being stopped, which the panels and the "stop all" button
 * share. With the queue open, `QueueActions` hints at when the messages go out and acts on all of
 * them at once. The dock renders nothing when there's neither a message nor a task.
 */
import { useId, useMemo } from "react";
import type { BackgroundTask, QueuedMessage } from "../../../contract";
import { useChatStore } from "../../chat";
import {
  isWaitingForModel,
  sendAllQueuedNow,
  sentMessages,
  useRemoteSessionStore,
  withdrawQueuedMessage,
} from "../../context";
import { useSendCuedMessagesAfterTurn } from "../../core";
import { useTranslation } from "../../i18n";
import { useNow } from "../../kit";
import { useTaskRegistryStore } from "../../notices";
import { useAsksConsent, useHasQuestion } from "../../transcript";
import styles from "./Dock.module.css";
import { DockQueuePanel } from "./DockQueuePanel";
import { DockTabBar, dockTabId } from "./DockTabBar";
import { DockAgentsPanel, DockTasksPanel } from "./DockTaskPanels";
import { useDockTabs } from "./dockTabs";
import { isToolRunning, runsElsewhere } from "./steerWaiting";
import { useTaskStops } from "./useTaskStops";

/**
 * A constant keeps the selector's result identical between calls for a chat without a queue; a
 * fresh array would look like a change each time.
 */
const NO_QUEUE: QueuedMessage[] = [];

/** Shows queued messages, background tasks and agents above the composer. */
export function ComposerDock({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const queue = useRemoteSessionStore((state) => state.bySession[sessionId]?.queued ?? NO_QUEUE);
  const active = useActiveTasks(sessionId);
  const agents = active.filter(({ type }) => type === "agent");
  const tasks = active.filter(({ type }) => type !== "agent");
  const counts = { queue: queue.length, tasks: tasks.length, agents: agents.length };
  const { activeTab, isOpen, select, toggle } = useDockTabs(queue, counts);
  const { stoppingIds, stop } = useTaskStops(active);
  // Elapsed times show only in an open task or agent list, so a one-second clock is asked for only
  // then.
  const now = useNow(isOpen && activeTab !== "queue" && active.length > 0 ? 1000 : null);
  const idPrefix = useId();
  // This return has to stay below the hooks, which React must see in the same order on each
  // render.
  if (queue.length + active.length === 0) return null;

  const panelId = `${idPrefix}-panel`;
  const panel = { panelId, labelledBy: dockTabId(idPrefix, activeTab) };
  const isWaiting = queue.some(({ status }) => status === "queued");
  // The first message that's queued and not held is next. With "sending", a held "queued" and a
  // free "queued", that's the third.
  const nextMessage = queue.find(({ status, isHeld }) => status === "queued" && !isHeld);
  const listed = activeTab === "agents" ? agents : tasks;
  return (
    <section className={styles.dock}>
      <DockTabBar
        {...{ idPrefix, panelId, counts, activeTab, isOpen }}
        onSelectTab={select}
        onToggleOpen={toggle}
      >
        {isOpen && activeTab === "queue" ? (
          <QueueActions chatId={sessionId} queue={queue} isDisabled={!isWaiting} />
        ) : (
          <span className={styles.spacer} />
        )}
        {isOpen && activeTab !== "queue" && (
          <button
            type="button"
            className={`${styles.textButton} ${styles.danger}`}
            title={t(activeTab === "agents" ? "chat:dock.stopAllAgentsTitle" : "chat:dock.stopAllTasksTitle")}
            onClick={() => {
              // Tasks that are already stopping are skipped, so a second click doesn't ask again
              // for them.
              for (const { id } of listed) if (!stoppingIds.has(id)) stop(id);
            }}
          >
            {t("chat:dock.stopAll")}
          </button>
        )}
      </DockTabBar>
      {isOpen && activeTab === "queue" && (
        <DockQueuePanel chatId={sessionId} queue={queue} nextMessage={nextMessage} {...panel} />
      )}
      {isOpen && activeTab === "tasks" && (
        <DockTasksPanel tasks={tasks} stoppingIds={stoppingIds} now={now} onStop={stop} {...panel} />
      )}
      {isOpen && activeTab === "agents" && (
        <DockAgentsPanel tasks={agents} stoppingIds={stoppingIds} now={now} onStop={stop} {...panel} />
      )}
    </section>
  );
}

/**
 * The selector returns the store's map itself and the memo builds the list, so it's rebuilt only
 * when the map is replaced or the chat changes. Spreading the values gives a new array, which
 * `sort` can reorder, oldest first.
 */
function useActiveTasks(chatId: string): BackgroundTask[] {
  const tasksById = useTaskRegistryStore(({ _tasksById }) => _tasksById);
  return useMemo(
    () =>
      [...tasksById.values()]
        .filter(
          ({ sessionId, status }) => sessionId === chatId && (status === "running" || status === "queued"),
        )
        .sort((a, b) => a.createdAt - b.createdAt),
    [tasksById, chatId],
  );
}

interface QueueActionsProps {
  chatId: string;
  queue: readonly QueuedMessage[];
  isDisabled: boolean;
}

function QueueActions({ chatId, queue, isDisabled }: QueueActionsProps) {
  const { t } = useTranslation();
  const isElsewhere = useChatStore((state) => runsElsewhere(state.getChatStateBySession(chatId)));
  // The selector ignores the state it's given: a change in the chat store only serves as the
  // moment to ask again.
  const isForNextModel = useChatStore(() => isWaitingForModel(chatId));
  // A message can join the running turn only if this page runs that turn and has sent the message.
  const isForTurn = queue.some(
    ({ queueId, isEntering }) => isEntering || (!isElsewhere && !isForNextModel && sentMessages.has(queueId)),
  );
  const sendsAfterTurn = useSendCuedMessagesAfterTurn() || !isForTurn;
  const hasQuestion = useHasQuestion(chatId);
  const asksConsent = useAsksConsent(chatId);
  const isHeldUp = useChatStore((state) => isToolRunning(state, chatId, hasQuestion));
  // The first match wins, so a consent request hides the hints about the turn and the running
  // tool. If just one of two messages is held, `every` fails and the later checks decide.
  const hint = queue.every((message) => message.isHeld)
    ? "chat:queue.heldHint"
    : asksConsent
      ? "chat:queue.consentHint"
      : sendsAfterTurn
        ? "chat:queue.afterTurnHint"
        : isHeldUp
          ? "chat:queue.afterToolHint"
          : "chat:queue.nextStepHint";
  // Withdraws the messages one after another, from the queue as last rendered. Those not "queued"
  // are skipped, a result of `false` is ignored, and a rejection ends the loop before the rest are
  // tried.
  const removeAll = async () => {
    for (const { queueId, status } of queue)
      if (status === "queued") await withdrawQueuedMessage(chatId, queueId);
  };
  return (
    <>
      <span className={`${styles.spacer} ${styles.hint}`}>{t(hint)}</span>
      <button
        type="button"
        className={styles.textButton}
        title={t("chat:queue.sendAllTitle")}
        disabled={isDisabled}
        onClick={() => void sendAllQueuedNow(chatId)}
      >
        {t("chat:queue.sendAll")}
      </button>
      <button
        type="button"
        className={`${styles.textButton} ${styles.danger}`}
        title={t("chat:queue.removeAllTitle")}
        disabled={isDisabled}
        // Messages that can't be removed stay visible in the queue.
        onClick={() => void removeAll().catch(() => {})}
      >
        {t("chat:queue.removeAll")}
      </button>
    </>
  );
}
