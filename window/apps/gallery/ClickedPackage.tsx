import { useEffect, useRef } from "react";
import { openApp } from "../notifications/attentionStore";
import { FlowDialogs } from "./FlowDialogs";
import { useAppFlows } from "./useAppFlows";

/** Asks whether to install an app whose package was clicked, and then opens the app. */
export function ClickedPackage({ clicked }: { clicked: { path: string } }) {
  const flows = useAppFlows((appId) => openApp({ appId }));
  const { installPackage } = flows;
  const install = useRef(installPackage);
  install.current = installPackage;
  useEffect(() => install.current(clicked.path), [clicked]);
  return <FlowDialogs flows={flows} />;
}
