import { ignore, refuse } from "../refuse";

export const browserChannels = () => ({
  requests: refuse("This part of Vantre", [
    "browser:open-external",
    "browser:detect-plan-seed",
    "file:open-in-editor",
    "browser:viewport:get",
  ]),
  messages: ignore([
    "browser:viewport:set",
    "browser:bridge:response",
    "browser:bridge:console",
    "browser:bridge:webcontents-ready",
    "browser:bridge:navigation",
    "browser:bridge:tab-closed",
    "browser:bridge:tab-crashed",
    "browser:bridge:open-devtools",
  ]),
});
