/*
 * Draws an app as a square with its picture or, failing that, a monogram, and can lay a badge with
 * the number of unread notices over it.
 */
import type { CSSProperties } from "react";
import type { AppRecord } from "../../../contract";
import { useAppsTranslation } from "../../routines";
import { useAppUnreadCount } from "../notifications/attentionStore";
import styles from "./parts.module.css";

type Face = Pick<AppRecord, "name"> & Partial<Pick<AppRecord, "id" | "mark" | "iconUrl" | "accent">>;

/**
 * 99 stays 99 and 100 becomes "99+". The attention store keeps at most 100 ids for each app, just
 * enough to tell the two apart.
 */
export const shortCount = (count: number): number | string => (count > 99 ? "99+" : count);

/**
 * A mark keeps its case and is cut to two characters. Otherwise "Daily notes" gives "DN", "Notes"
 * gives "NO", and a blank name gives "?".
 */
function appMonogram({ name, mark }: Face): string {
  // Spreading splits by code points, so an emoji made of a surrogate pair isn't cut in half.
  const start = (text: string, length: number) => [...text].slice(0, length).join("");
  if (mark?.trim()) return start(mark.trim(), 2);
  const [first, second] = name.trim().split(/\s+/);
  return (second ? start(first, 1) + start(second, 1) : start(first, 2)).toUpperCase() || "?";
}

/** An app's picture or monogram on its colour. */
export const AppTile = ({ app, size, showsUnread }: { app: Face; size: number; showsUnread?: boolean }) => (
  <span
    className={styles.tile}
    style={{ "--app-accent": app.accent, "--size": `${size}px` } as CSSProperties}
  >
    {app.iconUrl ? (
      <img src={app.iconUrl} alt="" />
    ) : (
      <span aria-hidden="true" className={styles.monogram} data-letters={appMonogram(app)} />
    )}
    {showsUnread && app.id && <AppUnreadBadge appId={app.id} />}
  </span>
);

/**
 * Being a component of its own, it subscribes to the unread count only for tiles that show it.
 */
function AppUnreadBadge({ appId }: { appId: string }) {
  const t = useAppsTranslation();
  const count = useAppUnreadCount(appId);
  return (
    count > 0 && (
      <span
        role="img"
        className={styles.unread}
        aria-label={t("apps:notifications.unread", { count })}
        data-testid={`app-unread-${appId}`}
      >
        {shortCount(count)}
      </span>
    )
  );
}
