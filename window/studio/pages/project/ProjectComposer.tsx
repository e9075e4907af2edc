import { type SyntheticEvent, useEffect, useState } from "react";
import { findKeptDrafts, forgetKeptDraft, keepDraft, normalizeStudioMode } from "../../../chat";
import { StudioComposerModeTrack } from "../../../composer";
import { getProjectStorageItem, setProjectStorageItem } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, isCommitEnterKey, useCompactWidth } from "../../../kit";
import { newChatIn } from "../../store/projectActions";
import styles from "./project.module.css";

const MODE_KEY = "studioOverviewMode";

/** By project: a look at a document or at another project takes the page away, and mustn't cost what was typed. */
const drafts = new Map<string, string>();
/** The host keeps it as it keeps a chat's. */
const draftId = (path: string) => `project ${path}`;

function writeDraft(path: string, text: string): void {
  drafts.set(path, text);
  if (text) keepDraft(draftId(path), JSON.stringify({ text }));
  else forgetKeptDraft(draftId(path));
}

/** What this window had before it was loaded anew, and what others left. Only what is typed makes it this window's own. */
async function recallDraft(path: string): Promise<string> {
  const kept = (await findKeptDrafts(draftId(path))) as { text: string }[] | null;
  const typed = drafts.get(path);
  if (!kept?.length) return typed ?? "";
  const texts = kept.map(({ text }) => text);
  if (typed) writeDraft(path, [...texts, typed].join("\n\n"));
  else drafts.set(path, texts.join("\n\n"));
  return drafts.get(path) ?? "";
}

export function ProjectComposer({ path, name, isLarge }: { path: string; name: string; isLarge: boolean }) {
  const { t } = useTranslation();
  const [text, setText] = useState(drafts.get(path) ?? "");
  const [studioMode, setStudioMode] = useState(() =>
    normalizeStudioMode(getProjectStorageItem(path, MODE_KEY)),
  );
  useEffect(() => {
    let isShown = true;
    void recallDraft(path).then((draft) => isShown && setText(draft));
    return () => {
      isShown = false;
    };
  }, [path]);
  const { ref: controls, isCompact: isCondensed } = useCompactWidth(360);
  const label = t("common:studio.project.composer.placeholder", { name });
  const submit = (event: SyntheticEvent) => {
    event.preventDefault();
    if (!text.trim()) return;
    writeDraft(path, "");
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
          writeDraft(path, value);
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
