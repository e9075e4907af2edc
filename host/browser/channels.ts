/*
 * Connects the browser channels of Vantre's windows with `views`, which holds the tabs' views, and
 * `agentPages`, which takes the answers to an agent's calls. Handlers that can't work without a
 * view fetch it with `views.get`. Those for which a missing view is harmless use `views.find` and
 * skip the call if it returns nothing.
 */
import { planSeedOf } from "../../contract";
import type { MessageHandlers, RequestHandlers } from "../channels";
import { ignore } from "../channels/refuse";
import type { BrowserTabs } from "./openBrowserTabs";
import { openExternal } from "./openExternal";
import { runScript } from "./pages/runScript";

export function browserChannels({ views, agentPages }: BrowserTabs) {
  // `satisfies` checks the handlers against the contract but keeps the exact channel names in the
  // type. Leaving a view that is already gone answers true. Scripts and captures use the page that
  // the view shows when the request arrives.
  const requests = {
    "browser:open-external": (_caller, address) => openExternal(address),
    "browser:detect-plan-seed": (_caller, address) => planSeedOf(address),
    "browser:viewport:get": (caller, tabId) => views.viewportOf(caller, tabId),
    "browser:view:create": (caller, viewId, tabId) => views.create(caller, viewId, tabId),
    "browser:view:leave": (caller, viewId) => views.find(caller, viewId)?.leave() ?? true,
    "browser:view:load": (caller, viewId, url, correlationId) =>
      views.get(caller, viewId).load(url, correlationId),
    "browser:view:go": (caller, viewId, step) => views.get(caller, viewId).go(step),
    "browser:view:evaluate": (caller, viewId, script) =>
      runScript(views.get(caller, viewId).shownPage(), script),
    "browser:view:capture": (caller, viewId, area, quality) =>
      views.get(caller, viewId).shownPage().capture(area, quality),
  } satisfies Partial<RequestHandlers>;
  // A layout or an input may still arrive when its view is gone, and is then dropped without an
  // error.
  const messages = {
    "browser:view:layout": (caller, viewId, layout) => views.find(caller, viewId)?.setLayout(layout),
    "browser:view:input": (caller, viewId, input) => views.find(caller, viewId)?.input(input),
    "browser:view:drawn": (caller, viewId) => views.find(caller, viewId)?.drawn(),
    "browser:view:close": (caller, viewId) => views.close(caller, viewId),
    "browser:viewport:set": (caller, { tabId, ...size }) => views.setViewport(caller, tabId, size),
    "browser:bridge:tab-closed": (caller, { tabId }) => views.forgetTab(caller, tabId),
    "browser:bridge:response": (caller, answer) => agentPages.takeAnswer(caller, answer),
    // The host itself runs the web pages that browser tabs show, so it ignores what Vantre's windows report about them.
    ...ignore([
      "browser:bridge:console",
      "browser:bridge:webcontents-ready",
      "browser:bridge:navigation",
      "browser:bridge:tab-crashed",
      "browser:bridge:open-devtools",
    ]),
  } satisfies Partial<MessageHandlers>;
  return { requests, messages };
}
