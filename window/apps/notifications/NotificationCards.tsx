/*
 * Shows a stack of cards for messages from apps, one card per app. The cards come from a shared
 * store, and pointing at a card or focusing it reports a hold to that store. Clicking a card
 * removes it and opens the app, while the small button only removes it.
 */
import type { AppNotification } from "../../../contract";
import { CloseIcon, IconButton } from "../../kit";
import { useAppsList, useAppsTranslation } from "../../routines";
import { AppTile, shortCount } from "../parts/AppTile";
import { openApp, useAppUnreadCount } from "./attentionStore";
import { useAppNotificationCards } from "./cardStore";
import styles from "./NotificationCards.module.css";

export function NotificationCards() {
  // The app id is the React key below, so the store must not hold two cards for one app.
  const cards = useAppNotificationCards((state) => state.cards);
  return (
    <div className={styles.stack}>
      {cards.map((card) => (
        <AppNotificationCard key={card.appId} card={card} />
      ))}
    </div>
  );
}

function AppNotificationCard({ card }: { card: AppNotification }) {
  const t = useAppsTranslation();
  const { appId, appName, title, body } = card;
  // The actions are read once without subscribing, so this line causes no extra renders.
  const { dismiss, hold, release } = useAppNotificationCards.getState();
  // The app may be missing from the list. The tile then gets just the name that came with the
  // message.
  const app = useAppsList().apps.find(({ id }) => id === appId);
  const unread = useAppUnreadCount(appId);
  // Pointer and focus are held under separate names, so moving the pointer away releases only its
  // own hold. In React, focus and blur bubble: moving between the two buttons releases the focus
  // hold and takes it again at once. The count appears from 2 unread messages, as the card itself
  // already shows one.
  return (
    <article
      className={styles.card}
      data-testid={`app-notification-${appId}`}
      onPointerEnter={() => hold(appId, "pointer")}
      onPointerLeave={() => release(appId, "pointer")}
      onFocus={() => hold(appId, "focus")}
      onBlur={() => release(appId, "focus")}
    >
      <button
        type="button"
        className={styles.open}
        aria-label={t("apps:notifications.open", { app: appName, title })}
        aria-description={body}
        onClick={() => {
          dismiss(appId);
          openApp(card);
        }}
      >
        <AppTile app={app ?? { name: appName }} size={36} />
        <span className={styles.texts}>
          <small>
            {appName} {unread > 1 && <b>{t("apps:notifications.newCount", { count: shortCount(unread) })}</b>}
          </small>
          <strong>{title}</strong>
          <span>{body}</span>
        </span>
      </button>
      <IconButton
        icon={CloseIcon}
        iconSize={12}
        label={t("apps:notifications.dismiss")}
        onClick={() => dismiss(appId)}
      />
    </article>
  );
}
