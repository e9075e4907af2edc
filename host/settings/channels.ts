import { ignore, refuse } from "../refuse";

export const settingsChannels = () => ({
  requests: refuse("This part of Vantre", [
    "store:get",
    "store:set",
    "store:delete",
    "store:getAll",
    "store:getMigrationVersion",
    "store:getPath",
    "store:setApiKey",
    "store:deleteApiKey",
    "store:hasApiKey",
    "store:getAllApiKeys",
    "store:setServiceApiKey",
    "store:deleteServiceApiKey",
    "store:hasServiceApiKey",
    "migration:getProgress",
    "migration:retry",
    "app-behavior:get",
    "app-behavior:set-start-on-boot",
    "app-behavior:set-minimize-to-tray",
  ]),
  messages: ignore(["migration:localStorage-data", "migration:pong"]),
});
