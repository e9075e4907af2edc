import type { WebPage } from "../pages/webPage";

/** The page as a question to the user names it: its server, or the file. */
export const siteOf = (page: WebPage): string => {
  const { url } = page.navigation;
  return /^https?:/.test(url) ? new URL(url).origin : url.replace(/[?#].*$/, "");
};
