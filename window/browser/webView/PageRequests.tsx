/*
 * Listens to the events of one web view and keeps what has to be drawn over its picture: a dialog,
 * a list of options, a hint and a notice that the page hangs. What the user chooses goes back
 * through `view.send`. Most requests are honoured only if the page had the keyboard when the event
 * arrived, while dialogs are shown regardless and merely don't take the focus. Places come as
 * fractions of the picture and are turned into window coordinates when the event arrives.
 */
import { type RefObject, useEffect, useState } from "react";
import type { DialogAnswer, PageArea, PageDialog, SelectOption } from "../../../contract";
import { pathOfFileUrl } from "../../core";
import { openOutside } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, copyText, Menu } from "../../kit";
import { FieldHint, type FieldHintEvent } from "./FieldHint";
import { PageDialogCard } from "./PageDialogCard";
import styles from "./PageRequests.module.css";
import type { RemoteWebView } from "./RemoteWebView";

interface PageRequestsProps {
  view: RemoteWebView;
  canvasRef: RefObject<HTMLElement | null>;
  fieldRef: RefObject<HTMLElement | null>;
  hasKeyboard: () => boolean;
}

/**
 * Shows what the page's picture doesn't include, because a browser draws it outside the page: dialogs, lists,
 * hints and the file picker.
 */
export function PageRequests({ view, canvasRef, fieldRef, hasKeyboard }: PageRequestsProps) {
  const { t } = useTranslation();
  // `key` is new for each dialog event, so that a second dialog mounts a fresh card instead of
  // inheriting the typed text. `hadFocus` keeps the state at the time of the event, before the
  // card itself can take the focus.
  const [asked, setAsked] = useState<{ dialog: PageDialog; key: string; hadFocus: boolean }>();
  const [list, setList] = useState<{ options: SelectOption[]; anchorRect: DOMRect }>();
  const [hint, setHint] = useState<{ event: FieldHintEvent; anchorRect: DOMRect }>();
  const [isHung, setHung] = useState(false);

  useEffect(
    () =>
      view.on((event) => {
        const [canvas, field] = [canvasRef.current, fieldRef.current];
        if (!canvas || !field) return;
        // An event caused by the agent mustn't take the focus from a user who is writing elsewhere.
        const hadFocus = hasKeyboard();
        // A dialog event without a dialog removes the card, and no answer is sent.
        if (event.type === "dialog")
          setAsked(event.dialog ? { dialog: event.dialog, key: crypto.randomUUID(), hadFocus } : undefined);
        if (event.type === "hung") setHung(event.isHung);
        if (event.type === "copied") void copyText(event.text).catch(() => {});
        if (event.type === "print" && hadFocus) {
          const file = pathOfFileUrl(view.getURL());
          if (file) void openOutside(file);
        }
        // Lists and hints belong to a field of the page that was left. The dialog and the notice
        // stay, because they have events of their own that end them.
        if (event.type === "did-navigate") {
          setList(undefined);
          setHint(undefined);
        }
        // Without a place, the anchor is the hidden text field, which was moved to the pointer at
        // the last press.
        const placeOf = (place?: PageArea) => (place ? rectOf(place, canvas) : field.getBoundingClientRect());
        if (event.type === "complaint" || event.type === "suggestions") {
          const isOver = event.type === "complaint" ? event.message === null : event.options.length === 0;
          // A hint that is over removes only a hint of its own type, so the end of a complaint
          // leaves suggestions open. A new hint that arrives without the keyboard also ends up in
          // the `else` branch.
          if (!isOver && hadFocus) setHint({ event, anchorRect: placeOf(event.place) });
          else setHint((shown) => (shown?.event.type === event.type ? undefined : shown));
        }
        if (event.type === "file-chooser" && hadFocus) pickFiles(view, event.multiple);
        if (event.type === "select" && hadFocus)
          setList({
            options: event.options,
            anchorRect: placeOf(event.place),
          });
      }),
    [view, canvasRef, fieldRef, hasKeyboard],
  );

  // Removing the card would leave the focus nowhere, so it goes back to the hidden field and the
  // user can go on typing into the page.
  const answer = (given: DialogAnswer) => {
    view.send({ type: "dialog", ...given });
    setAsked(undefined);
    fieldRef.current?.focus({ preventScroll: true });
  };

  return (
    <>
      {asked && (
        <PageDialogCard key={asked.key} dialog={asked.dialog} takesFocus={asked.hadFocus} onAnswer={answer} />
      )}
      {isHung && (
        <div role="alert" className={styles.hung}>
          {t("common:webView.hung")}
          <Button onClick={view.reload}>{t("common:browser.reloadPage")}</Button>
        </div>
      )}
      {hint && (
        <FieldHint
          {...hint}
          onPick={(index) => view.send({ type: "option", index })}
          onClose={() => setHint(undefined)}
        />
      )}
      {list && (
        <Menu
          ariaLabel={t("common:webView.options")}
          anchorRect={list.anchorRect}
          align="start"
          startsAtSelected
          onClose={() => setList(undefined)}
          items={list.options.map(({ group, ...option }, index) => ({
            ...option,
            id: String(index),
            trailing: group,
            separatorBefore: group !== list.options[index - 1]?.group,
            // The page knows an option by its position in the event's `options`. Sorting or
            // filtering the items here would choose the wrong one.
            onSelect: () => view.send({ type: "option", index }),
          }))}
        />
      )}
    </>
  );
}

function rectOf(place: PageArea, canvas: HTMLElement): DOMRect {
  // For a picture at x = 100 that is 800 wide, a place with x = 0.25 and width = 0.5 starts at 300
  // and is 400 wide.
  const { x, y, width, height } = canvas.getBoundingClientRect();
  return new DOMRect(x + place.x * width, y + place.y * height, place.width * width, place.height * height);
}

function pickFiles(view: RemoteWebView, multiple: boolean): void {
  const picker = Object.assign(document.createElement("input"), { type: "file", multiple });
  picker.addEventListener("change", async () => {
    const read = async (file: File) => ({ name: file.name, bytes: new Uint8Array(await file.arrayBuffer()) });
    // `Promise.all` keeps the order of the picker's list, and the page gets all files in one
    // message.
    view.send({ type: "files", files: await Promise.all([...(picker.files ?? [])].map(read)) });
  });
  picker.click();
}
