/*
 * Splits the stored text of a message into what the user typed and what was sent along with it,
 * and draws the typed part. Sent messages and messages still waiting for their turn both use
 * readUserText and UserBubble, so they look alike. PendingUserTurnText joins the two steps itself
 * and adds the escalation card and the pill for selected files.
 */
import { useMemo, useState } from "react";
import { withoutInstructions } from "../../chat";
import { stripAppendedContextSections } from "../../context";
import { useEnabledSkillNames } from "../../extensions";
import { useTranslation } from "../../i18n";
import {
  type MentionPathMap,
  parseFileMentionContextBlock,
  parseSelectedFilesContext,
} from "../mentions/fileMentionContext";
import { renderUserBubbleText } from "../mentions/renderTextWithPills";
import { SelectedFilesPill } from "../mentions/SelectedFilesPill";
import { DagEscalationCard } from "../views";
import { parseEscalationBrief } from "./escalationBrief";
import styles from "./UserText.module.css";

/** The text that the user typed, the paths of its mentions, and the files whose contents were sent with it. */
export const readUserText = (
  stored: string,
): { text: string; paths: MentionPathMap; selectedFiles: string[] } => ({
  text: stripAppendedContextSections(withoutInstructions(stored)),
  paths: parseFileMentionContextBlock(stored),
  selectedFiles: parseSelectedFilesContext(stored),
});

const LONGEST_UNFOLDED = 40;
const LINE_LENGTH = 100;

/**
 * Estimates the rows from the number of characters, without measuring the layout. A line of 250
 * characters counts as 3 and an empty one as 1, so those two and a short line make 5.
 */
const countLines = (text: string): number =>
  text.split("\n").reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / LINE_LENGTH)), 0);

/** The text of a message. A long text, such as a pasted log, is folded at first. */
export function UserBubble({ text, paths }: { text: string; paths: MentionPathMap }) {
  const { t } = useTranslation();
  const skills = useEnabledSkillNames();
  const content = useMemo(() => renderUserBubbleText(text, skills, paths), [text, skills, paths]);
  // Exactly 40 estimated rows still appear in full; folding starts at 41.
  const isLong = useMemo(() => countLines(text) > LONGEST_UNFOLDED, [text]);
  // Folding only changes a class, so the whole text is rendered either way.
  const [isOpen, setOpen] = useState(false);
  return (
    <div className={styles.bubble} dir="auto">
      {isLong ? <div className={isOpen ? undefined : styles.folded}>{content}</div> : content}
      {isLong && (
        <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {t(isOpen ? "chat:message.showLess" : "chat:message.showMore")}
        </button>
      )}
    </div>
  );
}

/** The text of a message whose turn hasn't started yet. */
export function PendingUserTurnText({ text: stored }: { text: string }) {
  const { text, paths, selectedFiles } = useMemo(() => readUserText(stored), [stored]);
  // The brief is looked for in the cleaned text, as in UserMessage, so a message is drawn as a
  // card both before and after its turn starts.
  const brief = useMemo(() => parseEscalationBrief(text), [text]);
  if (brief) return <DagEscalationCard brief={brief} />;
  return (
    <>
      {selectedFiles.length > 0 && <SelectedFilesPill paths={selectedFiles} />}
      <UserBubble text={text} paths={paths} />
    </>
  );
}
