import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useTranslation } from "../../i18n";
import {
  Button,
  CloseIcon,
  IconButton,
  prefersReducedMotion,
  useBorrowedFocus,
  useModalFocusTrap,
} from "../../kit";
import { useSettingsModalStore } from "../../settings";
import styles from "./CompanionGuideOverlay.module.css";
import { useCompanionGuideStore } from "./guideStore";
import { findTarget, focusCompanionTarget } from "./uiTargets";

const MARGIN = 4;
const GAP = 12;
const CARD_WIDTH = 300;

export function CompanionGuideOverlay() {
  const [targetId] = useCompanionGuideStore(({ path }) => path);
  return targetId && createPortal(<Spotlight targetId={targetId} />, document.body);
}

/** The position of the element, which may appear late or move. */
function useTargetRect(targetId: string): DOMRect | undefined {
  const [rect, setRect] = useState<DOMRect>();
  useEffect(() => {
    useSettingsModalStore.getState().setOpen(targetId.startsWith("settings-tab-"));
    findTarget(targetId)?.scrollIntoView({
      block: "center",
      behavior: prefersReducedMotion() ? "auto" : "smooth",
    });
    const measure = () => {
      const next = findTarget(targetId)?.getBoundingClientRect();
      setRect((before) => (JSON.stringify(before) === JSON.stringify(next) ? before : next));
    };
    measure();
    const timer = setInterval(measure, 100);
    return () => {
      clearInterval(timer);
      // The window never scrolls itself, but browsers can shift it slightly to show an element at its edge.
      window.scrollTo(0, 0);
    };
  }, [targetId]);
  return rect;
}

function Spotlight({ targetId }: { targetId: string }) {
  const { t } = useTranslation();
  const { path, narration, explanations, advancePath, dismiss } = useCompanionGuideStore();
  const card = useRef<HTMLDivElement>(null);
  const goOn = useRef<HTMLButtonElement>(null);
  useBorrowedFocus(card);
  const handleKeys = useModalFocusTrap(card, dismiss);
  const rect = useTargetRect(targetId);
  const isThere = rect !== undefined;
  // At each step, the button takes the focus, even from the settings, which some steps open.
  // biome-ignore lint/correctness/useExhaustiveDependencies: must run again at each step
  useEffect(() => goOn.current?.focus(), [targetId, isThere]);
  // When the tour leaves a settings tab, this tab gets the focus. If the tour goes on, the button of the next step
  // takes the focus right afterwards.
  useEffect(() => {
    if (targetId.startsWith("settings-tab-")) return () => void focusCompanionTarget(targetId);
  }, [targetId]);
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      event.stopPropagation();
      dismiss();
    };
    window.addEventListener("keydown", onKey, true);
    return () => window.removeEventListener("keydown", onKey, true);
  }, [dismiss]);

  const { left, top, right, bottom } = rect ?? new DOMRect(innerWidth / 2, innerHeight / 3);
  const hole = `M${left - MARGIN} ${top - MARGIN}H${right + MARGIN}V${bottom + MARGIN}H${left - MARGIN}Z`;
  const place = {
    width: CARD_WIDTH,
    left: Math.max(GAP, Math.min((left + right - CARD_WIDTH) / 2, innerWidth - CARD_WIDTH - GAP)),
    ...(top < innerHeight / 2 ? { top: bottom + GAP } : { bottom: innerHeight - top + GAP }),
  };
  const name = t(`common:companion.targets.${targetId}`, targetId);
  return (
    <>
      <div
        aria-hidden="true"
        className={styles.backdrop}
        style={rect && { clipPath: `path(evenodd, "M0 0H99999V99999H0Z${hole}")` }}
        onClick={dismiss}
      />
      <div
        ref={card}
        role="dialog"
        tabIndex={-1}
        aria-label={name}
        className={styles.card}
        style={place}
        onKeyDown={handleKeys}
      >
        <header>
          <strong>{name}</strong>
          <IconButton icon={CloseIcon} label={t("common:buttons.close")} onClick={dismiss} />
        </header>
        <p>{explanations[0] || narration}</p>
        {!rect && <p>{t("common:companion.guide.notInView")}</p>}
        <Button ref={goOn} variant="primary" onClick={advancePath}>
          {t(path.length > 1 ? "common:buttons.next" : "common:buttons.gotIt2")}
        </Button>
      </div>
    </>
  );
}
