import { useLayoutEffect, useRef } from "react";
import { NotificationRibbon } from "./NotificationRibbon";
import { useNotificationQueueStore } from "./notificationQueueStore";
import styles from "./TransientErrorToasts.module.css";
import { TRANSIENT_TOAST_DURATION_MS } from "./transientToasts";

const STACK_HEIGHT = "--transient-toast-stack-h";
/**
 * Other elements in this corner usually stand 48 px lower than the notices. They move up by the notices'
 * height, these 48 px and a gap of 8 px.
 */
const RAISE_PX = 48 + 8;

/** Short notices at the bottom right. A CSS variable tells elements below them how far to move up. */
export function TransientErrorToasts() {
  const toasts = useNotificationQueueStore((state) => state._transientErrors);
  const { dismissTransientError, pauseTransient, resumeTransient } = useNotificationQueueStore.getState();
  const stack = useRef<HTMLDivElement>(null);
  const isShown = toasts.length > 0;

  useLayoutEffect(() => {
    const element = stack.current;
    if (!isShown || !element) return;
    const root = document.documentElement.style;
    const publish = () => root.setProperty(STACK_HEIGHT, `${element.offsetHeight + RAISE_PX}px`);
    publish();
    const observer = new ResizeObserver(publish);
    observer.observe(element);
    return () => {
      observer.disconnect();
      root.removeProperty(STACK_HEIGHT);
    };
  }, [isShown]);

  if (!isShown) return null;
  return (
    <div ref={stack} className={styles.stack} aria-live="polite">
      {toasts.map(({ id, message, level = "error" }) => (
        <NotificationRibbon
          key={id}
          level={level}
          message={message}
          durationMs={TRANSIENT_TOAST_DURATION_MS}
          onClose={() => dismissTransientError(id)}
          onPause={() => pauseTransient(id)}
          onResume={() => resumeTransient(id)}
        />
      ))}
    </div>
  );
}
