/*
 * Shows the state of phone access and lets the user switch it on or off. One state, derived from
 * the store's status, selects the headline, the explanation, the steps, the button and the drawing
 * behind them. A clock runs alongside, so that the hint for a phone that doesn't connect can
 * appear without any change in the store. Switching on passes through the sign-in guard, switching
 * off doesn't.
 */
import { useTranslation } from "../../i18n";
import { Button, useNow } from "../../kit";
import { SignInRequiredNotice, useSignInRequiredGuard } from "../../settings";
import styles from "./dispatch.module.css";
import { phoneAccessState, titleKeyOf } from "./phoneAccessState";
import { usePhoneAccessStore, usePhoneAccessSubscription } from "./phoneAccessStore";
import { StudioDispatchField } from "./StudioDispatchField";
import { StudioDispatchSteps } from "./StudioDispatchSteps";

/**
 * Links the drawing to the headline that names it. The id is fixed, so the page may be in the
 * document just once.
 */
const HEADLINE = "studio-dispatch-headline";
const NUDGE_AFTER_MS = 120_000;
/**
 * Sets how exact the hint is: it is due after 120 seconds, and with a look every 20 seconds it can
 * come up to about 20 seconds later.
 */
const LOOK_EVERY_MS = 20_000;

/** The page where the user switches phone access on and connects a phone. */
export function StudioDispatchPage() {
  const { t } = useTranslation();
  usePhoneAccessSubscription();
  const { status, waitingSince, isSaving, setEnabled } = usePhoneAccessStore();
  const { isNoticeVisible, guardEnable } = useSignInRequiredGuard();
  // Asks for a regular tick just while there is a waiting time to measure.
  const now = useNow(waitingSince === null ? null : LOOK_EVERY_MS);
  const state = phoneAccessState(status);
  const count = status?.attachedClientCount ?? 0;
  // While locked, the button is disabled and a line below it tells why. A missing status counts as
  // not locked.
  const isLocked = status?.isForcedByEnv ?? false;
  // The check for null must come first, since there is no waiting time without a start. After
  // 130,000 ms the result is true, after 110,000 it is still false.
  const hasWaitedLong = waitingSince !== null && now - waitingSince >= NUDGE_AFTER_MS;
  // The steps appear in two states: "connecting" marks "reachable" as the current step, "ready"
  // marks "pick". While the state is "checking" there is no button, because it isn't known yet
  // whether it should switch on or off.
  return (
    <div className={styles.page}>
      <StudioDispatchField state={state} attachedClientCount={count} labelledBy={HEADLINE} />
      <div className={styles.column}>
        <header>
          <h1>{t("common:studio.nav.dispatch")}</h1>
          <p>{t("common:studio.dispatch.tagline")}</p>
        </header>
        <section className={styles.card} data-state={state}>
          <h2 id={HEADLINE} aria-live="polite">
            {t(titleKeyOf(state))}
          </h2>
          {state !== "checking" && state !== "ready" && (
            <p>{t(`common:studio.dispatch.${state}.body`, { count })}</p>
          )}
          {(state === "connecting" || state === "ready") && (
            <StudioDispatchSteps
              current={state === "ready" ? "pick" : "reachable"}
              deviceName={status?.deviceName}
            />
          )}
          {state === "ready" && (
            <p>{t(`common:studio.dispatch.ready.${hasWaitedLong ? "nudge" : "stays"}`)}</p>
          )}
          {state !== "checking" && (
            <Button
              variant={state === "off" ? "primary" : "secondary"}
              disabled={isSaving || isLocked}
              onClick={() => (state === "off" ? guardEnable(() => setEnabled(true)) : void setEnabled(false))}
            >
              {t(state === "off" ? "common:studio.dispatch.off.action" : "common:studio.dispatch.turnOff")}
            </Button>
          )}
          {isNoticeVisible && <SignInRequiredNotice />}
          {isLocked && <p>{t("common:studio.dispatch.locked")}</p>}
        </section>
        {state === "off" && (
          <section className={styles.about}>
            <h2>{t("common:studio.dispatch.about.label")}</h2>
            {(["chats", "anywhere", "local"] as const).map((point) => (
              <div key={point}>
                <h3>{t(`common:studio.dispatch.about.${point}.title`)}</h3>
                <p>{t(`common:studio.dispatch.about.${point}.body`)}</p>
              </div>
            ))}
          </section>
        )}
      </div>
    </div>
  );
}
