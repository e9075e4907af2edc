import type { AppDetail } from "../../../contract";
import type { useAppsTranslation } from "../../routines";

/** What an app may do, in plain sentences. The question before an install words some of them more strongly. */
export function capabilityLines(
  { capabilities, networkDomains }: Pick<AppDetail, "capabilities" | "networkDomains">,
  t: ReturnType<typeof useAppsTranslation>,
  isConsent: boolean,
) {
  const { routines, events, notifications, read, secrets } = capabilities;
  const line = (key: Parameters<typeof t>[0], names: string[]) =>
    names.length > 0 ? [t(key, { items: names.join(", "), domains: names.join(", ") })] : [];
  return {
    canDo: [
      ...line(
        isConsent ? "apps:capabilities.assistantActsForYou" : "apps:capabilities.runAutomations",
        routines,
      ),
      ...line("apps:capabilities.liveProgress", events),
      ...(notifications ? [t("apps:capabilities.sendNotifications")] : []),
    ],
    canAccess: [
      ...line("apps:capabilities.read", read),
      ...line(isConsent ? "apps:capabilities.useSavedSecrets" : "apps:capabilities.useSecrets", secrets),
    ],
    networkAccess: line(
      isConsent ? "apps:capabilities.exchangeData" : "apps:capabilities.reach",
      networkDomains,
    ),
  };
}
