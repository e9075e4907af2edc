import { type RaisedEvent, raise } from "../../bridge";
import { getProjectStoreState } from "../../core";
import { fenceFor } from "../../kit";

export const closeSettings = (): void => raise("close-settings");

function leaveFor(...event: RaisedEvent): void {
  closeSettings();
  raise(...event);
}

/** Only a project has tabs. Without one, files and pages open in the system's programs. */
export const hasTabs = () => Boolean(getProjectStoreState()?.currentProjectPath);

export const openInEditor = (filePath: string) =>
  hasTabs() ? leaveFor("vantre-show-monaco-editor", { filePath }) : openWithSystem(filePath);
export const openInBrowserTab = (url: string, title: string) =>
  hasTabs() ? leaveFor("vantre-open-browser-tab", { url, title }) : openExternal(url);
/** Opens a chat with the prompt in its composer, so that the user can read it before sending. */
export const openRepairChat = (title: string, prompt: string) =>
  leaveFor("chat:start-new", { title, prompt, autoSend: false, mode: "manual" });

/** A foreign text for such a prompt, which can't pose as the user's own words. */
export function quoteAsCode(text: string): string {
  const fence = fenceFor(text);
  return `${fence}\n${text}\n${fence}`;
}

export const openExternal = (url: string) =>
  void window.hostAPI.ipc.invoke("browser:open-external", url).catch(() => {});
export const openWithSystem = (path: string) => void window.hostAPI.openPath(path).catch(() => {});
