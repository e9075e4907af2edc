/** The side panel that lists the tables of the user's database. Its store lies in `context/`, where prompts read it. */
export * from "./views";
