import { type RaisedEvent, raise } from "../../bridge";

export const closeSettings = (): void => raise("close-settings");

function leaveFor(...event: RaisedEvent): void {
  closeSettings();
  raise(...event);
}

export const openInEditor = (filePath: string) => leaveFor("vantre-show-monaco-editor", { filePath });
export const openInBrowserTab = (url: string, title: string) =>
  leaveFor("vantre-open-browser-tab", { url, title });
/** Opens a chat with the prompt in its composer, so that the user can read it before sending. */
export const openRepairChat = (title: string, prompt: string) =>
  leaveFor("chat:start-new", { title, prompt, autoSend: false, mode: "manual" });

export const openExternal = (url: string) =>
  void window.hostAPI.ipc.invoke("browser:open-external", url).catch(() => {});
export const openFolder = (path: string) => void window.hostAPI.openPath(path).catch(() => {});

export const escapeMarkdown = (text: string): string => text.replace(/[`*_~[\]()#>!|\\{}<]/g, "\\$&");
