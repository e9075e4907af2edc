/*
 * Draws the messages of the shown chat in groups of rows and connects the chat's state to the
 * scrolling of its list. MessageList splits the visible ids into groups and picks, once per opened
 * chat, the rows that are drawn right away. useListScroll creates the scroll controller and the
 * row observer; the controller stays in a ref, while the observer reaches the rows through state
 * and context. The hook is called before the other effects are declared, so its layout effects run
 * first and the controller has opened the chat when they make it jump or follow.
 */
import { memo, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { chatStore, isAssistantMessage, useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { ArrowDownIcon, IconButton } from "../../kit";
import { useShownChatId } from "../chatContext/chatId";
import { useChatField } from "../chatContext/chatSelectors";
import { needs } from "../needs";
import { permissionsOf } from "../permissions/permissionStore";
import { restorePermission } from "../permissions/restorePermission";
import { streamingRevealTracker } from "../reveal/streamingRevealTracker";
import { PendingTurnIndicator } from "../status/PendingTurnIndicator";
import { PendingUserTurnText } from "../userMessage/UserText";
import rowStyles from "./ChatMessageRow.module.css";
import styles from "./ChatMessages.module.css";
import { chatScrollMemory } from "./chatScrollMemory";
import { createListScroll, type ListScroll } from "./createListScroll";
import { MessageGroup } from "./MessageGroup";
import { rowHeight } from "./rowHeights";
import { createRowObserver, type RowObserver, RowObserverContext } from "./rowObserver";
import { drawAhead } from "./rowRequests";

/** The messages of the enclosing chat. The list stays at the end while a reply grows. */
export const ChatMessages = memo(() => {
  const chatId = useShownChatId();
  // MessageList has no key, so the list element and its controller are kept when another chat is
  // shown. Whatever belongs to one chat must therefore depend on `chatId`.
  return chatId && <MessageList chatId={chatId} />;
});

const GROUP_LENGTH = 10;

const isAsking = (chatId: string) => permissionsOf(chatId).requests.size > 0;

/** Whether the end of the chat has something new or a question, so that the chat should open there. */
const hasNews = (chatId: string) => needs.hasTabStatus(chatId) || isAsking(chatId);

/** The rows in view when the chat opens: the last ones, or those where the user left the chat. */
function findFirstRows(chatId: string, ids: readonly string[]): ReadonlySet<string> {
  // This has to choose between the end and the remembered place as `open` does in `useListScroll`,
  // or else the rows drawn first aren't the ones in view.
  const rows = new Set<string>();
  const place = hasNews(chatId) ? undefined : chatScrollMemory.get(chatId);
  let height = 0;
  if (!place || place.isAtBottom) {
    // The check comes before a row's height is added, so the rows fill at least the window if
    // there are enough: at 800 px, rows of 300 px are taken at sums of 0, 300 and 600, which makes
    // three.
    for (let index = ids.length - 1; index >= 0 && height < window.innerHeight; index--) {
      rows.add(ids[index]);
      height += rowHeight(chatId, ids[index]);
    }
    return rows;
  }
  for (const id of ids) {
    // A row counts if it overlaps the window's height from `scrollTop` on. With rows of 300 px, a
    // `scrollTop` of 700 and a window of 500 px, the rows at 600 and 900 are taken, but not the
    // one that starts at 1200.
    const top = height;
    height += rowHeight(chatId, id);
    if (height > place.scrollTop && top < place.scrollTop + window.innerHeight) rows.add(id);
  }
  return rows;
}

/**
 * Counting from the start keeps full groups unchanged when messages are added: 25 ids give 10, 10
 * and 5, and a new one only changes the last group.
 */
const toGroups = (ids: readonly string[]): string[][] =>
  Array.from({ length: Math.ceil(ids.length / GROUP_LENGTH) }, (_, index) =>
    ids.slice(index * GROUP_LENGTH, (index + 1) * GROUP_LENGTH),
  );

/**
 * A reply that is complete still counts while its text is being revealed, since its rows go on
 * growing.
 */
const isGrowing = (chatId: string): boolean =>
  chatStore.getState().getChatStateBySession(chatId)?.isGenerating === true ||
  streamingRevealTracker.isRevealing(chatId);

function MessageList({ chatId }: { chatId: string }) {
  const { t } = useTranslation();
  const ids = useChatStore((state) => state.getVisibleMessageIds(chatId));
  const isGenerating = useChatField(chatId, "isGenerating");
  const pendingTurn = useChatField(chatId, "pendingUserTurn");
  const list = useRef<HTMLDivElement>(null);
  const rows = useRef<HTMLDivElement>(null);
  // This is state and not a ref, because the effects of the rows return early while it's null and
  // must run again once it exists.
  const [observer, setObserver] = useState<RowObserver | null>(null);
  const scroll = useListScroll(list, rows, chatId, setObserver);
  const groups = useMemo(() => toGroups(ids), [ids]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: needed only when a chat is opened
  const firstRows = useMemo(() => findFirstRows(chatId, ids), [chatId]);

  const lastId = ids.at(-1);
  const isLastOfUser = useChatStore((state) => state.getMessage(chatId, lastId ?? "")?.isUser ?? false);
  const seen = useRef({ chatId, lastId });
  // Opening another chat also changes `lastId`, so the chat is compared too. If the list a, b, c,
  // d becomes a, b while a reply is growing, d is gone from `ids` and the list jumps to its end.
  useLayoutEffect(() => {
    const { lastId: before } = seen.current;
    const isNew = seen.current.chatId === chatId && before !== lastId;
    seen.current = { chatId, lastId };
    // When a message is answered again, the messages after it leave the list.
    const isAnsweredAnew = before !== undefined && !ids.includes(before) && isGrowing(chatId);
    // The list doesn't jump when a queued message is added to a running reply: the user may be reading above.
    const previous = chatStore.getState().getMessage(chatId, ids.at(-2) ?? "");
    const hasWaited = previous && isAssistantMessage(previous) && previous.messageData.isStreaming;
    if (isNew && ((isLastOfUser && !hasWaited) || isAnsweredAnew)) scroll.current?.jumpToBottom();
  }, [chatId, ids, lastId, isLastOfUser, scroll]);
  // This must stay below the effect above: a jump for the user's message marks the list as being
  // at its end, and `follow` relies on that mark. A user who reads further up isn't moved.
  useLayoutEffect(() => {
    if (isGenerating) scroll.current?.follow();
  }, [isGenerating, scroll]);
  useEffect(() => {
    const projectPath = chatStore.getState().getSessionProject(chatId);
    if (projectPath) void restorePermission(projectPath, chatId);
  }, [chatId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: later messages are drawn when they arrive
  useEffect(() => drawAhead(ids, () => isGrowing(chatId)), [chatId]);

  // The indicator stands in for a reply that has no row yet, and goes once a message that isn't
  // the user's is the last one.
  const isWaiting = isGenerating && (pendingTurn !== null || lastId === undefined || isLastOfUser);
  return (
    <div ref={list} className={styles.list} data-component="ChatMessages" data-session-id={chatId}>
      <RowObserverContext value={observer}>
        <div ref={rows} className={styles.rows}>
          {groups.map((group, index) => (
            <MessageGroup
              // biome-ignore lint/suspicious/noArrayIndexKey: messages are only added at the end
              key={`${chatId}-${index}`}
              chatId={chatId}
              ids={group}
              firstRows={firstRows}
              isLast={index === groups.length - 1}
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
      <div className={styles.wayBack}>
        <IconButton
          icon={ArrowDownIcon}
          label={t("chat:message.toNewest")}
          tooltip={{ direction: "top" }}
          onClick={() => scroll.current?.jumpToBottom()}
        />
      </div>
    </div>
  );
}

/** Handles scrolling outside of React's state, so that nothing is drawn again when the user scrolls. */
function useListScroll(
  list: RefObject<HTMLElement | null>,
  rows: RefObject<HTMLElement | null>,
  chatId: string,
  setObserver: (observer: RowObserver | null) => void,
): RefObject<ListScroll | null> {
  const scroll = useRef<ListScroll>(null);
  // The controller outlives a change of chat, so its callbacks read the chat from this ref, which
  // is set during rendering, before any layout effect runs.
  const shownChat = useRef(chatId);
  shownChat.current = chatId;

  useLayoutEffect(() => {
    const element = list.current;
    if (!element || !rows.current) return;
    // After a reload, a question waits for its answer without a running turn.
    const created = createListScroll(
      element,
      () => isGrowing(shownChat.current) || isAsking(shownChat.current),
      () =>
        isAsking(shownChat.current)
          ? [...element.querySelectorAll<HTMLElement>("[data-asks]")].at(-1)
          : undefined,
    );
    scroll.current = created;
    const observer = createRowObserver(element);
    setObserver(observer);
    // The list's own size and the height of its rows need different handling. Observing also
    // reports each element once at the start, so both handlers run without a real change.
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
  // On a change of chat, `leave` runs before the next `open` and ends a restore that is still
  // going on. News or a question takes precedence over the remembered place.
  useLayoutEffect(() => {
    scroll.current?.open(chatId, { atBottom: hasNews(chatId) });
    return () => scroll.current?.leave();
  }, [chatId]);
  return scroll;
}
