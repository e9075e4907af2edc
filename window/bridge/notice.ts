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

export const inUsersLanguage = async (text: string): Promise<string> => translate(text);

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
  notice.append(text);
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
