import { useMemo } from "react";
import { withoutInstructions } from "../../chat";
import { stripAppendedContextSections } from "../../context";
import { useEnabledSkillNames } from "../../extensions";
import { type MentionPathMap, parseFileMentionContextBlock } from "../mentions/fileMentionContext";
import { renderUserBubbleText } from "../mentions/renderTextWithPills";
import { DagEscalationCard } from "../views";
import { parseEscalationBrief } from "./escalationBrief";
import styles from "./UserText.module.css";

/** What the user typed, with the paths that the rest of the message gives to its mentions. */
export const readUserText = (stored: string): { text: string; paths: MentionPathMap } => ({
  text: stripAppendedContextSections(withoutInstructions(stored)),
  paths: parseFileMentionContextBlock(stored),
});

export function UserBubble({ text, paths }: { text: string; paths: MentionPathMap }) {
  const skills = useEnabledSkillNames();
  const content = useMemo(() => renderUserBubbleText(text, skills, paths), [text, skills, paths]);
  return (
    <div className={styles.bubble} dir="auto">
      {content}
    </div>
  );
}

/** The text of a message whose turn is still being admitted. */
export function PendingUserTurnText({ text: stored }: { text: string }) {
  const { text, paths } = useMemo(() => readUserText(stored), [stored]);
  const brief = useMemo(() => parseEscalationBrief(text), [text]);
  return brief ? <DagEscalationCard brief={brief} /> : <UserBubble text={text} paths={paths} />;
}
