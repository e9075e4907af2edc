/*
 * Explains apps to a new user, as a four-step illustrated dialog and as a short strip of three
 * texts. The dialog keeps just a position, and the drawing, the texts, the dots and the button
 * labels all follow from it. The last step leads straight into installing an app. The strip has no
 * state and can be placed on any page.
 */
import { useState } from "react";
import mark from "../../icon.svg";
import { Button, CloseIcon, Dialog, IconButton } from "../../kit";
import { useAppsTranslation } from "../../routines";
import styles from "./AppsGuide.module.css";

/**
 * The x and y are the centre of the image, while SVG places an image by its top left corner, so
 * half the size is subtracted. With x 130 and size 26 the image starts at 117.
 */
const Mark = ({
  x,
  y,
  size = 26,
  pulses = false,
}: {
  x: number;
  y: number;
  size?: number;
  pulses?: boolean;
}) => (
  <image
    href={mark}
    x={x - size / 2}
    y={y - size / 2}
    width={size}
    height={size}
    className={pulses ? styles.pulse : undefined}
  />
);

/**
 * The drawings share the 260 by 150 view box set in AppsGuide, and their keys are the step
 * numbers. Parts that appear one after another get a delay from their index: the three squares of
 * the first scene sit at x 60, 110 and 160 and start after 0, 120 and 240 ms.
 */
const SCENES = {
  1: (
    <>
      <path d="M40 20h180v110H40zM40 42h180" />
      <Mark x={53} y={31} size={13} />
      {[0, 1, 2].map((index) => (
        <rect
          key={index}
          x={60 + index * 50}
          y={66}
          width={40}
          height={40}
          rx={10}
          className={styles.appear}
          style={{ animationDelay: `${index * 120}ms` }}
        />
      ))}
    </>
  ),
  2: (
    <>
      <path d="M80 104v28h100v-28M105 120h50" />
      <g className={styles.drop}>
        <rect x={106} y={14} width={48} height={60} rx={8} />
        <Mark x={130} y={44} />
      </g>
    </>
  ),
  3: (
    <>
      <path d="M130 10l46 16v36c0 28-20 46-46 56c-26-10-46-28-46-56V26z" className={styles.shield} />
      <path d="M96 34h68" className={styles.drop} />
      <Mark x={130} y={62} pulses />
    </>
  ),
  4: (
    <>
      <Mark x={130} y={24} pulses />
      <rect x={76} y={48} width={108} height={88} rx={10} />
      {[56, 44, 32].map((length, index) => (
        <path
          key={length}
          d={`M90 ${70 + index * 22}l4 4 8-8m10 4h${length}`}
          className={styles.appear}
          style={{ animationDelay: `${index * 300}ms` }}
        />
      ))}
    </>
  ),
};
/**
 * These numbers select the scene and are also part of the translation keys, so a new step needs a
 * drawing, a title and a body.
 */
const STEPS = [1, 2, 3, 4] as const;

export function AppsGuide({ onClose, onInstall }: { onClose(): void; onInstall(): void }) {
  const t = useAppsTranslation();
  // Counts from 0 while the steps count from 1, so index 2 shows step 3. The dots therefore set
  // their number minus one.
  const [index, setIndex] = useState(0);
  const step = STEPS[index];
  // Comparing with the length works only because the steps are numbered from 1 without gaps.
  const isLast = step === STEPS.length;
  // On the last step the guide is closed before the install starts, so it doesn't stay open behind
  // the file choice and the question that follow.
  const next = () => {
    if (!isLast) return setIndex(index + 1);
    onClose();
    onInstall();
  };
  // The key on the svg makes React build a new element for each step, which restarts the
  // animations. Without it, elements that two scenes have in common could be kept and would not
  // play again.
  return (
    <Dialog onCancel={onClose} aria-label={t("apps:guide.dialogAria")} className={styles.guide}>
      <div className={styles.ends}>
        <strong>{t("apps:guide.brand")}</strong>
        <IconButton icon={CloseIcon} label={t("apps:guide.closeAria")} onClick={onClose} />
      </div>
      <svg key={step} viewBox="0 0 260 150" className={styles.scene} aria-hidden="true">
        {SCENES[step]}
        <text x={130} y={140}>
          {step === 3 && t("apps:guide.onYourComputer")}
        </text>
      </svg>
      <div className={styles.texts} aria-live="polite">
        <h2>{t(`apps:guide.step${step}Title`)}</h2>
        <p>{t(`apps:guide.step${step}Body`)}</p>
      </div>
      <div className={styles.ends}>
        <span>
          {STEPS.map((number) => (
            <button
              type="button"
              key={number}
              className={styles.dot}
              aria-label={t("apps:guide.stepAria", { number })}
              aria-current={number === step}
              onClick={() => setIndex(number - 1)}
            />
          ))}
        </span>
        {index > 0 && (
          <Button variant="quiet" onClick={() => setIndex(index - 1)}>
            {t("apps:guide.back")}
          </Button>
        )}
        <Button variant="primary" autoFocus onClick={next}>
          {t(isLast ? "apps:guide.addApp" : "apps:guide.next")}
        </Button>
      </div>
    </Dialog>
  );
}

/**
 * The three names in the list are parts of translation keys, and their order is the order on
 * screen.
 */
export function AppsExplainerStrip() {
  const t = useAppsTranslation();
  return (
    <section className={styles.strip}>
      <h2>{t("apps:explainer.kicker")}</h2>
      {(["install", "run", "drive"] as const).map((item) => (
        <div key={item}>
          <strong>{t(`apps:explainer.${item}Title`)}</strong>
          <p>{t(`apps:explainer.${item}Body`)}</p>
        </div>
      ))}
    </section>
  );
}
