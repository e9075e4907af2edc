import styles from "./notice.module.css";

interface Notice {
  text: string;
  action?: { label: string; run(): void };
}

let translate: (text: string) => string | Promise<string> = (text) => text;

/** The texts lie above the bridge, so the window's entry hands down how the host's notes are told in the user's language. */
export function setNoticeLanguage(inLanguage: typeof translate): void {
  translate = inLanguage;
}

let notices: HTMLElement | undefined;

/**
 * A small note over the window, for what concerns the window as a whole. It is drawn without the
 * interface, which may not be there or may be what it speaks of. Answers how to take it away.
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

/** However much the host has to say at once, it stands in one note, which one press takes away. */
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
