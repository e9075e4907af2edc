import { permissionsOf } from "../permissions/permissionStore";
import { toAnswers } from "./questionAnswers";
import { useQuestionDraftStore } from "./questionDraftStore";

/** What the user has answered so far in the chat's open questions, as text for the message that answers the rest. */
export function readBegunAnswers(chatId: string): string {
  const { getDraft } = useQuestionDraftStore.getState();
  return [...permissionsOf(chatId).requests]
    .flatMap(([key, { permissionInfo: info }]) => {
      const draft = getDraft(key);
      return draft && info.type === "question" ? toAnswers(info.questions ?? [], draft) : [];
    })
    .map(({ question, answer }) => answer && `${question}\n→ ${answer}\n\n`)
    .join("");
}
