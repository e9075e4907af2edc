/*
 * Shows how long ago a message was sent, with the exact time in the tooltip.
 */
import { formatDateTime, useTranslation } from "../../i18n";
import { useNow } from "../../kit";
import { toTimeMs } from "../thinking/thinkingRuns";

const MINUTE_S = 60;
const HOUR_S = 3600;
const DAY_S = 86_400;

export function MessageTimestamp({ timestamp }: { timestamp: Date }) {
  const { t } = useTranslation();
  // A time that can't be read becomes 0, because toISOString below would throw on an invalid date.
  const time = toTimeMs(timestamp) ?? 0;
  // Units are rounded down: 7,300 seconds give 2 hours. A time slightly in the future gives a
  // negative number and reads as just now.
  const seconds = Math.floor((useNow(60_000) - time) / 1000);
  const text = () => {
    if (seconds < MINUTE_S) return t("chat:message.relativeTime.justNow");
    if (seconds < HOUR_S)
      return t("chat:userMessage.relativeMinutes", { count: Math.floor(seconds / MINUTE_S) });
    if (seconds < DAY_S) return t("chat:userMessage.relativeHours", { count: Math.floor(seconds / HOUR_S) });
    return t("chat:userMessage.relativeDays", { count: Math.floor(seconds / DAY_S) });
  };
  return (
    <time dateTime={new Date(time).toISOString()} title={formatDateTime(time)}>
      {text()}
    </time>
  );
}
