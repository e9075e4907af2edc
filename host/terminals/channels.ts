import { ignore, refuse } from "../refuse";

export const terminalsChannels = () => ({
  requests: refuse("This part of Vantre", [
    "terminal:create",
    "terminal:check-safety",
    "terminal:detect-profiles",
    "terminal:list",
    "terminal:close-missing-projects",
  ]),
  messages: ignore(["terminal:write", "terminal:resize", "terminal:dispose"]),
});
