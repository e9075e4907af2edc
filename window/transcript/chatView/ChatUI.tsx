/*
 * Draws one chat as a form, with the messages or a substitute for them above the notes and the
 * composer. The chat id comes from the enclosing provider, or else from the active chat, and the
 * hooks read that chat's state from the store. The form also serves as a boundary for lookups: the
 * question code searches the nearest form for the message field and for the area that
 * UnseenQuestions draws, so both have to stay inside it.
 */
import { useContext, useEffect } from "react";
import { useChatStore } from "../../chat";
import { useIsStudioMode } from "../../core";
import { PhoneChatOfferBanner, RemoteTurnPanel, watchRemoteSession } from "../../engine";
import { UnseenQuestions } from "../answering/UnseenQuestion";
import { SubagentTabContext, useShownChatId } from "../chatContext/chatId";
import { useChatField, useIsChatEmpty, useIsChatLoading } from "../chatContext/chatSelectors";
import { needs } from "../needs";
import { useSubagentSnapshotMirror } from "../subagents/useSubagentSnapshotMirror";
import { ChatMessages } from "../views";
import styles from "./ChatUI.module.css";
import { UnreadableCard } from "./UnreadableCard";

/** The column of a chat: its messages and the composer below them. */
export function ChatUI() {
  const chatId = useShownChatId();
  const isEmpty = useIsChatEmpty();
  // A chat whose messages aren't loaded yet counts as empty too. The empty branch therefore checks
  // for a failure first, then draws nothing while loading, and only then offers the view for a new
  // chat.
  const isLoading = useIsChatLoading();
  const failure = useChatField(chatId, "_loadFailure");
  const isStudio = useIsStudioMode();
  // What watchRemoteSession returns is the effect's cleanup, so it runs when the chat changes or
  // the column unmounts.
  useEffect(
    () => (chatId && window.hostAPI?.remoteSession ? watchRemoteSession(chatId) : undefined),
    [chatId],
  );
  useSubagentSnapshotMirror(chatId, useContext(SubagentTabContext));
  const { ParentTaskPill, MissionControl, DAGPlanCard, EmptyChatView } = needs;
  // This return has to stay below the hooks, since React needs the same hooks on every render and
  // the id can change between null and a chat.
  if (!chatId) return null;
  return (
    <form className={styles.chat} onSubmit={(event) => event.preventDefault()}>
      <div className={styles.row}>
        <MissionControl sessionId={chatId} />
        <needs.VantreChatCornerLogo />
        <div className={styles.column}>
          {isEmpty ? (
            <div className={styles.empty}>
              {failure ? (
                <UnreadableCard chatId={chatId} reason={failure} />
              ) : (
                !isLoading && <EmptyChatView key={chatId} />
              )}
            </div>
          ) : (
            <ChatMessages />
          )}
          <ParentTaskPill sessionId={chatId} />
          <div className={styles.notes}>
            <DAGPlanCard sessionId={chatId} />
            <RemoteTurnPanel sessionId={chatId} />
            <PhoneChatOfferBanner />
            <needs.ResumeBanner />
            {!isStudio && <needs.FeatureAnnouncementBanner />}
          </div>
          <needs.ChatInput />
          <UnseenQuestions />
        </div>
      </div>
      <Carousel chatId={chatId} />
    </form>
  );
}

/** Every visible chat draws the image viewer, but only the one in the chat of the images handles keys. */
function Carousel({ chatId }: { chatId: string }) {
  // The store holds one viewer state for all chats, so closing it in one column closes it in the
  // others.
  const carousel = useChatStore(({ imageCarouselState }) => imageCarouselState);
  const close = useChatStore(({ setImageCarouselState }) => setImageCarouselState);
  if (!carousel) return null;
  return (
    <needs.ImageCarousel
      images={carousel.images}
      startIndex={carousel.index}
      isActive={carousel.chatId === chatId}
      onClose={() => close(null)}
    />
  );
}
