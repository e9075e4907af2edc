import { useTranslation } from "../../i18n";
import { useNow } from "../../kit";

/** The host denies at the deadline; this only tells how long that takes. */
export function AutoDenyCountdown({ deadline }: { deadline: number }) {
  const { t } = useTranslation();
  const seconds = Math.max(0, Math.ceil((deadline - useNow(500)) / 1000));
  return (
    <div data-testid="danger-auto-deny-countdown">
      {t("chat:toolCall.permission.bash.autoDenyCountdown", { seconds })}
    </div>
  );
}
