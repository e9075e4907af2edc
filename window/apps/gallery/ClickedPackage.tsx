import { useEffect, useRef } from "react";
import { openApp } from "../notifications/attentionStore";
import { FlowDialogs } from "./FlowDialogs";
import { useAppFlows } from "./useAppFlows";

/** Asks about an app whose package was clicked, over whatever the user sees, and opens it when it's installed. */
export function ClickedPackage({ clicked }: { clicked: { path: string } }) {
  const flows = useAppFlows((appId) => openApp({ appId }));
  const { installPackage } = flows;
  const install = useRef(installPackage);
  install.current = installPackage;
  useEffect(() => install.current(clicked.path), [clicked]);
  return <FlowDialogs flows={flows} />;
}
