/*
 * The field on a project's page in which the first message of a new chat is written. Its text
 * lives in the prompt store under an id made from the project, not in the component, so it can be
 * recalled when the page is opened again. Sending hands the message to the host, empties the field
 * and opens a new chat, which reports back whether it took the text.
 */
import { type SyntheticEvent, useEffect, useState } from "react";
import type { StudioProject } from "../../../../contract";
import {
  draftOf,
  dropMessage,
  messageIdOf,
  normalizeStudioMode,
  promptInputStore,
  type StudioMode,
  sendMessage,
  usePromptInputStore,
} from "../../../chat";
import { StudioComposerModeTrack } from "../../../composer";
import { getProjectStorageItem, setProjectStorageItem } from "../../../core";
import { i18n, useTranslation } from "../../../i18n";
import { Button, isCommitEnterKey, useCompactWidth } from "../../../kit";
import { newChatIn } from "../../store/projectActions";
import { tellFailure } from "../../store/projectChanges";
import styles from "./project.module.css";

const MODE_KEY = "studioOverviewMode";

/** The text of this field is stored like the draft of a chat, under this id. */
const draftIdOf = ({ path, madeAt }: StudioProject) => `project ${path}${madeAt ? ` ${madeAt}` : ""}`;

/**
 * Updates the text in memory and stores it in the same step, at each change of the field.
 */
function writeDraft(id: string, text: string): void {
  const { setInput, persistEditorState } = promptInputStore.getState();
  setInput(id, { text });
  // The field has only plain text, so there is no other editor state to store.
  persistEditorState(id, text ? "" : null, text);
}

/** The host keeps the message until the new chat has it, so that it can't be lost in between. */
function sendInNewChat(id: string, path: string, studioMode: StudioMode): void {
  const { getInput, discard, giveBack } = promptInputStore.getState();
  // The draft and its message id are read before the discard below, because the new chat and a
  // possible return of the text still need them.
  const draft = getInput(id);
  const message = messageIdOf(id);
  void sendMessage(path, id, draft);
  discard(id);
  // Once the chat has the text, the host's message is dropped. Otherwise the draft goes back into
  // the field under the same message id, and the user is told.
  const onTextTaken = (isTaken: boolean) => {
    if (isTaken) return void dropMessage(path, id, message);
    giveBack(id, [{ ...draftOf(draft), id: message }], path);
    tellFailure(i18n.t("chat:errors.notSent"));
  };
  // The chat gets the trimmed text, while a draft that is given back keeps its spaces.
  newChatIn(path, { studioMode, prompt: draft.text.trim(), onTextTaken });
}

export function ProjectComposer({ project, isLarge }: { project: StudioProject; isLarge: boolean }) {
  const { t } = useTranslation();
  const { path, name } = project;
  // Contains madeAt if there is one, so a project with another madeAt at the same path doesn't
  // inherit this draft.
  const draftId = draftIdOf(project);
  const text = usePromptInputStore((store) => store.getInput(draftId).text);
  // The stored mode is read only at the first render. This suffices as long as the component is
  // mounted anew for another path.
  const [studioMode, setStudioMode] = useState(() =>
    normalizeStudioMode(getProjectStorageItem(path, MODE_KEY)),
  );
  // Brings back the stored draft when the page opens.
  useEffect(() => void promptInputStore.getState().recall(draftId, path), [draftId, path]);
  const { ref: controls, isCompact: isCondensed } = useCompactWidth(360);
  const label = t("common:studio.project.composer.placeholder", { name });
  // Serves both the form's submit event and the Enter key in the text field, where preventing the
  // default also keeps Enter from adding a line.
  const submit = (event: SyntheticEvent) => {
    event.preventDefault();
    // Enter doesn't pass through the button, so its disabled state alone wouldn't stop a blank
    // message.
    if (text.trim()) sendInNewChat(draftId, path, studioMode);
  };
  return (
    <form className={styles.composer} onSubmit={submit}>
      <textarea
        rows={isLarge ? 6 : 3}
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={({ target: { value } }) => writeDraft(draftId, value)}
        onKeyDown={(event) => !event.shiftKey && isCommitEnterKey(event) && submit(event)}
      />
      <div ref={controls}>
        <StudioComposerModeTrack
          value={studioMode}
          isCondensed={isCondensed}
          onChange={(mode) => {
            setStudioMode(mode);
            // Kept for each project, so that the next visit starts with the mode chosen last.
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
