import styles from "./notice.module.css";

interface Notice {
  text: string;
  action?: { label: string; run(): void };
}

/**
 * A small note over the window, for what concerns the window as a whole. It is drawn without the
 * interface, which may not be there or may be what it speaks of. Answers how to take it away.
 */
export function showNotice({ text, action }: Notice): () => void {
  const notice = document.createElement("div");
  notice.className = styles.notice;
  notice.setAttribute("role", "status");
  notice.append(text);
  if (action) {
    const button = document.createElement("button");
    button.type = "button";
    button.textContent = action.label;
    button.addEventListener("click", action.run);
    notice.append(button);
  }
  document.body.append(notice);
  return () => notice.remove();
}
