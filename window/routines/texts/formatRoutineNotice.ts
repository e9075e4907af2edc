import type { RoutineNotice } from "../../../contract";
import { i18n } from "../../i18n";
import { runNoteText } from "./runNotes";

/** A failure reads as it does on the routine's page. */
export const formatRoutineNotice = ({ code, params = {} }: RoutineNotice): string =>
  i18n.t(`routines:notify.${code}`, {
    ...params,
    ...(params.reason && { reason: runNoteText(params.reason) ?? "" }),
  });
