import type { AppDetail } from "../../../contract";
import type { useAppsTranslation } from "../../routines";

export interface CapabilityLine {
  /** with every name, for example of each folder that the app may read */
  text: string;
  /** a shorter text, so that all kinds of access fit on the screen */
  short: string;
  /** how many names the short text leaves out */
  more: number;
}

const NAMES_IN_SHORT = 3;
/** names are added only up to this length, because the question before an install must fit into a small window */
const SHORT_CHARS = 60;
const START_CHARS = 24;
/** longer than the start, because a routine's name ends with what the routine may do without asking */
const END_CHARS = 54;

/** Keeps both ends of a long name. Paths and host names often differ only at the end. */
const shorten = (name: string) =>
  name.length > START_CHARS + END_CHARS ? `${name.slice(0, START_CHARS)}…${name.slice(-END_CHARS)}` : name;

/** What an app may do, in plain sentences. The question before an install words some of them more strongly. */
export function capabilityLines(
  { capabilities, networkDomains }: Pick<AppDetail, "capabilities" | "networkDomains">,
  t: ReturnType<typeof useAppsTranslation>,
  isConsent: boolean,
) {
  const { routines, events, notifications, read, secrets } = capabilities;
  const line = (key: Parameters<typeof t>[0], names: string[]): CapabilityLine[] => {
    if (names.length === 0) return [];
    const write = (shown: string[]) => t(key, { items: shown.join(", "), domains: shown.join(", ") });
    const first: string[] = [];
    for (const name of names.slice(0, NAMES_IN_SHORT))
      if (first.join().length < SHORT_CHARS) first.push(shorten(name));
    return [{ text: write(names), short: write(first), more: names.length - first.length }];
  };
  return {
    networkAccess: line(
      isConsent ? "apps:capabilities.exchangeData" : "apps:capabilities.reach",
      networkDomains,
    ),
    canAccess: [
      ...line("apps:capabilities.read", read),
      ...line(isConsent ? "apps:capabilities.useSavedSecrets" : "apps:capabilities.useSecrets", secrets),
    ],
    canDo: [
      ...line(
        isConsent ? "apps:capabilities.assistantActsForYou" : "apps:capabilities.runAutomations",
        routines,
      ),
      ...line("apps:capabilities.liveProgress", events),
      ...line("apps:capabilities.sendNotifications", notifications ? [""] : []),
    ],
  };
}
