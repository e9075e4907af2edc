/*
 * Shows a sent user message with its attachments, buttons and reply switcher, and lets the user
 * edit it in place. The shown reply is found first, because it decides which stored text and
 * attachments appear; that text is then split into what was typed and the context sent with it. A
 * text that parses as an escalation brief becomes a card, and other text a bubble or an editor.
 * Saving an edit and resending both pass the same mayReplace on to answerAnew, and the dialog that
 * belongs to it is drawn at the end of the message.
 */
import { memo, useContext, useEffect, useMemo, useRef } from "react";
import { localizeModelDisplayName } from "../../catalogue";
import {
  getSentText,
  isUserMessage,
  resolveUserMessageVariant,
  type UserMessage as UserTurn,
  useChatStore,
  withMentionLabels,
  withMentionTokens,
  withTypedMentions,
} from "../../chat";
import { useTranslation } from "../../i18n";
import {
  CheckIcon,
  CloseIcon,
  CopyIcon,
  copyText,
  IconButton,
  PencilIcon,
  RefreshIcon,
  useCopied,
} from "../../kit";
import { SubagentTabContext } from "../chatContext/chatId";
import { keptContext } from "../mentions/keptContext";
import { SelectedFilesPill } from "../mentions/SelectedFilesPill";
import { DagEscalationCard } from "../views";
import { type EditedMessage, type MayReplace, resendUserMessage, saveEditedMessage } from "./answerAnew";
import { attachmentKey } from "./attachments/attachmentKinds";
import { FileAttachmentMetadataList } from "./attachments/FileAttachmentMetadataList";
import { ImageAttachmentDisplay } from "./attachments/ImageAttachmentDisplay";
import { parseEscalationBrief } from "./escalationBrief";
import { MessageEditor } from "./MessageEditor";
import { MessageTimestamp } from "./MessageTimestamp";
import { ReplyNavigation } from "./ReplyNavigation";
import { findShownReply, useKnownReplies } from "./shownReply";
import styles from "./UserMessage.module.css";
import { readUserText, UserBubble } from "./UserText";
import { useEditing } from "./useEditing";
import { useReplacing } from "./useReplacing";

interface UserMessageProps {
  chatId: string;
  messageId: string;
}

/**
 * The checks live in this outer component so that the inner one, with its many hooks, is mounted
 * only for a visible user message. An early return between those hooks would change their order
 * from one render to the next, which React doesn't allow.
 */
export const UserMessage = memo(({ chatId, messageId }: UserMessageProps) => {
  const message = useChatStore((state) => state.getMessage(chatId, messageId));
  if (!message || !isUserMessage(message) || message.messageData.isHidden) return null;
  return <UserMessageInner chatId={chatId} message={message} />;
});

const TOOLTIP = { delay: 100 };

function UserMessageInner({ chatId, message }: { chatId: string; message: UserTurn }) {
  const { id: messageId, messageData } = message;
  const replies = useKnownReplies(chatId, message);
  const selectedId = useChatStore((state) => state.getBranchSelections(chatId)?.[messageId]);
  const reply = findShownReply(replies, selectedId);
  const variant = useMemo(() => resolveUserMessageVariant(messageData, reply?.id), [messageData, reply?.id]);
  // After an edit, earlier replies keep the text to which they were written, so switching replies
  // can change the text shown here. The stored form still holds the appended context, which save
  // needs later.
  const stored = getSentText(message, reply?.id);
  const { text, paths, selectedFiles } = useMemo(() => readUserText(stored), [stored]);
  const brief = useMemo(() => parseEscalationBrief(text), [text]);
  // The editor works on mentions in their typed form. The save function below turns them back into
  // tokens before anything is stored.
  const editing = useEditing(message, withTypedMentions(text));
  const { isEditing, removedImages, removedFiles } = editing;
  const { mayReplace, dialog } = useReplacing(chatId, messageId);
  const marks = {
    "data-component": "UserMessage",
    "data-session-id": chatId,
    "data-message-id": messageId,
  };
  // This return must stay below the hooks above, since the same message may parse as a brief in
  // one render and not in another. A card gets no buttons, editor or reply switcher.
  if (brief)
    return (
      <div className={styles.message} {...marks}>
        <DagEscalationCard brief={brief} />
      </div>
    );

  const { images, fileAttachments = [] } = variant;
  // Removals are only marked while editing and take effect here. Images are matched by their
  // source and files by their attachment key: with images "a" and "b" and "b" removed, only "a" is
  // sent. The context is worked out from the stored text and the edited one, because the editor
  // never shows it. The result of saveEditedMessage is handed back to the editing hook; it is
  // false when no reply was started, for example because the user cancelled the dialog.
  const save = () =>
    editing.save((typed) => {
      const edited = withMentionTokens(typed, text);
      const next = {
        text: edited,
        context: keptContext(stored, edited),
        images: images.filter((src) => !removedImages.includes(src)),
        fileAttachments: fileAttachments.filter((file) => !removedFiles.includes(attachmentKey(file))),
      };
      return saveEditedMessage(chatId, messageId, next, mayReplace);
    });
  // The message must have more than one child, and more than one of its replies must be known, or
  // there would be nothing to switch between.
  const hasChoice = message.children_id.length > 1 && replies.length > 1;
  const selected = replies.find(({ id }) => id === selectedId);
  // With several replies, the time is that of the selected one, or of the last if none is
  // selected. If the selected reply isn't among the known ones, this stays undefined and the
  // message's own time is shown.
  const shownTime = hasChoice ? (selectedId ? selected : replies.at(-1))?.timestamp : undefined;
  // The reply's model comes first. A blank label, a missing reply or a child that is itself a user
  // message falls back to the model stored with the message.
  const model = localizeModelDisplayName(
    (!reply?.isUser && reply?.modelLabel?.trim()) || messageData.modelLabel,
  );

  return (
    <div className={styles.message} data-editing={isEditing || undefined} {...marks}>
      <ImageAttachmentDisplay
        chatId={chatId}
        messageId={messageId}
        attached={variant}
        isEditing={isEditing}
        removedImageSrcs={removedImages}
        removedFileMediaRefs={removedFiles}
        onRemoveImage={editing.removeImage}
        onRemoveFile={editing.removeFile}
      />
      <FileAttachmentMetadataList
        chatId={chatId}
        files={fileAttachments}
        isEditing={isEditing}
        removedFileIds={removedFiles}
        onRemove={editing.removeFile}
      />
      {selectedFiles.length > 0 && <SelectedFilesPill paths={selectedFiles} />}
      {isEditing ? (
        <MessageEditor
          text={editing.text}
          takesKeyboard={!editing.isResumed}
          isSaving={editing.isSaving}
          onWrite={editing.write}
          onSave={save}
          onCancel={editing.cancel}
        />
      ) : (
        text.trim() && <UserBubble text={text} paths={paths} />
      )}
      <div className={styles.header}>
        {isEditing ? (
          <EditingButtons isSaving={editing.isSaving} onSave={save} onCancel={editing.cancel} />
        ) : (
          <MessageButtons
            chatId={chatId}
            messageId={messageId}
            text={text}
            images={images}
            fileAttachments={fileAttachments}
            mayReplace={mayReplace}
            onEdit={editing.begin}
          />
        )}
        <span className={styles.details}>
          <MessageTimestamp timestamp={shownTime ?? message.timestamp} />
          {model && <span>{model}</span>}
        </span>
        {hasChoice && !isEditing && (
          <ReplyNavigation chatId={chatId} messageId={messageId} replies={replies} selectedId={selectedId} />
        )}
      </div>
      {dialog}
    </div>
  );
}

