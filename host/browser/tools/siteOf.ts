import type { WebPage } from "../pages/webPage";

/** Names a page in questions to the user: by the address of its server, or by its own address if it's a file. */
export const siteOf = (page: WebPage): string => {
  const { url } = page.navigation;
  return /^https?:/.test(url) ? new URL(url).origin : url.replace(/[?#].*$/, "");
};
