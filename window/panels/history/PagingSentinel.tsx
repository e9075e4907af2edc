import { useEffect, useRef, useState } from "react";
import type { ChatPagination } from "../../chat";
import { useTranslation } from "../../i18n";
import styles from "./ChatHistory.module.css";

/**
 * Marks the end of the list, and loads the next page whenever it comes near the view. After a failure it waits until
 * the user scrolls back to it.
 */
export function PagingSentinel({
  loadedOffset,
  isLoading,
  onLoadMore,
}: ChatPagination & { onLoadMore(): unknown }) {
  const { t } = useTranslation();
  const end = useRef<HTMLParagraphElement>(null);
  const [approaches, setApproaches] = useState(0);
  const asked = useRef<string>(undefined);
  const [isNear, setNear] = useState(false);

  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => {
        setNear(entries[entries.length - 1].isIntersecting);
        setApproaches((count) => count + 1);
      },
      { root: end.current?.parentElement, rootMargin: "200px 0px" },
    );
    if (end.current) observer.observe(end.current);
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    const occasion = `${loadedOffset}:${approaches}`;
    if (!isNear || isLoading || asked.current === occasion) return;
    asked.current = occasion;
    onLoadMore();
  }, [isNear, isLoading, loadedOffset, approaches, onLoadMore]);

  return (
    <p ref={end} className={styles.remark}>
      {isLoading && t("chat:history.loadingMore")}
    </p>
  );
}
