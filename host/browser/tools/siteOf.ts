import type { WebPage } from "../pages/webPage";

/** How a question to the user names the page: by its server's address, or by its file. */
export const siteOf = (page: WebPage): string => {
  const { url } = page.navigation;
  return /^https?:/.test(url) ? new URL(url).origin : url.replace(/[?#].*$/, "");
};
