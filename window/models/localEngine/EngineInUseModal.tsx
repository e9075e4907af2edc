/*
 * Shows a dialog while `useEngineQuestion` holds a question, and nothing otherwise. Cancelling and
 * the focused first button both answer false, so a hasty Enter leaves the engine with the working
 * chats; only the danger button answers true.
 */
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import { useEngineQuestion } from "./takeEngine";

/** Asks the user before chats that are working lose the local engine. */
export function EngineInUseModal() {
  const { t } = useTranslation();
  const { question } = useEngineQuestion();
  if (!question) return null;
  const { chats, answer } = question;
  return (
    <ConfirmModal
      title={t("chat:localEngine.inUse.title")}
      onCancel={() => answer(false)}
      actions={
        <>
          <Button autoFocus onClick={() => answer(false)}>
            {t("chat:localEngine.inUse.keep")}
          </Button>
          <Button variant="danger" onClick={() => answer(true)}>
            {t("chat:localEngine.inUse.take")}
          </Button>
        </>
      }
    >
      {t("chat:localEngine.inUse.body")}
      <ul>
        {chats.map((title) => (
          <li key={title}>{title}</li>
        ))}
      </ul>
    </ConfirmModal>
  );
}
