/*
 * Turns one typed sentence into a routine draft and hands it to the parent through `onNew`. The
 * sentence is held twice: in `typed`, which survives unmounting, and in React state, which renders
 * it. Typing, the example chips and the clearing after a draft all go through `type`, which keeps
 * the two equal.
 */
import { useState } from "react";
import { keepOverReload } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ChipButton, isCommitEnterKey, Muted, Row, SparkleIcon, TextInput } from "../../kit";
import { useAppsTranslation } from "../apps/useAppsTranslation";
import { draftRoutineWithModel } from "../draft/draftRoutineWithModel";
import { Card, SectionLabel } from "../parts/parts";
import { useRoutinesStore } from "../stores/routinesStore";
import type { RoutineDraft } from "../stores/routinesView";
import styles from "./list.module.css";

/**
 * Translation keys. The translated text is both the chip's label and the sentence that a click
 * puts into the field, where it can still be edited.
 */
const EXAMPLES = [
  "routines:list.draftExample1",
  "routines:list.draftExample2",
  "routines:list.draftExample3",
] as const;

/**
 * The typed sentence. It's kept outside the component, so that it outlasts opening a routine, and with `keepOverReload`
 * a reload too.
 */
let typed: string = keepOverReload("routineSentence", () => typed) ?? "";

/** Drafts a routine from one sentence, for the user to check. */
export function DraftBox({ onNew }: { onNew(draft: RoutineDraft): void }) {
  const { t } = useTranslation();
  const inMode = useAppsTranslation();
  // Picks up the sentence that an earlier mount left behind.
  const [text, setText] = useState(typed);
  const [isDrafting, setDrafting] = useState(false);

  function type(sentence: string) {
    typed = sentence;
    setText(sentence);
  }
  async function draft() {
    // The button is disabled without text, but Enter in the field calls this directly, so both
    // cases are checked here. A sentence of only spaces counts as empty.
    if (isDrafting || !text.trim()) return;
    setDrafting(true);
    const drafted = await draftRoutineWithModel(text);
    setDrafting(false);
    // The user may be writing in the editor by now.
    if (useRoutinesStore.getState().view.kind === "editor") return;
    // Reached only when the draft is handed over. If the editor is already open, the sentence
    // stays in the field for another try.
    type("");
    onNew({ ...drafted, isBegun: true });
  }

  return (
    <Card>
      <SectionLabel>
        <SparkleIcon size={14} className={styles.accent} />
        {t("routines:list.draftWithAI")}
      </SectionLabel>
      <Muted>{t("routines:list.draftDescription")}</Muted>
      <Row>
        <TextInput
          className={styles.grow}
          aria-label={t("routines:list.draftDescription")}
          placeholder={inMode("routines:list.draftPlaceholder")}
          value={text}
          onChange={(event) => type(event.target.value)}
          onKeyDown={(event) => isCommitEnterKey(event) && draft()}
        />
        <Button
          variant="primary"
          className={styles.draftButton}
          busy={isDrafting}
          disabled={!text.trim()}
          onClick={draft}
        >
          {!isDrafting && <SparkleIcon size={14} />}
          {t(isDrafting ? "routines:list.drafting" : "routines:list.draftWithAI")}
        </Button>
      </Row>
      <Row>
        <Muted>{t("routines:list.try")}</Muted>
        {EXAMPLES.map((example) => (
          <ChipButton key={example} onClick={() => type(t(example))}>
            {t(example)}
          </ChipButton>
        ))}
      </Row>
    </Card>
  );
}
