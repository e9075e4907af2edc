import { useState } from "react";
import { lazyView, useWindowEvent } from "../kit";
import { useAppNotificationCards } from "./notifications/cardStore";

export const AppsView = lazyView(async () => (await import("./AppsView")).AppsView);

const Stack = lazyView<object>(
  async () => (await import("./notifications/NotificationCards")).NotificationCards,
);

/** Only the text for screen readers is rendered from the start. The code of the cards is loaded with the first card. */
export function AppNotificationStack() {
  const { cards, announcement } = useAppNotificationCards();
  return (
    <>
      <div
        aria-live="polite"
        style={{ position: "fixed", width: 1, height: 1, overflow: "hidden", opacity: 0 }}
      >
        {announcement && <span key={announcement.id}>{announcement.text}</span>}
      </div>
      {cards.length > 0 && <Stack />}
    </>
  );
}

const Clicked = lazyView(async () => (await import("./gallery/ClickedPackage")).ClickedPackage);

/** Listens for clicks on app packages anywhere in the window. */
export function ClickedAppPackages() {
  const [clicked, setClicked] = useState<{ path: string }>();
  useWindowEvent("vantre-install-app", setClicked);
  return clicked && <Clicked clicked={clicked} />;
}
