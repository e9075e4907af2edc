import { type ReactNode, useState } from "react";
import type { ChatMessage, ReviewSnapshotEntry } from "../../../contract";
import { chatStore, isAssistantMessage, isUserMessage } from "../../chat";
import { filesOfReplacedReplies } from "../../context";
import { listUndecidedFiles, takeBackReplacedReplies } from "../../edits";
import { toSlashRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import type { MayReplace, Replacing } from "./answerAnew";

interface LeftChanges {
  names: readonly string[];
  /**
   * True if the changes can be undone, all together. Those of several replies can't if an earlier reply had changed one
   * of the files too.
   */
  canTakeBack: boolean;
  /** set if several replies are replaced: the time of the message */
  since?: number;
}

type Choice = "takeBack" | "keep" | undefined;

async function findLeftChanges(chatId: string, messageId: string): Promise<LeftChanges> {
  const { getBranchMessages, getSessionProject } = chatStore.getState();
  const project = getSessionProject(chatId) ?? "";
  const branch = getBranchMessages(chatId);
  const at = branch.findIndex(({ id }) => id === messageId);
  const before = branch[at - 1];
  // If the message was sent into a running reply, the part of that reply before it stays, with its changes.
  const isWithinReply = before && isAssistantMessage(before) && before.messageData.isContinuation;
  const isSaid = (message: ChatMessage) => isUserMessage(message) && !message.messageData.isHidden;
  const isLast = !isWithinReply && !branch.slice(at + 1).some(isSaid);
  const undecided = await listUndecidedFiles(chatId, isLast);
  const replaced = filesOfReplacedReplies(chatId, messageId, project);
  const sentAt = new Date(branch[at].timestamp).getTime();
  const nameOf = ({ filePath }: ReviewSnapshotEntry) => toSlashRelativePath(project, filePath);
  // Replies don't say which files their commands have changed, for example a letter. The time of the change does.
  const left = undecided.filter(
    (file) => isLast || replaced.includes(nameOf(file)) || file.changedAt > sentAt,
  );
  const names = left.map(nameOf);
  if (isLast) return { names, canTakeBack: true };
  return {
    names,
    canTakeBack: !isWithinReply && left.every(({ begunAt }) => begunAt >= sentAt),
    since: sentAt,
  };
}

/** Returns all files that the replaced replies have changed. `names` are those that the user was asked about. */
function filesKept(chatId: string, messageId: string, names: readonly string[]): string[] {
  const project = chatStore.getState().getSessionProject(chatId) ?? "";
  return [...new Set([...filesOfReplacedReplies(chatId, messageId, project), ...names])];
}

/**
 * Undoes the changes of the replaced replies. `filesLeft` are the files that stay changed: those that the user has
 * edited too, and those that earlier replies to the message wrote.
 */
async function takeBack(
  chatId: string,
  messageId: string,
  { names, since }: LeftChanges,
): Promise<Replacing> {
  const { getBranchMessages, getSessionProject } = chatStore.getState();
  const project = getSessionProject(chatId) ?? "";
  const ofEarlierTries = filesOfReplacedReplies(chatId, messageId, project, getBranchMessages(chatId));
  const results = await takeBackReplacedReplies(chatId, since);
  const namesOf = (paths: (string | undefined)[]) =>
    paths.flatMap((path) => (path ? toSlashRelativePath(project, path) : []));
  const takenBack = namesOf(results.map(({ filePath }) => filePath));
  return {
    filesLeft: [...new Set([...ofEarlierTries, ...names.filter((name) => !takenBack.includes(name))])],
    keptVersions: namesOf(results.map(({ keptVersion }) => keptVersion)),
  };
}

/** Before a message is answered again, the user decides what to do with the changes of its reply. */
export function useReplacing(
  chatId: string,
  messageId: string,
): { mayReplace: MayReplace; dialog: ReactNode } {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<LeftChanges & { answer(choice: Choice): void }>();
  const mayReplace: MayReplace = async () => {
    const left = await findLeftChanges(chatId, messageId);
    if (!left.names.length) return {};
    const choice = await new Promise<Choice>((answer) => setAsked({ ...left, answer }));
    setAsked(undefined);
    if (choice === "takeBack") return takeBack(chatId, messageId, left);
    return choice && { filesLeft: filesKept(chatId, messageId, left.names) };
  };
  const names = asked?.names.join(", ");
  const dialog = asked && (
    <ConfirmModal
      title={t("chat:replacing.title")}
      onCancel={() => asked.answer(undefined)}
      actions={
        <>
          <Button onClick={() => asked.answer(undefined)}>{t("common:buttons.cancel")}</Button>
          <Button autoFocus onClick={() => asked.answer("keep")}>
            {t("chat:replacing.keep")}
          </Button>
          {asked.canTakeBack && (
            <Button variant="primary" onClick={() => asked.answer("takeBack")}>
              {t("chat:replacing.takeBack")}
            </Button>
          )}
        </>
      }
    >
      <p>{t(asked.canTakeBack ? "chat:replacing.changed" : "chat:replacing.changedEarlier", { names })}</p>
    </ConfirmModal>
  );
  return { mayReplace, dialog };
}
