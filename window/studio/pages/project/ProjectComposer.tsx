import { type SyntheticEvent, useEffect, useState } from "react";
import type { StudioProject } from "../../../../contract";
import { findKeptDrafts, forgetKeptDraft, keepDraft, normalizeStudioMode } from "../../../chat";
import { StudioComposerModeTrack } from "../../../composer";
import { getProjectStorageItem, setProjectStorageItem } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, isCommitEnterKey, useCompactWidth } from "../../../kit";
import { newChatIn } from "../../store/projectActions";
import styles from "./project.module.css";

const MODE_KEY = "studioOverviewMode";

/** By id: a look at a document or at another project takes the page away, and mustn't cost what was typed. */
const drafts = new Map<string, string>();
/** The host keeps it under this id, as it keeps a chat's. */
const draftIdOf = ({ path, madeAt }: StudioProject) => `project ${path}${madeAt ? ` ${madeAt}` : ""}`;

function writeDraft(id: string, text: string): void {
  drafts.set(id, text);
  if (text) keepDraft(id, JSON.stringify({ text }));
  else forgetKeptDraft(id);
}

/** What this window had before it was loaded anew, and what others left. Only what is typed makes it this window's own. */
async function recallDraft(id: string): Promise<string> {
  const kept = (await findKeptDrafts(id)) as { text: string }[] | null;
  const typed = drafts.get(id);
  if (!kept?.length) return typed ?? "";
  const texts = kept.map(({ text }) => text);
  if (typed) writeDraft(id, [...texts, typed].join("\n\n"));
  else drafts.set(id, texts.join("\n\n"));
  return drafts.get(id) ?? "";
}

export function ProjectComposer({ project, isLarge }: { project: StudioProject; isLarge: boolean }) {
  const { t } = useTranslation();
  const { path, name } = project;
  const draftId = draftIdOf(project);
  const [text, setText] = useState(drafts.get(draftId) ?? "");
  const [studioMode, setStudioMode] = useState(() =>
    normalizeStudioMode(getProjectStorageItem(path, MODE_KEY)),
  );
  useEffect(() => {
    let isShown = true;
    void recallDraft(draftId).then((draft) => isShown && setText(draft));
    return () => {
      isShown = false;
    };
  }, [draftId]);
  const { ref: controls, isCompact: isCondensed } = useCompactWidth(360);
  const label = t("common:studio.project.composer.placeholder", { name });
  const submit = (event: SyntheticEvent) => {
    event.preventDefault();
    if (!text.trim()) return;
    writeDraft(draftId, "");
    newChatIn(path, { studioMode, initialText: text.trim(), autoSend: true });
  };
  return (
    <form className={styles.composer} onSubmit={submit}>
      <textarea
        rows={isLarge ? 6 : 3}
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={({ target: { value } }) => {
          writeDraft(draftId, value);
          setText(value);
        }}
        onKeyDown={(event) => !event.shiftKey && isCommitEnterKey(event) && submit(event)}
      />
      <div ref={controls}>
        <StudioComposerModeTrack
          value={studioMode}
          isCondensed={isCondensed}
          onChange={(mode) => {
            setStudioMode(mode);
            setProjectStorageItem(path, MODE_KEY, mode);
          }}
        />
        <Button type="submit" variant="primary" disabled={!text.trim()}>
          {t("common:studio.project.composer.send")}
        </Button>
      </div>
    </form>
  );
}
