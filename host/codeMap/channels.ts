/**
 * The rest of this folder is loaded when a map is first asked for. A build reads the source files (`sources/`,
 * one small file for each language), links and groups them (`graph/`) and has a model name the areas
 * (`naming/`). What the files say never passes the host's loop: the threads hand it on through the map's
 * folder in the data folder, which also lets a stopped build go on.
 */

import type { MapHandlers, Services } from "./openMaps";

export function codeMapChannels(services: Services) {
  let maps: Promise<MapHandlers> | undefined;
  const onDemand = <Channel extends keyof MapHandlers>(channel: Channel) =>
    (async (...args: unknown[]) => {
      maps ??= import("./openMaps").then(({ openMaps }) => openMaps(services));
      return Reflect.apply((await maps)[channel], undefined, args);
    }) as MapHandlers[Channel];
  const requests: MapHandlers = {
    "code-map:status": onDemand("code-map:status"),
    "code-map:rebuild": onDemand("code-map:rebuild"),
    "code-map:resume": onDemand("code-map:resume"),
    "code-map:stop": onDemand("code-map:stop"),
    "code-map:can-curate": onDemand("code-map:can-curate"),
    "code-map:project": onDemand("code-map:project"),
    "code-map:save-positions": onDemand("code-map:save-positions"),
    "code-map:describe-node": onDemand("code-map:describe-node"),
    "code-map:constellation": onDemand("code-map:constellation"),
    "code-map:export": onDemand("code-map:export"),
    "code-map:component-files": onDemand("code-map:component-files"),
    "code-map:component-graph": onDemand("code-map:component-graph"),
    "code-map:changed-components": onDemand("code-map:changed-components"),
    "code-map:search": onDemand("code-map:search"),
  };
  return { requests, messages: {} };
}
