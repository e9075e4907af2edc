/*
 * Shows a few tips in turn, moving on by a timer or by a click on a dot. The index of the current
 * tip drives everything: each change of it starts a new timer, and the pointer over the section
 * stops the timer. All tips stay in the DOM, and aria-hidden marks the ones that aren't current.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "../../i18n";
import { CameraIcon, CodeIcon, CompassIcon, LinkIcon } from "../../kit";
import styles from "./BrowserLandingPage.module.css";

/**
 * The names are part of the translation keys, so a new tip needs a title and a description under
 * its name.
 */
const BROWSER_LANDING_TIPS = [
  { name: "navigate", Icon: CompassIcon },
  { name: "screen", Icon: CameraIcon },
  { name: "chain", Icon: LinkIcon },
  { name: "extract", Icon: CodeIcon },
] as const;
const TIP_MS = 5000;

/** What the agent can do with a page, one tip at a time. */
export function TipCarousel() {
  const { t } = useTranslation();
  const [shown, setShown] = useState(0);
  const [isPaused, setPaused] = useState(false);
  useEffect(() => {
    // No timer runs during a pause. When the pointer leaves, the effect runs again and the tip
    // gets its full time anew.
    if (isPaused) return;
    // The remainder leads from the last tip to the first: with four tips, (3 + 1) % 4 is 0.
    const timer = setTimeout(() => setShown((shown + 1) % BROWSER_LANDING_TIPS.length), TIP_MS);
    // Without this, a click on a dot would leave the old timer running, and it would soon replace
    // the chosen tip.
    return () => clearTimeout(timer);
  }, [shown, isPaused]);

  return (
    <section onPointerEnter={() => setPaused(true)} onPointerLeave={() => setPaused(false)}>
      <h2>{t("common:browserLanding.tipsHeading")}</h2>
      <div className={styles.tips}>
        {BROWSER_LANDING_TIPS.map(({ name, Icon }, index) => (
          <div key={name} className={styles.tip} aria-hidden={index !== shown}>
            <Icon size={22} />
            <h3>{t(`common:browserLanding.tips.${name}.title`)}</h3>
            <p>{t(`common:browserLanding.tips.${name}.description`)}</p>
          </div>
        ))}
      </div>
      <div className={styles.dots}>
        {BROWSER_LANDING_TIPS.map(({ name }, index) => (
          <button
            key={name}
            type="button"
            aria-label={t("common:browserLanding.showTip", {
              title: t(`common:browserLanding.tips.${name}.title`),
            })}
            aria-current={index === shown}
            onClick={() => setShown(index)}
          />
        ))}
      </div>
    </section>
  );
}
