/*
 * Sends a query to a web search service and turns the JSON answer into plain text for the model.
 * The key is taken from the vault when the call runs, not when it's prepared, so a missing key
 * shows up as an error of the run. Each result then becomes a small block of lines, with blank
 * lines between the blocks.
 */
import type { Vault } from "../../settings/openVault";
import { fetchPage } from "./fetchPage";
import { type Tool, ToolError } from "./tool";

const SEARCH_ADDRESS = process.env.VANTRE_SEARCH_ADDRESS ?? "https://api.search.brave.com/res/v1/web/search";
const MOST_RESULTS = 20;

interface Found {
  title: string;
  url: string;
  description?: string;
  age?: string;
}

export async function searchWeb(
  query: string,
  count: number,
  key: string,
  signal: AbortSignal,
): Promise<Found[]> {
  const address = new URL(SEARCH_ADDRESS);
  address.searchParams.set("q", query);
  address.searchParams.set("count", String(count));
  const page = await fetchPage(address, signal, { accept: "application/json", "x-subscription-token": key });
  try {
    // An answer without a web part counts as no results, while text that isn't JSON ends in the
    // error below.
    return JSON.parse(page.text).web?.results ?? [];
  } catch {
    throw new ToolError("The search service gave an answer that can't be read.");
  }
}

export const createSearchWeb = (vault: Vault): Tool => ({
  name: "SearchWeb",
  description: "Searches the web. Gives titles, addresses and short extracts; load a page with WebFetch.",
  parameters: {
    type: "object",
    properties: {
      query: { type: "string" },
      count: { type: "integer", description: "1 to 20; default: 10" },
    },
    required: ["query"],
  },
  readsOnly: true,
  prepare: ({ query, count = 10 }, { signal }) => ({
    consent: { type: "read_only", toolName: "SearchWeb", description: query },
    run: async () => {
      const key = vault.serviceKey("braveSearch");
      if (!key)
        throw new ToolError(
          "Web search needs an API key, and none is set. Tell the user to add a Brave Search key in Settings, or load a page you know with WebFetch.",
        );
      // The schema states the range only in words, so it's enforced here: 50 becomes 20, and 0 or
      // -3 becomes 1.
      const found = await searchWeb(query, Math.min(MOST_RESULTS, Math.max(1, count)), key, signal);
      return { raw: found.map(describe).join("\n\n") || "Nothing was found." };
    },
  }),
});

/**
 * Empty parts are dropped before joining, so a result without age and description gives two lines,
 * with no stray dash. The helper below must decode &amp; last: "&amp;quot;" then ends as the text
 * "&quot;" and isn't decoded twice.
 */
const describe = ({ title, url, description = "", age }: Found): string =>
  [plain(title), url, [age, plain(description)].filter(Boolean).join(" — ")].filter(Boolean).join("\n");

/** Removes the tags with which the service marks the searched words. */
const plain = (html: string): string =>
  html
    .replace(/<\/?\w+>/g, "")
    .replaceAll("&quot;", '"')
    .replaceAll("&#x27;", "'")
    .replaceAll("&amp;", "&");
