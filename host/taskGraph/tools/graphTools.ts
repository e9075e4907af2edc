export { limitForChild } from "./limitForChild";
export { planningTools } from "./planning";
export { reportTools } from "./reports";
export { resolveDagTask } from "./resolveDagTask";
export { submitRevisionVerdict } from "./submitRevisionVerdict";
