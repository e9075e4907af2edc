/*
 * Chooses the prompts offered on a landing page. Without an error these are general ones; with
 * one, its code is turned into a name that selects the suggestions. Both paths can offer ports of
 * local development servers that no known address uses. Labels are translated, while the prompts
 * are fixed English text with the address or port filled in.
 */
import type { Translate } from "../../i18n";
import type { LoadError } from "../tab/pageLoad";
import { freeDevPorts } from "./devPorts";
import { loadErrorName } from "./loadErrors";

export interface PromptPill {
  label: string;
  /** sent as the user's message */
  promptText: string;
}

interface LandingInput {
  error: LoadError | null;
  failedUrl: string;
  /** the addresses in the other browser tabs */
  openUrls: readonly string[];
}

const openPort = (port: number) => `Open http://localhost:${port} in the browser`;

const screenshotPromptPill = (t: Translate): PromptPill => ({
  label: t("common:browserLanding.pills.takeScreenshot"),
  promptText: "Take a screenshot of the current browser page and describe what you see",
});

/**
 * The screenshot comes last after an error. Without one, it follows the port suggestion, which is
 * missing if all the usual ports are in use.
 */
export function buildLandingPills({ error, failedUrl, openUrls }: LandingInput, t: Translate): PromptPill[] {
  if (error) return [...buildLoadErrorPills(error.code, failedUrl, openUrls, t), screenshotPromptPill(t)];
  return [
    ...freeDevPorts(openUrls)
      .slice(0, 1)
      .map((port) => ({
        label: t("common:browserLanding.pills.openLocalhost", { port }),
        promptText: openPort(port),
      })),
    screenshotPromptPill(t),
    {
      label: t("common:browserLanding.pills.accessibilityAudit"),
      promptText: "Run an accessibility audit on the current page",
    },
    {
      label: t("common:browserLanding.pills.testLoginFlow"),
      promptText: "Navigate to the login page, fill in test credentials, and verify the login flow works",
    },
  ];
}

type PlainLabel = "checkUrlTypos" | "retryWhenConnected" | "tryDifferentUrl" | "checkUrlFormat" | "tryHttp";

function buildLoadErrorPills(
  code: number,
  failedUrl: string,
  openUrls: readonly string[],
  t: Translate,
): PromptPill[] {
  // The address becomes part of a message, so control characters such as line breaks are taken out
  // first.
  const url = failedUrl.replace(/\p{Cc}/gu, "");
  // An address that can't be parsed stands in for its own host, so the prompts still have
  // something to name.
  const host = URL.canParse(url) ? new URL(url).hostname : url;
  const pill = (label: PlainLabel, promptText: string) => ({
    label: t(`common:browserLanding.pills.${label}`),
    promptText,
  });
  // The failed address counts as taken too, so its port isn't suggested again. If port 3000 failed
  // and 5173 is open, ports(2) offers 8080 and 4200. Fewer come back when not enough are free.
  const ports = (count: number) =>
    freeDevPorts([url, ...openUrls])
      .slice(0, count)
      .map((port) => ({
        label: t("common:browserLanding.pills.tryPort", { port }),
        promptText: openPort(port),
      }));

  switch (loadErrorName(code)) {
    case "addressNotFound": {
      // Keeps the label to 20 characters: 17 from the host and three dots. The prompt below still
      // gets the full host.
      const query = host.length > 20 ? `${host.slice(0, 17)}...` : host;
      return [
        pill(
          "checkUrlTypos",
          `The URL ${host} could not be found. Can you check for typos and suggest the correct URL?`,
        ),
        {
          label: t("common:browserLanding.pills.searchFor", { query }),
          promptText: `Search the web for ${host}`,
        },
        ...ports(1),
      ];
    }
    case "noInternet":
      return [
        pill("retryWhenConnected", "Retry loading the current page once the network connection is restored"),
      ];
    case "connectionTimedOut":
      return [
        ...ports(2),
        pill("tryDifferentUrl", `The page at ${url} timed out. Suggest an alternative URL to try.`),
      ];
    case "invalidUrl":
      return [
        pill(
          "checkUrlFormat",
          `The URL "${url}" is malformed. Can you check the format and suggest the correct URL?`,
        ),
        ...ports(2),
      ];
    case "schemeNotAllowed":
      return [pill("tryHttp", `Open http://${host} in the browser`), ...ports(2)];
    case "tooManyRedirects":
    case "unsafeRedirect":
      return [
        pill("tryDifferentUrl", `The page at ${url} has a redirect loop. Suggest an alternative URL.`),
        ...ports(2),
      ];
    case "certError":
    case "certRevoked":
    case "certInvalid":
      // Switching to http makes sense only for an https address; for others, just ports are
      // offered.
      if (!url.startsWith("https://")) return ports(3);
      // Changes only the first match, which is the scheme, so the port, the path and any address
      // inside the query stay as they were.
      return [pill("tryHttp", `Open ${url.replace("https://", "http://")} in the browser`), ...ports(2)];
    // Covers codes without a name as well as named errors that have no case here, such as
    // connectionRefused.
    default:
      return ports(3);
  }
}
