import { contentAddress } from "../../bridge";

/** Shows a web page, or a page among the project's files, in a window of its own. */
export function openWebPage(url: string, projectPath: string | null): void {
  const address = contentAddress(url, projectPath);
  if (/^https?:\/\//i.test(address)) window.open(address, "_blank", "noopener");
}
