import { type HostNotice, hostText } from "../../contract";
import styles from "./notice.module.css";

interface Action {
  label: string;
  run(): void;
}

interface Notice {
  text: string;
  actions: Action[];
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
export function showNotice({ text, actions }: Notice): () => void {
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
  for (const { label, run } of actions) {
    const button = document.createElement("button");
    button.type = "button";
    button.textContent = label;
    button.addEventListener("click", run);
    notice.append(button);
  }
  notices.append(notice);
  return () => notice.remove();
}

/** Shows all messages of the host in a single notice, which one click removes. "Show" leads to the newest file of which they tell. */
export function createHostNotices(): (notice: HostNotice) => Promise<void> {
  const said = new Map<string, { words: string; file?: string }>();
  let remove = () => {};
  return async ({ text, about = text, file }) => {
    const [words, show] = await Promise.all([text, hostText("showFile")].map(translate));
    remove();
    said.delete(about);
    if (text) said.set(about, { words, file });
    if (said.size === 0) return;
    const close = () => {
      said.clear();
      remove();
    };
    const actions = [{ label: "OK", run: close }];
    const messages = [...said.values()];
    const path = messages.findLast((message) => message.file)?.file;
    if (path) actions.unshift({ label: show, run: () => void window.hostAPI.revealItemInFolder(path) });
    remove = showNotice({ text: messages.map((message) => message.words).join("\n\n"), actions });
  };
}
