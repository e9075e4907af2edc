import type { WebPage } from "../pages/webPage";

/** What a question about a page names. */
export const siteOf = (page: WebPage): string => {
  const { url } = page.navigation;
  return /^https?:/.test(url) ? new URL(url).origin : url.replace(/[?#].*$/, "");
};
