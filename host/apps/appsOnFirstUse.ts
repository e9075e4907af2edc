import { join } from "node:path";
import { firstUse } from "../channels/firstUse";
import type { WindowServerOptions } from "../server/windowServer";
import type { Ending } from "../windows/ending";
import type { AppsNeeds } from "./openApps";
import { MANIFEST_FILE } from "./package/manifest";

/** Loads the code for apps only when there is an app, or when the gallery of apps opens. */
export function appsOnFirstUse(needs: AppsNeeds, ending: Ending) {
  const { store, agent, windowPort } = needs;
  const apps = firstUse(async () => {
    const opened = (await import("./openApps")).openApps(needs);
    ending.before(opened.close);
    return opened;
  });
  agent.tools.addSource(async (user) => (store.all().length > 0 ? (await apps()).tools(user) : []));
  // These files decide which program Vantre starts for an app. So the agent must ask the user before it writes one of
  // them.
  agent.addFilesThatRun(() =>
    store
      .all()
      .flatMap(({ isLocal, dir, manifest: { serve } }) =>
        isLocal
          ? [MANIFEST_FILE, ...(serve.mode === "node" ? [serve.entry] : [])].map((file) => join(dir, file))
          : [],
      ),
  );
  const gateway: WindowServerOptions["gateway"] = {
    takes: ({ headers }) => headers.host?.endsWith(`.localhost:${windowPort}`) === true,
    serve: (request, response) =>
      void apps().then(
        ({ gateway }) => gateway.serve(request, response),
        () => response.destroy(),
      ),
    upgrade: (request, client, head) =>
      void apps().then(
        ({ gateway }) => gateway.upgrade(request, client, head),
        () => client.destroy(),
      ),
  };
  return { apps, gateway };
}
