/** The side panel with the tables of the user's database. Its store is in `window/context`, for prompts. */
export * from "./views";