interface EditingButtonsProps {
  isSaving: boolean;
  onSave(): void;
  onCancel(): void;
}

/**
 * Both buttons are disabled during a save, so a click can neither start a second one nor cancel
 * the one that is running.
 */
function EditingButtons({ isSaving, onSave, onCancel }: EditingButtonsProps) {
  const { t } = useTranslation();
  return (
    <span className={styles.buttons}>
      <IconButton
        icon={CheckIcon}
        iconSize={14}
        label={t("chat:message.saveEdits")}
        tooltip={{ ...TOOLTIP, content: t("chat:message.saveShortcutTooltip") }}
        disabled={isSaving}
        onClick={onSave}
      />
      <IconButton
        icon={CloseIcon}
        iconSize={14}
        label={t("chat:message.cancelEditing")}
        tooltip={{ ...TOOLTIP, content: t("chat:message.cancelShortcutTooltip") }}
        disabled={isSaving}
        onClick={onCancel}
      />
    </span>
  );
}

/**
 * The context is left out because resending doesn't take it from the caller: resendUserMessage
 * reads the stored text itself.
 */
interface MessageButtonsProps extends UserMessageProps, Omit<EditedMessage, "context"> {
  mayReplace: MayReplace;
  onEdit(): void;
}

/**
 * Within a subagent's tab only copying is offered. The rest parameter gathers the text, images and
 * files into the object that resendUserMessage expects.
 */
function MessageButtons({ chatId, messageId, mayReplace, onEdit, ...message }: MessageButtonsProps) {
  const { t } = useTranslation();
  const isReadOnly = useContext(SubagentTabContext);
  const [isCopied, setCopied] = useCopied();
  // Resending can wait up to three seconds for a running reply to stop. A ref lets it ask after
  // that wait whether these buttons are still mounted, and it gives up if they aren't, which
  // includes the case that the user has begun to edit.
  const isGone = useRef(false);
  useEffect(() => {
    // React's strict mode runs the cleanup and then the effect again in development. Without this
    // reset the ref would stay true and such a resend would stop after its wait.
    isGone.current = false;
    return () => {
      isGone.current = true;
    };
  }, []);
  // If copying fails, the icon doesn't change to the check mark and the error goes no further.
  const copy = () =>
    copyText(withMentionLabels(message.text)).then(
      () => setCopied(true),
      () => {},
    );

  return (
    <span className={styles.buttons}>
      {!isReadOnly && (
        <>
          <IconButton
            icon={PencilIcon}
            iconSize={14}
            label={t("chat:queue.editMessageTitle")}
            tooltip={{ ...TOOLTIP, content: t("chat:message.edit") }}
            onClick={onEdit}
          />
          <IconButton
            icon={RefreshIcon}
            iconSize={14}
            label={t("chat:message.resendMessage")}
            tooltip={{ ...TOOLTIP, content: t("chat:message.resend") }}
            data-single-click
            onClick={() =>
              void resendUserMessage(chatId, messageId, message, mayReplace, () => isGone.current)
            }
          />
        </>
      )}
      <IconButton
        icon={isCopied ? CheckIcon : CopyIcon}
        iconSize={14}
        label={t("chat:message.copyMessage")}
        tooltip={{ ...TOOLTIP, content: t("chat:message.copy") }}
        onClick={() => void copy()}
      />
    </span>
  );
}
