import { memo, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { chatStore, useChatStore } from "../../chat";
import { useShownChatId } from "../chatContext/chatId";
import { useChatField } from "../chatContext/chatSelectors";
import { needs } from "../needs";
import { restorePermission } from "../permissions/restorePermission";
import { streamingRevealTracker } from "../reveal/streamingRevealTracker";
import { PendingTurnIndicator } from "../status/PendingTurnIndicator";
import { PendingUserTurnText } from "../userMessage/UserText";
import { ChatMessageRow } from "./ChatMessageRow";
import rowStyles from "./ChatMessageRow.module.css";
import styles from "./ChatMessages.module.css";
import { chatScrollMemory } from "./chatScrollMemory";
import { createListScroll, type ListScroll } from "./createListScroll";
import { rowHeight } from "./rowHeights";
import { createRowObserver, type RowObserver, RowObserverContext } from "./rowObserver";

/** The messages of the enclosing chat, which stay at their newest line while a reply comes. */
export const ChatMessages = memo(() => {
  const chatId = useShownChatId();
  return chatId && <MessageList chatId={chatId} />;
});

/** As many rows fill the tallest window. */
const LAST_ROWS = 12;
const VIEW_HEIGHT = 1600;

/** The rows that are seen first when a chat opens where it was left. */
function findFirstRows(chatId: string, ids: readonly string[]): ReadonlySet<string> {
  const place = needs.hasTabStatus(chatId) ? undefined : chatScrollMemory.get(chatId);
  if (!place || place.isAtBottom) return new Set();
  let bottom = 0;
  return new Set(
    ids.filter((id) => {
      const top = bottom;
      bottom += rowHeight(chatId, id);
      return bottom > place.scrollTop && top < place.scrollTop + VIEW_HEIGHT;
    }),
  );
}

const isGrowing = (chatId: string): boolean =>
  chatStore.getState().getChatStateBySession(chatId)?.isGenerating === true ||
  streamingRevealTracker.isRevealing();

function MessageList({ chatId }: { chatId: string }) {
  const ids = useChatStore((state) => state.getVisibleMessageIds(chatId));
  const isGenerating = useChatField(chatId, "isGenerating");
  const pendingTurn = useChatField(chatId, "pendingUserTurn");
  const list = useRef<HTMLDivElement>(null);
  const rows = useRef<HTMLDivElement>(null);
  const [observer, setObserver] = useState<RowObserver | null>(null);
  const scroll = useListScroll(list, rows, chatId, setObserver);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the opening of a chat asks for them
  const firstRows = useMemo(() => findFirstRows(chatId, ids), [chatId]);

  const lastId = ids.at(-1);
  const isLastOfUser = useChatStore((state) => state.getMessage(chatId, lastId ?? "")?.isUser ?? false);
  const seen = useRef({ chatId, lastId });
  useLayoutEffect(() => {
    const isNew = seen.current.chatId === chatId && seen.current.lastId !== lastId;
    seen.current = { chatId, lastId };
    if (isNew && isLastOfUser) scroll.current?.jumpToBottom();
  }, [chatId, lastId, isLastOfUser, scroll]);
  useLayoutEffect(() => {
    if (isGenerating) scroll.current?.follow();
  }, [isGenerating, scroll]);
  useEffect(() => {
    const projectPath = chatStore.getState().getSessionProject(chatId);
    if (projectPath) void restorePermission(projectPath, chatId);
  }, [chatId]);

  const isWaiting = isGenerating && (pendingTurn !== null || lastId === undefined || isLastOfUser);
  return (
    <div ref={list} className={styles.list} data-component="ChatMessages" data-session-id={chatId}>
      <RowObserverContext value={observer}>
        <div ref={rows} className={styles.rows}>
          {ids.map((id, index) => (
            <ChatMessageRow
              key={`${chatId}-${id}`}
              chatId={chatId}
              messageId={id}
              startsDrawn={index >= ids.length - LAST_ROWS || firstRows.has(id)}
            />
          ))}
          {pendingTurn && (
            <div className={rowStyles.user} aria-busy="true" data-pending-user-turn>
              <PendingUserTurnText text={pendingTurn.text} />
            </div>
          )}
          {isWaiting && (
            <div className={rowStyles.assistant}>
              <PendingTurnIndicator chatId={chatId} />
            </div>
          )}
        </div>
      </RowObserverContext>
    </div>
  );
}

/** Everything about scrolling lives outside of what is drawn. */
function useListScroll(
  list: RefObject<HTMLElement | null>,
  rows: RefObject<HTMLElement | null>,
  chatId: string,
  setObserver: (observer: RowObserver | null) => void,
): RefObject<ListScroll | null> {
  const scroll = useRef<ListScroll>(null);
  const shownChat = useRef(chatId);
  shownChat.current = chatId;

  useLayoutEffect(() => {
    const element = list.current;
    if (!element || !rows.current) return;
    const created = createListScroll(element, () => isGrowing(shownChat.current));
    scroll.current = created;
    const observer = createRowObserver(element);
    setObserver(observer);
    const resizes = new ResizeObserver((entries) => {
      for (const { target } of entries)
        if (target === element) created.handleResize();
        else created.handleContentChange();
    });
    resizes.observe(element);
    resizes.observe(rows.current);
    element.addEventListener("scroll", created.handleScroll, { passive: true });
    element.addEventListener("wheel", created.handleWheel, { passive: true });
    return () => {
      resizes.disconnect();
      observer.disconnect();
    };
  }, [list, rows, setObserver]);
  useLayoutEffect(() => {
    scroll.current?.open(chatId, { atBottom: needs.hasTabStatus(chatId) });
    return () => scroll.current?.leave();
  }, [chatId]);
  return scroll;
}
