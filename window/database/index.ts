/**
 * The side panel with the tables of the user's database. Its store is in `window/context`, since prompts need it too.
 */
export * from "./views";
