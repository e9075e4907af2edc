import type { RoutineNotice } from "../../../contract";
import { i18n } from "../../i18n";
import { runNoteText } from "./runNotes";

/** Uses the same text for a failure as the routine's page. */
export const formatRoutineNotice = ({ code, params = {} }: RoutineNotice): string =>
  i18n.t(`routines:notify.${code}`, {
    ...params,
    ...(params.reason && { reason: runNoteText(params.reason, params.isLast) ?? "" }),
  });
