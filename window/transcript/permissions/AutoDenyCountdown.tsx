import { useTranslation } from "../../i18n";
import { useNow } from "../../kit";

/** Shows the seconds left until the host denies the request. */
export function AutoDenyCountdown({ deadline }: { deadline: number }) {
  const { t } = useTranslation();
  const seconds = Math.max(0, Math.ceil((deadline - useNow(500)) / 1000));
  return (
    <div data-testid="danger-auto-deny-countdown">
      {t("chat:toolCall.permission.bash.autoDenyCountdown", { seconds })}
    </div>
  );
}
