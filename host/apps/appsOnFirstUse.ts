import { join } from "node:path";
import { firstUse } from "../channels/firstUse";
import type { WindowServerOptions } from "../server/windowServer";
import type { Ending } from "../windows/ending";
import type { AppsNeeds } from "./openApps";
import { MANIFEST_FILE } from "./package/manifest";

/** The part of the local apps that every start needs. The rest is loaded once there is an app or the gallery opens. */
export function appsOnFirstUse(needs: AppsNeeds, ending: Ending) {
  const { store, agent, windowPort } = needs;
  const apps = firstUse(async () => {
    const opened = (await import("./openApps")).openApps(needs);
    ending.before(opened.close);
    return opened;
  });
  agent.tools.addSource(async (user) => (store.all().length > 0 ? (await apps()).tools(user) : []));
  // The agent must ask before it writes a local app's manifest or server, since changes to these take effect without a
  // question. They can lie in a project, since a folder in `apps/local/` may be a link.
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
