/*
 * Renders one page dialog as a form and turns what the user does with it into a `DialogAnswer`.
 * The kind of dialog picks the heading, the message and the fields. Submitting and cancelling both
 * end in `onAnswer`, and the card itself doesn't close: the parent has to unmount it. Typed values
 * stay in local state until then.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import type { DialogAnswer, PageDialog } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./PageRequests.module.css";

interface PageDialogCardProps {
  dialog: PageDialog;
  takesFocus: boolean;
  onAnswer: (answer: DialogAnswer) => void;
}

/**
 * A dialog opened by a page. It covers only the page's tab and names the site, so that it can't be mistaken for a
 * dialog of Vantre.
 */
export function PageDialogCard({
  dialog: { kind, message, defaultText = "", ...dialog },
  takesFocus,
  onAnswer,
}: PageDialogCardProps) {
  const { t } = useTranslation();
  const id = useId();
  const form = useRef<HTMLFormElement>(null);
  // The default counts only when the card mounts, so the parent must give each dialog a new `key`.
  // The same state holds a prompt's text and the user name of a sign-in.
  const [text, setText] = useState(defaultText);
  const [password, setPassword] = useState("");
  useEffect(() => {
    // Takes the first match in document order: the text field of a prompt, the user name of a
    // sign-in, or a submit button where the dialog has no field.
    if (takesFocus) form.current?.querySelector<HTMLElement>("input, [type=submit]")?.focus();
  }, [takesFocus]);

  // With `||`, an empty site also falls back to the general wording.
  const site = dialog.site || t("common:webView.thisPage");
  const cancel = () => onAnswer({ accept: false });
  const cancelOnEscape = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    cancel();
  };
  return (
    <div className={styles.backdrop}>
      <form
        ref={form}
        role="alertdialog"
        aria-labelledby={`${id}-title`}
        aria-describedby={`${id}-message`}
        className={styles.card}
        onKeyDown={cancelOnEscape}
        onSubmit={(event) => {
          // Without this, the browser would submit the form itself and navigate the window.
          event.preventDefault();
          onAnswer({ accept: true, text, password });
        }}
      >
        <h2 id={`${id}-title`}>
          {t(kind === "credentials" ? "common:webView.signIn" : "common:webView.says", { site })}
        </h2>
        <p id={`${id}-message`}>{kind === "beforeunload" ? t("common:webView.leave") : message}</p>
        {kind === "prompt" && (
          <input
            aria-labelledby={`${id}-message`}
            value={text}
            onChange={({ target }) => setText(target.value)}
          />
        )}
        {kind === "credentials" && (
          <>
            <label>
              {t("common:webView.userName")}
              <input autoComplete="off" value={text} onChange={({ target }) => setText(target.value)} />
            </label>
            <label>
              {t("common:webView.password")}
              <input
                type="password"
                autoComplete="off"
                value={password}
                onChange={({ target }) => setPassword(target.value)}
              />
            </label>
          </>
        )}
        <div className={styles.buttons}>
          {kind !== "alert" && <Button onClick={cancel}>{t("common:buttons.cancel")}</Button>}
          <Button type="submit" variant="primary">
            {t("common:buttons.ok")}
          </Button>
        </div>
      </form>
    </div>
  );
}
