import type { WebPage } from "../pages/webPage";

/** The page's name in questions to the user: its server's address, or its file's. */
export const siteOf = (page: WebPage): string => {
  const { url } = page.navigation;
  return /^https?:/.test(url) ? new URL(url).origin : url.replace(/[?#].*$/, "");
};
