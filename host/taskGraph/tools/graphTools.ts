// Loaded with the first chat that plans or works on a plan.
export { limitForChild } from "./limitForChild";
export { planningTools } from "./planning";
export { reportTools } from "./reports";
export { resolveDagTask } from "./resolveDagTask";
export { submitRevisionVerdict } from "./submitRevisionVerdict";
