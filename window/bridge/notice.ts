import styles from "./notice.module.css";

interface Notice {
  text: string;
  action?: { label: string; run(): void };
}

let translate: (text: string) => string | Promise<string> = (text) => text;

/** The bridge can't import the texts, so the window's entry passes in a function that translates notices. */
export function setNoticeLanguage(inLanguage: typeof translate): void {
  translate = inLanguage;
}

let notices: HTMLElement | undefined;

/**
 * Shows a notice about the whole window. It doesn't use React, since the interface may be missing or be the
 * problem. Returns a function to remove the notice.
 */
export function showNotice({ text, action }: Notice): () => void {
  if (!notices) {
    notices = document.createElement("div");
    notices.className = styles.notices;
    notices.setAttribute("role", "status");
    document.body.append(notices);
  }
  const notice = document.createElement("div");
  notice.className = styles.notice;
  const words = document.createElement("span");
  words.textContent = text;
  notice.append(words);
  if (action) {
    const button = document.createElement("button");
    button.type = "button";
    button.textContent = action.label;
    button.addEventListener("click", action.run);
    notice.append(button);
  }
  notices.append(notice);
  return () => notice.remove();
}

/** Shows all messages of the host in a single notice, which one click removes. */
export function createHostNotices(): (notice: { text: string; about?: string }) => Promise<void> {
  const said = new Map<string, string>();
  let remove = () => {};
  return async ({ text, about = text }) => {
    const words = await translate(text);
    remove();
    said.delete(about);
    if (text) said.set(about, words);
    if (said.size === 0) return;
    const close = () => {
      said.clear();
      remove();
    };
    remove = showNotice({ text: [...said.values()].join("\n\n"), action: { label: "OK", run: close } });
  };
}
