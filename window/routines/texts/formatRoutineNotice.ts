import { ROUTINE_FAILURE_REASONS, type RoutineNotice } from "../../../contract";
import { i18n } from "../../i18n";

export function formatRoutineNotice({ code, params = {} }: RoutineNotice): string {
  const reason = ROUTINE_FAILURE_REASONS.find((key) => key === params.reason);
  return i18n.t(`routines:notify.${code}`, {
    ...params,
    ...(reason && { reason: i18n.t(`routines:note.${reason}`) }),
  });
}
